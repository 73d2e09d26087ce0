/*
 * Tests the life of containers and of the objects that hold them or their resources. The first
 * tests open, share, attach and close containers and ask for retain counts; pointers kept past the
 * last close show that a closed container is recognised. Then come the end of the manager itself
 * and its use from several threads. The last tests cover objects that release on destruction, so
 * their inner blocks decide when a release happens.
 */
#include "Resources/ResourceManager.h"

#include "Platform/modules.h"
#include "Resources/ResHandles.h"
#include "Resources/XMLResources.h"
#include "support/ScopedEnvironment.h"
#include "support/TestBundle.h"

#include <gmock/gmock.h>
#include <thread>

namespace {

// Closes what it opened, so only the error number is left.
int Open(const FM::KCStPath& path) {
    KTResContainerType* container = nullptr;
    const int error = RM::OpenResContainer(path, 0, container, 0);
    if (container) RM::CloseResContainer(container);
    return error;
}

} // namespace

TEST(ResourceManager, SharesAContainerAmongItsOpeners) {
    TestBundle bundle;
    // CloseResContainer() clears the pointer it is given. The third variable is a copy that keeps
    // the old value.
    KTResContainerType *first = bundle.Open(), *second = bundle.Open(), *stale = first;
    ASSERT_TRUE(first);
    EXPECT_EQ(first, second);
    EXPECT_EQ(RM::GetRetainCount(first), 2u);
    // The count is kept under the Resources folder; the bundle's own path gives 0, although
    // GetContainerPath() returns that one.
    EXPECT_EQ(RM::GetRetainCount(bundle.Path("/Contents/Resources")), 2u);
    EXPECT_EQ(RM::GetRetainCount(bundle.Path()), 0u);
    EXPECT_TRUE(RM::IsBundleResContainer(first));
    FM::KCStPath path;
    EXPECT_EQ(RM::GetContainerPath(first, path), 0);
    EXPECT_TRUE(path == bundle.Path());
    KTNativeDLLRefType* module;
    EXPECT_EQ(RM::GetHMODULE(first, module), -3006);

    EXPECT_EQ(RM::CloseResContainer(first), 0);
    // The pointer is null by now, hence -4003; a pointer to a closed container gives -3002.
    EXPECT_EQ(RM::CloseResContainer(first), -4003);
    EXPECT_TRUE(RM::IsOpenResContainer(second));
    EXPECT_EQ(RM::CloseResContainer(second), 0);
    EXPECT_FALSE(RM::IsOpenResContainer(stale));
    KTResourceType* resource = nullptr;
    EXPECT_EQ(RM::GetAResource(stale, {"PNG_", 1}, resource, 0), -3002);
    EXPECT_EQ(RM::GetAResource(nullptr, {"PNG_", 1}, resource, 0), -4003);
    // The temporary number lives until the end of the statement, long enough for the reference.
    EXPECT_EQ(RM::GetResSize(nullptr, *std::make_unique<uint64_t>()), -3004);
    EXPECT_EQ(RM::CloseResContainer(stale), -3002);
    EXPECT_FALSE(stale);
}

TEST(ResourceManager, OpensBundlesAndModulesOnly) {
    TestBundle bundle;
    // An existing file of another kind gives -3006. A missing bundle and a .dll that is no module
    // give -3005.
    EXPECT_EQ(Open(bundle.Folder().Write("a.txt", "")), -3006);
    EXPECT_EQ(Open(bundle.Folder().Path("Y.bundle")), -3005);
    EXPECT_EQ(Open(bundle.Folder().Write("no.dll", "not a module")), -3005);
    for (const char* config : {"Extensions: [", "just text", "Extensions: 5", "- 1"}) {
        bundle.Write("resource_config.yaml", config);
        // The result isn't compared: opening only has to return, whatever the configuration holds.
        Open(bundle.Path());
    }
    bundle.Write("resource_config.yaml", "Extensions: {");
    EXPECT_EQ(Open(bundle.Path()), -3005);
    // The temporary bundle lives until the call has returned.
    EXPECT_EQ(Open(TestBundle().Path()), 0);
    bool isContainer;
    // The broken configuration is still in place: the bundle can't be opened, but it counts as a
    // container.
    RM::IsResContainer(bundle.Path(), isContainer);
    EXPECT_TRUE(isContainer);
    // The variable is true from before, so the call has to set it.
    RM::IsResContainer(bundle.Folder().Path("Y.bundle"), isContainer);
    EXPECT_FALSE(isContainer);
}

