#pragma once

#include "look/ZTKLookAndFeel.h"
#include "meter/firmware/DeviceCache.h"
#include "meter/requests/ServerRequest.h"
#include "meter/ZTKCloud.h"
#include "meter/ZTKMeter.h"
#include "platform/app/ZTInstanceLink.h"
#include "platform/app/ZTSettingsFile.h"
#include "platform/app/ZTTermination.h"

class ZTKMeterMainWindow;
class ZTKMeterSettingsDialog;

/** The meter program: starts and ends everything in a fixed order, looks at the units once a second, and carries out
    commands, command lines and opened files. Message thread only. */
class ZTKMeterApp : public juce::JUCEApplication, public juce::MultiTimer
{
public:
    ZTKMeterApp();
    ~ZTKMeterApp() override;

    /** The running program, or null. */
    static ZTKMeterApp* getInstance();

    //==================================================================================================================
    const juce::String getApplicationName() override { return "ZTK Meter"; }
    const juce::String getApplicationVersion() override { return "1.0"; }

    /** Only one runs, but the toolkit's way to it does nothing on this system. */
    bool moreThanOneInstanceAllowed() override { return true; }

    void initialise (const juce::String& commandLine) override;
    void shutdown() override;
    void systemRequestedQuit() override { quit(); }

    void getAllCommands (juce::Array<juce::CommandID>&) override;
    void getCommandInfo (juce::CommandID, juce::ApplicationCommandInfo&) override;
    bool perform (const InvocationInfo&) override;

    void timerCallback (int timerID) override;

    //==================================================================================================================
    /** As the free function. Without anybody who could answer it is Cancel, but OK when the user wanted no questions. */
    int DisplayMessage (const juce::String& title, const juce::String& message, bool okCancel = false);
    int DisplayMessage (const juce::String& title, const juce::String& message, const juce::String& detail);

    bool IsMainWindowAlwaysOnTop() const;
    void SetAppWindowsAlwaysOnTop (bool);
    void ShowSettingsPage (int page);

    juce::PropertiesFile* GetMeterSettings() const { return meterSettings.get(); }

    /** "Brannic Plugins.ini", which holds the newest version that the server told. */
    ZTSettingsFile* GetPluginSettings() const { return pluginSettings.get(); }

    /** The installed software's version: as text, with its release, and as one number with a byte for each part. The
        number is 0 when it isn't known. */
    struct SoftwareVersion
    {
        juce::String text, description;
        juce::uint32 number = 0;
    };
    const SoftwareVersion& GetSoftwareVersion() const { return softwareVersion; }

    //==================================================================================================================
    // What the program's server knows of newer software, and the updater.
    bool IsSwUpdateAvailable();
    void LaunchSwUpdateDialog (bool answered, bool updateAvailable);
    juce::Result InvokeInstallUpdaterCommand (const juce::File& package);

    // The commands of the same names.
    void PerformUpdateAvailable();
    void HandleVersionInfo();
    void PerformSoftwareUpdate();

    /** False when there is no profile though nobody cancelled. */
    bool GenerateSystemProfile (bool askForFile);
    void DumpLoggingInfo();

    //==================================================================================================================
    /** Carries out a command line; true when the program has nothing to do after it. */
    bool HandleCommandLine (const juce::StringArray& tokens);
    juce::Result HandleFile (const juce::String& path);

    juce::ChangeBroadcaster* GetDeviceChanges() const { return deviceChanges.get(); }

private:
    SoftwareVersion softwareVersion;
    DeviceCache deviceCache;
    std::unique_ptr<ZTSettingsFile> meterSettings, pluginSettings;
    std::unique_ptr<juce::ChangeBroadcaster> deviceChanges;
    ZTKCloud cloud;
    ServerRequestVerInfo versionRequest;

    JUCE_DECLARE_NON_COPYABLE (ZTKMeterApp)
};
