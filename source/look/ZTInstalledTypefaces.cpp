#include "look/ZTInstalledTypefaces.h"

#include <fontconfig/fontconfig.h>

namespace
{
using Config = std::unique_ptr<FcConfig, decltype (&FcConfigDestroy)>;
using Fonts = std::unique_ptr<FcFontSet, decltype (&FcFontSetDestroy)>;

/** All that are installed, the best first. To be asked once: this takes long where there are thousands. */
Fonts sortFonts (FcConfig* config, bool isBold)
{
    const std::unique_ptr<FcPattern, decltype (&FcPatternDestroy)> wanted (FcPatternCreate(),
                                                                           FcPatternDestroy);
    FcPatternAddString (wanted.get(), FC_FAMILY, reinterpret_cast<const FcChar8*> ("sans-serif"));
    FcPatternAddInteger (wanted.get(), FC_WEIGHT, isBold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddBool (wanted.get(), FC_OUTLINE, FcTrue);
    FcConfigSubstitute (config, wanted.get(), FcMatchPattern);
    FcDefaultSubstitute (wanted.get());

    FcResult result = FcResultMatch;
    return { FcFontSort (config, wanted.get(), FcFalse, nullptr, &result), FcFontSetDestroy };
}

/** Whether the toolkit can draw it: the first typeface of its file, with outlines of one colour. */
bool isPlain (const FcPattern* font)
{
    constexpr int faceOfFile = 0xffff;
    int index = 0;
    FcBool hasColours = FcFalse, hasOutlines = FcTrue;
    FcPatternGetInteger (font, FC_INDEX, 0, &index);
    FcPatternGetBool (font, FC_COLOR, 0, &hasColours);
    FcPatternGetBool (font, FC_OUTLINE, 0, &hasOutlines);
    return (index & faceOfFile) == 0 && ! hasColours && hasOutlines;
}

bool hasLetter (const FcPattern* font, juce::juce_wchar letter)
{
    FcCharSet* letters = nullptr;
    return FcPatternGetCharSet (font, FC_CHARSET, 0, &letters) == FcResultMatch
           && FcCharSetHasChar (letters, static_cast<FcChar32> (letter));
}

class Installed : private juce::DeletedAtShutdown
{
public:
    ~Installed() override { instance = nullptr; }

    static Installed& get()
    {
        if (instance == nullptr)
            instance = new Installed;
        return *instance;
    }

    ZTTypefaceFile findFor (juce::juce_wchar letter, bool isBold)
    {
        auto& fonts = sorted[isBold];
        if (fonts == nullptr)
            fonts = sortFonts (config.get(), isBold);

        for (int i = 0; fonts != nullptr && i < fonts->nfont; ++i)
        {
            FcChar8* path = nullptr;
            if (hasLetter (fonts->fonts[i], letter) && isPlain (fonts->fonts[i])
                && FcPatternGetString (fonts->fonts[i], FC_FILE, 0, &path) == FcResultMatch)
                if (const auto file = read (juce::String::fromUTF8 (reinterpret_cast<const char*> (path)));
                    file.has (letter)) // some say so and have a box
                    return file;
        }
        return {};
    }

private:
    const ZTTypefaceFile& read (const juce::String& path)
    {
        const auto [found, isNew] = files.try_emplace (path);
        if (isNew)
            found->second = ZTTypefaceFile::read (juce::File (path));
        return found->second;
    }

    const Config config{ FcInitLoadConfigAndFonts(), FcConfigDestroy }; ///< that of a host is its own
    Fonts sorted[2] = { { nullptr, FcFontSetDestroy }, { nullptr, FcFontSetDestroy } };
    std::map<juce::String, ZTTypefaceFile> files;

    static inline Installed* instance = nullptr;
};
} // namespace

ZTTypefaceFile ZTInstalledTypefaces::findFor (juce::juce_wchar letter, bool isBold)
{
    return Installed::get().findFor (letter, isBold);
}
