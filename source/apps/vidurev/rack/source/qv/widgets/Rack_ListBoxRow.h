#pragma once

#include "ZTToolkit.h"

class Rack_ListBox;

/** A row that the user can also drag, which moves the list as on a touch screen. */
class Rack_ListBoxRow : public juce::Component
{
public:
    Rack_ListBoxRow (Rack_ListBox&, int row, bool selected);

    void update (int newRow, bool isSelected);

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;

private:
    Rack_ListBox& list;
    int row;
    bool selected, dragged = false;
    juce::Point<int> mouseAtPress, viewAtPress;
};
