#pragma once

#include "client/MxClnt_Types.h"
#include "inserts/Rack_InsertSelectionOwner.h"
#include "widgets/Rack_ListOwner.h"
#include "widgets/Rack_Popover.h"
#include "window/Rack_MixerListener.h"

class Rack_CalloutBoxHeader;
class Rack_CategoryListBox;
class Rack_InsertSelection;
class Rack_PlugInListBox;
class Rack_PlugInOperationsView;
class Rack_PreampSection;
class Rack_PresetListBox;
class Rack_PresetOperationsView;
class Rack_StaticText;
class Rack_SubPresetListBox;

/** Where a plug-in is chosen for a slot, and presets for a plug-in or a whole channel. Two columns are in view: categories
    and plug-ins, or presets and their folders. */
class Rack_InsertPopover : public Rack_Popover,
                           public Rack_InsertSelectionOwner,
                           public Rack_ListOwner,
                           public juce::ChangeListener,
                           public Rack_MixerListener
{
public:
    enum EMode
    {
        kAssignPlugIn = 0,  ///< closes with the choice and opens the plug-in
        kBrowsePlugIns = 1, ///< stays open
        kPlugInPresets = 2,
        kChannelPresets = 3, ///< of all plug-ins of the channel; the slot doesn't count
    };

    /** With kAssignPlugIn and slot -1, the plug-in goes to the first empty slot; to the first one when all are taken.
        The listener may be null. */
    static Rack_InsertPopover* show (Rack_Window&, juce::Component* anchor, EAnchor, EMode, EChannelArea,
                                     int channel, int slot, Rack_PopoverListener*);

    Rack_InsertPopover (Rack_Window&, EMode, EChannelArea, int channel, int slot, Rack_PopoverListener*);
    ~Rack_InsertPopover() override;

    void SetLevel (int);
    int GetLevel() const { return level; }
    void GoBack();
    bool CanGoBack() const;
    void SetInsert (int slot);
    bool Editing() const;

    //==================================================================================================================
    void UpdateGUI() override;
    void resized() override;
    void buttonClicked (juce::Button*) override;
    bool keyPressed (const juce::KeyPress&) override;

    void InsertSelectionChanged() override;
    void selectedRowsChanged (Rack_ListBox*, bool byKeyboard) override;
    bool listKeyPressed (Rack_ListBox*, const juce::KeyPress&) override;
    void changeListenerCallback (juce::ChangeBroadcaster*) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void InsertChanged (EChannelArea, int channel, int slot) override;

private:
    class Border;

    static int firstFreeSlot (Rack_Window&, EChannelArea, int channel);

    juce::Rectangle<int> getSizeForLevel() const;
    void InitializeLevel (EMode);
    void ResizedPopover (bool animate);
    void layOutColumns (int columnWidth, int height);
    void UpdateHeader();
    bool ShowPlugInOperations() const;
    bool ShowPresetOperations() const;
    void GrabKeyboardFocus (bool initial);
    void giveFocus (Rack_ListBox&);
    void plugInChosen();

    int level = 1;
    EChannelArea area;
    int channel, slot;
    juce::String lastPlugIn;
    bool openOnAssign = false, resizedByUser = false;
    juce::Component::SafePointer<Rack_ListBox> rememberedList;

    Rack_CalloutBoxHeader &header, &footer;
    Rack_Background &horizontalDivider, *verticalDividers[2];
    Rack_Button& back;
    juce::Component &viewport, &strip;
    Rack_InsertSelection* insertSelection = nullptr;
    Rack_PreampSection* preampSection = nullptr;
    Rack_CategoryListBox& categories;
    Rack_PlugInListBox& plugIns;
    Rack_PresetListBox& presets;
    Rack_SubPresetListBox& subPresets;
    std::vector<Rack_StaticText*> columnTitles;
    Rack_PlugInOperationsView& plugInOperations;
    Rack_PresetOperationsView& presetOperations;
    std::unique_ptr<Border> border;
};
