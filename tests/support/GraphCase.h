/*
 * Builds a whole GUI from XML text and runs it in an instance. The static functions put together
 * the pieces of the description: parameters, rectangles, controls, markers and their lists. The
 * constructor writes the result into the instance's bundle, starts the instance and creates the
 * GUI from it. Afterwards a test changes states, lets the plug-in idle, and looks at the images
 * drawn or the XML written.
 */
#pragma once

#include "support/InputGUI.h"
#include "support/StreamRecords.h"
#include "support/TestImages.h"
#include "support/XMLText.h"

#include <string>

/// A GUI from a description, for graphs and markers, with a mouse. The parameters "X" and "Y" have 1001
/// states, "On" has 2; the image 100 is 2 by 2.
struct GraphCase {
    // These follow the order in which the constructor lists the parameters; those given in
    // `params` come behind and start at 3.
    static constexpr size_t kX = 0, kY = 1, kOn = 2;

    /// `description` is what stands inside the root.
    explicit GraphCase(const std::string& description, const std::string& params = "")
        : instance(
              "<Params>" + Linear("X") + Linear("Y") +
              "<Parameter Name='On'><Scale><ScaleType>toggle</ScaleType><Resolution>2</Resolution></Scale>"
              "</Parameter>" +
              params + "</Params>") {
        // Picture and description must be in the bundle before the GUI is created from them.
        instance.bundle.Write("PNG_/100.png", TestImages::File(TestImages::kPNG));
        instance.bundle.Write("GUIXML/1000.xml", "<GUITree version='4'>" + description + "</GUITree>");
        instance.Start(3);
        // The instance owns the GUI, so it is not deleted here; the destructor has the plug-in
        // dispose of it.
        gui = new InputGUI(instance);
        gui->FinishCreate();
        plugin.SetGUIPointer("Primary", gui);
        // One idle pass, so that a test starts with a GUI that has already been through its first
        // update.
        Idle();
    }
    ~GraphCase() { plugin.DisposeAdditionalGUIs(); }

    // `more` goes inside the parameter, behind its scale, for example for a display function.
    static std::string Linear(const std::string& name, const std::string& more = "") {
        return "<Parameter Name='" + name +
               "'><Scale><ScaleType>linear</ScaleType><Maximum>100</Maximum>"
               "<Resolution>0.1</Resolution></Scale>" +
               more + "</Parameter>";
    }
    // KURect takes top, left, bottom, right, while the description wants a size: {200, 100, 250,
    // 200} becomes left 100, top 200, width 100 and height 50.
    static std::string Rect(const char* name, const KURect<short>& rect) {
        return std::string("<") + name + " left='" + std::to_string(rect.left) + "' top='" +
               std::to_string(rect.top) + "' width='" + std::to_string(rect.Width()) + "' height='" +
               std::to_string(rect.Height()) + "'/>";
    }
    /// `inside`: of its "Class"; `more`: behind that.
    static std::string Control(const std::string& name, const std::string& type, const KURect<short>& rect,
                               const std::string& inside = "", const std::string& more = "") {
        return "<cCONTROLLER Name='" + name + "'>" + Rect("ControlRect", rect) +
               "<MaxSelection>3</MaxSelection>" + "<Class Type='" + type + "'>" + inside + "</Class>" + more +
               "</cCONTROLLER>";
    }
    /// Its picture is the image 100.
    static std::string Marker(const std::string& name, const KURect<short>& rect,
                              const std::string& inside = "", const std::string& more = "") {
        // The image list goes where Control puts what follows the class, and `more` comes behind
        // it, so a marker can have a parameter list as well.
        return Control(name, "Marker", rect, inside,
                       "<ImageList><Selection><Image Type='Idle' ResID='100'/></Selection></ImageList>" +
                           more);
    }
    /// The parameters with their gestures, such as {"X", "MouseHorizontal"}.
    static std::string Params(std::initializer_list<std::pair<const char*, const char*>> registrations) {
        // A parameter that needs two gestures can be listed twice; this makes two entries with one
        // gesture each.
        std::string list = "<ParameterList>";
        for (const auto& [param, gesture] : registrations)
            list += std::string("<Param Name='") + param + "' UpdateGraphics='true'><RegisterType>" +
                    gesture + "</RegisterType></Param>";
        return list + "</ParameterList>";
    }
    static std::string Controls(const std::string& controls) {
        return "<Control_List>" + controls + "</Control_List>";
    }

    // The control must exist and be of type T. A null pointer stays null in the cast, so an
    // unknown name and a wrong type end in the same exception, which carries the name.
    template <class T> T& Get(const char* name) const {
        auto* control = dynamic_cast<T*>(gui->GetControlPtrByName(name));
        if (!control) throw std::runtime_error(name);
        return *control;
    }
    void Idle() { plugin.DoIdle(3); }
    /// Also when the plug-in has marked nothing.
    void Refresh() {
        // All parameters are marked first, so that the idle pass has something to update.
        plugin.RefreshAllParams();
        Idle();
    }
    double State(size_t param) const { return plugin.GetParamState(param); }
    // The new state goes out to the host before the refresh, so that the controls are updated
    // after the change.
    void SetState(size_t param, double state) {
        Send(plugin.UpdateParamState(param, state, false));
        Refresh();
    }
    void Send(KTBuffers* chain) { gui->ExecuteAndDisposeBuffer(chain); }
    /// What one control draws, in GUI units (see `StreamRecords::Images`).
    std::string Images(const char* control) const {
        // A writer of its own for each call: the result holds this control's drawing and nothing
        // from earlier calls.
        kvGS::KCGraphicStreamBinaryWriter writer;
        gui->GetDrawInstructionsForControl(size_t(gui->GetControlIndexByName(control)), writer);
        return StreamRecords(writer).Images();
    }
    /// What the control's "Class" holds when it is written.
    std::string Written(const KCGUIControl& control) const {
        XML::CXMLElement element("Class");
        return XMLText::Text(*control.WriteToXMLWithAlgSelf(&element, &plugin));
    }

    // `instance` comes before `plugin`, which refers into it.
    TestInstance instance;
    TestPlugin& plugin = *instance.plugin;
    InputGUI* gui = nullptr; ///< the instance's
};
