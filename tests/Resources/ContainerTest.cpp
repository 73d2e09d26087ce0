/*
 * Tests what a caller sees of resources in an open container: where they are found and how they
 * are listed, loaded, converted, changed, written and deleted. Each bundle test puts files in
 * place through a TestBundle and calls Reopen(), which sets the container that the helpers and the
 * calls to RM work on. Load() and IDs() fold error checks and copying into one comparable value.
 * Loads, releases and writes within a test build on the earlier steps, so their order matters. The
 * last fixture reads a module instead of a bundle.
 */
#include "Files/File.h"
#include "Resources/ResConvert.h"
#include "Resources/ResourceManager.h"
#include "Resources/XMLResources.h"
#include "XML/Element.h"
#include "support/HeardLog.h"
#include "support/TestBundle.h"
#include "support/ZipArchive.h"

#include <gmock/gmock.h>
#include <pugixml.hpp>

using testing::ElementsAre, testing::IsEmpty;

namespace {

// The size is passed along with the pointer, so zero bytes don't end the text. The resource stays
// retained; releasing it is left to the caller.
std::string TextOf(KTResourceType* resource) {
    Utils::KCStMemObj bytes;
    EXPECT_EQ(RM::CopyResourceToKCStMemObj(resource, bytes), 0);
    return {static_cast<const char*>(bytes.GetPtr()), bytes.GetPtrSize()};
}

std::vector<std::string> Texts(const std::vector<KCFixedString<31>>& list) {
    std::vector<std::string> texts;
    for (const KCFixedString<31>& text : list) texts.emplace_back(text.view());
    return texts;
}

} // namespace

class BundleResources : public testing::Test {
protected:
    // Runs before the members are destroyed, so the container is closed while the bundle still
    // exists. Resources that a test leaves loaded are not released one by one.
    ~BundleResources() override { RM::CloseResContainer(container); }
    // ASSERT_TRUE leaves only this function: when opening fails, the test goes on with a null
    // container and reports further errors.
    void Reopen() {
        if (container) RM::CloseResContainer(container);
        container = bundle.Open(2);
        ASSERT_TRUE(container);
    }

    /// The bytes under the key, or the error's number.
    std::string Load(const KCResKey& key) {
        KTResourceType* resource = nullptr;
        // A result other than 0 becomes the text itself, such as "-1011", so one comparison checks
        // either outcome.
        if (const int error = RM::GetAResource(container, key, resource, 0)) return std::to_string(error);
        const std::string text = TextOf(resource);
        // The text is a copy by now. Without this release the resource would stay loaded and
        // change what a test finds later.
        RM::ReleaseResource(resource);
        return text;
    }
    std::vector<std::string> IDs(const char* type) {
        // The list is new for each call, as GetResIDList() appends to what it gets.
        std::vector<KCFixedString<31>> ids;
        EXPECT_EQ(RM::GetResIDList(container, type, ids), 0);
        return Texts(ids);
    }

    TestBundle bundle;
    KTResContainerType* container = nullptr;
    const KCResKey image{"PNG_", 100};
};

