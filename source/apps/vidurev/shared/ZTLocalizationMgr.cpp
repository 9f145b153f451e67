#include "shared/ZTLocalizationMgr.h"

#include "shared/ZTKFilePaths.h"

namespace
{
ZTLocalizationMgr* firstInstance = nullptr;

struct LanguageNames
{
    const char* code;
    const char* nativeName;
    const char* englishName;
};

constexpr LanguageNames languages[kNumLanguages] = {
    { "zhs", "中国", "Chinese Simplified" }, { "zht", "中國", "Chinese Traditional" },
    { "eng", "English", "English" },         { "fra", "Français", "French" },
    { "deu", "Deutsch", "German" },          { "jpn", "日本人", "Japanese" },
    { "spa", "Español", "Spanish" },
};

constexpr struct
{
    const char* systemCode;
    const char* code;
} systemCodes[] = { { "en", "eng" },   { "ja", "jpn" },      { "de", "deu" },   { "fr", "fra" },
                    { "zh", "zhs" },   { "zho", "zhs" },     { "chi", "zhs" },  { "zh-Hans", "zhs" },
                    { "zh-s", "zhs" }, { "zh-Hant", "zht" }, { "zh-t", "zht" }, { "es", "spa" } };

juce::String NameOf (ZTLanguage language, const char* LanguageNames::*name)
{
    return language >= 0 && language < kNumLanguages ? juce::String::fromUTF8 (languages[language].*name)
                                                     : juce::String();
}

/** As the user's desktop names it. The toolkit knows only a name in English, like "German". */
juce::String SystemLanguage()
{
    for (auto* variable : { "LC_ALL", "LC_MESSAGES", "LANG" })
        if (const auto value = juce::SystemStats::getEnvironmentVariable (variable, {}); value.isNotEmpty())
            return value;
    return {};
}

/** The desktop says "de_AT.UTF-8" where the table has "de". Chinese is written in two ways, which its
    region tells. */
juce::String WithoutRegion (const juce::String& systemLanguage)
{
    const auto name = systemLanguage.upToFirstOccurrenceOf (".", false, false).replaceCharacter ('_', '-');
    if (name.startsWith ("zh-TW") || name.startsWith ("zh-HK") || name.startsWith ("zh-Hant"))
        return "zh-Hant";
    return name.upToFirstOccurrenceOf ("-", false, false);
}
} // namespace

ZTLocalizationMgr::ZTLocalizationMgr()
{
    if (firstInstance == nullptr)
        firstInstance = this;
}

ZTLocalizationMgr::~ZTLocalizationMgr()
{
    if (firstInstance == this)
        firstInstance = nullptr;
}

ZTLocalizationMgr* ZTLocalizationMgr::Get() { return firstInstance; }

void ZTLocalizationMgr::Initialize()
{
    const auto code = GetISO2Code (WithoutRegion (SystemLanguage()));
    if (code.isEmpty() || code == "C" || code == "POSIX") // a desktop without a language of its own
        return SetLanguage (kEnglish);

    for (int each = 0; each < kNumLanguages; ++each)
        if (code == languages[each].code)
            return SetLanguage ((ZTLanguage) each);
    std::printf ("LOCALIZATION ERROR: Unable to determine the language.  %s\n", code.toRawUTF8());
}

void ZTLocalizationMgr::SetLanguage (ZTLanguage newLanguage)
{
    language = newLanguage;
    const juce::File file (GetZTKFilePath (kPathLocalization) + "/" + GetLanguageCode (language)
                           + ".strings");
    juce::LocalisedStrings::setCurrentMappings (file.existsAsFile() ? new juce::LocalisedStrings (file, false)
                                                                    : nullptr);
}

juce::String ZTLocalizationMgr::GetLanguageCode (ZTLanguage l) { return NameOf (l, &LanguageNames::code); }
juce::String ZTLocalizationMgr::GetLanguageSelectionString (ZTLanguage l)
{
    return NameOf (l, &LanguageNames::nativeName);
}

juce::String ZTLocalizationMgr::GetLanguageSelectionEnglishString (ZTLanguage l)
{
    return NameOf (l, &LanguageNames::englishName);
}

juce::String ZTLocalizationMgr::GetISO2Code (const juce::String& systemCode)
{
    for (const auto& row : systemCodes)
        if (systemCode == row.systemCode)
            return row.code;
    return systemCode;
}

juce::String ZTLocalizationMgr::Translate (const juce::String& text, ZTLanguage& answeredIn) const
{
    const auto translated = juce::translate (text);
    answeredIn = translated == text ? kEnglish : language;
    return translated;
}

juce::String ZTLocalizationMgr::TranslateWith1Param (const juce::String& text, const juce::String& parameter,
                                                     ZTLanguage& answeredIn) const
{
    return Translate (text, answeredIn).replace ("%s", parameter);
}

juce::String ZTLocalizationMgr::_Translate (const juce::String& text, ZTLanguage& answeredIn)
{
    return firstInstance != nullptr ? firstInstance->Translate (text, answeredIn) : text;
}

juce::String ZTLocalizationMgr::_TranslateWith1Param (const juce::String& text, const juce::String& parameter,
                                                      ZTLanguage& answeredIn)
{
    return firstInstance != nullptr ? firstInstance->TranslateWith1Param (text, parameter, answeredIn) : text;
}
