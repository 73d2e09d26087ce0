#include "Algorithm/NativeProcess.h"

#include "Core/CpuInfo.h"
#include "Core/MemObj.h"
#include "support/TestPlugin.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

const FM::KCStPath kModule(KELVO_TEST_MODULES "/process_code.dll");

int NumLiveSetups(KCNativeProcessFunc& code) {
    return reinterpret_cast<int (*)()>(code.GetAFuncIfExists("NumLiveSetups"))();
}

std::string Text(const Utils::KCStMemObj& block) {
    return {static_cast<const char*>(block.GetPtr()), block.GetPtrSize()};
}

/// An instance whose bundle holds native code.
struct NativeInstance : TestInstance {
    explicit NativeInstance(KCFourCC type = "ofPI") : TestInstance("", "", type) {
        plugin->SetExecCallBack(FakeHost::Call, host.Refcon());
    }
    void Put(const std::string& name, const std::string& content = "") const {
        bundle.Folder().Write("X.bundle/Contents/" + name, content);
    }
    std::string FindVariant() const {
        KCFixedString<1023> path;
        KCFixedString<63> processorName;
        EXPECT_EQ(plugin->GetNativeProcessDLLPath(path, processorName), 0);
        return FM::KCStPath(path.c_str()).GetLeaf().c_str() + std::string("|") + processorName.c_str();
    }
};

TEST(NativeProcess, LoadsTheEntryPoints) {
    KCNativeProcessFunc code;
    EXPECT_EQ(code.GetError(), eSomeThingNotInitailzed);
    code.LoadProcessFunc(kModule, "Compress");
    EXPECT_EQ(code.GetError(), 0);
    EXPECT_NE(code.GetMainProcessFunc(), nullptr);
    EXPECT_EQ(code.GetProcessDeallocFunc(), nullptr);
    char count = 0;
    code.CallAllocForProcessFunc(&count, nullptr, nullptr);
    EXPECT_EQ(count, 1);

    code.UnloadProcessFunc();
    EXPECT_EQ(code.GetError(), eSomeThingNotInitailzed);
    EXPECT_EQ(code.GetMainProcessFunc(), nullptr);
    EXPECT_EQ(code.GetProcessAllocFunc(), nullptr);
    EXPECT_EQ(code.GetAFuncIfExists("Compress"), nullptr);
    code.CallAllocForProcessFunc(&count, nullptr, nullptr);
    EXPECT_EQ(count, 1);

    EXPECT_FALSE(KCNativeProcessFunc(kModule, "Expand").IsValid());
    EXPECT_FALSE(KCNativeProcessFunc(FM::KCStPath("/no/such.dll"), "Compress").IsValid());
}

TEST(NativeProcess, EachVectorLibrarySetupIsDisposedOfOnce) {
    KCNativeProcessFunc code(kModule, "Compress");
    KCPluginVecLibSetup setup(code, 512);
    EXPECT_EQ(*static_cast<int*>(setup.GetVecLibSetupPtr()), 512);
    setup.PrepareNewVecLibSetup(64);
    EXPECT_EQ(*static_cast<int*>(setup.GetVecLibSetupPtr()), 64);
    EXPECT_EQ(NumLiveSetups(code), 1);
    setup.Dispose();
    setup.Dispose();
    EXPECT_EQ(setup.GetVecLibSetupPtr(), nullptr);
    EXPECT_EQ(NumLiveSetups(code), 0);

    KCNativeProcessFunc other(FM::KCStPath(KELVO_TEST_MODULES "/extra/extra.dll"), "ExtraAnswer");
    EXPECT_TRUE(other.IsValid());
    EXPECT_EQ(KCPluginVecLibSetup(other, 1).GetVecLibSetupPtr(), nullptr);
    EXPECT_FALSE(other.IsValid());
}