// Each source holds a different text, so the text that comes back tells which one was used.
TEST_F(BundleResources, AreFoundInFilesRedirectionsAndArchives) {
    // 101 leads to a file that exists, 102 to one that doesn't.
    bundle.Write("resource_config.yaml", "Extensions: {PNG_: .png}\n"
                                         "Redirection: {PNG_/101.png: 100.png, PNG_/102.png: gone.png}\n"
                                         "Attributes: {PNG_:100:size: 3x4}\n");
    bundle.Write("PNG_/100.png", "file");
    bundle.Write("Plain/name", "without ending");
    WriteZip(bundle.Folder() / "X.bundle/Contents/PNG_.zip",
             {{"in/200.png", "archived"}, {"100.png", "hidden"}, {"102.png", "behind"}});
    Reopen();

    // The loose file wins over the archive's 100.png, which would give "hidden".
    EXPECT_EQ(Load(image), "file");
    EXPECT_EQ(Load({"PNG_", 101}), "file");
    // gone.png is missing, so the redirection comes to nothing and the archive's 102.png answers.
    EXPECT_EQ(Load({"PNG_", 102}), "behind");
    // Found by its file name alone, though it lies in the archive's folder "in".
    EXPECT_EQ(Load({"PNG_", 200}), "archived");
    // This one and Plain/other are both missing; the type with an archive answers -1011, the one
    // without -1002.
    EXPECT_EQ(Load({"PNG_", 300}), "-1011");
    // Plain has no entry under Extensions, so the ID is the whole file name.
    EXPECT_EQ(Load({"Plain", "name"}), "without ending");
    EXPECT_EQ(Load({"Plain", "other"}), "-1002");

    FM::KCStPath path;
    // For an archived resource this is the path of the archive, not of the entry.
    EXPECT_EQ(RM::GetPathToActualFile(container, {"PNG_", 200}, path), 0);
    EXPECT_TRUE(path == bundle.Path("/Contents/PNG_.zip"));
    // The theoretical path names the entry under the archive, without its folder "in".
    EXPECT_EQ(RM::GetPathToTheoreticalFile(container, {"PNG_", "200.png"}, path), 0);
    EXPECT_TRUE(path == bundle.Path("/Contents/PNG_.zip/200.png"));
    // The path is filled in although the result is an error: it is where the resource would lie.
    EXPECT_EQ(RM::GetPathToTheoreticalFile(container, {"PNG_", 300}, path), -3000);
    EXPECT_TRUE(path == bundle.Path("/Contents/Resources/PNG_/300.png"));
    uint64_t size = 0;
    // Counts the unpacked bytes: "archived" has 8.
    EXPECT_EQ(RM::GetRawResSize(container, {"PNG_", 200}, size), 0);
    EXPECT_EQ(size, 8u);
    EXPECT_TRUE(RM::DoesResourceExist(container, {"PNG_", 200}));
    EXPECT_FALSE(RM::DoesResourceExist(container, {"PNG_", 300}));

    KCFixedString<63> value;
    EXPECT_TRUE(RM::GetResourceAttrib(container, image, "size", value));
    EXPECT_STREQ(value.c_str(), "3x4");
    // Set while the container is open, the value takes the place of the one from the
    // configuration.
    RM::SetResourceAttrib(container, image, "size", "5x6");
    EXPECT_TRUE(RM::GetResourceAttrib(container, image, "size", value));
    EXPECT_STREQ(value.c_str(), "5x6");
    EXPECT_FALSE(RM::HasResourceAttrib(container, image, "colour"));
}

// IDs are sorted as text: "100" comes before "20" because '1' is less than '2'. notes.txt has
// another ending and is left out.
TEST_F(BundleResources, AreListed) {
    bundle.Write("PNG_/20.png", "");
    bundle.Write("PNG_/100.png", "");
    bundle.Write("PNG_/notes.txt", "");
    bundle.Write("XMLR/1.xml", "");
    // Beside the Resources folder an archive serves lookups only: its 7 is missing from the list.
    // Inside the folder an archive counts as a type, and its entries are listed without their
    // folders: "in/a" becomes "a".
    WriteZip(bundle.Folder() / "X.bundle/Contents/PNG_.zip", {{"7.png", "x"}});
    WriteZip(bundle.Folder() / "X.bundle/Contents/Resources/Presets.zip", {{"b", "x"}, {"in/a", "x"}});
    Reopen();
    std::vector<KCFixedString<31>> types;
    EXPECT_EQ(RM::GetResTypeList(container, types), 0);
    EXPECT_THAT(Texts(types), ElementsAre("PNG_", "Presets", "XMLR"));
    EXPECT_THAT(IDs("PNG_"), ElementsAre("100", "20"));
    EXPECT_THAT(IDs("Presets"), ElementsAre("a", "b"));
    // An unknown type gives an empty list, not an error.
    EXPECT_THAT(IDs("None"), IsEmpty());
    std::vector<short> numbers;
    EXPECT_EQ(RM::GetResIDList(container, "PNG_", numbers), 0);
    EXPECT_THAT(numbers, ElementsAre(100, 20));
    // a and b are no numbers: the call fails, yet adds a 0 for each. The list isn't cleared first,
    // so the 100 and 20 of the call before stay in front.
    EXPECT_EQ(RM::GetResIDList(container, "Presets", numbers), -12);
    EXPECT_THAT(numbers, ElementsAre(100, 20, 0, 0));
}

