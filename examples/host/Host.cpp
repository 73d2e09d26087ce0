// Loads a plug-in from its bundle and shows it living, without a screen: its resources, its parameters, what
// reaches the process code when one of them is turned, its presets, undo, and its curve as a picture.

#include "ProcessCode.h"

#include <Algorithm/Algorithm.h>
#include <Algorithm/PublicAlg.h>
#include <Core/Bundle.h>
#include <Core/System.h>
#include <Drawing/Shapes.h>
#include <Drawing/TextAndTexture.h>
#include <GraphicStream/ToSVG.h>
#include <GraphicStream/Writer.h>
#include <Presets/PresetAPI.h>
#include <Presets/PresetInfo.h>
#include <Presets/PresetsManager.h>
#include <Presets/UndoCommands.h>
#include <Resources/ResourceManager.h>
#include <XML/TreeBuilder.h>

#include <cmath>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <numbers>

namespace {

using KTCreate = cALGORITHM* (*)(const KelvoComponentInfo&, KTResContainerType*&);

void ShowResources(KTResContainerType* container) {
    std::vector<KCFixedString<31>> types, ids;
    RM::GetResTypeList(container, types);
    std::puts("\nResources");
    for (const auto& type : types) {
        ids.clear();
        RM::GetResIDList(container, type, ids);
        for (const auto& id : ids) {
            uint64_t size = 0;
            RM::GetRawResSize(container, KCResKey(type, id), size);
            std::printf("  %-12s %-6s %6llu bytes\n", type.c_str(), id.c_str(),
                        static_cast<unsigned long long>(size));
        }
    }
}

void ShowParameters(cALGORITHM& plugin) {
    std::puts("\nParameters");
    plugin.DoIdle(3); // writes the texts of everything that changed
    for (const sCONTROL_PARAM& param : *plugin.GetParamVector())
        std::printf("  %-16s %s\n", param.m_Name.c_str(), param.GetStringValue().c_str());
}

/// A second of a sine, loud enough to read the meter.
void Play(ProcessCode& code, cALGORITHM& plugin, double frequency) {
    std::vector<float> samples(size_t(plugin.GetSampleRate()));
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] =
            0.25f * float(std::sin(2 * std::numbers::pi * frequency * double(i) / double(samples.size())));
    code.Run(samples);
    plugin.GetMeterManager().ReadFromDSP();
    plugin.DoIdle(3);
    std::printf("  %.0f Hz at -12 dB comes out at %s\n", frequency,
                plugin.GetParam(plugin.GetParamIDFromName("Output Meter"))->GetStringValue().c_str());
}

void Turn(cALGORITHM& plugin, const char* name, double realWorld) {
    const size_t id = plugin.GetParamIDFromName(name);
    std::printf("\nTurning %s to %g\n", name, realWorld);
    KTBuffers* chain = plugin.UpdateParamRequestRealWorld(id, realWorld);
    plugin.SendAndFreeBuffers(chain, KPAPI_PROCESS_MEMORY::eHostExecute, true);
}

void Bypass(cALGORITHM& plugin, bool bypass) {
    std::puts(bypass ? "\nBypassing it" : "\nHearing it again");
    plugin.SetBypass(bypass);
    plugin.UpdateDSPCoefs(true);
}

void ShowBuffer(const KPAPI_PROCESS_MEMORY::BUFFER_HEADER& buffer) {
    if (buffer.m_MemorySpace != ProcessMemory::eCoefficients) return;
    std::printf("  coefficients %d to %d:", buffer.m_Offset, buffer.m_Offset + buffer.m_Size - 1);
    for (int i = 0; i < buffer.m_Size; ++i)
        std::printf(" %.4f", reinterpret_cast<const float*>(buffer.m_Data)[i]);
    std::puts("");
}

void ShowGains(cALGORITHM& plugin, const char* when) {
    plugin.DoIdle(3);
    std::printf("  %s:", when);
    for (const char* name : {"Low Gain", "Mid Gain", "High Gain"})
        std::printf("  %s %s", name,
                    plugin.GetParam(plugin.GetParamIDFromName(name))->GetStringValue().c_str());
    std::puts("");
}

