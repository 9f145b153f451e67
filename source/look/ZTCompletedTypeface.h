#pragma once

#include "ZTToolkit.h"

#include <map>

/** A typeface of a file that takes the letters it lacks from another one. By itself the toolkit would draw the file's box
    in their place. */
class ZTCompletedTypeface : public juce::Typeface
{
public:
    ZTCompletedTypeface (juce::Typeface::Ptr own, juce::Typeface::Ptr other);

    /** A hair more than the file's. Letters of size 12 would stand on half a pixel, which the toolkit rounds up or down by
        where the part that it paints begins. */
    float getAscent() const override { return own->getAscent() + 0.001f; }
    float getDescent() const override { return own->getDescent(); }
    float getHeightToPointsFactor() const override { return own->getHeightToPointsFactor(); }
    float getStringWidth (const juce::String&) override;
    void getGlyphPositions (const juce::String&, juce::Array<int>& glyphs,
                            juce::Array<float>& offsets) override;
    bool getOutlineForGlyph (int glyph, juce::Path&) override;
    juce::EdgeTable* getEdgeTableForGlyph (int glyph, const juce::AffineTransform&, float height) override;

private:
    /** The toolkit numbers the glyphs of files by their characters. */
    juce::Typeface& having (juce::juce_wchar);

    const juce::Typeface::Ptr own, other;
    juce::Path box;
    std::map<juce::juce_wchar, bool> lacking;
};
