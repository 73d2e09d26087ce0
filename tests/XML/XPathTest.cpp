/*
 * Checks both forms of GetXPathElements: one collects the elements themselves, the other pairs of
 * a parent and an index in it. Find parses a document, runs one path on it and joins the texts of
 * the hits, so that a table of short strings can state what is expected. The pairs are checked on
 * a tree that is built by hand.
 */
#include "XML/XPath.h"

#include "XML/TreeBuilder.h"

#include <gtest/gtest.h>

namespace {

/// The texts of what the path finds.
std::string Find(const std::string& document, const char* path, const char* separator = nullptr) {
    XML::CXMLElement root;
    EXPECT_EQ(XML::CXMLTreeBuilder(root).BuildFromSingleBuffer(document.data(), document.size()), 0);
    // The root is put in beforehand to show that old content is dropped: a path without hits has
    // to give an empty string.
    std::vector<XML::CXMLElement*> found{&root};
    EXPECT_EQ(XML::KCXPathUtils::GetXPathElements(root, found, path, separator), 0);
    std::string texts;
    for (const XML::CXMLElement* element : found) texts += element->m_Text + ' ';
    return texts;
}

constexpr const char* skins = "<Skins><Skin name='Dark'>1</Skin><Skin name='Light'>2</Skin><Other>3</Other>"
                              "<bc>4<Skin>5</Skin></bc></Skins>";
// The inner Cc has a text of its own, which tells it from the outer one in the results.
constexpr const char* nested = "<Aa>a<Bb>b<Cc>c<Cc>inner</Cc></Cc></Bb></Aa>";

} // namespace

// A name without a slash in front is found at any depth, so Skin also gives the 5 inside bc, while
// /Skins/Skin stops at 1 and 2. An empty attribute value filters nothing. One slash means a direct
// child, so Aa/Cc finds nothing, and Aa//Cc skips the level of Bb.
TEST(XPath, FindsElements) {
    const struct {
        const char *document, *path, *texts;
    } cases[] = {
        {skins, "/Skins/Skin", "1 2 "},
        {skins, "Skin", "1 2 5 "},
        {skins, "Skin[@name=\"Dark\"]", "1 "},
        {skins, "/Skins/Skin[@name=\"Light\"]", "2 "},
        {skins, "Skin[@name=\"\"]", "1 2 5 "},
        {skins, "Skin[@name=\"None\"]", ""},
        {skins, "a/bc", "4 "},
        {nested, "Aa/Cc", ""},
        {nested, "Aa//Cc", "c "},
        {nested, "A//Cc", "c "},
        {nested, "Cc/Cc", "c "},
        {nested, "Aa/Aa", "a "},
        {nested, "//", "a "},
    };
    for (const auto& [document, path, texts] : cases) EXPECT_EQ(Find(document, path), texts) << path;
    // The separator takes the place of the slash: this is Bb directly in Aa.
    EXPECT_EQ(Find(nested, "Aa|Bb", "|"), "b ");
}

TEST(XPath, TellsParentAndIndex) {
    using Found = std::vector<std::pair<XML::CXMLElement*, int>>;
    XML::CXMLElement root("Root");
    Found found;
    XML::KCXPathUtils::GetXPathElements(root, found, "Aa");
    EXPECT_TRUE(found.empty());
    XML::CXMLElement* aa = root.Add("Aa");
    root.Add("Bb");
    aa->Add("Bb");
    aa->Add("Bb");
    // Both paths give the two in aa; the Bb directly under the root is not among the hits of the
    // short one.
    for (const char* path : {"Aa/Bb", "Bb"}) {
        XML::KCXPathUtils::GetXPathElements(root, found, path);
        EXPECT_EQ(found, (Found{{aa, 0}, {aa, 1}})) << path;
    }
    XML::KCXPathUtils::GetXPathElements(root, found, "Aa");
    EXPECT_EQ(found, (Found{{&root, 0}}));
}
