/*
 * Times a scan of a folder with 500 plug-ins beside the bare work of opening their containers and
 * reading five resources from each. Machine sets up a whole computer in a temporary folder: the
 * setting that names the plug-in folder, the plug-ins themselves, and a host whose filter accepts
 * them all. Scan must find each of them in every pass, so a plug-in that the filter turns down
 * shows up as an error.
 */
#include "Platform/settings.h"
#include "Resources/ResHandles.h"
#include "Resources/ResourceManager.h"
#include "Scanner/KelvoPluginFolderScanner.h"
#include "Scanner/PluginDiskScannerResults.h"
#include "Scanner/ScannerWithOrWithoutGUI.h"
#include "Versus.h"
#include "support/ScopedEnvironment.h"
#include "support/TempFolder.h"

#include <cstdio>

// A host scans a folder of 500 plug-ins; beside it, their resource containers are only opened, and the
// resources read that say what is in a plug-in.
namespace {

constexpr int kPlugins = 500;

struct Machine {
    Machine() {
        RM::Init(0x20, "KelvoLib");
        // The environment variable is already set here, because members are initialized before
        // this body runs. The setting points to the folder P, where Bundle puts the plug-ins.
        platform::write_setting(platform::setting_root::machine, platform::setting_view::bits_64,
                                "SOFTWARE\\Kelvo", "LocationV13", root / "P", platform::setting_kind::text);
        for (int i = 0; i < kPlugins; ++i) {
            const std::string resources = Bundle(i) + "/Contents/Resources/";
            // Names the file extension for each type of resource; Affiliations isn't listed, and
            // its file has none.
            root.Write(resources + "extensions.txt", "AlgXML .xml InfoXML .xml ProcessXML .xml");
            root.Write(resources + "Affiliations/1", "ABCD");
            // These versions must fit the host's filter below: 1.5 lies between 1.0 and 2.0, and
            // 13.1 between 13.0 and 14.0. The type ofPI and the affiliation ABCD must match there
            // too.
            root.Write(resources + "InfoXML/1000.xml",
                       "<Info><APIVersion>13.1</APIVersion><InternalVersion>1.5</InternalVersion>"
                       "<PluginExternalVersion>13.1.0.186</PluginExternalVersion></Info>");
            root.Write(resources + "AlgXML/1001.xml",
                       "<Algorithms><cALGORITHM><Name>Plugin</Name></cALGORITHM></Algorithms>");
            root.Write(resources + "ProcessXML/1000.xml", "<Process/>");
            root.Write(
                resources + "ProcessXML/1001.xml",
                "<Process><SubComponent><SubComponentType Name='EQ'>E" + std::to_string(100 + i) +
                    "</SubComponentType><ProcessCodeMatch><thng>ofPI</thng>"
                    "<ProcessCodeDescriptionID final='yes'>f</ProcessCodeDescriptionID></ProcessCodeMatch>"
                    "</SubComponent><ProcessCodeDescription ID='f'><resID>1000</resID>"
                    "</ProcessCodeDescription></Process>");
        }
        root.Write("Host.bundle/Contents/Resources/extensions.txt", "ScanFilter .xml");
        root.Write("Host.bundle/Contents/Resources/ScanFilter/1000.xml",
                   "<ScanFilter><Version><Minimal>1.0</Minimal><Maximal>2.0</Maximal></"
                   "Version><APIVersion><Minimal>13.0</Minimal><Maximal>14.0</Maximal></"
                   "APIVersion><ThngList><Thng>ofPI</Thng></ThngList><AffiliationList><Affiliation>ABCD"
                   "</Affiliation></AffiliationList></ScanFilter>");
        RM::OpenResContainer(root.Path("Host.bundle"), 0, host, 0);
    }
    // The host's container is closed while its files still exist; the members go afterwards, the
    // environment before the folder.
    ~Machine() { RM::CloseResContainer(host); }
    // The path is relative to the root. Both the setup and Open use it, so they can't disagree
    // about where a plug-in is.
    static std::string Bundle(int i) { return "P/Plugin " + std::to_string(i) + ".bundle"; }

    TempFolder root;
    // Declared after root, whose path it needs when it is initialized.
    ScopedEnvironment environment{"KELVO_PLATFORM_ROOT", root.Text().c_str()};
    KTResContainerType* host = nullptr;
};

void Scan(benchmark::State& state) {
    Machine machine;
    KSC::KCKelvoPluginFolderScanner folders{"Bench"};
    for (auto _ : state) {
        // The list and the scanner are new in each pass, so the count below is that of a single
        // scan.
        KCKelvoComponentInfoList found;
        KSC::KCScannerWithOrWithoutGUI(machine.host, folders, 1000).ScanForComponents(found);
        if (found.GetNumComponents() != kPlugins) state.SkipWithError("it didn't find them all");
    }
}

void Open(benchmark::State& state) {
    Machine machine;
    // The same five resources that Machine writes into each bundle.
    const KCResKey keys[] = {
        {"Affiliations", 1}, {"InfoXML", 1000}, {"ProcessXML", 1000}, {"ProcessXML", 1001}, {"AlgXML", 1001}};
    for (auto _ : state)
        for (int i = 0; i < kPlugins; ++i) {
            KTResContainerType* plugin = nullptr;
            RM::OpenResContainer(machine.root.Path(Machine::Bundle(i)), 0, plugin, 0);
            // The temporary KCStRes is gone at the end of each statement, so none is left when the
            // container is closed.
            for (const KCResKey& key : keys) benchmark::DoNotOptimize(RM::KCStRes(plugin, key).GetResData());
            RM::CloseResContainer(plugin);
        }
}

KELVO_BENCH("scan 500 plug-ins", "ours", Scan);
KELVO_BENCH("scan 500 plug-ins", "opening their resources", Open);

} // namespace
