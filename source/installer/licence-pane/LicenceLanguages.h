#pragma once

#include "ZTToolkit.h"

/** The languages in which a folder of licences has texts: a folder "CODE.lproj" for each, and a table of their names.

    Languages go by the names that they give themselves.
*/
class LicenceLanguages
{
public:
    explicit LicenceLanguages (const juce::File& folder);

    /** Those with a document, sorted. */
    const juce::StringArray& available() const { return sortedAvailableLanguages; }
    juce::File documentFor (const juce::String& nativeName) const;

    /** Empty for a code that the table of names lacks. */
    juce::String nativeNameForLanguage (const juce::String& code) const;

    /** The key itself when the language or the text is missing. */
    juce::String nativeLocalizedString (const juce::String& key, const juce::String& nativeName) const;
    bool hasStrings (const juce::String& nativeName) const { return strings.count (nativeName) > 0; }

    /** The language of the user's desktop, whether or not there is a document in it. */
    juce::String preferred() const;

    /** The language to show a document in: the user's, else English, else the first. */
    juce::String preferredAvailable() const;

private:
    std::map<juce::String, juce::String> nativeNames; ///< by code
    std::map<juce::String, std::unique_ptr<juce::LocalisedStrings>> strings;
    std::map<juce::String, juce::File> documents;
    juce::StringArray sortedAvailableLanguages;
};
