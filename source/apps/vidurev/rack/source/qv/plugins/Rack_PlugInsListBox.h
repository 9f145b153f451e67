#pragma once

#include "plugins/Rack_ChoiceListBox.h"
#include "widgets/Rack_ListBoxRow.h"
#include "widgets/Rack_TextButton.h"

/** All plug-ins of the mixer with their icons and names. Each can be hidden from the lists to choose from, and has a page
    on the web. The table follows the mixer while it can be seen. */
class Rack_PlugInsListBox : protected Rack_ListTexts,
                            public Rack_ListBox,
                            public Rack_ListOwner,
                            public Rack_ApplicationRef,
                            public Rack_MixerListener,
                            private juce::Timer
{
public:
    explicit Rack_PlugInsListBox (Rack_Window&);

    void UpdateGUI();
    /** False for a row that there isn't. */
    bool IsVisiblePlugIn (int row);
    void ShowHidePlugIn (int row);
    void ShowPlugInInfo (int row);

    using Rack_ListBox::selectedRowsChanged;
    void selectedRowsChanged (Rack_ListBox*, bool) override {}
    bool getRowImage (Rack_ListBox*, int row, bool selected, juce::Image*&) override;
    void paintListBoxItem (int row, juce::Graphics&, int width, int height, bool selected) override;
    juce::Component* refreshComponentForRow (int row, bool selected, juce::Component* existing) override;
    void visibilityChanged() override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void PlugInListChanged() override { isDirty = true; }
    void PlugInNameChanged (int) override { isDirty = true; }
    void PlugInCategoriesChanged (juce::String) override { isDirty = true; }

private:
    juce::String getName (int row) const;
    void timerCallback() override;

    bool isDirty = true;
};

/** A row of that table, with its two buttons. */
class Rack_PlugInListBoxRow : public Rack_ListBoxRow, private juce::Button::Listener
{
public:
    Rack_PlugInListBoxRow (Rack_PlugInsListBox&, int row, bool selected);

    void retarget (int row, bool selected);
    void UpdateButtons();
    void resized() override;

private:
    void buttonClicked (juce::Button*) override;

    Rack_PlugInsListBox& table;
    int tableRow;
    Rack_TextButton hide{ "HIDE", nullptr }, info{ "INFO", nullptr };
};
