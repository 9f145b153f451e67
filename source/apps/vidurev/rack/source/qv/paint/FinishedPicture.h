#pragma once

#include "ZTToolkit.h"

/** A picture that is drawn pixel by pixel, again and again. What nothing shines through is kept without an alpha channel,
    since it is copied several times faster.
*/
class FinishedPicture
{
public:
    /** `scale` is how many pixels of the picture lie on one of the place where it is drawn. */
    FinishedPicture (const juce::Image&, int scale);

    void draw (juce::Graphics&, juce::Point<int> place) const;

    size_t getBytes() const;

private:
    struct Part
    {
        juce::Rectangle<int> area;
        juce::Image image;
    };

    const int scale;
    std::vector<Part> parts;
};
