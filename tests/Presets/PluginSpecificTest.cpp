/*
 * Checks that blocks of plug-in data survive the way into XML, into files beside the preset and
 * into a binary cache. ReadElement tells a block whether to load and where its preset lies before
 * it parses, because both decide how the data is read; Written turns a block back into an element
 * and may write files on the way. File names grow from the preset's name: for "P.xps",
 * file="curve" means P.curve.data and cache="fast" means P.fast.cache. Data is compared as raw
 * bytes, so numbers have to match exactly.
 */
#include "Presets/PluginSpecific.h"

#include "Files/File.h"
#include "support/ScopedEnvironment.h"
#include "support/TempFolder.h"
#include "support/XMLText.h"

#include <gtest/gtest.h>

namespace {

using namespace Preset;

class PluginSpecific : public testing::Test {
protected:
    // The block can't be const, because GetData first loads data that still waits in its file.
    static std::string Bytes(sPluginSpecific& block) {
        const Utils::KCStMemObj& data = block.GetData();
        return {static_cast<const char*>(data.GetPtr()), data.GetPtrSize()};
    }
    static std::string Floats(std::initializer_list<double> values) {
        return {reinterpret_cast<const char*>(values.begin()), values.size() * sizeof(double)};
    }
    // This does more than fill the element: it can write the file that the data names and set the
    // block's error, although the block is const.
    static XML::CXMLElement Written(const sPluginSpecific& block) {
        XML::CXMLElement element("PluginSpecific");
        block.WriteToXML(&element);
        return element;
    }
    /// Reads a block of doubles with these attributes of its data.
    sPluginSpecific Read(const std::string& dataAttributes, const char* text = "", bool loadData = true) {
        const std::string xml = R"(<PluginSpecific TagName="c" TagID="3" DataType="BufferDouble"><Data )" +
                                dataAttributes + ">" + text + "</Data></PluginSpecific>";
        return ReadElement(XMLText::Element(xml.c_str()), loadData);
    }
    /// As "P.xps" has it.
    sPluginSpecific ReadElement(const XML::CXMLElement& element, bool loadData = true) {
        sPluginSpecific block;
        // Loading and path are set before the reading, which already looks for the files.
        block.SetLoadData(loadData);
        block.SetCacheFilePath(folder.Path("P.xps"));
        block.ReadFromXML(&element);
        return block;
    }
    size_t CountFiles() const {
        size_t count = 0;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(folder.Text()))
            count += entry.is_regular_file();
        return count;
    }

    const TempFolder folder;
    // Declared after folder, whose path it needs.
    const ScopedEnvironment root{"KELVO_PLATFORM_ROOT", (folder / "home").c_str()};
};

TEST_F(PluginSpecific, EveryTypeComesBackFromElementsAndFiles) {
    const float numbers[] = {0.5, -2, 1e10f};
    const int32_t integers[] = {1, -2, INT32_MAX};
    // The "]]>" would end a CDATA section early, so the text also tests how such a section is
    // written.
    const std::string text = "<one> & ]]> two";
    const struct {
        EPluginSpecificDataTypes type;
        const char* name;
        std::string data, fileText;
    } cases[] = {
        {eNoData, "NoData", "", ""},
        {eBufferDouble, "BufferDouble", Floats({0.25, -1e-7, 3}), "0.25\n-1e-07\n3\n"},
        {eBufferFloat,
         "BufferFloat",
         {reinterpret_cast<const char*>(numbers), sizeof(numbers)},
         "0.5\n-2\n1e+10\n"},
        {eBufferLong,
         "BufferLong",
         {reinterpret_cast<const char*>(integers), sizeof(integers)},
         "1\n-2\n2147483647\n"},
        {eBufferString, "BufferString", text, text},
        {eCompressedBase64, "CompressedBase64", text, ""},
        {eCharacterData, "CharacterData", text, text},
    };
    folder.Write("P.xps", "");
    for (const auto& [type, name, data, fileText] : cases) {
        sPluginSpecific block(data.data(), data.size(), KCFixedString<63>("c"), -3, type, eKeepEndianity);
        block.AddDescriptor(KCFixedString<63>("unit"), "dB");
        block.SetFlag(eLoadWithParams);
        // The first round keeps the data in the element, the second puts it into a file of its
        // own.
        for (const bool beside : {false, true}) {
            XML::CXMLElement element = Written(block);
            EXPECT_TRUE(element.GetAttribString("DataType") == name);
            if (beside) {
                // A block learns the name of its file only by reading it. The attributes are
                // therefore added by hand, the element is read, and the right data is put in
                // before it is written again.
                element.SubElement("Data")->AddAttrib("file", "part");
                element.SubElement("Data")->AddAttrib("jit", "");
                sPluginSpecific moved = ReadElement(element);
                moved.GetData() = block.GetData();
                element = Written(moved);
                EXPECT_TRUE(element.SubElement("Data")->m_Text.empty());
                // The table has no text for compressed data, so only the way back is checked for
                // it.
                if (type != eCompressedBase64) {
                    EXPECT_EQ(folder.Read("P.part.data"), fileText) << name;
                }
            }
            sPluginSpecific read = ReadElement(element);
            EXPECT_EQ(Bytes(read), Bytes(block)) << name << (beside ? " beside" : "");
            EXPECT_TRUE(sPluginSpecific::IsSameData(read, block)) << name;
            EXPECT_TRUE(read.GetFlag(eLoadWithParams));
            EXPECT_EQ(read.GetID(), -3);
        }
    }
}

