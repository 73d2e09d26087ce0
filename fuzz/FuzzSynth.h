/*
 * Turns input bytes into the XML texts that a plug-in's window is built from. Description() draws
 * bytes for a flag, three toolbar buttons and one to six controls, which Control() writes, and
 * then appends the fixed part, kAlwaysThere. Skins() draws one more control, which a second skin
 * puts in place of the control with the same name. Parameters() draws nothing, so the indices
 * below hold for whatever input comes.
 */
#pragma once

#include "FuzzBytes.h"

/// The files of a synthesizer's plug-in: some controls that the input chooses, and what is always there.
namespace FuzzSynth {

// The input chooses an entry by its position, so inserting or moving one gives inputs that were
// kept from earlier runs another meaning. That goes for the lists below as well.
constexpr const char* kTypes[] = {"Arc",
                                  "ArcMarker",
                                  "AutoTrim",
                                  "Bar",
                                  "BarMarker",
                                  "RotationKnobMeter",
                                  "Box",
                                  "DigitDisplay",
                                  "DragHandle",
                                  "DynamicPopup",
                                  "Graph",
                                  "IncDec",
                                  "LRB",
                                  "MFTextKnob",
                                  "Marker",
                                  "PolygonVU",
                                  "MultipartVU",
                                  "Popup",
                                  "QuantizedSlider",
                                  "RadioButton",
                                  "Scrollbar",
                                  "RotationKnob",
                                  "RotationKnobModRings",
                                  "ScrollerButton",
                                  "Slider",
                                  "SliderModStripes",
                                  "Tab",
                                  "TextEntry",
                                  "TextKnob",
                                  "Toggle",
                                  "VU",
                                  "MultiThumbSlider",
                                  "ZoomVerticesGraph",
                                  "FixedStateToggleWithOff",
                                  "DynamicPopupModSource",
                                  "DynamicPopupWithAlg"};
constexpr const char* kButtons[] = {"Copy", "NextPreset", "PluginSpecific", "PrevPreset",  "Redo", "Reset",
                                    "Save", "SideChain",  "Skins",          "Switch",      "Undo", "About",
                                    "Help", "Preset",     "PresetLoader",   "StaticPreset"};
constexpr const char* kGestures[] = {"MouseVertical",
                                     "MouseHorizontal",
                                     "MouseDown",
                                     "MouseUp",
                                     "MouseDrawVertical",
                                     "MouseDrawHorizontal",
                                     "AbsMouseDownVertical",
                                     "AbsMouseMoveHorizontal",
                                     "OptionReset",
                                     "OnOff",
                                     "PopUp",
                                     "RadioButton",
                                     "Vertices",
                                     "ZoomX",
                                     "ScrollY",
                                     "TouchPinchVertical",
                                     "DisplayOnly",
                                     "FixedState"};
constexpr const char* kFlags[] = {
    "Automatable", "CanAttachToMIDI",    "ForceMouseOver",       "HideWhenDisabled",
    "Hidden",      "IgnoreDisableMode",  "ReciveTextEntery",     "SetOppositeNextState",
    "Momentary",   "NoMouseUpAfterDrag", "SliderMouseTrackKnob", "MarkerSwitchOnClick"};

/// What can be dragged besides the parameter.
constexpr const char* kDragged[] = {
    "", "<Register Type='Drag'><Group>1</Group><ID>1</ID></Register>",
    "<Register Type='Drop'><Group>1</Group></Register>",
    "<Register Type='FileDragAndDrop'><Flags><SetOnDrop/></Flags></Register>"};
// Neither "Drag" nor "Envelope" is listed. A control that the input makes therefore cannot be
// bound to the parameter of the fixed knob, whose behaviour GUIFuzz.cpp checks at the end of a
// run.
constexpr const char* kParams[] = {"Gain", "Mode", "Solo"}; ///< of the controls that the input chooses
// Positions in Parameters(): Gain is 0, Mode 1, Solo 2, the two elements of the Envelope array 3
// and 4, and Drag 5. A parameter added or moved there shifts these, and also the "% 6" with which
// GUIFuzz.cpp picks a parameter.
constexpr size_t kMode = 1, kEnvelopes = 3, kNumEnvelopes = 2, kDrag = 5;

// Both arguments go into the text as they are, so they must be well-formed XML already. `more`
// lands inside the element, after the display function; the envelopes use it for their extension
// class.
inline std::string Linear(const std::string& attributes, const std::string& more = "") {
    return "<Parameter " + attributes +
           "><Scale><ScaleType>linear</ScaleType><Maximum>100</Maximum><Resolution>0.1</Resolution></Scale>"
           "<DisplayFunction>DisplayFloat1</DisplayFunction>" +
           more + "</Parameter>";
}
inline std::string Parameters() {
    return "<P>" + Linear("Name='Gain'") +
           "<Parameter Name='Mode'><Scale><ScaleType>toggle</ScaleType><Resolution>5</Resolution></Scale>"
           "</Parameter>"
           "<Parameter Name='Solo'><Scale><ScaleType>toggle</ScaleType><Resolution>2</Resolution></Scale>"
           "</Parameter>" +
           Linear("Name='Envelope' ParamArraySize='2'",
                  "<ExtensionClass Type='DynamicMarkers'><TemplateControl Name='Dot'/></ExtensionClass>") +
           Linear("Name='Drag'") + "</P>";
}

// The leading space lets calls be chained straight after a tag's name: Attribute("Page", 2) gives
// " Page='2'".
inline std::string Attribute(const char* name, int value) {
    return std::string(" ") + name + "='" + std::to_string(value) + "'";
}

// The number becomes the control's name. Skins() passes 0, and the loop in Description() ends with
// 0, so the skin's control has a counterpart whatever the input is.
inline std::string Control(KCBytes& bytes, int number) {
    std::string text = "<cCONTROLLER" + Attribute("Name", number);
    // For 0 the attribute is left out altogether, so the text has controls with and without a
    // page.
    if (const int page = bytes.Below(4)) text += Attribute("Page", page);
    // The added 1 keeps a size from being zero. With a byte for the left edge, a control ends at
    // 255 + 100 = 355 at most, short of the fixed knob that begins at 360. Larger ranges here
    // would let a control cover that knob.
    text += "><ControlRect" + Attribute("left", bytes.Next()) + Attribute("top", bytes.Next()) +
            Attribute("width", 1 + bytes.Below(100)) + Attribute("height", 1 + bytes.Below(100)) +
            "/><Class Type='" + bytes.Pick(kTypes) +
            "'><MenuItemList><MenuItem>Off</MenuItem><MenuItem>On</MenuItem></MenuItemList></Class>"
            "<MaxSelection>3</MaxSelection><Flags><" +
            bytes.Pick(kFlags) + "/><" + bytes.Pick(kFlags) + "/></Flags><ParameterList>";
    // Counts down so that the last parameter written, number 0, is the single lead one, and at
    // least one is written. Starting from 2, the three have LeadParam false, false and true. The
    // same parameter may come up more than once.
    for (int param = bytes.Below(3); param >= 0; --param) {
        text += "<Param Name='" + bytes.Pick(kParams) + "' UpdateGraphics='true' LeadParam='" +
                (param == 0 ? "true" : "false") + "'><RegisterType>" + bytes.Pick(kGestures) +
                "</RegisterType><RegisterType>";
        // One byte makes two choices: its remainder picks a gesture and its top two bits what can
        // be dragged. For 200, 200 % 18 = 2 gives "MouseDown" and 200 / 64 = 3 gives the file
        // drop. The second index stays within the four entries only while Next() returns less than
        // 256.
        const size_t second = size_t(bytes.Next());
        text += kGestures[second % std::size(kGestures)];
        text += std::string("</RegisterType>") + kDragged[second / 64] + "<TextWin Type='Value'/></Param>";
    }
    return text + "</ParameterList></cCONTROLLER>";
}

/// A knob where no other control reaches, and an envelope in each of two sub-views at the same place.
constexpr const char* kAlwaysThere = R"(
    <cCONTROLLER Name="Drag"><ControlRect left="360" top="260" width="30" height="30"/>
      <Class Type="RotationKnob"/><MaxSelection>3</MaxSelection><Flags><Automatable/><ReciveTextEntery/></Flags>
      <ParameterList><Param Name="Drag" LeadParam="true" UpdateGraphics="true">
        <RegisterType>MouseVertical</RegisterType><TextWin Type="Value"/></Param></ParameterList></cCONTROLLER>
  </Control_List>
  <Control_Template_List>
    <cCONTROLLER Name="Dot"><Class Type="Marker"><NoHideMouse/></Class><MaxSelection>3</MaxSelection>
      <Flags><ChildControl/></Flags>
      <ImageList><Selection><Image Type="Idle" ResID="100"/></Selection></ImageList></cCONTROLLER>
    <cCONTROLLER Name="Graph"><ControlRect left="0" top="0" width="200" height="100"/>
      <Class Type="ZoomVerticesGraph"/><MaxSelection>3</MaxSelection>
      <ParameterList><Param Name="Envelope" ParamArray="true" UpdateGraphics="true">
        <RegisterType>Vertices</RegisterType></Param></ParameterList></cCONTROLLER>
  </Control_Template_List>
  <Control_Template_Batch_List><Control_Template_Batch Name="Batch" width="200" height="100">
    <Control_Template_Data Name="Graph"/></Control_Template_Batch></Control_Template_Batch_List>
  <SubViewRect_List>
    <SubViewRect Name="One"><Rect left="200" top="0" width="200" height="100"/>
      <Control_Template_Batch_Data Name="Batch" Num="1"/></SubViewRect>
    <SubViewRect Name="Two"><Rect left="200" top="0" width="200" height="100"/>
      <Control_Template_Batch_Data Name="Batch" Num="1"/></SubViewRect>
  </SubViewRect_List>)";

