/*
 * Builds element trees from buffers, memory objects and files, and writes trees back as text. A
 * builder is tied to the root element that it fills, so the tests look at the root for contents
 * and errors and at the builder's results for failures. Built and Written cover the two
 * directions, and several tests chain them to show that written text reads back equal. Other tests
 * cover depth limits, input in pieces, encodings and the log.
 */
#include "XML/TreeBuilder.h"

#include "Core/Library.h"
#include "Core/MemObj.h"
#include "Files/File.h"
#include "Platform/modules.h"
#include "support/HeardLog.h"
#include "support/TempFolder.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <sstream>

using XML::CXMLElement;
using XML::CXMLTreeBuilder;

namespace {

// Parses a document on construction and keeps everything a test may ask about. The order of the
// members matters: root has to exist before builder is bound to it, and done gets its false before
// the constructor's body passes it on.
struct Built {
    explicit Built(const std::string& document) : builder(root) {
        result = builder.BuildFromBuffer(document.data(), document.size(), done);
    }
    CXMLElement root;
    CXMLTreeBuilder builder;
    bool done = false;
    int result;
};

std::string Written(const CXMLElement& element, bool checkValid = false, bool indent = true) {
    std::ostringstream stream;
    XML::WriteXMLToStream(stream, element, checkValid, indent, 0);
    return stream.str();
}

// Makes one element more than levels, because the root itself isn't counted as a level.
std::string Nested(int levels) {
    std::string document;
    for (int i = 0; i <= levels; ++i) document += "<a>";
    for (int i = 0; i <= levels; ++i) document += "</a>";
    return document;
}

} // namespace

TEST(TreeBuilder, BuildsTrees) {
    Built complete(R"(<A x="1"><B>  hi  </B></A>)");
    EXPECT_EQ(complete.result, 0);
    EXPECT_TRUE(complete.done && complete.root.IsValid());
    EXPECT_EQ(complete.root.GetAttribInt("x"), 1);
    EXPECT_STREQ(complete.root.SubElementText("B"), "hi");

    // Input that just stops is no parser error: the result is 0, but done stays false, the root is
    // marked incomplete and B is already in the tree.
    const Built early("<A><B>");
    EXPECT_EQ(early.result, 0);
    EXPECT_FALSE(early.done);
    EXPECT_EQ(early.root.GetError(), eXMLElementIncomplete);
    EXPECT_EQ(early.root.m_SubElements.size(), 1u);

    const Built wrong("<A><B></A>");
    EXPECT_EQ(wrong.result, eXMLParserFailed);
    EXPECT_FALSE(wrong.root.IsValid());
    // This builder has finished its document, so even a correct second one is refused.
    bool done = true;
    EXPECT_EQ(complete.builder.BuildFromBuffer("<A/>", 4, done), eXMLParserFailed);
}

TEST(TreeBuilder, JoinsTrimsAndUnquotesTexts) {
    // Apostrophes are removed around four characters, blanks included, but stay around five. Texts
    // on both sides of a sub-element are joined, CDATA is trimmed as well, and an entity from the
    // DOCTYPE adds nothing, so 1&e;2 becomes 12. With an unknown encoding name the byte E9 still
    // becomes é, as in ISO-8859-1.
    const struct {
        const char *document, *text;
        bool isCDATA = false;
    } cases[] = {
        {"<A>one<B/>two</A>", "onetwo"},
        {"<A>'ABCD'</A>", "ABCD"},
        {"<A>'ab  '</A>", "ab  "},
        {"<A>'ABCDE'</A>", "'ABCDE'"},
        {"<A> a &amp; b\n</A>", "a & b"},
        {"<A><![CDATA[ <x> ]]></A>", "<x>", true},
        {"<!DOCTYPE A [<!ENTITY e 'gone'>]><A>1&e;2</A>", "12"},
        {"<?xml version='1.0' encoding='x-own'?><A>\xE9</A>", "é"},
        {"<?xml version='1.0' encoding='ISO-8859-1'?><A>\xE9</A>", "é"},
    };
    for (const auto& [document, text, isCDATA] : cases) {
        const Built built(document);
        EXPECT_TRUE(built.root.IsValid()) << document;
        EXPECT_EQ(built.root.m_Text, text) << document;
        EXPECT_EQ(built.root.m_IsCDATA, isCDATA) << document;
    }
}

TEST(TreeBuilder, LimitsTheDepth) {
    // The document has 513 levels below the root; the deepest is left out.
    EXPECT_EQ(Built(Nested(513)).root.CountSubElements(INT32_MAX), 512u);
    const std::string document = "<A><B><C>t</C></B></A>";
    // There are two elements below the root, so level 0 keeps none, 1 keeps B, and 2 or more keep
    // both. The text of C must not end up in the root when C itself is left out.
    for (unsigned int level : {0u, 1u, 2u, ~0u}) {
        CXMLElement root;
        CXMLTreeBuilder builder(root);
        builder.SetParseLevel(level);
        EXPECT_EQ(builder.BuildFromSingleBuffer(document.data(), document.size()), 0);
        EXPECT_TRUE(root.IsValid());
        EXPECT_EQ(root.CountSubElements(9), std::min(level, 2u));
        EXPECT_EQ(root.m_Text, "");
    }
}