TEST_F(PluginSpecific, XMLObjectsAreNestedAndCopied) {
    // The block keeps this very element, and the test doesn't delete it. A copy of the block gets
    // an element of its own.
    auto* curve = new XML::CXMLElement(XMLText::Element("<Curve a='1'><Point>]]&gt;</Point></Curve>"));
    sPluginSpecific block(curve, 0, KCFixedString<63>("c"), 1, eXMLObject, eKeepEndianity);
    EXPECT_EQ(block.GetXMLData(), curve);
    const sPluginSpecific copy = block;
    EXPECT_NE(copy.GetXMLData(), curve);

    const XML::CXMLElement element = Written(block);
    sPluginSpecific read;
    read.SetLoadData(true);
    read.ReadFromXML(&element);
    EXPECT_TRUE(sPluginSpecific::IsSameData(read, copy));
    // The change must not reach the copy, and the comparison must look at the contents, since the
    // pointers differed before as well.
    read.GetXMLData()->AddAttrib("b", "2");
    EXPECT_FALSE(sPluginSpecific::IsSameData(read, copy));

    // Here the element stands directly in Data and not as escaped text; both forms can be read.
    const XML::CXMLElement direct =
        XMLText::Element("<PluginSpecific DataType='XMLObject'><Data><Curve a='1'/></Data></PluginSpecific>");
    read.ReadFromXML(&direct);
    EXPECT_EQ(XMLText::Text(*read.GetXMLData()), R"(<Curve a="1"/>)");

    // The text holds an opening tag without its end. The error says so, but GetXMLData still gives
    // an element.
    const XML::CXMLElement cut =
        XMLText::Element("<PluginSpecific DataType='XMLObject'><Data>&lt;Curve></Data></PluginSpecific>");
    read.ReadFromXML(&cut);
    EXPECT_EQ(read.GetDataError(), eXMLElementIncomplete);
    EXPECT_TRUE(read.GetXMLData());
}

TEST_F(PluginSpecific, DescriptorsReadDecimalCommas) {
    const XML::CXMLElement element = XMLText::Element(
        "<PluginSpecific><Ds><Descriptor Name='a'>1,5</Descriptor><Descriptor Name='b'>1,5a</Descriptor>"
        "<Descriptor>7</Descriptor></Ds></PluginSpecific>");
    sPluginSpecific block;
    block.ReadFromXML(&element);
    KCFixedString<63> value;
    // The comma of "1,5" becomes a point because the whole value is a number; "1,5a" isn't one and
    // stays as it is. The descriptor without a name can't be found.
    EXPECT_TRUE(block.GetDescriptor(KCFixedString<63>("a"), value) && value == "1.5");
    EXPECT_TRUE(block.GetDescriptor(KCFixedString<63>("b"), value) && value == "1,5a");
    EXPECT_FALSE(block.GetDescriptor(KCFixedString<63>(""), value));
}

TEST_F(PluginSpecific, DataThatWaitsInItsFileMovesWithThePreset) {
    const std::string values = Floats({1, 2.5});
    // Reading stops at the first word that is no number, so the 3 behind "end" isn't data. These
    // words also show whether the file has been written anew.
    folder.Write("P.curve.data", "1\n2.5\nend 3");
    // Data waits in its file both when jit is set and when loading is turned off.
    for (const bool loadData : {true, false}) {
        sPluginSpecific block = Read(R"(file="curve" jit="1")", "", loadData);
        EXPECT_EQ(block.GetDataSize(), 0u);
        // A copy is asked, because asking makes a block load its data and this one is to go on
        // waiting.
        sPluginSpecific asked = block;
        EXPECT_EQ(Bytes(asked), values);

        Written(block); // into the same preset
        EXPECT_EQ(folder.Read("P.curve.data"), "1\n2.5\nend 3");

        folder.Write("Q.curve.data", "99");
        block.SetCacheFilePath(folder.Path("Q.xps"));
        // With a new preset the data moves to Q.curve.data and replaces the 99 there. It is
        // written from its values, so the words after them are gone, and the old file isn't
        // touched.
        EXPECT_TRUE(Written(block).SubElement("Data")->GetAttribString("file") == "curve");
        EXPECT_EQ(folder.Read("P.curve.data"), "1\n2.5\nend 3");
        EXPECT_EQ(folder.Read("Q.curve.data"), "1\n2.5\n");

        // Without a path there is no place for a file, so the values go into the element and the
        // file attribute is left out.
        block.SetCacheFilePath({});
        const XML::CXMLElement inMemory = Written(block);
        EXPECT_FALSE(inMemory.SubElement("Data")->AttribExists("file"));
        EXPECT_EQ(inMemory.SubElement("Data")->m_Text, "1 2.5");
    }
}

