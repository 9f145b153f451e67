#include "engine/settings/OutputMixSettings.h"

namespace
{
struct GroupFormat
{
    const char* tag; ///< also the key in the settings file
    const char* entryTag;
};

const std::array<GroupFormat, 3> formats{ {
    { "CueOutputDestinations", "CueOutputDestination" },
    { "CueMixToMonos", "CueMixToMono" },
    { "CueMixInSources", "CueMixInSource" },
} };

constexpr auto cueAttribute = "cueNum";
constexpr auto valueAttribute = "Value";
} // namespace

int OutputMixSettings::get (Group group, unsigned cue, int fallback) const
{
    const auto& entries = groups[group].entries;
    const auto found = entries.find (cue);
    return found != entries.end() ? found->second : fallback;
}

void OutputMixSettings::set (Group group, unsigned cue, int value)
{
    groups[group].entries[cue] = value;
    groups[group].changed = true;
}

void OutputMixSettings::read (const juce::PropertySet& file)
{
    for (int group = 0; group < numGroups; ++group)
    {
        const auto& format = formats[(size_t) group];
        if (const auto element = file.getXmlValue (format.tag))
            for (const auto* entry : element->getChildWithTagNameIterator (format.entryTag))
                set ((Group) group, (unsigned) entry->getIntAttribute (cueAttribute),
                     entry->getIntAttribute (valueAttribute));
    }
}

void OutputMixSettings::write (juce::PropertySet& file)
{
    for (int group = 0; group < numGroups; ++group)
    {
        auto& values = groups[(size_t) group];
        if (! values.changed || values.entries.empty())
            continue;

        const auto& format = formats[(size_t) group];
        juce::XmlElement element (format.tag);
        for (const auto [cue, value] : values.entries)
        {
            auto* entry = element.createNewChildElement (format.entryTag);
            entry->setAttribute (cueAttribute, (int) cue);
            entry->setAttribute (valueAttribute, value);
        }

        file.setValue (format.tag, &element);
        values.changed = false;
    }
}
