#pragma once

#include "vocabulary/Vocabulary.h"

/** One send of a channel: the bus it feeds and the properties that belong to it. */
struct ChannelSend
{
    unsigned bus; ///< bus number of the DSP mixer; 0 is the main mix
    DMixer::Property level;
    DMixer::Property tapered;
    DMixer::Property pan;
    DMixer::Property bypass;
    DMixer::Property postFaderOverride;
    DMixer::Property mixerPostFader; ///< the mixer's switch, which holds while the override is -1
};

/** The sends of an input in the order in which they are pushed and metered. Aux buses have the cue sends
    only. */
enum EChannelSend : int
{
    kSendAux1,
    kSendAux2,
    kSendCue1,
    kSendCue2,
    kSendCue3,
    kSendCue4,
    kNumChannelSends
};

inline constexpr ChannelSend kChannelSends[kNumChannelSends] = {
    { 3, kPropAux1SendLevel, kPropAux1SendLevelTapered, kPropAux1PanPosition, kPropAux1Bypass,
      kPropAux1SendPostFaderOverride, kPropAux1SendPostFader },
    { 4, kPropAux2SendLevel, kPropAux2SendLevelTapered, kPropAux2PanPosition, kPropAux2Bypass,
      kPropAux2SendPostFaderOverride, kPropAux2SendPostFader },
    { 1, kPropHP1SendLevel, kPropHP1SendLevelTapered, kPropHP1PanPosition, kPropHP1Bypass,
      kPropHP1SendPostFaderOverride, kPropHP1SendPostFader },
    { 2, kPropHP2SendLevel, kPropHP2SendLevelTapered, kPropHP2PanPosition, kPropHP2Bypass,
      kPropHP2SendPostFaderOverride, kPropHP2SendPostFader },
    { 5, kPropHP3SendLevel, kPropHP3SendLevelTapered, kPropHP3PanPosition, kPropHP3Bypass,
      kPropHP3SendPostFaderOverride, kPropHP3SendPostFader },
    { 6, kPropHP4SendLevel, kPropHP4SendLevelTapered, kPropHP4PanPosition, kPropHP4Bypass,
      kPropHP4SendPostFaderOverride, kPropHP4SendPostFader },
};

/** What a property is to the send that has it. */
struct SendProperty
{
    enum Role
    {
        none,
        level,
        tapered,
        pan,
        bypass,
        postFaderOverride
    };

    int send = -1;
    Role role = none;

    /** Role `none` for a property that belongs to no send. */
    static constexpr SendProperty Find (DMixer::Property property)
    {
        for (int i = 0; i < kNumChannelSends; ++i)
        {
            const auto& send = kChannelSends[i];
            const DMixer::Property owned[] = { send.level, send.tapered, send.pan, send.bypass,
                                               send.postFaderOverride };
            for (int role = 0; role < 5; ++role)
                if (owned[role] == property)
                    return { i, static_cast<Role> (role + 1) };
        }
        return {};
    }
};

/** Whether a property of a mixer decides where its channels tap a send. */
constexpr bool isMixerPostFaderSwitch (DMixer::Property property)
{
    for (const auto& send : kChannelSends)
        if (send.mixerPostFader == property)
            return true;
    return false;
}
