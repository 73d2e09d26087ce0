/*
 * Reads GUI descriptions from XML text and checks what the GUI then holds, shows and logs. The
 * round trip writes one GUI to XML, puts the text into the bundle as a resource, lets a second GUI
 * read it and compares the two writings as whole strings. The other tests check which elements are
 * taken and which are passed over, how the current page selects the pictures and the visible
 * controls, and that misspelt names end up in the log.
 */
#include "GUI/Frame/StandardGUIXML.h"

#include "Drawing/ImageList.h"
#include "GUI/Frame/SubViewXML.h"
#include "support/HeardLog.h"
#include "support/TestGUI.h"
#include "support/XMLText.h"

#include <gtest/gtest.h>

namespace {

// Starts from an empty root each time, so the texts of two GUIs can be compared directly.
std::string Write(const CStandardGUI_X& gui) {
    XML::CXMLElement root("GUITree");
    gui.WriteToXML(&root);
    return XMLText::Text(root);
}

TEST(StandardGUIXML, WhatIsWrittenReadsTheSame) {
    // The input holds entries that must not come back: an image of type Other and a Base image
    // without a ResID. B is read before A, while the order list names only A.
    const TestGUI gui(
        R"(<ViewRect_List><Rect left="10" top="20" width="300" height="200"/></ViewRect_List>
        <Pict_List><AdditionalImageList/>
            <Image Type="About" ResID="5"/><Image Type="Icon" ResID="6"/><Image Type="Other" ResID="7"/>
            <Image Type="Base" ResID="100"/><Image Type="Base"/>
            <Image Type="Base" ResID="101"><Rect left="10" top="20" width="300" height="200"/></Image>
            <AdditionalImageList><Image Type="Base" ResID="102"/></AdditionalImageList></Pict_List>
        <Control_List>)" +
        Boxes({"B", "A"}) +
        R"(<cCONTROLLER Name="Dummy"><Class AutomationType="Toggle"/></cCONTROLLER>
        <cCONTROLLER Name="Z"><Class AutomationType="Toggle"/><MaxSelection>2</MaxSelection></cCONTROLLER></Control_List>
        <ControlOrder_List><ControlOrder><Control Name="A"/></ControlOrder></ControlOrder_List>)");
    const std::string written = Write(*gui.Get());
    // The empty additional list keeps its place before the filled one, but both are now written
    // behind the main pictures. A leads because the order list names it; B, Dummy and Z follow in
    // the order they were read. The control called Dummy appears as its own element instead of a
    // Control entry.
    EXPECT_NE(
        written.find(
            R"(<ViewRect_List><Rect left="10" top="20" width="300" height="200"/></ViewRect_List>)"
            R"(<Pict_List><Image Type="About" ResID="5"/><Image Type="Icon" ResID="6"/>)"
            R"(<Image Type="Base" ResID="100"/><Image Type="Base" ResID="101">)"
            R"(<Rect left="10" top="20" width="300" height="200"/></Image><AdditionalImageList/>)"
            R"(<AdditionalImageList><Image Type="Base" ResID="102"/></AdditionalImageList></Pict_List>)"
            R"(<ControlOrder_List><ControlOrder SubComp="TEST"><Control Name="A"/>)"
            R"(<Control Name="B"/><Dummy/><Control Name="Z"/></ControlOrder></ControlOrder_List><Control_List>)"),
        written.npos)
        << written;
    EXPECT_NE(written.find(R"(<cCONTROLLER Name="Z"><Class AutomationType="Toggle"/><MaxSelection>2)"),
              written.npos);
    // The text has to be in the bundle before InitGui asks for GUIXML 1001.
    gui.instance.bundle.Write("GUIXML/1001.xml", written);
    CStandardGUI_X again(gui.instance.plugin->ResourceContainer(), "Second");
    EXPECT_EQ(again.InitGui(gui.instance.plugin.get(), KCResKey("GUIXML", 1001)), 0);
    EXPECT_EQ(Write(again), written);
    // This GUI was initialized here and not by TestGUI, so it is disposed of here, while the
    // plugin it was given still exists.
    again.Dispose();
}

