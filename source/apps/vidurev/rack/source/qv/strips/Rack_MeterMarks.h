#pragma once

#include "strips/Rack_Meter.h"
#include "strips/Rack_MeterListener.h"

/** The scale beside a meter. */
class Rack_MeterMarks : public juce::Component, public Rack_MeterListener
{
public:
    /** On which side the marks stand, and whether numbers stand beside them. */
    enum EType
    {
        kRightWithText = 0,
        kLeftWithoutText = 1,
        kRightWithoutText = 2,
        kCenterWithText = 3,
        kLeftWithText = 4
    };

    explicit Rack_MeterMarks (EType typeToUse) : type (typeToUse) { setInterceptsMouseClicks (false, false); }

    void SetMeter (Rack_Meter*);
    void SetType (EType);
    /** How far below the upper edge the meter's bar begins. */
    void SetOffset (int);

    void TaperUpdated() override { repaint(); }
    void paint (juce::Graphics&) override;

private:
    /** Draws one mark and answers where it lies. */
    float PaintLine (juce::Graphics&, float decibels, float previousY);

    EType type;
    int offset = 0;
    juce::Component::SafePointer<Rack_Meter> meter;
};
