#pragma once

#include "Core/FixedString.h"
#include "Core/FourCC.h"
#include "Params/PluginSetup.h"

#include <functional>
#include <vector>

namespace pugi {
class xml_node;
}

/// The document that every preset comes from, be it a file, a resource or the host's project:
///
///     <PresetXMLTree version="2">
///       <Preset Name="Lead" GenericType="WFlt">
///         <PresetHeader><Group>Mono</Group> ... </PresetHeader>
///         <PresetData Setup="SETUP_A">
///           <Parameters Type="RealWorld">0.5 * R 3 </Parameters> ...
///
/// The names of the elements are in PresetXML.cpp. Readers ignore what they don't know, and a record keeps
/// what the document doesn't say.
namespace kvKelvoV13_1_0_186 {

namespace XML {
class CXMLElement;
}

namespace Preset {

class CPresetInfo;
struct sPresetData;

/// Everything about a preset but its data. It gets new setups, and these their blocks, still empty.
KELVO_API void ReadHeadersFromXML_CPresetInfo(const XML::CXMLElement* preset, CPresetInfo& info);
/// For lists: without setups. The flag has no effect.
KELVO_API void ReadHeadersFromXML_CPresetInfo(pugi::xml_node preset, CPresetInfo& info, bool);
/// Only the new setups. The preset is found by its name and group; without it nothing changes.
KELVO_API void ReadDataHeadersFromXML_CPresetInfo(const XML::CXMLElement* root, CPresetInfo& info);
/// Fills the setups that the record has, as far as their load flags say.
KELVO_API void ReadDataFromXML_CPresetInfo(const XML::CXMLElement* preset, CPresetInfo& info);
KELVO_API XML::CXMLElement* WriteToXML_CPresetInfo(const CPresetInfo& info, XML::CXMLElement* preset);

/// The preset of that name among the elements that the caller accepts; null: none. Groups tell presets of one
/// name apart: that one is taken whose group is most of the given one, which may begin with the folders and
/// the file in which the preset was found.
KELVO_API const XML::CXMLElement*
FindPresetElement(const XML::CXMLElement& root, const KCFixedString<127>& name,
                  const KCFixedString<127>& group,
                  const std::function<bool(const XML::CXMLElement&)>& isAccepted);
/// That of the record. One that comes from a list has exactly this group in its file.
KELVO_API const XML::CXMLElement*
FindPresetElement(const XML::CXMLElement& root, const CPresetInfo& info,
                  const std::function<bool(const XML::CXMLElement&)>& isAccepted);
KELVO_API KCFixedString<127> GetGroupOfElement(const XML::CXMLElement& preset);
/// The plug-ins that an element is for. An empty list means all; a code that hasn't four characters counts as
/// "????".
struct KSPresetCodes {
    std::vector<KCFourCC> m_Types, m_SubComps;
};
KELVO_API KSPresetCodes GetTypeAndSubCompVectors(const XML::CXMLElement& element);
KELVO_API KSPresetCodes GetTypeAndSubCompVectors(pugi::xml_node element);
KELVO_API std::vector<KCFourCC> ParseToVector4CC(const KCFixedString<127>& text);

// The values of one setup

/// Replaces the values of the setup by those of one "Parameters" element, read as the kind that it says.
/// `oldNumbers`: they were written for `KUAtof_Obsolete`.
KELVO_API void ReadFromXML_sPresetData(XML::CXMLElement* parameters, bool oldNumbers, sPresetData& data);
KELVO_API XML::CXMLElement* WriteToXML_RealWorldPluginState(const sPresetData& data,
                                                            XML::CXMLElement* parameters);
/// As presets have it, whether with a decimal comma or a point; NaN for none.
KELVO_API double ReadRealWorld(std::string_view text, bool oldNumbers);

/// The text is "SETUP_B" or "CURRENT"; everything else means A.
KELVO_API void ReadFromXML_EPluginSetup(XML::CXMLElement* element, EPluginSetup& setup);
/// False when the attribute is missing. Without a name of a setup in it, none is meant: `eSetupActive`.
KELVO_API bool ReadAttribFromXML_EPluginSetup(const XML::CXMLElement* element, const char* name,
                                              EPluginSetup& setup);

} // namespace Preset
} // namespace kvKelvoV13_1_0_186
