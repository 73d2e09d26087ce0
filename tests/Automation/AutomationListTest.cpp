/*
 * Builds plug-ins from small GUI descriptions and checks the list of automation controls that
 * results. The descriptions must be in the bundle before Start, which reads them; the tests then
 * walk the list by index, look a control up by the parameter it leads, or read the report on the
 * control order.
 */
#include "Automation/AutomationControl.h"
#include "support/TestGUI.h"

#include <gtest/gtest.h>

namespace {

// Volume is an array of three with IDs 0 to 2, so Gain gets 3.
constexpr const char* kParams = R"(<Params><Parameter Name="Volume" ParamArraySize="3"/>
    <Parameter Name="Gain"/></Params>)";

TEST(AutomationList, HasACopyOfATemplateForEachInstance) {
    TestInstance instance{kParams};
    // The batch asks for four copies of the Volume template, but the array has three elements:
    // copies 1 to 3 lead 0, 1 and 2, and the fourth leads -1. The plain Volume has no parameter
    // and also leads -1. A batch entry that no template matches adds nothing.
    instance.bundle.Write("GUIXML/1000.xml", R"(<GUITree version="4">
        <Control_List><cCONTROLLER Name="Volume"/></Control_List>
        <Control_Template_List><cCONTROLLER Name="Volume"><ParameterList>
          <Param Name="Volume" ParamArray="true" LeadParam="true"/></ParameterList></cCONTROLLER>
        </Control_Template_List>
        <SubViewRect_List><SubViewRect><Control_Template_Batch_Data Name="Band" Num="4"/></SubViewRect>
        </SubViewRect_List>
        <Control_Template_Batch_List><Control_Template_Batch Name="Band"><Control_Template_Data Name="Volume"/>
          <Control_Template_Data Name="Nobody made it"/></Control_Template_Batch></Control_Template_Batch_List>
        </GUITree>)");
    instance.Start(4);
    std::string list;
    for (unsigned i = 0; i < instance.plugin->GetNumAutomationControllers(); ++i) {
        const KCAutomationControl& control = *instance.plugin->GetAutomationControl(i);
        list += std::string(control.GetName().view()) + ": " + std::to_string(int(control.GetLeadParamID())) +
                "; ";
        EXPECT_EQ(instance.plugin->SetControllerValue(i, 500), 0); // the array has none for the last
    }
    EXPECT_EQ(list, "Volume: -1; Volume 1: 0; Volume 2: 1; Volume 3: 2; Volume 4: -1; ");
}

TEST(AutomationList, TellsDevelopersWhenItIsOutOfOrder) {
    TestInstance instance;
    instance.info.shortName = "EQ/3: A";
    // Made anew because the name in info has changed since the instance built its plug-in. In the
    // report's file name the slash and the colon become underscores, while the space stays.
    instance.plugin = std::make_unique<TestPlugin>(instance.info, instance.container);
    // The marker file has to exist before Start for the report to be written.
    instance.bundle.Folder().Write("Diagnostics/ControlDump/wanted", "");
    instance.bundle.Write("GUIXML/1000.xml", R"(<GUITree version="4"><ControlOrder_List><ControlOrder>
        <Control Name="Gain"/><Dummy/></ControlOrder></ControlOrder_List><Control_List>
        <cCONTROLLER Name="Solo"/><cCONTROLLER Name="Gain"/></Control_List></GUITree>)");
    // Solo is in the control list but not in the requested order, so it is appended at the end,
    // and that alone makes the two orders differ.
    instance.Start();
    EXPECT_EQ(instance.bundle.Folder().Read("Diagnostics/ControlDump/EQ_3_ A_TEST_ControlDump.txt"),
              "Requested Control Order:\nGain\nDummy\n\nActual Control Order:\nGain\nDummy\nSolo\n"
              "\nInconsistency Observed:\nRequested Control Order is different from Actual Control Order\n"
              "Must be fixed in GUI.xml\n");
}

TEST(AutomationList, FindsTheOneControlThatLeadsAParameter) {
    const auto box = [](const char* name) {
        return std::string("<cCONTROLLER Name='") + name +
               "'><Class Type='Box'/><ParameterList><Param Name='Gain' LeadParam='true' "
               "UpdateGraphics='true'/></ParameterList></cCONTROLLER>";
    };
    const auto find = [](const TestGUI<>& gui) {
        TestPlugin& plugin = *gui.instance.plugin;
        return plugin.GetAutomationControlByLeadParamID(plugin.GetParamIDFromName("Gain"));
    };
    // With one control leading Gain the lookup returns it. With two the answer would be ambiguous,
    // and null is returned instead of the first match.
    const TestGUI one("<Control_List>" + box("Knob") + "</Control_List>", kParams);
    const TestGUI two("<Control_List>" + box("Knob") + box("Slider") + "</Control_List>", kParams);
    ASSERT_NE(find(one), nullptr);
    EXPECT_EQ(find(one), one.instance.plugin->GetAutomationControl(0));
    EXPECT_EQ(find(two), nullptr);
}

} // namespace
