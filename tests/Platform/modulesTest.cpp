/*
 * Loads small test modules and checks their handles, use counts, symbols, resources and version
 * texts, and the reasons given for failures. A module has one handle however often it is loaded,
 * and each load needs its own unload. Loading as data only gives access to the resources without
 * running code, which is also how the deliberately damaged copies are read. The probe module shows
 * through environment variables whether its code is loaded, so the tests can see from outside when
 * it comes and goes.
 */
#include "Platform/modules.h"

#include "support/TempFolder.h"

#include <cstring>
#include <dlfcn.h>
#include <gtest/gtest.h>

using namespace platform;

// C linkage keeps the name as it is written and the visibility exports it, so that the program can
// look it up. In the unnamed namespace it couldn't be found.
extern "C" __attribute__((visibility("default"))) int OnlyInTheProgram() { return 1; }

namespace {

const std::string k_probe = KELVO_TEST_MODULES "/probe.dll";
const std::string k_needy = KELVO_TEST_MODULES "/needy.dll";

std::string Text(std::span<const uint8_t> data) { return {data.begin(), data.end()}; }

// Writes each name as its text or, when it has none, as its number, with a comma after each.
std::string Names(const std::vector<resource_name>& names) {
    std::string list;
    for (const resource_name& name : names)
        list += (name.text.empty() ? std::to_string(name.number) : std::string(name.text)) + ",";
    return list;
}

TEST(Modules, AModuleStaysForAllItsUses) {
    module* first = load_module(k_probe.c_str());
    ASSERT_TRUE(first) << last_error();
    EXPECT_EQ(load_module(k_probe.c_str()), first);
    // The second load returned the same handle and added a use.
    EXPECT_EQ(use_count(first), 2);
    EXPECT_EQ(module_path(first), std::filesystem::canonical(k_probe));

    auto answer = reinterpret_cast<int (*)()>(symbol(first, "ProbeAnswer"));
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer(), 42);
    // A plain dlsym on the handle would also search the libraries the module needs and find this
    // one.
    EXPECT_FALSE(symbol(first, "printf")); // the C library's, not its own
    EXPECT_EQ(module_of(reinterpret_cast<void*>(answer)), first);

    unload_module(first);
    // One of two uses is left, so the probe is still loaded. Its variable goes with the last one.
    EXPECT_TRUE(getenv("PROBE_LOADED"));
    unload_module(first);
    EXPECT_FALSE(getenv("PROBE_LOADED"));
    EXPECT_EQ(use_count(first), 0);
    unload_module(first); // harmless
}

TEST(Modules, AModuleThatOthersKeepOutlivesOurUse) {
    // Loaded behind the back of load_module, yet module_of finds a handle for it, and that counts
    // as in use.
    void* others = dlopen(k_probe.c_str(), RTLD_NOW);
    module* seen = module_of(dlsym(others, "ProbeAnswer"));
    EXPECT_EQ(use_count(seen), 1);
    EXPECT_TRUE(symbol(seen, "ProbeAnswer"));
    EXPECT_EQ(load_module(k_probe.c_str()), seen);
    // Gives back the use from load_module. The one from dlopen keeps the module in memory until
    // dlclose.
    unload_module(seen);
    std::span<const uint8_t> data;
    EXPECT_TRUE(find_resource(seen, "PNG_", 100, data)); // the handle outlives our own use
    dlclose(others);
    // The handle can still be asked after the module has gone, and says 0.
    EXPECT_EQ(use_count(seen), 0);
}

TEST(Modules, AModuleStaysWithoutItsFile) {
    TempFolder folder;
    const auto file = folder / "kept.dll";
    // Works on a copy, because the file is deleted while the module is loaded. Linux keeps the
    // mapped contents until they are released.
    std::filesystem::copy_file(k_probe, file);
    module* kept = load_module(file.c_str());
    std::filesystem::remove(file);
    // Has to come before the unload, which gives back the only use and would otherwise remove the
    // module.
    keep_module(kept);
    unload_module(kept);
    EXPECT_TRUE(symbol(kept, "ProbeAnswer"));
}

