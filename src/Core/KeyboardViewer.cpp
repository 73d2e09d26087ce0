// The on-screen keyboard of X11 desktops: the program "onboard".

#include "Core/System.h"
#include "Platform/process.h"

#include <utility>

namespace kvKelvoV13_1_0_186::Utils {

KCPoint2D<short> GetKeyboardViewerBaseSize() { return {700, 300}; }

int RunKeyboardViewer(const KSKeyboardViewerParams& params) {
    static int s_Keyboard = 0; // ours; one that the user has opened stays
    if (!params.enabled) return eNoErr;
    platform::end_program(std::exchange(s_Keyboard, 0));
    if (!params.show) return eNoErr;

    platform::start_options options;
    options.command_line = "onboard --allow-multiple-instances";
    options.ends_with_thread = true; // also with a host that crashes
    // With the user's settings it could start hidden, and the user's own keyboard would open at its place.
    // Place and size are in pixels, whatever the display's scale, and it types only into windows of X11.
    options.variables = {"GSETTINGS_BACKEND=memory", "GDK_SCALE=1", "GDK_BACKEND=x11"};
    if (params.hasPosition)
        options.command_line +=
            " -x " + std::to_string(params.position.x) + " -y " + std::to_string(params.position.y);
    if (params.hasSize)
        options.command_line += " -s " + std::to_string(params.size.x) + 'x' + std::to_string(params.size.y);
    s_Keyboard = platform::start(options);
    return s_Keyboard ? eNoErr : eMemNullPointer;
}

} // namespace kvKelvoV13_1_0_186::Utils
