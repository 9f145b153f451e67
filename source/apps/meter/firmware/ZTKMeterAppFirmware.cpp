// How units get new firmware: by themselves from the firmware folders, or from a file that the user opens.

#include "meter/DeviceModels.h"
#include "meter/firmware/FirmwareUpdater.h"
#include "meter/HostSession.h"
#include "meter/MessageWindow.h"
#include "meter/ZTKMeterApp.h"
#include "platform/app/ZTDialogs.h"
#include "platform/ZTFolders.h"

namespace
{
constexpr int unknownType = -57;

/** What a unit needs to start with its new firmware. */
enum class Group
{
    card,
    external,
    interface,
    busPowered
};

Group groupOf (int cardType)
{
    constexpr int externals[] = { 5, 9, 10, 16, 17, 18, 26, 27, 37, 38 };
    if (std::count (std::begin (externals), std::end (externals), cardType) != 0)
        return Group::external;
    if (cardType == 31 || cardType == 32)
        return Group::busPowered;
    const bool isCard = cardType < 5 || cardType == 12 || GetDeviceModelName (cardType) == nullptr;
    return isCard ? Group::card : Group::interface;
}

juce::String nameOf (int cardType)
{
    const auto* const name = GetDeviceModelName (cardType);
    return cardType == 42 ? "Corvane r4  - VIER" : name != nullptr ? name : "device";
}

/** The user's own images before the installed ones, which they replace by name. */
juce::Array<juce::File> findImages (const juce::String& pattern)
{
    juce::Array<juce::File> images;
    for (const auto& support : { ZTFolders::support(), ZTFolders::installedSupport() })
    {
        auto found = juce::File (juce::String (support))
                         .getChildFile ("Firmware/ZTK-2")
                         .findChildFiles (juce::File::findFiles, false, pattern);
        found.sort();
        for (const auto& file : found)
            if (std::none_of (images.begin(), images.end(),
                              [&] (const juce::File& own)
                              { return own.getFileName() == file.getFileName(); }))
                images.add (file);
    }
    return images;
}
} // namespace

class ZTKMeterApp::FirmwareWork
{
public:
    explicit FirmwareWork (ZTKMeterApp& owner) : app (owner), wasWatching (owner.isTimerRunning (watchTimer))
    {
        app.isFirmwareBusy = true;
        app.stopTimer (watchTimer);
    }

    ~FirmwareWork()
    {
        app.isFirmwareBusy = false;
        if (wasWatching)
            app.startTimer (watchTimer, 1000);
    }

private:
    ZTKMeterApp& app;
    const bool wasWatching;
};

//======================================================================================================================
int ZTKMeterApp::CheckFirmwareVersion (bool fireWireRevert)
{
    if (isFirmwareBusy)
        return kZTK2ErrInvalidFirmware;

    const ZTK2InfoRef info (false);
    if (! info->CanCommunicateWithDevice (true))
        return kZTK2OK;

    bool hasHost = false;
    const auto status = FindHostSession (*info.get(), hasHost);
    if (status != kZTK2OK)
        returnValue = -1;
    if (status != kZTK2OK || hasHost)
        return status;

    const FirmwareWork work (*this);
    FirmwareCounts counts;
    int result = kZTK2OK;
    for (const auto& image : findImages (fireWireRevert ? "*Firewire.bin" : "*.bin"))
        if (const int failure = LoadFirmwareUpdate (image, fireWireRevert, counts); failure != kZTK2OK)
            result = failure;
    DisplayFirmwareUpdateConfirmationDialog (counts);
    if (result != kZTK2OK)
        returnValue = -1;
    return result;
}

