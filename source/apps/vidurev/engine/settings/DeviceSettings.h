#pragma once

#include "engine/settings/HardwareIds.h"

#include <map>
#include <tuple>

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

    /** Whether some section holds settings of more units than that. */
    bool hasTooManyDevices (int max) const;

    /** Drops all other units from the sections that hold too many. */
    void prune (int max, const HardwareIds::Set& keep);

private:
    /** Settings by unit and place. The unit comes first in every key. */
    template <typename Value, typename... Place>
    struct Section
    {
        std::map<std::tuple<std::uint64_t, Place...>, Value> entries;
        bool changed = false;

        void set (Value value, std::uint64_t id, Place... place)
        {
            entries[{ id, place... }] = value;
            changed = true;
        }

        Value get (Value fallback, std::uint64_t id, Place... place) const
        {
            const auto found = entries.find ({ id, place... });
            return found != entries.end() ? found->second : fallback;
        }
    };

    template <typename Self, typename Function>
    static void forEachSection (Self& self, Function&& function)
    {
        function (self.pads);
        function (self.fixedLineModes);
        function (self.opticalInputs);
        function (self.channelNames);
        function (self.opticalOutputs);
    }

    Section<bool, bool, int> pads; ///< by direction and channel
    Section<bool, int> fixedLineModes;
    Section<unsigned> opticalInputs;
    Section<unsigned> opticalOutputs;
    Section<juce::String, int, bool> channelNames; ///< by channel and whether it is the stereo name
};
