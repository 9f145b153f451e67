#pragma once

#include "client/MxClnt_DataBroadcaster.h"

/** Saves, lists and orders the presets of plug-ins and channel strips. The mixer keeps them; after every change the
    list is asked for again. */
class MxClnt_Presets : public MxClnt_DataBroadcaster
{
public:
    using MxClnt_DataBroadcaster::MxClnt_DataBroadcaster;
    using MxClnt_PlugInData::GetPlugInPresets;
    using MxClnt_PlugInData::RefreshPlugInPresets;

    void SaveAsPreset (EChannelArea area, int channel, int insert, const String& presetName);
    void SaveAsChannelStrip (EChannelArea area, int channel, const String& presetName);
    void DeletePlugInPreset (const String& plugInName, const String& presetName);
    void RenamePlugInPreset (const String& plugInName, const String& from, const String& to);
    void MovePlugInPreset (const String& plugInName, const String& from, const String& to)
    {
        RenamePlugInPreset (plugInName, from, to);
    }
    void NewPresetFolder (const String& plugInName, const String& folder);
    void DeletePresetFolder (const String& plugInName, const String& folder);

    void RefreshPlugInPresets (EChannelArea area, int channel, int insert);
    void GetPlugInPresets (EChannelArea area, int channel, int insert, MxClnt_FileList& list);
    void GetChannelStripPresets (MxClnt_FileList& list) { GetPlugInPresets (cChannelStrip, list); }
    /** Paths differ in more than upper and lower case: one that exists is handed back as it is stored. */
    bool PlugInPresetPathExists (const String& plugInName, String& path, bool& isLocked) const;

private:
    /** The property that a folder's command names the plug-in by; empty for a plug-in that isn't there. */
    String getPresetPath (const String& plugInName) const;
};