int ZTKMeterApp::HandleBinFile (const juce::String& path)
{
    const juce::File file (path);
    juce::FileInputStream stream (file);
    juce::uint32 magic = 0;
    if (! stream.openedOk() || stream.read (&magic, sizeof (magic)) != sizeof (magic))
    {
        ReportFirmwareProblem (kZTK2ErrFile);
        return kZTK2ErrFile;
    }
    if (! FirmwareImage::isFamily (magic))
    {
        DisplayMessage ("Update failed", "Could not load file, unknown type");
        return unknownType;
    }
    return LoadChosenImage (file);
}

int ZTKMeterApp::LoadChosenImage (const juce::File& file)
{
    if (isFirmwareBusy)
        return ReportFirmwareProblem (kZTK2ErrInvalidFirmware);

    const ZTK2InfoRef info (false);
    if (! info->CanCommunicateWithDevice (true))
    {
        ReportFirmwareProblem (kZTK2ErrNoDriver);
        return kZTK2ErrNoDriver;
    }

    bool hasHost = false;
    FindHostSession (*info.get(), hasHost);
    if (hasHost)
        return ReportFirmwareProblem (kZTK2ErrInvalidFirmware);

    deviceCache.UpdateCache();
    const FirmwareWork work (*this);
    FirmwareCounts counts;
    const int result = LoadFirmwareUpdate (file, true, counts);
    DisplayFirmwareUpdateConfirmationDialog (counts);

    // Nobody who has opened an image would otherwise hear that no unit took it.
    return result == kZTK2OK && counts.applicable == 0 ? ReportFirmwareProblem (kZTK2ErrInvalidFirmware)
                                                       : result;
}

int ZTKMeterApp::ReportFirmwareProblem (int status)
{
    DisplayMessage ("Firmware Update",
                    "There was a problem updating your firmware. (Error " + juce::String (status) + ")");
    return kZTK2ErrInvalidFirmware;
}

//======================================================================================================================
int ZTKMeterApp::LoadFirmwareUpdate (const juce::File& file, bool explicitRequest, FirmwareCounts& counts)
{
    const auto image = FirmwareImage::Read (file);
    if (image == nullptr)
    {
        if (explicitRequest)
            return ReportFirmwareProblem (kZTK2ErrFile);
        std::fprintf (stderr, "The firmware image %s can't be read.\n", file.getFullPathName().toRawUTF8());
        return kZTK2ErrInvalidFirmware;
    }

    const ZTK2InfoRef info (false);
    int result = kZTK2OK;
    for (int unit = 0; unit < info->NumUnits(); ++unit)
        if (const int failure = UpdateUnit (*info.get(), unit, *image, explicitRequest, counts);
            failure != kZTK2OK)
            result = failure;
    return result;
}

int ZTKMeterApp::GetFirmwareMode (bool explicitRequest) const
{
    return (convertsC16IntoVesk ? FirmwareImage::convertC16IntoVesk : 0)
           | (convertsVeskIntoC16 ? FirmwareImage::convertVeskIntoC16 : 0)
           | (appliesToAnyCompatibleDevice ? FirmwareImage::anyCompatibleDevice : 0)
           | (explicitRequest ? FirmwareImage::explicitRequest : 0);
}

