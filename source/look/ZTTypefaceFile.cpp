/*
 * Loads a typeface file into memory, has FreeType check it and measure its line, and only then
 * hands the bytes to the toolkit. A file that fails on the way yields an empty ZTTypefaceFile,
 * whose typeface is null.
 */
#include "look/ZTTypefaceFile.h"

#include <ft2build.h>
#include FT_FREETYPE_H

namespace
{
constexpr juce::int64 largestFile = 200 << 20;

/** The height of its line; 0 when it is no typeface. */
float measure (const juce::MemoryBlock& bytes)
{
    FT_Library library = nullptr;
    if (FT_Init_FreeType (&library) != 0)
        return 0;

    float height = 0;
    FT_Face face = nullptr;
    if (FT_New_Memory_Face (library, static_cast<const FT_Byte*> (bytes.getData()),
                            static_cast<FT_Long> (bytes.getSize()), 0, &face)
            == 0
        && FT_IS_SCALABLE (face) && face->units_per_EM > 0)
        height = static_cast<float> (face->ascender - face->descender) / face->units_per_EM;
    // This also frees a face that was opened, so the face needs no release of its own.
    FT_Done_FreeType (library);
    return height;
}
} // namespace

ZTTypefaceFile ZTTypefaceFile::read (const juce::File& file)
{
    juce::MemoryBlock bytes;
    if (file.getSize() > largestFile || ! file.loadFileAsData (bytes))
        return {};

    const auto height = measure (bytes);
    return height > 0
               ? ZTTypefaceFile{ juce::Typeface::createSystemTypefaceFor (bytes.getData(), bytes.getSize()),
                                 height }
               : ZTTypefaceFile();
}

bool ZTTypefaceFile::has (juce::juce_wchar letter) const
{
    // No letter has this code, so its outline is the box for missing letters, and a letter that
    // looks the same counts as missing.
    constexpr int never = 0xffff; // a character
    juce::Path outline, box;
    return typeface != nullptr && typeface->getOutlineForGlyph (static_cast<int> (letter), outline)
           && ! (typeface->getOutlineForGlyph (never, box) && outline == box);
}
