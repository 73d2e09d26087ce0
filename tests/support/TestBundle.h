#pragma once

#include "Files/Path.h"
#include "Resources/ResourceManager.h"
#include "support/TempFolder.h"

#include <string>

/// A bundle "X.bundle" in a folder of its own, for as long as the test. Its PNG_ and XMLR resources have the
/// usual endings; write more with `Write("PNG_/100.png", ...)`.
class TestBundle {
public:
    TestBundle() {
        RM::Init(0x20, "KelvoLib");
        Write("extensions.txt", "PNG_ .png XMLR .xml");
    }

    FM::KCStPath Write(const std::string& resource, const std::string& content) const {
        return m_Folder.Write("X.bundle/Contents/Resources/" + resource, content);
    }
    std::string Read(const std::string& resource) const {
        return m_Folder.Read("X.bundle/Contents/Resources/" + resource);
    }
    bool Has(const std::string& resource) const {
        return m_Folder.Has("X.bundle/Contents/Resources/" + resource);
    }
    FM::KCStPath Path(const std::string& inside = {}) const { return m_Folder.Path("X.bundle" + inside); }
    const TempFolder& Folder() const { return m_Folder; }

    /// Null when it doesn't open. Whoever opens closes.
    KTResContainerType* Open(int permission = 0) const {
        KTResContainerType* container = nullptr;
        RM::OpenResContainer(Path(), permission, container, 0);
        return container;
    }

private:
    TempFolder m_Folder;
};
