#pragma once

#include "library/IZTK2Driver.h"
#include "ZTToolkit.h"

class CZTK2Info;

/** Blinks the front-panel lights of one unit so that its user can tell it from the others. */
class IdentifyDevice
{
public:
    void SetZTK2Info (CZTK2Info*);

    /** Starts the sequence on a unit with a hardware id of its own; others are ignored. */
    void Identify (juce::uint64 hardwareId);

    /** Goes on with a running sequence; called on every fast tick. */
    void Do();

    /** Ends a running sequence and sets the lights at once. Answers whether the unit is there to show them. */
    ZTK2Status Test (juce::uint64 hardwareId, int mode);

private:
    /** Gives a unit its usual lights back in the middle of the sequence. */
    void Stop();

    int duration = 0; // ms
    int step = idle;
    juce::uint64 device = 0;
    juce::uint32 lastStep = 0;
    CZTK2Info* info = nullptr;

    static constexpr int idle = -1;
};
