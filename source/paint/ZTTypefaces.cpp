/*
 * Loads the typeface of a style from a file, keeps it for the rest of the run and makes fonts of
 * it, or of a system font where there is none. A finder has to be set before a style is first
 * loaded, since results are kept.
 */
#include "paint/ZTTypefaces.h"

#include "platform/ZTFolders.h"

#include <map>

namespace
{
juce::File findInstalled (const juce::String& style)
{
    const juce::File folder (ZTFolders::installedSupport() + "/Fonts");
    const auto index = juce::JSON::parse (folder.getChildFile ("index.json"));
    // Without a readable index the parsed value has size 0, so the loop is skipped and an empty
    // file returned.
    for (int i = 0; i < index.size(); ++i)
        if (index[i]["style"] == style)
            return folder.getChildFile (index[i]["file"].toString());
    return {};
}

ZTTypefaces::Finder find = findInstalled;

/** The toolkit makes no font of a missing typeface: it ends the program. */
juce::Font fontOf (const char* style, int otherwise, float height)
{
    const auto typeface = ZTTypefaces::load (style);
    return typeface != nullptr ? juce::Font (typeface).withHeight (height) : juce::Font (height, otherwise);
}
} // namespace

namespace ZTTypefaces
{
juce::Typeface::Ptr load (const char* style)
{
    static std::map<juce::String, juce::Typeface::Ptr> loaded;
    // A new style enters as null, so a file that fails to load is sought once and stays null.
    const auto [found, isNew] = loaded.try_emplace (style);
    juce::MemoryBlock data;
    if (isNew && find (style).loadFileAsData (data))
        found->second = juce::Typeface::createSystemTypefaceFor (data.getData(), data.getSize());
    return found->second;
}

juce::Font bold (float height) { return fontOf ("bold", juce::Font::bold, height); }
juce::Font regular (float height) { return fontOf ("regular", juce::Font::plain, height); }

void setFinder (Finder finder) { find = finder; }
} // namespace ZTTypefaces