/// Saves the settings in a preset file, resets everything, and loads them again.
int SaveAndLoad(cALGORITHM& plugin, const FM::KCStPath& file) {
    const CPublicAlg alg(&plugin);
    Preset::CPresetInfo preset{Preset::CPresetsFileInfo(file)};
    preset.m_Section = Preset::eSectionUser;
    preset.m_Format = Preset::eFormatXMLFile;
    preset.SetPresetName("Warm Voice");
    int error = alg.SaveToPreset(&preset, true, true, true, false);
    if (!error) error = Preset::CPresetAPI::CreatePresetFile(file, nullptr);
    if (!error) error = Preset::CPresetAPI::WritePresetInfo(alg, preset);
    if (error) return error;
    std::printf("\nThe preset Warm Voice is saved in %s\n", file.GetNativePathString().c_str());

    for (sCONTROL_PARAM& param : *plugin.GetParamVector())
        param.ResetRealWorldAndUpdate(plugin.GetActiveSetup());
    ShowGains(plugin, "after a reset");
    if (!Preset::CPresetAPI::ReadDefaultPresetFromFile(alg, preset)) return ePresetInfoNotFound;
    error = alg.LoadFromPreset(&preset, true, true);
    ShowGains(plugin, "with the preset");
    alg.UpdateAlg();
    return error;
}

/// Steps through the presets that come with the plug-in, round to the first one.
int TryFactoryPresets(cALGORITHM& plugin) {
    const CPublicAlg alg(&plugin);
    Preset::CPresetsManager& presets = *plugin.GetPresetsManager();
    std::puts("\nFactory presets");
    int error = presets.LoadFactoryPresetToPluginByIndex(alg, 0);
    for (size_t i = 0; i < presets.GetNumFactoryPresets() && !error; ++i) {
        ShowGains(plugin, presets.GetCurrentPreset().GetPresetName().c_str());
        error = presets.LoadPresetFromCurrentPresetSection(alg, true);
    }
    return error;
}

/// Each step is a snapshot of the state after a change.
void TurnAndUndo(cALGORITHM& plugin) {
    Undo::KTUndoManagerType* undo = nullptr;
    Undo::API::CreateDefaultUndoManager(undo);
    const auto record = [&](const char* change) {
        Undo::API::AddUndoEvent(undo, change);
        Undo::API::InsertCommand(undo,
                                 new Undo::KCUndoCommandPreset(CPublicAlg(&plugin), Undo::eUndoEdit, nullptr),
                                 Undo::eSkipIfEqual);
    };
    record(Undo::InitialSettingsEvent);
    Turn(plugin, "Mid Gain", -12);
    record("Mid Gain");
    ShowGains(plugin, "turned");
    Undo::API::ExecuteUndo(undo);
    ShowGains(plugin, "undone");
    Undo::API::DisposeUndoManager(undo);
}

