/*
 * Feeds sub views, template batches and order entries to the XML reader and checks what it makes
 * of them. For the repetition of controls both lists are read first, then linked by name, then the
 * template controls are handed in; only after that can CreateSubViews call back for each copy. The
 * callbacks keep the copies and write a log, which shows order, numbering and gaps in one string.
 */
#include "GUI/Frame/SubViewXML.h"

#include "GUI/ControlBase/BaseControl.h"
#include "support/XMLText.h"

#include <gtest/gtest.h>

#include <memory>

namespace {

struct NamedControl : KCBaseControl {
    explicit NamedControl(const char* name) { SetName(KCFixedString<127>(name)); }
    // The copy keeps its template's name, so the log shows which template it was made from.
    KCBaseControl* Clone() const override { return new NamedControl(*this); }
};

/// Makes a copy for each template, and writes down what it is asked for.
struct Creation : GUIXML::KISubViewCallbacks {
    // Owns the copies. The pointers handed to the reader stay valid when the vector grows, since
    // only the unique_ptrs move.
    std::vector<std::unique_ptr<KCBaseControl>> controls;
    std::string log;

    void OnFixWindowPos(const GUIXML::KSSubView& subView, void*) override {
        log += std::string(subView.name.c_str()) + ":";
    }
    KCBaseControl* OnCreateControl(const GUIXML::KSSubView&, const char*, size_t, size_t,
                                   KCBaseControl* original, void*) override {
        // A missing template is logged as a dash and answered with null; no MoveControl follows
        // for it.
        if (!original) log += " -";
        return original ? controls.emplace_back(original->Clone()).get() : nullptr;
    }
    int MoveControl(const GUIXML::KSSubView&, size_t instance, size_t index,
                    KCBaseControl* control) override {
        // By now the copy carries its number. "Gain 3@10" is the third Gain, in instance 1 of its
        // sub view, at index 0 of the batch.
        log += " " + std::string(control->GetName().c_str()) + "@" + std::to_string(instance) +
               std::to_string(index);
        return 0;
    }
};

TEST(SubViewXML, RepeatsControlsAndNumbersThemThroughTheWholeDescription) {
    const XML::CXMLElement subViews = XMLText::Element(R"(<SubViewRect_List>
        <SubViewRect Name="Outer">
          <Control_Template_Batch_Data Name="Band" Num="2"/>
          <SubViewRect_List>
            <SubViewRect Name="Inner"><Control_Template_Batch_Data Name="Band" Num="1"/></SubViewRect>
          </SubViewRect_List>
        </SubViewRect>
        <SubViewRect Name="None"><Control_Template_Batch_Data Name="Band" Num="0"/></SubViewRect>
        <SubViewRect Name="TooMany"><Control_Template_Batch_Data Name="Band" Num="2000000000"/></SubViewRect>
        <SubViewRect Name="Unknown"><Control_Template_Batch_Data Name="Nothing" Num="1"/></SubViewRect>
        <SubViewRect Name="Last"><Control_Template_Batch_Data Name="Band" Num="1"/></SubViewRect>
      </SubViewRect_List>)");
    const XML::CXMLElement batches = XMLText::Element(R"(<Control_Template_Batch_List>
        <Control_Template_Batch Name="Band">
          <Control_Template_Data Name="Gain"/>
          <Control_Template_Data Name="Free" Type="PlaceHolder"/>
          <Control_Template_Data Name="Misspelt"/>
          <Control_Template_Data Name="Freq"/>
        </Control_Template_Batch>
      </Control_Template_Batch_List>)");
    NamedControl gain("Gain"), free("Free"), freq("Freq");
    GUIXML::KCReader reader(nullptr);
    reader.ReadSubViewRectList(&subViews);
    reader.ReadControlTemplateBatchList(&batches);
    // Needs both lists, since it matches the batch names in the sub views with the batches.
    reader.LinkSubViewsToBatches();
    // Free is handed in as well, yet it is logged as a dash: its PlaceHolder type counts, not the
    // missing control.
    for (NamedControl* control : {&gain, &free, &freq})
        reader.SetTemplateControlPtr(control->GetName().c_str(), control);
    Creation creation;
    reader.CreateSubViews(creation, nullptr);
    // Inner comes before the Outer that contains it. The numbers run on through the sub views: 1
    // in Inner, 2 and 3 in Outer, 4 in Last. The placeholder and the misspelt name still use up
    // the indices 1 and 2, so Freq stays at 3. None, TooMany and Unknown leave no trace, not even
    // their name.
    EXPECT_EQ(creation.log, "Inner: Gain 1@00 - - Freq 1@03"
                            "Outer: Gain 2@00 - - Freq 2@03 Gain 3@10 - - Freq 3@13"
                            "Last: Gain 4@00 - - Freq 4@03");
    // One for Inner, two for Outer and one for Last.
    EXPECT_EQ(reader.GetBatches()[0].useCount, 4u);
}

TEST(SubViewXML, ReadsPlaces) {
    const XML::CXMLElement list = XMLText::Element(R"(<SubViewRect_List>
        <SubViewRect Name="A"><Rect left="10" top="20" width="100" height="50"/>
          <Alignment vertical="middle" horizontal="spread"/></SubViewRect>
        <SubViewRect Name="B"><Alignment vertical="bottom" horizontal="top"/></SubViewRect>
      </SubViewRect_List>)");
    GUIXML::KCReader reader(nullptr);
    reader.ReadSubViewRectList(&list);
    ASSERT_EQ(reader.GetSubViews().size(), 2u);
    const GUIXML::KSSubView& a = reader.GetSubViews()[0];
    // The order is top, left, bottom, right: 20 + 50 gives the bottom 70 and 10 + 100 the right
    // edge 110.
    EXPECT_EQ(a.rect, KURect<short>(20, 10, 70, 110));
    // "middle" is no vertical alignment, just as "top" below is no horizontal one. Both become
    // eAllignNone without harming the valid value beside them.
    EXPECT_EQ(a.verticalAlignment, eAllignNone);
    EXPECT_EQ(a.horizontalAlignment, eAllignSpread);
    EXPECT_EQ(reader.GetSubViews()[1].verticalAlignment, eAllignBottom);
    EXPECT_EQ(reader.GetSubViews()[1].horizontalAlignment, eAllignNone);
}

TEST(SubViewXML, NamesControlsByTheirIndex) {
    // Only the first ReplaceByIndex gives way to the number; a name without it gets the number at
    // its end, with no space between.
    const struct {
        const char* name;
        int index;
        const char* expected;
    } cases[] = {{"Band ReplaceByIndex Gain", 2, "Band 2 Gain"},
                 {"Band ReplaceByIndex Gain", -3, "Band -3 Gain"},
                 {"Gain", 12, "Gain12"},
                 {"ReplaceByIndex ReplaceByIndex", 1, "1 ReplaceByIndex"}};
    for (const auto& [name, index, expected] : cases) {
        KCFixedString<63> out;
        GUIXML::ReplaceByIndex(name, index, out);
        EXPECT_STREQ(out.c_str(), expected);
    }
}

TEST(SubViewXML, ReadsAnOrderEntry) {
    // A negative Num becomes 1 and drops the InitIndex. A Num that is absent or as large as 65536
    // leaves the caller's 7 alone, and the InitIndex is then -1 even though one is given.
    const struct {
        const char* element;
        int num, initIndex;
    } cases[] = {{R"(<Control Name="A" Num="3" InitIndex="2"/>)", 3, 2},
                 {R"(<Control Name="A" Num="3"/>)", 3, -1},
                 {R"(<Control Name="A" Num="-4" InitIndex="2"/>)", 1, -1},
                 {R"(<Control Name="A" InitIndex="2"/>)", 7, -1},
                 {R"(<Control Name="A" Num="65536" InitIndex="2"/>)", 7, -1}};
    for (const auto& [text, num, initIndex] : cases) {
        const XML::CXMLElement element = XMLText::Element(text);
        KCFixedString<63> name;
        // Neither value is a default of the reader, so the test can tell an output that was left
        // alone from one that was set.
        int readNum = 7, readIndex = 5;
        GUIXML::ReadControlOrderEntry(&element, name, readNum, readIndex);
        EXPECT_EQ(readNum, num) << text;
        EXPECT_EQ(readIndex, initIndex) << text;
    }
}

} // namespace
