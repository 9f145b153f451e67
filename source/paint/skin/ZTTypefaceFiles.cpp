#include "paint/skin/ZTTypefaceFiles.h"

#include "paint/ZTFiles.h"
#include "paint/ZTTypefaces.h"

#include <iostream>

namespace
{
struct Row
{
    const char* family; ///< under which the programs ask for it
    const char* style;
    const char* file;
    const char* folder;

    juce::File find() const { return juce::File (folder).getChildFile (file); }
};

constexpr auto roboto = "/usr/share/fonts/truetype/roboto/unhinted/RobotoTTF";
constexpr auto condensed = "/usr/share/fonts/truetype/roboto/unhinted";
constexpr auto droid = "/usr/share/fonts/truetype/droid";
constexpr auto mainFamily = ZTTypefaces::mainFamily, eastAsianFamily = ZTTypefaces::eastAsianFamily;

/** The first row with a style is that of the skin's own hand. */
constexpr Row rows[] = {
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

juce::File findByStyle (const juce::String& style)
{
    for (const auto& row : rows)
        if (style == row.style)
            return row.find();
    return {};
}
} // namespace

namespace ZTTypefaceFiles
{
bool use()
{
    for (const auto& row : rows)
        if (! row.find().existsAsFile())
        {
            std::cerr << row.find().getFullPathName() << " is missing: ./setup installs it\n";
            return false;
        }
    ZTTypefaces::setFinder (findByStyle);
    return true;
}

bool write (const juce::File& folder)
{
    juce::Array<juce::var> index;
    for (const auto& row : rows)
    {
        juce::MemoryBlock data;
        if (! row.find().loadFileAsData (data)
            || ! ZTFiles::write (folder.getChildFile (row.file), data.getData(), data.getSize()))
            return false;

        juce::DynamicObject::Ptr entry = new juce::DynamicObject();
        entry->setProperty ("file", row.file);
        entry->setProperty ("name", juce::String (row.family).toLowerCase());
        entry->setProperty ("style", row.style);
        index.add (entry.get());
    }
    return ZTFiles::writeText (folder.getChildFile ("index.json"), juce::JSON::toString (index));
}
} // namespace ZTTypefaceFiles