/// The curve on a grid of levels and frequencies. Graphs are 1000 units wide and high.
int DrawCurve(const cALGORITHM& plugin, KTResContainerType* container, const FM::KCStPath& picture) {
    const sCONTROL_PARAM& curve = *plugin.GetParam(plugin.GetParamIDFromName("Curve"));
    KCRGBAColor night(22, 26, 34, 255);
    const KCRGBAColor grey(58, 66, 80, 255), silver(160, 170, 185, 255);
    KCDrawGraph_ColorRect background(container);
    background.SetFillColor(night);
    KCDrawGraph_LineSeries grid(container);
    grid.SetLineThickness(1);
    KCDrawGraph_Text labels(container);
    const auto addLine = [&](KCPoint2D<short> from, KCPoint2D<short> to, const char* text) {
        const auto line = unsigned(grid.GetGraphSize());
        grid.SetLine(line, {from, to, grey});
        PluginViewManager::KCTextObject label;
        label.SetTextColor(silver);
        label.SetText(text);
        label.SetCurrentDrawPosition({short(from.x * 0.6 + 6), short(286 - from.y * 0.3)});
        labels.SetText(line, label);
    };
    for (int level = -12; level <= 12; level += 6) {
        const auto y = short(500 + 25 * level);
        addLine({0, y}, {1000, y}, (KCFixedString<15>(level) << " dB").c_str());
    }
    for (const auto& [x, text] :
         {std::pair<short, const char*>(233, "100 Hz"), {566, "1 kHz"}, {900, "10 kHz"}})
        addLine({x, 0}, {x, 1000}, text);

    kvGS::SGSStream stream;
    stream.rect = {0, 0, 600, 300};
    kvGS::KCGraphicStreamBinaryWriter writer;
    writer.OpenStream(stream);
    for (KCGraphDataBase* item : std::initializer_list<KCGraphDataBase*>{
             &background, &grid, &labels, curve.GetGraphDataObject(plugin.GetActiveSetup())}) {
        item->SetDrawableRect({0, 0, 300, 600});
        item->GetDrawInstructions(writer);
    }
    writer.CloseFrame(kvGS::eEndStream);

    XML::CXMLElement svg("svg");
    kvGS::KCGraphicStreamToSVG(&svg).ExecStream(static_cast<char*>(writer.GetStreamMemObj().GetPtr()));
    const int error = XML::CXMLTreeBuilder(svg).WriteToDataFork(picture);
    if (!error) std::printf("\nIts curve is drawn in %s\n", picture.GetNativePathString().c_str());
    return error;
}

} // namespace

int main(int argc, char** argv) {
    if (argc < 2) {
        std::fprintf(stderr, "usage: %s BUNDLE [PICTURE.svg]\n", argv[0]);
        return 2;
    }
    const FM::KCStPath path(std::filesystem::absolute(argv[1]).c_str(), true);
    Utils::KCBundle bundle;
    bundle.SetUseCaching(false);
    KTResContainerType* container = nullptr;
    int error = bundle.Load(path);
    // With the module, in which the plug-in's dialogs are.
    if (!error) error = RM::AttachResContainer(bundle.GetNativeDLLRef(), container, 0);
    const auto create =
        reinterpret_cast<KTCreate>(error ? nullptr : bundle.GetFunctionPointerForName("CreateAlgorithm"));
    if (!create) {
        std::fprintf(stderr, "%s can't be loaded: %s\n", argv[1], KTErrName(error));
        return 1;
    }
    ShowResources(container);

    KelvoComponentInfo info;
    info.pluginFilePath = path;
    info.componentType = "ofPI";
    info.componentSubType = "EQ3M";

    ProcessCode code;
    std::unique_ptr<cALGORITHM> plugin(create(info, container));
    plugin->SetExecCallBack(ProcessCode::Call, code.Refcon());
    error = plugin->FinishCreate();
    if (!error) error = plugin->InitInstanceData();
    if (!error) error = plugin->InitProcessCode();
    if (!error) error = plugin->InitData();
    if (error) {
        std::fprintf(stderr, "%s\n", KTErrName(error));
        return 1;
    }
    plugin->SetProcessActive(true);
    plugin->InitAlg(true);
    std::printf("\n%s, version %s\n", plugin->GetAlgName().c_str(),
                CPublicAlg(plugin.get()).GetVersNumString().c_str());
    ShowParameters(*plugin);

    std::puts("\nPlaying");
    Play(code, *plugin, 1000);
    code.onBuffer = ShowBuffer;
    Turn(*plugin, "Mid Gain", 6);
    Play(code, *plugin, 1000);
    Bypass(*plugin, true);
    Bypass(*plugin, false);
    Turn(*plugin, "Low Gain", -9);
    Turn(*plugin, "High Gain", 3);
    plugin->DoIdle(3);

    if (argc > 2) {
        FM::KCStPath file(std::filesystem::absolute(argv[2]).c_str());
        error = DrawCurve(*plugin, container, file);
        file.ChangeExtension("xps");
        if (!error) error = SaveAndLoad(*plugin, file);
    }
    code.onBuffer = nullptr;
    if (!error) error = TryFactoryPresets(*plugin);
    TurnAndUndo(*plugin);
    plugin->Dispose();
    plugin.reset();
    RM::DetachResContainer(container);
    return error ? 1 : 0;
}
