/*
 * Declares a painter that chooses anew at each call whether a program on the graphics card or the
 * base class does the work. It has no state of its own, so it may be used for contexts of either
 * kind in turn.
 */
#pragma once

#include "paint/Rack_Painter.h"

/** The painter that the console installs: it has the window's graphics card draw, and where there is none it draws in
    software.
*/
class Rack_OpenGLPainter : public Rack_Painter
{
public:
    /* Draws the images that were gathered under batches 1 to 7 and tells whether there were any.
       Until then they are missing from the picture, so it has to be called before the picture is
       used. */
    bool FlushPendingBatchOperations (juce::Graphics&) override;
    void DrawLineSegments (juce::Graphics&, const std::vector<juce::Point<float>>&, float thickness) override;
    void DrawLine (juce::Graphics&, juce::Rectangle<int> clip, const std::vector<juce::Point<float>>&,
                   float thickness) override;
    void DrawPoints (juce::Graphics&, juce::Rectangle<int> clip, const std::vector<juce::Point<float>>&,
                     float size) override;
    void DrawOverview (juce::Graphics&, const overviews_t&) override;
    void DrawImage (juce::Graphics&, juce::Rectangle<int> clip, const std::string& name, const juce::Image&,
                    int x, int y, int width, int height, int sourceX, int sourceY, int sourceWidth,
                    int sourceHeight, float alpha, bool fillAlphaWithCurrentColour, unsigned batch) override;
    void Draw9SliceImage (juce::Graphics&, const std::string& name, juce::Image&, int x, int y, int width,
                          int height, bool halfScale, float alpha, juce::BorderSize<int>* borders,
                          bool fillAlphaWithCurrentColour, unsigned batch) override;
    void DrawVLineSegments (juce::Graphics&, const std::vector<float>& x, float top, float height,
                            const juce::uint32* colours) override;
};
