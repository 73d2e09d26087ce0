/*
 * Loads a plug-in's module, checks that it shares the host's library, finds the component for this
 * processor, creates the plug-in and brings it to the point where it can process sound. The
 * constructor does this in order and turns the first failure into an exception; Start() has the
 * part that needs a living plug-in. The destructor takes down whatever had been reached, in the
 * opposite direction: the plug-in first, then its resources. Bundle, container, process code and
 * reporter are members because the plug-in uses them for as long as it lives.
 */
#include "Instance.h"

#include <Core/Errors.h>
#include <Platform/errors.h>
#include <Resources/ResourceManager.h>
#include <Scanner/SubCompTypeScanner.h>

#include <algorithm>
#include <dlfcn.h>
#include <stdexcept>

namespace {

using KTCreate = cALGORITHM* (*)(const KelvoComponentInfo&, KTResContainerType*&);

/// Host and plug-in share objects, so they need the same version of the library.
bool HasMyLibrary(const Utils::KCBundle& plugin) {
    constexpr const char* dispose = "_ZN10cALGORITHM7DisposeEv"; // each version has its own
    // Equal addresses mean that both sides run the same copy of cALGORITHM's code. A module that
    // finds no such function yields null, which differs from the host's own address.
    return dlsym(plugin.GetNativeDLLRef(), dispose) == dlsym(RTLD_DEFAULT, dispose);
}

/// The first component for this processor.
int FindComponent(KTResContainerType*& container, KelvoComponentInfo& info) {
    RM::KCResContainerUser resources(container);
    std::vector<KelvoComponentInfo> components;
    if (const int error = SubCompTypeScanner(info).BuildSubComponentList(resources, components)) return error;
    const auto native = std::ranges::find_if(components, cALGORITHM::DecideIsNativeFromComponentType,
                                             &KelvoComponentInfo::componentType);
    if (native == components.end()) return eNotAPluginFile;
    info = *native;
    return 0;
}

// Turns an error code into an exception whose text is the reason, the error's name and its number;
// 0 passes. The reason has to end with its own separator, as in "can't be loaded: ".
void Check(int error, const char* what) {
    if (error)
        throw std::runtime_error(std::string(what) + KTErrName(error) + " (" + std::to_string(error) + ")");
}

} // namespace

// Once the private constructor has finished, the object counts as constructed, so an exception
// from this body runs the destructor. Without the delegation, the members would go but the
// container would stay attached.
Instance::Instance(const FM::KCStPath& path) : Instance() { // which makes a failure end what there is
    if (!path.IsExist()) throw std::runtime_error("doesn't exist");
    m_Bundle.SetUseCaching(false);
    int error = m_Bundle.Load(path);
    // With the module, in which the plug-in's dialogs are.
    const unsigned where = FM::IsBundlePath(path) ? 0 : 2; // a module alone has its resources in itself
    if (!error) error = RM::AttachResContainer(m_Bundle.GetNativeDLLRef(), m_Container, where);
    if (m_Bundle.IsLoaded() && !HasMyLibrary(m_Bundle))
        throw std::runtime_error("was built with another version of KelvoLib, or without it");
    if (error && platform::last_error() == platform::error_missing_module)
        throw std::runtime_error(
            "can't be loaded: its version of KelvoLib isn't installed, or another library");
    const auto create =
        reinterpret_cast<KTCreate>(error ? nullptr : m_Bundle.GetFunctionPointerForName("CreateAlgorithm"));
    // An earlier error is reported as it is. If there was none but the function is missing,
    // eNotAPluginFile takes its place.
    Check(create ? 0 : error ? error : eNotAPluginFile, "can't be loaded: ");
    KelvoComponentInfo info;
    info.pluginFilePath = path;
    Check(FindComponent(m_Container, info), "doesn't say what is in it: ");
    m_Plugin.reset(create(info, m_Container));
    m_Reporter = std::make_unique<KCPluginRedisReporter>(m_Plugin->GetCD(), m_Plugin.get());
    m_Plugin->SetRedisReporter(m_Reporter.get());
    Check(Start(), "doesn't start: ");
}

Instance::~Instance() {
    // There is no plug-in if the constructor threw before creating it. The explicit reset()
    // matters: members end in reverse order, which would take the reporter away before the plug-in
    // that points to it.
    if (m_Plugin) m_Plugin->Dispose();
    m_Plugin.reset();
    RM::DetachResContainer(m_Container);
}

// Returns the first error and leaves out what follows it. Needs m_Plugin, and hands it the address
// of m_Code, which is declared earlier and so ends later.
int Instance::Start() {
    cALGORITHM& plugin = *m_Plugin;
    plugin.SetMainThreadRef(kvThread::GetCurrentThreadRef());
    plugin.SetExecCallBack(ProcessCode::Call, m_Code.Refcon());
    int error = plugin.FinishCreate();
    if (!error) error = plugin.InitInstanceData();
    if (!error) error = plugin.InitProcessCode();
    if (!error && plugin.GetNativeProcessFunc()) // without "CanRunOn" it has no memory
        error = plugin.SetCurrentProcessor(plugin.GetDefaultProcessorForComponent());
    if (!error) m_Code.Attach(plugin);
    if (!error) error = plugin.InitData();
    if (error) return error;
    plugin.SetProcessActive(true);
    plugin.InitAlg(true);
    plugin.UpdateDSPCoefs(true); // from now on its pages reach it
    return 0;
}
