#pragma once

#include "client/MxClnt_Types.h"
#include "inserts/Rack_InsertSelectionOwner.h"
#include "widgets/Rack_ListOwner.h"
#include "widgets/Rack_Popover.h"
#include "window/Rack_MixerListener.h"

class Rack_Button;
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

/** Where a plug-in is chosen for a slot, and presets for a plug-in or a whole channel.

    Of a strip with five columns two are in view: categories and plug-ins on level 1, presets and their folders on level
    3. The first column, which is never in view, keeps the slot and whether it is being edited.
*/
class Rack_InsertPopover : public Rack_Popover,
                           public Rack_InsertSelectionOwner,
                           public Rack_ListOwner,
                           public juce::ChangeListener,
                           public Rack_MixerListener
{
public:
    enum EMode
    {
        kAssignPlugIn = 0,  ///< closes with the choice, and opens the plug-in
        kBrowsePlugIns = 1, ///< stays open
        kPlugInPresets = 2,
        kChannelPresets = 3 ///< of all plug-ins of the channel; the slot doesn't count
    };

    /** With kAssignPlugIn and slot -1 the plug-in goes to the first empty slot, to the first of all when none is empty.
        The listener may be null. */
    static Rack_InsertPopover* show (Rack_Window&, juce::Component* anchor, EAnchor, EMode, EChannelArea,
                                     int channel, int slot, Rack_PopoverListener*);

    Rack_InsertPopover (Rack_Window&, EMode, EChannelArea, int channel, int slot, Rack_PopoverListener*);
    ~Rack_InsertPopover() override;

    int GetLevel() const { return level; }
    void SetLevel (int);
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
    void ActiveChannelChanged (EChannelArea, int channel) override;
    void DeviceListChanged() override;
    void PlugInPresetsChanged (juce::String plugIn) override;
    void EffectPresetChanged (EChannelArea, int channel, int slot) override;

private:
    class Border;
    using Lists = std::vector<Rack_ListBox*>;

    juce::Point<int> getStandardSize() const;
    void InitializeLevel (EMode);
    void ResizedPopover (bool animate);
    void layOutColumns (int width, int height);
    void UpdateHeader();
    void tellPresetOperations();
    void plugInChosen();
    Rack_ListBox& getFocusedList();
    void giveFocus (Rack_ListBox&);

    int level = 1;
    const EChannelArea area;
    const int channel;
    int slot;
    juce::String lastPlugIn; ///< on the insert: choosing it again leads to its presets
    bool opensOnAssign = false, wasResizedByUser = false;
    juce::Component::SafePointer<Rack_ListBox> rememberedList;

    Rack_CalloutBoxHeader& header;
    Rack_Background& horizontalDivider;
    Rack_CalloutBoxHeader& footer;
    Rack_Button& back;
    juce::Component &viewport, &strip;
    Rack_InsertSelection* insertSelection = nullptr; ///< for the slots of a channel
    Rack_PreampSection* preampSection = nullptr;     ///< for that of a preamp
    Rack_CategoryListBox& categories;
    Rack_PlugInListBox& plugIns;
    Rack_PresetListBox& presets;
    Rack_SubPresetListBox& subPresets;
    std::array<Rack_StaticText*, 4> titles;
    std::array<Rack_Background*, 2> verticalDividers;
    Rack_PlugInOperationsView& plugInOperations;
    Rack_PresetOperationsView& presetOperations;
    std::unique_ptr<Border> border;
};
