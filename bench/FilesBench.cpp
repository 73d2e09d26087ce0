/*
 * Reads entries of a zip archive into memory, once through KCStFileReadFromZip and once through
 * libzip directly. Both readers share one ImageArchive, which is written on the first call of
 * ArchivePath and deleted when the program ends. Each opens the archive before its loop and then
 * goes through the entries in turn, so a pass is the search for a name, the unpacking and one
 * block of memory.
 */
#include "Core/MemObj.h"
#include "Files/Path.h"
#include "Files/Zip.h"
#include "Versus.h"

#include <cstdlib>
#include <filesystem>
#include <string>
#include <zip.h>

namespace {

constexpr int kEntries = 350;

/// The images of a plug-in: 350 entries of 8 KB that hardly shrink. It lies in the temporary folder until the
/// end.
class ImageArchive {
public:
    ImageArchive() : m_Path(std::filesystem::temp_directory_path() / "kelvo-files-bench.zip") {
        zip_t* archive = zip_open(m_Path.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
        std::string content(8192, 0);
        // Random bytes are what makes the entries hard to shrink. Without a seed, std::rand gives
        // the same sequence in each run.
        for (char& c : content) c = static_cast<char>(std::rand());
        for (int i = 0; i < kEntries; ++i)
            zip_file_add(archive, ("images/" + std::to_string(i) + ".png").c_str(),
                         zip_source_buffer(archive, content.data(), content.size(), 0), 0);
        // libzip reads the buffers only now, as the sources refer to content without copying it.
        // So content has to live until this call.
        zip_close(archive);
    }
    ~ImageArchive() { std::filesystem::remove(m_Path); }
    const char* Path() const { return m_Path.c_str(); }

private:
    std::filesystem::path m_Path;
};

const char* ArchivePath() {
    // Built once, by whichever reader comes first, and outside its timed loop.
    static const ImageArchive archive;
    return archive.Path();
}

// Starts again after the last entry: 350 gives "0.png". The folder "images/" is left out, so a
// reader has to find entries by file name alone.
std::string NameOf(int i) { return std::to_string(i % kEntries) + ".png"; }

void ReadOurs(benchmark::State& state) {
    const FM::KCStFileReadFromZip archive{FM::KCStPath(ArchivePath())};
    int i = 0;
    for (auto _ : state) {
        Utils::KCStMemObj block;
        if (archive.ReadToKCStMemObj(NameOf(i++).c_str(), block) != 0) state.SkipWithError("not read");
        benchmark::DoNotOptimize(block.GetPtr());
    }
}

void ReadLibzip(benchmark::State& state) {
    zip_t* archive = zip_open(ArchivePath(), ZIP_RDONLY, nullptr);
    int i = 0;
    for (auto _ : state) {
        // ZIP_FL_NODIR ignores folders, so "7.png" finds "images/7.png".
        const zip_int64_t index = zip_name_locate(archive, NameOf(i++).c_str(), ZIP_FL_NODIR);
        zip_stat_t entry;
        zip_stat_index(archive, index, 0, &entry);
        // entry.size is the unpacked size, so the block holds the whole content, and a shorter
        // read below counts as a failure.
        void* block = std::malloc(entry.size);
        zip_file_t* file = zip_fopen_index(archive, index, 0);
        if (zip_fread(file, block, entry.size) != static_cast<zip_int64_t>(entry.size))
            state.SkipWithError("not read");
        zip_fclose(file);
        benchmark::DoNotOptimize(block);
        std::free(block);
    }
    // Closes the archive without writing; it was opened just for reading.
    zip_discard(archive);
}

KELVO_BENCH("read one of 350 zip entries", "ours", ReadOurs);
KELVO_BENCH("read one of 350 zip entries", "libzip", ReadLibzip);

} // namespace
