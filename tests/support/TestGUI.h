#pragma once

#include "GUI/Frame/StandardGUI.h"
#include "support/TestPlugin.h"

#include <initializer_list>
#include <string>

/// An instance with its main GUI, of 400 × 300, made from what stands inside the description's root:
///
///     TestGUI gui("<Control_List>" + Boxes({"A", "B"}) + "</Control_List>");
///     gui->GetControlPtrByName("A");
///
/// `skins` is a document of that type. `T` may be another class of GUI. It is finished, and no view shows it.
template <class T = CStandardGUI_X> class TestGUI {
public:
    explicit TestGUI(const std::string& description, const std::string& paramXML = "",
                     const std::string& skins = "")
        : instance(paramXML) {
        if (!skins.empty()) instance.bundle.Write("Skin/1000.xml", skins);
        instance.bundle.Write("GUIXML/1000.xml", R"(<GUITree version="4"><ViewRect_List>)"
                                                 R"(<Rect left="0" top="0" width="400" height="300"/>)"
                                                 "</ViewRect_List>" +
                                                     description + "</GUITree>");
        instance.Start();
        auto* gui = new T(instance.container, "Primary");
        error = gui->InitGui(instance.plugin.get(), KCResKey("GUIXML", 1000));
        gui->FinishCreate();
        instance.plugin->SetGUIPointer("Primary", gui);
    }
    ~TestGUI() {
        if (instance.plugin) instance.plugin->DisposeAdditionalGUIs();
    }

    /// Null when a test has disposed of it.
    T* Get() const { return static_cast<T*>(instance.plugin->GetGUIPtr("Primary")); }
    T* operator->() const { return Get(); }
    /// Null: there is none of that name, or it is no "Box".
    TestControl* Box(const char* name) const {
        return dynamic_cast<TestControl*>(Get()->GetControlPtrByName(name));
    }
    /// The names in control order, with a blank behind each.
    std::string Order() const {
        std::string order;
        Get()->DoOnAllControls([&](KCGUIControl* control) {
            order += control->GetName().c_str();
            order += ' ';
        });
        return order;
    }

    TestInstance instance;
    int error = 0; ///< of InitGui
};

/// An element for each name: a control of the type "Box".
inline std::string Boxes(std::initializer_list<const char*> names) {
    std::string boxes;
    for (const char* name : names)
        boxes += std::string("<cCONTROLLER Name=\"") + name + "\"><Class Type=\"Box\"/></cCONTROLLER>";
    return boxes;
}
