#pragma once

#include "ZTToolkit.h"

/** A value on a glass readout. */
class ZTKBezeledLabel : public juce::Label
{
public:
    ZTKBezeledLabel (const juce::String& name, const juce::String& text);

    void paint (juce::Graphics&) override;
};