TEST(Modules, WhatCannotBeLoadedNamesItsReason) {
    TempFolder folder;
    folder.Write("text.dll", "no module");
    std::filesystem::copy_file(k_probe, folder / "cut.dll",
                               std::filesystem::copy_options::overwrite_existing);
    // 40 bytes cut the file within its 64-byte header, so it starts like a module but can't be
    // one.
    std::filesystem::resize_file(folder / "cut.dll", 40);
    struct {
        std::string path;
        bool data_only;
        uint32_t reason;
    } const cases[] = {
        {folder / "none.dll", false, error_missing_file}, {folder / "none.dll", true, error_missing_file},
        {folder / "text.dll", false, error_not_a_module}, {folder / "text.dll", true, error_not_a_module},
        {folder / "cut.dll", false, error_not_a_module},  {folder / "cut.dll", true, error_not_a_module},
        {folder.Text(), false, error_not_a_module},       {k_needy, false, error_missing_module},
    };
    for (const auto& [path, data_only, reason] : cases) {
        set_last_error(0);
        EXPECT_FALSE(load_module(path.c_str(), data_only)) << path;
        EXPECT_EQ(last_error(), reason) << path;
    }
}

TEST(Modules, NeededLibrariesComeFromTheExtraFolderOrFromBeside) {
    set_extra_module_folder(KELVO_TEST_MODULES "/extra");
    module* needy = load_module(k_needy.c_str());
    // Set back before the checks, so that a failed one can't leave the folder set, and so that the
    // second half can find the library only beside the module.
    set_extra_module_folder(nullptr);
    ASSERT_TRUE(needy);
    EXPECT_EQ(reinterpret_cast<int (*)()>(symbol(needy, "NeedyAnswer"))(), 8);
    // The function belongs to the library that was loaded along, not to this module.
    EXPECT_FALSE(symbol(needy, "ExtraAnswer"));
    unload_module(needy);

    TempFolder folder;
    std::filesystem::copy(k_needy, folder / "needy.dll");
    std::filesystem::copy(KELVO_TEST_MODULES "/extra/extra.dll", folder / "extra.dll");
    needy = load_module((folder / "needy.dll").c_str());
    EXPECT_TRUE(needy);
    unload_module(needy);
}

TEST(Modules, TheProgramsOwnFunctions) {
    EXPECT_EQ(program_symbol("OnlyInTheProgram"), reinterpret_cast<void*>(&OnlyInTheProgram));
    EXPECT_FALSE(program_symbol("LibraryInstance"));
    // The program can call it, but it belongs to a library, and only the program's own functions
    // are to be found.
    EXPECT_FALSE(program_symbol("dlopen"));
    EXPECT_EQ(module_of(reinterpret_cast<void*>(&OnlyInTheProgram)), program());
    EXPECT_EQ(module_path(program()), std::filesystem::canonical("/proc/self/exe"));
    int here = 0;
    // An address on the stack lies in no module.
    EXPECT_FALSE(module_of(&here));
}

