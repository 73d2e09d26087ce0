#pragma once

#include <GUI/Frame/StandardGUI.h>

/// Where the preset browser's page is installed and there is a local server, the plug-in opens it in place of
/// its preset menu. Here it stands beside the window from the beginning, and without a server it asks the
/// host which presets there are.
void OpenBrowser(cALGORITHM& plugin, CStandardGUI_X& gui);
