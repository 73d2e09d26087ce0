/*
 * Exercises sCONTROL_PARAM directly, with no plug-in around it. Control records the keys it is
 * told about, and Extension carries data that count their living instances, so both notification
 * and ownership can be read off afterwards. The tests go through four concerns: telling registered
 * controllers about changes, keeping the extension's data pointer valid while setups are copied or
 * emptied, separate graph curves per setup, and the scaling of mouse movement.
 */
#include "Params/Param.h"

#include "Drawing/GraphData.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

struct Control : KCParamController {
    explicit Control(bool gui = true) : isGUI(gui) {}
    void UpdatePointer(size_t key) override { pointers.push_back(key); }
    void UpdateDisabledMode(size_t key) override { disabled.push_back(key); }
    bool IsGUIControl() const override { return isGUI; }
    bool isGUI;
    std::vector<int64_t> pointers, disabled;
};

TEST(Param, TellsItsControls) {
    sCONTROL_PARAM param;
    Control knob, automation(false);
    param.AddController(7, &knob);
    // The same key and control are registered twice on purpose: the recorded list is 7, 8 and not
    // 7, 7, 8, so a repeated pair is told once, while a second key for the same control counts
    // separately.
    param.AddController(7, &knob);
    param.AddController(8, &knob);
    param.AddController(1, &automation);
    EXPECT_EQ(param.RemoveController(9, &knob), -1);
    param.UpdateControllers();
    EXPECT_THAT(knob.pointers, ElementsAre(7, 8));
    EXPECT_TRUE(automation.pointers.empty());

    // The constant flag outranks the false passed in the next call: the mode still reads 1, and
    // both keys of the control are told.
    param.SetFlags(TBitVector<unsigned>().Set(eParamFlagConstantDisabled));
    param.UpdateDisabledMode(false, eSetupA);
    EXPECT_EQ(param.GetDisabledMode(eSetupA), 1);
    EXPECT_THAT(knob.disabled, ElementsAre(7, 8));
}

/// An extension whose data count how many are alive.
struct Extension : KCParamExtension {
    struct Counted : Data {
        explicit Counted(int v) : value(v) { ++alive; }
        ~Counted() override { --alive; }
        Data* CreateCopy() const override { return new Counted(value); }
        // The static_cast relies on the target being Counted too, which holds as long as one
        // parameter is given only this kind of data.
        void CopyContent(Data* target) const override { static_cast<Counted*>(target)->value = value; }
        int value;
        static inline int alive = 0;
    };
    using KCParamExtension::KCParamExtension;
    KCParamExtension* CreateCopy() const override { return new Extension(*this); }
};

TEST(Param, AnExtensionNeverKeepsDataThatAreGone) {
    KTResContainerType* container = nullptr;
    {
        sCONTROL_PARAM param;
        param.SetParamExtensionData(eSetupA, new Extension::Counted(1));
        param.SetParamExtensionData(eSetupB, new Extension::Counted(2));
        param.SetParamExtension(new Extension(container));
        KCParamExtension& extension = *param.GetParamExtension();
        // The extension now looks at setup B, the target of the copies below. Whether CopySetup
        // overwrites B's data or replaces them, the pointer must lead to living data that hold A's
        // value 1, and become null once A has none.
        extension.SetDataPtr(param.GetParamExtensionData(eSetupB));

        param.CopySetup(eSetupA, eSetupB);
        EXPECT_EQ(static_cast<Extension::Counted*>(extension.GetDataPtr())->value, 1);
        param.SetParamExtensionData(eSetupA, nullptr);
        param.CopySetup(eSetupA, eSetupB);
        EXPECT_EQ(extension.GetDataPtr(), nullptr);
        param.SetParamExtensionData(eSetupA, new Extension::Counted(3));

        // A copy has to point its extension at its own setup A data. Were the source's pointer
        // taken over as it is, it would dangle once the source is gone.
        const sCONTROL_PARAM copy(param);
        ASSERT_NE(copy.GetParamExtension(), nullptr);
        EXPECT_EQ(copy.GetParamExtension()->GetDataPtr(), copy.GetParamExtensionData(eSetupA));
        EXPECT_NE(copy.GetParamExtensionData(eSetupA), param.GetParamExtensionData(eSetupA));
    }
    // Both parameters ended with the inner scope, so a count above zero here would mean leaked
    // data.
    EXPECT_EQ(Extension::Counted::alive, 0);
}

TEST(Param, SetupsHaveCurvesOfTheirOwn) {
    KTResContainerType* container = nullptr;
    KCGraphData<double> curve(container);
    curve.ResizeGraph(3);
    sCONTROL_PARAM param;
    param.SetGraphDataObject(curve);
    // The one object handed over serves both setups as a pattern: writing 5 at index 1 of A leaves
    // B at 0 until CopySetup carries it across.
    static_cast<double*>(param.GetGraph(eSetupA))[1] = 5;
    EXPECT_EQ(static_cast<double*>(param.GetGraph(eSetupB))[1], 0);
    param.CopySetup(eSetupA, eSetupB);
    EXPECT_EQ(static_cast<double*>(param.GetGraph(eSetupB))[1], 5);
    // Copying an emptied setup empties the target as well, size included, so no caller sees a size
    // without a curve.
    param.ClearGraphDataObject(eSetupA);
    param.CopySetup(eSetupA, eSetupB);
    EXPECT_EQ(param.GetGraph(eSetupB), nullptr);
    EXPECT_EQ(param.GetGraphSize(eSetupB), 0u);
}

TEST(Param, MouseMovesAreScaled) {
    sCONTROL_PARAM param;
    EXPECT_EQ(param.DefaultMouseDelta(25), 25);
    // A toggle of 16 multiplies by 1.6: 25 becomes 40.
    param.SetScaleToggle(16);
    EXPECT_EQ(param.DefaultMouseDelta(25), 40);
    // The acceleration value replaces the toggle's factor and does not multiply with it: 25 * 0.5
    // is 12.5, where both together would give 20.
    param.SetMouseAccelerationValue(0.5);
    EXPECT_EQ(param.DefaultMouseDelta(25), 12.5);
    param.SetMouseDeltaFunc([](double delta) { return -delta; });
    // Setting null keeps the earlier function, so 2 still gives -2 and the member stays callable.
    param.SetMouseDeltaFunc(nullptr);
    EXPECT_EQ(param.vfpMouseDeltaFunc(2), -2);
}

} // namespace
