#pragma once

#include "strips/Rack_Meter.h"

/** A light that burns as brightly as its channel is loud, the louder side of a stereo channel, and red while it clips. */
class Rack_SignalPresent : public Rack_Meter
{
public:
    Rack_SignalPresent (Rack_Window&, const juce::String& meterInfoId);

    void SetMeterInfoID (const juce::String&) override;
    bool CacheFastPaintData() override;
    void FastPaint (juce::Graphics&) override;
    void RepaintChange() override { repaint(); }
    void UpdateMeterTaper() override;
    void paint (juce::Graphics&) override;
    void resized() override { UpdateMeterTaper(); }

private:
    void PaintLevelAndClip (juce::Graphics&);
    void updateFilm();

    juce::Image* film = nullptr;
    juce::String filmName;
};