int ZTKMeterApp::UpdateUnit (CZTK2Info& info, int unit, const FirmwareImage& image, bool explicitRequest,
                             FirmwareCounts& counts)
{
    FirmwareUpdater updater (info, unit, image, deviceCache, GetFirmwareMode (explicitRequest));
    if (! updater.applies)
        return kZTK2OK;

    ++counts.applicable;
    const int cardType = info.CardType (unit);
    const auto name = nameOf (cardType);
    const auto group = groupOf (cardType);
    const auto& header = image.GetHeader();
    if (updater.disablesFireWire)
    {
        deviceCache.Add (unit, header);
        const juce::String reason =
            "This firmware disables Corvane's FireWire ports.\nTo update, Corvane must first be "
            "connected via Thunderbolt instead of FireWire.";
        if (ZTDialogs::canAsk())
        {
            MessageWindow::Ask (name + " Firmware Update", reason, { "Cancel" });
            return kZTK2OK;
        }
        std::fprintf (stderr, "%s\n", reason.toRawUTF8());
        return kZTK2ErrInvalidFirmware;
    }

    const auto update = name + " Firmware Update";
    bool isWanted = false;
    if (updater.newer)
    {
        if (interactive && mainWindow != nullptr)
            ShowMainWindow();
        isWanted =
            AskToLoad (update, "New firmware is required for your device.\nClick Load to begin the update "
                               "process.");
    }
    else if (updater.older && (explicitRequest || updater.major))
    {
        isWanted =
            AskToLoad (name + " Firmware Downgrade",
                       "The currently installed firmware is newer than the firmware you are installing.\nAre "
                       "you sure you want to downgrade the firmware?");
    }
    else if (! updater.older && explicitRequest)
    {
        isWanted = AskToLoad (update, "The currently installed firmware is the same as the firmware you are "
                                      "installing.\nAre you sure you want to load the firmware?");
    }
    else
    {
        return kZTK2OK;
    }

    // While the question was open, another unit may have taken the place of this one.
    if (! isWanted || info.CardType (unit) != cardType)
    {
        if (! explicitRequest)
            deviceCache.Add (unit, header);
        return kZTK2OK;
    }
    if (! deviceCache.Add (unit, header))
        return ReportFirmwareProblem (kZTK2ErrInvalidFirmware);

    isWritingFirmware = true;
    const int status = updater.DownloadFirmware (name, group == Group::busPowered);
    isWritingFirmware = false;
    if (std::exchange (quitsAfterWriting, false))
        quit();
    if (status != kZTK2OK)
        return ReportFirmwareProblem (status);

    counts.external += group == Group::external || group == Group::interface ? 1 : 0;
    counts.disconnect += group == Group::busPowered ? 1 : 0;
    counts.interface += group == Group::interface || group == Group::busPowered ? 1 : 0;
    counts.restart += group == Group::card && interactive ? 1 : 0;
    return kZTK2OK;
}

bool ZTKMeterApp::AskToLoad (const juce::String& title, const juce::String& text) const
{
    if (! interactive)
        return true;
    if (ZTDialogs::canAsk())
        return MessageWindow::Ask (title, text, { "Load", "Cancel" }) == 0;

    std::fprintf (stderr, "%s: nobody can be asked, so it isn't loaded. With -q it is.\n", title.toRawUTF8());
    return false;
}

void ZTKMeterApp::DisplayFirmwareUpdateConfirmationDialog (const FirmwareCounts& counts)
{
    if (counts.disconnect > 0)
    {
        const ZTK2InfoRef info;
        const juce::String name = info->NumKestrixDevices() > 0         ? "Kestrix"
                                  : info->NumCorvaneDovraDevices() <= 0 ? "Corvane"
                                                                        : "Corvane Dovra";
        DisplayMessage ("Power Off " + name,
                        "To complete the firmware update, disconnect " + name
                            + " from your computer for several seconds. After reconnecting, " + name
                            + " will be ready for use.");
    }
    if (counts.external == 1)
        DisplayMessage (
            "Power Off ZTK Device",
            "To complete the firmware update, power off the external ZTK device for several seconds. "
            "After powering on again, the device will be ready for use.");
    else if (counts.external > 1)
        DisplayMessage (
            "Power Off ZTK Devices",
            "To complete the firmware updates, power off all external ZTK devices for several seconds. "
            "After powering on again, the devices will be ready for use.");
    if (counts.restart == 1)
        DisplayMessage (
            "Restart Computer",
            "To complete the ZTK-2 PCIe card firmware update, restart the computer. After restarting, "
            "the ZTK-2 card will be ready for use.");
    else if (counts.restart > 1)
        DisplayMessage (
            "Restart Computer",
            "To complete the ZTK-2 PCIe card firmware updates, restart the computer. After restarting, "
            "the ZTK-2 cards will be ready for use.");
}
