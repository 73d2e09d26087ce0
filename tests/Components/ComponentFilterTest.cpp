/*
 * Checks that XML loaded for one plug-in component keeps the elements meant for it and loses those
 * addressed to others, both as CXMLElement trees and as pugixml nodes. The first test filters
 * parsed text directly; the others write a resource into a bundle, load it through a container or
 * a resource user and look at what comes back. Names() turns a small filtered tree into a string,
 * so one comparison covers its shape. Whatever was loaded has to be released before the container
 * closes or the same key is written again.
 */
#include "Components/ComponentFilter.h"

#include "Components/ComponentInfo.h"
#include "Core/Errors.h"
#include "Resources/ResUser.h"
#include "Resources/ResourceManager.h"
#include "support/TestBundle.h"
#include "support/XMLText.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// The type is fixed at ofPI, so in the texts below Comp="ofPI" matches this component and
// Comp="tqPI" does not.
KelvoComponentInfo Component(const char* subType) {
    KelvoComponentInfo info;
    info.componentType = "ofPI";
    info.componentSubType = subType;
    return info;
}

// Leaves out the root's own name and puts nested children in parentheses: a root holding a, and c
// around c2, gives "ac(c2)". It recurses once per level, so it must not be used on the very deep
// trees.
std::string Names(const XML::CXMLElement& root) {
    std::string names;
    for (const XML::CXMLElement* child : root.m_SubElements)
        names += child->m_Name.c_str() + (child->m_SubElements.empty() ? "" : "(" + Names(*child) + ")");
    return names;
}
// Text nodes count as children here and have an empty name, so an element a holding text would
// come out as "a()".
std::string Names(pugi::xml_node root) {
    std::string names;
    for (const pugi::xml_node child : root.children())
        names += child.name() + (child.first_child() ? "(" + Names(child) + ")" : "");
    return names;
}

/// A bundle whose resources a user loads.
struct ComponentFilterResources : testing::Test {
    // The user member is destroyed after this body, when the container is already closed, so its
    // resources must be released here first.
    ~ComponentFilterResources() override {
        user.ReleaseAllLoadedResources();
        RM::CloseResContainer(container);
    }
    // Writes the same resource, XMLR 1, on each call. A test that writes again first releases what
    // it loaded from the previous text.
    KCResKey Write(const char* xml) const {
        bundle.Write("XMLR/1.xml", xml);
        return KCResKey("XMLR", 1);
    }

    // The declaration order matters: the container is opened from the bundle and the user is built
    // on the container.
    TestBundle bundle;
    KTResContainerType* container = bundle.Open();
    RM::KCResContainerUser user{container};
};

TEST(ComponentFilter, RemovesWhatBelongsToOthers) {
    // The root stays although its SubComp names SUB9, because filtering starts with its children.
    // One match in a list is enough (a, c2), but all attributes of an element must match: e names
    // SUB1 and still goes because of its affiliation. The comparison is case-sensitive, which
    // removes f, and b takes b1 with it.
    constexpr const char* text = R"(<Root SubComp="SUB9"><a SubComp="SUB1,SUB2"/><b SubComp="SUB3"><b1/></b>
      <c><c1 OS="Mac"/><c2 OS="Win Mac"><c3 Comp="tqPI"/><c4 Comp="ofPI"/></c2></c><d Comp=""/>
      <e Affiliation="arti" SubComp="SUB1"/><f SubComp="sub1"/></Root>)";
    const KelvoComponentInfo info = Component("SUB1");
    XML::CXMLElement element = XMLText::Element(text);
    EXPECT_EQ(FilterXMLByComponentInfo(info, element), 0);
    EXPECT_EQ(Names(element), "ac(c2(c4))");
    // The document owns the nodes and xml_node is just a handle, so filtering through root changes
    // the document, which has to outlive it.
    const pugi::xml_document document = XMLText::Document(text);
    pugi::xml_node root = document.document_element();
    EXPECT_EQ(FilterPugiXMLByComponentInfo(info, root), 0);
    EXPECT_EQ(Names(root), "ac(c2(c4))d"); // an empty attribute names nobody here
}

