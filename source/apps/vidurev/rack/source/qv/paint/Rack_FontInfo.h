#pragma once

#include "paint/Rack_LookAndFeelInfo.h"
#include "shared/ZTLocalizationMgr.h"

/** Stands for the language that records are written in, English. */
constexpr auto kDefaultLanguage = static_cast<ZTLanguage> (-1);

/** How texts look: typeface and size for each language, and their colours in each state.

    A record whose name begins with "Language-Font-" tells for all records that use its English typeface which one
    other languages take instead.
*/
class Rack_FontInfo : public Rack_LookAndFeelInfo
{
public:
    using Rack_LookAndFeelInfo::Rack_LookAndFeelInfo;
    ~Rack_FontInfo() override;
    Rack_FontInfo& operator= (const Rack_FontInfo&) = default;

    void Load (juce::var record) override;
    void CopyParent (Rack_LookAndFeelInfo*) override;

    juce::Font GetFont (ZTLanguage = kDefaultLanguage) const;
    int GetFontSize (ZTLanguage = kDefaultLanguage) const;

    /** The typeface's name, empty when the record has none for this language. */
    juce::String GetFontStr (ZTLanguage = kDefaultLanguage) const;

    juce::Colour colorOff, colorOn, colorOffDown, colorOnDown;
    juce::Colour colorHighlight; ///< behind selected text in edit fields
    juce::Colour colorSelected;  ///< of selected text in edit fields
    juce::Colour colorBevel;
    bool hasBevel = false;
    bool bevelInFront = false;
    bool alwaysUseLanguage = false;
    juce::Rectangle<int> boundsText;

private:
    std::map<ZTLanguage, juce::Font> fonts;
    std::map<ZTLanguage, juce::String> typefaceNames;
    std::map<ZTLanguage, int> sizes;
    juce::String style;

    /** Records named "Language-Font-…", by their English typeface. */
    static std::map<juce::String, Rack_FontInfo*>& languageFonts();
};
