#pragma once

#include "settings/PresetPlace.h"
#include "settings/Rack_FileListBox.h"

/** What both lists of presets share: whose presets they show, and when those change. */
class Rack_PresetListBase : public Rack_FileListBox
{
public:
    Rack_PresetListBase (Rack_Window&, Rack_ListOwner&, EChannelArea, int channel, int insert);

    /** Insert -1 is the channel strip. */
    void SetInsert (int insert) { SetChannelInfo (place.area, place.channel, insert); }
    void SetChannelInfo (EChannelArea, int channel, int insert);

    virtual void UpdateGUI() = 0;

    bool hasLockedColumn (Rack_ListBox*) override { return true; }

    void RegisterMixerCallbackMethods() override;
    void InsertChanged (EChannelArea, int channel, int insert) override;
    void EffectPresetChanged (EChannelArea, int channel, int insert) override;
    void PlugInPresetsChanged (juce::String plugIn) override;

protected:
    /** It now shows the presets of something else. */
    virtual void placeChanged() = 0;

    PresetPlace place;
};

/** The folders of presets, and the presets that lie in none. A click on a preset loads it. */
class Rack_PresetListBox : public Rack_PresetListBase
{
public:
    Rack_PresetListBox (Rack_Window&, Rack_ListOwner&, EChannelArea, int channel, int insert);

    /** One of them at most isn't empty. */
    const juce::String& GetSelectedFolder() const { return selectedFolder; }
    const juce::String& GetSelectedPreset() const { return selectedPreset; }
    void Select (const juce::String& folder, const juce::String& preset);

    /** Loads the selected one. */
    void SetPreset();
    void UpdateGUI() override;

    bool getRowDrawable (Rack_ListBox*, int row, bool selected, juce::Drawable*&, int& inset) override;
    bool shouldShowRevealIcon (Rack_ListBox*, int row) override;

protected:
    void rowChosen (int row) override;
    void placeChanged() override { Select ({}, {}); }

private:
    juce::String selectedFolder, selectedPreset;
};

/** The presets of one folder. */
class Rack_SubPresetListBox : public Rack_PresetListBase
{
public:
    Rack_SubPresetListBox (Rack_Window&, Rack_ListOwner&, EChannelArea, int channel, int insert);

    void SetFolder (const juce::String&);
    const juce::String& GetFolder() const { return folder; }
    juce::String GetSubPreset() const { return getSelectedString(); }

    /** Loads the selected one. */
    void SetPreset();
    void UpdateGUI() override;

    bool getRowDrawable (Rack_ListBox*, int row, bool selected, juce::Drawable*&, int& inset) override;

protected:
    void rowChosen (int row) override;
    void placeChanged() override { SetFolder ({}); }

private:
    juce::String folder;
};
