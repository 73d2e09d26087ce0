#include "GUI/Frame/StandardGUIXML.h"

#include "Drawing/ImageList.h"
#include "GUI/Frame/SubViewXML.h"
#include "support/TestGUI.h"
#include "support/XMLText.h"

#include <gtest/gtest.h>

namespace {

TEST(StandardGUIXML, TakesWhatItKnows) {
    const TestGUI gui(R"(<Unknown/><Flag_List><NoClipping/><NoSelectRect/><Other/></Flag_List>
        <Control_List><cCONTROLLER Name="NoClass"/><Other/>
            <cCONTROLLER Name="NoType"><Class/></cCONTROLLER>
            <cCONTROLLER Name="Misspelt"><Class Type="Bxo"/></cCONTROLLER>
            <cCONTROLLER Name="Automated"><Class AutomationType="Toggle"/></cCONTROLLER></Control_List>
        <Control_Template_List>)" +
                      Boxes({"Template"}) + "</Control_Template_List>" + Boxes({"A"}));
    EXPECT_EQ(gui.Order(), "Automated A ");
    EXPECT_NE(gui->GetTemplateControlPtrByName("Template"), nullptr);
    EXPECT_TRUE(gui->GetGUIFlag(eGUIFlagNoClipping));
    EXPECT_TRUE(gui->GetGUIFlag(eGUIFlagNoSelectRect));
    EXPECT_FALSE(gui->GetGUIFlag(eGUIFlagNoAlwaysDraw));

    GUIXML::KCReader reader(gui.instance.plugin.get());
    for (const char* version : {"4.0", "6", ""}) {
        const std::string text =
            std::string("<GUITree version=\"") + version + "\">" + Boxes({"B"}) + "</GUITree>";
        const XML::CXMLElement root = XMLText::Element(text.c_str());
        gui->ReadFromXML(&root, reader);
    }
    EXPECT_EQ(gui.Order(), "Automated A ");
}

} // namespace
