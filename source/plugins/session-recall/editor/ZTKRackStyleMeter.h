#pragma once

#include "vocabulary/CMxObject.h"

/** Turns a level in dB into the place on a meter's scale. */
class ZTKAudioMeterLevelWarperNone
{
public:
    virtual ~ZTKAudioMeterLevelWarperNone() = default;
    virtual float WarpLevel (float level) const { return level; }
};

/** The console's scale: eleven segments of the same height between -53 and 0 dB. */
class ZTKRackStyleAudioMeterLevelWarper : public ZTKAudioMeterLevelWarperNone
{
public:
    ZTKRackStyleAudioMeterLevelWarper (float minimumLevel, float maximumLevel)
        : minimum (minimumLevel), range (maximumLevel - minimumLevel)
    {
    }
    float WarpLevel (float level) const override;

private:
    const float minimum, range;
};

/** Level, peak and clip light of one channel, all of which the engine works out. */
class ZTKAudioMeterCompBase : public juce::Component
{
public:
    ZTKAudioMeterCompBase (const juce::String& name, DMixer::CMxObject* object, float minimum, float maximum,
                           std::unique_ptr<ZTKAudioMeterLevelWarperNone>);

    void SetLevel (float dB) { set (level, dB); }
    void SetPeakLevel (float dB) { set (peak, dB); }
    void SetClipped (bool);

    /** Clears the clip lights of both channels. */
    void mouseDown (const juce::MouseEvent&) override;

protected:
    struct Level
    {
        float dB, warped, fraction;
    };

    bool isShown (const Level& l) const { return l.warped > minimum; }

    DMixer::CMxObject* const object;
    Level level, peak;
    bool isClipped = false;

private:
    void set (Level&, float dB);

    const float minimum, range;
    const std::unique_ptr<ZTKAudioMeterLevelWarperNone> warper;
};

/** A meter made of pictures: a lit strip in front of a dark one. */
class ZTKRackStyleMeter : public ZTKAudioMeterCompBase
{
public:
    ZTKRackStyleMeter (const juce::String& name, DMixer::CMxObject*, float minimum, float maximum);

    void paint (juce::Graphics&) override;

    /** Clears peaks and clip lights of both channels. */
    void mouseDown (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override {}
    void mouseDrag (const juce::MouseEvent&) override {}
    void mouseDoubleClick (const juce::MouseEvent&) override {}
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override {}

private:
    int firstLitRow (const Level&) const;

    const juce::Image background, litStrip, clipLight;
};
