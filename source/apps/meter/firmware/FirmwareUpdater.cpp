#include "meter/firmware/FirmwareUpdater.h"

#include "platform/app/ZTDialogs.h"

namespace
{
constexpr int stepMs = 100;

/** How many steps the units' flash takes; 170 for all others. */
constexpr struct
{
    int firstCard, lastCard;
    double steps;
} durations[] = {
    { 6, 10, 340 },  { 12, 16, 340 }, { 19, 30, 340 }, { 31, 32, 818 },
    { 33, 38, 340 }, { 39, 42, 140 }, { 43, 43, 217 },
};

double expectedSteps (int cardType)
{
    for (const auto& row : durations)
        if (cardType >= row.firstCard && cardType <= row.lastCard)
            return row.steps;
    return 170;
}
} // namespace

FirmwareUpdater::FirmwareUpdater (CZTK2Info& driverInfo, int unitIndex, const FirmwareImage& firmware,
                                  const DeviceCache& cache, int mode)
    : juce::Thread ({}), info (driverInfo), unit (unitIndex), image (firmware),
      expectedDuration (expectedSteps (driverInfo.CardType (unitIndex)))
{
    const bool isExplicit = (mode & FirmwareImage::explicitRequest) != 0;
    const auto use = image.UseFor (info.CardType (unit), mode);
    applies = IsFor (info, unit, image, mode);
    disablesFireWire =
        applies && use.dependsOnFireWire && ! image.IsForFireWire() && info.IsFirewireCorvaneOrC16 (unit);
    // What the user chooses by hand is meant to be loaded, whatever became of it before.
    if (! applies || (! isExplicit && cache.AlreadyDidThisUpdate (unit, image.GetHeader())))
    {
        applies = false;
        return;
    }

    const int comparison = use.isConversion ? 2 : info.CompareFirmwareVersion (unit, image.GetHeader());
    newer = comparison > 0;
    older = comparison < 0;
    major = std::abs (comparison) == 2;
}

bool FirmwareUpdater::IsFor (CZTK2Info& info, int unit, const FirmwareImage& image, int mode)
{
    const auto use = image.UseFor (info.CardType (unit), mode);
    const bool isExplicit = (mode & FirmwareImage::explicitRequest) != 0;
    return use.applies
           && (! use.dependsOnFireWire || isExplicit
               || info.IsFirewireCorvaneOrC16 (unit) == image.IsForFireWire());
}

FirmwareUpdater::~FirmwareUpdater()
{
    stopTimer();
    stopThread (-1);
}

int FirmwareUpdater::DownloadFirmware (const juce::String& deviceName, bool isUnpluggedAfterwards)
{
    startThread();
    startTimer (stepMs);
    ZTQuestion wait; // without a key: there is no way back
    wait.title = deviceName + " firmware is updating...";
    wait.text = isUnpluggedAfterwards ? "Do not disconnect until the process is complete."
                                      : "Do not power off until the process is complete.";
    wait.buttons = {};
    wait.progress = [this] { return progress; };
    auto window = ZTDialogs::show (wait, [] (int) {});

    auto* const messages = juce::MessageManager::getInstance();
    while (isThreadRunning() && ! messages->hasStopMessageBeenSent())
        messages->runDispatchLoopUntil (stepMs);

    // Without a display there are no more messages, but the unit still writes.
    waitForThreadToExit (-1);
    stopTimer();
    window.close();
    return status;
}

void FirmwareUpdater::run()
{
    const auto& data = image.GetData();
    status = info.LoadBinFile (unit, data.data(), (uint32_t) data.size());
}

void FirmwareUpdater::timerCallback() { progress += 1 / expectedDuration; }
