/*
 * Carries out saving, moving, deleting and making folders for the presets at one place, which must
 * be set through SetChannelInfo first. Each path is joined from a folder and a name, and the mixer
 * is told the plug-in by its full name. The inherited preset, fromFolder and targetFolder say what
 * is worked on; after a change they are brought up to date before the owner is called, since it
 * reads them back.
 */
#include "settings/Rack_PresetOperations.h"

#include "client/MxClnt_Mixer.h"

juce::String Rack_PresetOperations::GetEffectName (bool forDisplay)
{
    // For display "ZTK X" becomes "X". Calls to the mixer need the full name, so they pass false.
    const auto name = place.getOwnerName (*GetMixer());
    const juce::String prefix = "ZTK ";
    return forDisplay && name.startsWith (prefix) ? name.substring (prefix.length()) : name;
}

bool Rack_PresetOperations::pathExists (juce::String& path, bool& locked)
{
    locked = false;
    // An empty path doesn't exist and isn't asked about. The mixer gets path by reference, and
    // SavePreset goes on with what is in it afterwards.
    return path.isNotEmpty() && GetMixer()->PlugInPresetPathExists (GetEffectName (false), path, locked);
}

void Rack_PresetOperations::GetEntryInfo (bool& exists, bool& locked)
{
    exists = locked = false;
    auto path = GetTypedName();
    if (path.isEmpty())
        return;

    // A preset is looked for inside the target folder, a new folder by its bare name, as it lies
    // at the top. For the other functions both results stay false.
    if (GetFunction() == kFunctionSavePreset)
        path = PresetPlace::makePath (targetFolder, path);
    if (GetFunction() == kFunctionSavePreset || GetFunction() == kFunctionNewFolder)
        exists = pathExists (path, locked);
}

void Rack_PresetOperations::UpdateFolderListBox()
{
    place.getPresets (*GetMixer(), fileList);

    // The plug-in's own name comes first, ahead of the folders. Locked folders are left out, so
    // they can't be picked as a target.
    std::vector<juce::String> rows{ GetEffectName (true) };
    for (const auto& entry : fileList.getTopEntries())
        if (entry.isFolder && ! entry.isLocked)
            rows.push_back (entry.name);
    SetFolderRows (std::move (rows));
}

void Rack_PresetOperations::SavePreset (const juce::String& name)
{
    auto path = PresetPlace::makePath (targetFolder, name);
    bool locked = false;
    const bool replaces = pathExists (path, locked); // the file of that name, however it was typed
    if (place.isStrip())
        GetMixer()->SaveAsChannelStrip (place.area, place.channel, path);
    else
        GetMixer()->SaveAsPreset (place.area, place.channel, place.insert, path);

    // If "kick" was typed and the path found is "Drums/Kick", the name kept is "Kick". A path
    // without a slash is kept whole.
    preset =
        replaces ? path.fromLastOccurrenceOf ("/", false, false) : name; // the next SAVE means the same one
    owner.SetPreset();
}

void Rack_PresetOperations::CreateNewFolder (const juce::String& name)
{
    bool exists = false, locked = false;
    GetEntryInfo (exists, locked);
    if (! exists && ! locked)
        GetMixer()->NewPresetFolder (GetEffectName (false), name);
}

void Rack_PresetOperations::DeletePreset()
{
    GetMixer()->DeletePlugInPreset (GetEffectName (false), PresetPlace::makePath (fromFolder, preset));
}

void Rack_PresetOperations::DeleteFolder()
{
    GetMixer()->DeletePresetFolder (GetEffectName (false), targetFolder);
    // The folder is gone, so the owner must read back an empty name.
    targetFolder.clear();
    owner.SetPreset();
}

bool Rack_PresetOperations::GetMovePresetInfo (juce::String& from, juce::String& to)
{
    const auto name = GetTypedName();
    // A selected preset moves from "A/Kick" to "B/Kick", say; without one, the folder itself is
    // renamed. The result is true if something has the new path already, and MovePreset then does
    // nothing.
    from = IsPresetSelected() ? PresetPlace::makePath (fromFolder, preset) : targetFolder;
    to = IsPresetSelected() ? PresetPlace::makePath (targetFolder, name) : name;

    bool locked = false;
    return pathExists (to, locked);
}

void Rack_PresetOperations::MovePreset()
{
    juce::String from, to;
    if (GetMovePresetInfo (from, to))
        return;

    GetMixer()->RenamePlugInPreset (GetEffectName (false), from, to);
    if (! IsPresetSelected())
    {
        targetFolder = to;
        owner.SetPreset();
        return;
    }

    preset = GetTypedName();
    // The preset is loaded from its new path, and then the owner turns to the list it now lies in:
    // that of a folder, or the top level.
    place.load (*GetMixer(), to);
    if (targetFolder.isNotEmpty())
        owner.GetToSubPresets();
    else
        owner.GetToPresets();
}
