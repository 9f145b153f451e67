#pragma once

#include "ZTToolkit.h"

/** A text button whose caption is bold in the look of the small programs. */
class ZTKTextButton : public juce::TextButton
{
public:
    explicit ZTKTextButton (const juce::String& name) : juce::TextButton (name) {}

    void paint (juce::Graphics&) override;
};
