#pragma once

#include "ZTToolkit.h"

/** A group box with a bevelled lower edge, and on request a right one. */
class ZTKGroupBezel : public juce::GroupComponent
{
public:
    using juce::GroupComponent::GroupComponent;

    void paint (juce::Graphics&) override;

    bool hasRightBezel = false;
};
