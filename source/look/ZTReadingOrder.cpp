/*
 * Finds out whether a text has letters that are read from the right, and prepares such texts for
 * painting, for joining with others and for narrow places. The work hangs on matters(): isolate()
 * and cutToFit() hand back a text without such letters unchanged. The order on paper comes from
 * FriBidi, which gets the letters as single code points.
 */
#include "look/ZTReadingOrder.h"

#include <fribidi.h>

namespace
{
struct Range
{
    juce::juce_wchar first, last;
};

// Both ends belong to a range. The lowest range must stay first, because matters() skips
// everything below it without a search.
constexpr Range fromTheRight[] = {
    { 0x590, 0x8ff }, { 0xfb1d, 0xfdff }, { 0xfe70, 0xfefc }, { 0x10800, 0x10fff }, { 0x1e800, 0x1efff }
};

constexpr Range invisible[] = { { 0xad, 0xad },      { 0x200b, 0x200f }, { 0x202a, 0x202e },
                                { 0x2060, 0x206f },  { 0xfe00, 0xfe0f }, { 0xfeff, 0xfeff },
                                { 0xe0001, 0xe01ef } };

template <size_t size>
bool isIn (const Range (&ranges)[size], juce::juce_wchar letter)
{
    return std::any_of (ranges, ranges + size,
                        [=] (const Range& range) { return letter >= range.first && letter <= range.last; });
}
} // namespace

bool ZTReadingOrder::isInvisible (juce::juce_wchar letter)
{
    // 0xad is the lowest entry of the table, so plain Latin letters are done after one comparison.
    return letter >= 0xad && isIn (invisible, letter);
}

bool ZTReadingOrder::matters (const juce::String& text)
{
    for (auto letter = text.getCharPointer(); ! letter.isEmpty(); ++letter)
        if (*letter >= fromTheRight[0].first && isIn (fromTheRight, *letter))
            return true;
    return false;
}

juce::String ZTReadingOrder::isolate (const juce::String& name)
{
    constexpr juce::juce_wchar isolateFirstStrong = 0x2068, popIsolate = 0x2069;
    return matters (name) ? juce::String::charToString (isolateFirstStrong) + name
                                + juce::String::charToString (popIsolate)
                          : name;
}

ZTReadingOrder::Letters ZTReadingOrder::fromTheLeft (const juce::String& text)
{
    std::vector<FriBidiChar> letters;
    for (auto letter = text.getCharPointer(); ! letter.isEmpty(); ++letter)
        letters.push_back (static_cast<FriBidiChar> (*letter));

    // One entry more than there are letters. It is taken off again below, so that the result is as
    // long as the text.
    std::vector<FriBidiChar> onPaper (letters.size() + 1);
    // Neutral: the letters themselves settle the direction of the text.
    auto direction = FriBidiParType (FRIBIDI_PAR_ON);
    const bool isKnown = fribidi_log2vis (letters.data(), static_cast<FriBidiStrIndex> (letters.size()),
                                          &direction, onPaper.data(), nullptr, nullptr, nullptr)
                         != 0;
    onPaper.pop_back();
    // If FriBidi fails, the letters stay in the order of the text.
    const auto& result = isKnown ? onPaper : letters;
    return { result.begin(), result.end() };
}

juce::String ZTReadingOrder::cutToFit (const juce::String& text, const juce::Font& font, float width)
{
    constexpr float tolerance = 1; // as the toolkit has it
    if (! matters (text) || font.getStringWidthFloat (text) <= width + tolerance)
        return text;

    // The longest beginning that has room for the sign of what is missing.
    const auto shortened = [&] (int length)
    { return text.substring (0, length).trimEnd() + juce::String::charToString (0x2026); };
    // Halves the gap between a length that fits and one that doesn't. With 10 letters of which 6
    // fit, it tries 5, 7 and 6, and stops at 6 and 7. If not even one letter fits, 0 remains and
    // only the sign is handed back.
    int fits = 0, tooLong = text.length();
    while (fits + 1 < tooLong)
    {
        // The condition picks which of the two bounds moves to the middle.
        const int middle = (fits + tooLong) / 2;
        (font.getStringWidthFloat (shortened (middle)) <= width ? fits : tooLong) = middle;
    }
    return shortened (fits);
}
