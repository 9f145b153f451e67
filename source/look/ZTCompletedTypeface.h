#pragma once

#include "look/ZTTypefaceFile.h"

#include <map>

/** A typeface that takes the letters it lacks from another one, and from those of the computer. By itself the toolkit would
    draw the file's box in their place. Texts stand as they are read, also from the right. */
class ZTCompletedTypeface : public juce::Typeface
{
public:
    /** The other one may be null. */
    ZTCompletedTypeface (const ZTTypefaceFile& own, const ZTTypefaceFile& other);

    /** For one that is compiled in. The toolkit takes what such a one lacks from the usual typeface. */
    static Ptr ofBuiltIn (Ptr);

    /** A hair more than the file's. Letters of size 12 would stand on half a pixel, which the toolkit rounds up or down by
        where the part that it paints begins. */
    float getAscent() const override { return own.typeface->getAscent() + 0.001f; }
    float getDescent() const override { return own.typeface->getDescent(); }
    float getHeightToPointsFactor() const override { return own.typeface->getHeightToPointsFactor(); }
    float getStringWidth (const juce::String&) override;
    void getGlyphPositions (const juce::String&, juce::Array<int>& glyphs,
                            juce::Array<float>& offsets) override;
    bool getOutlineForGlyph (int glyph, juce::Path&) override;
    juce::EdgeTable* getEdgeTableForGlyph (int glyph, const juce::AffineTransform&, float height) override;

    /** For a field that is typed in: letters stand in the order in which they are typed, where the caret expects them. */
    static juce::Font forTyping (const juce::Font&);

private:
    /** The toolkit numbers the glyphs of files by their characters. */
    const ZTTypefaceFile& sourceOf (juce::juce_wchar);
    ZTTypefaceFile findElsewhere (juce::juce_wchar);
    float scaleOf (const ZTTypefaceFile&) const;

    void placeInOrder (const juce::String&, juce::Array<int>& glyphs, juce::Array<float>& offsets);
    void placeAsRead (const juce::String&, juce::Array<int>& glyphs, juce::Array<float>& offsets);

    const ZTTypefaceFile own, other;
    std::map<juce::juce_wchar, ZTTypefaceFile> elsewhere; ///< null for its own
    Ptr typing;
    bool isForTyping = false;
};
