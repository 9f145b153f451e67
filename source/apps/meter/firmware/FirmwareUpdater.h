#pragma once

#include "meter/firmware/DeviceCache.h"
#include "meter/firmware/FirmwareImage.h"

/** One firmware image and one unit: whether it is for the unit, how the two versions compare, and the update itself. */
class FirmwareUpdater : private juce::Thread, private juce::Timer
{
public:
    /** The driver information must allow units whose firmware doesn't match the driver. All must outlive this. */
    FirmwareUpdater (CZTK2Info&, int unit, const FirmwareImage&, const DeviceCache&, int mode);
    ~FirmwareUpdater() override;

    /** Whether the image is for the unit as it is connected now. */
    static bool IsFor (CZTK2Info&, int unit, const FirmwareImage&, int mode);

    /** Loads the image into the unit and answers the driver's status. A window shows the progress, and nothing closes
        it before the unit is done. */
    int DownloadFirmware (const juce::String& deviceName, bool isUnpluggedAfterwards);

    bool applies = false; ///< the image is for this unit, and nobody has dealt with it yet
    bool newer = false;   ///< than what the unit runs; a conversion always is
    bool older = false;
    bool major = false;            ///< by the first number of the version
    bool disablesFireWire = false; ///< by which the unit is connected

private:
    void run() override;
    void timerCallback() override;

    CZTK2Info& info;
    const int unit;
    const FirmwareImage& image;

    const double expectedDuration; ///< in steps of the progress bar
    double progress = 0;
    std::atomic<int> status{ 0 };
};