TEST(TreeBuilder, TakesDocumentsInPieces) {
    // The document is 3022 characters long, which makes three pieces of at most 1024.
    const std::string document = "<Root><a v=\"" + std::string(3000, 'x') + "\"/></Root>";
    CXMLElement root;
    CXMLTreeBuilder builder(root);
    int pieces = 0;
    builder.SetIdleCallBack([](void* user) { ++*static_cast<int*>(user); }, &pieces);
    EXPECT_EQ(builder.BuildFromSingleBufferWithIdle(document.data(), document.size()), 0);
    EXPECT_EQ(pieces, 3);
    EXPECT_TRUE(root.IsValid());

    // One long attribute isn't read again for every kilobyte.
    const std::string large = "<Root v=\"" + std::string(8'000'000, 'x') + "\"/>";
    CXMLElement second;
    CXMLTreeBuilder reader(second);
    pieces = 0;
    reader.SetIdleCallBack([](void* user) { ++*static_cast<int*>(user); }, &pieces);
    EXPECT_EQ(reader.BuildFromSingleBufferWithIdle(large.data(), large.size()), 0);
    // Pieces of a fixed kilobyte would mean more than 7800 calls, so the pieces have to grow while
    // a single token goes on.
    EXPECT_LT(pieces, 100);
    EXPECT_TRUE(second.IsValid());

    // The unfinished text and the null pointer give the same error, while an empty memory object
    // counts as success.
    EXPECT_EQ(builder.BuildFromSingleBuffer("<a>", 3), eMemNullPointer);
    EXPECT_EQ(builder.BuildFromSingleBuffer(nullptr, 9), eMemNullPointer);
    EXPECT_EQ(builder.BuildFromKCStMemObj(Utils::KCStMemObj()), 0);
    EXPECT_EQ(builder.BuildFromKCStMemObj(Utils::KCStMemObj("ab", 2)), eMemNullPointer);
}

TEST(TreeBuilder, WritesReadableText) {
    CXMLElement root("Preset");
    root.AddAttrib("name", "A & B");
    root.Add("Value", "3 < 4");
    root.Add("Data", "x]]>y")->m_IsCDATA = true;
    root.Add("Empty");
    // A CDATA section can't contain its own end mark, so the writer closes the section after the
    // two brackets and opens another for the rest. Reading joins the two again.
    const std::string text = Written(root);
    EXPECT_EQ(text, R"(<Preset name="A &amp; B">
    <Value>3 &lt; 4</Value>
    <Data>
        <![CDATA[
        x]]]]><![CDATA[>y
        ]]>
    </Data>
    <Empty/>
</Preset>
)");
    const Built again(text);
    EXPECT_TRUE(again.root.IsValid());
    // The line breaks and indentation around the CDATA text are trimmed on reading; otherwise they
    // would pile up with each round.
    EXPECT_EQ(Written(again.root), text);

    root.m_Text = "own";
    // Value is now in error. With checkValid a message takes its place, and its siblings are still
    // written. Without indent the line breaks stay.
    root.m_SubElements[0]->SetError(eGenericErr);
    EXPECT_EQ(Written(root, true, false),
              "<Preset name=\"A &amp; B\">\nown\nXML not valid\n<Data>\n<![CDATA[\n"
              "x]]]]><![CDATA[>y\n]]>\n</Data>\n<Empty/>\n</Preset>\n");
}

TEST(TreeBuilder, WhatIsWrittenReadsBack) {
    // XML parsers turn a raw carriage return into a line feed, and tabs and line breaks in
    // attributes into blanks, so these have to be written as character references to come back
    // equal. The text begins and ends with visible characters, so trimming can't touch it.
    const std::string special = "<>&\"'\r\n\t\"\ré\U0001F3B9\x7F|";
    CXMLElement root("R", special.c_str());
    root.AddAttrib("a", special.c_str());
    // The control character is left out, which brings the brackets and the angle bracket together,
    // so the end mark has to be looked for after that.
    root.Add("cdata", "<]]\1>&'é|")->m_IsCDATA = true;
    // Control characters and the noncharacter U+FFFF vanish. An incomplete sequence, an impossible
    // byte or an encoded surrogate becomes one U+FFFD each, however many bytes it has.
    root.Add("broken", "a\1\x1F\xC3|\xE2\x82|\xFF|\xEF\xBF\xBF.\xED\xA0\x80.");
    root.AddAttrib("a", "read before, so left out");
    // The element name has 64 bytes, and a cut after 63 would split the é, so 62 letters are left.
    // The attribute name starts 32 bytes further on and has 30 letters and the é.
    const std::string cut = std::string(62, 'n') + "é";
    root.Add(cut.c_str())->AddAttrib(cut.c_str() + 32, 1);

    const Built again(Written(root));
    ASSERT_TRUE(again.root.IsValid()) << Written(root);
    EXPECT_EQ(again.root.m_Text, special);
    std::string value;
    EXPECT_TRUE(again.root.GetAttrib("a", value));
    EXPECT_EQ(value, special);
    EXPECT_STREQ(again.root.SubElementText("cdata"), "<]]>&'é|");
    EXPECT_STREQ(again.root.SubElementText("broken"), "a\uFFFD|\uFFFD|\uFFFD|.\uFFFD.");
    EXPECT_TRUE(again.root.SubElement(cut.substr(0, 62).c_str()));
}

