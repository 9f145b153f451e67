#pragma once

#include "plugins/Rack_ChoiceListBox.h"

#include <set>

/** The plug-ins of one category. The one that is chosen goes onto the insert at once; with the keys, only that which
    Return takes, or on which the user rests. */
class Rack_PlugInListBox : public Rack_ChoiceListBox, private juce::Timer
{
public:
    Rack_PlugInListBox (Rack_Window&, Rack_ListOwner& popover, EChannelArea, int channel, int slot);

    void SetCategory (const juce::String&);
    /** The category in which the insert's plug-in is found; the general one for an empty insert. */
    juce::String GetValidatePlugInCategory();

    void UpdateGUI() override;
    bool shouldShowRevealIcon (Rack_ListBox*, int row) override { return isRowSelected (row); }

    void selectedRowTaken (Rack_ListBox*) override;
    bool keyPressed (const juce::KeyPress&) override;
    bool keyStateChanged (bool isKeyDown) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void PlugInCategoriesChanged (juce::String plugIn) override;
    void InsertChanged (EChannelArea, int channel, int slot) override;

private:
    void rowChosen (bool byKeyboard) override;
    void loadSelected();
    void timerCallback() override;

    juce::String category = "All";
    std::vector<juce::String> fullNames; ///< by row
    std::set<int> heldKeys;              ///< cursor keys whose release will count
    bool isNavigating = false;
};
