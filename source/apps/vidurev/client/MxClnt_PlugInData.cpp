/*
 * Answers questions about plug-ins by their name, from maps held in memory. Categories and remote
 * pages are kept as comma-separated text and split on each call. Presets take two steps:
 * GetPlugInPresets hands out the files held so far and asks the mixer client again, and
 * ParsePlugInPresets stores what came and tells whether it differs.
 */
#include "client/MxClnt_PlugInData.h"

#include "client/MxClnt_Client.h"

namespace
{
// Items aren't trimmed: "a, b" gives "a" and " b".
void split (const juce::String& text, std::vector<juce::String>& items)
{
    items.clear();

    for (auto& item : juce::StringArray::fromTokens (text, ",", {}))
        items.push_back (item);
}
} // namespace

MxClnt_PlugInData::MxClnt_PlugInData (ZTClnt_ValueOwner& o, MxClnt_Application& app) : owner (o), refs (app)
{
}

int MxClnt_PlugInData::GetPlugInNameIndex (const String& name) const
{
    const auto found = plugInNameIndex.find (name);
    return found != plugInNameIndex.end() ? found->second : -1;
}

void MxClnt_PlugInData::GetShortPlugInNames (const String& name, std::vector<String>& names) const
{
    const auto* known = shortPlugInNames.GetPossibleValues (name);
    // An unknown name empties the caller's list, so nothing of an earlier call stays in it.
    names = known != nullptr ? *known : std::vector<String>();
}

void MxClnt_PlugInData::SetShortPlugInNames (const String& name, const std::vector<String>& names)
{
    shortPlugInNames.SetPossibleValues (name, names);
}

void MxClnt_PlugInData::GetPlugInCategories (const String& name, std::vector<String>& categories) const
{
    split (plugInCategories.Get (name), categories);
}

void MxClnt_PlugInData::GetPlugInRemoteGUIs (const String& name, std::vector<String>& pages) const
{
    split (plugInRemoteGUI.Get (name), pages);
}

//======================================================================================================================

void MxClnt_PlugInData::GetPlugInPresets (const String& name, MxClnt_FileList& list)
{
    const auto found = presetFiles.find (name);
    list.setFiles (found != presetFiles.end() ? found->second : std::vector<MxClnt_File>());
    RefreshPlugInPresets (name);
}

void MxClnt_PlugInData::RefreshPlugInPresets (const String& name)
{
    if (name.isNotEmpty())
        refs.GetMixerClient()->GetPlugInPresets (name == cChannelStrip ? -1 : GetPlugInNameIndex (name));
}

bool MxClnt_PlugInData::ParsePlugInPresets (const String& name, const juce::var& data)
{
    std::vector<MxClnt_File> files;
    MxClnt_FileList::ParseFilesAndFolders (data["values"], {}, files);
    const auto [entry, isNew] = presetFiles.try_emplace (name);

    // A name's first answer counts as a change even without files, as try_emplace has only just
    // made its empty entry.
    if (! isNew && MxClnt_FileList::FilesAndFoldersAreEqual (entry->second, files))
        return false;

    entry->second = std::move (files);
    return true;
}
