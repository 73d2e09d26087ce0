/*
 * Checks the link between controls and parameters: a control holds a list of registrations, and a
 * parameter tells its controllers by the index of the registration. The Control type below logs
 * these indexes, and Heard triggers an update and returns the log, which shows whether both sides
 * still agree after registrations were removed, moved or destroyed. Other tests read controls from
 * XML and write them back, step and reset values, and export graphs. They run on a plug-in
 * instance with five parameters, which has to be started first.
 */
#include "GUI/ControlBase/BaseControl.h"

#include "Drawing/GraphData.h"
#include "GraphicStream/Writer.h"
#include "support/TestPlugin.h"
#include "support/XMLText.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

/// Follows its parameters as the controls of a GUI do.
struct Control : KCBaseControl {
    KCBaseControl* Clone() const override { return new Control(*this); }
    bool IsGUIControl() const override { return true; }
    void UpdatePointer(size_t registration) override {
        // Logged before the hook runs, as the hook may create and destroy other controls.
        updated.push_back(registration);
        if (onUpdate) onUpdate();
    }
    void UpdateDisabledMode(size_t registration) override { disabled.push_back(registration); }

    std::vector<size_t> updated, disabled;
    // Lets a test step in while a parameter is still going through its controllers.
    std::function<void()> onUpdate;
};

struct BaseControl : testing::Test {
    BaseControl() { instance.Start(); }

    int Register(KCBaseControl& control, size_t param) {
        KCParamRegistrationData registration(&plugin, param, true, KCRegisterInfo());
        return control.Register(registration);
    }
    // The element lives just for this call, so a control has to copy whatever it needs later.
    void Read(KCBaseControl& control, const char* text) {
        const XML::CXMLElement element = XMLText::Element(text);
        control.ReadFromXMLWithAlg(&element, &plugin, true);
    }
    std::string Written(const KCBaseControl& control) {
        XML::CXMLElement element("Control");
        return XMLText::Text(*control.WriteToXMLWithAlg(&element, &plugin));
    }
    /// The registrations that hear of a parameter.
    std::vector<size_t> Heard(Control& control, size_t param) {
        // Emptied first, so that the result holds this one update and not those caused by
        // registering.
        control.updated.clear();
        plugin.GetParam(param)->UpdateControllers();
        return control.updated;
    }

    // Parameters are addressed by position: A is 0, B 1, C 2, GRAPH 3 and Text 4. C is disabled
    // for good, and the last two carry graph data.
    TestInstance instance{R"(<Params><Parameter Name="A"/><Parameter Name="B"/>
        <Parameter Name="C"><Flags><ConstantDisabled/></Flags></Parameter>
        <Parameter Name="GRAPH"><DrawClass Type="DrawLineStripShort"/></Parameter>
        <Parameter Name="Text"><DrawClass Type="DrawText"/></Parameter></Params>)"};
    // Declared after the instance because it is initialised from it.
    TestPlugin& plugin = *instance.plugin;
};

TEST_F(BaseControl, ParametersFindRegistrationsThatHaveMoved) {
    {
        Control control;
        // Registrations 0 to 4 belong to parameters 0, 1, 0, 2 and 1, so B is heard at 1 and 4. An
        // impossible parameter is refused with -1.
        for (const size_t param : {0, 1, 0, 2, 1}) EXPECT_EQ(Register(control, param), 0);
        EXPECT_EQ(Register(control, size_t(-1)), -1);
        EXPECT_THAT(control.disabled, ElementsAre(3u)); // parameter C always is
        EXPECT_THAT(Heard(control, 1), ElementsAre(1u, 4u));

        // Takes out both registrations of A, 0 and 2. The rest move up, B to 0 and 2 and C to 1,
        // and the parameters must use the new indexes; the old ones would hit a wrong registration
        // or none. An unknown parameter or index changes nothing.
        control.UnRegisterParam(0);
        control.UnRegisterParam(size_t(-1));
        control.UnRegister(7);
        ASSERT_EQ(control.GetParamRegDataVec().size(), 3u);
        EXPECT_THAT(Heard(control, 0), testing::IsEmpty());
        EXPECT_THAT(Heard(control, 1), testing::UnorderedElementsAre(0u, 2u));
        EXPECT_THAT(Heard(control, 2), ElementsAre(1u));

        const std::unique_ptr<KCBaseControl> copy(control.Clone());
        // The clone hears nothing of C, and dropping one of its registrations must not cut the
        // original's connection.
        copy->UnRegister(0);
        EXPECT_THAT(Heard(static_cast<Control&>(*copy), 2), testing::IsEmpty());
        EXPECT_THAT(Heard(control, 2), ElementsAre(1u));
    }
    // Both controls are gone by now. A controller left behind would be a pointer to a destroyed
    // control.
    for (const sCONTROL_PARAM& param : *plugin.GetParamVector()) EXPECT_FALSE(param.HasControllers());
}

