/*
 * Changes control values and the selection in the plug-in's window on behalf of text commands, and
 * finds a point where a control can be clicked. Values given by control name run through one path:
 * the name becomes an index, a real-world value becomes a state, and SetState applies it under the
 * lock. Selection and location commands check their message first and then hand a lambda to
 * DoInGUI, so a malformed message is turned down before the window is involved. Their return codes
 * tell a bad message, a missing window and a missing control apart only in part, since the
 * location commands use kNotDone for all three.
 */
#include "Automation/PluginTextCommands.h"

#include "Algorithm/Algorithm.h"
#include "Core/JSON.h"
#include "GUI/ControlBase/GUIControl.h"
#include "GUI/Frame/SizeAndSkinPrefs.h"
#include "GUI/Frame/StandardGUI.h"
#include "PluginView/Keys.h"

#include <nlohmann/json.hpp>
#include <yaml-cpp/yaml.h>

namespace kvKelvoV13_1_0_186::TextCommands {

// Values

/// The plug-in can tell that it isn't the host who moves the control.
static int SetState(cALGORITHM& alg, int index, double state) {
    // Raises the plug-in's flag for the span of one SetControllerValue call and lowers it on the
    // way out.
    struct Mark { // it ends when the plug-in throws, too
        explicit Mark(cALGORITHM& alg) : m_Alg(alg) { m_Alg.SetTextCommandSettingController(true); }
        ~Mark() { m_Alg.SetTextCommandSettingController(false); }
        cALGORITHM& m_Alg;
    };
    // Taken before the mark, so it is released after it: the flag is lowered while the lock is
    // still held.
    const KCAlgorithmLocker lock(alg); // the host may end the plug-in when it hears of what moves along
    const Mark mark(alg);
    return alg.SetControllerValue(unsigned(index), state);
}

// The state starts at 0, so that is what gets set if the conversion leaves it untouched.
static int SetRealWorld(cALGORITHM& alg, int index, double realWorld) {
    double state = 0;
    alg.ControlStateFromRealWorldValue(size_t(index), realWorld, state);
    return SetState(alg, index, state);
}

// Here `controller` is an index and `value` is already a state; nothing is converted from
// real-world units.
int SetControllerValue(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj*) {
    if (!Has(message, "controller") || !Has(message, "value")) return kNotDone;
    return alg.SetControllerValue(unsigned(Number<int>(message, "controller")),
                                  Number<double>(message, "value"));
}

// When a message carries both values, `state_value` wins and `real_world_value` is ignored. With
// neither, nothing is set and the answer is kNotDone.
int SetControllerValueByName(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj*) {
    if (!Has(message, "control_name")) return kNotDone;
    const int index = alg.GetAutomationControlIndexByName(Text(message, "control_name").c_str());
    if (Has(message, "state_value")) return SetState(alg, index, Number<double>(message, "state_value"));
    if (Has(message, "real_world_value"))
        return SetRealWorld(alg, index, Number<double>(message, "real_world_value"));
    return kNotDone;
}

// Unlike in SetControllerValue, `controller` holds a name here. The reset state goes through
// SetState, so the plug-in sees the mark for a reset as well.
int ResetControllerValueByName(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj*) {
    if (!Has(message, "controller")) return kNotDone;
    const int index = alg.GetAutomationControlIndexByName(Text(message, "controller").c_str());
    return SetState(alg, index, alg.GetAutomationControlResetState(unsigned(index)));
}

// The skin's number in the plug-in's skin map is treated as the control's real-world value, hence
// the conversion to a state in SetRealWorld. A message without a control name or skin changes
// nothing and still counts as success.
int SetSkin(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj*) {
    if (!Has(message, "control_name") || !Has(message, "skin")) return eNoErr;
    const int index = alg.GetAutomationControlIndexByName(Text(message, "control_name").c_str());
    const KCFixedString<31> skin(Text(message, "skin").c_str());
    return SetRealWorld(alg, index, Skins::GetSkinNumByName(alg.GetSkinMap(), skin));
}

int SetScalingFactor(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj*) {
    if (!Has(message, "gui") || !Has(message, "scaling")) return kNotDone;
    const KCFixedString<127> key(Text(message, "gui").c_str(), ":GUI_scaling_factor");
    const double factor = Number<double>(message, "scaling");
    // Checked before the value is stored, so a factor that is turned down leaves the earlier one
    // in place.
    if (!GuiSizes::IsUseful(factor)) return kNotDone;
    alg.SetPluginValue_double(key.c_str(), factor);
    return eNoErr;
}

// The selection

int DeselectAllControls(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj* output) {
    // Without a scalar `guiName` the primary window is meant. Since the message may name another
    // window, a missing one is answered with kNoSuchGUI and not with kNoPrimaryGUI.
    const YAML::Node name = message["guiName"];
    return DoInGUI(alg, name && name.IsScalar() ? name.Scalar().c_str() : "Primary", output, kNoSuchGUI,
                   [](CStandardGUI_X& gui, Utils::KCStMemObj&) {
                       gui.DeSelectAllControls();
                       return int(eNoErr);
                   });
}

int GetSelectedControl(cALGORITHM& alg, const YAML::Node&, Utils::KCStMemObj* output) {
    return DoInGUI(alg, "Primary", output, kNoPrimaryGUI, [](CStandardGUI_X& gui, Utils::KCStMemObj& answer) {
        nlohmann::json names = nlohmann::json::array();
        for (const KCGUIControl* control : gui.GetSelectedControllerList())
            names.push_back(control->GetName().c_str());
        // The active control is given as an index in text form, the selected ones by name, for
        // instance {"active":"3","selected":["Gain"]}. With nothing selected, the list is an empty
        // array, not null.
        const nlohmann::json selection{{"active", std::to_string(gui.GetSelectedController())},
                                       {"selected", std::move(names)}};
        // A name may have been cut within a character.
        Answer(&answer, WriteJSON(selection));
        return int(eNoErr);
    });
}

/// As a click on the control does it; with `toggle`, a click with Shift.
static void ClickOn(CStandardGUI_X& gui, KCGUIControl& control, bool toggle) {
    std::vector<CSelectable*> clicked{&control};
    bool modifiers[3] = {};
    modifiers[eModifierShift] = toggle;
    gui.AdjustSelectionToClick(clicked, modifiers);
    gui.PrepareCurrSelectedList();
}

// Four actions are known: `deselect-all` needs no controller, while `select`, `add-to-selected`
// and `deselect` do. Anything else is eGenericErr.
int SetSelectedControl(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj* output) {
    if (!Has(message, "to-do")) return eGenericErr;
    const KCFixedString<15> action(Text(message, "to-do").c_str());
    if (action == "deselect-all")
        return DoInGUI(alg, "Primary", output, kNoPrimaryGUI, [](CStandardGUI_X& gui, Utils::KCStMemObj&) {
            gui.DeSelectAllControls();
            return int(eNoErr);
        });
    // Both flags stay false for `select`, which therefore becomes a plain click without Shift.
    const bool adds = action == "add-to-selected", takesOut = action == "deselect";
    if ((!adds && !takesOut && action != "select") || !Has(message, "controller")) return eGenericErr;
    return DoInGUI(alg, "Primary", output, kNoPrimaryGUI,
                   [adds, takesOut, index = Number<int>(message, "controller")](CStandardGUI_X& gui,
                                                                                Utils::KCStMemObj&) {
                       KCGUIControl* control = gui.GetControlPtrByIndex(size_t(index));
                       if (!control) return kNoSuchGUIControl;
                       const bool isSelected = gui.IsControlSelected(control->GetName().c_str());
                       // A click with Shift toggles, so it must be left out when the control is
                       // already in the wanted state: `add-to-selected` on a selected control
                       // would otherwise take it out. For `select` this is false, and the click is
                       // made whatever the selection was.
                       const bool isDone = (adds && isSelected) || (takesOut && !isSelected);
                       if (!isDone) ClickOn(gui, *control, adds || takesOut);
                       return int(eNoErr);
                   });
}

// The mode is read while the lambda is built, so a value that isn't a boolean throws here, in the
// caller, and not on the window's thread.
int SetAssignMode(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj* output) {
    return DoInGUI(alg, "Primary", output, kNoPrimaryGUI,
                   [on = message["mode"].as<bool>()](CStandardGUI_X& gui, Utils::KCStMemObj&) {
                       gui.SetAssignMode(on);
                       return int(eNoErr);
                   });
}

// Where to click

/// From the centre on in steps; the second opaque pixel counts. A step of 0 stays in its row or column.
static bool FindPixel(KCBaseImage& image, const KURect<short>& rect, int stepX, int stepY,
                      KCPoint2D<int>& found) {
    // Counts across columns but starts anew with each call, so both opaque pixels must lie in the
    // same quadrant.
    int hits = 0;
    for (int x = (rect.left + rect.right) / 2; x >= rect.left && x <= rect.right; x += stepX) {
        for (int y = (rect.top + rect.bottom) / 2; y >= rect.top && y <= rect.bottom; y += stepY) {
            // The image has its origin at the rectangle's corner, while x and y are in the
            // window's coordinates. With left 100 and top 50, the point 150,70 is looked up at
            // 50,20.
            if (!image.IsPixelTransparent({short(x - rect.left), short(y - rect.top)}) && ++hits == 2) {
                found = {x, y};
                return true;
            }
            if (stepY == 0) break;
        }
        if (stepX == 0) break;
    }
    return false;
}

// Tries the four quadrants around the centre in steps of a tenth of the size, then again pixel by
// pixel. For a rectangle from 100,50 to 200,90 the steps are 10 and 4; if 150,70 and 150,74 are
// opaque, the answer is "150,74".
static int AnswerLocation(KCGUIControl* control, Utils::KCStMemObj& answer) {
    if (!control) return kNotDone;
    const KURect<short> rect = control->GetDynamicDrawableRect();
    // Below 10 pixels a step becomes 0. If both do, the first pass sees only the centre pixel and
    // can't reach two hits, so the pass with steps of 1 has to find the point.
    const int dx = (rect.right - rect.left) / 10, dy = (rect.bottom - rect.top) / 10;
    KCPoint2D<int> pixel;
    for (const auto& [x, y] : {std::pair(dx, dy), {1, 1}})
        for (const auto& [signX, signY] : {std::pair(1, 1), {-1, -1}, {1, -1}, {-1, 1}})
            if (FindPixel(control->GetAlphaSelection(), rect, signX * x, signY * y, pixel)) {
                Answer(&answer, std::to_string(pixel.x) + "," + std::to_string(pixel.y));
                return eNoErr;
            }
    return kNotDone;
}

// A connected reporter is required even though the location goes to the output.
int GetControlLocationByIndex(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj* output) {
    if (!HasMap(message, "input") || !GetValidReporter(alg) || !Has(message["input"], "controllerIndex"))
        return kNotDone;
    return DoInGUI(alg, "Primary", output, kNotDone,
                   [index = Number<int>(message["input"], "controllerIndex")](CStandardGUI_X& gui,
                                                                              Utils::KCStMemObj& answer) {
                       return AnswerLocation(gui.GetControlPtrByIndex(size_t(index)), answer);
                   });
}

int GetControlLocationByName(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj* output) {
    if (!HasMap(message, "input") || !GetValidReporter(alg) || !Has(message["input"], "controllerName"))
        return kNotDone;
    // The name is copied into the lambda, because the message's text can't be relied on once the
    // command has returned.
    return DoInGUI(alg, "Primary", output, kNotDone,
                   [name = KCFixedString<127>(Text(message["input"], "controllerName").c_str())](
                       CStandardGUI_X& gui, Utils::KCStMemObj& answer) {
                       return AnswerLocation(gui.GetControlPtrByName(name.c_str()), answer);
                   });
}

} // namespace kvKelvoV13_1_0_186::TextCommands
