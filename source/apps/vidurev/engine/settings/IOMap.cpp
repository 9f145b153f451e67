#include "engine/settings/IOMap.h"

namespace
{
constexpr int directions[] = { 1, 0 };
constexpr auto presetKey = "kPropIOMapPreset";
} // namespace

const char* IOMap::keyOf (int direction)
{
    return direction == 1 ? "kPropDriverIOMapInput" : "kPropDriverIOMapOutput";
}

SIOMapEntry* IOMap::getEntry (unsigned index, int direction)
{
    auto& entries = list (direction);
    return index < entries.size() ? &entries[index] : nullptr;
}

void IOMap::setEntry (unsigned index, int direction, const SIOMapEntry& entry)
{
    auto& entries = list (direction);
    if (index < maxEntries && index >= entries.size())
        entries.resize (index + 1);
    if (index < entries.size())
        entries[index] = entry;
    changed = true;
}

void IOMap::setSize (int direction, unsigned size)
{
    if (size < maxEntries)
        list (direction).resize (size);
    changed = true;
}

std::unique_ptr<juce::XmlElement> IOMap::toXml (int direction) const
{
    const auto& entries = lists[direction == 1 ? 1 : 0];
    if (entries.empty())
        return nullptr;

    auto element = std::make_unique<juce::XmlElement> (keyOf (direction));
    for (const auto& entry : entries)
    {
        auto* child = element->createNewChildElement ("IOMapEntry");
        child->setAttribute ("hwID", entry.hwID);
        child->setAttribute ("hwType", entry.hwType);
        child->setAttribute ("name", entry.name);
        child->setAttribute ("channelType", entry.channelType);
        child->setAttribute ("channel", entry.channel);
    }
    return element;
}

void IOMap::replace (Entries& entries, const juce::XmlElement& element)
{
    entries.clear();
    for (const auto* child : element.getChildIterator())
        if (entries.size() < maxEntries)
            entries.push_back ({ child->getStringAttribute ("hwID"), child->getStringAttribute ("hwType"),
                                 child->getStringAttribute ("name"),
                                 child->getStringAttribute ("channelType"),
                                 child->getIntAttribute ("channel", -1) });
}

void IOMap::fromXml (const juce::XmlElement& parent)
{
    for (const int direction : directions)
    {
        if (const auto* element = parent.getChildByName (keyOf (direction)))
        {
            replace (list (direction), *element);
            changed = true;
        }
    }
}

bool IOMap::read (const juce::PropertySet& file)
{
    presetName = file.getValue (presetKey);

    bool found = false;
    for (const int direction : directions)
    {
        if (const auto element = file.getXmlValue (keyOf (direction)))
        {
            replace (list (direction), *element);
            found = true;
        }
    }
    return found;
}

void IOMap::write (juce::PropertySet& file, bool usingDefault)
{
    if (usingDefault || presetName.isEmpty())
        file.removeValue (presetKey);
    else
        file.setValue (presetKey, presetName);

    if (! usingDefault && ! changed)
        return;

    for (const int direction : directions)
    {
        if (const auto element = usingDefault ? nullptr : toXml (direction))
            file.setValue (keyOf (direction), element.get());
        else
            file.removeValue (keyOf (direction));
    }

    // The lists stay, so the map has to be written as soon as it is no longer the default one.
    changed = usingDefault;
}