// The files with the text "outside" exist, so a key that got through would read or overwrite
// something real.
TEST_F(BundleResources, NeverLieOutsideTheBundle) {
    bundle.Folder().Write("secret", "outside");
    bundle.Folder().Write("X.bundle/Contents/secret", "outside");
    WriteZip(bundle.Folder() / "s.zip", {{"a", "outside"}});
    Reopen();
    // Starting at Contents/Resources/T..., the ID goes up two folders to Contents/secret, and the
    // sub ID then steps back into Resources. Only the full path ends inside; a path cut before the
    // sub ID names the file outside.
    KCResKey cut(KCFixedString<31>('T', 31),
                 "../.././././././././././/secret"); // file names end before it comes back
    cut.m_SubID = "/../Resources/a";
    // From Contents/Resources, ".." with "secret" names Contents/secret, "../../.." the secret
    // beside the bundle, and "../../../s" the archive s.zip there. PNG_ and .x go down one folder
    // first and then up two.
    for (const KCResKey& key :
         {KCResKey("..", "secret"), KCResKey("PNG_", "../../secret"), KCResKey("../../..", "secret"),
          KCResKey("../../../s", "a"), KCResKey(".x", "../../secret"), cut}) {
        EXPECT_EQ(Load(key), "-3000") << key.str(' ');
        EXPECT_FALSE(RM::DoesResourceExist(container, key));
        FM::KCStPath path;
        EXPECT_EQ(RM::GetPathToActualFile(container, key, path), -3000);
        KTResourceType* resource = nullptr;
        // Adding has to refuse the key as well, or a later write could put "new" over the files
        // that are read again at the end.
        EXPECT_EQ(RM::AddResource(container, key, "new", 3, resource, 0), -3000);
        EXPECT_EQ(RM::AddOrReplaceResource(container, key, "new", 3, resource, 0), -3000);
    }
    std::vector<KCFixedString<31>> ids;
    EXPECT_EQ(RM::GetResIDList(container, "../..", ids), -3000);
    EXPECT_EQ(bundle.Folder().Read("secret") + bundle.Folder().Read("X.bundle/Contents/secret"),
              "outsideoutside");
}