/// One damaged file must not end the host.
TEST_F(ComponentFilterResources, StandAnyDepth) {
    // Deep enough to exhaust the stack if any step recursed per level: 8 MB shared by 200,000
    // calls leaves about 42 bytes for each. This covers parsing, filtering, counting and also
    // destroying the trees.
    constexpr size_t depth = 200'000;
    const KelvoComponentInfo info = Component("SUB1");
    XML::CXMLElement tree("Root");
    for (const char* system : {"Win", "Mac"}) {
        XML::CXMLElement* element = tree.Add("Top");
        element->SetAttrib("OS", system);
        for (size_t i = 0; i < depth; ++i) element = element->Add("n");
    }
    FilterXMLByComponentInfo(info, tree);
    // Root is not counted: the Win branch has one Top and 200,000 elements below it, and nothing
    // of the Mac branch may remain.
    EXPECT_EQ(tree.CountSubElements(INT_MAX), depth + 1);

    std::string nested;
    // All opening tags come first and then all closing tags, which nests the elements instead of
    // placing them side by side.
    for (const char* tag : {"<n>", "</n>"})
        for (size_t i = 0; i < depth; ++i) nested += tag;
    const std::string text = "<Root><Kept>" + nested + "</Kept><Gone OS=\"Mac\">" + nested + "</Gone></Root>";
    const KCResKey key = Write(text.c_str());
    pugi::xml_node root;
    EXPECT_EQ(GetAndFilterPugiXMLResourceByComponentInfo(user, key, info, root), 0);
    EXPECT_FALSE(root.child("Gone"));
    size_t levels = 0;
    // Follows the first children down from Root: Root, Kept and 200,000 nested elements make depth
    // + 2 levels.
    for (pugi::xml_node node = root; node; node = node.first_child()) ++levels;
    EXPECT_EQ(levels, depth + 2);

    XML::CXMLElement* element = nullptr;
    EXPECT_EQ(GetAndFilterXMLResourceByComponentInfo(user, key, info, element), 0);
    EXPECT_EQ(element->m_SubElements.size(), 1u);
    for (const int templateDepth : {-1, 0}) {
        EXPECT_EQ(GetAndFilterXMLResourceByComponentInfoAfterResolvingTemplates(user, key, info, element,
                                                                                templateDepth),
                  0);
        EXPECT_EQ(element->m_SubElements.size(), 1u);
    }
}

TEST_F(ComponentFilterResources, EachComponentHasItsOwnCopy) {
    const KCResKey key = Write(R"(<Root><a SubComp="SUB1"/><b SubComp="SUB2"/></Root>)");
    // The infos live on the heap so that one can be destroyed while resources loaded for it are
    // still in the container. Writing the container afterwards must not need it.
    const auto one = std::make_unique<KelvoComponentInfo>(Component("SUB1"));
    auto two = std::make_unique<KelvoComponentInfo>(Component("SUB2"));
    XML::CXMLElement *first = nullptr, *second = nullptr, *again = nullptr;
    KTResourceType* resource = nullptr;
    // This overload hands out the resource, which the caller must release; with the user overloads
    // that is left to the user.
    EXPECT_EQ(GetAndFilterXMLResourceByComponentInfo(container, key, *one, first, resource), 0);
    EXPECT_EQ(GetAndFilterXMLResourceByComponentInfo(user, key, *two, second), 0);
    EXPECT_EQ(GetAndFilterXMLResourceByComponentInfo(user, key, *two, again), 0);
    EXPECT_EQ(Names(*first), "a");
    EXPECT_EQ(Names(*second), "b");
    EXPECT_EQ(again, second);
    KCResKey loaded;
    RM::GetResInfo(resource, loaded);
    // The subtype, type and affiliation become the sub ID of the loaded key. That keeps the copies
    // of different components apart, while a repeated load for the same component finds its
    // existing copy.
    EXPECT_STREQ(loaded.m_SubID.c_str(), "SUB1;ofPI;ksKV");
    pugi::xml_node nodes[2];
    EXPECT_EQ(GetAndFilterPugiXMLResourceByComponentInfo(user, key, *one, nodes[0]), 0);
    EXPECT_EQ(GetAndFilterPugiXMLResourceByComponentInfo(user, key, *two, nodes[1]), 0);
    EXPECT_EQ(Names(nodes[0]) + Names(nodes[1]), "ab");

    two.reset(); // the container still has its resources
    // Writing the container must not put a filtered copy over the source, so the file is expected
    // to hold both a and b afterwards.
    RM::WriteResContainer(container);
    EXPECT_EQ(RM::ReleaseResource(resource), 0);
    EXPECT_EQ(bundle.Read("XMLR/1.xml"), R"(<Root><a SubComp="SUB1"/><b SubComp="SUB2"/></Root>)");

    first = nullptr;
    EXPECT_NE(GetAndFilterXMLResourceByComponentInfo(user, KCResKey("XMLR", 2), *one, first), 0);
    EXPECT_EQ(first, nullptr);
}

