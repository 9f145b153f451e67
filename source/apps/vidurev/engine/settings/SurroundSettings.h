#pragma once

#include "engine/settings/SurroundModes.h"
#include "engine/settings/UnitSection.h"

#include <array>

/** The surround mode and the channel trims of each unit, and the trims in use: those of the master unit in
    the current mode.

    The trims in use go into the unit's table with storeTrims, so that trims made while the tree is being
    built don't get there.
*/
class SurroundSettings
{
public:
    /** The mode stored for a unit, stereo when there is none. */
    int getDeviceMode (std::uint64_t id) const;
    void setDeviceMode (std::uint64_t id, int mode);

    void resetTrims() { trims.fill (0.0f); }
    /** Puts the unit's trims of the mode in use, 0 where it has none. */
    void loadTrims (std::uint64_t id, int mode);
    void storeTrims (std::uint64_t id, int mode);

    float getTrim (unsigned channel) const { return channel < trims.size() ? trims[channel] : 0.0f; }
    void setTrim (unsigned channel, float dB);
    /** The largest trim in use, at least -10. */
    float getLargestTrim (int mode) const;

    /** Stereo without trims is what a unit has with nothing stored, and so it replaces nothing. */
    void copyUnit (const SurroundSettings&, std::uint64_t from, std::uint64_t to, UnitCopy);
    void forgetUnits (const UnitFilter&);

    void read (const juce::XmlElement& interfaceSettings, int currentMode, bool perDevice);
    void write (juce::XmlElement& interfaceSettings, std::uint64_t masterId, bool perDevice);

    bool hasChanged() const { return changed; }
    void clearChanged() { changed = false; }

    bool hasTooManyDevices (int max) const;
    void prune (int max, const HardwareIds::Set& keep);

private:
    struct SurroundParamsByMode
    {
        int mode;
        std::vector<float> trims; ///< one for each channel of the mode
    };

    struct SurroundParamsByDevice
    {
        std::uint64_t id;
        int mode;
        std::vector<SurroundParamsByMode> trimSets;
    };

    SurroundParamsByDevice* findDevice (std::uint64_t id);
    SurroundParamsByMode* findTrims (std::uint64_t id, int mode);
    void readTrim (const juce::XmlElement&, SurroundParamsByDevice&);
    void removeRepeatedDevices();

    std::vector<SurroundParamsByDevice> devices;
    std::array<float, kMaxSurroundChannels> trims{};
    bool changed = false;
};
