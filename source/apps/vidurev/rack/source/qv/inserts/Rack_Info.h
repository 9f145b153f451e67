#pragma once

#include "widgets/Rack_DelayedMouseDown.h"
#include "window/Rack_Section.h"

/** A cell of the information bridge that opens a menu or popover, and is outlined meanwhile. */
class Rack_Info : public Rack_Section, public Rack_DelayedMouseDown
{
public:
    explicit Rack_Info (Rack_Window&);

    /** An item of the cell's menu was chosen. */
    virtual void MenuItemSelected (int itemId) {}

    /** For PopupMenu::showMenuAsync(). */
    static void popupMenuFinishedCallback (int result, Rack_Info*);

    void resized() override;
    void paintOverChildren (juce::Graphics&) override;

protected:
    void DoDelayedMouseDown() override {}

    void setMenuOpen (bool);
    /** Shows the menu below the cell, and outlines the cell until it closes. */
    void showMenu (juce::PopupMenu&);

    /** Draws the cell's name at its left and the value in the rest. */
    void paintValue (juce::Graphics&, const juce::String& name, const juce::String& value, bool dimmed);
    /** Fills the whole cell, as a light does. */
    void paintLit (juce::Graphics&);

private:
    Rack_Background& marker;
    bool menuOpen = false;
};
