/*
 * Times five tasks with presets: saving and restoring a project, listing a folder, reading a YAML
 * file, stepping to the next preset and opening the menu. Each runs beside a smaller job on
 * similar data, such as a bare parser or a plain loop over the files. Instance builds a plug-in
 * from a bundle that it writes to the temporary folder, and gives its state as text; User adds a
 * folder full of presets. Building them and writing the files stay outside the timed loops. The
 * loops over library code check their results, so that a run that did nothing reports an error and
 * not a good time.
 */
#include "Algorithm/Algorithm.h"
#include "Algorithm/PublicAlg.h"
#include "Files/File.h"
#include "PluginView/EventData.h"
#include "PluginView/Menus/MenuCustomization.h"
#include "Presets/PresetAPI.h"
#include "Presets/PresetInfo.h"
#include "Presets/PresetsManager.h"
#include "Resources/ResourceManager.h"
#include "Versus.h"

#include <charconv>
#include <filesystem>
#include <fstream>
#include <pugixml.hpp>
#include <sstream>
#include <yaml-cpp/yaml.h>

// Presets travel as text: projects with thousands of values, and folders with thousands of files. None of it
// may cost much more than what its parser needs for the same text.
namespace {

using namespace Preset;

constexpr int kNumParams = 2000;
constexpr int kNumFiles = 1000;

// The least that makes cALGORITHM a concrete class: the hooks return null, 0 or true and do no
// work, so they add next to nothing to the times.
class Plugin : public cALGORITHM {
public:
    using cALGORITHM::cALGORITHM;

protected:
    KTBuffers* UpdateParamSelf(size_t) override { return nullptr; }
    KTBuffers* UpdateAlgSelf() override { return nullptr; }
    KTBuffers* InitAlgSelf(bool) override { return nullptr; }
    int UpdateDisplaySelf(size_t) override { return 0; }
    bool GetInitialStatesSelf(char*) override { return true; }
};

/// An instance with many parameters, and its whole state as text.
class Instance {
public:
    // The order matters: the bundle must be on disk before its container is opened, and the
    // plug-in is built from the open container. One Parameter element with ParamArraySize 2000
    // takes the place of 2000 separate ones.
    Instance() {
        std::filesystem::create_directories(folder);
        const FM::KCStPath bundle((folder / "Bench.bundle").c_str());
        FM::ReplaceFile(FM::KCStPath(bundle, "Contents/Resources/extensions.txt"), "ParamXML .xml");
        FM::ReplaceFile(FM::KCStPath(bundle, "Contents/Resources/ParamXML/1000.xml"),
                        "<P><Parameter Name=\"Knob\" ParamArraySize=\"" + std::to_string(kNumParams) +
                            "\"><Scale><Maximum>1000</Maximum><ScaleType>linear</ScaleType></Scale>"
                            "</Parameter></P>");
        RM::Init(0, "bench");
        RM::OpenResContainer(bundle, 0, m_Container, 0);
        plugin = std::make_unique<Plugin>(KelvoComponentInfo(), m_Container);
        plugin->FinishCreate();
        // Sevenths rarely have a short decimal form, so the text gets long numbers, as real
        // projects have: id 10 gives 1.428571... plus the number of the setup. That addition also
        // keeps the two setups different. Id 1999 gives about 285.6, well inside the maximum of
        // 1000.
        for (size_t id = 0; id < plugin->GetNumParams(); ++id)
            for (const EPluginSetup setup : {eSetupA, eSetupB})
                plugin->GetParam(id)->SetRealWorldAndUpdate(double(id) / 7 + double(setup), setup);
    }
    // Tears down in the reverse order of the constructor: the plug-in was built from the
    // container, and the container from the files in the folder.
    ~Instance() {
        plugin->Dispose();
        plugin.reset();
        RM::CloseResContainer(m_Container);
        std::filesystem::remove_all(folder);
    }

    // Gives the state as XML text, the way a host keeps it in a project. SaveToPreset fills the
    // preset from the plug-in, and WritePresetInfo then turns it into m_XMLText. Without a name,
    // the preset is saved with an empty one.
    std::string Save(const std::string& name = {}) const {
        CPresetInfo preset;
        preset.SetPresetName(name.c_str());
        preset.m_Section = eSectionHostPresetChunk;
        preset.m_Format = eFormatXMLText;
        const CPublicAlg alg(plugin.get());
        alg.SaveToPreset(&preset, true, true, true, false);
        preset.SetPluginVersion("13.0.0.0");
        CPresetAPI::WritePresetInfo(alg, preset);
        // A member of a local object isn't moved on return by itself; without std::move, the whole
        // text would be copied.
        return std::move(preset.m_XMLText);
    }

