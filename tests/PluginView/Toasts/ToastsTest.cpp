#include "PluginView/Toasts/Toasts.h"

#include "PluginView/Toasts/ToastContent.h"
#include "support/ScopedEnvironment.h"
#include "support/TempFolder.h"

#include <array>
#include <csignal>
#include <cstring>
#include <gtest/gtest.h>
#include <map>
#include <optional>
#include <systemd/sd-bus.h>
#include <thread>

using namespace Utils::Toasts;
using Answer = std::variant<EToastAction, EToastNoAction>;

namespace {

/// A session bus of the test's own, with a desktop that remembers what it was shown.
class Desktop {
public:
    // The daemon prints its address first and its process ID second, a line each, so the two reads
    // can't be swapped. Without a server the bus is there, but nobody owns the notification name.
    explicit Desktop(bool hasServer = true) {
        FILE* daemon = popen("dbus-daemon --session --fork --nopidfile --print-address=1 --print-pid=1", "r");
        std::array<char, 512> line;
        EXPECT_TRUE(fgets(line.data(), line.size(), daemon));
        const std::string address(line.data(), strcspn(line.data(), "\n"));
        EXPECT_TRUE(fgets(line.data(), line.size(), daemon));
        m_Daemon = atoi(line.data());
        pclose(daemon);
        // Has to be set before Serve, since sd_bus_open_user takes the address from this variable.
        m_Address.emplace("DBUS_SESSION_BUS_ADDRESS", address.c_str());
        if (hasServer) Serve();
    }
    ~Desktop() {
        EndServer();
        kill(m_Daemon, SIGTERM);
    }
    /// The bus stays.
    void EndServer() {
        // Runs twice when a test has already ended the server, hence the check for a joinable
        // thread and the null left in m_Bus. The thread is joined before the bus is closed,
        // because it still uses it.
        m_Ends = true;
        if (m_Thread.joinable()) m_Thread.join();
        sd_bus_flush_close_unref(std::exchange(m_Bus, nullptr));
    }

    /// What the user does with each toast: the label of a button, "" for the toast itself, a reason to close,
    /// or nothing (0).
    std::variant<std::string, uint32_t> answer = std::string();
    // Notify fills these before it signals an answer, so a test reads them once its promise has
    // been kept.
    std::string app, title, body;

private:
    void Serve() {
        // Static, because sd-bus goes on using the table after it has been added.
        static const sd_bus_vtable methods[] = {
            SD_BUS_VTABLE_START(0),
            SD_BUS_METHOD("Notify", "susssasa{sv}i", "u", Notify, SD_BUS_VTABLE_UNPRIVILEGED),
            SD_BUS_METHOD("GetCapabilities", "", "as", Capabilities, SD_BUS_VTABLE_UNPRIVILEGED),
            SD_BUS_VTABLE_END};
        ASSERT_GE(sd_bus_open_user(&m_Bus), 0);
        sd_bus_add_object_vtable(m_Bus, nullptr, "/org/freedesktop/Notifications",
                                 "org.freedesktop.Notifications", methods, this);
        // The name is taken only when the methods are in place, so whoever finds the server can
        // also call it.
        ASSERT_GE(sd_bus_request_name(m_Bus, "org.freedesktop.Notifications", 0), 0);
        // From here until the join only this thread touches m_Bus, since an sd_bus connection
        // isn't meant to be shared by threads.
        m_Thread = std::thread([this] {
            // A result of 0 means that nothing is left to do. The wait ends after 10000
            // microseconds at the latest, so m_Ends is noticed soon.
            while (!m_Ends)
                if (sd_bus_process(m_Bus, nullptr) == 0) sd_bus_wait(m_Bus, 10000);
        });
    }
    // The desktop claims to understand markup, which goes with the escaped body that the first
    // test expects.
    static int Capabilities(sd_bus_message* call, void*, sd_bus_error*) {
        return sd_bus_reply_method_return(call, "as", 1, "body-markup");
    }
    static int Notify(sd_bus_message* call, void* data, sd_bus_error*) {
        auto& self = *static_cast<Desktop*>(data);
        const char *app, *icon, *title, *body, *key, *label;
        uint32_t replaces;
        sd_bus_message_read(call, "susss", &app, &replaces, &icon, &title, &body);
        self.app = app;
        self.title = title;
        self.body = body;
        std::map<std::string, std::string> keys;
        // The actions come as one flat list of strings, key and label in turn. They are stored by
        // label, so that a test can name a button by what the user reads.
        sd_bus_message_enter_container(call, 'a', "s");
        while (sd_bus_message_read(call, "ss", &key, &label) > 0) keys[label] = key;
        // The reply goes out before the signals, so the caller gets to know the number 7 before it
        // hears of it again.
        sd_bus_reply_method_return(call, "u", 7u);
        uint32_t reason = 2; // it closes behind a press, too
        if (const auto* button = std::get_if<std::string>(&self.answer))
            self.Emit("ActionInvoked", "us", 7u, keys[*button].c_str());
        else
            reason = std::get<uint32_t>(self.answer);
        // With an answer of 0 neither signal is sent, and the toast stays open.
        if (reason != 0) self.Emit("NotificationClosed", "uu", 7u, reason);
        return 1;
    }
    // The values pass through C varargs, so each must have exactly the type of its letter:
    // uint32_t for u, a C string for s.
    template <class... T> void Emit(const char* signal, const char* types, T... values) {
        sd_bus_emit_signal(m_Bus, "/org/freedesktop/Notifications", "org.freedesktop.Notifications", signal,
                           types, values...);
    }