// A resource is held once for each pair of key and converter. The document, the element and the
// plain bytes are three objects of one key, while a second request for the element only adds a
// retain.
TEST_F(BundleResources, AreLoadedOnceForEachConverter) {
    bundle.Write("XMLR/1.xml", "<Root><Child/></Root>");
    Reopen();
    const KCResKey key("XMLR", 1);
    KTResourceType *first = nullptr, *second = nullptr, *other = nullptr, *bytes = nullptr;
    XML::CXMLElement *element, *again;
    pugi::xml_node node;
    EXPECT_EQ(GetPugiXMLResource(container, key, node, other), 0);
    EXPECT_STREQ(node.name(), "Root");
    EXPECT_EQ(GetXMLResource(container, key, element, first), 0);
    EXPECT_TRUE(element->SubElement("Child"));
    EXPECT_EQ(GetXMLResource(container, key, again, second), 0);
    EXPECT_EQ(element, again);
    EXPECT_EQ(first, second);
    EXPECT_EQ(RM::GetAResource(container, key, bytes, 0), 0);
    EXPECT_EQ(TextOf(bytes), "<Root><Child/></Root>");

    // The pointer is passed by reference and cleared by the release that gives up the last retain:
    // after two loads, the first release leaves it and the second makes it null.
    EXPECT_EQ(RM::ReleaseResource(first), 0);
    EXPECT_EQ(first, second); // still retained
    EXPECT_EQ(RM::ReleaseResource(first), 0);
    EXPECT_FALSE(first);
    // The document and the bytes are still loaded under the key. Once both are released below,
    // nothing is.
    EXPECT_TRUE(RM::IsResourceLoaded(container, key, first));
    RM::ReleaseResource(other);
    RM::ReleaseResource(bytes);
    EXPECT_FALSE(RM::IsResourceLoaded(container, key, first));

    // Files written after the container was opened are found without another Reopen().
    bundle.Write("XMLR/2.xml", "<Root>");
    bundle.Write("XMLR/3.xml", "<Root></Other>");
    // When the converter fails, the bytes read for it aren't kept loaded either. They can still be
    // had as plain bytes, which need no parsing.
    EXPECT_EQ(GetXMLResource(container, {"XMLR", 3}, element, first), -6001);
    EXPECT_FALSE(RM::IsResourceLoaded(container, {"XMLR", 3}, first));
    EXPECT_EQ(Load({"XMLR", 3}), "<Root></Other>");
}

TEST_F(BundleResources, AreAddedChangedAndDeleted) {
    bundle.Write("PNG_/100.png", "old");
    WriteZip(bundle.Folder() / "X.bundle/Contents/PNG_.zip", {{"in/200.png", "archived"}});
    Reopen();
    KTResourceType *resource = nullptr, *archived = nullptr, *added = nullptr, *copied = nullptr;
    // AddResource() refuses a key that already has a file; AddOrReplaceResource() takes it.
    EXPECT_EQ(RM::AddResource(container, image, "new", 3, resource, 0), -3001);

    // This buffer is left unchanged until after the write, as the calls that don't copy are given
    // its address. AddResourceCopyData() below gets a temporary that is gone at the end of its
    // statement.
    std::string text = "changed";
    EXPECT_EQ(RM::AddOrReplaceResource(container, image, text.data(), text.size(), resource, 0), 0);
    EXPECT_EQ(RM::GetAResource(container, {"PNG_", 200}, archived, 0), 0);
    EXPECT_EQ(RM::UpdateResource(archived, text.data(), 4), 0);
    EXPECT_EQ(RM::AddResource(container, {"New", "1"}, text.data(), 7, added, 0), 0);
    // Existence is judged by what is stored, and nothing has been written yet.
    EXPECT_FALSE(RM::DoesResourceExist(container, {"New", "1"}));
    EXPECT_EQ(RM::AddResourceCopyData(container, {"New", "2"}, std::string("copy").data(), 4, copied), 0);
    EXPECT_EQ(RM::AddResourceCopyData(container, {"New", "3"}, nullptr, 4, copied), -4003);
    // The failed call was given the same variable as its output, so the pointer is fetched again
    // by key.
    RM::IsResourceLoaded(container, {"New", "2"}, copied);
    void* held;
    RM::GetResData(copied, held);

    EXPECT_EQ(RM::WriteResContainer(container), 0);
    EXPECT_EQ(std::string(static_cast<char*>(held), 4), "copy"); // a write takes nothing from its users
    // From here on the resources must answer with bytes of their own: the buffer is overwritten,
    // yet they still give "changed", "chan" (4 of the 7 letters) and "changed".
    text = "freed by its owner";
    EXPECT_EQ(TextOf(resource) + TextOf(archived) + TextOf(added), "changedchanchanged");
    // The changed archive entry is written as a loose file, PNG_/200.png, which hides the entry
    // from then on.
    EXPECT_EQ(bundle.Read("PNG_/100.png") + bundle.Read("PNG_/200.png") + bundle.Read("New/1"),
              "changedchanchanged");
    EXPECT_EQ(bundle.Read("New/2"), "copy");

    EXPECT_EQ(RM::MarkResourceForDelete(archived), 0);
    // WriteResource() deletes the file of a marked resource and ends the resource too. The copy of
    // the pointer shows that a release afterwards is refused.
    KTResourceType* stale = archived;
    EXPECT_EQ(RM::WriteResource(archived), 0);
    EXPECT_EQ(RM::ReleaseResource(stale), -3005);
    EXPECT_FALSE(bundle.Has("PNG_/200.png"));
    EXPECT_FALSE(RM::IsResourceLoaded(container, {"PNG_", 200}, archived));
    // With the loose file gone, the untouched archive entry shows again.
    EXPECT_EQ(Load({"PNG_", 200}), "archived");
}

