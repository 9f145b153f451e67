/*
 * A button that fills its cell and opens the channel presets for the strip's current channel; it
 * stays lit until the popover reports that it has closed.
 */
#include "settings/Rack_Presets.h"

#include "inserts/Rack_InsertPopover.h"
#include "widgets/Rack_TextButton.h"
#include "window/AddOwned.h"

Rack_Presets::Rack_Presets (Rack_Window& window)
    : Rack_ChannelStripSection (window), presets (AddOwned<Rack_TextButton> (*this, "PRESETS", nullptr))
{
    presets.SetButtonInfoID ("Switch-Popover-Right");
    presets.addListener (this);
}

void Rack_Presets::resized() { presets.setBounds (getLocalBounds()); }

void Rack_Presets::buttonClicked (juce::Button* button)
{
    if (button != &presets)
        return;

    // The popover takes an insert number, and -1 there means no single insert.
    constexpr int wholeStrip = -1;
    Rack_InsertPopover::show (*GetWindow(), &presets, kAnchorRight, Rack_InsertPopover::kChannelPresets,
                              GetChannelArea(), GetChannel(), wholeStrip, this);
    // Without a notification, so that lighting the button isn't taken for another click.
    presets.setToggleState (true, juce::dontSendNotification);
}

void Rack_Presets::PopoverClosed (Rack_Popover*)
{
    presets.setToggleState (false, juce::dontSendNotification);
}
