#pragma once

#include "window/Rack_Section.h"

/** A plain area with a line at its right. */
class Rack_Operations : public Rack_Section
{
public:
    using Rack_Section::Rack_Section;

    void paint (juce::Graphics&) override;
    void preferenceChanged (ERackPreference) override;
    void getResizeInfo (int& min, int& max) const;
};
