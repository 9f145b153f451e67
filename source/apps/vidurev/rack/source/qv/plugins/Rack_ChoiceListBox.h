#pragma once

#include "client/MxClnt_Types.h"
#include "widgets/Rack_ListBox.h"
#include "window/Rack_ApplicationRef.h"
#include "window/Rack_MixerListener.h"

/** The texts of a list, which are there before the list itself is made. */
struct Rack_ListTexts
{
    std::vector<juce::String> texts;
};

/** A list in a popover that fills itself with what the mixer offers for one insert. It tells the popover what was chosen,
    and leaves the keys to it. */
class Rack_ChoiceListBox : protected Rack_ListTexts,
                           public Rack_ListBox,
                           public Rack_ListOwner,
                           public Rack_ApplicationRef,
                           public Rack_MixerListener
{
public:
    void SetInsert (int newSlot) { SetChannelInfo (area, channel, newSlot); }
    void SetChannelInfo (EChannelArea, int channel, int slot);

    /** Fills the list again. */
    virtual void UpdateGUI() = 0;

    using Rack_ListBox::listBoxItemClickedWhenSelected;
    using Rack_ListBox::selectedRowsChanged;
    void selectedRowsChanged (Rack_ListBox*, bool byKeyboard) override;
    void listBoxItemClickedWhenSelected (Rack_ListBox*, int row) override;
    bool listKeyPressed (Rack_ListBox*, const juce::KeyPress&) override;

protected:
    Rack_ChoiceListBox (Rack_Window&, Rack_ListOwner& popover, EChannelArea, int channel, int slot);

    /** The user has chosen another row, or the same one again. */
    virtual void rowChosen (bool byKeyboard) = 0;

    /** As ShowRows() does. */
    void showTexts (std::vector<juce::String>, int selected);

    bool isOwnInsert (EChannelArea a, int c, int s) const { return a == area && c == channel && s == slot; }

    Rack_ListOwner& popover;
    EChannelArea area;
    int channel, slot;
};
