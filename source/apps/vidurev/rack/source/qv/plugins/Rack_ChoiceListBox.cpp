/*
 * Makes the list its own owner: choices go to rowChosen() in the derived class, keys on to the
 * popover.
 */
#include "plugins/Rack_ChoiceListBox.h"

Rack_ChoiceListBox::Rack_ChoiceListBox (Rack_Window& window, Rack_ListOwner& popoverToTell, EChannelArea a,
                                        int c, int s)
    : Rack_ListBox (window, *this, texts), Rack_ApplicationRef (window), Rack_MixerListener (window),
      popover (popoverToTell), area (a), channel (c), slot (s)
{
    // UpdateGUI() is still pure virtual here, so derived constructors have to fill the list.
    SetUpperCase (true);
}

void Rack_ChoiceListBox::SetChannelInfo (EChannelArea newArea, int newChannel, int newSlot)
{
    // All three change before the one refill, which never sees a mixture of old and new insert.
    area = newArea;
    channel = newChannel;
    slot = newSlot;
    UpdateGUI();
}

void Rack_ChoiceListBox::selectedRowsChanged (Rack_ListBox*, bool byKeyboard) { rowChosen (byKeyboard); }

void Rack_ChoiceListBox::listBoxItemClickedWhenSelected (Rack_ListBox*, int) { rowChosen (false); }

bool Rack_ChoiceListBox::listKeyPressed (Rack_ListBox*, const juce::KeyPress& key)
{
    return popover.listKeyPressed (this, key);
}

void Rack_ChoiceListBox::showTexts (std::vector<juce::String> newTexts, int selected)
{
    texts = std::move (newTexts);
    ShowRows (selected);
}
