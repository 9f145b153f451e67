#pragma once

#include "ZTToolkit.h"

class Rack_ListBox;

/** Says what the rows of a list look like, and hears what is done with them. */
class Rack_ListOwner
{
public:
    virtual ~Rack_ListOwner() = default;

    virtual void selectedRowsChanged (Rack_ListBox*, bool byKeyboard) {}
    /** Return, on the selected row. Lists whose keys only look take it now. */
    virtual void selectedRowTaken (Rack_ListBox*) {}

    /** A picture before the text: answer true, with one of them. */
    virtual bool getRowImage (Rack_ListBox*, int row, bool selected, juce::Image*&) { return false; }
    virtual bool getRowDrawable (Rack_ListBox*, int row, bool selected, juce::Drawable*&, int& inset)
    {
        return false;
    }

    /** Every key comes here first; true when it was handled. */
    virtual bool listKeyPressed (Rack_ListBox*, const juce::KeyPress&) { return false; }

    virtual void listBoxItemClicked (Rack_ListBox*, int row) {}
    virtual void listBoxItemClickedWhenSelected (Rack_ListBox*, int row) {}
    virtual void listBoxItemDoubleClicked (Rack_ListBox*, int row) {}

    virtual bool getColourOverrides (Rack_ListBox*, int row, juce::Colour& background, juce::Colour& text)
    {
        return false;
    }
    virtual void focusGained (Rack_ListBox*) {}

    /** Whether there is a narrow column for locks at the left. */
    virtual bool hasLockedColumn (Rack_ListBox*) { return false; }
    virtual bool isLocked (Rack_ListBox*, int row) { return false; }
    virtual bool shouldUseItalic (Rack_ListBox*, int row) { return false; }
    virtual bool shouldShowRevealIcon (Rack_ListBox*, int row) { return false; }
    /** Empty for the list's own text. */
    virtual juce::String getDisplayedText (Rack_ListBox*, int row) { return {}; }
};