TEST_F(BaseControl, TheLeadFollowsItsRegistration) {
    Control control;
    // "Nobody" matches no parameter, so its claim to the lead is dropped and C keeps it.
    Read(control, R"(<C><ParameterList><Param Name="A"/><Param Name="B"/>
        <Param Name="C" LeadParam="true"/><Param Name="Nobody" LeadParam="true"/></ParameterList></C>)");
    EXPECT_EQ(control.GetLeadParamID(), 2u);
    // The lead is reported as a parameter, not as a registration index: removing A shifts C from
    // index 2 to 1, yet the answer stays 2.
    control.UnRegister(0);
    EXPECT_EQ(control.GetLeadParamID(), 2u);
    // Index 1 is now C itself. Without it the lead falls to B, the one left.
    control.UnRegister(1);
    EXPECT_EQ(control.GetLeadParamID(), 1u);
    control.UnRegisterAll();
    EXPECT_EQ(control.GetLeadParamID(), size_t(-1));
}

TEST_F(BaseControl, ARegistrationMovesToAnotherInstance) {
    TestInstance other("<Params><Parameter Name='A'/><Parameter Name='B'/></Params>");
    other.Start();
    // Optional, so that the control can be destroyed while both plug-ins are still there to be
    // examined.
    std::optional<Control> control(std::in_place);
    Register(*control, 0);
    control->GetParamRegDataVec()[0].SetRegisterFlag(eRegisterMouseUp, true);
    // There is no registration 5, so the existing one has to stay where it is.
    control->ChgRegister(other.plugin.get(), 5, 1, true);
    EXPECT_TRUE(plugin.GetParam(0)->HasControllers());
    // The registration leaves the old parameter before it counts for the new one, and its flags
    // move along. Destroying the control must then sign it off at the new instance.
    control->ChgRegister(other.plugin.get(), 0, 1, true);
    EXPECT_FALSE(plugin.GetParam(0)->HasControllers());
    EXPECT_TRUE(other.plugin->GetParam(1)->HasControllers());
    EXPECT_TRUE(control->GetParamRegDataVec()[0].GetRegisterFlag(eRegisterMouseUp));
    control.reset();
    EXPECT_FALSE(other.plugin->GetParam(1)->HasControllers());
}

TEST_F(BaseControl, ControlsComeAndGoWhileAParameterTellsThem) {
    Control first, last;
    std::optional<Control> next(std::in_place), added;
    for (Control* control : {&first, &*next, &last}) Register(*control, 0);
    // While A is telling its controllers, the first one destroys the second and registers a new
    // one. The third must still be told exactly once, and the newcomer not in this round, so the
    // loop cannot rely on a list that stays as it was.
    first.onUpdate = [&] {
        next.reset();
        Register(added.emplace(), 0);
    };
    plugin.GetParam(0)->UpdateControllers();
    EXPECT_EQ(last.updated.size(), 1u);
    EXPECT_TRUE(added->updated.empty());
}

TEST_F(BaseControl, APlaceholderGetsItsParameterLater) {
    Control control;
    // "Band" is not a parameter of the plug-in. The entry is kept as a template and written back
    // as it was read.
    const char* const placeholder = R"(<Param Name="Band" ParamArray="true" UpdateGraphics="true">)"
                                    "<RegisterType>MouseUp</RegisterType></Param>";
    Read(control,
         ("<C Name='Template'><ParameterList>" + std::string(placeholder) + "</ParameterList></C>").c_str());
    EXPECT_THAT(Written(control), testing::HasSubstr("<ParameterList>" + std::string(placeholder) + "<"));
    // The name must match in case. The first success uses the placeholder up, so a second call
    // finds none, and the flags read with it pass to the new registration.
    EXPECT_EQ(control.RegisterFromParamArrayRegData("band", 1), -1);
    EXPECT_EQ(control.RegisterFromParamArrayRegData("Band", 1), 0);
    EXPECT_EQ(control.RegisterFromParamArrayRegData("Band", 2), -1);
    EXPECT_THAT(Heard(control, 1), ElementsAre(0u));
    EXPECT_TRUE(control.GetParamRegDataVec()[0].GetRegisterFlag(eRegisterMouseUp));
}