TEST_F(BundleResources, ThatCanNotBeWrittenAreKeptForTheNextTime) {
    const FM::KCStPath file = bundle.Write("PNG_/100.png", "old");
    bundle.Write("PNG_/200.png", "old");
    Reopen();
    KTResourceType *busy = nullptr, *free = nullptr;
    RM::GetAResource(container, image, busy, 0);
    RM::GetAResource(container, {"PNG_", 200}, free, 0);
    RM::UpdateResource(busy, "new", 3);
    RM::UpdateResource(free, "new", 3);
    {
        // While the writer holds 100.png, storing it fails with -1036, but the other resource is
        // still written. The failed one keeps its change, so the next write, after the writer is
        // gone, stores it.
        const FM::KCStFileWrite writer(file);
        EXPECT_EQ(RM::WriteResContainer(container), -1036);
        EXPECT_EQ(bundle.Read("PNG_/100.png") + bundle.Read("PNG_/200.png"), "oldnew");
    }
    EXPECT_EQ(RM::WriteResContainer(container), 0);
    EXPECT_EQ(bundle.Read("PNG_/100.png"), "new");
}

TEST_F(BundleResources, OfEditedXMLAreWritten) {
    bundle.Write("XMLR/1.xml", "<Root a=\"1\">text</Root>");
    Reopen();
    KTResourceType *element = nullptr, *document = nullptr, *added = nullptr;
    XML::CXMLElement* old;
    EXPECT_EQ(GetXMLResource(container, {"XMLR", 1}, old, element), 0);
    // The new tree is handed over: the test doesn't delete it, and the converter turns it into the
    // text of the file.
    EXPECT_EQ(RM::UpdateResource(element, new XML::CXMLElement("Edited"), 1), 0);
    EXPECT_EQ(AddXMLResource(container, "XMLR", 2, new XML::CXMLElement("Added"), added), 0);
    EXPECT_EQ(RM::WriteResContainer(container), 0);
    EXPECT_THAT(bundle.Read("XMLR/1.xml"), testing::HasSubstr("<Edited"));
    EXPECT_THAT(bundle.Read("XMLR/2.xml"), testing::HasSubstr("<Added"));
    for (short id : {1, 2}) {
        KTResourceType* again = nullptr;
        EXPECT_EQ(GetXMLResource(container, {"XMLR", id}, old, again), 0);
        EXPECT_TRUE(old->IsValid()) << "written trees are still complete";
    }

    // A document is changed where it lies.
    pugi::xml_node node;
    void* data;
    EXPECT_EQ(GetPugiXMLResource(container, {"XMLR", 2}, node, document), 0);
    node.append_child("Child").text() = std::string(5000, 'x').c_str();
    // The document's own pointer is given back to it. That marks it as changed, so the update must
    // not free the data it is given.
    EXPECT_EQ(RM::GetResData(document, data), 0);
    EXPECT_EQ(RM::UpdateResource(document, data, 1), 0);
    EXPECT_EQ(RM::WriteResource(document), 0);
    // The node was taken before the write, so its document must not have been freed or replaced by
    // it.
    EXPECT_STREQ(node.name(), "Added");
    EXPECT_THAT(bundle.Read("XMLR/2.xml"), testing::HasSubstr("<Child>xxx"));
}