TEST_F(PluginSpecific, UnreadableDataNeverReplacesAFile) {
    sPluginSpecific block = Read(R"(file="curve")");
    EXPECT_EQ(block.GetDataError(), eFMFileNotFound);
    // Saving a block that found no file must not create an empty one.
    Written(block);
    EXPECT_FALSE(folder.Has("P.curve.data"));

    folder.Write("Q.curve.data", "99");
    block.SetCacheFilePath(folder.Path("Q.xps"));
    // The block has no data to give, so the file of the other preset keeps its 99, and the element
    // doesn't claim that file.
    EXPECT_FALSE(Written(block).SubElement("Data")->AttribExists("file"));
    EXPECT_EQ(folder.Read("Q.curve.data"), "99");
    EXPECT_EQ(Bytes(block), "");
}

TEST_F(PluginSpecific, SavingChangesOnlyWhatChanged) {
    // Written anew, the file would at least lose its "end", so equal text proves that it was left
    // alone.
    const std::string exact = "1\n2.123456789\nend";
    folder.Write("P.curve.data", exact);
    sPluginSpecific block = Read(R"(file="curve")");
    Written(block);
    EXPECT_EQ(folder.Read("P.curve.data"), exact);

    // The same block is read again, after somebody else changed its file.
    folder.Write("P.curve.data", "7");
    const XML::CXMLElement again =
        XMLText::Element(R"(<PluginSpecific><Data file="curve" jit=""/></PluginSpecific>)");
    // The values of the first reading must not be kept because the file has the same name.
    block.ReadFromXML(&again);
    EXPECT_EQ(Bytes(block), Floats({7}));
}

TEST_F(PluginSpecific, ThePresetTakesWhatTheFileCannot) {
    folder.Write("P.curve.data", "1");
    sPluginSpecific block = Read(R"(file="curve")");
    std::filesystem::remove(folder / "P.curve.data");
    // A folder in the place of the file makes writing fail. The data then goes into the preset,
    // without the file attribute, so that the next reading doesn't look for it in vain.
    std::filesystem::create_directory(folder / "P.curve.data");
    const XML::CXMLElement element = Written(block);
    EXPECT_NE(block.GetDataError(), 0);
    EXPECT_EQ(element.SubElement("Data")->m_Text, "1");
    EXPECT_FALSE(element.SubElement("Data")->AttribExists("file"));
}

TEST_F(PluginSpecific, NamesOfFilesNeverLeaveTheirFolder) {
    // This makes P.x a real folder, so that a path leading through it could be followed.
    folder.Write("P.x/here", "");
    folder.Write("evil.data", "7");
    const size_t files = CountFiles();
    const std::string values = Floats({1, 2}), changed = Floats({3});
    const struct {
        const char* attributes;
        std::string read;
    } cases[] = {{R"(file="x/../../evil")", ""},
                 {R"(file="x\..\..\evil" jit="1")", ""},
                 {R"(file="x/../../evil" cache="c")", ""},
                 {R"(cache="x/../../evil")", values}};
    for (const auto& [attributes, read] : cases) {
        sPluginSpecific block = Read(attributes, "1 2");
        // An illegal file name gives no data at all, even with text in the element or a cache
        // beside it. If only the cache's name is illegal, the text "1 2" is still read, but the
        // error is set just the same.
        EXPECT_EQ(Bytes(block), read) << attributes;
        EXPECT_EQ(block.GetDataError(), eFMIllegalPathRef);
        // Changed data has to be saved somewhere. It must end up in the element and not in a file,
        // so the count of files stays and evil.data keeps its 7.
        block.GetData().Assign(changed.data(), changed.size());
        EXPECT_EQ(Written(block).SubElement("Data")->m_Text, "3");
        EXPECT_EQ(CountFiles(), files);
        EXPECT_EQ(folder.Read("evil.data"), "7");
    }
}

