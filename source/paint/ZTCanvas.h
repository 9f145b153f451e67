#pragma once

#include "ZTToolkit.h"

/** A picture in the making, measured in drawn pixels. It holds `scale` times as many in each direction. */
class ZTCanvas
{
public:
    ZTCanvas (float width, float height, float pixels = 2.0f)
        : area (width, height), scale (pixels),
          picture (juce::Image::ARGB, juce::roundToInt (width * scale), juce::roundToInt (height * scale),
                   true, juce::SoftwareImageType()),
          g (picture)
    {
        g.addTransform (juce::AffineTransform::scale (scale));
    }

    const juce::Rectangle<float> area;
    const float scale;

private:
    juce::Image picture;

public:
    juce::Graphics g;

    const juce::Image& image() const { return picture; }

    /** Another picture of the same scale, its pixels as they are. */
    void add (const ZTCanvas& other, float x, float y)
    {
        g.drawImageTransformed (other.picture, juce::AffineTransform::scale (1 / scale).translated (x, y));
    }

    JUCE_DECLARE_NON_COPYABLE (ZTCanvas)
};

/** How a control stands while its picture is shown. */
struct ZTKeyState
{
    bool on = false, pressed = false;
};
