#pragma once

#include "support/Program.h"
#include "support/ScopedEnvironment.h"
#include "support/TempFolder.h"

#include <cstdlib>
#include <string>

/// A display of its own with a window manager. While it lives, programs that the test starts open their
/// windows there, and xdotool plays the person.
class Desktop {
public:
    /// focusesClicked: the window manager gives the focus to its window at each click, also into one within.
    explicit Desktop(bool focusesClicked = false)
        : m_Manager({"openbox", "--config-file",
                     m_Folder.Write("rc.xml", Manage(focusesClicked)).GetNativePathString().c_str(),
                     "--startup", "echo ready"}) {
        m_Manager.Expect("ready");
    }

    /// For example Do("key Return"). Returns when the display has it.
    void Do(const std::string& actions) const {
        // A search fails when another window goes meanwhile. Only that command is done again: the person may
        // have answered something before.
        const std::string again =
            "xdotool() { for i in 1 2 3 4 5 6 7 8; do command xdotool \"$@\" && return; "
            "done; return 1; }; set -e; xdotool ";
        EXPECT_EQ(std::system((again + actions + " >/dev/null").c_str()), 0) << actions;
    }
    /// The person logs out.
    void End() const { kill(m_Server.Process(), SIGTERM); }
    /// Actions that press Return until the window has gone: a file dialog that reads its folder doesn't hear
    /// it.
    static std::string Accept(const std::string& window) {
        return "getdisplaygeometry; while xdotool search --onlyvisible --name '^" + window +
               "$'; do xdotool key Return; sleep 0.3; done; xdotool getdisplaygeometry";
    }

private:
    /// The usual one would swallow some of the quick clicks into windows.
    static std::string Manage(bool focusesClicked) {
        const std::string focus = R"(<context name="Client"><mousebind button="Left" action="Press">
            <action name="Focus"/></mousebind></context>)";
        return R"(<openbox_config xmlns="http://openbox.org/3.4/rc"><mouse>
            <context name="Close"><mousebind button="Left" action="Click"><action name="Close"/></mousebind></context>)" +
               (focusesClicked ? focus : "") + "</mouse></openbox_config>";
    }

    TempFolder m_Folder;
    Program m_Server{{"Xvfb", "-displayfd", "1", "-screen", "0", "1280x800x24", "-nolisten", "tcp"}};
    ScopedEnvironment m_Display{"DISPLAY", (":" + m_Server.Expect("")).c_str()};
    Program m_Manager;
};
