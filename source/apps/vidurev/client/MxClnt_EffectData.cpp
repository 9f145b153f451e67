/*
 * Answers what sits in a channel's inserts from the copied names and instance numbers, looked up
 * by area, channel and insert, while the number of inserts comes from the mixer's paths.
 */
#include "client/MxClnt_EffectData.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Paths.h"
#include "shared/ZTPlugInInstance.h"

namespace
{
constexpr auto cMakerPrefix = "ZTK ";
}

MxClnt_EffectData::MxClnt_EffectData (ZTClnt_ValueOwner& o, MxClnt_Application& app) : owner (o), refs (app)
{
}

int MxClnt_EffectData::GetNumInserts (EChannelArea area, int channel, ENumInserts which) const
{
    return refs.GetMixerPaths()->GetNumInserts (area, channel, which);
}

bool MxClnt_EffectData::HasEffect (EChannelArea area, int channel, int insert)
{
    if (insert >= 0)
        return effectName.Get ({ { area, channel }, insert }).isNotEmpty();

    // For a negative insert the method asks itself about each shown insert in turn and stops at
    // the first filled one; a channel that shows none gives false.
    for (int i = 0; i < GetNumInserts (area, channel, kShownInserts); ++i)
        if (HasEffect (area, channel, i))
            return true;

    return false;
}

juce::String MxClnt_EffectData::GetEffectName (EChannelArea area, int channel, int insert, bool strip) const
{
    const auto& name = effectName.Get ({ { area, channel }, insert });
    return strip && name.startsWith (cMakerPrefix) ? name.replace (cMakerPrefix, "") : name;
}

juce::AudioPluginInstance* MxClnt_EffectData::GetEffectInstance (EChannelArea area, int channel,
                                                                 int insert) const
{
    // The stored number means something only in the process that holds the plug-in, so this test
    // must come before the lookup.
    if (! refs.GetMixerClient()->isSameProcessAsSocket())
        return nullptr;

    return ZTPlugInInstance::FromNumber (
        static_cast<std::uint64_t> (effectInstance.Get ({ { area, channel }, insert })));
}
