#include "paint/ZTTypefaces.h"

#include "paint/ZTFiles.h"

#include <iostream>
#include <map>

namespace
{
constexpr auto roboto = "/usr/share/fonts/truetype/roboto/unhinted/RobotoTTF";
constexpr auto condensed = "/usr/share/fonts/truetype/roboto/unhinted";
constexpr auto droid = "/usr/share/fonts/truetype/droid";
} // namespace

namespace ZTTypefaces
{
const File files[] = {
    { mainFamily, "light", "Roboto-Light.ttf", roboto },
    { mainFamily, "light italic", "Roboto-LightItalic.ttf", roboto },
    { mainFamily, "regular", "Roboto-Regular.ttf", roboto },
    { mainFamily, "italic", "Roboto-Italic.ttf", roboto },
    { mainFamily, "bold", "Roboto-Bold.ttf", roboto },
    { mainFamily, "bold italic", "Roboto-BoldItalic.ttf", roboto },
    { "Arial", "regular", "Roboto-Regular.ttf", roboto },

    // What the toolkit asks for when a text names no typeface.
    { "<Sans-Serif>", "<regular>", "Roboto-Regular.ttf", roboto },
    { "<Sans-Serif>", "regular", "Roboto-Regular.ttf", roboto },
    { "<Sans-Serif>", "italic", "Roboto-Italic.ttf", roboto },
    { "<Sans-Serif>", "bold", "Roboto-Bold.ttf", roboto },
    { "<Sans-Serif>", "bold italic", "Roboto-BoldItalic.ttf", roboto },

    { "Arial Narrow", "condensed bold", "RobotoCondensed-Bold.ttf", condensed },
    { eastAsianFamily, "regular", "DroidSansFallbackFull.ttf", droid },
    { eastAsianFamily, "bold", "DroidSansFallbackFull.ttf", droid },
    { eastAsianFamily, "italic", "DroidSansFallbackFull.ttf", droid },
    { eastAsianFamily, "bold italic", "DroidSansFallbackFull.ttf", droid },
};
const int numFiles = (int) std::size (files);

juce::File find (const File& file) { return juce::File (file.folder).getChildFile (file.file); }

juce::Typeface::Ptr load (const char* style)
{
    static std::map<juce::String, juce::Typeface::Ptr> loaded;
    auto& typeface = loaded[style];
    for (const auto& file : files)
    {
        juce::MemoryBlock data;
        if (typeface == nullptr && juce::String (file.style) == style && find (file).loadFileAsData (data))
            typeface = juce::Typeface::createSystemTypefaceFor (data.getData(), data.getSize());
    }
    return typeface;
}

bool write (const juce::File& folder)
{
    juce::Array<juce::var> index;
    for (const auto& file : files)
    {
        juce::MemoryBlock data;
        if (! find (file).loadFileAsData (data))
        {
            std::cerr << find (file).getFullPathName() << " is missing: ./setup installs it\n";
            return false;
        }
        if (! ZTFiles::write (folder.getChildFile (file.file), data.getData(), data.getSize()))
            return false;

        juce::DynamicObject::Ptr entry = new juce::DynamicObject();
        entry->setProperty ("file", file.file);
        entry->setProperty ("name", juce::String (file.family).toLowerCase());
        entry->setProperty ("style", file.style);
        index.add (entry.get());
    }
    return ZTFiles::writeText (folder.getChildFile ("index.json"), juce::JSON::toString (index));
}

juce::Font bold (float height) { return juce::Font (load ("bold")).withHeight (height); }
juce::Font regular (float height) { return juce::Font (load ("regular")).withHeight (height); }
} // namespace ZTTypefaces
