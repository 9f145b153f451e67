#pragma once

#include "look/ZTKLookAndFeel.h"
#include "meter/firmware/DeviceCache.h"
#include "meter/MeterJob.h"
#include "meter/requests/ServerRequest.h"
#include "meter/UsageReports.h"
#include "meter/ZTKCloud.h"
#include "meter/ZTKMeter.h"
#include "platform/app/ZTSettingsFile.h"
#include "platform/app/ZTTermination.h"

class FirmwareImage;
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

    /** Waits for what must not be cut off: firmware that is being written, a package that is being installed. */
    void systemRequestedQuit() override;

    void getAllCommands (juce::Array<juce::CommandID>&) override;
    void getCommandInfo (juce::CommandID, juce::ApplicationCommandInfo&) override;
    bool perform (const InvocationInfo&) override;

    void timerCallback (int timerID) override;

    //==================================================================================================================
    /** As the free function. When nobody can answer it is Cancel, but OK when the job wants no questions. */
    int DisplayMessage (const MeterJob&, const juce::String& title, const juce::String& message,
                        bool okCancel = false);

    bool IsMainWindowAlwaysOnTop() const { return isAlwaysOnTop; }
    void SetAppWindowsAlwaysOnTop (bool);
    void ShowSettingsPage (int page);

    juce::PropertiesFile* GetMeterSettings() const { return meterSettings.get(); }

    /** The installed software's version: as text, with its release, and as one number with a byte for each part. The
        number is 0 when it isn't known. */
    struct SoftwareVersion
    {
        juce::String text, description;
        juce::uint32 number = 0;

        static SoftwareVersion parse (const juce::String& description);
    };
    const SoftwareVersion& GetSoftwareVersion() const { return softwareVersion; }

    juce::ChangeBroadcaster* GetDeviceChanges() const { return deviceChanges.get(); }

    //==================================================================================================================
    // What the server knows of newer software, and the updater.
    bool IsSwUpdateAvailable();
    void LaunchSwUpdateDialog (bool answered, bool updateAvailable);
    juce::Result InvokeInstallUpdaterCommand (const MeterJob&, const juce::File& package);

    // The commands of these names.
    void PerformUpdateAvailable();
    void HandleVersionInfo();
    void PerformSoftwareUpdate();

    /** False when there is no profile though nobody cancelled. */
    bool GenerateSystemProfile (bool askForFile);
    void DumpLoggingInfo();

    //==================================================================================================================
    /** Does the job's work, now or when those before it are done. */
    void CarryOut (std::shared_ptr<MeterJob>);

    /** Opens a file by its kind and tells the user how it went. */
    juce::Result HandleFile (const MeterJob&, const juce::String& path);

    /** Looks for units that have come or gone, and tells everybody of them. */
    void CheckForDeviceChange();

    //==================================================================================================================
    /** How many units want what from the user to start with their new firmware. */
    struct FirmwareCounts
    {
        int external = 0;   ///< to be switched off and on
        int restart = 0;    ///< in the computer
        int disconnect = 0; ///< to be pulled out and plugged in
        int interface = 0;  ///< of both kinds
        int applicable = 0; ///< the image is for them, loaded or not
    };

    /** Offers the units the images of the firmware folders: 0, or the status of the last failure. Not while a host
        program uses the DSPs. */
    int CheckFirmwareVersion (const MeterJob&, bool fireWireRevert);

    /** Offers an image that the user has chosen to all units that it is for: 0, or -68 when it could not be loaded. */
    int LoadFirmwareUpdate (const MeterJob&, const juce::File& image, FirmwareCounts&);
    void DisplayFirmwareUpdateConfirmationDialog (const MeterJob&, const FirmwareCounts&);

private:
    void StartUp (const juce::StringArray& arguments);
    void HandleLaterLaunch (const juce::String& arguments, std::unique_ptr<ZTInstanceLink::Caller>);
    void CarryOutJobs();
    void HandleCommandLine (MeterJob&);

    /** Until it returns the program doesn't end, and no job begins. */
    void RunUninterrupted (const std::function<void()>& work);
    void OpenMainWindow (const MeterJob& start);
    void ShowMainWindow();
    void CreateSettingsDialog();
    void SaveWindowsState();

    /** Those that a monitor has taken with it. */
    void BringWindowsBack();

    /** Takes off the global bypass and lets all units take plug-ins. */
    void EnableUnits();

    juce::Result HandlePackage (const MeterJob&, const juce::String& path);
    int HandleBinFile (const MeterJob&, const juce::String& path);
    int LoadChosenImage (const MeterJob&, const juce::File&);

    /** Answers what a failed update answers, whatever the status was. */
    int ReportFirmwareProblem (const MeterJob&, int status, const juce::String& reason = {});

    int UpdateAllUnits (const MeterJob&, CZTK2Info&, bool fireWireRevert, FirmwareCounts&);

    /** What becomes of one image and one unit. */
    int UpdateUnit (const MeterJob&, CZTK2Info&, int unit, const FirmwareImage&, bool explicitRequest,
                    FirmwareCounts&);

    enum Timers
    {
        watchTimer = 0,
        reporterTimer = 1
    };

    /** Keeps the units from being looked at while their firmware changes. One lives at a time. */
    class FirmwareWork;

    ZTInstanceLink instanceLink{ "ztk-meter" };
    std::unique_ptr<ZTTermination> termination;

    SoftwareVersion softwareVersion;
    DeviceCache deviceCache;
    std::unique_ptr<ZTKLookAndFeel> lookAndFeel;
    std::unique_ptr<ZTSettingsFile> meterSettings, pluginSettings;
    std::unique_ptr<UsageReports> usageReports;
    std::unique_ptr<juce::ChangeBroadcaster> deviceChanges;
    std::unique_ptr<ZTKMeterMainWindow> mainWindow;
    std::unique_ptr<ZTKMeterSettingsDialog> settingsDialog;
    std::unique_ptr<juce::TooltipWindow> tooltips;
    ZTKCloud cloud;
    ServerRequestVerInfo versionRequest;

    std::deque<std::shared_ptr<MeterJob>> jobs; ///< that wait
    bool isWorking = false;                     ///< on one that has been the first
    std::vector<std::shared_ptr<MeterJob>> waitingForWindow;

    bool showsPackageStatus = false;
    bool isAlwaysOnTop = false, togglesAlwaysOnTop = false;
    bool isFirmwareBusy = false, isFirmwareCheckDue = false;
    bool isUninterrupted = false, quitsAfterwards = false;
    bool hasEnabledUnits = false;
    int unitCount = 0;

    JUCE_DECLARE_NON_COPYABLE (ZTKMeterApp)
};
