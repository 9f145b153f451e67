// The program's commands: menu items and keys.

#include "meter/ZTKMeterApp.h"

namespace
{
constexpr int cmd = juce::ModifierKeys::commandModifier;
constexpr int shift = juce::ModifierKeys::shiftModifier;
constexpr int alt = juce::ModifierKeys::altModifier;

struct Row
{
    ZTKMeterCommand id;
    const char* shortName;
    const char* description;
    char key = 0;
    int modifiers = 0;
    const char* keyNeeds = nullptr; ///< a switch in the settings
};

constexpr Row rows[] = {
    { kCommandSystemInfo, "System Info...", "Displays System Info Page", 'I', cmd },
    { kCommandConfiguration, "Configuration...", "Displays Configuration Page", ',', cmd },
    { kCommandFireWire, "FireWire...", "Displays Firewire Page", 'F', cmd },
    { kCommandHelp, "Help...", "Displays Help & Support Page", '/', cmd },
    { kCommandAlwaysOnTop, "Always on top", "Toggles always on top mode", 'T', cmd },
    { kCommandGlobalBypass, "ZTK-2 Global Bypass", "Bypasses all currently running ZTK-2 Brannic Plug-Ins",
      '2', cmd },
    { kCommandDumpLog, "Dump log", "Dump driver log", 'L', cmd | shift },
    { kCommandSystemProfile, "System Profile", "Generate System Profile", 'I', cmd | shift },
    { kCommandUpdateAvailable, "ZTK Software Update Available",
      "Notify that ZTK Software Update is Available" },
    { kCommandVersionInfoAvailable, "Server Version Info Available", "Server Version Info Available" },
    { kCommandSoftwareUpdate, "Software Update", "Software Update Dialog" },
    { kCommandInstallUpdaterFile, "Install Updater File", "Install Updater File" },
    { kCommandUninstallUpdaterFile, "Uninstall Updater File", "Uninstall Updater File" },
    { kCommandRevertToFireWire, "Revert Corvane to FireWire connectivity...",
      "Revert Corvane to FireWire connectivity...", 'F', cmd | alt | shift, "EnableFWFirmwareShortcut" },
    { kCommandSendReporterCache, "Send DataReporter cache...", "Send DataReporter cache...", 'C',
      cmd | alt | shift, "EnableSendDataReporterCacheShortcut" },
};
} // namespace

void ZTKMeterApp::getAllCommands (juce::Array<juce::CommandID>& commands)
{
    JUCEApplication::getAllCommands (commands);
    for (const auto& row : rows)
        commands.add (row.id);
}

void ZTKMeterApp::getCommandInfo (juce::CommandID id, juce::ApplicationCommandInfo& info)
{
    for (const auto& row : rows)
    {
        if (row.id != id)
            continue;
        info.setInfo (row.shortName, row.description, "General", 0);
        const bool hasKey =
            row.keyNeeds == nullptr
            || (meterSettings != nullptr && meterSettings->getBoolValue (row.keyNeeds, false));
        if (row.key != 0 && hasKey)
            info.addDefaultKeypress (row.key, juce::ModifierKeys (row.modifiers));
    }

    if (id == kCommandAlwaysOnTop)
        info.setTicked (isAlwaysOnTop);
    else if (id == kCommandGlobalBypass)
        info.setTicked (ZTK2InfoRef()->GlobalBypassEnabled());
    else if (id == kCommandUpdateAvailable)
        info.setTicked (IsSwUpdateAvailable());
    else if (id < kCommandSystemInfo)
        JUCEApplication::getCommandInfo (id, info);
}

bool ZTKMeterApp::perform (const InvocationInfo& info)
{
    switch (info.commandID)
    {
        case kCommandSystemInfo:
            ShowSettingsPage (kPageSystemInfo);
            return true;
        case kCommandConfiguration:
            ShowSettingsPage (kPageConfiguration);
            return true;
        case kCommandFireWire:
            if (ZTK2InfoRef()->FirewireDevicePresent())
                ShowSettingsPage (kPageFireWire);
            return true;
        case kCommandHelp:
            ShowSettingsPage (kPageHelp);
            return true;

        case kCommandAlwaysOnTop:
            // Not while the menu that it comes from is still open.
            togglesAlwaysOnTop = true;
            startTimer (watchTimer, 100);
            return true;
        case kCommandGlobalBypass:
            ZTK2InfoRef()->SetGlobalBypass ((info.commandFlags & juce::ApplicationCommandInfo::isTicked)
                                            == 0);
            return true;

        case kCommandDumpLog:
            DumpLoggingInfo();
            return true;
        case kCommandSystemProfile:
            GenerateSystemProfile (false);
            return true;

        case kCommandUpdateAvailable:
            PerformUpdateAvailable();
            return true;
        case kCommandVersionInfoAvailable:
            HandleVersionInfo();
            return true;
        case kCommandSoftwareUpdate:
            PerformSoftwareUpdate();
            return true;

        case kCommandInstallUpdaterFile:
            if (showsPackageStatus)
                DisplayMessage ({}, "info", "starting pluginZip installation");
            return false;
        case kCommandUninstallUpdaterFile:
            return false;

        case kCommandRevertToFireWire:
            if (ZTK2InfoRef()->IsFWCapableAudioDevicePresentOnTB())
                CheckFirmwareVersion ({}, true);
            return true;
        case kCommandSendReporterCache:
            if (usageReports != nullptr && unitCount > 0)
                usageReports->SendCachedData();
            return true;
    }
    return JUCEApplication::perform (info);
}
