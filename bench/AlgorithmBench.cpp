/*
 * Measures two costs against the size of their surroundings: turning the last parameter of a
 * plug-in with 2,000 or 20 of them, and creating one more instance beside 999 or 9 others.
 * TurnOneOf writes a small bundle of its own and drives Knobs from it, while CreateOneMore loads
 * the built Equaliser bundle through Equalisers. In both, AnswerAsHost plays the host. The
 * surroundings are built before the timed loop, so the two sizes should come out alike.
 */
#include "Algorithm/Algorithm.h"
#include "Core/Bundle.h"
#include "Files/File.h"
#include "Resources/ResourceManager.h"
#include "Versus.h"

#include <filesystem>
#include <string>

// What hosts do all day: turn parameters and load more instances. Neither may cost more as things grow.
namespace {

/// Grants every request with the same buffer.
int AnswerAsHost(int operation, int64_t, void* a, void*, void* c) {
    using namespace KPAPI_PROCESS_MEMORY;
    // Static, because the caller goes on using the buffer after this function has returned. There
    // is one for all requests, so a new one overwrites the last.
    static char words[64];
    static BUFFER_HEADER buffer;
    if (operation == eHostAllocate) {
        // The header is copied first, so what the plug-in asked for stays in it and just the data
        // pointer changes. The data has to fit into the 64 bytes of words.
        buffer = *static_cast<const BUFFER_HEADER*>(a);
        buffer.m_Data = words;
        *static_cast<BUFFER_HEADER**>(c) = &buffer;
    }
    return operation == eHostAllocate || operation == eHostFree ? 0 : -1;
}

/// Each parameter is the coefficient of its number.
class Knobs : public cALGORITHM {
public:
    using cALGORITHM::cALGORITHM;

protected:
    // The parameter's id is also the index of its coefficient, which is why TurnOneOf sets
    // "coefs:num" to the number of parameters.
    KTBuffers* UpdateParamSelf(size_t id) override {
        ConvertFracToCoefs(GetParamRealWorld(id), int(id));
        return PrepareCoefBuffer(int(id), 1, GetPointerToCoef(GetActiveSetup(), int(id)), true);
    }
    KTBuffers* UpdateAlgSelf() override { return nullptr; }
    KTBuffers* InitAlgSelf(bool) override { return nullptr; }
    int UpdateDisplaySelf(size_t) override { return 0; }
    bool GetInitialStatesSelf(char*) override { return true; }
};

void TurnOneOf(benchmark::State& state, int numParams) {
    const auto folder = std::filesystem::temp_directory_path() / "kelvo-algorithm-bench.bundle";
    const FM::KCStPath bundle(folder.c_str());
    FM::ReplaceFile(FM::KCStPath(bundle, "Contents/Resources/extensions.txt"), "ParamXML .xml");
    // One Parameter element with an array size stands for all the knobs, so the XML stays equally
    // short for 20 and 2,000.
    FM::ReplaceFile(FM::KCStPath(bundle, "Contents/Resources/ParamXML/1000.xml"),
                    "<P><Parameter Name=\"Knob\" ParamArraySize=\"" + std::to_string(numParams) +
                        "\"><Scale><Maximum>1000</Maximum>"
                        "<ScaleType>linear</ScaleType></Scale></Parameter></P>");
    RM::Init(0, "bench");
    KTResContainerType* container = nullptr;
    RM::OpenResContainer(bundle, 0, container, 0);
    {
        // The inner scope destroys the plug-in before its container is closed below.
        Knobs plugin(KelvoComponentInfo(), container);
        plugin.SetExecCallBack(AnswerAsHost, 0);
        plugin.FinishCreate();
        // Has to come before InitData, since UpdateParamSelf addresses a coefficient for each
        // knob.
        plugin.SetPluginValue_int32_t("coefs:num", numParams);
        plugin.InitData();
        plugin.SetProcessActive(true);
        // The last parameter is the worst case for a search that starts at the front.
        const size_t id = plugin.GetNumParams() - 1;
        double knob = 0;
        for (auto _ : state) {
            // Counts 1, 2 and so on to 1000, the maximum in the XML, then starts again at 0, so no
            // pass sends the value of the pass before.
            knob = knob < 1000 ? knob + 1 : 0;
            KTBuffers* chain = plugin.UpdateParamRequestState(id, knob);
            if (!chain) state.SkipWithError("nothing sent");
            plugin.FreeBuffers(chain);
        }
        plugin.Dispose();
    }
    RM::CloseResContainer(container);
    std::filesystem::remove_all(folder);
}

/// The example plug-in's instances; each one lives on.
class Equalisers {
public:
    Equalisers() {
        // The bundle is looked for one folder above the program's own: for build/bench/program it
        // is build/Equaliser.bundle.
        const auto build = std::filesystem::canonical("/proc/self/exe").parent_path().parent_path();
        m_Info.pluginFilePath = FM::KCStPath((build / "Equaliser.bundle").c_str());
        m_Info.componentType = "ofPI";
        m_Info.componentSubType = "EQ3M";
        RM::Init(0, "bench");
        m_Module.SetUseCaching(false);
        m_Module.Load(m_Info.pluginFilePath);
        RM::OpenResContainer(m_Info.pluginFilePath, 0, m_Container, 0);
        m_Create = reinterpret_cast<KTCreate>(m_Module.GetFunctionPointerForName("CreateAlgorithm"));
    }
    ~Equalisers() {
        // The instances were created with the container, so they go before it is closed. Left to
        // the member's own destruction, they would go after it.
        m_Instances.clear();
        RM::CloseResContainer(m_Container);
    }

    // Takes an instance through the whole start-up, with the callback set before FinishCreate. The
    // caller owns the result.
    std::unique_ptr<cALGORITHM> Create() {
        std::unique_ptr<cALGORITHM> plugin(m_Create(m_Info, m_Container));
        plugin->SetExecCallBack(AnswerAsHost, 0);
        plugin->FinishCreate();
        plugin->InitInstanceData();
        plugin->InitProcessCode();
        plugin->InitData();
        return plugin;
    }
    void KeepUntil(size_t count) {
        while (m_Instances.size() < count) m_Instances.push_back(Create());
    }

private:
    using KTCreate = cALGORITHM* (*)(const KelvoComponentInfo&, KTResContainerType*&);

    // Declared first and so destroyed last: the code of the instances comes from this module.
    Utils::KCBundle m_Module;
    KelvoComponentInfo m_Info;
    KTResContainerType* m_Container = nullptr;
    KTCreate m_Create = nullptr;
    std::vector<std::unique_ptr<cALGORITHM>> m_Instances;
};

void CreateOneMore(benchmark::State& state, size_t present) {
    Equalisers equalisers;
    equalisers.KeepUntil(present);
    // The temporary pointer deletes the instance at the end of the statement, so the number of
    // others stays at `present` in each pass.
    for (auto _ : state) equalisers.Create()->Dispose();
}

KELVO_BENCH("turn one of 2,000 parameters", "ours", TurnOneOf, 2000);
KELVO_BENCH("turn one of 2,000 parameters", "one of 20", TurnOneOf, 20);
// 999 are kept and the measured one is the thousandth.
KELVO_BENCH("create the thousandth instance", "ours", CreateOneMore, 999);
KELVO_BENCH("create the thousandth instance", "the tenth", CreateOneMore, 9);

} // namespace
