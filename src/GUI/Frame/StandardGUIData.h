#pragma once

// The members of StandardGUI.h, for its own source files.

#include "Components/ComponentInfo.h"
#include "Core/Threads.h"
#include "GUI/Editor/EditModes.h"
#include "GUI/Frame/HtmlManager.h"
#include "GUI/Frame/StandardGUI.h"

#include <atomic>

struct CStandardGUI_X::Data {
    cALGORITHM* alg = nullptr;
    std::unique_ptr<KCHtmlManager> html;
    KelvoComponentInfo component;
    KCFixedString<1023> name;
    uint32_t flags = 0;
    bool withoutImages = false, initialized = false, finished = false;
    double scalingFactor = 1.0;
    CKelvoEditModes_X editModes;
    static constexpr int kOwner = 1 << 20;
    std::atomic<int> users = kOwner; ///< the entry points that run, and `kOwner` more until it retires
    std::vector<std::unique_ptr<KCGUIControl>> deleted; ///< guarded by the instance's lock
    std::atomic<bool> hasDeleted = false;

    KSPluginView* view = nullptr;
    std::atomic<uint64_t> viewThread{kvThread::GetCurrentThreadRef()};
    void* viewWindow = nullptr; ///< the view's own; guarded by the lock of the calls
};
