#include "look/ZTCompletedTypeface.h"

ZTCompletedTypeface::ZTCompletedTypeface (juce::Typeface::Ptr ownOne, juce::Typeface::Ptr otherOne)
    : Typeface (ownOne->getName(), ownOne->getStyle()), own (ownOne), other (otherOne)
{
    own->getOutlineForGlyph (0xffff, box); // which never is a character
}

juce::Typeface& ZTCompletedTypeface::having (juce::juce_wchar character)
{
    if (character < 0x250) // Western letters are in all of them
        return *own;

    const auto [found, isNew] = lacking.try_emplace (character, false);
    if (isNew)
    {
        juce::Path outline;
        found->second = own->getOutlineForGlyph (static_cast<int> (character), outline) && outline == box;
    }
    return found->second ? *other : *own;
}

float ZTCompletedTypeface::getStringWidth (const juce::String& text)
{
    juce::Array<int> glyphs;
    juce::Array<float> offsets;
    getGlyphPositions (text, glyphs, offsets);
    return offsets.getLast();
}

void ZTCompletedTypeface::getGlyphPositions (const juce::String& text, juce::Array<int>& glyphs,
                                             juce::Array<float>& offsets)
{
    offsets.add (0);
    for (auto next = text.getCharPointer(); ! next.isEmpty();)
    {
        const auto start = next;
        auto& typeface = having (*next);
        while (! next.isEmpty() && &having (*next) == &typeface)
            ++next;

        juce::Array<int> runGlyphs;
        juce::Array<float> runOffsets;
        typeface.getGlyphPositions ({ start, next }, runGlyphs, runOffsets);
        glyphs.addArray (runGlyphs);
        const float x = offsets.getLast();
        for (int i = 1; i < runOffsets.size(); ++i)
            offsets.add (x + runOffsets.getUnchecked (i));
    }
}

bool ZTCompletedTypeface::getOutlineForGlyph (int glyph, juce::Path& path)
{
    return having (static_cast<juce::juce_wchar> (glyph)).getOutlineForGlyph (glyph, path);
}

juce::EdgeTable* ZTCompletedTypeface::getEdgeTableForGlyph (int glyph, const juce::AffineTransform& transform,
                                                            float height)
{
    return having (static_cast<juce::juce_wchar> (glyph)).getEdgeTableForGlyph (glyph, transform, height);
}
