#pragma once

#include <optional>

/** What a unit does at one microphone when a preamp model comes or goes: its gain falls, and its DSP switches. Both take their
    time, and while it switches it misses what it is sent. Each microphone of a pair has its own. */
class PreampSwitch
{
public:
    /** The unit was told this gain, in its own steps. */
    void gainWasSent (int step);
    /** Whether the last one was the lowest. */
    bool isGainTakenBack() const { return gainDown.has_value(); }
    bool isGainFalling() const;

    /** The unit was told whether a model takes the place of its own stage. */
    void wasSent (bool isModelOn);
    /** The unit may have become another one, with a gain of its own until it is sent all. */
    void forgetUnit()
    {
        modelInUnit.reset();
        unitNew = true;
    }
    bool isUnitNew() const { return unitNew; }
    bool isSwitching() const;

    /** Whether it has missed something, so that all is to be sent again. */
    bool isBehind() const { return behind; }
    void setBehind (bool isSo)
    {
        behind = isSo;
        unitNew = unitNew && isSo;
    }

private:
    // In milliseconds, as the toolkit counts them.
    std::optional<double> gainDown;
    double switchEnd = 0;

    std::optional<bool> modelInUnit; ///< as it was told last
    bool behind = false, unitNew = false;
};