TEST(StandardGUIXML, TakesWhatItKnows) {
    // A controller needs a class element with a known Type or an AutomationType: NoClass, NoType
    // and Misspelt create nothing. Box A is read although it stands outside a Control_List.
    const TestGUI gui(R"(<Unknown/><Flag_List><NoClipping/><NoSelectRect/><Other/></Flag_List>
        <Control_List><cCONTROLLER Name="NoClass"/><Other/>
            <cCONTROLLER Name="NoType"><Class/></cCONTROLLER>
            <cCONTROLLER Name="Misspelt"><Class Type="Bxo"/></cCONTROLLER>
            <cCONTROLLER Name="Automated"><Class AutomationType="Toggle"/></cCONTROLLER></Control_List>
        <Control_Template_List>)" +
                      Boxes({"Template"}) + "</Control_Template_List>" + Boxes({"A"}));
    EXPECT_EQ(gui.Order(), "Automated A ");
    // A template is found by its name but takes no place in the order, as the check above shows.
    EXPECT_NE(gui->GetTemplateControlPtrByName("Template"), nullptr);
    EXPECT_TRUE(gui->GetGUIFlag(eGUIFlagNoClipping));
    EXPECT_TRUE(gui->GetGUIFlag(eGUIFlagNoSelectRect));
    EXPECT_FALSE(gui->GetGUIFlag(eGUIFlagNoAlwaysDraw));

    GUIXML::KCReader reader(gui.instance.plugin.get());
    // With each of these versions the reader must leave the GUI as it is; otherwise B would turn
    // up in the order below.
    for (const char* version : {"4.0", "6", ""}) {
        const std::string text =
            std::string("<GUITree version=\"") + version + "\">" + Boxes({"B"}) + "</GUITree>";
        const XML::CXMLElement root = XMLText::Element(text.c_str());
        gui->ReadFromXML(&root, reader);
    }
    EXPECT_EQ(gui.Order(), "Automated A ");
}

struct PagedGUI : CStandardGUI_X {
    using CStandardGUI_X::CStandardGUI_X;
    /// The first picture behind the controls; 0: none.
    int Picture() {
        // An empty picture set gives 0 before an image is asked for, so the pointer is only
        // followed when there is a first image.
        const KCBaseImageVector& set = *GetBasePicts()[GetCurrentBasePictIndex()];
        return set.Empty() ? 0 : set.GetImagePtr(0, 0)->GetResID();
    }
};

TEST(StandardGUIXML, EachPageHasItsPictures) {
    const auto page = [](const char* name, const char* number) {
        return std::string("<cCONTROLLER Name=\"") + name + "\" Page=\"" + number +
               "\"><Class Type=\"Box\"/></cCONTROLLER>";
    };
    const std::string pictures = R"(<Image Type="Base" ResID="1"/>)";
    const std::string further =
        R"(<AdditionalImageList><Image Type="Base" ResID="2"/></AdditionalImageList>)";
    TestGUI<PagedGUI> gui("<Pict_List>" + pictures + further + "</Pict_List>" + page("All", "0") +
                          page("One", "1") + page("Two", "2"));
    // Joins the names in a fixed order, so "AllTwo" also proves that One is hidden.
    const auto visible = [&] {
        std::string names;
        for (const char* name : {"All", "One", "Two"})
            if (!gui.Box(name)->IsHidden(true)) names += name;
        return names;
    };
    gui->SwitchPages(2);
    EXPECT_EQ(gui->Picture(), 2);
    EXPECT_EQ(visible(), "AllTwo");
    // Page 1 uses the main pictures. The pages 0, -1 and 7 have no set of their own and fall back
    // to them too, and only the control of page 0 stays visible, as it does on the other pages.
    for (const int page : {1, 0, -1, 7}) {
        gui->SwitchPages(page);
        EXPECT_EQ(gui->Picture(), 1);
        EXPECT_EQ(visible(), page == 1 ? "AllOne" : "All");
    }
    gui->SwitchPages(2);
    // Page 2 stays selected while the lists are replaced. Without the additional list its set is
    // gone and picture 1 shows; when the list returns, picture 2 is back without another
    // SwitchPages.
    for (const auto& [list, picture] : {std::pair(pictures, 1), {pictures + further, 2}}) {
        const XML::CXMLElement ofSkin = XMLText::Element(("<Pict_List>" + list + "</Pict_List>").c_str());
        gui->ReadXML_PictList(&ofSkin);
        EXPECT_EQ(gui->Picture(), picture);
    }
}

TEST(StandardGUIXML, WhatNobodyKnowsIsLogged) {
    // Declared before the GUI, because the names are reported while the GUI is being read.
    const HeardLog log;
    TestGUI gui(
        R"(<cCONTROLLER Name="A"><Class Type="Knobb"/></cCONTROLLER>
        <cCONTROLLER Name="B"><Class Type="Box"/><ParameterList><Param Name="Gian"/></ParameterList></cCONTROLLER>
        <ToolBarControl_List><ToolButton type="Safe"/></ToolBarControl_List>)",
        R"(<Parameters><Parameter Name="Gain" Parent="Decibel"><Scale><ScaleType>liner</ScaleType></Scale>
        <DisplayFunction>DisplayDB</DisplayFunction><ExtensionClass Type="Metre"/></Parameter></Parameters>)");
    // Asks for coefficient number 7, which the log must name below.
    gui.instance.plugin->ConvertFracToCoefs(1, 7);
    // The element is never closed, so the parameters can't be parsed and the resource itself is
    // reported.
    TestInstance("<Parameters>").Start();
    for (const char* name : {"Knobb", "Gian", "Safe", "Decibel", "liner", "DisplayDB", "Metre",
                             "coefficient 7", "ParamXML:1000 can't be read"})
        EXPECT_NE(HeardLog::Text().find(name), std::string::npos) << name << " in " << HeardLog::Text();
}

} // namespace