// The control list opened here is closed inside kAlwaysThere, whose first element is the last
// control of that list. Neither text is well-formed without the other, so nothing may come between
// the loop's controls and the fixed part except further controls.
inline std::string Description(KCBytes& bytes) {
    std::string text = "<GUITree version='4'><ViewRect_List><Rect left='0' top='0' width='400' height='300'/>"
                       "</ViewRect_List>";
    if (bytes.Below(2)) text += "<Flag_List><NoAlwaysDraw/></Flag_List>";
    text += "<ToolBarControl_List>";
    // Three buttons of 20 by 10, at 0, 20 and 40. FuzzWindow::GetTargets() aims at their middles
    // with fixed numbers, x of 10, 30 and 50 and y of 5, so a change of the layout must be made
    // there too.
    for (int left = 0; left < 60; left += 20)
        text += "<ToolButton type='" + bytes.Pick(kButtons) + "'><ControlRect" + Attribute("left", left) +
                " width='20' height='10'/><TextWin/></ToolButton>";
    text += "</ToolBarControl_List><Control_List>";
    // Runs at least once, and numbers go down to 0. For 3 the controls are named 3, 2, 1 and 0, so
    // no two of them share a name.
    for (int number = bytes.Below(6); number >= 0; --number) text += Control(bytes, number);
    return text + kAlwaysThere + "</GUITree>";
}
inline std::string Skins(KCBytes& bytes) {
    return "<Skins><Skin Name='Dark' FatherName='Default'><Control_List>" + Control(bytes, 0) +
           "</Control_List></Skin></Skins>";
}

/// White, 20 by 20: what shows a vertex.
constexpr unsigned char kDot[] = {
    0x89, 0x50, 0x4E, 0x47, 0x0D, 0x0A, 0x1A, 0x0A, 0x00, 0x00, 0x00, 0x0D, 0x49, 0x48, 0x44,
    0x52, 0x00, 0x00, 0x00, 0x14, 0x00, 0x00, 0x00, 0x14, 0x08, 0x00, 0x00, 0x00, 0x00, 0xA8,
    0xE2, 0x42, 0xD1, 0x00, 0x00, 0x00, 0x11, 0x49, 0x44, 0x41, 0x54, 0x78, 0xDA, 0x63, 0xF8,
    0x8F, 0x05, 0x30, 0x8C, 0x0A, 0x0E, 0x26, 0x41, 0x00, 0xEC, 0x9E, 0x8E, 0x80, 0x9A, 0xBA,
    0x98, 0x74, 0x00, 0x00, 0x00, 0x00, 0x49, 0x45, 0x4E, 0x44, 0xAE, 0x42, 0x60, 0x82};

} // namespace FuzzSynth