    // The name is fixed, so only one Instance may exist at a time: the destructor of one would
    // delete the files of the other.
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "kelvo-presets-bench";
    std::unique_ptr<Plugin> plugin;

private:
    KTResContainerType* m_Container = nullptr;
};

std::string TextOf(const pugi::xml_document& document) {
    std::ostringstream stream;
    document.save(stream, "    ", pugi::format_indent | pugi::format_no_declaration);
    return stream.str();
}

// ---- A project is saved and opened again ----

void SaveAndRestore(benchmark::State& state) {
    Instance instance;
    const CPublicAlg alg(instance.plugin.get());
    // Text and preset are made anew in each pass, so each pass pays for the full way out and back
    // in.
    for (auto _ : state) {
        const std::string text = instance.Save();
        CPresetInfo preset;
        CPresetAPI::SetPresetChunk(alg, preset, Utils::KCStConstMemObj(text.data(), text.size()));
        if (alg.LoadFromPreset(&preset, false, true) != 0) state.SkipWithError("nothing loaded");
    }
}

// Does the same round trip with a bare parser: the document is written as text, parsed again, and
// the numbers are converted in both directions.
void SaveAndRestoreWithPugi(benchmark::State& state) {
    // The temporary Instance is gone after this line, with its folder; only the text is needed
    // from here on.
    const std::string text = Instance().Save();
    pugi::xml_document document;
    // The first pass saves before it loads, so the document must be filled beforehand.
    document.load_string(text.c_str());
    std::vector<double> values;
    char number[64];
    for (auto _ : state) {
        benchmark::DoNotOptimize(TextOf(document));
        document.load_buffer(text.data(), text.size());
        for (const pugi::xml_node setup :
             document.document_element().child("Preset").children("PresetData")) {
            // If a node is missing, pugixml gives an empty string here, and the loop below ends at
            // once.
            const char* next = setup.child("Parameters").text().get();
            const char* const end = next + std::strlen(next);
            values.clear();
            // from_chars stops behind the number and ++next steps over the one separator. With
            // "1.5 2 ", the first round reads 1.5 and moves on to the 2, and the second ends at
            // the end of the text. More than one character between numbers would add extra values.
            for (double value; next < end; ++next) {
                next = std::from_chars(next, end, value).ptr;
                values.push_back(value);
            }
            // Writing the numbers is part of saving, so they are turned back into text with up to
            // 20 significant digits.
            for (const double value : values)
                benchmark::DoNotOptimize(
                    std::to_chars(number, std::end(number), value, std::chars_format::general, 20).ptr);
        }
        // The vector is cleared for each setup, so this counts the values of the last one.
        if (values.size() != kNumParams) state.SkipWithError("other values");
    }
}

// ---- A folder of presets is listed ----

/// Each file holds one preset.
void WriteFiles(const Instance& instance) {
    // The state is saved once and the same text goes into each file, from 0.xps to 999.xps.
    const std::string text = instance.Save();
    for (int i = 0; i < kNumFiles; ++i) std::ofstream(instance.folder / (std::to_string(i) + ".xps")) << text;
}

void List(benchmark::State& state) {
    const Instance instance;
    WriteFiles(instance);
    const CPublicAlg alg(instance.plugin.get());
    std::vector<CPresetInfo*> presets;
    for (auto _ : state) {
        for (int i = 0; i < kNumFiles; ++i) {
            CPresetsFileInfo file(FM::KCStPath((instance.folder / (std::to_string(i) + ".xps")).c_str()));
            file.m_Section = eSectionUser;
            // The format is found out for each file within the timed loop, because a real listing
            // has to do that too.
            file.m_Format = CPresetAPI::GetPresetFileFormat(alg, file);
            std::vector<CPresetInfo*> found;
            CPresetAPI::GetPresetListWithPugi(alg, file, found, "????", "????", -1, false, false);
            presets.insert(presets.end(), found.begin(), found.end());
        }
        // The vector outlives the pass, so it must be empty again after ClearPresetInfoPtrVec;
        // otherwise the second pass would count 2000.
        if (presets.size() != kNumFiles) state.SkipWithError("other presets");
        ClearPresetInfoPtrVec(presets);
    }
}

void ParseWithPugi(benchmark::State& state) {
    const Instance instance;
    WriteFiles(instance);
    for (auto _ : state)
        for (int i = 0; i < kNumFiles; ++i) {
            // Only builds the tree of each file and throws it away; no preset is made from it.
            pugi::xml_document document;
            document.load_file((instance.folder / (std::to_string(i) + ".xps")).c_str());
            benchmark::DoNotOptimize(document.document_element());
        }
}

// ---- A YAML file of half a megabyte is read ----

std::string WriteYAML(const Instance& instance) {
    const CPublicAlg alg(instance.plugin.get());
    // The file lies in the folder of the instance and disappears with it, so callers must keep the
    // instance alive while they read.
    const std::string path = instance.folder / "Many.yps";
    CPresetInfo preset;
    alg.SaveToPreset(&preset, true, true, true, false);
    preset.SetPluginVersion("13.0.0.0");
    // Six pointers to the same preset: it is filled once but written six times, which makes the
    // file large.
    std::vector<CPresetInfo*> presets(6, &preset);
    CPresetAPI::WritePresetsDataToFile(alg, presets, FM::KCStPath(path.c_str()));
    return path;
}

void ReadYAML(benchmark::State& state) {
    const Instance instance;
    const CPublicAlg alg(instance.plugin.get());
    CPresetsFileInfo file(FM::KCStPath(WriteYAML(instance).c_str()));
    file.m_Section = eSectionUser;
    file.m_Format = eFormatYAMLFile;
    std::vector<CPresetInfo*> presets;
    for (auto _ : state) {
        CPresetAPI::ReadAllPresetsInfo(alg, file, presets, "????", true, "????", -1);
        // One entry for each of the six pointers that WriteYAML passed on.
        if (presets.size() != 6) state.SkipWithError("other presets");
        ClearPresetInfoPtrVec(presets);
    }
}

void ReadWithYAMLCpp(benchmark::State& state) {
    const Instance instance;
    const std::string path = WriteYAML(instance);
    state.counters["bytes"] = double(std::filesystem::file_size(path));
    // The whole file is parsed in each pass, though only the length of one scalar is taken from
    // the result.
    for (auto _ : state) benchmark::DoNotOptimize(YAML::LoadFile(path)["ChunkData"].Scalar().size());
}

// ---- The user steps to the next preset ----

void StepToTheNext(benchmark::State& state) {
    const std::string root = std::filesystem::temp_directory_path() / "kelvo-presets-bench-root";
    // Set before the Instance is built and removed after it is gone, so that the root stays the
    // same for its whole life. The inner block is there to end that life before the clean-up
    // below.
    setenv("KELVO_PLATFORM_ROOT", root.c_str(), 1);
    {
        const Instance instance;
        const CPublicAlg alg(instance.plugin.get());
        CPresetsManager& manager = *instance.plugin->GetPresetsManager();
        const std::filesystem::path folder = manager.GetUserMenuPresetsFolder(alg).GetPathString().c_str();
        for (int i = 0; i < kNumFiles; ++i) {
            // The number serves as both the file's name and the preset's name, so the first preset
            // can be loaded below as "0".
            const std::string name = std::to_string(i);
            std::ofstream(folder / (name + ".xps")) << instance.Save(name);
        }
        manager.RenewUserMenuPresets(alg);
        // A step needs a current preset to start from. The list is renewed first, because the
        // files were written after the manager was made.
        manager.LoadUserMenuPresetToPluginByName(alg, "0");
        // Each pass goes one preset further from where the last one stopped. A result of 0 isn't
        // enough: the manager must also say that a preset was loaded.
        for (auto _ : state)
            if (manager.LoadPresetFromCurrentPresetSection(alg, true) != 0 || !manager.WasPresetLoaded())
                state.SkipWithError("nothing loaded");
    }
    unsetenv("KELVO_PLATFORM_ROOT");
    std::filesystem::remove_all(root);
}

// The least that a step needs: one file is read and its values are loaded, with no search for the
// one that comes next.
void LoadOneFile(benchmark::State& state) {
    const Instance instance;
    const CPublicAlg alg(instance.plugin.get());
    std::ofstream(instance.folder / "One.xps") << instance.Save();
    for (auto _ : state) {
        CPresetsFileInfo file(FM::KCStPath((instance.folder / "One.xps").c_str()));
        file.m_Section = eSectionUser;
        file.m_Format = eFormatXMLFile;
        CPresetInfo preset(file);
        CPresetAPI::ReadDefaultPresetFromFile(alg, preset);
        if (alg.LoadFromPreset(&preset, false, true) != 0) state.SkipWithError("nothing loaded");
    }
}

// ---- The user opens the preset menu ----

constexpr int kNumUserPresets = 2000;

/// An instance whose user has many presets.
class User {
public:
    User() {
        // Must come before the Instance, which is why m_Instance is created in the body and not by
        // an initializer.
        setenv("KELVO_PLATFORM_ROOT", m_Root.c_str(), 1);
        m_Instance = std::make_unique<Instance>();
        CPresetsManager& manager = *m_Instance->plugin->GetPresetsManager();
        folder = manager.GetUserMenuPresetsFolder(GetAlg()).GetPathString().c_str();
        for (int i = 0; i < kNumUserPresets; ++i) {
            const std::string name = "Preset " + std::to_string(i);
            std::ofstream file(folder / (name + ".xps"));
            // The XML is written by hand, since 2000 full states would make the setup slow. Each
            // file holds 50 values, from 0 to 34.3, for a plug-in that has 2000 parameters.
            file << "<PresetXMLTree version=\"2\"><Preset Name=\"" << name
                 << "\"><PresetData><Parameters Type=\"RealWorld\">";
            for (int param = 0; param < 50; ++param) file << param * 0.7 << ' ';
            file << "</Parameters></PresetData></Preset></PresetXMLTree>";
        }
    }
    ~User() {
        // The instance goes first, while the variable and the folder that it works with still
        // exist.
        m_Instance.reset();
        unsetenv("KELVO_PLATFORM_ROOT");
        std::filesystem::remove_all(m_Root);
    }
    CPublicAlg GetAlg() const { return CPublicAlg(m_Instance->plugin.get()); }

