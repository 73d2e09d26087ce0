/*
 * Checks reading from zip archives: finding entries, sizes, listing names, and the errors for
 * damaged or unreadable archives. The tests write an archive with WriteZip, or spoil its bytes
 * through Damage, and then open it anew, so that a reader sees the current file. A common rule
 * runs through them: a failed read returns an error and leaves the caller's buffer as it was.
 */
#include "Files/Zip.h"

#include "Core/Library.h"
#include "Core/MemObj.h"
#include "Platform/modules.h"
#include "support/TempFolder.h"
#include "support/ZipArchive.h"

#include <dlfcn.h>
#include <gmock/gmock.h>

using FM::KCStFileReadFromZip;

class Zip : public testing::Test {
protected:
    /// Puts other bytes in the place of the first occurrence, as a damaged disk would.
    void Damage(const std::string& bytes, const std::string& others, size_t from = 0) {
        // As many bytes are replaced as are put in, so the offsets in the archive stay valid. The
        // bytes must occur at or after the given position; otherwise find returns npos and replace
        // throws.
        std::string archive = t.Read("a.zip");
        archive.replace(archive.find(bytes, from), others.size(), others);
        t.Write("a.zip", archive);
    }

    static std::string Text(const Utils::KCStMemObj& block) {
        return {static_cast<const char*>(block.GetPtr()), block.GetPtrSize()};
    }

    TempFolder t;
    const FM::KCStPath archive = t.Path("a.zip");
};

TEST_F(Zip, ReadsWholeEntries) {
    // Large enough to need more than a small buffer, and uniform, so that the compressed size is
    // certain to be smaller.
    const std::string large(3'000'000, 'x');
    WriteZip(t / "a.zip", {{"res/", ""},
                           {"res/img/knob.png", "image"},
                           {"other/knob.png", "second"},
                           {"large", large},
                           {"empty", ""}});
    const KCStFileReadFromZip zip(archive);
    ASSERT_TRUE(zip.IsValid());

    Utils::KCStMemObj block;
    // Found by its leaf name, and the first of the two entries called "knob.png" wins.
    EXPECT_EQ(zip.ReadToKCStMemObj("knob.png", block), 0);
    EXPECT_EQ(Text(block), "image");
    std::string text = "> ";
    // Reading into a string wants the entry's whole name. Failure leaves the text alone, success
    // appends to it.
    EXPECT_EQ(zip.ReadToStdString("knob.png", text), -1011);
    EXPECT_EQ(zip.ReadToStdString("other/knob.png", text), 0);
    EXPECT_EQ(text, "> second");
    // An entry without content is reported as an error, and the block keeps the image read before.
    EXPECT_EQ(zip.ReadToKCStMemObj("empty", block), -1011);
    EXPECT_EQ(Text(block), "image");
    EXPECT_EQ(zip.ReadToKCStMemObj("large", block), 0);
    EXPECT_EQ(Text(block), large);

    uint64_t compressed, size;
    EXPECT_EQ(zip.GetEntrySize("large", compressed, size), 0);
    EXPECT_EQ(size, large.size());
    EXPECT_LT(compressed, size);
    EXPECT_EQ(zip.GetEntrySize("missing", compressed, size), -1);
    EXPECT_TRUE(FM::DoesZipEntryExist(archive, "knob.png"));
    EXPECT_FALSE(FM::DoesZipEntryExist(archive, "img"));

    FM::KCStZipFileIterator names(archive);
    std::vector<std::string> found;
    for (KCFixedString<255> name; names.GetNextItemFromZip(name);) found.emplace_back(name.view());
    // The iterator gives leaf names, so both "knob.png" entries look alike, and it leaves out the
    // folder entry "res/".
    EXPECT_THAT(found, testing::ElementsAre("knob.png", "knob.png", "large", "empty"));
}

TEST_F(Zip, NeverPassesDamageAsSuccess) {
    const std::string content = "some bytes that are stored as they are";
    const auto read = [&](KCFixedString<255> name) {
        const KCStFileReadFromZip zip(archive);
        Utils::KCStMemObj block("old", 3);
        std::string text = "old";
        const int error = zip.ReadToKCStMemObj(name, block);
        EXPECT_EQ(zip.ReadToStdString(name, text), error);
        // Both outputs must still be "old" exactly when an error came back: no partial data after
        // a failure, no stale data after a success.
        EXPECT_EQ(Text(block) == "old" && text == "old", error != 0);
        return error;
    };

    // Stored without compression, the content stands readable in the archive and can be changed in
    // place. The checksum then no longer fits, and that has to surface as an error.
    WriteZip(t / "a.zip", {{"f", content}}, ZIP_CM_STORE);
    EXPECT_EQ(read("f"), 0);
    Damage("stored", "stoned");
    EXPECT_EQ(read("f"), -1011);

    // The declared size, in the archive's directory: 4,000,000,000 bytes for a small entry.
    WriteZip(t / "a.zip", {{"f", std::string(5000, 'x')}});
    constexpr size_t sizeInDirectory = 24;
    // The signature marks the archive's directory. Searching from there spares the copy of the
    // size in the entry's own header, so the two disagree.
    const size_t directory = t.Read("a.zip").find("PK\x01\x02");
    const std::string declared = t.Read("a.zip").substr(directory + sizeInDirectory, 4);
    // The explicit length is needed because the first byte is zero, which would end a C string at
    // once.
    Damage(declared, std::string("\x00\x28\x6B\xEE", 4), directory + sizeInDirectory);
    EXPECT_EQ(read("f"), -1011);
}

TEST_F(Zip, SaysWhyAnArchiveDoesNotOpen) {
    KCStFileReadFromZip missing(archive);
    EXPECT_FALSE(missing.IsValid());
    // The error is libzip's own code. GetEntrySize passes it on, whereas the read functions answer
    // with their general -1011.
    EXPECT_EQ(missing.GetError(), ZIP_ER_NOENT);
    uint64_t size;
    EXPECT_EQ(missing.GetEntrySize("f", size, size), ZIP_ER_NOENT);
    std::string text;
    EXPECT_EQ(missing.ReadToStdString("f", text), -1011);
    KCFixedString<255> name;
    EXPECT_FALSE(FM::KCStZipFileIterator(archive).GetNextItemFromZip(name));
    EXPECT_FALSE(FM::DoesZipEntryExist(archive, "f"));

    t.Write("a.zip", "no archive at all");
    EXPECT_EQ(KCStFileReadFromZip(archive).GetError(), ZIP_ER_NOZIP);
    EXPECT_FALSE(KCStFileReadFromZip(FM::KCStPath()).IsValid());
}

TEST(ZipLibrary, IsFoundThroughOurs) {
    // RTLD_NOLOAD gives a handle only if the library is already in the process. A lookup through
    // that handle also covers the libraries it depends on, which is how the zip functions may be
    // found.
    void* handle = dlopen(platform::module_path(LibraryInstance()).c_str(), RTLD_NOW | RTLD_NOLOAD);
    ASSERT_TRUE(handle);
    for (const char* name : {"zip_open", "zip_fread", "zip_source_buffer", "zip_libzip_version"})
        EXPECT_TRUE(dlsym(handle, name)) << name;
    // Gives back the reference that dlopen added, even though nothing was loaded.
    dlclose(handle);
}
