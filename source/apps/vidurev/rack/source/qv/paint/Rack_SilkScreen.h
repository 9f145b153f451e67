#pragma once

#include "widgets/Rack_StaticText.h"

/** Lettering on a plate: the picture of a button record with a text on it. It deletes its children with itself. */
class Rack_SilkScreen : public Rack_StaticText
{
public:
    explicit Rack_SilkScreen (const juce::String& text);
    ~Rack_SilkScreen() override;

    void paint (juce::Graphics&) override;

private:
    JUCE_DECLARE_NON_COPYABLE (Rack_SilkScreen)
};
