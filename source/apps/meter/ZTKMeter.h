#pragma once

#include "device-info/CZTK2Info.h"
#include "meter/ZTKGroupBezel.h"
#include "shared/ProgramGlobals.h"

/** What the windows, pages and requests of the meter program have of one another.

    The functions find the running program. Without one they do nothing and answer an empty value. Message thread only.
*/

/** The program's commands, in the order in which they are registered. */
enum ZTKMeterCommand : juce::CommandID
{
    kCommandSystemInfo = 8192,
    kCommandConfiguration = 8194,
    kCommandFireWire = 8195,
    kCommandHelp = 8196,
    kCommandAlwaysOnTop = 8199,
    kCommandTestReallocation = 8200, ///< not registered
    kCommandGlobalBypass = 8201,
    kCommandDumpLog = 8202,
    kCommandSystemProfile = 8203,
    kCommandUpdateAvailable = 8204,
    kCommandVersionInfoAvailable = 8205,
    kCommandSoftwareUpdate = 8206,
    kCommandInstallUpdaterFile = 8211,
    kCommandUninstallUpdaterFile = 8212,
    kCommandRevertToFireWire = 8256,
    kCommandSendReporterCache = 8272
};

/** Pages of the control panel, as the program opens them. */
enum ZTKMeterPage
{
    kPageSystemInfo = 0,
    kPageConfiguration = 1,
    kPageFireWire = 2,
    kPageHelp = 3
};

/** Shows a message and waits: 1 for OK, 0 for Cancel. It is printed on standard output too. */
int DisplayMessage (const juce::String& title, const juce::String& message, bool okCancel);

/** Shows a warning that waits for nobody and holds no window up. While it is shown, it isn't shown again. */
void ShowWarning (const juce::String& title, const juce::String& message);

/** The settings of "ZTK Meter.ini". */
juce::PropertiesFile* GetAppPropertiesFile();

/** The installed software: "9.13.1", and the whole text with its release. */
juce::String GetSwVersion();
juce::String GetSwVersionInfo();
bool IsSwUpdateAvailable();

/** Writes the system profile and opens it; to the desktop, or to a file that the user chooses. */
void GenerateSystemProfile (bool askForFile);

/** Writes the driver's log to the desktop. */
void DumpLoggingInfo();

/** Opens a file by its kind: settings, firmware, archive or plug-in package. It tells the user what failed, and waits
    for the work that was there before it without holding up the caller. */
juce::Result LoadZTFile (const juce::String& path);

/** Listeners are called whenever units have come or gone. */
void AddDeviceChangeListener (juce::ChangeListener*);
void RemoveDeviceChangeListener (juce::ChangeListener*);

/** The model's name and picture. The picture stays as it is for a type that isn't known. */
void GetNameAndImageForZTK2Device (int cardType, juce::String& name, juce::Image& image);

//======================================================================================================================
/** A part of the meter window that shows something of the units. */
struct ZTK2DeviceUpdateCallback
{
    virtual ~ZTK2DeviceUpdateCallback() = default;

    /** Called once a second; true when it made use of it. */
    virtual bool Update (CZTK2Info*) = 0;
};

/** A page of the control panel that shows something of the units. */
struct ZTKSettingsDeviceUpdateCallback
{
    virtual ~ZTKSettingsDeviceUpdateCallback() = default;

    /** Called once a second while the page is seen, and when it is shown. Never with null. */
    virtual bool UpdateControlsFromDevices (CZTK2Info*) = 0;
};

/** Holds a driver-information object, and gives it back. */
class ZTK2InfoRef
{
public:
    /** The one for firmware, without the version check, must not be kept: its connection would also let the main one
        in. */
    explicit ZTK2InfoRef (bool versionCheck = true) : info (CZTK2Info::GetInstance (versionCheck)) {}
    ~ZTK2InfoRef() { info->Release(); }

    CZTK2Info* operator->() const { return info; }
    CZTK2Info* get() const { return info; }

private:
    CZTK2Info* const info;

    JUCE_DECLARE_NON_COPYABLE (ZTK2InfoRef)
};
