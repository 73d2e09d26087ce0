/*
 * Takes a document through a file and back, first as a KCXMLFile and then as a record of its own
 * type. The first test goes from a missing file to a written one and reads it twice; the second
 * writes a record, reads it back, and then tries a cut-off file and a missing one. Files live in a
 * temporary folder, and failures are told by error codes.
 */
#include "XML/XMLFile.h"

#include "XML/XMLable.h"
#include "support/TempFolder.h"

#include <gtest/gtest.h>

TEST(XMLFile, HoldsADocument) {
    const TempFolder folder;
    KCXMLFile file(folder.Path("Settings.xml"));
    // The root element starts with the file's name without its extension.
    EXPECT_STREQ(file.GetXML().m_Name.c_str(), "Settings");
    EXPECT_TRUE(file.IsValid() && file.GetXML().IsValid());
    EXPECT_EQ(file.Read(), eFMFileNotFound);
    EXPECT_EQ(file.GetError(), eFMFileNotFound);
    // A folder in place of a file gives the same error as a missing file.
    EXPECT_EQ(KCXMLFile(folder.Path()).Read(), eFMFileNotFound);

    file.GetXML().Add("Value", "a & b");
    EXPECT_EQ(file.Write(), 0);
    // The second round shows that reading replaces the document: were it added to what is there,
    // two elements would be counted.
    for (int times = 0; times < 2; ++times) {
        EXPECT_EQ(file.Read(), 0);
        EXPECT_TRUE(file.IsValid() && file.GetXML().IsValid());
        EXPECT_EQ(file.GetXML().CountSubElements(9), 1u);
        EXPECT_STREQ(file.GetXML().SubElementText("Value"), "a & b");
    }
    KCXMLFile nowhere{FM::KCStPath()};
    EXPECT_EQ(nowhere.Read(), FM::KCStPath().GetError());
    EXPECT_EQ(nowhere.Write(), FM::KCStPath().GetError());
}

TEST(XMLFile, HoldsARecord) {
    struct Record : XML::KCXMLable {
        std::string text;
        void ReadFromXML(XML::CXMLElement* element) override {
            // The parentheses make a std::string first; without them, the char would be added to
            // the pointer from c_str().
            text = element->m_Name.c_str() + (':' + element->m_Text);
        }
        XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override {
            element->m_Text = text;
            return element;
        }
    } record;
    const TempFolder folder;
    record.text = "1.2";
    EXPECT_EQ(XML::WriteKCXMLableToFile(folder.Path("a.xml"), record, "Version"), 0);
    EXPECT_EQ(folder.Read("a.xml"), "<Version>1.2</Version>\n");
    EXPECT_EQ(XML::ReadKCXMLableFromFile(folder.Path("a.xml"), record), 0);
    EXPECT_EQ(record.text, "Version:1.2");
    EXPECT_EQ(XML::ReadKCXMLableFromFile(folder.Write("b.xml", "<Version>1."), record),
              eXMLElementIncomplete);
    EXPECT_EQ(XML::ReadKCXMLableFromFile(folder.Path("missing.xml"), record), eFMFileNotFound);
    // The text has changed although both reads failed: ReadFromXML was still called, with an
    // element named Untitled that has no text.
    EXPECT_EQ(record.text, "Untitled:");
}
