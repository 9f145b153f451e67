/*
 * Stands between a list box and its real owner: the list reports to this object, which lets
 * rowChosen() act first and then passes the event on.
 */
#include "settings/Rack_FileListBox.h"

Rack_FileListBox::Rack_FileListBox (Rack_Window& window, Rack_ListOwner& o)
    : Rack_ListBox (window, *this, names), Rack_ApplicationRef (window), Rack_MixerListener (window),
      realOwner (o)
{
}

void Rack_FileListBox::selectedRowsChanged (Rack_ListBox*, bool byKeyboard)
{
    // rowChosen() may lead to this list being deleted; the pointer is then null and no member is
    // touched afterwards.
    const SafePointer<Rack_FileListBox> self (this);
    rowChosen (getSelectedRow());
    if (self != nullptr)
        realOwner.selectedRowsChanged (this, byKeyboard);
}

void Rack_FileListBox::listBoxItemClickedWhenSelected (Rack_ListBox* list, int)
{
    selectedRowsChanged (list, false);
}

bool Rack_FileListBox::listKeyPressed (Rack_ListBox*, const juce::KeyPress& key)
{
    return realOwner.listKeyPressed (this, key);
}

bool Rack_FileListBox::isLocked (Rack_ListBox*, int row)
{
    return row >= 0 && row < (int) locked.size() && locked[(size_t) row];
}
