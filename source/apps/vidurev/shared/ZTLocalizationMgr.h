#pragma once

#include "ZTToolkit.h"

enum ZTLanguage : int
{
    kChineseSimplified = 0,
    kChineseTraditional = 1,
    kEnglish = 2,
    kFrench = 3,
    kGerman = 4,
    kJapanese = 5,
    kSpanish = 6,
    kNumLanguages = 7
};

/** Chooses the language of the windows and says in which language a text came back, since each has fonts
    of its own. The first instance is the one that the static functions use. */
class ZTLocalizationMgr
{
public:
    ZTLocalizationMgr();
    ~ZTLocalizationMgr();

    static ZTLocalizationMgr* Get();

    /** Takes the language of the user's desktop. */
    void Initialize();

    /** Without a file for it, texts stay as they are. */
    void SetLanguage (ZTLanguage);
    ZTLanguage GetLanguage() const { return language; }

    static juce::String GetLanguageCode (ZTLanguage);
    static juce::String GetLanguageSelectionString (ZTLanguage);
    static juce::String GetLanguageSelectionEnglishString (ZTLanguage);

    /** The code of a language as files are named, for one as the operating system names it. */
    static juce::String GetISO2Code (const juce::String&);

    juce::String Translate (const juce::String& text, ZTLanguage& answeredIn) const;
    juce::String TranslateWith1Param (const juce::String& text, const juce::String& parameter,
                                      ZTLanguage& answeredIn) const;

    /** The same through the first instance; without one the text comes back and the language is left
        alone. */
    static juce::String _Translate (const juce::String& text, ZTLanguage& answeredIn);
    static juce::String _TranslateWith1Param (const juce::String& text, const juce::String& parameter,
                                              ZTLanguage& answeredIn);

private:
    ZTLanguage language = kEnglish;

    JUCE_DECLARE_NON_COPYABLE (ZTLocalizationMgr)
};
