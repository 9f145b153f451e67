/*
 * Reads a folder of licences once, in the constructor, into maps from a language's own name to its
 * document and its strings, and answers later questions from those maps. A folder's code has to
 * pass through the table of names first, so a language that the table lacks drops out even if it
 * has a document. The choice of a language starts at the desktop's number, becomes a code, then a
 * name, and is then checked against the documents.
 */
#include "licence-pane/LicenceLanguages.h"

#include "platform/ZTPropertyList.h"
#include "shared/ZTLocalizationMgr.h"

namespace
{
// The number from GetLanguage() and kEnglish both index this array, so its order has to follow
// theirs.
constexpr const char* codes[kNumLanguages] = { "zh-Hans", "zh-Hant", "en", "fr", "de", "ja", "es" };

std::map<juce::String, juce::String> readNames (const juce::File& table)
{
    std::map<juce::String, juce::String> names;
    ZTPropertyValue root;
    // A failed parse is reported but doesn't stop the set-up.
    if (! ZTPropertyList::parse (table.loadFileAsString().toStdString(), root))
        std::fprintf (stderr, "Missing ConversionTable.plist file\n");
    for (const auto& entry : root.entries)
        names[juce::String::fromUTF8 (entry.name.c_str())] =
            juce::String::fromUTF8 (entry.value.text.c_str());
    return names;
}
} // namespace

LicenceLanguages::LicenceLanguages (const juce::File& folder)
    : nativeNames (readNames (folder.getChildFile ("ConversionTable.plist")))
{
    auto found = folder.findChildFiles (juce::File::findDirectories, false, "*.lproj");
    // Two codes may share a name, and then the later folder replaces the earlier one. Sorting
    // makes that outcome independent of the order on the disk.
    found.sort();
    for (const auto& language : found)
    {
        const auto name = nativeNameForLanguage (language.getFileNameWithoutExtension());
        if (name.isEmpty() || language.getFileName().startsWithChar ('.'))
            continue;
        if (const auto table = language.getChildFile ("Localizable.strings"); table.existsAsFile())
            strings[name] = std::make_unique<juce::LocalisedStrings> (table, false);
        // The last one found wins, so License.rtfd goes before EULA.rtf, and that before EULA. The
        // test is exists(), since a document may be a folder.
        for (const char* document : { "EULA", "EULA.rtf", "License.rtfd" })
            if (const auto file = language.getChildFile (document); file.exists())
                documents[name] = file;
    }
    for (const auto& [name, file] : documents)
        sortedAvailableLanguages.add (name);
    sortedAvailableLanguages.sort (true);
}

juce::File LicenceLanguages::documentFor (const juce::String& nativeName) const
{
    const auto found = documents.find (nativeName);
    return found != documents.end() ? found->second : juce::File();
}

juce::String LicenceLanguages::nativeNameForLanguage (const juce::String& code) const
{
    const auto found = nativeNames.find (code);
    return found != nativeNames.end() ? found->second : juce::String();
}

juce::String LicenceLanguages::nativeLocalizedString (const juce::String& key,
                                                      const juce::String& nativeName) const
{
    const auto found = strings.find (nativeName);
    return found != strings.end() ? found->second->translate (key) : key;
}

juce::String LicenceLanguages::preferred() const
{
    ZTLocalizationMgr desktop;
    desktop.Initialize();
    return nativeNameForLanguage (codes[desktop.GetLanguage()]);
}

juce::String LicenceLanguages::preferredAvailable() const
{
    for (const auto& name : { preferred(), nativeNameForLanguage (codes[kEnglish]) })
        if (documents.count (name) > 0)
            return name;
    // With no documents at all this is an empty string, as JUCE gives for an index out of range.
    return sortedAvailableLanguages[0];
}
