#pragma once

#include "widgets/Rack_TextButton.h"

/** Makes a component fill its parent, and puts it back. */
class Rack_ZoomButton : public Rack_TextButton
{
public:
    Rack_ZoomButton (Rack_BlinkManager*, juce::Component* target);

    void zoomIn();
    void zoomOut();
    /** Forgets that it is zoomed, when the parent was laid out anew. */
    void resetZoom();

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override {}
    void mouseUp (const juce::MouseEvent&) override {}

private:
    const juce::Component::SafePointer<juce::Component> target;
    juce::Rectangle<int> savedBounds;
    std::vector<juce::Component::SafePointer<juce::Component>> hidden;
};
