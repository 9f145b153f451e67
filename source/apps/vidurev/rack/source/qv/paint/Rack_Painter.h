#pragma once

#include "window/ZTSingleton.h"

/** A filled band, column by column: the y of each column's lower edge, then that of its upper one. */
struct overviews_t
{
    /** Columns that follow one another, one pixel of the screen apart. */
    struct Segment
    {
        float x;
        int firstValue, numValues;
        juce::uint32 colour; ///< as juce::Colour::getARGB() has it
    };

    const float* values = nullptr;
    int numValues = 0;
    const Segment* segments = nullptr; ///< together they cover all values
};

/** Draws skin pictures, rectangles and a little line art for every view of the console.

    This class draws in software, on any graphics context. Coordinates are those of the component that is painted,
    colours come from the context's current fill. The name of a picture tells its pixels apart from all others, so it
    must differ for a paler copy: Rack_Images::GetPaintedName() makes it.

    A batch of 0 draws at once. 1 to 7 may wait until FlushPendingBatchOperations(), which draws them in this order.
*/
class Rack_Painter : public ZTSingleton<Rack_Painter>
{
public:
    /** The one that the console has installed; a plain one before its start and after its end. */
    static Rack_Painter& Get();

    virtual ~Rack_Painter() = default;

    virtual void Initialize() {}
    virtual void Shutdown() {}

    /** True when something was drawn. */
    virtual bool FlushPendingBatchOperations (juce::Graphics&) { return false; }

    /** Each two points are a line. */
    virtual void DrawLineSegments (juce::Graphics&, const std::vector<juce::Point<float>>&, float thickness);

    virtual void DrawLine (juce::Graphics&, juce::Rectangle<int> clip, const std::vector<juce::Point<float>>&,
                           float thickness);
    virtual void DrawPoints (juce::Graphics&, juce::Rectangle<int> clip,
                             const std::vector<juce::Point<float>>&, float size);

    virtual void FillFloatRect (juce::Graphics&, juce::Rectangle<int> clip, juce::Rectangle<float>);
    virtual void FillFloatRects (juce::Graphics&, juce::Rectangle<int> clip,
                                 const std::vector<juce::Rectangle<float>>&);
    virtual void FillIntRects (juce::Graphics&, juce::Rectangle<int> clip,
                               const std::vector<juce::Rectangle<int>>&);

    /** Outlines, 1 wide. */
    virtual void DrawRects (juce::Graphics&, juce::Rectangle<int> clip,
                            const std::vector<juce::Rectangle<float>>&);
    virtual void DrawIntRects (juce::Graphics&, juce::Rectangle<int> clip,
                               const std::vector<juce::Rectangle<int>>&);

    virtual void DrawOverview (juce::Graphics&, const overviews_t&) {}

    /** Scales a part of the picture, counted in its pixels, into a rectangle. In software it is always opaque. */
    virtual void DrawImage (juce::Graphics&, juce::Rectangle<int> clip, const std::string& name,
                            const juce::Image&, int x, int y, int width, int height, int sourceX, int sourceY,
                            int sourceWidth, int sourceHeight, float alpha = 1.0f,
                            bool fillAlphaWithCurrentColour = false, unsigned batch = 0);

    /** Stretches the picture so that its corners keep their size. `halfScale` is for pictures that hold twice as many
        pixels as are drawn; without borders the corners are thirds. */
    virtual void Draw9SliceImage (juce::Graphics&, const std::string& name, juce::Image&, int x, int y,
                                  int width, int height, bool halfScale, float alpha = 1.0f,
                                  juce::BorderSize<int>* borders = nullptr,
                                  bool fillAlphaWithCurrentColour = false, unsigned batch = 0);

    virtual void DrawVLineSegments (juce::Graphics&, const std::vector<float>& x, float top, float height,
                                    const juce::uint32* colours)
    {
    }
};
