#pragma once

#include "ProcessCode.h"

#include <Automation/PluginRedisReporter.h>
#include <Core/Bundle.h>
#include <Files/Path.h>

/// A plug-in that has been loaded, and is ready for the first sound. It comes and goes on the thread of its
/// windows, which go first.
class Instance {
public:
    /// Throws a std::runtime_error that says why there is none.
    explicit Instance(const FM::KCStPath& path);
    ~Instance();
    Instance(const Instance&) = delete;
    Instance& operator=(const Instance&) = delete;

    cALGORITHM& GetPlugin() const { return *m_Plugin; }
    ProcessCode& GetCode() { return m_Code; }

private:
    Instance() = default;
    int Start();

    Utils::KCBundle m_Bundle;
    KTResContainerType* m_Container = nullptr;
    ProcessCode m_Code;
    std::unique_ptr<cALGORITHM> m_Plugin;
    std::unique_ptr<KCPluginRedisReporter> m_Reporter; ///< connects when there is a server
};
