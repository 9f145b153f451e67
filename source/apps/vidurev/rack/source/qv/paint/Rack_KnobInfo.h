#pragma once

#include "paint/Rack_LookAndFeelInfo.h"

/** A knob: a film of its positions, one above the other, and what lies under it. */
class Rack_KnobInfo : public Rack_LookAndFeelInfo
{
public:
    using Rack_LookAndFeelInfo::Rack_LookAndFeelInfo;

    void Load (juce::var record) override;
    void CopyParent (Rack_LookAndFeelInfo*) override;

    /** Null when the record names no picture, or one that isn't there. */
    juce::Image* GetBackgroundImage() const;
    juce::Image* GetFilmImage() const;

    /** 0 without a film. */
    int GetNumFrames() const;

    /** The frame for a value from 0 to 1; -1 without a film. */
    int GetFrameIndex (float value) const;

    int width = 0, height = 0;
    int frameHeight = 0; ///< in pixels of the film
    int overlapHorizontal = 0,
        overlapVertical = 0;          ///< how far the knob reaches out of its place on each side
    int textAbove = 0, textBelow = 0; ///< rows of the picture that others write on
    juce::String imgFilm, imgBackground;
};
