#pragma once

#include "settings/PresetPlace.h"
#include "settings/Rack_FileOperations.h"

/** The panel of file operations for the presets of a plug-in or of channel strips. */
class Rack_PresetOperations : public Rack_FileOperations
{
public:
    using Rack_FileOperations::Rack_FileOperations;

    /** Insert -1 is the channel strip. */
    void SetChannelInfo (EChannelArea area, int channel, int insert) { place = { area, channel, insert }; }

    /** The name of the plug-in whose presets these are, also without the maker's prefix. */
    juce::String GetEffectName (bool forDisplay);

    void GetEntryInfo (bool& exists, bool& locked) override;
    void UpdateFolderListBox() override;
    void SavePreset (const juce::String& name) override;
    bool GetMovePresetInfo (juce::String& from, juce::String& to) override;
    void MovePreset() override;
    void DeletePreset() override;
    void DeleteFolder() override;
    void CreateNewFolder (const juce::String& name) override;

private:
    bool pathExists (juce::String& path, bool& locked);

    PresetPlace place;
};