    // Optional, because the address is known only after the daemon has started.
    std::optional<ScopedEnvironment> m_Address;
    pid_t m_Daemon = 0;
    sd_bus* m_Bus = nullptr;
    std::atomic<bool> m_Ends = false;
    std::thread m_Thread;
};

struct Toasts : testing::Test {
    TempFolder folder;
    // Declared after folder, whose path it needs: members are initialized in the order of their
    // declaration.
    ScopedEnvironment root{"KELVO_PLATFORM_ROOT", folder.Text().c_str()};
};

TEST_F(Toasts, TellWhatTheUserDid) {
    Desktop desktop;
    const struct {
        std::variant<std::string, uint32_t> does;
        Answer answer;
    } cases[] = {{"OK", OK}, {"Cancel", Cancel}, {"", Neither}, {1u, TimedOut}, {2u, UserCanceled}};
    for (const auto& [does, answer] : cases) {
        desktop.answer = does;
        // A promise can be kept only once. The closing signal that follows each press must
        // therefore not arrive as a second answer.
        std::promise<Answer> heard;
        const auto centre = KCToastCenter::Create("Chorus");
        const auto shown =
            centre->ShowToast([&](Answer given) { heard.set_value(given); },
                              centre->MakeToastDesigner("\xc3\x96l", "a < b", {OK, Cancel}, ""));
        EXPECT_EQ(heard.get_future().get(), answer);
        EXPECT_EQ(desktop.app, "Chorus");
        EXPECT_EQ(desktop.title, "\xc3\x96l");
        EXPECT_EQ(desktop.body, "a &lt; b");
    }
    EXPECT_TRUE(folder.Has("roaming/Microsoft/Windows/Start Menu/Programs/Chorus.lnk"));
}

TEST_F(Toasts, FailWhenTheDesktopGoesAndComeOnTheNextOne) {
    const auto centre = KCToastCenter::Create("Chorus");
    // Waits until the toast is really shown, so that a desktop which ends afterwards takes an open
    // toast with it.
    const auto show = [&](std::promise<Answer>& heard) {
        centre
            ->ShowToast([&](Answer given) { heard.set_value(given); },
                        centre->MakeToastDesigner("A", "B", {OK}, ""))
            .get();
    };
    // First only the server leaves the bus, then the daemon goes too, so both the loss of the name
    // and the loss of the connection have to end in Failed.
    for (const bool busStays : {true, false}) {
        std::promise<Answer> lost, heard;
        std::optional<Desktop> desktop(std::in_place);
        desktop->answer = 0u;
        show(lost);
        if (busStays)
            desktop->EndServer();
        else
            desktop.reset();
        EXPECT_EQ(lost.get_future().get(), Answer(Failed));
        desktop.reset();
        desktop.emplace();
        // The same centre has to find the new bus, whose address differs. The default answer, "",
        // is a press on the toast itself.
        show(heard);
        EXPECT_EQ(heard.get_future().get(), Answer(Neither));
    }
}

TEST_F(Toasts, SayWhyTheyWerentShown) {
    Desktop desktop(false);
    const auto centre = KCToastCenter::Create(nullptr);
    // The first designer is fine but finds no server; the second yields an empty text, which fails
    // before the desktop matters.
    for (const auto& [designer, message] :
         {std::pair<ToastDesigner, std::string>{centre->MakeToastDesigner("A", "B", {}, ""),
                                                "HRESULT: 0x80004005\n"},
          {[](auto, auto) { return std::wstring(); }, "Failed to create toast XML"}}) {
        int failures = 0;
        auto shown =
            centre->ShowToast([&](Answer answer) { failures += answer == Answer(Failed); }, designer);
        try {
            shown.get();
            ADD_FAILURE() << "it was shown";
        } catch (const std::runtime_error& error) {
            EXPECT_EQ(error.what(), message);
        }
        // Without a callback the future alone tells of the failure. The count below stays at 1,
        // from the first call.
        EXPECT_THROW(centre->ShowToast({}, designer).get(), std::runtime_error); // nobody to tell
        EXPECT_EQ(failures, 1);
    }
    centre->Shutdown();
    // After Shutdown the request isn't carried out, which shows as a future_error and not as a
    // runtime_error.
    EXPECT_THROW(centre->ShowToast({}, {}).get(), std::future_error);
}

TEST_F(Toasts, AreDescribedInXML) {
    const auto centre = KCToastCenter::Create("Chorus");
    const std::wstring xml =
        centre->MakeToastDesigner("Update", "New", {OK, Cancel}, "")({}, [](auto) { return 7; });
    EXPECT_EQ(
        xml,
        LR"(<toast duration="short" launch="7;2"><visual><binding template="ToastGeneric"><text>Update</text>)"
        LR"(<text>New</text></binding></visual><actions><action content="OK" arguments="7;0" hint-inputId=""/>)"
        LR"(<action content="Cancel" arguments="7;1" hint-inputId=""/></actions></toast>)");

    ToastPP::SToastContent old;
    old.legacyTemplate = 8;
    // A toast with an old template is written without this, and its texts are numbered from 1.
    old.launch = L"unused";
    old.visual.legacy = {L"a.png", L"", {L"1", L"2", L"3"}};
    EXPECT_EQ(
        old.ToXML(),
        LR"(<toast><visual><binding template="ToastImageAndText04"><image id="1" src="a.png"/>)"
        LR"(<text id="1">1</text><text id="2">2</text><text id="3">3</text></binding></visual></toast>)");
}

} // namespace
