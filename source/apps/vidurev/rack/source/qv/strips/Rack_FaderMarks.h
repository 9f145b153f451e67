#pragma once

#include "shared/ZTTaper.h"
#include "ZTToolkit.h"

class Rack_Fader;

/** The scale beside a fader. The owner says between which rows it lies, then has it laid out. */
class Rack_FaderMarks : public juce::Component
{
public:
    Rack_FaderMarks() { setInterceptsMouseClicks (false, false); }

    void SetFader (Rack_Fader* newFader) { fader = newFader; }
    void SetRange (int newTop, int newBottom);

    void resized() override;
    void paint (juce::Graphics&) override;

private:
    void PaintMark (juce::Graphics&, float decibels);

    int top = 0, bottom = 0;
    Rack_Fader* fader = nullptr;
    ZTTaper scale;
};
