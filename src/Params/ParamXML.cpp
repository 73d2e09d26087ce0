/*
 * Carries a parameter's description between its XML element and an `sCONTROL_PARAM`, with the
 * reader's public members as the halfway stage. Towards a parameter, `ReadFromXML` parses into
 * these members and `WriteDataToMembers` turns the function names into functions and hands over
 * the result. For the dump, `ReadDataFromMembers` fills the same members from a parameter and
 * `WriteToXML` prints them. Because reading only overwrites what an element mentions, and handing
 * over alters the members, `MembersDefaults` has to run before an unrelated parameter is read.
 */
#include "Params/ParamXML.h"

#include "Core/Convert.h"
#include "Core/Logger.h"
#include "Drawing/GraphData.h"
#include "XML/Element.h"
#include "XML/Values.h"

#include <algorithm>
#include <stdexcept>

namespace kvKelvoV13_1_0_186 {

namespace {

using XML::CXMLElement;

/// In a parameter's "ExtensionClass": the parent's extension is not inherited.
constexpr std::string_view kDeleteParentValue = "DeleteParentValue";
/// Display strings are indexed by whole real-world values; a higher one can only be a mistake.
constexpr int kMaxDisplayString = 1'000'000;

struct KSFlagName {
    // Must view a whole string literal: `WriteToXML` passes its `data()` on as a C string, which
    // relies on the terminating zero.
    std::string_view m_Name;
    EParamFlag m_Flag;
};

// "DontUpdateWhileDrag" and "Drag" are two spellings of one flag; the dump uses the shorter. The
// dump's own list leaves out "Unused", "NotCyclic", "CyclicContinuous", "Lab" and "SetupsCommon",
// so a new flag needs an entry in both tables if it is to appear there.
constexpr KSFlagName kReadFlags[] = {
    {"NoDisplay", eParamFlagNoDisplay},
    {"DisplayOnlyParam", eParamFlagDisplayOnlyParam},
    {"DontUpdateWhileDrag", eParamFlagDontUpdateWhileDrag},
    {"Drag", eParamFlagDontUpdateWhileDrag},
    {"AlwaysUpdate", eParamFlagAlwaysUpdate},
    {"DontSaveToPreset", eParamFlagDontSaveToPreset},
    {"DontReadFromPreset", eParamFlagDontReadFromPreset},
    {"PositiveTextEntryToNegative", eParamFlagPositiveTextEntryToNegative},
    {"ConstantDisabled", eParamFlagConstantDisabled},
    {"AvoidValidation", eParamFlagAvoidValidation},
    {"Unused", eParamFlagUnused},
    {"NotCyclic", eParamFlagNotCyclic},
    {"CyclicContinuous", eParamFlagCyclicContinuous},
    {"Lab", eParamFlagLab},
    {"DontRecordUndo", eParamFlagDontRecordUndo},
    {"LoadFromHostOnly", eParamFlagLoadFromHostOnly},
    {"SetupsCommon", eParamFlagSetupsCommon},
};

/// In the order in which they are written.
constexpr KSFlagName kWrittenFlags[] = {
    {"DisplayOnlyParam", eParamFlagDisplayOnlyParam},
    {"NoDisplay", eParamFlagNoDisplay},
    {"Drag", eParamFlagDontUpdateWhileDrag},
    {"PositiveTextEntryToNegative", eParamFlagPositiveTextEntryToNegative},
    {"AlwaysUpdate", eParamFlagAlwaysUpdate},
    {"DontSaveToPreset", eParamFlagDontSaveToPreset},
    {"DontReadFromPreset", eParamFlagDontReadFromPreset},
    {"DontRecordUndo", eParamFlagDontRecordUndo},
    {"ConstantDisabled", eParamFlagConstantDisabled},
    {"AvoidValidation", eParamFlagAvoidValidation},
    {"LoadFromHostOnly", eParamFlagLoadFromHostOnly},
};

double Number(const CXMLElement& element) { return TextToNumber<double>(element.m_Text); }

/// A number that counts only together with its "Type".
void ReadTypedNumber(const CXMLElement& element, double& value, KCFixedStringBase& type) {
    // Without the attribute both value and type stay as they were, inherited or default: a bare
    // <ResetValue> holding 5 leaves a reset value of 0 at 0.
    if (!element.AttribExists("Type")) return;
    element.GetAttrib("Type", type);
    value = Number(element);
}

/// With six significant digits: what a scale computes back to is never quite what was read.
CXMLElement* AddNumber(CXMLElement* parent, const char* name, double value) {
    return parent->Add(name, value, std::dec);
}

// The type has to go along, since `ReadTypedNumber` ignores a number that lacks it.
void WriteTypedNumber(CXMLElement* parent, const char* name, double value, const KCFixedStringBase& type) {
    AddNumber(parent, name, value)->AddAttrib("Type", type.c_str());
}

// An empty text gets no element at all, which on reading leaves the member as it was.
void WriteText(CXMLElement* parent, const char* name, const KCFixedStringBase& text) {
    if (!text.empty()) parent->Add(name, text.c_str());
}

// True for exactly 0, 1, 2 and so on: {0, 1, 2} passes, {1, 2, 3} and {0, 2} don't. An empty list
// passes too, so the caller tests for that itself.
bool CountsUp(const std::vector<double>& values) {
    for (size_t i = 0; i < values.size(); ++i)
        if (values[i] != double(i)) return false;
    return true;
}

// The result points into the map, without a copy, and is null when the name is missing.
template <class Map> auto Find(const Map& map, const KCFixedStringBase& name) {
    const auto entry = map.find(name);
    return entry == map.end() ? nullptr : &entry->second;
}

void WarnOfUnknown(const char* kind, const KCFixedStringBase& name, const KCFixedStringBase& paramName) {
    KELVO_LOG(eLogWarning, "sCONTROL_PARAMXML", paramName << " has an unknown " << kind << ": " << name);
}

/// A name that nobody knows counts as none.
template <class Map>
auto FindNamed(const Map& map, const KCFixedStringBase& name, const char* kind,
               const KCFixedStringBase& paramName) {
    const auto* found = Find(map, name);
    // An empty name means that none was asked for, as with the default mouse-delta function, so it
    // isn't logged.
    if (!found && !name.empty()) WarnOfUnknown(kind, name, paramName);
    return found;
}

} // namespace

sCONTROL_PARAMXML::sCONTROL_PARAMXML(KTResContainerType*& container,
                                     const KTDisplayFunctions& displayFunctions,
                                     const KTScaleFunctions& scaleFunctions,
                                     const KTMouseDeltaFunctions& mouseDeltaFunctions,
                                     const KTDrawClasses& drawClasses,
                                     const KTExtensionClasses& extensionClasses)
    : RM::KCResContainerUser(container), m_DisplayFunctions(displayFunctions),
      m_ScaleFunctions(scaleFunctions), m_MouseDeltaFunctions(mouseDeltaFunctions),
      m_DrawClasses(drawClasses), m_ExtensionClasses(extensionClasses) {
    // The numeric members have no initialisers in the class; this call gives them their first
    // values.
    MembersDefaults();
}

// Defined here because the `unique_ptr` members can delete their objects only where those types
// are complete.
sCONTROL_PARAMXML::~sCONTROL_PARAMXML() = default;

void sCONTROL_PARAMXML::MembersDefaults() {
    for (KCFixedString<127>* text : {&paramName, &mouseDeltaFunctionName, &labelText, &unitsText,
                                     &resetValueType, &mouseAccelerationType})
        text->clear();
    // "None" and "DisplayNothing" are names with a meaning elsewhere: the first keeps
    // `WriteDataToMembers` from warning of an unknown scale, the second keeps `WriteToXML` from
    // writing a display function.
    scaleTypeName = "None";
    displayFunctionName = "DisplayNothing";
    initialValueType = "state";
    numberOfStates = 1001;
    minimumValue = maximumValue = scaleVar = resetValue = initialValue = 0;
    resolutionValue = 1.0;
    mouseAcceleration = KCParam_Base::kNoMouseAcceleration;
    paramFlags = {};
    drawClassObject.reset();
    extensionObject.reset();
    realWorldPoints.clear();
    statePoints.clear();
    omitFromMap.clear();
    displayStrings.clear();
    linkGroups.clear();
    controlledLinkGroups.clear();
}

// ---- Reading ----

void sCONTROL_PARAMXML::ReadFromXML(const CXMLElement* element) {
    // The name is the one thing that isn't inherited: an element without it becomes "Unknown Name"
    // even after its parent was read. It is set before the children, as warnings logged while
    // reading them mention it.
    if (!element->GetAttrib("Name", paramName)) paramName = "Unknown Name";
    for (const CXMLElement* child : element->m_SubElements) {
        const std::string_view name = child->m_Name.view();
        if (name == "Scale")
            ReadScale(*child);
        else if (name == "Flags")
            ReadFlags(*child);
        else if (name == "ResetValue")
            ReadTypedNumber(*child, resetValue, resetValueType);
        else if (name == "InitialValue")
            ReadTypedNumber(*child, initialValue, initialValueType);
        else if (name == "MouseAcceleration")
            ReadTypedNumber(*child, mouseAcceleration, mouseAccelerationType);
        else if (name == "Label")
            labelText = child->m_Text.c_str();
        else if (name == "Units")
            unitsText = child->m_Text.c_str();
        else if (name == "MouseDeltaFunction")
            mouseDeltaFunctionName = child->m_Text.c_str();
        else if (name == "DisplayFunction")
            displayFunctionName = child->m_Text.c_str();
        else if (name == "DisplayStrings")
            ReadDisplayStrings(*child);
        else if (name == "ExtensionClass")
            ReadExtensionClass(*child);
        else if (name == "DrawClass")
            ReadDrawClass(*child);
        else if (name == "LinkGroupsThisParamControls")
            ReadFromXML_ControlledLinkGroups(child);
        else if (name == "LinkGroups") {
            // An element's own list replaces the parent's instead of joining it. The controlled
            // link groups behave differently: they add up.
            linkGroups.clear();
            XML::ReadFromXML_Int_Vector(child, linkGroups);
        }
    }
}

// Each child sets one member, so an heir may change a single value: after a parent's 0 to 10, a
// scale with only a "Maximum" of 20 gives 0 to 20.
void sCONTROL_PARAMXML::ReadScale(const CXMLElement& scale) {
    for (const CXMLElement* child : scale.m_SubElements) {
        const std::string_view name = child->m_Name.view();
        if (name == "Minimum")
            minimumValue = Number(*child);
        else if (name == "Maximum")
            maximumValue = Number(*child);
        else if (name == "Var")
            scaleVar = Number(*child);
        else if (name == "Resolution")
            resolutionValue = Number(*child);
        else if (name == "NumberOfStates")
            numberOfStates = TextToNumber<int>(child->m_Text);
        else if (name == "OmitFromMap")
            XML::ReadFromXML_Int_Vector(child, omitFromMap);
        else if (name == "ScaleType")
            ReadFromXML_ScaleType(child, scaleTypeName, realWorldPoints, statePoints);
    }
}

void sCONTROL_PARAMXML::ReadFlags(const CXMLElement& flags) {
    KCFixedString<15> value;
    // Drops the inherited flags first, so that those listed below it are set on an empty field.
    if (flags.GetAttrib("ResetAllFlags", value) && value == "true") paramFlags = {};
    for (const CXMLElement* child : flags.m_SubElements) {
        const auto flag = std::ranges::find(kReadFlags, child->m_Name.view(), &KSFlagName::m_Name);
        // An unknown flag is skipped without a log entry, unlike an unknown function or class.
        if (flag == std::end(kReadFlags)) continue;
        child->GetAttrib("value", value);
        // These three words let an heir take back a parent's flag. Other values set it, even "0".
        if (value == "false" || value == "no" || value == "off")
            paramFlags.Clear(flag->m_Flag);
        else
            paramFlags.Set(flag->m_Flag);
    }
}

void sCONTROL_PARAMXML::ReadDisplayStrings(const CXMLElement& strings) {
    for (const CXMLElement* child : strings.m_SubElements) {
        KCFixedString<127> text;
        int value = -1;
        // Both attributes are required. The range is tested before the list grows, so a mistyped
        // value in the billions can't allocate that many texts.
        if (child->m_Name != "RealWorld" || !child->GetAttrib("String", text) ||
            !child->GetAttrib("Value", value) || value < 0 || value > kMaxDisplayString)
            continue;
        // The value itself is the index and gaps become empty texts: a first string for value 5
        // makes six entries, of which 0 to 4 are empty. Inherited strings stay unless the same
        // value comes again.
        if (size_t(value) >= displayStrings.size()) displayStrings.resize(size_t(value) + 1);
        displayStrings[size_t(value)] = text;
    }
}

void sCONTROL_PARAMXML::ReadExtensionClass(const CXMLElement& element) {
    KCFixedString<127> type;
    // An element without a type changes nothing, so an inherited extension survives it.
    if (!element.GetAttrib("Type", type)) return;
    if (type.view() == kDeleteParentValue) {
        extensionObject.reset();
    } else if (const auto* create = FindNamed(m_ExtensionClasses, type, "extension", paramName)) {
        // Only a known type replaces the inherited extension; an unknown one is logged and the old
        // one stays. A creator that returns null leaves the parameter without an extension.
        extensionObject.reset((*create)(ResourceContainer()));
        if (extensionObject) extensionObject->ReadFromXML(&element);
    }
}

void sCONTROL_PARAMXML::ReadDrawClass(const CXMLElement& element) {
    KCFixedString<127> type;
    if (!element.GetAttrib("Type", type)) return;
    // Classes that exist for several data types are registered under a joined name: type "Graph"
    // with data type "float" is looked up as "Graph_float".
    if (KCFixedString<31> dataType; element.GetAttrib("DataType", dataType)) type << '_' << dataType;
    const auto* create = FindNamed(m_DrawClasses, type, "draw class", paramName);
    if (!create) return;
    drawClassObject.reset((*create)(ResourceContainer()));
    if (!drawClassObject) return;
    try {
        // The standard's `invalid_argument` and `out_of_range`, thrown by its text-to-number
        // conversions, are both logic errors and end here. A `runtime_error` would go on to the
        // caller.
        drawClassObject->ReadFromXML(&element);
    } catch (const std::logic_error&) { // a value that isn't one: the rest of the description counts
    }
    // Runs after a caught error as well, on an object that holds what was read up to the throw.
    drawClassObject->FinishCreate();
}

void sCONTROL_PARAMXML::ReadFromXML_ControlledLinkGroups(const CXMLElement* element) {
    for (const CXMLElement* group : element->m_SubElements) {
        if (group->m_Name != "Group") continue;
        // Made anew for each group, so that nothing carries over from the one before.
        ControlledLinkGroup controlled;
        for (const CXMLElement* child : group->m_SubElements) {
            if (child->m_Name == "GroupNumbers") XML::ReadFromXML_Int_Vector(child, controlled.groupNumbers);
            if (child->m_Name == "LinkEnabledValue") controlled.linkEnabledValue = Number(*child);
            if (child->m_Name == "LinkFunction") controlled.linkFunction = child->m_Text.c_str();
        }
        // A group without numbers or without a function is dropped silently; the enabled value may
        // be missing. Groups are appended, so the parent's remain in force.
        if (!controlled.groupNumbers.empty() && !controlled.linkFunction.empty())
            controlledLinkGroups.push_back(std::move(controlled));
    }
}

// ---- Into a parameter ----

/// A map whose states count up may leave out real-world values; each keeps its place among the texts.
void sCONTROL_PARAMXML::handleToggleMapWriteToParam() {
    MatchMapPoints(realWorldPoints, statePoints);
    // The omissions count only if there is one text per point and the states run 0, 1, 2 and so
    // on; otherwise the map stays whole.
    if (realWorldPoints.empty() || realWorldPoints.size() != displayStrings.size() || !CountsUp(statePoints))
        return;
    for (const int omitted : omitFromMap) {
        const auto point = std::ranges::find(realWorldPoints, double(omitted));
        // A value that is no point, or was already removed by an earlier entry, leaves its text
        // alone too.
        if (point == realWorldPoints.end()) continue;
        realWorldPoints.erase(point);
        // Dropping the last state, not the one at the point, keeps the states free of gaps. With
        // points and states {0, 1, 2, 3} and 1 omitted, the points become {0, 2, 3} and the states
        // {0, 1, 2}. Text 1 is emptied rather than erased, so state 1, now value 2, still finds
        // its text at index 2.
        statePoints.pop_back();
        if (omitted >= 0 && size_t(omitted) < displayStrings.size()) displayStrings[size_t(omitted)].clear();
    }
}

void sCONTROL_PARAMXML::WriteDataToMembers(sCONTROL_PARAM& param) {
    const auto* display = FindNamed(m_DisplayFunctions, displayFunctionName, "display function", paramName);
    const auto* mouseDelta =
        FindNamed(m_MouseDeltaFunctions, mouseDeltaFunctionName, "mouse-delta function", paramName);
    // Looked up without a warning, because a name that the map lacks may still be a scale that
    // `SetScale` knows by itself.
    const auto* scale = Find(m_ScaleFunctions, scaleTypeName);
    // Has to precede `SetFlags` below, which passes the flags on.
    if (displayFunctionName == "DisplayTheSame") paramFlags.Set(eParamFlagDisplayTheSame);
    // Edits the points and the texts in place, so it must come before `SetScale` and before the
    // texts are swapped away.
    if (scaleTypeName == "toggleMap") handleToggleMapWriteToParam();

    param.m_Name = paramName;
    param.m_sDisplayFuncName = displayFunctionName;
    param.SetLinkGroups(linkGroups);
    param.SetControlledLinkGroups(controlledLinkGroups);
    param.SetScale(minimumValue, maximumValue, resolutionValue, numberOfStates, scaleVar, scaleTypeName,
                   scale ? scale->m_Scale : nullptr, scale ? scale->m_Inverse : nullptr, statePoints,
                   realWorldPoints);
    // Only now is it certain that nobody knew the name: the map had no entry and the parameter
    // still has the dummy scale.
    if (!scale && param.ScaleFunc == DummyScale && scaleTypeName != "None")
        WarnOfUnknown("scale", scaleTypeName, paramName);
    param.SetScaleDefaults(resetValue, resetValueType, initialValue, initialValueType);
    param.SetFlags(paramFlags);
    param.SetDisplayFunc(display ? display->GetFunction(&param) : nullptr);
    param.SetMouseDeltaFunc(mouseDelta ? *mouseDelta : nullptr);
    param.SetLabelString(labelText);
    param.SetUnitsString(unitsText);
    // Moves the texts without copying them and leaves the reader with the parameter's former list,
    // so a second parameter can't be filled from the same reading.
    param.m_svDisplayNames.swap(displayStrings);
    param.SetMouseAccelerationValue(mouseAcceleration);

    // Each setup gets a data object of its own, or null without an extension, and a constantly
    // disabled parameter is disabled in both.
    for (const EPluginSetup setup : {eSetupA, eSetupB}) {
        param.SetParamExtensionData(setup, extensionObject ? extensionObject->CreateData() : nullptr);
        if (paramFlags.Test(eParamFlagConstantDisabled)) param.UpdateDisabledMode(true, setup);
    }
    // A copy, since the reader keeps and later deletes its own object.
    param.SetParamExtension(extensionObject ? extensionObject->CreateCopy() : nullptr);
    // The extension works on one setup's data at a time and starts with setup A's. This comes last
    // because both the data and the extension must already be in the parameter.
    if (KCParamExtension* extension = param.GetParamExtension())
        extension->SetDataPtr(param.GetParamExtensionData(eSetupA));
    if (drawClassObject) param.SetGraphDataObject(*drawClassObject);
}

// ---- The dump ----

void sCONTROL_PARAMXML::ReadDataFromMembers(const sCONTROL_PARAM& param) {
    MembersDefaults();
    paramName = param.m_Name;
    // The parameter knows only the function, so its name is searched for backwards. If two names
    // share a function, the first in the map's order is taken; without a match the name stays
    // empty.
    for (const auto& [name, function] : m_MouseDeltaFunctions)
        if (function == param.vfpMouseDeltaFunc) {
            mouseDeltaFunctionName = name;
            break;
        }
    displayFunctionName = param.m_sDisplayFuncName;
    // Needed only as arguments for `GetScale`; the dump makes do with the scale's name.
    KTScaleFunc scale = nullptr, inverse = nullptr;
    param.GetScale(minimumValue, maximumValue, resolutionValue, numberOfStates, scaleVar, scaleTypeName,
                   scale, inverse, statePoints, realWorldPoints);
    labelText = param.mLabelString;
    unitsText = param.mUnitsString;
    resetValue = param.dResetRealWorld;
    initialValue = param.dInitialRealWorld;
    // Both values were taken as real-world ones, whatever type the XML once gave them.
    resetValueType = initialValueType = "RealWorld";
    paramFlags = param.GetFlags();
    linkGroups = param.GetLinkGroups();
    mouseAccelerationType = "double";
    if (const KCParamExtension* extension = param.GetParamExtension())
        extensionObject.reset(extension->CreateCopy());
    // One graph is enough for the description; setup A's stands for both. The clone belongs to the
    // reader.
    if (KCGraphDataBase* graph = param.GetGraphDataObject(eSetupA)) drawClassObject.reset(graph->Clone());
}

XML::CXMLElement* sCONTROL_PARAMXML::WriteToXML(CXMLElement* element) const {
    element->AddAttrib("Name", paramName.c_str());

    CXMLElement* scale = element->Add("Scale");
    AddNumber(scale, "Minimum", minimumValue);
    AddNumber(scale, "Maximum", maximumValue);
    if (scaleVar != 0) AddNumber(scale, "Var", scaleVar);
    AddNumber(scale, "Resolution", resolutionValue);
    WriteToXML_ScaleType(scaleTypeName, realWorldPoints, statePoints, scale);

    CXMLElement* flags = nullptr;
    for (const KSFlagName& flag : kWrittenFlags) {
        if (!paramFlags.Test(flag.m_Flag)) continue;
        // Created with the first flag that is set, so a parameter without any gets no empty
        // element.
        if (!flags) flags = element->Add("Flags");
        flags->Add(flag.m_Name.data());
    }

    WriteTypedNumber(element, "InitialValue", initialValue, initialValueType);
    // Compares the full values, not the printed ones: 0.1234561 and 0.1234562 are both written,
    // and both read 0.123456.
    if (resetValue != initialValue) WriteTypedNumber(element, "ResetValue", resetValue, resetValueType);
    WriteText(element, "Label", labelText);
    WriteText(element, "Units", unitsText);
    if (displayFunctionName != "DisplayNothing") WriteText(element, "DisplayFunction", displayFunctionName);
    WriteText(element, "MouseDeltaFunction", mouseDeltaFunctionName);
    // The extension, like the draw class after it, fills the new element itself, its type included
    // if it is to be read back.
    if (extensionObject) extensionObject->WriteToXML(element->Add("ExtensionClass"));
    if (drawClassObject) drawClassObject->WriteToXML(element->Add("DrawClass"));
    WriteTypedNumber(element, "MouseAcceleration", mouseAcceleration, mouseAccelerationType);
    return element;
}

} // namespace kvKelvoV13_1_0_186
