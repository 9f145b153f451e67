/*
 * Reads typefaces, sizes and colours from a skin record and answers for each language which font
 * to use. GetFont tries the record's own font, then the language record registered for its English
 * typeface, then the toolkit's default. That registry is shared by all records and holds bare
 * pointers, which Load adds and the destructor takes out.
 */
#include "paint/Rack_FontInfo.h"

#include "paint/Rack_RecordReader.h"

namespace
{
constexpr int usualSize = 12;

ZTLanguage resolved (ZTLanguage language) { return language == kDefaultLanguage ? kEnglish : language; }
} // namespace

std::map<juce::String, Rack_FontInfo*>& Rack_FontInfo::languageFonts()
{
    static std::map<juce::String, Rack_FontInfo*> sLanguageFonts;
    return sLanguageFonts;
}

Rack_FontInfo::~Rack_FontInfo()
{
    auto& registry = languageFonts();
    // Compares pointers instead of looking up the typeface, which may have changed since the
    // record was registered. erase returns the next entry, so the loop goes on from a valid one.
    for (auto entry = registry.begin(); entry != registry.end();)
        entry = entry->second == this ? registry.erase (entry) : std::next (entry);
}

void Rack_FontInfo::Load (juce::var record)
{
    const Rack_RecordReader reader (record, Rack_RecordReader::platformKeysFirst);
    if (! reader.isObject())
        return;

    reader.read ("font", typefaceNames[kEnglish]);
    reader.read ("font-style", style);
    // Read into a local first, so that the map gets an entry just when the record has the key:
    // GetFontSize takes a missing entry as the sign to fall back.
    if (int size = 0; reader.read ("font-size", size))
        sizes[kEnglish] = size;

    if (ZTLocalizationMgr::Get() != nullptr)
    {
        for (int i = 0; i < kNumLanguages; ++i)
        {
            const auto language = static_cast<ZTLanguage> (i);
            const auto code = ZTLocalizationMgr::GetLanguageCode (language);
            if (juce::String typeface; reader.read ("font-" + code, typeface))
                typefaceNames[language] = typeface;
            if (int size = 0; reader.read ("font-size-" + code, size))
                sizes[language] = size;
        }
    }

    // Reading into typefaceNames[kEnglish] above made an entry even without a "font" key. An empty
    // name must not become a font below.
    if (typefaceNames[kEnglish].isEmpty())
        typefaceNames.erase (kEnglish);

    if (sizes.empty())
        sizes[kEnglish] = usualSize;

    const int flags = (style.contains ("bold") ? juce::Font::bold : 0)
                      | (style.contains ("italic") ? juce::Font::italic : 0);
    // Comes after all sizes are known. A language with a size but no typeface gets no font here;
    // GetFont finds one for it through the registry.
    for (const auto& [language, typeface] : typefaceNames)
        fonts[language] = juce::Font (typeface, static_cast<float> (GetFontSize (language)), flags);

    // From general to particular, so later keys overwrite: "font-color" sets all four,
    // "font-color-off" then replaces the two off colours, and "font-color-off-down" just the last
    // of these.
    reader.read ("font-color", colorOff, colorOn, colorOffDown, colorOnDown);
    reader.read ("font-color-off", colorOff, colorOffDown);
    reader.read ("font-color-on", colorOn, colorOnDown);
    reader.read ("font-color-off-down", colorOffDown);
    reader.read ("font-color-on-down", colorOnDown);
    reader.read ("font-color-highlight", colorHighlight);
    reader.read ("font-color-selected", colorSelected);
    // The value is read as text too, since an empty one means that there is no bevel to switch on.
    if (juce::String bevel; reader.read ("font-bevel-color", bevel, colorBevel) && bevel.isNotEmpty())
        hasBevel = true;
    reader.read ("font-bevel-in-front", bevelInFront);
    reader.read ("font-always-use-language", alwaysUseLanguage);
    reader.read ("bounds-text", boundsText);

    // The key is the English typeface, so this has to follow the reading of the names. A later
    // record with the same typeface takes the place of an earlier one.
    if (name.startsWith ("Language-Font-"))
        languageFonts()[GetFontStr()] = this;
}

void Rack_FontInfo::CopyParent (Rack_LookAndFeelInfo* parent) { copyFields (*this, parent); }

juce::Font Rack_FontInfo::GetFont (ZTLanguage wanted) const
{
    const auto language = resolved (wanted);
    if (const auto font = fonts.find (language); font != fonts.end())
        return font->second;

    if (const auto typeface = GetFontStr(); language != kEnglish && typeface.isNotEmpty())
    {
        const auto other = languageFonts().find (typeface);
        // Takes the typeface from the other record but the size from this one: with 14 here and 20
        // there, the font comes back at 14. The test for this ends the recursion when the language
        // record has no font for the language either.
        if (other != languageFonts().end() && other->second != this)
            return other->second->GetFont (language).withHeight (static_cast<float> (GetFontSize (language)));
    }

    return {};
}

int Rack_FontInfo::GetFontSize (ZTLanguage language) const
{
    // The language's own size, then the English one, then 12. GetFontStr has no such fallback, so
    // that callers can tell that a typeface is missing.
    for (const auto candidate : { resolved (language), kEnglish })
        if (const auto size = sizes.find (candidate); size != sizes.end())
            return size->second;

    return usualSize;
}

juce::String Rack_FontInfo::GetFontStr (ZTLanguage language) const
{
    const auto typeface = typefaceNames.find (resolved (language));
    return typeface != typefaceNames.end() ? typeface->second : juce::String();
}
