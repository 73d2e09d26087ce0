/*
 * Calls the request handlers directly, without a host, against a running test plug-in with two
 * controls. A request leads to its header, the header to an instance record and that to the
 * plug-in; parameters and small results travel as JSON, while larger or binary data pass through
 * the header's data pointer and output. The later tests skip the request and ask the instance
 * record by four-character selector. Most failures are checked by their exact code, so a changed
 * code breaks these tests.
 */
#include "Automation/HostRequests.h"

#include "Automation/AutomationControl.h"
#include "Automation/AutomationInfo.h"
#include "Automation/HostRequestRecord.h"
#include "Automation/MidiEvent.h"
#include "Automation/PluginInfo.h"
#include "Presets/PresetInfo.h"
#include "support/TestGUI.h"
#include "support/TestPlugin.h"

#include <gtest/gtest.h>
#include <limits>

namespace {

using namespace KelvoAPI3Internal;

struct HostRequests : testing::Test {
    HostRequests() {
        // Both controls get the same rectangle, 40 by 40 at (10, 20), so a point inside one is
        // inside the other as well.
        const auto control = [](const char* name) {
            return std::string("<cCONTROLLER Name='") + name +
                   "'><Class Type='Box'/><ControlRect left='10' top='20' width='40' height='40'/>"
                   "<MaxSelection>1</MaxSelection><Flags><Automatable/><CanAttachToMIDI/></Flags>"
                   "<ParameterList><Param Name='" +
                   name + "' LeadParam='true'/></ParameterList></cCONTROLLER>";
        };
        a.bundle.Write("GUIXML/1000.xml", "<GUITree version='4'><Control_List>" + control("Gain") +
                                              control("Mode") + "</Control_List></GUITree>");
        // The category belongs to "ELSE", whereas the plug-in under test is "TEST"; the "pcat"
        // selector later has to find nothing because of that.
        a.bundle.Write("DAEFlags/1000.xml",
                       "<DAEFlags><SubComponent SubComp='ELSE'><DAECategory>ePlugInCategory_EQ</DAECategory>"
                       "</SubComponent></DAEFlags>");
        a.Start();
        // Copies only the component part of the record; the algorithm pointer is set apart from
        // it, and tests clear it to play an instance without a plug-in.
        static_cast<KelvoComponentInfo&>(plugin) = a.info;
        plugin.m_Algorithm = a.plugin.get();
        header.m_Instance = &plugin;
        request.m_Header = &header;
    }
    // Clears the response first, so a result seen afterwards comes from this call. The header is
    // left alone: data pointer, size and output carry over from one call to the next unless the
    // test sets them.
    int Ask(int (*operation)(KTRequest&), nlohmann::json params) {
        request.m_Request = {{"params", std::move(params)}};
        request.m_Response = nullptr;
        return operation(request);
    }

