#pragma once

#include "paint/Rack_FontInfo.h"

/** A level meter or a light that shows levels, and the font of its scale. */
class Rack_MeterInfo : public Rack_FontInfo
{
public:
    using Rack_FontInfo::Rack_FontInfo;

    void Load (juce::var record) override;
    void CopyParent (Rack_LookAndFeelInfo*) override;

    /** Null when the record names no picture, or one that isn't there. */
    juce::Image* GetBackgroundImage() const;
    juce::Image* GetContentImage() const; ///< the lit meter
    juce::Image* GetFilmImage() const;
    juce::Image* GetClipImage() const;

    /** -1 without a film. */
    int GetNumFrames() const;

    bool retna = false;
    int width = 0, height = 0;
    int frameHeight = 0; ///< in pixels of the film
    int peakHeight = 0;
    juce::Rectangle<int> boundsContent, boundsClip;
    juce::String imgBackground, imgContent, imgFilm, imgClip;
    juce::BorderSize<int> inset9SliceContent, inset9SliceClip, inset9SliceBackground;

private:
    mutable int numFrames = -1;
};
