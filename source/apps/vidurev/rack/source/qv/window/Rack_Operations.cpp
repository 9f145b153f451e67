/*
 * Paints a plain area with a line at its right edge, and paints and lays it out anew when the look
 * changes.
 */
#include "window/Rack_Operations.h"

#include "paint/Rack_LookAndFeel.h"

void Rack_Operations::paint (juce::Graphics& g)
{
    auto* lookAndFeel = GetRackLookAndFeel();
    g.fillAll (lookAndFeel->getColor (11));
    g.setColour (lookAndFeel->getColor (10));
    // The line is two pixels thick around its centre: at a width of 100 it covers 98 to 100.
    g.drawLine ((float) getWidth() - 1.0f, 0.0f, (float) getWidth() - 1.0f, (float) getHeight(), 2.0f);
}

void Rack_Operations::preferenceChanged (ERackPreference preference)
{
    if (preference != kRackPrefLook)
        return;

    repaint();
    resized();
}

void Rack_Operations::getResizeInfo (int& min, int& max) const
{
    min = 0;
    max = getWidth() - 2;
}
