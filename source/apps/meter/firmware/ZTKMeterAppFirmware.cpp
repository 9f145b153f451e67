// How units get new firmware: by themselves from the firmware folders, or from a file that the user opens.

#include "device-info/SoundCardUse.h"
#include "interface/ZTK2Models.h"
#include "meter/DeviceModels.h"
#include "meter/firmware/FirmwareUpdater.h"
#include "meter/HostSession.h"
#include "meter/MessageWindow.h"
#include "meter/ZTKMeterApp.h"
#include "platform/app/ZTDialogs.h"
#include "platform/app/ZTWindowLayer.h"
#include "platform/ZTFileOps.h"
#include "platform/ZTFolders.h"

namespace
{
constexpr int unknownType = -57;
constexpr auto busyReason =
    "The meter is at another unit's firmware, or asks about it. Try again afterwards.";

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
    constexpr int oldLaptopCard = 5;
    const auto* model = ZTK2Models::FindModelOfCard (cardType);
    if (model == nullptr)
        return cardType == oldLaptopCard ? Group::external : Group::card;
    if (! model->IsInterface() || model->Has (ZTK2Model::rackSystem))
        return Group::external;
    return model->Has (ZTK2Model::busPowered) ? Group::busPowered : Group::interface;
}

juce::String nameOf (int cardType)
{
    constexpr int cardR4 = 42; // what is looked for in reports has two blanks
    const auto name = GetDeviceModelName (cardType);
    return cardType == cardR4 ? "Corvane r4  - VIER" : name.isNotEmpty() ? name : "device";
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

/** Whether a unit should have this image rather than the other one: that of its own model, and the newer one. */
bool isBetter (int cardType, const FirmwareImage& image, const FirmwareImage& other)
{
    const auto rank = [cardType] (const FirmwareImage& each)
    {
        const auto afterAbsent =
            each.GetHeader().firmwareVersion + 1; // a version that is absent is the highest number
        return std::make_pair (each.UseFor (cardType, 0).applies, afterAbsent);
    };
    return rank (image) > rank (other);
}

int modeOf (const MeterJob& job, bool explicitRequest)
{
    return job.firmwareMode | (explicitRequest ? FirmwareImage::explicitRequest : 0);
}

/** What a unit is used for, which firmware would cut off; empty for nothing. A negative status means that not all of it
    could be found out. */
juce::String findUse (CZTK2Info& info, ZTK2Status& status)
{
    const auto use = SoundCardUse::read();
    bool hasHost = false;
    status = FindHostSession (info, hasHost);
    const auto* const what = use.isRecording ? "A program is recording"
                             : use.isPlaying ? "A program is playing"
                             : hasHost       ? "A program uses DSP plug-ins"
                                             : nullptr;
    return what != nullptr ? juce::String (what) + ", so no firmware is loaded. Try again when it has ended."
                           : juce::String();
}

struct Question
{
    const char* title; ///< behind the unit's name
    const char* text;
};

/** What to ask before an image is loaded; nothing when there is no reason to load it. */
std::optional<Question> questionBefore (const FirmwareUpdater& updater, bool explicitRequest)
{
    if (updater.newer)
        return Question{
            " Firmware Update",
            "New firmware is required for your device.\nClick Load to begin the update process."
        };
    if (updater.older && (explicitRequest || updater.major))
        return Question{
            " Firmware Downgrade",
            "The currently installed firmware is newer than the firmware you are installing.\nAre "
            "you sure you want to downgrade the firmware?"
        };
    if (! updater.older && explicitRequest)
        return Question{ " Firmware Update",
                         "The currently installed firmware is the same as the firmware you are "
                         "installing.\nAre you sure you want to load the firmware?" };
    return {};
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
int ZTKMeterApp::CheckFirmwareVersion (const MeterJob& job, bool fireWireRevert)
{
    // The program's own checks are silent; who has asked for one hears why it can't be done.
    const bool isAskedFor = job.checksFirmware || fireWireRevert;
    if (isFirmwareBusy)
        return isAskedFor ? ReportFirmwareProblem (job, kZTK2ErrInvalidFirmware, busyReason)
                          : kZTK2ErrInvalidFirmware;

    const ZTK2InfoRef info (false);
    if (! info->CanCommunicateWithDevice (true))
        return isAskedFor ? ReportFirmwareProblem (job, kZTK2ErrNoDriver) : kZTK2OK;

    ZTK2Status status = kZTK2OK;
    const auto use = findUse (*info.get(), status);
    if (use.isNotEmpty() && fireWireRevert)
        DisplayMessage (job, "Firmware Update", use);
    else if (use.isNotEmpty() && isAskedFor)
        job.complain (use);
    if (use.isNotEmpty() || status != kZTK2OK)
        return status;

    const FirmwareWork work (*this);
    FirmwareCounts counts;
    const int result = UpdateAllUnits (job, *info.get(), fireWireRevert, counts);
    DisplayFirmwareUpdateConfirmationDialog (job, counts);
    if (fireWireRevert && result == kZTK2OK && counts.applicable == 0)
        DisplayMessage (job, "FireWire Connectivity",
                        "There is no FireWire firmware for your Corvane on this computer.");
    return result;
}

/** Each unit gets one image at most. */
int ZTKMeterApp::UpdateAllUnits (const MeterJob& job, CZTK2Info& info, bool fireWireRevert,
                                 FirmwareCounts& counts)
{
    const int mode = modeOf (job, fireWireRevert);
    int result = kZTK2OK;
    std::vector<std::shared_ptr<const FirmwareImage>> best ((size_t) info.NumUnits());
    for (const auto& file : findImages (fireWireRevert ? "*Firewire.bin" : "*.bin"))
    {
        const std::shared_ptr<const FirmwareImage> image = FirmwareImage::Read (file);
        if (image == nullptr)
        {
            job.complain ("The firmware image " + file.getFullPathName() + " can't be read.");
            result = kZTK2ErrInvalidFirmware;
            continue;
        }
        for (int unit = 0; unit < (int) best.size(); ++unit)
            if (auto& chosen = best[(size_t) unit];
                FirmwareUpdater::IsFor (info, unit, *image, mode)
                && (chosen == nullptr || isBetter (info.CardType (unit), *image, *chosen)))
                chosen = image;
    }

    for (int unit = 0; unit < (int) best.size(); ++unit)
        if (const auto& image = best[(size_t) unit]; image != nullptr)
            if (const int failure = UpdateUnit (job, info, unit, *image, fireWireRevert, counts);
                failure != kZTK2OK)
                result = failure;
    return result;
}

int ZTKMeterApp::HandleBinFile (const MeterJob& job, const juce::String& path)
{
    std::string content;
    juce::uint32 magic = 0;
    const bool isRead = ZTFileOps::readWhole (path.toStdString(), FirmwareImage::maxSize, content);
    const juce::String reason = isRead ? "" : std::strerror (errno);
    if (content.size() < sizeof (magic))
    {
        ReportFirmwareProblem (job, kZTK2ErrFile, reason);
        return kZTK2ErrFile;
    }
    std::memcpy (&magic, content.data(), sizeof (magic));
    if (! FirmwareImage::isFamily (magic))
    {
        DisplayMessage (job, "Update failed", "Could not load file, unknown type");
        return unknownType;
    }
    return LoadChosenImage (job, juce::File (path));
}

int ZTKMeterApp::LoadChosenImage (const MeterJob& job, const juce::File& file)
{
    if (isFirmwareBusy)
        return ReportFirmwareProblem (job, kZTK2ErrInvalidFirmware, busyReason);

    const ZTK2InfoRef info (false);
    if (! info->CanCommunicateWithDevice (true))
    {
        ReportFirmwareProblem (job, kZTK2ErrNoDriver);
        return kZTK2ErrNoDriver;
    }

    ZTK2Status ignored = kZTK2OK;
    if (const auto use = findUse (*info.get(), ignored); use.isNotEmpty())
        return ReportFirmwareProblem (job, kZTK2ErrInvalidFirmware, use);

    deviceCache.UpdateCache();
    const FirmwareWork work (*this);
    FirmwareCounts counts;
    const int result = LoadFirmwareUpdate (job, file, counts);
    DisplayFirmwareUpdateConfirmationDialog (job, counts);

    // Nobody who has opened an image would otherwise hear that no unit took it.
    return result == kZTK2OK && counts.applicable == 0 ? ReportFirmwareProblem (job, kZTK2ErrInvalidFirmware)
                                                       : result;
}

int ZTKMeterApp::ReportFirmwareProblem (const MeterJob& job, int status, const juce::String& reason)
{
    DisplayMessage (job, "Firmware Update",
                    "There was a problem updating your firmware. (Error " + juce::String (status) + ")"
                        + (reason.isNotEmpty() ? "\r\r" + reason : juce::String()));
    return kZTK2ErrInvalidFirmware;
}

//======================================================================================================================
int ZTKMeterApp::LoadFirmwareUpdate (const MeterJob& job, const juce::File& file, FirmwareCounts& counts)
{
    const auto image = FirmwareImage::Read (file);
    if (image == nullptr)
        return ReportFirmwareProblem (job, kZTK2ErrFile);

    const ZTK2InfoRef info (false);
    int result = kZTK2OK;
    for (int unit = 0; unit < info->NumUnits(); ++unit)
        if (const int failure = UpdateUnit (job, *info.get(), unit, *image, true, counts); failure != kZTK2OK)
            result = failure;
    return result;
}

int ZTKMeterApp::UpdateUnit (const MeterJob& job, CZTK2Info& info, int unit, const FirmwareImage& image,
                             bool explicitRequest, FirmwareCounts& counts)
{
    FirmwareUpdater updater (info, unit, image, deviceCache, modeOf (job, explicitRequest));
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
        job.complain (reason);
        return kZTK2ErrInvalidFirmware;
    }

    const auto question = questionBefore (updater, explicitRequest);
    if (! question)
        return kZTK2OK;
    if (updater.newer && job.asks && mainWindow != nullptr)
    {
        // A unit that comes is no reason to leave what the user does.
        const ZTWindowLayer::StQuietly quietly (! explicitRequest && ! ZTWindowLayer::isUserHere());
        ShowMainWindow();
    }

    // While the question is open, another unit may take the place of this one.
    if (! MessageWindow::Agrees (job, name + question->title, question->text, "Load",
                                 MessageWindow::Return::agrees, true)
        || info.CardType (unit) != cardType)
    {
        if (! explicitRequest)
            deviceCache.Add (unit, header);
        return kZTK2OK;
    }
    ZTK2Status ignored = kZTK2OK;
    if (const auto use = findUse (info, ignored); use.isNotEmpty()) // by now
        return ReportFirmwareProblem (job, kZTK2ErrInvalidFirmware, use);
    if (! deviceCache.Add (unit, header))
        return ReportFirmwareProblem (job, kZTK2ErrInvalidFirmware);

    int status = kZTK2OK;
    RunUninterrupted ([&] { status = updater.DownloadFirmware (name, group == Group::busPowered); });
    if (status != kZTK2OK)
        return ReportFirmwareProblem (job, status);

    counts.external += group == Group::external || group == Group::interface ? 1 : 0;
    counts.disconnect += group == Group::busPowered ? 1 : 0;
    counts.interface += group == Group::interface || group == Group::busPowered ? 1 : 0;
    counts.restart += group == Group::card && job.asks ? 1 : 0;
    return kZTK2OK;
}

void ZTKMeterApp::DisplayFirmwareUpdateConfirmationDialog (const MeterJob& job, const FirmwareCounts& counts)
{
    if (counts.disconnect > 0)
    {
        const ZTK2InfoRef info;
        const juce::String name = info->NumKestrixDevices() > 0         ? "Kestrix"
                                  : info->NumCorvaneDovraDevices() <= 0 ? "Corvane"
                                                                        : "Corvane Dovra";
        DisplayMessage (job, "Power Off " + name,
                        "To complete the firmware update, disconnect " + name
                            + " from your computer for several seconds. After reconnecting, " + name
                            + " will be ready for use.");
    }
    if (counts.external == 1)
        DisplayMessage (
            job, "Power Off ZTK Device",
            "To complete the firmware update, power off the external ZTK device for several seconds. "
            "After powering on again, the device will be ready for use.");
    else if (counts.external > 1)
        DisplayMessage (
            job, "Power Off ZTK Devices",
            "To complete the firmware updates, power off all external ZTK devices for several seconds. "
            "After powering on again, the devices will be ready for use.");
    if (counts.restart == 1)
        DisplayMessage (
            job, "Restart Computer",
            "To complete the ZTK-2 PCIe card firmware update, restart the computer. After restarting, "
            "the ZTK-2 card will be ready for use.");
    else if (counts.restart > 1)
        DisplayMessage (
            job, "Restart Computer",
            "To complete the ZTK-2 PCIe card firmware updates, restart the computer. After restarting, "
            "the ZTK-2 cards will be ready for use.");
}
