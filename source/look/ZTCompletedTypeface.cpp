#include "look/ZTCompletedTypeface.h"

#include "look/ZTInstalledTypefaces.h"
#include "look/ZTReadingOrder.h"

namespace
{
/** As the toolkit sees them, which doesn't draw what stands at the place of one. */
bool isBlank (juce::juce_wchar letter)
{
    return letter == 0xa0 || juce::CharacterFunctions::isWhitespace (letter);
}
} // namespace

ZTCompletedTypeface::ZTCompletedTypeface (const ZTTypefaceFile& ownOne, const ZTTypefaceFile& otherOne)
    : Typeface (ownOne.typeface->getName(), ownOne.typeface->getStyle()), own (ownOne), other (otherOne)
{
}

juce::Typeface::Ptr ZTCompletedTypeface::ofBuiltIn (Ptr typeface)
{
    return new ZTCompletedTypeface ({ typeface }, {});
}

juce::Font ZTCompletedTypeface::forTyping (const juce::Font& font)
{
    auto* const reading = dynamic_cast<ZTCompletedTypeface*> (font.getTypefacePtr().get());
    if (reading == nullptr || reading->isForTyping)
        return font;

    if (reading->typing == nullptr)
    {
        auto* const typing = new ZTCompletedTypeface (reading->own, reading->other);
        typing->isForTyping = true;
        reading->typing = typing;
    }
    return juce::Font (reading->typing)
        .withHeight (font.getHeight())
        .withHorizontalScale (font.getHorizontalScale());
}

//======================================================================================================================
/** Null for a letter of its own, and for one that nobody has. */
ZTTypefaceFile ZTCompletedTypeface::findElsewhere (juce::juce_wchar letter)
{
    if (own.has (letter))
        return {};
    if (other.has (letter))
        return other;
    return ZTInstalledTypefaces::findFor (letter, getStyle().containsIgnoreCase ("bold"));
}

const ZTTypefaceFile& ZTCompletedTypeface::sourceOf (juce::juce_wchar letter)
{
    constexpr juce::juce_wchar firstForeign = 0x250; // Western letters are in all of them
    if (letter < firstForeign)
        return own;

    const auto [found, isNew] = elsewhere.try_emplace (letter);
    if (isNew)
        found->second = findElsewhere (letter);
    return found->second.typeface != nullptr ? found->second : own;
}

/** The toolkit makes all lines equally high, and letters smaller where a line has much air. */
float ZTCompletedTypeface::scaleOf (const ZTTypefaceFile& source) const { return source.height / own.height; }

//======================================================================================================================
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
    if (! isForTyping && ZTReadingOrder::matters (text))
        placeAsRead (text, glyphs, offsets);
    else
        placeInOrder (text, glyphs, offsets);
}

void ZTCompletedTypeface::placeInOrder (const juce::String& text, juce::Array<int>& glyphs,
                                        juce::Array<float>& offsets)
{
    offsets.add (0);
    for (auto next = text.getCharPointer(); ! next.isEmpty();)
    {
        if (ZTReadingOrder::isInvisible (*next))
        {
            glyphs.add (static_cast<int> (next.getAndAdvance()));
            offsets.add (offsets.getLast());
            continue;
        }

        const auto start = next;
        const auto& source = sourceOf (*next);
        while (! next.isEmpty() && sourceOf (*next).typeface == source.typeface
               && ! ZTReadingOrder::isInvisible (*next))
            ++next;

        juce::Array<int> runGlyphs;
        juce::Array<float> runOffsets;
        source.typeface->getGlyphPositions ({ start, next }, runGlyphs, runOffsets);
        glyphs.addArray (runGlyphs);
        const float x = offsets.getLast(), scale = scaleOf (source);
        for (int i = 1; i < runOffsets.size(); ++i)
            offsets.add (x + runOffsets.getUnchecked (i) * scale);
    }
}

/** From the left, as they stand on the paper. But blanks keep their places in the text: the toolkit draws nothing there. */
void ZTCompletedTypeface::placeAsRead (const juce::String& text, juce::Array<int>& glyphs,
                                       juce::Array<float>& offsets)
{
    const auto letters = ZTReadingOrder::fromTheLeft (text);
    juce::String onPaper;
    for (const auto letter : letters)
        onPaper += letter;
    juce::Array<int> paperGlyphs;
    juce::Array<float> paperOffsets;
    placeInOrder (onPaper, paperGlyphs, paperOffsets);

    size_t next = 0;
    const auto skipBlanks = [&]
    {
        while (next < letters.size() && isBlank (letters[next]))
            ++next;
    };
    for (auto letter = text.getCharPointer(); ! letter.isEmpty(); ++letter)
    {
        skipBlanks();
        offsets.add (paperOffsets[static_cast<int> (next)]);
        glyphs.add (isBlank (*letter) ? static_cast<int> (*letter) : paperGlyphs[static_cast<int> (next++)]);
    }
    offsets.add (paperOffsets.getLast());
}

bool ZTCompletedTypeface::getOutlineForGlyph (int glyph, juce::Path& path)
{
    const auto letter = static_cast<juce::juce_wchar> (glyph);
    const auto& source = sourceOf (letter);
    if (ZTReadingOrder::isInvisible (letter) || ! source.typeface->getOutlineForGlyph (glyph, path))
        return false;

    if (&source != &own)
        path.applyTransform (juce::AffineTransform::scale (scaleOf (source)));
    return true;
}

juce::EdgeTable* ZTCompletedTypeface::getEdgeTableForGlyph (int glyph, const juce::AffineTransform& transform,
                                                            float height)
{
    const auto letter = static_cast<juce::juce_wchar> (glyph);
    if (ZTReadingOrder::isInvisible (letter))
        return nullptr;

    const auto& source = sourceOf (letter);
    return source.typeface->getEdgeTableForGlyph (
        glyph, juce::AffineTransform::scale (scaleOf (source)).followedBy (transform), height);
}
