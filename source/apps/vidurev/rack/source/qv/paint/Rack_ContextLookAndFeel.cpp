/*
 * Makes separators 10 high and other items 22, and adds 2 * 22 = 44 to the width of a text.
 */
#include "paint/Rack_ContextLookAndFeel.h"

void Rack_ContextLookAndFeel::getIdealPopupMenuItemSize (const juce::String& text, bool isSeparator, int,
                                                         int& idealWidth, int& idealHeight)
{
    idealHeight = isSeparator ? 10 : 22;
    if (! isSeparator && text.isNotEmpty())
        idealWidth = getPopupMenuFont().getStringWidth (text) + 2 * idealHeight;
}