TEST_F(BaseControl, ReadsItsDescriptionAndWritesIt) {
    Control control;
    // The last mention of a flag wins, so ZoomFromAlg ends switched off, and "OFF" is understood
    // in capitals too. ClippingRect and SliderCopyFromBackground come back as ShouldClip and
    // EraseWithBackground, and the unknown Nothing is dropped. ToUpperCase lets "graph" find
    // GRAPH.
    Read(control, R"(<C Name="Knob"><Flags><Automatable/><Hidden/><ZoomFromAlg/><ZoomFromAlg Value="OFF"/>
        <Hidden Value="on"/><ClippingRect/><SliderCopyFromBackground/><Nothing/></Flags><ParameterList>
        <Param Name="graph" ToUpperCase="true" UpdateGraphics="true"/><Param Name="A" LeadParam="true"/>
        </ParameterList></C>)");
    const std::string written = Written(control);
    EXPECT_EQ(written,
              R"(<Control Name="Knob"><Flags><Automatable/><EraseWithBackground/><Hidden/>)"
              R"(<ShouldClip/></Flags><ParameterList><Param Name="GRAPH" UpdateGraphics="true"/>)"
              R"(<Param Name="A" UpdateGraphics="false" LeadParam="true"/></ParameterList></Control>)");
    // The written form differs from the input, but must reproduce itself once it is read again.
    Control again;
    Read(again, written.c_str());
    EXPECT_EQ(Written(again), written);
    EXPECT_EQ(Written(Control()), R"(<Control Name=""/>)");
}

TEST_F(BaseControl, NamesAreCutAfterWholeCharacters) {
    Control control;
    control.SetName(KCFixedString<15>("Höhe"));
    // The lengths are bytes, and "ö" takes two in UTF-8. A limit of 2 would split it and therefore
    // gives "H", while 3 has room for "Hö". Negative and zero lengths give an empty name.
    const std::pair<int, const char*> cuts[] = {{-1, ""}, {0, ""}, {2, "H"}, {3, "Hö"}, {99, "Höhe"}};
    for (const auto& [length, expected] : cuts) {
        char name[16];
        EXPECT_EQ(control.GetControlNameOfLength(length, name), 0);
        EXPECT_STREQ(name, expected);
    }
}

TEST_F(BaseControl, StepsAndResets) {
    Control control;
    Register(control, 0);
    KCParamRegistrationData& registration = control.GetParamRegDataVec()[0];
    // The distance to the next distinguishable value, used as the unit below.
    const double step = registration.OffsetToNextDifferentState(1);
    control.OffsetParamIter(control.GetParamRegDataVec().begin(), 0);
    EXPECT_EQ(registration.GetValue(), 0);
    // The offset counts steps, not values: 2.5 ends on the third step, so the value never rests
    // between two states.
    control.OffsetParamIter(control.GetParamRegDataVec().begin(), 2.5);
    EXPECT_EQ(registration.GetValue(), 3 * step);

    const bool winAlt[] = {false, true, false, true}, alt[] = {false, false, false, true}, none[4] = {};
    // Keys alone reset nothing; the registration has to allow it. With eRegisterOptionReset a key
    // must be held, with eRegisterReset none is needed.
    EXPECT_FALSE(control.NeedToResetParam(alt, registration));
    registration.SetRegisterFlag(eRegisterOptionReset, true);
    EXPECT_TRUE(control.NeedToResetParam(winAlt, registration));
    EXPECT_FALSE(control.NeedToResetParam(none, registration));
    registration.SetRegisterFlag(eRegisterReset, true);
    EXPECT_TRUE(control.NeedToResetParam(none, registration));

    EXPECT_TRUE(control.AreRegisteredParamsSavableToUndo());
    // One registration with this flag is enough to keep the control out of undo.
    registration.SetRegisterFlag(eRegisterNone, true);
    EXPECT_FALSE(control.AreRegisteredParamsSavableToUndo());
}

TEST_F(BaseControl, ShowsItsGraphsToReadersOutside) {
    Control control;
    for (const size_t param : {0, 3, 4}) Register(control, param);
    auto* graph = plugin.GetParamGraphData(3);
    graph->ResizeGraph(3);
    plugin.GetParamGraphData(4)->ResizeGraph(1);
    kvGS::KCGraphicStreamBinaryWriter writer(0);
    writer.ActivateRemarks(true);
    // A parameter without a graph is no error; the stream just stays empty.
    EXPECT_EQ(control.GetGraphDataAsGraphicStream(writer, 0), 0);
    EXPECT_EQ(writer.GetStreamMemObj().GetPtrSize(), 0u);
    EXPECT_EQ(control.GetGraphDataAsGraphicStream(writer, 3), 0);
    const std::string stream(static_cast<const char*>(writer.GetStreamMemObj().GetPtr()),
                             writer.GetStreamMemObj().GetPtrSize());
    EXPECT_THAT(stream, testing::HasSubstr("ParamID: 3"));
    // Guards the subtraction below: with a shorter stream the unsigned size would wrap around and
    // substr would throw.
    ASSERT_GT(stream.size(), 48u);
    // The length 28 is given because the expected bytes contain zeros.
    EXPECT_EQ(stream.substr(stream.size() - 48, 28),
              std::string("\x64\x56\x49\x4E\x30\0\0\0prts\0\0\x80\x3F\xFF\xFF\0\0\0\0\0\0\0\0\0\xFF", 28));
    EXPECT_NE(control.GetGraphDataAsGraphicStream(writer, size_t(-1)), 0); // the text has no points
}

} // namespace
