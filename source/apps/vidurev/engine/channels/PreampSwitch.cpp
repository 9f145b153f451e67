#include "engine/channels/PreampSwitch.h"

#include "engine/channels/ChannelMath.h"

#include <utility>

namespace
{
/** The DSP needs this long to switch a model in or out. */
constexpr int switchMs = 80;

/** The DSP needs this long to take the gain back. */
constexpr int gainFallMs = 80;

double now() { return juce::Time::getMillisecondCounterHiRes(); }
} // namespace

void PreampSwitch::gainWasSent (int step)
{
    if (step > ChannelMath::preampGainCode (0, true))
        gainDown.reset();
    else if (! gainDown)
        gainDown = now() + gainFallMs;
}

bool PreampSwitch::isGainFalling() const { return gainDown && now() < *gainDown; }

void PreampSwitch::wasSent (bool isModelOn)
{
    if (std::exchange (modelInUnit, isModelOn) != isModelOn)
        switchEnd = now() + switchMs;
}

bool PreampSwitch::isSwitching() const { return now() < switchEnd; }
