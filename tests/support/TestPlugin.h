/*
 * Runs a minimal plug-in against a fake host, with its descriptions in a bundle made for the test.
 * TestInstance writes the bundle, opens it as a container and constructs the plug-in from it;
 * Start then attaches the host and takes the plug-in through its initialization. TestPlugin
 * overrides the hooks of cALGORITHM to note what reaches it, and its public fields let a test
 * choose what some of the hooks answer.
 */
#pragma once

#include "Algorithm/Algorithm.h"
#include "Automation/MidiParamController.h"
#include "support/FakeHost.h"
#include "support/ScopedEnvironment.h"
#include "support/TestBundle.h"
#include "support/TestControl.h"

#include <memory>
#include <optional>

/// A plug-in that does the least: each changed parameter goes to the coefficient of its number.
class TestPlugin : public cALGORITHM {
public:
    using cALGORITHM::cALGORITHM;
    using cALGORITHM::SendSyncMessageToInstances;

    std::vector<size_t> updated;  ///< parameters that changed
    std::vector<size_t> notified; ///< parameters that automation heard of
    std::vector<size_t> touched;
    // Holds the sender's pointer, not a copy of the data, so look at it only while the sender
    // keeps that memory.
    std::vector<std::pair<KCFourCC, const char*>> messages;
    // Its result becomes the answer to the message; without it the answer is 0.
    std::function<int()> onMessage;
    std::function<void()> onFinishCreate;
    bool isInterestedInFiles = false;
    bool hasNoise = false;
    std::unique_ptr<MidiParamController> midi; ///< null: the plug-in maps no events
    int midiUpdates = 0;
    const void* modSources = nullptr; ///< a KSModSourceTable; null: the plug-in has none

    void Touch(size_t id) override {
        {
            // The inner block releases this lock before the base class is called below.
            const KCAlgorithmLocker lock(*this); // MIDI and the user touch on threads of their own
            touched.push_back(id);
        }
        cALGORITHM::Touch(id);
    }
    void NotifyParamValue(size_t id) override {
        {
            const KCAlgorithmLocker lock(*this);
            notified.push_back(id);
        }
        cALGORITHM::NotifyParamValue(id);
    }
    bool IsInterestedInDraggedFile(const char*, size_t) override { return isInterestedInFiles; }
    bool IsNoiseGenEnabled() const override { return hasNoise; }
    void SetNoiseGenLevel(double level) override { hasNoise = level > 0; }
    MidiParamController* GetMidiParamController() override { return midi.get(); }
    void UpdateMidiParamSelf() override { ++midiUpdates; }
    int GetPluginInfo_struct_Private(void* out, int64_t selector) override {
        // Answers one selector only, and only once a test has set a table; -1 leaves `out`
        // untouched.
        if (selector != 1 || !modSources) return -1;
        *static_cast<const void**>(out) = modSources;
        return 0;
    }
    KCGUIControl* CreateSpecificControls(CStandardGUI_X* gui, const KCFixedStringBase& type) override {
        return type == "Box" ? new TestControl(gui) : nullptr;
    }

protected:
    KTBuffers* UpdateParamSelf(size_t id) override {
        updated.push_back(id);
        // A parameter without a coefficient of its number is noted but sends nothing. After
        // Start(2), parameters 0 and 1 yield a buffer and parameter 2 yields null.
        if (int(id) >= GetCoefsNum()) return nullptr;
        ConvertFracToCoefs(GetParamRealWorld(id), int(id));
        return PrepareCoefBuffer(int(id), 1, GetPointerToCoef(GetActiveSetup(), int(id)), true);
    }
    KTBuffers* UpdateAlgSelf() override { return nullptr; }
    KTBuffers* InitAlgSelf(bool) override { return nullptr; }
    int UpdateDisplaySelf(size_t id) override {
        // Nothing is drawn here, so clearing the flag is all it takes to count the display as
        // updated.
        SetParamToUpdateFlag(id, 0);
        return 0;
    }
    bool GetInitialStatesSelf(char*) override { return true; }
    int FinishCreateSelf() override {
        if (onFinishCreate) onFinishCreate();
        return 0;
    }
    int ReceiveMessageSelf(char* data, KCFourCC type) override {
        messages.emplace_back(type, data);
        return onMessage ? onMessage() : 0;
    }
};

/// A bundle with descriptions, a host and an instance.
struct TestInstance {
    explicit TestInstance(const std::string& paramXML = "", const std::string& algXML = "",
                          KCFourCC type = "ofPI") {
        const char* const root = "KELVO_PLATFORM_ROOT";
        if (!getenv(root)) m_Root.emplace(root, (bundle.Folder() / "home").c_str());
        // Replaces the shorter list that the constructor of TestBundle wrote. XMLR is not in this
        // one, so a test that needs it must write its own.
        bundle.Write("extensions.txt",
                     "ParamXML .xml AlgXML .xml ProcessXML .xml GUIXML .xml Skin .xml Presets .xml "
                     "InfoXML .xml DAEFlags .xml PNG_ .png");
        if (!paramXML.empty()) bundle.Write("ParamXML/1000.xml", paramXML);
        if (!algXML.empty()) bundle.Write("AlgXML/1001.xml", algXML);
        info.componentType = type;
        info.componentSubType = "TEST";
        info.pluginFilePath = bundle.Path();
        container = bundle.Open();
        plugin = std::make_unique<TestPlugin>(info, container);
    }
    ~TestInstance() {
        // The plug-in was built on the container, so it is disposed of and deleted before the
        // container closes. The check allows for a test that has already reset the pointer.
        if (plugin) plugin->Dispose();
        plugin.reset();
        RM::CloseResContainer(container);
    }

    /// Attaches the host and goes on to a running instance with so many coefficients.
    void Start(int numCoefs = 0) { Start(*plugin, numCoefs); }
    // The host is attached first, so that FinishCreate can already call it, and the number of
    // coefficients is set before the instance data is initialized. An error from FinishCreate
    // doesn't stop the sequence; a test has to look at `error`.
    void Start(cALGORITHM& alg, int numCoefs = 0) {
        alg.SetExecCallBack(FakeHost::Call, host.Refcon());
        error = alg.FinishCreate();
        alg.SetPluginValue_int32_t("coefs:num", numCoefs);
        alg.InitInstanceData();
        alg.InitData();
        alg.SetProcessActive(true);
        // Comes last, so that calls made during the start don't mix with those the test is about.
        host.Forget();
    }

    TestBundle bundle;
    KelvoComponentInfo info;
    KTResContainerType* container = nullptr;
    FakeHost host;
    std::unique_ptr<TestPlugin> plugin;
    int error = 0; ///< of FinishCreate

private:
    std::optional<ScopedEnvironment> m_Root; ///< the user's folders, unless the test has its own
};