TEST_F(ComponentFilterResources, TemplatesAreResolvedAndDoubleSizeIsHalved) {
    // Releasing the resource at the end of each pass lets the next pass load its own text under
    // the same key.
    for (const bool isDouble : {false, true}) {
        const std::string text = "<GUI DoubleSizeGUI=\"" + std::string(isDouble ? "true" : "false") + R"x(">
          <Template Name="Knob"><Knob n="$(i=0)"/></Template><Instance Template="Knob" i="5"/>
          <ControlRect left="11" top="20" width="20" height="21"/>
          <Group><KnobCenter x="7" y="-7"/><Rect left="-3" right="5"/><Other left="9"/></Group></GUI>)x";
        const KCResKey key = Write(text.c_str());
        XML::CXMLElement* root = nullptr;
        KTResourceType* resource = nullptr;
        // An ASSERT, because root is dereferenced right below and would be null after a failure.
        ASSERT_EQ(GetAndFilterXMLResourceByComponentInfoAfterResolvingTemplates(
                      container, key, Component("SUB1"), root, resource, 0),
                  0);
        EXPECT_EQ(root->SubElement("Knob")->GetAttribInt("n"), 5);
        const XML::CXMLElement& rect = *root->SubElement("ControlRect");
        const XML::CXMLElement& group = *root->SubElement("Group");
        // Halving drops the fraction towards zero: 11 becomes 5, 21 becomes 10 and -7 becomes -3,
        // not -4. It goes by element name, so Other keeps its 9, and a missing attribute such as
        // right is not added.
        EXPECT_EQ(rect.GetAttribInt("left"), isDouble ? 5 : 11);
        EXPECT_EQ(rect.GetAttribInt("top"), isDouble ? 10 : 20);
        EXPECT_EQ(rect.GetAttribInt("width"), isDouble ? 10 : 20);
        EXPECT_EQ(rect.GetAttribInt("height"), isDouble ? 10 : 21);
        EXPECT_FALSE(rect.AttribExists("right"));
        EXPECT_EQ(group.SubElement("KnobCenter")->GetAttribInt("x"), isDouble ? 3 : 7);
        EXPECT_EQ(group.SubElement("KnobCenter")->GetAttribInt("y"), isDouble ? -3 : -7);
        EXPECT_EQ(group.SubElement("Other")->GetAttribInt("left"), 9);
        EXPECT_EQ(RM::ReleaseResource(resource), 0);
    }
}

TEST_F(ComponentFilterResources, InformationIsReadByName) {
    KelvoComponentInfo info;
    KCResKey key =
        Write("<Info><V><APIVersion>1.2</APIVersion></V><InternalVersion>3.4</InternalVersion></Info>");
    // The call reports a missing element but still stores the versions it found, even one nested
    // inside V.
    EXPECT_EQ(GetPluginVersionsFromXInfResource(user, key, info), eXMLElementMissing);
    EXPECT_EQ(info.pluginAPIVersion, KCVersion(1, 2));
    EXPECT_EQ(info.pluginInternalVersion, KCVersion(3, 4));
    user.ReleaseAllLoadedResources();

    key = Write(R"(<Info><APIVersion>5</APIVersion><PluginExternalVersion>6.7</PluginExternalVersion>
      <VendorName>Somebody</VendorName><VendorName>Else</VendorName><VortalsBaseName>Shell</VortalsBaseName>
      <ArtistDlls>A.dll</ArtistDlls><DynamicPluginLibName OS="Win">Lib.dll</DynamicPluginLibName>
      <DynamicPluginLibName OS="Mac">Lib.dylib</DynamicPluginLibName><DynamicPluginLibName>x</DynamicPluginLibName>
      </Info>)");
    // This text has no InternalVersion. The failing call leaves the external version empty
    // although the text has one; the next call reads it and keeps the internal 3.4 from the first
    // resource.
    EXPECT_EQ(GetPluginVersionsFromXInfResource(user, key, info), eXMLElementMissing);
    EXPECT_TRUE(info.pluginExternalVersion.Empty());
    EXPECT_EQ(GetKPAPIVersionsFromXInfResource(user, key, info), 0);
    EXPECT_EQ(info.pluginExternalVersion, KCVersion(6, 7));
    EXPECT_EQ(info.pluginInternalVersion, KCVersion(3, 4));
    EXPECT_STREQ(info.vendorName.c_str(), "Somebody");

    KCFixedString<127> value("as before");
    // The name is case-sensitive, and one that is not found is no error: the call returns 0 and
    // leaves the value alone. A missing resource does return an error.
    EXPECT_EQ(GetResourceValueByName(user, key, "vendorname", value), 0);
    EXPECT_NE(GetResourceValueByName(user, KCResKey("XMLR", 2), "VendorName", value), 0);
    EXPECT_STREQ(value.c_str(), "as before");
    EXPECT_EQ(GetResourceValueByName(user, key, "VendorName", value), 0);
    EXPECT_STREQ(value.c_str(), "Somebody");

    std::string artists, shells, library;
    EXPECT_EQ(GetArtistAndKelvoLibWithPhase(user, key, artists, shells, nullptr), 0);
    // The library name is optional, hence the null pointer before. The entry marked Win is chosen
    // over the Mac one and the one without OS, and the strings passed in twice still hold one name
    // each.
    EXPECT_EQ(GetArtistAndKelvoLibWithPhase(user, key, artists, shells, &library), 0);
    EXPECT_THAT((std::vector{artists, shells, library}), ElementsAre("A.dll", "Shell", "Lib.dll"));
}

} // namespace