TEST(NativeProcess, TheComponentTypeTellsWhereCodeRuns) {
    const struct {
        const char* type;
        bool isNative, isTovrin;
        int family;
    } cases[] = {{"tqPI", true, true, 3},   {"ofPI", true, false, 3},  {"mxNT", true, false, 3},
                 {"pDPI", false, false, 1}, {"sigN", false, false, 3}, {"????", false, false, 0}};
    for (const auto& c : cases) {
        NativeInstance instance(c.type);
        EXPECT_EQ(instance.plugin->IsNative(), c.isNative) << c.type;
        EXPECT_EQ(instance.plugin->IsTovrin(), c.isTovrin) << c.type;
        const SProcessorSpec processor = instance.plugin->GetDefaultProcessorForComponent();
        EXPECT_EQ(processor.m_Family, c.family) << c.type;
        EXPECT_EQ(processor.m_Specific, c.family ? 0 : -1) << c.type;
    }
}

TEST(NativeProcess, TheBestVariantOfABundleIsTaken) {
    const std::string variants[] = {
        "AVX512Processor.dll|AVX512 Core Architecture", "AVXProcessor.dll|AVX Core Architecture",
        "GenericWinProcess.dll|x64 (Generic)", "GenericMultiCoreProcessor.dll|Generic Core Architecture"};
    // Where the search of this machine begins.
    const std::map<ProcessorType, size_t> begins = {
        {eProcessorMultiCoreAVX512, 0}, {eProcessorMultiCoreAVX, 1}, {eProcessorGeneric, 2}};
    const size_t begin = begins.contains(GetCPUType()) ? begins.at(GetCPUType()) : 3;
    NativeInstance instance;
    EXPECT_EQ(instance.FindVariant(), "|????");
    for (size_t i = std::size(variants); i-- > 0;) {
        instance.Put("Win64/" + variants[i].substr(0, variants[i].find('|')));
        EXPECT_EQ(instance.FindVariant(), variants[std::max(i, begin)]);
    }
    KCFixedString<31> resourceType;
    char name[32];
    instance.bundle.Folder().Write("Diagnostics/generic_multicore_processor/on", "");
    EXPECT_EQ(instance.plugin->GetNativeProcessResourceType(resourceType, name), 0);
    EXPECT_STREQ(resourceType.c_str(), "GenericMultiCoreProcessor");
    EXPECT_STREQ(name, "Generic Core Architecture");

    instance.bundle.Write("extensions.txt", "GenericMultiCoreProcessor .bin AVXP .bin");
    instance.bundle.Write("GenericMultiCoreProcessor/1000.bin", "code");
    instance.bundle.Write("AVXP/1000.bin", "other");
    RM::CloseResContainer(instance.container);
    instance.container = instance.bundle.Open();
    Utils::KCStMemObj code;
    EXPECT_EQ(instance.plugin->ReadAndDecryptNativeCode(code, 0u), 0);
    EXPECT_EQ(Text(code), "code");
    EXPECT_EQ(instance.plugin->ReadAndDecryptNativeCode(code, "AVXP"), 0);
    EXPECT_EQ(Text(code), "other");

    instance.host.dspType = "563 ";
    instance.plugin->SetExecCallBack(FakeHost::Call, instance.host.Refcon());
    FM::KCStPath path;
    EXPECT_EQ(instance.plugin->GetPathToNativeProcessDLL(path), -5002);
    EXPECT_EQ(instance.plugin->GetNativeProcessResourceType(resourceType, name), -5002);
    EXPECT_STREQ(resourceType.c_str(), "????");
}

TEST(NativeProcess, AnInstanceLoadsItsCode) {
    struct Native : TestPlugin {
        using TestPlugin::TestPlugin;
        int initialised = 0;
        void InitProcessCodeSelf() override { ++initialised; }
    };
    NativeInstance instance;
    for (const char* resource : {"ProcessXML/1000.xml", "ProcessXML/1001.xml"})
        instance.bundle.Write(resource, "<P/>");
    instance.info.compProcCodeDesc.SetProcessFuncName("Compress");
    Native plugin(instance.info, instance.container);
    plugin.SetExecCallBack(FakeHost::Call, instance.host.Refcon());
    EXPECT_EQ(plugin.InitProcessCode(), 0);
    EXPECT_EQ(plugin.GetNativeProcessFunc(), nullptr);
    EXPECT_EQ(plugin.initialised, 0);

    plugin.SetPluginValue_bool("UsesProcessFunctionInAlg", true);
    plugin.SetPluginValue_bool("UsesVecLibSetup", true);
    EXPECT_NE(plugin.InitProcessCode(), 0); // no code in the bundle
    EXPECT_EQ(plugin.initialised, 0);
    std::filesystem::create_directories(instance.bundle.Folder() / "X.bundle/Contents/Win64");
    std::filesystem::copy_file(KELVO_TEST_MODULES "/process_code.dll",
                               instance.bundle.Folder() /
                                   "X.bundle/Contents/Win64/GenericMultiCoreProcessor.dll");
    EXPECT_EQ(plugin.InitProcessCode(), 0);
    EXPECT_EQ(plugin.initialised, 1);
    ASSERT_NE(plugin.GetNativeProcessFunc(), nullptr);
    EXPECT_NE(plugin.GetNativeProcessFunc()->GetMainProcessFunc(), nullptr);
    plugin.GetVecLibSetup().PrepareNewVecLibSetup(8);
    EXPECT_EQ(NumLiveSetups(*plugin.GetNativeProcessFunc()), 1);
    plugin.Dispose();
    EXPECT_EQ(plugin.GetNativeProcessFunc(), nullptr);
}

