#pragma once

#include "paint/Rack_LookAndFeelInfo.h"

/** A plate: its picture, an overlay in its middle, and the outline that marks it. */
class Rack_BackgroundInfo : public Rack_LookAndFeelInfo
{
public:
    using Rack_LookAndFeelInfo::Rack_LookAndFeelInfo;

    void Load (juce::var record) override;
    void CopyParent (Rack_LookAndFeelInfo*) override;

    /** Null when the record names no picture, or one that isn't there. */
    juce::Image* GetImage (float opacity) const;
    juce::Image* GetOverlayImage (float opacity) const;

    void PaintOutline (juce::Graphics&, juce::Rectangle<int> area) const;
    void FillOutline (juce::Graphics&, juce::Rectangle<int> area, juce::Colour) const;

    int width = 0, height = 0;
    bool stretch = false;
    bool retna = false; ///< the pictures hold twice as many pixels in each direction as are drawn
    juce::String img;
    juce::BorderSize<int> insetBackground, insetOutline;
    int widthOverlay = 0, heightOverlay = 0;
    juce::String imgOverlay;
    juce::Colour colorOutline;
    float outlineCorner = 0, outlineThickness = 0;
};
