#pragma once

#include "widgets/Rack_StaticText.h"

/** The title of a popover, by which the user can drag it away. */
class Rack_CalloutBoxHeader : public Rack_StaticText
{
public:
    explicit Rack_CalloutBoxHeader (const juce::String& text);

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;

private:
    juce::Point<int> boxAtPress;
};