TEST(NativeProcess, ANetworkShellGetsCodeForItsOwnSystem) {
    NativeInstance instance("tqPI");
    TestPlugin& plugin = *instance.plugin;
    EXPECT_EQ(plugin.GetTQProcessSize(eProcessorMultiCoreAVX512, eOSTovrin), 0u);
    EXPECT_EQ(plugin.RetrieveTQProcessCode(eProcessorMultiCore, eOSTovrin, std::string(1, ' ').data()), -1);
    instance.Put("Linux64/XLMC", "0123456789");
    EXPECT_EQ(plugin.GetTQProcessSize(eProcessorMultiCoreAVX, eOSTovrin), 10u);
    instance.Put("Linux64/XLAV", "vectors");
    EXPECT_EQ(plugin.GetTQProcessSize(eProcessorMultiCoreAVX, eOSTovrin), 7u);
    EXPECT_EQ(plugin.GetTQProcessSize(eProcessorMultiCoreAVX512, eOSTovrin), 10u);
    std::string code(7, ' ');
    EXPECT_EQ(plugin.RetrieveTQProcessCode(eProcessorMultiCoreAVX, eOSTovrin, code.data()), 0);
    EXPECT_EQ(code, "vectors");
    Utils::KCStMemObj block;
    const FM::KCStPath file = instance.bundle.Path("/Contents/Linux64/XLAV");
    EXPECT_EQ(GetDataPtrFromBinFile(file, block), 0);
    EXPECT_EQ(Text(block), "vectors");
    EXPECT_EQ(GetDataPtrFromBinFile(file, block), -1);
    EXPECT_EQ(GetDataPtrFromBinFile(FM::KCStPath(file, "../none"), block), eFMFileNotFound);
    EXPECT_EQ(plugin.GetTQProcess(eProcessorMultiCore, eOSTovrin, nullptr, nullptr), -18001);
    EXPECT_EQ(plugin.RetrieveTQProcessCode(eProcessorMultiCore, eOSWindows, code.data()), -18001);
}

TEST(NativeProcess, ANetworkShellNamesItsProcessor) {
    NativeInstance instance("tqPI");
    int kind = 0, family = 0;
    bool answersKind = true;
    EXPECT_STREQ(instance.plugin->GetTovrinProcessorName().c_str(), "Error");
    instance.host.onOther = [&](const FakeHost::Entry& call) {
        const bool isKind = call.operation == KPAPI_PROCESS_MEMORY::eHostGetProcessorKind;
        if (isKind && !answersKind) return;
        *static_cast<int32_t*>(call.a) = isKind ? kind : family;
        *static_cast<int32_t*>(call.b) = 1;
    };
    for (const auto& [k, f, name] : {std::tuple(10, 2, "GenericMultiCore"),
                                     {11, 4, "AVX"},
                                     {12, 2, "AVX512"},
                                     {3, 2, "Generic"},
                                     {11, 3, "Error"}}) {
        kind = k;
        family = f;
        EXPECT_STREQ(instance.plugin->GetTovrinProcessorName().c_str(), name);
    }
    family = 2;
    answersKind = false;
    EXPECT_STREQ(instance.plugin->GetTovrinProcessorName().c_str(), "Error");
}

} // namespace
