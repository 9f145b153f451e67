#include "platform/app/ZTSettingsFile.h"

#include "platform/app/ZTBackground.h"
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

/** Anybody may have set a text, so it stays well below what a whole file may hold. */
constexpr ZTSafeParser::Limits limitsOfText{ 1024, 128 }, limitsOfFile{ ZTSafeParser::cAnyNumber, 256 };

/** The element that a text stands for; null when it would read back as another text. */
std::unique_ptr<juce::XmlElement> ElementOf (const juce::String& text)
{
    const auto format = juce::XmlElement::TextFormat().singleLine().withoutHeader();
    auto element = text.startsWithChar ('<') ? ZTSafeParser::parseXml (text, limitsOfText) : nullptr;
    return element != nullptr && element->toString (format) == text ? std::move (element) : nullptr;
}

/** The toolkit would read any file, and some bring it down. */
const juce::File& WithoutDamage (const juce::File& path)
{
    if (! path.exists())
        return path;
    bool isWhole = true;
    const auto document = ZTSafeParser::parseXmlFile (path, limitsOfFile, &isWhole);
    const bool isReadable = document != nullptr && document->hasTagName ("PROPERTIES");
    if (isReadable && isWhole)
        return path;

    const auto name = path.getFullPathName().toStdString();
    const bool kept = ZTFileOps::keepDamaged (name).has_value();
    const bool hasRest = isReadable && ZTFileOps::writeWhole (name, document->toString().toStdString());
    std::fprintf (stderr, "The settings file %s %s%s.\n", name.c_str(),
                  hasRest ? "has texts that are too long, which count as empty"
                          : "can't be read and counts as empty",
                  kept ? "; it is kept as .bad" : "");
    return path;
}
} // namespace

ZTSettingsFile::ZTSettingsFile (const juce::File& path, Saves when)
    : juce::PropertiesFile (WithoutDamage (path), WrittenByHand()), saves (when)
{
}

ZTSettingsFile::~ZTSettingsFile() { saveIfNeeded(); }

std::string ZTSettingsFile::makeText()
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
    return document.toString().toStdString();
}

void ZTSettingsFile::awaitBackground()
{
    if (written.valid() && ! written.get())
        setNeedsToBeSaved (true);
}

void ZTSettingsFile::saveInBackgroundIfNeeded()
{
    if (written.valid() && written.wait_for (std::chrono::seconds (0)) != std::future_status::ready)
        return;
    awaitBackground();
    if (! needsToBeSaved())
        return;

    const auto result = std::make_shared<std::promise<bool>>();
    written = result->get_future();
    setNeedsToBeSaved (false);
    ZTBackground::wait ([result, path = getFile().getFullPathName().toStdString(), text = makeText()]
                        { result->set_value (ZTFileOps::writeWhole (path, text)); },
                        [self = juce::WeakReference<ZTSettingsFile> (this)]
                        {
                            if (self != nullptr && self->needsToBeSaved()) // for what was changed meanwhile
                                self->saveInBackgroundIfNeeded();
                        });
}

bool ZTSettingsFile::saveIfNeeded()
{
    awaitBackground();
    return ! needsToBeSaved() || save();
}

bool ZTSettingsFile::save()
{
    awaitBackground();
    ZTFileOps::StDiskLater later;
    if (! ZTFileOps::writeWhole (getFile().getFullPathName().toStdString(), makeText()))
        return false;
    if (juce::MessageManager::existsAndIsCurrentThread())
        if (auto rest = later.takeRest())
            ZTBackground::wait (std::move (rest));
    setNeedsToBeSaved (false);
    return true;
}

void ZTSettingsFile::propertyChanged()
{
    juce::PropertiesFile::propertyChanged();
    if (saves == Saves::everyChange && ! save())
        std::fprintf (stderr,
                      "The settings file %s can't be written; its changes hold until the program ends.\n",
                      getFile().getFullPathName().toRawUTF8());
}
