#pragma once

#include "engine/settings/UnitSection.h"

/** Settings that belong to one unit's channels and ports: pads, fixed line modes, optical port modes,
    channel names. */
class DeviceSettings
{
public:
    static constexpr unsigned noOpticalType = 12;

    bool getPad (std::uint64_t id, bool isOutput, int index, bool fallback) const;
    void setPad (std::uint64_t id, bool isOutput, int index, bool on);
    bool getFixedLineMode (std::uint64_t id, int index) const;
    void setFixedLineMode (std::uint64_t id, int index, bool on);
    unsigned getOpticalInput (std::uint64_t id) const;
    void setOpticalInput (std::uint64_t id, unsigned type);
    unsigned getOpticalOutput (std::uint64_t id) const;
    void setOpticalOutput (std::uint64_t id, unsigned type);
    juce::String getChannelName (std::uint64_t id, int channel, bool stereo) const;
    void setChannelName (std::uint64_t id, int channel, bool stereo, const juce::String&);

    void read (const juce::XmlElement& interfaceSettings);

    bool hasChanged() const;
    void clearChanged();

    /** The sections come in two parts, with the unit orders between them. */
    void writePadsAndLineModes (juce::XmlElement& interfaceSettings) const;
    void writeOpticalInputsAndNames (juce::XmlElement& interfaceSettings) const;
    void writeOpticalOutputs (juce::XmlElement& interfaceSettings) const;

    /** Drops all other units from the sections that hold too many. */
    void prune (int max, const HardwareIds::Set& keep);

    void copyUnit (const DeviceSettings&, std::uint64_t from, std::uint64_t to, UnitCopy);
    void forgetUnits (const UnitFilter&);

private:
    /** Calls the function with a pointer to each member that is a section. */
    template <typename Function>
    static void forEachSection (Function&& function)
    {
        function (&DeviceSettings::pads);
        function (&DeviceSettings::fixedLineModes);
        function (&DeviceSettings::opticalInputs);
        function (&DeviceSettings::channelNames);
        function (&DeviceSettings::opticalOutputs);
    }

    UnitSection<bool, bool, int> pads; ///< by direction and channel
    UnitSection<bool, int> fixedLineModes;
    UnitSection<unsigned> opticalInputs;
    UnitSection<unsigned> opticalOutputs;
    UnitSection<juce::String, int, bool> channelNames; ///< by channel and whether it is the stereo name
};