    TestInstance a{
        R"(<Params><Parameter Name="Gain"><Scale><ScaleType>linear</ScaleType><Minimum>-18</Minimum>
        <Maximum>18</Maximum><Resolution>0.1</Resolution></Scale></Parameter><Parameter Name="Mode"><Scale>
        <ScaleType>toggle</ScaleType><Resolution>5</Resolution></Scale></Parameter></Params>)"};
    PluginInstance plugin;
    KSAPI3CallHeader header;
    KTRequest request;
};

TEST_F(HostRequests, ReadAndWriteNamedValues) {
    EXPECT_EQ(Ask(SetPluginValue_double, {{"key", "x"}, {"value", 1.5}}), 0);
    double value = 0;
    header.m_Data = &value;
    // Four bytes cannot hold a double, so the value comes back in the JSON response. With eight it
    // is written straight to the pointer and the response stays null.
    header.m_DataSize = 4;
    EXPECT_EQ(Ask(GetPluginValue_double, {{"key", "x"}}), 0);
    EXPECT_EQ(request.m_Response["result"]["value"], 1.5);
    header.m_DataSize = 8;
    EXPECT_EQ(Ask(GetPluginValue_double, {{"key", "x"}}), 0);
    EXPECT_EQ(value, 1.5);
    EXPECT_TRUE(request.m_Response.is_null());

    // A failure shows in three places: the return value, the header's error and a text that names
    // the operation.
    EXPECT_EQ(Ask(GetPluginValue_c_str, {{"key", "missing"}}), -25001);
    EXPECT_EQ(header.m_Error, -25001);
    EXPECT_STREQ(request.m_ErrorText.c_str(), "GetPluginValue_c_str returned error");
    try {
        // The number 1 is not taken for a bool. The JSON library throws its type error 302, and
        // the handler lets it pass to the caller.
        Ask(SetPluginValue_bool, {{"key", "x"}, {"value", 1}});
        FAIL();
    } catch (const nlohmann::json::type_error& error) {
        EXPECT_EQ(error.id, 302);
    }
}

TEST_F(HostRequests, SayWhatAMidiEventMoves) {
    // Both controls listen to the same controller number 7 and the same event type, so one event
    // has to report both.
    for (int control : {0, 1})
        EXPECT_EQ(Ask(SetMIDIControlID, {{"control_index", control}, {"midi_control_id", 7}}), 0);
    for (int i : {0, 1}) a.plugin->GetAutomationControl(unsigned(i))->SetMIDIEventType(4);
    const unsigned char data[4] = {0, 7, 64, 0};
    kvMIDI::KelvoMidiEvent event(0, 0, 4, 3, data, nullptr);
    header.m_Data = &event;
    EXPECT_EQ(Ask(GetMIDIEventControls, nullptr), 0);
    // Two records of 312 bytes each make 624; the second one belongs to control 1.
    EXPECT_EQ(header.m_Output.GetPtrSize(), 624u);
    EXPECT_EQ(static_cast<const ControllerAutomationInfoVer11*>(header.m_Output.GetPtr())[1].m_ControlIndex,
              1);

    header.m_Data = nullptr;
    EXPECT_EQ(Ask(GetMIDIEventControls, nullptr), eMemNullPointer);
    EXPECT_EQ(Ask(GetMIDIControlID, {{"control_index", 99}}), -3515);
}

TEST_F(HostRequests, AnswerWithoutAWindowOrAnInstance) {
    // Without a window, asking for a control at a point is an error, yet setting the view
    // rectangle succeeds and does nothing visible.
    EXPECT_EQ(Ask(InsideWhichControl, {{"x", 1}, {"y", 1}}), -3521);
    EXPECT_EQ(Ask(SetViewRect, nullptr), 0);
    EXPECT_EQ(Ask(GetPresetCompatibleSubComps, nullptr), 0);
    EXPECT_EQ(request.m_Response["result"]["sub_comps"], nlohmann::json::array({"TEST"}));
    header.m_Instance = nullptr;
    EXPECT_EQ(Ask(GetPresetCompatibleSubComps, nullptr), eMemNullPointer);
}

TEST_F(HostRequests, ReachTheWindow) {
    auto* gui = new CStandardGUI_X(a.container, "Primary");
    gui->InitGui(a.plugin.get(), KCResKey("GUIXML", 1000));
    gui->FinishCreate();
    // From here on the plug-in finds the window by this name; DisposeAdditionalGUIs at the end of
    // the test takes it down again.
    a.plugin->SetGUIPointer("Primary", gui);

    // An unknown window name still gets an answer, from the only window there is. The point (30,
    // 30) lies in both controls and the first, index 0, is reported; x = 5 is left of both and
    // gives -1 without an error.
    EXPECT_EQ(Ask(InsideWhichControl, {{"gui_name", "Nobody"}, {"x", 30}, {"y", 30}}), 0);
    EXPECT_EQ(request.m_Response["result"]["control_index"], 0);
    EXPECT_EQ(Ask(InsideWhichControl, {{"x", 5}, {"y", 30}}), 0);
    EXPECT_EQ(request.m_Response["result"]["control_index"], -1);
    EXPECT_EQ(Ask(GetGuiControlPtrByNameHack, {{"control_name", "Mode"}}), 0);
    EXPECT_EQ(header.m_Data, gui->GetControlPtrByName("Mode"));
    // No button is pressed, and the pointer left in the header by the previous request has to be
    // overwritten with null.
    EXPECT_EQ(Ask(GetPressedToolbarButtonHack, nullptr), -3522);
    EXPECT_EQ(header.m_Data, nullptr);

    KURect<short> wanted(0, 0, 200, 100), rect;
    // A rectangle of four shorts takes 8 bytes. The short size goes first: it returns 0 but must
    // leave the view as it was, which could not be seen once the right size had been applied.
    for (const unsigned size : {4u, 8u}) {
        header.m_Data = &wanted;
        header.m_DataSize = size;
        EXPECT_EQ(Ask(SetViewRect, nullptr), 0);
        gui->GetViewRect(rect);
        EXPECT_EQ(rect == wanted, size == 8);
    }
    a.plugin->DisposeAdditionalGUIs();
}

TEST_F(HostRequests, HandPresetsOver) {
    Preset::CPresetInfo preset;
    preset.SetPresetName("Loud");
    // State 3 goes into the preset and the parameter is then set back to 0, so finding 3 again
    // proves that the request loaded it.
    a.plugin->GetParam(1)->SetStateAndUpdate(3, eSetupA);
    a.plugin->SaveToPreset(&preset, true, false, false, false, false);
    a.plugin->GetParam(1)->SetStateAndUpdate(0, eSetupA);
    preset.SetAllLoadFlags(true);
    header.m_Data = &preset;
    EXPECT_EQ(Ask(SetCurrentPresetInfoHack, nullptr), 0);
    EXPECT_EQ(a.plugin->GetParamState(1), 3);

    Preset::CPresetInfo current;
    header.m_Data = &current;
    EXPECT_EQ(Ask(GetCurrentPresetInfoHack, nullptr), 0);
    EXPECT_EQ(current.GetPresetName(), "Loud");
    a.plugin->GetParam(1)->SetStateAndUpdate(0, eSetupA);
    // Drops the calls recorded so far, so that the single execute counted below belongs to this
    // load. The header still points to the preset just fetched, which shows that a fetched preset
    // can be loaded as it is.
    a.host.Forget();
    EXPECT_EQ(Ask(SetCurrentPresetInfoHack, nullptr), 0);
    EXPECT_EQ(a.plugin->GetParamState(1), 3);
    EXPECT_EQ(a.host.Count(KPAPI_PROCESS_MEMORY::eHostExecute), 1u) << "it is heard";
    EXPECT_EQ(Ask(PreparePresetChunkHack, {{"get_specific_chunk", false}, {"is_midi", false}}), 0);
    EXPECT_FALSE(header.m_Output.Empty());
}

TEST_F(HostRequests, SelectorsReachTheInstance) {
    const auto code = [](const char* selector) { return uint32_t(KCFourCC(selector)); };
    size_t size = 0;
    EXPECT_EQ(GetPluginInfo_size_t(plugin, code("cais"), size, 0), 0);
    EXPECT_EQ(size, 312u);
    // Starts at a value that is not the answer, so the 0 below must have been written by the call.
    double value = 500;
    EXPECT_EQ(GetPluginInfo_double(plugin, code("prfs"), value, 0), 0);
    EXPECT_EQ(value, 0);
    EXPECT_EQ(GetPluginInfo_double(plugin, code("prfs"), value, -1), -18001);
    bool flag = false;
    EXPECT_EQ(GetPluginInfo_bool(plugin, code("susp"), flag, 0), 0);
    EXPECT_TRUE(flag);
    // For this selector the number argument carries the address of a name, here one that no value
    // has.
    EXPECT_EQ(GetPluginInfo_bool(plugin, code("sgpv"), flag, reinterpret_cast<int64_t>("nothing")),
              eNotImplemented);
    EXPECT_EQ(GetPluginInfo_bool(plugin, code("prvt"), flag, 0), -1);
    EXPECT_EQ(SetPluginInfo_c_str(plugin, code("prvt"), "", 0), eNotImplemented);
    unsigned count = 0;
    EXPECT_EQ(GetPluginInfo_uint32_t(plugin, code("cont"), count, 0), 0);
    EXPECT_EQ(count, 2u);
    EXPECT_EQ(GetPluginInfo_uint32_t(plugin, code("selc"), count, 0), kGUINotInitialized);
    Utils::KCStMemObj data;
    EXPECT_EQ(GetPluginInfo_KCStMemObj(plugin, code("pcat"), data, 0), -1); // only another component's
    a.bundle.Write("PageTable/1000", "<PageTable/>");
    EXPECT_EQ(GetPluginInfo_KCStMemObj(plugin, code("XPGT"), data, 0), 0);
    // Cut to 16 bits, 65536 would become 0, the number whose page table was just found. Both
    // numbers have to be looked up at full width and miss.
    for (const int64_t number : {int64_t(65536), std::numeric_limits<int64_t>::max()})
        EXPECT_EQ(GetPluginInfo_KCStMemObj(plugin, code("XPGT"), data, number), eRMResNotFound);
    plugin.m_Algorithm = nullptr;
    EXPECT_EQ(GetPluginInfo_size_t(plugin, code("cais"), size, 0), eMemNullPointer);
}

// The count starts at 7 to show that it is set to 0 even though the call fails.
TEST(PluginInfo, CountsNoParametersOfAControlThatIsNotThere) {
    TestGUI<> gui{""};
    PluginInstance instance;
    instance.m_Algorithm = gui.instance.plugin.get();
    unsigned count = 7;
    EXPECT_EQ(GetPluginInfo_uint32_t(instance, uint32_t(KCFourCC("rgpr")), count, 99), eControlOutOfRange);
    EXPECT_EQ(count, 0u);
}

} // namespace
