#include "Algorithm/Algorithm.h"
#include "Files/File.h"
#include "Files/SystemFolders.h"
#include "GUI/Frame/StandardGUI.h"
#include "GraphicStream/ToSVG.h"
#include "GraphicStream/ToYAML.h"
#include "GraphicStream/Writer.h"
#include "Resources/ResHandles.h"
#include "XML/TreeBuilder.h"

namespace {

/// The stream as others can read it: values that it only refers to stand in it.
Utils::KCStMemObj WithValuesInside(const Utils::KCStMemObj& stream) {
    Utils::KCStMemObj copy;
    kvGS::KCGraphicStreamBinaryWriter writer(copy, 0);
    const auto* const begin = static_cast<const char*>(stream.GetPtr());
    for (uint64_t at = 0, size = 0; at + sizeof(kvGS::SGSCommandHeader) <= stream.GetPtrSize(); at += size) {
        const auto* const record = reinterpret_cast<const kvGS::SGSCommandHeader*>(begin + at);
        size = uint64_t(std::max<int64_t>(record->size, sizeof *record));
        if (record->code != kvGS::eDataPtr) {
            copy.AppendAndReserve(begin + at, std::min(size, stream.GetPtrSize() - at));
            continue;
        }
        const auto& elsewhere = static_cast<const kvGS::SGSData&>(*record);
        kvGS::SGSData here = elsewhere;
        here.code = kvGS::eDataHere;
        here.address = 0;
        if (!elsewhere.Payload()) here.count = 0;
        here.size = int32_t(sizeof here + (elsewhere.PayloadSize() + 3) / 4 * 4);
        writer.DataHere(here, elsewhere.Payload());
    }
    return copy;
}

} // namespace

void KCStandardGUIDrawing::WriteGraphicStreamToFile(kvGS::KCGraphicStreamBinaryWriter& stream,
                                                    const char* extension, const char* nameSuffix) {
    if (!m_GUI.GetAlg()) return;
    const KCFixedString<63>& plugin = m_GUI.GetAlg()->GetAlgName();
    const KCFixedString<15> type(extension);
    KCFixedString<255> name(plugin, nameSuffix);
    name << '.' << type;
    const FM::KCStPath file(FM::KCStPath(eUserDomain, eDesktopFolder, plugin.c_str()), name.c_str());
    auto* const records = static_cast<char*>(stream.GetStreamMemObj().GetPtr());
    if (type == "gs") {
        FM::WriteFileFromKCStMemObj(file, WithValuesInside(stream.GetStreamMemObj()));
    } else if (type == "yaml" || type == "graph_data") {
        kvGS::KCGraphicStreamToYAML yaml;
        yaml.ExecStream(records);
        FM::ReplaceFile(file, yaml.GetYamlStr());
    } else if (type == "svg") {
        XML::CXMLElement root("svg");
        kvGS::KCGraphicStreamToSVG(&root).ExecStream(records);
        XML::CXMLTreeBuilder(root).WriteToDataFork(file);
    }
}

void KCStandardGUIDrawing::AutomaticTestingDump() {
    FM::KCStPath folder;
    if (!m_GUI.GetAlg() ||
        !ObtainSpecificDiagnosticsFolder(m_GUI.GetCD().pluginFilePath, "dump_xmls", folder))
        return;
    const KCFixedString<4> plugin = FourCCToString(m_GUI.GetAlg()->GetAlgSubType());
    const RM::KCStRes presets(ResourceContainer(), KCResKey("Presets", 1000));
    if (presets.IsValid())
        FM::ReplaceFile(FM::KCStPath(folder, KCFixedString<31>(plugin, "_Presets.xml").c_str()),
                        {static_cast<const char*>(presets.GetResData()), presets.GetResSize()});
    XML::CXMLElement root("GUITree");
    m_GUI.WriteToXML(&root);
    XML::CXMLTreeBuilder(root).WriteToDataFork(
        FM::KCStPath(folder, KCFixedString<31>(plugin, "_GUI.xml").c_str()));
}