TEST(ResourceManager, AttachesToLoadedModules) {
    TestBundle bundle;
    std::filesystem::create_directories(bundle.Folder() / "X.bundle/Contents/Win64");
    const std::string file = bundle.Folder() / "X.bundle/Contents/Win64/X.dll";
    std::filesystem::copy_file(KELVO_TEST_MODULES "/probe.dll", file);
    KTNativeDLLRefType* module = platform::load_module(file.c_str());
    ASSERT_TRUE(module);

    KTResContainerType *opened = bundle.Open(), *attached = nullptr, *inner = nullptr, *byPath = nullptr;
    // The last argument chooses the container: 0 gives the bundle's, which is already open, and 2
    // gives another one, the same that opening the bundle's path with 2 returns.
    EXPECT_EQ(RM::AttachResContainer(module, attached, 0), 0);
    EXPECT_EQ(attached, opened);
    KTNativeDLLRefType* found = nullptr;
    EXPECT_EQ(RM::GetHMODULE(opened, found), 0);
    EXPECT_EQ(found, module);
    EXPECT_EQ(RM::AttachResContainer(module, inner, 2), 0);
    EXPECT_EQ(RM::OpenResContainer(bundle.Path(), 0, byPath, 2), 0);
    EXPECT_EQ(inner, byPath);
    EXPECT_TRUE(RM::DoesResourceExist(inner, {"PNG_", 100}));
    for (KTResContainerType** container : {&opened, &attached, &inner}) RM::DetachResContainer(*container);
    // Only the test's own load is left in the count, though one container is still open.
    EXPECT_EQ(platform::use_count(module), 1);
    platform::unload_module(module);
    EXPECT_TRUE(RM::DoesResourceExist(byPath, {"PNG_", 100})); // whoever else has it open keeps it
    EXPECT_EQ(RM::GetHMODULE(byPath, found), 0);
    EXPECT_EQ(platform::module_path(found), file);
    RM::CloseResContainer(byPath);

    KTNativeDLLRefType* alone = platform::load_module(KELVO_TEST_MODULES "/probe.dll");
    // This module lies in no bundle, so there is no container to attach to.
    EXPECT_EQ(RM::AttachResContainer(alone, attached, 0), -2008);
    platform::unload_module(alone);
}

TEST(ResourceManager, AContainerKnowsTheModulesThatAreThere) {
    TestBundle bundle;
    const std::string folder = bundle.Folder() / "X.bundle/Contents/Win64/";
    std::filesystem::create_directories(folder);
    KTResContainerType *opened = bundle.Open(), *attached = nullptr;
    // The pointer starts as null, so a failed call comes back as null as well.
    const auto find = [&] {
        KTNativeDLLRefType* found = nullptr;
        RM::GetHMODULE(opened, found);
        return found;
    };
    // The first round unloads X before Y, the second Y before X, so the module that remains is
    // once the newer and once the older.
    for (const int first : {0, 1}) {
        KTNativeDLLRefType* modules[2];
        for (const int i : {0, 1}) {
            const std::string file = folder + "XY"[i] + ".dll";
            // The second round finds the files of the first already there.
            std::filesystem::copy_file(KELVO_TEST_MODULES "/probe.dll", file,
                                       std::filesystem::copy_options::skip_existing);
            modules[i] = platform::load_module(file.c_str());
            EXPECT_EQ(RM::AttachResContainer(modules[i], attached, 0), 0);
            // The module attached last is the one returned. Detaching gives back the handle, but
            // the module stays known while it is loaded.
            EXPECT_EQ(find(), modules[i]);
            RM::DetachResContainer(attached);
        }
        platform::unload_module(modules[first]);
        EXPECT_EQ(find(), modules[1 - first]);
        platform::unload_module(modules[1 - first]);
        // A module loaded now may get an address that has just become free, so comparing addresses
        // alone could mistake it for X or Y.
        KTNativeDLLRefType* other = platform::load_module(KELVO_TEST_MODULES "/probe.dll"); // in their place
        EXPECT_EQ(find(), nullptr);
        platform::unload_module(other);
    }
    RM::CloseResContainer(opened);
}

