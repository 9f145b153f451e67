/*
 * Turns preset operations into root commands for the mixer, then asks for the plug-in's list again
 * without waiting for a result. Calls that name an insert are first resolved to the name of the
 * effect in it, since presets are kept by plug-in name. Folder commands need a property path
 * instead, which getPresetPath() supplies. Lookups read presetFiles, the list as last known here.
 */
#include "client/MxClnt_Presets.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Paths.h"
#include "client/MxClnt_PropertyName.h"

void MxClnt_Presets::SaveAsPreset (EChannelArea area, int channel, int insert, const String& presetName)
{
    GetMixerClient()->PostRootCommand ("SaveAsPreset",
                                       { { "pluginName", GetEffectName (area, channel, insert, false) },
                                         { "path", GetMixerPaths()->GetInsertPath (area, channel, insert) },
                                         { "presetName", presetName } });
    RefreshPlugInPresets (area, channel, insert);
}

void MxClnt_Presets::SaveAsChannelStrip (EChannelArea area, int channel, const String& presetName)
{
    String path;

    // Callers have to pass an input or an aux: for another area the path stays empty.
    if (area == kAreaInput)
        path = GetMixerPaths()->GetInputPath (channel);
    else if (area == kAreaAux)
        path = GetMixerPaths()->GetAuxPath (channel);

    GetMixerClient()->PostRootCommand (
        "SaveAsPreset", { { "pluginName", cChannelStrip }, { "path", path }, { "presetName", presetName } });
    RefreshPlugInPresets (cChannelStrip);
}

void MxClnt_Presets::DeletePlugInPreset (const String& plugInName, const String& presetName)
{
    GetMixerClient()->PostRootCommand ("DeletePreset",
                                       { { "pluginName", plugInName }, { "presetName", presetName } });
    RefreshPlugInPresets (plugInName);
}

void MxClnt_Presets::RenamePlugInPreset (const String& plugInName, const String& from, const String& to)
{
    // The command is a move, which is why MovePlugInPreset() can simply forward to this method.
    GetMixerClient()->PostRootCommand (
        "MovePreset", { { "pluginName", plugInName }, { "origPresetName", from }, { "newPresetName", to } });
    RefreshPlugInPresets (plugInName);
}

//======================================================================================================================

juce::String MxClnt_Presets::getPresetPath (const String& plugInName) const
{
    const auto property = MxClnt_PropertyName (DMixer::kPropPreset);

    if (const auto index = GetPlugInNameIndex (plugInName); index >= 0)
        return GetMixerPaths()->GetPlugInPropertyPath (index, property);

    // A channel strip without a catalogue index is reached through the preset property of input 0,
    // whichever channel is meant. Other unknown names give an empty path, on which the folder
    // methods return before sending.
    return plugInName == cChannelStrip ? GetMixerPaths()->GetInputPropertyPath (0, property) : String();
}

void MxClnt_Presets::NewPresetFolder (const String& plugInName, const String& folder)
{
    const auto path = getPresetPath (plugInName);

    if (path.isEmpty())
        return;

    GetMixerClient()->PostRootCommand ("NewFolder", { { "path", path }, { "folder", folder } });
    RefreshPlugInPresets (plugInName);

    // Shows the new folder before the mixer's list arrives. Using find() avoids creating an empty
    // list for a plug-in whose presets aren't known yet.
    if (const auto found = presetFiles.find (plugInName); found != presetFiles.end())
    {
        auto& files = found->second;
        const MxClnt_File entry (folder + juce::File::getSeparatorString(), true, false);
        // Goes before the first greater path, which keeps an ascending list in order: "Drums"
        // lands between "Bass" and "Vocals". Without a greater path it goes to the end.
        files.insert (std::find_if (files.begin(), files.end(),
                                    [&entry] (auto& file) { return file.path > entry.path; }),
                      entry);
    }
}

void MxClnt_Presets::DeletePresetFolder (const String& plugInName, const String& folder)
{
    const auto path = getPresetPath (plugInName);

    if (path.isEmpty())
        return;

    // The local list keeps the folder until a new one is parsed.
    GetMixerClient()->PostRootCommand ("DeleteFolder", { { "path", path }, { "folder", folder } });
    RefreshPlugInPresets (plugInName);
}

//======================================================================================================================

void MxClnt_Presets::RefreshPlugInPresets (EChannelArea area, int channel, int insert)
{
    RefreshPlugInPresets (GetEffectName (area, channel, insert, false));
}

void MxClnt_Presets::GetPlugInPresets (EChannelArea area, int channel, int insert, MxClnt_FileList& list)
{
    GetPlugInPresets (GetEffectName (area, channel, insert, false), list);
}

bool MxClnt_Presets::PlugInPresetPathExists (const String& plugInName, String& path, bool& isLocked) const
{
    const auto found = presetFiles.find (plugInName);

    if (found == presetFiles.end())
        return false;

    // Compares without regard to case but hands back the stored spelling. Without a match, path
    // and isLocked stay as the caller set them.
    for (auto& file : found->second)
        if (file.path.toUpperCase() == path.toUpperCase())
        {
            path = file.path;
            isLocked = file.isLocked;
            return true;
        }

    return false;
}