// In the first file, </Root> on the third line meets the open Child. The second simply ends, so
// the log names the element that is still open.
TEST_F(BundleResources, OfBrokenXMLAreLoggedWithThePlace) {
    bundle.Write("XMLR/1.xml", "<Root>\n<Child>\n</Root>");
    bundle.Write("XMLR/2.xml", "<Root>\n<Child/>\n");
    Reopen();
    for (const auto& [id, place] :
         {std::pair<short, const char*>{1, "line 3"}, {2, "\"Root\" isn't closed"}}) {
        // Declared before the load so that it is listening when the error is logged.
        const HeardLog log;
        KTResourceType* document = nullptr;
        pugi::xml_node node;
        EXPECT_NE(GetPugiXMLResource(container, {"XMLR", id}, node, document), 0);
        EXPECT_THAT(HeardLog::Text(), testing::HasSubstr(place));
    }
}

/// Derives a new element from the resource's, as those converters do that filter a description. Some of them
/// have the code of the plain converter.
class Upper : public KCResConvertCXMLElement {
public:
    // The context is the address of the test's counter, which must outlive every conversion.
    explicit Upper(int& calls) : KCResConvertCXMLElement("XMLR", &calls) {}
    // m_Ptr comes in as the base resource's element and goes out as a new one. The source isn't
    // deleted, since the base still uses it. Calls are counted before the check, so a failed
    // conversion counts too and leaves m_Ptr as it was.
    int ObjectToData(RM::KCResData& data) override {
        ++*static_cast<int*>(m_Context);
        const auto* source = static_cast<XML::CXMLElement*>(data.m_Ptr);
        if (!source->SubElement("Good")) return -6004;
        data.m_Ptr = new XML::CXMLElement("Derived");
        return 0;
    }
};

TEST_F(BundleResources, AreDerivedThroughTheirConverter) {
    bundle.Write("XMLR/1.xml", "<Root><Good/></Root>");
    bundle.Write("XMLR/2.xml", "<Root/>");
    Reopen();
    int calls = 0;
    KCResKey key("XMLR", 1);
    // The sub ID sets the derived resource apart from its base, which has the same type and ID.
    key.m_SubID = "component";
    key.m_Converter = std::make_shared<Upper>(calls);
    KTResourceType *derived = nullptr, *again = nullptr, *any;
    void* data = nullptr;
    uint64_t size;
    EXPECT_EQ(RM::GetResourceAndData(container, key, derived, data, size, 0), 0);
    EXPECT_STREQ(static_cast<XML::CXMLElement*>(data)->m_Name.c_str(), "Derived");
    EXPECT_EQ(RM::GetResourceAndData(container, key, again, data, size, 0), 0);
    EXPECT_EQ(derived, again);

    // It has no bytes of its own: nothing is stored, and it isn't converted again.
    EXPECT_EQ(RM::WriteResContainer(container), 0);
    EXPECT_EQ(calls, 1);
    EXPECT_FALSE(bundle.Has("XMLR/1!component.xml"));

    KSResourceManagerInfo info;
    RM::GetResourceManagerInfo(info, container);
    // The derived resource and the base that was loaded for it.
    EXPECT_EQ(info.m_LoadedResources, 2u);

    // Who edits the resource itself has nothing to do with them.
    KTResourceType* edited = nullptr;
    XML::CXMLElement* element;
    EXPECT_EQ(GetXMLResource(container, {"XMLR", 1}, element, edited), 0);
    EXPECT_EQ(RM::UpdateResource(edited, new XML::CXMLElement("Edited"), 1), 0);
    EXPECT_EQ(RM::WriteResContainer(container), 0);
    EXPECT_EQ(bundle.Read("XMLR/1.xml"), "<Edited/>\n");
    EXPECT_EQ(RM::ReleaseResource(edited), 0);
    RM::ReleaseResource(again);
    RM::ReleaseResource(derived);
    EXPECT_FALSE(RM::IsResourceLoaded(container, {"XMLR", 1}, any)); // its base went with it

    // It stays as it is when the resource is deleted.
    bundle.Write("XMLR/1.xml", "<Root><Good/></Root>");
    EXPECT_EQ(RM::GetResourceAndData(container, key, derived, data, size, 0), 0);
    KTResourceType* deleted = nullptr;
    // The copy still carries Upper, but loading the key without a sub ID doesn't run it: the count
    // reaches 2, one for each derivation.
    KCResKey base = key;
    base.m_SubID.clear();
    EXPECT_EQ(RM::GetAResource(container, base, deleted, 0), 0);
    RM::MarkResourceForDelete(deleted);
    EXPECT_EQ(RM::WriteResource(deleted), 0);
    EXPECT_EQ(RM::WriteResContainer(container), 0);
    EXPECT_EQ(calls, 2);
    EXPECT_EQ(RM::ReleaseResource(derived), 0);

    key.m_ID = "2";
    // 2.xml lacks Good. The failed derivation doesn't leave its base loaded.
    EXPECT_EQ(RM::GetResourceAndData(container, key, derived, data, size, 0), -6004);
    EXPECT_FALSE(RM::IsResourceLoaded(container, {"XMLR", 2}, any));
}

