/*
 * Keeps two lists of presets in step with one place in the mixer: the top level with its folders
 * and loose presets, and the contents of one folder. The shared base compares each callback with
 * its place and either calls placeChanged, which drops the selection or folder, or UpdateGUI,
 * which reads the presets again. UpdateGUI finds the row to highlight by name or path, so a
 * changed order of rows does no harm. Choosing a preset loads it through the place, while choosing
 * a folder at the top level only selects it.
 */
#include "settings/Rack_PresetListBox.h"

#include "client/MxClnt_Mixer.h"
#include "paint/Rack_Images.h"

namespace
{
constexpr int folderInset = 6, fileInset = 12;
}

Rack_PresetListBase::Rack_PresetListBase (Rack_Window& window, Rack_ListOwner& owner, EChannelArea area,
                                          int channel, int insert)
    : Rack_FileListBox (window, owner), place{ area, channel, insert }
{
    SetUpperCase (true);
}

void Rack_PresetListBase::SetChannelInfo (EChannelArea area, int channel, int insert)
{
    const PresetPlace newPlace{ area, channel, insert };
    // Setting the same place again mustn't reach placeChanged, which would clear what is selected.
    if (place == newPlace)
        return;

    place = newPlace;
    placeChanged();
}

void Rack_PresetListBase::RegisterMixerCallbackMethods()
{
    for (const auto selector : { kInsertChanged, kPlugInPresetsChanged, kEffectPresetChanged })
        RegisterMixerCallback (selector);
}

void Rack_PresetListBase::InsertChanged (EChannelArea area, int channel, int insert)
{
    // Another plug-in may sit in the insert now, so names selected earlier no longer count. A mere
    // change of preset, below, keeps them and only refreshes.
    if (place == PresetPlace{ area, channel, insert })
        placeChanged();
}

void Rack_PresetListBase::EffectPresetChanged (EChannelArea area, int channel, int insert)
{
    if (place == PresetPlace{ area, channel, insert })
        UpdateGUI();
}

void Rack_PresetListBase::PlugInPresetsChanged (juce::String plugIn)
{
    // Presets belong to a plug-in and not to an insert, so lists for two inserts with the same
    // plug-in both refresh.
    if (plugIn == place.getOwnerName (*GetMixer()))
        UpdateGUI();
}

//======================================================================================================================
Rack_PresetListBox::Rack_PresetListBox (Rack_Window& window, Rack_ListOwner& owner, EChannelArea area,
                                        int channel, int insert)
    : Rack_PresetListBase (window, owner, area, channel, insert),
      selectedPreset (place.getCurrent (*GetMixer()))
{
    SetTextWhenEmpty ("No presets yet");
    // The base constructor can't do this, as UpdateGUI is still pure virtual there. Naming the
    // class makes plain that no further override is called from a constructor.
    Rack_PresetListBox::UpdateGUI();
}

void Rack_PresetListBox::Select (const juce::String& folder, const juce::String& preset)
{
    selectedFolder = folder;
    selectedPreset = preset;
    UpdateGUI();
}

void Rack_PresetListBox::UpdateGUI()
{
    place.getPresets (*GetMixer(), files);
    files.getTopFolder (names, locked);

    int row = -1;
    // A selected folder goes before a preset. With -1 left in row, no row is highlighted.
    if (selectedFolder.isNotEmpty())
        files.getFolderIndex (selectedFolder, row);
    else
        files.getFileIndex (selectedPreset, row);
    ShowRows (row);
}

void Rack_PresetListBox::rowChosen (int row)
{
    // A negative row leaves the selection as it was, and the UpdateGUI at the end highlights it
    // again.
    if (row >= 0)
    {
        const auto name = files.getName (row);
        const bool isFolder = files.isFolder (row);
        selectedFolder = isFolder ? name : juce::String();
        selectedPreset = isFolder ? juce::String() : name;
        if (! isFolder)
            SetPreset();
    }
    UpdateGUI();
}

void Rack_PresetListBox::SetPreset() { place.load (*GetMixer(), selectedPreset); }

bool Rack_PresetListBox::getRowDrawable (Rack_ListBox*, int row, bool, juce::Drawable*& drawable, int& inset)
{
    const bool isFolder = files.isFolder (row);
    drawable = Rack_Images::getDrawable (isFolder ? Rack_Resources::folder_svg : Rack_Resources::file_svg);
    inset = isFolder ? folderInset : fileInset;
    return true;
}

bool Rack_PresetListBox::shouldShowRevealIcon (Rack_ListBox*, int row) { return files.isFolder (row); }

//======================================================================================================================
Rack_SubPresetListBox::Rack_SubPresetListBox (Rack_Window& window, Rack_ListOwner& owner, EChannelArea area,
                                              int channel, int insert)
    : Rack_PresetListBase (window, owner, area, channel, insert)
{
    Rack_SubPresetListBox::UpdateGUI();
}

void Rack_SubPresetListBox::SetFolder (const juce::String& name)
{
    folder = name;
    UpdateGUI();
}

void Rack_SubPresetListBox::UpdateGUI()
{
    // If the folder is empty or no longer exists, nothing fills these below, and the list must not
    // keep the rows of the former folder.
    names.clear();
    locked.clear();
    place.getPresets (*GetMixer(), files);

    int index = -1;
    if (files.getFolderIndex (folder, index))
        files.getFolderFiles (index, names, locked);

    const auto current = place.getCurrent (*GetMixer());
    // Searches from the end for the preset now loaded. With A, B and C in the folder and B loaded,
    // row goes from 2 to 1 and stops. It ends at -1 if the loaded one lies elsewhere, and an empty
    // folder starts there, so names isn't indexed.
    int row = (int) names.size() - 1;
    while (row >= 0 && PresetPlace::makePath (folder, names[(size_t) row]) != current)
        --row;
    ShowRows (row);
}

void Rack_SubPresetListBox::SetPreset()
{
    // With no row selected there is no name, and nothing is loaded.
    if (const auto name = GetSubPreset(); name.isNotEmpty())
        place.load (*GetMixer(), PresetPlace::makePath (folder, name));
}

void Rack_SubPresetListBox::rowChosen (int)
{
    // The load comes first because UpdateGUI highlights what the mixer reports as current, not the
    // row that was clicked.
    SetPreset();
    UpdateGUI();
}

bool Rack_SubPresetListBox::getRowDrawable (Rack_ListBox*, int, bool, juce::Drawable*& drawable, int& inset)
{
    drawable = Rack_Images::getDrawable (Rack_Resources::file_svg);
    inset = fileInset;
    return true;
}
