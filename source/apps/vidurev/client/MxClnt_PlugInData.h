#pragma once

#include "client/MxClnt_Application.h"
#include "client/MxClnt_FileList.h"
#include "client/MxClnt_ValueTable.h"
#include "client/ZTClnt_Values.h"

/** The catalogue of the plug-ins that the mixer can load, and their presets. The presets of whole channels are
    those of the plug-in "Channel Strip". */
class MxClnt_PlugInData
{
public:
    using String = juce::String;

    static constexpr auto cChannelStrip = "Channel Strip";

    MxClnt_PlugInData (ZTClnt_ValueOwner&, MxClnt_Application&);
    virtual ~MxClnt_PlugInData();

    String GetPlugInName (int index) const { return plugInName.Get (index); }
    /** -1 for a name that isn't in the catalogue. */
    int GetPlugInNameIndex (const String& name) const;

    /** Shorter names to show where there is little room. */
    void GetShortPlugInNames (const String& name, std::vector<String>& names) const;
    void SetShortPlugInNames (const String& name, const std::vector<String>& names);
    void ParseShortPlugInNames (int index, const juce::var& list)
    {
        plugInName.ParseValueStrings (index, list);
    }

    void GetPlugInCategories (const String& name, std::vector<String>& categories) const;
    void GetPlugInRemoteGUIs (const String& name, std::vector<String>& pages) const;
    /** Whether it models a preamp. */
    bool IsTandorPlugIn (const String& name) const { return plugInTandor.Get (name); }

    /** Gives the presets known so far and asks for news, which come with PlugInPresetsChanged(). */
    void GetPlugInPresets (const String& name, MxClnt_FileList& list);
    void RefreshPlugInPresets (const String& name);
    /** Returns whether the list is another than before. */
    virtual bool ParsePlugInPresets (const String& name, const juce::var& data);

protected:
    std::map<String, int> plugInNameIndex;
    std::map<String, std::vector<MxClnt_File>> presetFiles;

private:
    ZTClnt_ValueOwner& owner;
    MxClnt_ApplicationRef refs;

public:
    ZTClnt_Values<int, String> plugInName{ owner, kValuePlugInName, {} };
    ZTClnt_Values<String, String> shortPlugInNames{ owner, kValueSilent, {} };
    ZTClnt_Values<String, String> plugInCategories{ owner, kValuePlugInCategories, {} };
    ZTClnt_Values<String, bool> plugInTandor{ owner, kValuePlugInTandor, false };
    ZTClnt_Values<String, String> plugInRemoteGUI{ owner, kValuePlugInRemoteGUI, {} };
};