TEST(TreeBuilder, DeclaresTheEncodingThatItWrites) {
    // Text is written as UTF-8 whatever the source used, so a declared encoding has to be
    // replaced. Without a declaration in the source, none is made up and FormatXMLDecl returns
    // false.
    const struct {
        const char *document, *declaration;
    } cases[] = {
        {"<A/>", ""},
        {"<?xml version='1.0'?><A/>", "<?xml version=\"1.0\"?>\r\n"},
        {"<?xml version='1.0' encoding='ISO-8859-1'?><A/>", "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n"},
    };
    for (const auto& [document, declaration] : cases) {
        const Built built(document);
        KCFixedString<63> text;
        EXPECT_EQ(built.builder.FormatXMLDecl(text), *declaration != 0);
        EXPECT_STREQ(text.c_str(), declaration);
        Utils::KCStMemObj block;
        built.builder.WriteToKCStMemObj(block);
        EXPECT_EQ(std::string(static_cast<char*>(block.GetPtr()), block.GetPtrSize()),
                  declaration + std::string("<A/>\n"));
    }
}

TEST(TreeBuilder, ReadsAndWritesFiles) {
    const TempFolder folder;
    CXMLElement root;
    CXMLTreeBuilder builder(root);
    EXPECT_EQ(builder.BuildFromFile(folder.Path("missing.xml")), eFMFileNotFound);
    EXPECT_EQ(builder.BuildFromFile(folder.Write("empty.xml", "")), -1039);
    EXPECT_NE(builder.BuildFromFile(folder.Path()), 0);
    // These failures don't use up the builder: it reads a good file further down.
    EXPECT_FALSE(root.IsValid());
    for (const char* text : {"", "<A><B/>", "<A></B>"}) {
        const HeardLog log;
        const FM::KCStPath damaged = folder.Write("damaged.xml", text);
        CXMLElement unfinished;
        // The result is ignored here; what counts is that the log names the damaged file.
        CXMLTreeBuilder(unfinished).BuildFromFile(damaged);
        EXPECT_NE(HeardLog::Text().find(damaged.GetNativePathString().c_str()), std::string::npos) << text;
    }

    const auto path = folder.Write("a.xml", "<?xml version='1.0' encoding='ISO-8859-1'?><A>\xE9</A>");
    EXPECT_EQ(builder.BuildFromFile(path), 0);
    // Overwrites the ISO-8859-1 file with UTF-8. Reading it again gives é only if the declaration
    // was changed along with the bytes.
    EXPECT_EQ(builder.WriteToDataFork(path), 0);
    CXMLElement again;
    EXPECT_EQ(CXMLTreeBuilder(again).BuildFromFile(path), 0);
    EXPECT_EQ(again.m_Text, "é");

    {
        // The block ends the life of the file object before the file is read back.
        const FM::KCStFileCreate file(folder.Path("b.xml"), eFileCreateAlways, eFileWrite, 0644);
        EXPECT_EQ(CXMLTreeBuilder(again).AppendToOpenFile(file.GetFileRef()), 0);
        // With a new builder on it the finished tree counts as incomplete, yet its contents are
        // written in full.
        EXPECT_EQ(again.GetError(), eXMLElementIncomplete);
    }
    EXPECT_EQ(folder.Read("b.xml"), "<A>é</A>\n");
    EXPECT_NE(CXMLTreeBuilder(again).WriteToDataFork(folder.Path()), 0);
    EXPECT_NE(CXMLTreeBuilder(again).AppendToOpenFile(FM::GetInvalidOpenFileRef()), 0);
}

TEST(TreeBuilder, TheLibraryOffersExpat) {
    // RTLD_NOLOAD gives a handle only if the library is already loaded, so the names are looked up
    // in the running copy and no second one is brought in.
    void* library = dlopen(platform::module_path(LibraryInstance()).c_str(), RTLD_LAZY | RTLD_NOLOAD);
    ASSERT_TRUE(library) << dlerror();
    for (const char* name : {"XML_ParserCreate", "XML_Parse", "XML_SetElementHandler", "XML_ParserFree"})
        EXPECT_TRUE(dlsym(library, name)) << name;
    dlclose(library);
}