TEST(Modules, ResourcesHaveTypesAndNames) {
    // Removes what an earlier load in this process may have left, or the check below would prove
    // nothing.
    unsetenv("PROBE_LOADS");
    module* probe = load_module(k_probe.c_str(), true);
    ASSERT_TRUE(probe);
    EXPECT_FALSE(getenv("PROBE_LOADS")); // nothing of it ran

    std::span<const uint8_t> data;
    EXPECT_TRUE(find_resource(probe, "png_", 100, data) && Text(data) == "some bytes\n");
    // An empty resource is still found, so the return value decides and not the size of the data.
    EXPECT_TRUE(find_resource(probe, "PNG_", 20, data) && data.empty());
    // Types and names match in either case. The list below shows the stored name in capitals.
    EXPECT_TRUE(find_resource(probe, "PNG_", "about box", data) && Text(data) == "some bytes\n");
    EXPECT_TRUE(find_resource(probe, resource_dialog, 65535, data));
    EXPECT_TRUE(find_resource(probe, "XML_", 7, data)); // packed by a second call
    // The text "100" is not the number 100, under which a resource does exist. The type is known
    // here, so the reason differs from that for "JPEG".
    EXPECT_FALSE(find_resource(probe, "PNG_", "100", data));
    EXPECT_EQ(last_error(), error_missing_resource);
    EXPECT_FALSE(find_resource(probe, "JPEG", 100, data));
    EXPECT_EQ(last_error(), error_missing_resource_type);

    std::vector<resource_name> types, names;
    EXPECT_TRUE(resource_types(probe, types));
    // Texts come before numbers, and numbers in rising order.
    EXPECT_EQ(Names(types), "PNG_,XML_,5,16,");
    EXPECT_TRUE(resource_names(probe, "PNG_", names));
    EXPECT_EQ(Names(names), "ABOUT BOX,20,100,");
    unload_module(probe);

    EXPECT_FALSE(resource_types(program(), types));
    EXPECT_EQ(last_error(), error_missing_resource_data);
}

TEST(Modules, VersionTexts) {
    std::string text;
    EXPECT_TRUE(version_text(k_probe.c_str(), "FileVersion", text) && text == "1.2.0.7");
    EXPECT_TRUE(version_text(k_probe.c_str(), "PrivateBuild", text) && text == "beta \"3\"");
    EXPECT_FALSE(version_text(k_probe.c_str(), "Comments", text));
    // The first failure lacks one entry, while this file has no resources at all, hence the reason
    // below.
    EXPECT_FALSE(version_text(KELVO_TEST_MODULES "/extra/extra.dll", "FileVersion", text));
    EXPECT_EQ(last_error(), error_missing_resource_data);
}

TEST(Modules, DamagedFilesAreReadSafely) {
    TempFolder folder;
    std::string good;
    {
        std::ifstream file(k_probe, std::ios::binary);
        good.assign(std::istreambuf_iterator<char>(file), {});
    }
    size_t block = good.find("KRES");
    ASSERT_NE(block, good.npos);
    // Overwrites four bytes of a fresh copy, so damage doesn't add up, and then reads everything
    // the file still offers. Being refused is a good result too.
    auto damage = [&](size_t at, uint32_t value) {
        std::string bad = good;
        memcpy(bad.data() + at, &value, sizeof value);
        folder.Write("bad.dll", bad);
        module* opened = load_module((folder / "bad.dll").c_str(), true);
        if (!opened) return;
        std::vector<resource_name> types;
        std::span<const uint8_t> data;
        uint32_t sum = 0;
        if (resource_types(opened, types))
            for (const resource_name& type : types) {
                std::vector<resource_name> names;
                resource_names(opened, type, names);
                for (const resource_name& name : names)
                    if (find_resource(opened, type, name, data))
                        for (uint8_t byte : data) sum += byte;
            }
        // Uses the sum, so that the reads can't be left out as having no effect.
        EXPECT_LT(sum, UINT32_MAX);
        unload_module(opened);
    };
    // Zero, one, the largest signed number, and one near the top where additions wrap round:
    // 0xFFFFFFF0 + 16 is 0 in 32 bits.
    for (uint32_t value : {0u, 1u, 0x7FFFFFFFu, 0xFFFFFFF0u}) {
        // Starts behind the first 16 bytes, which identify the file. The 12 places here and 16 in
        // the resources, with four values each, make 112 damaged files.
        for (size_t at = 16; at < 64; at += 4) damage(at, value);                 // the file's header
        for (size_t at = block; at < block + 16 + 48; at += 4) damage(at, value); // two resources
    }
}

} // namespace