// The plain converter makes no new object for a sub ID: both resources point at the base's
// element. Releasing one must not free it while the other is in use.
TEST_F(BundleResources, MayShareTheObjectTheyAreDerivedFrom) {
    bundle.Write("XMLR/1.xml", "<Root/>");
    Reopen();
    KCResKey key("XMLR", 1);
    key.m_SubID = "same";
    XML::CXMLElement *base, *derived;
    KTResourceType *baseResource, *resource;
    EXPECT_EQ(GetXMLResource(container, key, derived, resource), 0);
    EXPECT_EQ(GetXMLResource(container, {"XMLR", 1}, base, baseResource), 0);
    EXPECT_EQ(base, derived);
    EXPECT_EQ(RM::ReleaseResource(resource), 0);
    EXPECT_STREQ(base->m_Name.c_str(), "Root");

    EXPECT_EQ(GetXMLResource(container, key, derived, resource), 0);
    RM::UpdateResource(baseResource, new XML::CXMLElement("New"), 1);
    void* data;
    // The call succeeds although there is no data, so a caller has to check the pointer as well as
    // the result.
    EXPECT_EQ(RM::GetResData(resource, data), 0);
    EXPECT_FALSE(data); // its object went with the old one
    // The base goes first, and the resource that shared its object can still be released.
    EXPECT_EQ(RM::MarkResourceForDelete(baseResource), 0);
    EXPECT_EQ(RM::WriteResContainer(container), 0);
    EXPECT_EQ(RM::ReleaseResource(resource), 0);
}

