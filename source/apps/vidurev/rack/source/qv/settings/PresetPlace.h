#pragma once

#include "client/MxClnt_Types.h"
#include "ZTToolkit.h"

class MxClnt_FileList;
class MxClnt_Mixer;

/** What presets are for: the plug-in of an insert, or, with insert -1, a whole channel strip. */
struct PresetPlace
{
    EChannelArea area = kNoArea;
    int channel = 0, insert = 0;

    bool isStrip() const { return insert < 0; }
    bool operator== (const PresetPlace& o) const
    {
        return area == o.area && channel == o.channel && insert == o.insert;
    }

    /** The name under which the mixer keeps these presets; empty without a plug-in. */
    juce::String getOwnerName (MxClnt_Mixer&) const;
    void getPresets (MxClnt_Mixer&, MxClnt_FileList&) const;

    /** Presets are named by their path: "Name" or "Folder/Name". */
    juce::String getCurrent (MxClnt_Mixer&) const;
    void load (MxClnt_Mixer&, const juce::String& path) const;

    static juce::String makePath (const juce::String& folder, const juce::String& name);
};
