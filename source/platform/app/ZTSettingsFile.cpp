#include "platform/app/ZTSettingsFile.h"

#include "platform/app/ZTSafeParser.h"
#include "platform/ZTFileOps.h"

namespace
{
juce::PropertiesFile::Options WrittenByHand()
{
    juce::PropertiesFile::Options options;
    options.millisecondsBeforeSaving = -1;
    options.doNotSave = true;
    return options;
}

/** The element that a text stands for; null when it would read back as another text. */
std::unique_ptr<juce::XmlElement> ElementOf (const juce::String& text)
{
    const auto format = juce::XmlElement::TextFormat().singleLine().withoutHeader();
    auto element = text.startsWithChar ('<') ? ZTSafeParser::parseXml (text) : nullptr;
    return element != nullptr && element->toString (format) == text ? std::move (element) : nullptr;
}
} // namespace

ZTSettingsFile::ZTSettingsFile (const juce::File& path) : juce::PropertiesFile (path, WrittenByHand())
{
    if (isValidFile())
        return;
    const bool kept = ZTFileOps::keepDamaged (path.getFullPathName().toStdString());
    std::fprintf (stderr, "The settings file %s can't be read and counts as empty%s.\n",
                  path.getFullPathName().toRawUTF8(), kept ? "; it is kept as .bad" : "");
}

ZTSettingsFile::~ZTSettingsFile() { saveIfNeeded(); }

bool ZTSettingsFile::save()
{
    juce::XmlElement document ("PROPERTIES");
    const auto& values = getAllProperties();
    for (const auto& key : values.getAllKeys())
    {
        auto* entry = document.createNewChildElement ("VALUE");
        entry->setAttribute ("name", key);
        if (auto element = ElementOf (values[key]))
            entry->addChildElement (element.release());
        else
            entry->setAttribute ("val", values[key]);
    }

    if (! getFile().getParentDirectory().createDirectory() || ! document.writeTo (getFile()))
        return false;
    setNeedsToBeSaved (false);
    return true;
}
