#include "XML/ElementIndex.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using XML::CXMLElement;

namespace {

/// A root with the children A, B and A; the first has a child A.
struct ElementIndex : testing::Test {
    CXMLElement root{"Root"};
    CXMLElement* first = root.Add("A", "one");
    CXMLElement* second = root.Add("B");
    CXMLElement* third = root.Add("A");
    CXMLElement* inner = first->Add("A");
};

} // namespace

TEST_F(ElementIndex, FindsByName) {
    const XML::CMapNames near(&root, 1), all(&root);
    EXPECT_EQ(near.Count("A"), 2u);
    EXPECT_EQ(all.FindElement("A"), first);
    EXPECT_EQ(all.FindNthElement("A", 1), third);
    EXPECT_EQ(all.FindNthElement("A", 2), inner);
    EXPECT_EQ(all.FindNthElement("A", 3), nullptr);
    EXPECT_EQ(all.GetRoot(), &root);

    std::vector<CXMLElement*> found{second};
    EXPECT_EQ(all.FindElements("A", found), 3u);
    EXPECT_THAT(found, ElementsAre(second, first, third, inner));
    std::vector<KCFixedString<63>> names;
    near.GetNameList(names);
    EXPECT_THAT(names, ElementsAre("A", "A", "B"));
    std::string text = "old";
    EXPECT_EQ(all.GetElementText("none", text), eXMLElementMissing);
    EXPECT_EQ(text, "old");
    EXPECT_EQ(all.GetElementText("A", text), 0);
    EXPECT_EQ(text, "one");

    for (const XML::CMapNames& empty : {XML::CMapNames(nullptr), XML::CMapNames(&root, 0)})
        EXPECT_EQ(empty.GetElementText("A", text), eXMLElementMissing);
}

TEST_F(ElementIndex, FindsByAttribute) {
    const std::string longID(70, 'x');
    root.AddAttrib("ID", 7);
    inner->AddAttrib("ID", 7);
    third->AddAttrib("ID", longID.c_str());
    const XML::CMapIDs one(&root);
    EXPECT_EQ(one.FindElement(7), &root);
    EXPECT_EQ(one.FindElement("7"), &root);
    EXPECT_EQ(one.FindElement(longID.c_str()), third);
    EXPECT_EQ(one.FindElement(8), nullptr);

    const XML::CMultiMapAttrib many("ID", &root);
    XML::CMultiMapAttrib::const_iterator begin, end;
    EXPECT_FALSE(many.FindElements(8, begin, end));
    ASSERT_TRUE(many.FindElements(7, begin, end));
    ASSERT_EQ(std::distance(begin, end), 2);
    EXPECT_EQ(begin->second, &root);
    EXPECT_EQ(std::next(begin)->second, inner);
}

TEST(ElementFilter, RemovesWhatBelongsToOthers) {
    CXMLElement root("Root");
    for (const char* value : {"Mono", "Stereo", "MonoStereo", ""}) {
        CXMLElement* child = root.Add(value);
        if (*value) child->AddAttrib("SubComp", value);
        child->Add("x")->AddAttrib("SubComp", "Stereo");
        child->Add("y");
    }
    CXMLElement tree = root, none = root;
    EXPECT_EQ(FilterXMLChildrenByAttrib(root, {"SubComp", "Mono"}), 3);
    ASSERT_EQ(root.m_SubElements.size(), 3u);
    EXPECT_STREQ(root.m_SubElements[1]->m_Name.c_str(), "MonoStereo");
    EXPECT_EQ(root.CountSubElements(2), 9u);
    EXPECT_EQ(FilterXMLTreeByAttrib(tree, {"SubComp", "Mono"}), 6);
    EXPECT_EQ(tree.CountSubElements(9), 6u);
    EXPECT_EQ(FilterXMLChildrenByAttrib(none, {"SubComp", ""}), 1);
}
