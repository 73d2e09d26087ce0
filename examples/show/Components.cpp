/*
 * Opens the bundle at the given path as a resource container, lets a scanner look for plug-in
 * components with it, and prints a line for each one found. An error from the scan is returned
 * only after the list is printed, so whatever was found still shows.
 */
#include "Shows.h"

#include <Components/ComponentInfo.h>
#include <Resources/ResHandles.h>
#include <Scanner/KelvoPluginFolderScanner.h>
#include <Scanner/ScannerWithOrWithoutGUI.h>

#include <cstdio>

int ShowComponents(const FM::KCStPath& hostBundle) {
    const RM::KCStResContainer host(hostBundle, 0, 0);
    if (!host.IsValid()) return host.GetError();
    KSC::KCKelvoPluginFolderScanner folderScanner;
    KSC::KCScannerWithOrWithoutGUI scanner(host.GetResContainerRef(), folderScanner, 1000);
    KCKelvoComponentInfoList components;
    const int error = scanner.ScanForComponents(components);
    std::puts("Components");
    for (const KelvoComponentInfo& component : components.GetCompInfoVec())
        std::printf("  %s  %s, by %s, in %s\n", FourCCToString(component.componentSubType).c_str(),
                    component.shortName.c_str(), component.vendorName.c_str(),
                    component.pluginFilePath.GetLeaf().c_str());
    return error;
}
