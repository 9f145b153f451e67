/*
 * Sends each preset request to one of two sets of mixer calls: isStrip() selects those for the
 * channel strip, otherwise those for the plug-in at the insert.
 */
#include "settings/PresetPlace.h"

#include "client/MxClnt_Mixer.h"

juce::String PresetPlace::getOwnerName (MxClnt_Mixer& mixer) const
{
    return isStrip() ? "Channel Strip" : mixer.GetEffectName (area, channel, insert, false);
}

void PresetPlace::getPresets (MxClnt_Mixer& mixer, MxClnt_FileList& list) const
{
    // The strip's list is requested without area or channel; a plug-in's depends on its place.
    if (isStrip())
        mixer.GetChannelStripPresets (list);
    else
        mixer.GetPlugInPresets (area, channel, insert, list);
}

juce::String PresetPlace::getCurrent (MxClnt_Mixer& mixer) const
{
    return isStrip() ? mixer.GetChannelPreset (area, channel) : mixer.GetEffectPreset (area, channel, insert);
}

void PresetPlace::load (MxClnt_Mixer& mixer, const juce::String& path) const
{
    if (isStrip())
        mixer.SetChannelPreset (area, channel, path);
    else
        mixer.SetEffectPreset (area, channel, insert, path);
}

juce::String PresetPlace::makePath (const juce::String& folder, const juce::String& name)
{
    // "Bass" and "Warm" make "Bass/Warm"; an empty folder adds no slash.
    return folder.isEmpty() ? name : folder + "/" + name;
}