TEST_F(PluginSpecific, ACacheServesTheFilesThatItWasMadeOf) {
    folder.Write("P.xps", "");
    folder.Write("P.curve.data", "1");
    const FM::KCStCachePath cache(folder.Path("P.fast.cache"));
    const auto time = [](const FM::KCStPath& file) {
        return std::filesystem::last_write_time(file.GetPathString().c_str());
    };
    const auto setTime = [](const FM::KCStPath& file, auto time) {
        std::filesystem::last_write_time(file.GetPathString().c_str(), time);
    };
    const char* attributes = R"(file="curve" cache="fast")";
    sPluginSpecific block = Read(attributes);
    EXPECT_EQ(Bytes(block), Floats({1}));
    ASSERT_TRUE(cache.IsExist());

    const auto later = time(cache);
    // The cache bears the time of the newer of its two sources, and not the time when it was made.
    EXPECT_EQ(later, std::max(time(folder.Path("P.xps")), time(folder.Path("P.curve.data"))));
    const struct {
        int preset, data; // hours from now
        double read;
    } cases[] = {{-2, 0, 2}, {0, -2, 2}, {-2, -1, 1}, {-1, -2, 1}, {1, 0, 1}};
    for (const auto& [preset, data, read] : cases) {
        // The cache holds 2 and the file holds 1, so the value tells which one was read. The time
        // is set afterwards, because writing changes it.
        FM::ReplaceFile(cache, Floats({2}));
        setTime(cache, later);
        setTime(folder.Path("P.xps"), later + std::chrono::hours(preset));
        setTime(folder.Path("P.curve.data"), later + std::chrono::hours(data));
        block = Read(attributes);
        EXPECT_EQ(Bytes(block), Floats({read})) << preset << ' ' << data;
        Utils::KCStMemObj cached;
        FM::ReadFileToKCStMemObj(cache, cached);
        // After each round the cache holds what was read, so an outdated one has been made anew.
        EXPECT_EQ(std::string(static_cast<char*>(cached.GetPtr()), cached.GetPtrSize()), Floats({read}));
    }

    std::filesystem::remove(cache.GetPathString().c_str());
    std::filesystem::remove(folder / "P.curve.data");
    Read(attributes);
    // A reading that fails must not leave a cache behind.
    EXPECT_FALSE(cache.IsExist());
}

TEST_F(PluginSpecific, ACacheIsReplacedWhileOthersReadIt) {
    folder.Write("P.xps", "");
    const FM::KCStCachePath cache(folder.Path("P.fast.cache"));
    FM::ReplaceFile(cache, "old");
    // The oldest time makes the cache outdated, so that reading replaces it while the reader below
    // keeps it open.
    std::filesystem::last_write_time(cache.GetPathString().c_str(), {});
    const FM::KCStFileRead reader(cache);
    EXPECT_EQ(Read(R"(cache="fast")", "1 2").GetDataError(), 0);
    // Two doubles of 8 bytes each have taken the place of the 3 bytes of "old".
    EXPECT_EQ(cache.GetFileSize(), 16u);
}

TEST_F(PluginSpecific, FilesLieBesideThePresetHoweverDeepItIs) {
    // The two folders alone make more than 400 characters, which a short path buffer would cut.
    const std::string deep = std::string(200, 'a') + '/' + std::string(200, 'b') + '/';
    folder.Write(deep + "P.curve.data", "1 2");
    sPluginSpecific block;
    block.SetLoadData(true);
    block.SetCacheFilePath(folder.Path(deep + "P.xps"));
    const XML::CXMLElement element = XMLText::Element(
        R"(<PluginSpecific TagID="3" DataType="BufferDouble"><Data file="curve"/></PluginSpecific>)");
    block.ReadFromXML(&element);
    EXPECT_EQ(Bytes(block), Floats({1, 2}));
    EXPECT_TRUE(folder.Path(deep + "P.xps").GetParent() == folder.Path(deep.substr(0, deep.size() - 1)));
}

TEST_F(PluginSpecific, DataThatNobodyReadIsNotLostWithoutAWord) {
    for (const char* text : {"1 2", ""}) {
        sPluginSpecific block = Read("", text, false);
        // Text that wasn't loaded is pending and no error yet. Saving the block would lose it, so
        // the error appears then. Where the text is empty nothing can be lost, and the error stays
        // 0.
        EXPECT_EQ(block.IsDataPending(), *text != 0);
        EXPECT_EQ(block.GetDataError(), 0);
        Written(block);
        EXPECT_EQ(block.GetDataError() != 0, *text != 0);
    }
}

} // namespace
