/*
 * Translates between preset documents and CPresetInfo records. Reading goes in two steps: the
 * header functions fill in names and texts and create setups with their blocks, then
 * ReadDataFromXML_CPresetInfo fills those that exist and creates none, so it depends on the first
 * step. Both header readers, one for CXMLElement and one for pugixml, share ReadHeaderItem and its
 * table, which WriteHeader uses as well. FindPresetElement picks the element for a record by name
 * and group. Parameter values travel as a list of tokens, where the position says which parameter
 * is meant; markers hold the place of parameters without a value.
 */
#include "Presets/PresetXML.h"

#include "Core/Convert.h"
#include "Core/FeatureFlags.h"
#include "Presets/PluginSpecific.h"
#include "Presets/PresetData.h"
#include "Presets/PresetInfo.h"
#include "XML/Values.h"

#include <cmath>
#include <limits>
#include <memory>
#include <pugixml.hpp>

namespace kvKelvoV13_1_0_186::Preset {

using XML::CXMLElement;

namespace {

/// A text of "PresetHeader", which the writer leaves out when it is empty. No name begins another one.
struct KSHeaderText {
    const char* m_Name;
    const KCFixedStringBase& (*m_Get)(const CPresetInfo&);
    void (CPresetInfo::*m_Set)(const char*);
};
// Hands on a reference, so the getters in the table must return references and not temporaries.
template <auto Get> const KCFixedStringBase& TextOf(const CPresetInfo& info) { return (info.*Get)(); }

// One row serves both header readers and WriteHeader, which writes the texts in this order.
constexpr KSHeaderText headerTexts[] = {
    {"Group", TextOf<&CPresetInfo::GetGroupType>, &CPresetInfo::SetGroupType},
    {"PluginName", TextOf<&CPresetInfo::GetPluginName>, &CPresetInfo::SetPluginName},
    {"PluginSubComp", TextOf<&CPresetInfo::GetPluginSubComp>, &CPresetInfo::SetPluginSubComp},
    {"PluginVersion", TextOf<&CPresetInfo::GetPluginVersion>, &CPresetInfo::SetPluginVersion},
    {"InfoString", TextOf<&CPresetInfo::GetInfoString>, &CPresetInfo::SetInfoString},
    {"ActiveSetup", TextOf<&CPresetInfo::GetActiveSetup>, &CPresetInfo::SetActiveSetup},
};

/// `is` compares the name of the element.
template <class Is> void ReadHeaderItem(Is is, const char* text, bool truth, CPresetInfo& info) {
    for (const KSHeaderText& item : headerTexts)
        if (is(item.m_Name)) return (info.*item.m_Set)(text);
    if (is("ExternalPresetPath"))
        info.SetExternalPresetFilePath(FM::KCStPath(text));
    else if (is("LoadMenuCategory"))
        info.m_LoadMenuSection = CPresetInfo::ConvertCategoryTypeToPresetSection(text);
    else if (is("ReadOnly"))
        info.SetFlag(eFlagReadOnly, truth);
}

bool ReadTruth(const CXMLElement& element) {
    bool truth = false;
    XML::ReadFromXML_Bool(&element, truth);
    return truth;
}

/// Its blocks know the preset file: their data may stand beside it.
std::unique_ptr<sPresetData> ReadSetupHeader(const CXMLElement& element, const FM::KCStPath& file) {
    auto setup = std::make_unique<sPresetData>();
    EPluginSetup which;
    if (ReadAttribFromXML_EPluginSetup(&element, "Setup", which)) setup->SetSetup(which);
    element.GetAttrib("SetupName", setup->m_SetupName);
    for (const CXMLElement* child : element.m_SubElements) {
        if (child->m_Name != "PluginSpecific") continue;
        auto block = std::make_unique<sPluginSpecific>();
        block->SetCacheFilePath(file);
        block->ReadFromXML(child);
        // The pointer is released only after it is stored: if push_back throws, the unique_ptr
        // still frees the block.
        setup->m_PluginSpecific.push_back(block.get());
        block.release();
    }
    return setup;
}

void ReadSetupHeaders(const CXMLElement& preset, CPresetInfo& info) {
    info.ClearPresetData();
    for (const CXMLElement* child : preset.m_SubElements) {
        if (child->m_Name != "PresetData") continue;
        // The record is handed over where a path is expected: it stands for its preset file.
        auto setup = ReadSetupHeader(*child, info);
        info.SetPresetData(setup.get());
        setup.release();
    }
}

// ---- Parameters ----

constexpr bool IsSeparator(char c) { return c == ' ' || c == '\t' || c == '\n' || c == ';'; }

void AddValue(std::string_view token, bool oldNumbers, sPresetData& data) {
    // Each token adds one marker and one value, so that position stays parameter index: "0.5 * R
    // 3" gives the values 0.5, 0, 0, 3 with the markers given, ignore, reset, given. The zeros are
    // mere place holders.
    KEValueMarker marker = token == "*" ? eValueIgnore : token == "R" ? eValueReset : eValueGiven;
    if (data.m_ParametersData == eParametersStates) {
        const KCFixedString<127> text(token.data(), token.size());
        data.m_States.push_back(marker == eValueGiven ? KUAtol(text.c_str()) : 0);
    } else if (data.m_ParametersData == eParametersRealWorld) {
        double value = marker == eValueGiven ? ReadRealWorld(token, oldNumbers) : 0;
        // Unreadable text is treated like "*" instead of being dropped, which would move the
        // values behind it to the wrong parameters.
        if (std::isnan(value)) {
            marker = eValueIgnore;
            value = 0;
        }
        data.m_RealWorldValues.push_back(value);
    }
    data.m_ValueMarkers.push_back(marker);
}

/// The text for a parameter without a value of its own; null for the others.
const char* MarkerText(int marker) {
    return marker == eValueIgnore ? "*" : marker == eValueReset ? "R" : nullptr;
}

void WriteStates(const sPresetData& data, std::string& text) {
    KCFixedString<15> number;
    JoinTexts(data.CountMarked(data.m_States.size()), " ", text, 0, [&](uint64_t i) {
        // A marked parameter shows its marker in place of the stored number, which would otherwise
        // be read back as a given value.
        const char* const marker = MarkerText(data.GetMarker(i));
        text += marker ? marker : (number.clear() << data.m_States[i]).c_str();
    });
}

void WriteParameters(const sPresetData& data, CXMLElement& setup) {
    const auto add = [&setup](const char* type) {
        CXMLElement* const parameters = setup.Add("Parameters");
        parameters->AddAttrib("Type", type);
        return parameters;
    };
    if (data.m_ParametersData == eParametersReset) {
        add("Reset");
        return;
    }
    // Both kinds may be written. ReadParameters lets the real-world values win whichever comes
    // first: they replace states read before them, and states that follow are passed over.
    if (!data.m_States.empty()) WriteStates(data, add("States")->m_Text);
    if (!data.m_RealWorldValues.empty()) WriteToXML_RealWorldPluginState(data, add("RealWorld"));
}

void ReadParameters(CXMLElement& parameters, bool oldNumbers, sPresetData& data) {
    // An element without a type holds states. The comparisons are in lower case, so the written
    // "RealWorld" matches "realworld".
    KCFixedString<63> type("states");
    if (parameters.AttribExists("Type")) type = parameters.GetAttribString("Type");
    type.to_lower();
    if (type == "states") {
        if (!data.m_RealWorldValues.empty()) return; // they are more exact
        // The kind must be set before the text is read, because AddValue decides by it which
        // vector gets the value.
        data.m_ParametersData = eParametersStates;
        ReadFromXML_sPresetData(&parameters, oldNumbers, data);
        data.m_NumParametersData = data.m_States.size();
    } else if (type == "realworld") {
        data.m_ParametersData = eParametersRealWorld;
        ReadFromXML_sPresetData(&parameters, oldNumbers, data);
        data.m_NumParametersData = data.m_RealWorldValues.size();
    } else if (type == "reset") {
        data.m_ParametersData = eParametersReset;
    } else if (type == "nodata") {
        data.m_ParametersData = eParametersNoData;
    }
}

// ---- Setups ----

/// A record may be read again, as factory presets are.
void ForgetData(sPresetData& data) {
    // Controls go in any case, as ReadSetup appends them whatever the load flag says. Parameters
    // stay when the flag is off, since ReadSetup then skips them and nothing would replace them.
    data.m_ControlData.clear();
    if (!data.LoadParams()) return;
    data.m_ParametersData = eParametersNone;
    data.m_NumParametersData = 0;
    data.m_States.clear();
    data.m_RealWorldValues.clear();
    data.m_ValueMarkers.clear();
}

void ReadBlock(const CXMLElement& element, EPluginSetup setup, CPresetInfo& info) {
    if (!element.AttribExists("TagID")) return;
    sPluginSpecific* const block = info.FindPluginSpecific_Tag(element.GetAttribInt("TagID"), setup);
    // No block is created here: data with a tag that the setup hasn't got is passed over.
    if (!block) return;
    block->SetCacheFilePath(info);
    block->ReadFromXML(&element);
}

void ReadSetup(const CXMLElement& element, EPluginSetup setup, bool oldNumbers, CPresetInfo& info,
               sPresetData& data) {
    for (CXMLElement* child : element.m_SubElements) {
        if (child->m_Name == "Parameters") {
            if (data.LoadParams()) ReadParameters(*child, oldNumbers, data);
        } else if (child->m_Name == "PluginSpecificXMLData") {
            data.m_PluginSpecificXMLData = *child;
        } else if (child->m_Name == "Controls") {
            for (const CXMLElement* control : child->m_SubElements)
                if (control->m_Name == "Control") data.m_ControlData.emplace_back().ReadFromXML(control);
        } else if (child->m_Name == "PluginSpecific") {
            ReadBlock(*child, setup, info);
        }
    }
}

const char* SetupText(EPluginSetup setup) {
    switch (setup) {
    case eSetupA: return "SETUP_A";
    case eSetupB: return "SETUP_B";
    case eSetupActive: return "CURRENT";
    }
    // WriteSetup then leaves the attribute out, and on reading, an element without it counts for
    // every setup of the record.
    return nullptr;
}

void WriteSetup(const sPresetData& data, CXMLElement& element) {
    if (const char* setup = SetupText(data.Setup())) element.AddAttrib("Setup", setup);
    if (!data.m_SetupName.empty()) element.AddAttrib("SetupName", data.m_SetupName.c_str());
    WriteParameters(data, element);
    if (!data.m_ControlData.empty()) {
        CXMLElement* const controls = element.Add("Controls");
        for (const sPresetControlData& control : data.m_ControlData)
            control.WriteToXML(controls->Add("Control"));
    }
    // An element with no children isn't written. The copy is needed because the record is const
    // and keeps its own element.
    if (!data.m_PluginSpecificXMLData.m_SubElements.empty())
        element.push_back(new CXMLElement(data.m_PluginSpecificXMLData));
    for (const sPluginSpecific* block : data.m_PluginSpecific)
        block->WriteToXML(element.Add("PluginSpecific"));
}

void WriteHeader(const CPresetInfo& info, CXMLElement& header) {
    const auto add = [&header](const char* name, const char* text) { header.Add(name, text); };
    for (const KSHeaderText& item : headerTexts)
        if (const KCFixedStringBase& text = item.m_Get(info); !text.empty()) add(item.m_Name, text.c_str());
    if (info.IsLoadedFromHost()) {
        const FM::KCStPath& path = info.GetExternalPresetFilePath();
        if (path.IsValid()) add("ExternalPresetPath", path.GetPathString().c_str());
        add("LoadMenuCategory", info.GetPresetMenuCategoryType());
    }
    header.Add("ReadOnly", info.IsReadOnly());
}

} // namespace

// ---- Headers ----

void ReadHeadersFromXML_CPresetInfo(const CXMLElement* preset, CPresetInfo& info) {
    if (preset->AttribExists("Name")) {
        KCFixedString<127> name;
        preset->GetAttrib("Name", name);
        info.SetPresetName(name);
    }
    if (preset->AttribExists("GenericType"))
        info.SetGenericType(preset->GetAttribString("GenericType").c_str());

    for (const CXMLElement* child : preset->m_SubElements) {
        if (child->m_Name == "PresetHeader") {
            for (const CXMLElement* item : child->m_SubElements)
                ReadHeaderItem([item](const char* name) { return item->m_Name == name; },
                               item->m_Text.c_str(), ReadTruth(*item), info);
        } else if (child->m_Name == "MessageToShell") {
            info.SetShellMessage(child->m_Text.c_str());
        } else if (child->m_Name == "VST24SideChainActive") {
            info.SetVST24SideChainActive(ReadTruth(*child));
        }
    }
    // This replaces the setups and their blocks, so their data has to be read after it.
    ReadSetupHeaders(*preset, info);
}

void ReadHeadersFromXML_CPresetInfo(pugi::xml_node preset, CPresetInfo& info, bool) {
    if (const auto name = preset.attribute("Name")) info.SetPresetName(name.value());
    if (const auto type = preset.attribute("GenericType")) info.SetGenericType(type.value());
    // An item's name may go on behind the one that is meant, if that is missing.
    const pugi::xml_node header = preset.child("PresetHeader");
    for (const pugi::xml_node item : header.children())
        ReadHeaderItem(
            [header, found = std::string_view(item.name())](const char* name) {
                // An item "PluginVersion2" counts as "PluginVersion" as long as the header has no
                // child of exactly that name. If both are there, the exact one is used and the
                // longer one matches nothing.
                return found == name || (found.starts_with(name) && !header.child(name));
            },
            item.text().get(), item.text().as_bool(), info);
    if (const auto message = preset.child("MessageToShell")) info.SetShellMessage(message.text().get());
    if (const auto sideChain = preset.child("VST24SideChainActive"))
        info.SetVST24SideChainActive(sideChain.text().as_bool());
}

void ReadDataHeadersFromXML_CPresetInfo(const CXMLElement* root, CPresetInfo& info) {
    const auto isAccepted = [type = info.GetGenericType()](const CXMLElement& element) {
        const std::vector<KCFourCC> types = GetTypeAndSubCompVectors(element).m_Types;
        // A record without a type takes elements for whatever plug-in, and an element without
        // types is for all of them.
        return type == KCFourCC() || types.empty() || std::ranges::find(types, type) != types.end();
    };
    if (const CXMLElement* preset = FindPresetElement(*root, info, isAccepted))
        ReadSetupHeaders(*preset, info);
}

const CXMLElement* FindPresetElement(const CXMLElement& root, const KCFixedString<127>& name,
                                     const KCFixedString<127>& group,
                                     const std::function<bool(const CXMLElement&)>& isAccepted) {
    // How much of the wanted group an element's is, in whole levels from the end; 0: it is another one.
    const auto sharedGroup = [wanted = group.view()](const CXMLElement& preset) -> size_t {
        // Of the wanted group "Factory/Synth/Mono", an element in "Synth/Mono" shares 10 + 1, one
        // in "Mono" 4 + 1 and one without group 1. "ono" shares 0, since no slash stands before
        // it.
        const KCFixedString<127> text = GetGroupOfElement(preset);
        const std::string_view own = text.view();
        const bool isEnd = wanted.ends_with(own) && (own.empty() || own.size() == wanted.size() ||
                                                     wanted[wanted.size() - own.size() - 1] == '/');
        return isEnd ? own.size() + 1 : 0;
    };
    const CXMLElement* best = nullptr;
    size_t most = 0;
    KCFixedString<127> found;
    for (const CXMLElement* preset : root.m_SubElements) {
        if (preset->m_Name != "Preset") continue;
        preset->GetAttrib("Name", found);
        if (found != name || !isAccepted(*preset)) continue;
        const size_t shared = sharedGroup(*preset);
        // On a tie the first one stays. `best` is tested too, so that a preset of the right name
        // is found even if no group fits and `shared` is 0.
        if (best && shared <= most) continue;
        best = preset;
        most = shared;
    }
    return best;
}

const CXMLElement* FindPresetElement(const CXMLElement& root, const CPresetInfo& info,
                                     const std::function<bool(const CXMLElement&)>& isAccepted) {
    // With a known group in the file, a preset of another group is refused outright. Without one,
    // the group merely ranks the presets of that name.
    const std::optional<KCFixedString<127>>& group = info.GetGroupInFile();
    return FindPresetElement(
        root, info.GetPresetName(), group ? *group : info.GetGroupType(), [&](const CXMLElement& element) {
            return (!group || GetGroupOfElement(element) == *group) && isAccepted(element);
        });
}

KCFixedString<127> GetGroupOfElement(const CXMLElement& preset) {
    const CXMLElement* const header = preset.SubElement("PresetHeader");
    // No header counts as the empty group, which FindPresetElement ranks below a matching one but
    // above a wrong one.
    return header ? header->SubElementText("Group") : "";
}

KSPresetCodes GetTypeAndSubCompVectors(const CXMLElement& element) {
    KCFixedString<127> types, subComps;
    element.GetAttrib("GenericType", types);
    element.GetAttrib("SubComp", subComps);
    return {ParseToVector4CC(types), ParseToVector4CC(subComps)};
}

KSPresetCodes GetTypeAndSubCompVectors(pugi::xml_node element) {
    return {ParseToVector4CC(element.attribute("GenericType").value()),
            ParseToVector4CC(element.attribute("SubComp").value())};
}

std::vector<KCFourCC> ParseToVector4CC(const KCFixedString<127>& text) {
    std::vector<KCFourCC> codes;
    for (std::string_view rest = text.view(); !rest.empty();) {
        const std::string_view piece = rest.substr(0, rest.find(','));
        // "WFlt,,WSyn" gives two codes, as empty pieces are skipped. Room for five characters
        // keeps a piece that is too long from being cut down to a code that looks right.
        if (!piece.empty()) codes.push_back(KCFixedString<5>(piece.data(), piece.size()).c_str());
        // The last piece has no comma behind it, and remove_prefix mustn't take more than is left.
        rest.remove_prefix(std::min(piece.size() + 1, rest.size()));
    }
    return codes;
}

// ---- Data ----

void ReadDataFromXML_CPresetInfo(const CXMLElement* preset, CPresetInfo& info) {
    const bool oldNumbers = info.IsStringToDoubleObsoleteVersion();
    // The setups are emptied before the loop and not per element, since an element without the
    // attribute adds to every setup and more than one may feed the same.
    for (sPresetData* data : info.GetPresetDataVec()) ForgetData(*data);
    for (const CXMLElement* child : preset->m_SubElements) {
        if (child->m_Name != "PresetData") continue;
        EPluginSetup setup;
        const bool isForOne = ReadAttribFromXML_EPluginSetup(child, "Setup", setup);
        for (sPresetData* data : info.GetPresetDataVec())
            if (!isForOne || data->Setup() == setup) ReadSetup(*child, setup, oldNumbers, info, *data);
    }
}

XML::CXMLElement* WriteToXML_CPresetInfo(const CPresetInfo& info, CXMLElement* preset) {
    preset->AddAttrib("Name", info.GetPresetName().c_str());
    if (info.GetGenericType() != KCFourCC())
        preset->AddAttrib("GenericType", FourCCToString(info.GetGenericType()).c_str());
    WriteHeader(info, *preset->Add("PresetHeader"));
    if (!info.GetShellMessage().empty()) preset->Add("MessageToShell", info.GetShellMessage().c_str());
    // A negative value means that the record says nothing about it. Then no element is written,
    // and a reader leaves its record alone.
    signed char sideChain = -1;
    info.GetVST24SideChainActive(sideChain);
    if (sideChain >= 0) preset->Add("VST24SideChainActive", sideChain == 1);
    for (const sPresetData* data : info.GetPresetDataVec()) WriteSetup(*data, *preset->Add("PresetData"));
    return preset;
}

// m_ParametersData has to be set before the call; without a kind, AddValue stores markers and no
// values.
void ReadFromXML_sPresetData(CXMLElement* parameters, bool oldNumbers, sPresetData& data) {
    data.m_States.clear();
    data.m_RealWorldValues.clear();
    data.m_ValueMarkers.clear();
    const std::string& text = parameters->m_Text;
    for (auto next = text.begin(); next != text.end();) {
        const auto end = std::find_if(next, text.end(), IsSeparator);
        // Runs of separators make no empty values, so a separator at the end, as the real-world
        // writer leaves it, adds nothing.
        if (end != next) AddValue({next, end}, oldNumbers, data);
        next = end == text.end() ? end : end + 1;
    }
}

CXMLElement* WriteToXML_RealWorldPluginState(const sPresetData& data, CXMLElement* parameters) {
    const bool hasNoMarkers = KCFeatureFlagsScanner().IsFeatureFlagEnabled("RealWorldPluginState", false);
    const size_t count = data.CountMarked(std::min(data.m_NumParametersData, data.m_RealWorldValues.size()));
    std::string& text = parameters->m_Text;
    text.reserve(text.size() + count * 24);
    for (size_t i = 0; i < count; ++i) {
        const char* const marker = hasNoMarkers ? nullptr : MarkerText(data.GetMarker(i));
        marker ? text += marker : text += FormatGeneral(data.m_RealWorldValues[i], 20);
        // After ten values, at i = 9, 19 and so on, a line ends; the reader treats this like a
        // space.
        text += i % 10 == 9 ? '\n' : ' ';
    }
    return parameters;
}

double ReadRealWorld(std::string_view text, bool oldNumbers) {
    text = text.substr(0, 127);
    const bool hasComma = text.find(',') != text.npos;
    // The direct way serves a plain finite number. A comma, old numbers and whatever gives no
    // finite value go on to the conversions below.
    if (const double value = TextToNumber<double>(text); !hasComma && !oldNumbers && std::isfinite(value))
        return value;
    KCFixedString<127> copy(text.data(), text.size());
    // The comma becomes a point only where the whole text could be a number: "0,5" turns into
    // "0.5"; text with other characters stays as it is.
    if (text.find_first_not_of("0123456789,.+-eE") == text.npos) copy.replace(',', '.');
    // For old numbers this result just decides whether KUAtof_Obsolete is asked: NaN and infinity
    // are returned as they come from here.
    const double value = KUStod(copy.c_str());
    // The old conversion knows no infinity.
    return oldNumbers && std::isfinite(value) ? KUAtof_Obsolete(copy.c_str()) : value;
}

void ReadFromXML_EPluginSetup(CXMLElement* element, EPluginSetup& setup) {
    setup = element->m_Text == "SETUP_B" ? eSetupB : element->m_Text == "CURRENT" ? eSetupActive : eSetupA;
}

bool ReadAttribFromXML_EPluginSetup(const CXMLElement* element, const char* name, EPluginSetup& setup) {
    const KCFixedString<63> text = element->GetAttribString(name);
    // Set in any case, so callers may pass a variable without a start value. The result tells a
    // missing attribute from an unknown text, which both give eSetupActive.
    setup = text == "SETUP_A" ? eSetupA : text == "SETUP_B" ? eSetupB : eSetupActive;
    return element->AttribExists(name);
}

} // namespace kvKelvoV13_1_0_186::Preset
