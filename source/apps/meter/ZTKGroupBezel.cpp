#include "meter/ZTKGroupBezel.h"

#include "look/ZTKLookAndFeel.h"

void ZTKGroupBezel::paint (juce::Graphics& g)
{
    juce::GroupComponent::paint (g);

    const int width = getWidth(), height = getHeight();
    const auto black = juce::Colours::black;
    const juce::Colour fromInside[] = { findColour (ZTKLookAndFeel::darkEdgeColourId), black, black,
                                        findColour (ZTKLookAndFeel::lightEdgeColourId) };
    int fromEdge = 4;
    for (const auto& colour : fromInside)
    {
        g.setColour (colour);
        g.fillRect (0, height - fromEdge, width, 1);
        if (hasRightBezel)
            g.fillRect (width - fromEdge, 12, 1, height - 3 - 12);
        --fromEdge;
    }
}
