#pragma once

#include "engine/channels/IOTypes.h"

#include "ZTToolkit.h"

#include <vector>

struct MixerModel;

/**
    The factory state of a model: the channels of its one mixer. The rest of the session follows from the
    kinds of the channels and is the same for all models.

    Channels stand in runs: names, hardware numbers and places in the mixer count up together.
*/
struct FactorySession
{
    enum EnabledByUser
    {
        enabled,
        disabled,
        notStated
    };

    struct Inputs
    {
        const char* firstName;
        int count;
        DMixer::IOType type;
        int firstHardwareInput;
        EnabledByUser enabledByUser = enabled;
        int firstPlace = -1; ///< -1: right after the channels before
    };

    struct Outputs
    {
        const char* firstName;
        int count;
        DMixer::IOType type;
        int firstSyncOut; ///< stereo outputs have two each
        int mixInSource = 0;
    };

    std::vector<Inputs> inputs;
    std::vector<Outputs> outputs;

    int treeVersion = 3;
    int mixerVersion = 2;
    int auxBuses = 2;
    int insertsPerInput = 4;
    bool converterMode = false;     ///< the root carries the converter mode
    bool virtualSoundCheck = false; ///< and the virtual sound check
    bool integratedPreamps = false; ///< preamp inputs carry an empty custom preamp
    bool auxDestinations = false;   ///< aux buses carry the destination of their direct output
};

/** The complete session document of a model. */
juce::String WriteFactorySession (const MixerModel&, int mixerTypeId);

/** The name of a channel in a run: "ADAT 5" is 4 after "ADAT 1", "MON R" is 1 after "MON L". */
juce::String ChannelNameInRun (const char* firstName, int position);

namespace DefaultMixerResources
{
/** The talkback input, followed by its unused neighbour, that sessions from before talkback lack. The two
    elements have no common root, so parsing the text yields the talkback input. */
juce::String kelmoor_talkback_channels_xml();
} // namespace DefaultMixerResources