    std::filesystem::path folder;

private:
    const std::string m_Root = std::filesystem::temp_directory_path() / "kelvo-presets-bench-root";
    std::unique_ptr<Instance> m_Instance;
};

void OpenTheMenu(benchmark::State& state) {
    const User user;
    const CPublicAlg alg = user.GetAlg();
    // One event serves all passes. The expected result is eUserCanceled, as there is no window;
    // anything else counts as a failure.
    PluginViewManager::KCEventData event;
    for (auto _ : state) // without a window, the menu is ready but can't be shown
        if (alg.GetAlg()->GetPresetsManager()->ExecutePresetMenu(
                alg, &event, PluginViewManager::KCMenuCreationOptions(), nullptr) != eUserCanceled)
            state.SkipWithError("no menu");
}

// Reads each file in the folder and makes the list of its presets, but builds no menu from them.
void ListTheUsersFiles(benchmark::State& state) {
    const User user;
    const CPublicAlg alg = user.GetAlg();
    for (auto _ : state) {
        std::vector<CPresetInfo*> presets;
        for (const auto& entry : std::filesystem::directory_iterator(user.folder)) {
            CPresetsFileInfo file(FM::KCStPath(entry.path().c_str()));
            file.m_Section = eSectionUser;
            file.m_Format = CPresetAPI::GetPresetFileFormat(alg, file);
            std::vector<CPresetInfo*> found;
            CPresetAPI::GetPresetListWithPugi(alg, file, found, "????", "????", -1, false, false);
            presets.insert(presets.end(), found.begin(), found.end());
        }
        // Each entry of the folder is read, so this holds only as long as nothing but the presets
        // written by User is in there.
        if (presets.size() != kNumUserPresets) state.SkipWithError("other presets");
        ClearPresetInfoPtrVec(presets);
    }
}

// Two lines with the same first text form a pair to compare. The counts in the texts are written
// by hand: whoever changes kNumParams, kNumFiles or kNumUserPresets must change them here too.
KELVO_BENCH("save and restore 2,000 parameters", "ours", SaveAndRestore);
KELVO_BENCH("save and restore 2,000 parameters", "pugixml and charconv", SaveAndRestoreWithPugi);
KELVO_BENCH("list 1,000 preset files", "ours", List);
KELVO_BENCH("list 1,000 preset files", "pugixml", ParseWithPugi);
KELVO_BENCH("read a YAML file of presets", "ours", ReadYAML);
KELVO_BENCH("read a YAML file of presets", "yaml-cpp", ReadWithYAMLCpp);
KELVO_BENCH("step to the next of 1,000 presets", "ours", StepToTheNext);
KELVO_BENCH("step to the next of 1,000 presets", "loading one file", LoadOneFile);
KELVO_BENCH("open the menu with 2,000 presets", "ours", OpenTheMenu);
KELVO_BENCH("open the menu with 2,000 presets", "listing the files", ListTheUsersFiles);

} // namespace