TEST(ResourceManager, AnswersAlsoWhenItIsGone) {
    TestBundle bundle;
    KTResContainerType* container = bundle.Open();
    EXPECT_STREQ(RM::GetResourceManagerObjectCurrentOwnerName(), "KelvoLib");
    EXPECT_EQ(RM::GetRuntimeEnviron(), 5);
    EXPECT_TRUE(RM::IsResContainerFromCurrentResourceManagerObject(container));
    // The container is still open here; afterwards its pointer is refused instead of being
    // followed.
    RM::Dispose();
    EXPECT_FALSE(RM::GetResourceManagerObjectCurrent());
    EXPECT_EQ(RM::GetRuntimeEnviron(), 0);
    EXPECT_FALSE(RM::IsOpenResContainer(container));
    EXPECT_FALSE(RM::DoesResourceExist(container, {"PNG_", 1}));
    // A failed open sets the pointer to null.
    EXPECT_EQ(RM::OpenResContainer(bundle.Path(), 0, container, 0), -3002);
    EXPECT_FALSE(container);
    // The manager can be started again after its end.
    RM::Init(0, "other");
    EXPECT_TRUE(RM::GetResourceManagerObjectCurrent());
    RM::Dispose();
}

TEST(ResourceManager, ServesManyThreads) {
    TestBundle bundle;
    for (int i = 0; i < 8; ++i) bundle.Write("XMLR/" + std::to_string(i) + ".xml", "<Root/>");
    std::vector<std::thread> threads;
    for (int t = 0; t < 8; ++t)
        threads.emplace_back([&, t] {
            // Thread t begins with file t and goes round all eight: t = 7 asks for 7, 0, 1 and so
            // on. Opening and closing in each round lets the container come and go while other
            // threads use it.
            for (int i = 0; i < 200; ++i) {
                KTResContainerType* container = bundle.Open();
                KTResourceType* resource = nullptr;
                XML::CXMLElement* element = nullptr;
                EXPECT_EQ(GetXMLResource(container, {"XMLR", short((t + i) % 8)}, element, resource), 0);
                // Rounds 0, 3, 6 and so on leave their resource unreleased. The count of 0 at the
                // end shows that this doesn't keep the container open.
                if (i % 3) RM::ReleaseResource(resource);
                KSResourceManagerInfo info;
                RM::GetResourceManagerInfo(info, nullptr);
                EXPECT_EQ(RM::CloseResContainer(container), 0);
            }
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(RM::GetRetainCount(bundle.Path("/Contents/Resources")), 0u);
}

TEST(ResourceUser, ReleasesWhereItLoaded) {
    TestBundle p, q;
    for (const TestBundle* bundle : {&p, &q}) bundle->Write("XMLR/1.xml", "<Root/>");
    KTResContainerType *first = p.Open(), *second = q.Open(), *current = first;
    const KCResKey key("XMLR", 1);
    XML::CXMLElement* element;
    KTResourceType *loaded, *other = nullptr;
    // Loaded in the second container too: a release sent there by mistake would unload it.
    RM::GetAResource(second, key, other, 0);
    {
        // Built on a variable that points to the other container by the time the user is
        // destroyed. The releases must still go to the first.
        RM::KCResContainerUser user(current);
        EXPECT_EQ(GetXMLResource(user, key, element), 0);
        // Two loads, and both have to be given back at the end of the block.
        EXPECT_EQ(GetXMLResource(user, key, element), 0);
        const RM::KCResContainerUser copy(user);
        EXPECT_FALSE(copy == user);
        current = second;
    }
    EXPECT_FALSE(RM::IsResourceLoaded(first, key, loaded));
    EXPECT_TRUE(RM::IsResourceLoaded(second, key, loaded));

    // What its container took with it is not touched.
    RM::KCResContainerUser late(first), later(second);
    EXPECT_EQ(GetXMLResource(late, key, element), 0);
    EXPECT_EQ(GetXMLResource(later, key, element), 0);
    // One user loses its container and the other its resource, so both calls below meet pointers
    // that are no longer valid.
    RM::CloseResContainer(first);
    RM::ReleaseAllResources(second);
    late.ReleaseAllLoadedResources();
    later.ReleaseAllLoadedResources();
    RM::CloseResContainer(second);
}

TEST(ResHandles, GiveBackWhatTheyHold) {
    TestBundle bundle;
    bundle.Write("PNG_/1.png", "one");
    bundle.Write("PNG_/2.png", "two");
    const KCResKey key("PNG_", 1);
    KTResourceType* loaded;
    // Declared outside the block, so it is destroyed after the container has closed.
    RM::KCStRes outlives;
    {
        RM::KCStResContainer container(bundle.Path(), 0, 0);
        ASSERT_TRUE(container.IsValid());
        std::vector<KCResKey> keys;
        EXPECT_EQ(container.GetResourceList(keys), 0);
        ASSERT_EQ(keys.size(), 2u);
        EXPECT_TRUE(keys[1] == KCResKey("PNG_", 2));
        {
            // There are two ways to load: by the plain container pointer, where the handle holds
            // the resource, and through the container object, which keeps it beyond the handle's
            // life.
            const RM::KCStRes resource(container.GetResContainerRef(), key);
            RM::KCStRes copy(resource), byUser(container, key);
            std::string text;
            EXPECT_EQ(copy.CopyResourceToStdString(text), 0);
            EXPECT_EQ(text, "one");
            // The assignment gives up the share in 1 and takes over 2, which the temporary loaded.
            copy = RM::KCStRes(container.GetResContainerRef(), {"PNG_", 2});
            EXPECT_EQ(copy.GetResSize(), 3u);
            EXPECT_EQ(copy.LoadResource(container.GetResContainerRef(), key), 0); // keeps what it has
            EXPECT_EQ(copy.CopyResourceToStdString(text), 0);
            EXPECT_EQ(text, "two");
        }
        EXPECT_FALSE(RM::IsResourceLoaded(container.GetResContainerRef(), {"PNG_", 2}, loaded));
        EXPECT_TRUE(RM::IsResourceLoaded(container.GetResContainerRef(), key, loaded)); // the user's
        outlives.LoadResource(container.GetResContainerRef(), key);
    }
    // The handle doesn't keep the container open: the count is 0 while it still holds its pointer.
    EXPECT_EQ(RM::GetRetainCount(bundle.Path("/Contents/Resources")), 0u);
    EXPECT_EQ(RM::KCStResContainer(bundle.Folder().Path(), 0, 0).GetError(), -3006);
    EXPECT_EQ(RM::KCStRes().GetError(), -3004);
}

TEST(ResCacheFile, BelongsToOneVersionOfItsResource) {
    TestBundle bundle;
    const ScopedEnvironment root("KELVO_PLATFORM_ROOT", (bundle.Folder() / "user").c_str());
    const std::string file = bundle.Write("AVXProcessor/code", "code").GetPathString().c_str();
    RM::KCStResContainer container(bundle.Path(), 0, 0);
    const KCResKey key("AVXProcessor", "code");
    // The object is a temporary, gone when the call's statement ends, but the file it wrote stays.
    const auto write = [&] { return RM::KCStResCacheFile(container.GetResContainerRef(), key); };

    RM::KCStResCacheFile cache = write();
    ASSERT_EQ(cache.GetError(), 0);
    const std::string path = cache.GetCacheFilePath().GetPathString().c_str();
    EXPECT_TRUE(path.ends_with("/AVXProcessor/code.dll"));
    EXPECT_EQ(std::filesystem::file_size(path), 4u);

    // Cut to 1 byte but given back its old time, the file still looks current, so a size of 1
    // afterwards shows that nothing was written.
    const auto time = std::filesystem::last_write_time(path);
    std::filesystem::resize_file(path, 1);
    std::filesystem::last_write_time(path, time);
    write(); // current: left alone
    EXPECT_EQ(std::filesystem::file_size(path), 1u);
    // The resource gets an earlier time, not a later one, and the file must still be renewed. A
    // check for "newer than the cache" would miss this.
    std::filesystem::last_write_time(file, time - std::chrono::hours(100)); // an update with older files
    write();
    EXPECT_EQ(std::filesystem::file_size(path), 4u);
    EXPECT_EQ(RM::KCStResCacheFile(container.GetResContainerRef(), {"AVXProcessor", "none"}).GetError(),
              -3000);

    FM::KCStPath deep = bundle.Folder().Path("deep"); // longer than the texts of paths
    // Adds 6 names of 200 letters, 1200 characters in all.
    for (int i = 0; i < 6; ++i) deep.Append(std::string(200, 'd').c_str());
    EXPECT_TRUE(RM::KCStResCacheFile(container.GetResContainerRef(), deep, key).GetCacheFilePath().IsFile());
}