TEST_F(BundleResources, ShowAChangeToWhoeverAsksNext) {
    bundle.Write("XMLR/1.xml", "<Root><Good/></Root>");
    Reopen();
    int calls = 0;
    KCResKey key("XMLR", 1);
    key.m_SubID = "component";
    key.m_Converter = std::make_shared<Upper>(calls);
    KTResourceType *derived, *document, *again, *edited;
    XML::CXMLElement *element, *old;
    pugi::xml_node held, node;
    void* data;
    uint64_t size;
    EXPECT_EQ(RM::GetResourceAndData(container, key, derived, data, size, 0), 0);
    EXPECT_EQ(GetPugiXMLResource(container, {"XMLR", 1}, held, document), 0);
    // Loaded twice, so there is still a second user of the tree when it is replaced. The old tree
    // stays readable below.
    EXPECT_EQ(GetXMLResource(container, {"XMLR", 1}, old, edited), 0);
    EXPECT_EQ(GetXMLResource(container, {"XMLR", 1}, element, edited), 0);
    auto* changed = new XML::CXMLElement("Edited");
    // Upper refuses a tree without Good, so the new one needs it too.
    changed->Add("Good");
    EXPECT_EQ(RM::UpdateResource(edited, changed, 1), 0);

    // Nothing is written yet and the file still says Root: this document is made from the edited
    // tree.
    EXPECT_EQ(GetPugiXMLResource(container, {"XMLR", 1}, node, again), 0);
    EXPECT_STREQ(node.name(), "Edited");
    EXPECT_STREQ(held.name(), "Root");
    EXPECT_STREQ(old->m_Name.c_str(), "Root");
    // The base has changed, so Upper runs a second time and makes a new resource. The earlier one
    // can still be released below.
    EXPECT_EQ(RM::GetResourceAndData(container, key, again, data, size, 0), 0);
    EXPECT_NE(again, derived);
    EXPECT_EQ(calls, 2);
    EXPECT_EQ(RM::ReleaseResource(derived), 0);
    EXPECT_EQ(RM::ReleaseResource(document), 0);
    EXPECT_EQ(RM::WriteResContainer(container), 0);
    EXPECT_THAT(bundle.Read("XMLR/1.xml"), testing::HasSubstr("<Edited>"));
}

class ModuleResources : public testing::Test {
protected:
    ModuleResources() { RM::Init(0x20, "KelvoLib"); }
    ~ModuleResources() override { RM::CloseResContainer(container); }

    const FM::KCStPath file{KELVO_TEST_MODULES "/probe.dll"};
    KTResContainerType* container = nullptr;
};

TEST_F(ModuleResources, AreReadByNumberAndName) {
    ASSERT_EQ(RM::OpenResContainer(file, 2, container, 0), 0);
    EXPECT_FALSE(RM::IsBundleResContainer(container));
    // Types are compared without regard to case. "100a" must not be taken for the number 100.
    EXPECT_TRUE(RM::DoesResourceExist(container, {"png_", 100}));
    EXPECT_TRUE(RM::DoesResourceExist(container, {"PNG_", "about box"}));
    EXPECT_FALSE(RM::DoesResourceExist(container, {"PNG_", "100a"}));
    std::vector<KCFixedString<31>> types, ids;
    EXPECT_EQ(RM::GetResTypeList(container, types), 0);
    EXPECT_THAT(Texts(types), ElementsAre("PNG_", "XML_"));
    // "about box" exists but isn't listed, and 20 comes before 100, unlike in a bundle, where IDs
    // are sorted as text. The call for "none" succeeds and adds nothing.
    EXPECT_EQ(RM::GetResIDList(container, "png_", ids), 0);
    EXPECT_EQ(RM::GetResIDList(container, "none", ids), 0);
    EXPECT_THAT(Texts(ids), ElementsAre("20", "100"));

    FM::KCStPath path;
    EXPECT_EQ(RM::GetPathToTheoreticalFile(container, {"PNG_", 100}, path), 0);
    EXPECT_TRUE(path == FM::KCStPath(file, "PNG_/100"));
    EXPECT_EQ(RM::GetPathToActualFile(container, {"PNG_", 1}, path), -1002);

    KTResourceType* resource = nullptr;
    EXPECT_NE(RM::GetAResource(container, {"PNG_", 1}, resource, 0), 0);
    ASSERT_EQ(RM::GetAResource(container, {"PNG_", 100}, resource, 0), 0);
    EXPECT_FALSE(TextOf(resource).empty());
    uint64_t size;
    EXPECT_EQ(RM::GetRawResSize(container, {"PNG_", 100}, size), -25);
    // A change in memory is accepted; it is the writing into a module that fails.
    EXPECT_EQ(RM::UpdateResource(resource, "new", 3), 0);
    EXPECT_EQ(RM::WriteResource(resource), -2013);
}
