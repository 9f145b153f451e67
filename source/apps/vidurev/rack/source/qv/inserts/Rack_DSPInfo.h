#pragma once

#include "window/Rack_MixerListener.h"
#include "window/Rack_Section.h"

/** How much of their power and memory all DSPs together have left. */
class Rack_DSPInfo : public Rack_Section, public Rack_MixerListener
{
public:
    explicit Rack_DSPInfo (Rack_Window&);

    void paint (juce::Graphics&) override;
    void PaintSysMeter (juce::Graphics&, int x, int y, int height, float percent);

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void TotalLoadChanged (ELoadArea) override;
};
