#include "engine/settings/OutputMixSettings.h"

#include "engine/settings/HardwareIds.h"

namespace
{
struct GroupFormat
{
    const char* tag; ///< also the key in the settings file
    const char* entryTag;
    const char* keyAttribute;
    bool hexadecimalKey;
};

const std::array<GroupFormat, 4> formats{ {
    { "CueOutputDestinations", "CueOutputDestination", "cueNum", false },
    { "CueMixToMonos", "CueMixToMono", "cueNum", false },
    { "CueMixInSources", "CueMixInSource", "cueNum", false },
    { "HpDeviceMixInSources", "HpDeviceMixInSource", "HpNumPlusDeviceHwID", true },
} };

constexpr auto valueAttribute = "Value";

/** The headphone number stands in the top four bits, above the unit's identifier. */
std::uint64_t headphoneKey (std::uint64_t deviceId, unsigned headphone)
{
    return HardwareIds::withoutOfflineBit (deviceId) | std::uint64_t (headphone) << 60;
}
} // namespace

int OutputMixSettings::getHeadphoneSource (std::uint64_t deviceId, unsigned headphone) const
{
    return get (headphoneSources, headphoneKey (deviceId, headphone), headphone == 2 ? 2 : 1);
}

void OutputMixSettings::setHeadphoneSource (std::uint64_t deviceId, unsigned headphone, int source)
{
    set (headphoneSources, headphoneKey (deviceId, headphone), source);
}

int OutputMixSettings::get (Group group, std::uint64_t key, int fallback) const
{
    const auto& entries = groups[group].entries;
    const auto found = entries.find (key);
    return found != entries.end() ? found->second : fallback;
}

void OutputMixSettings::set (Group group, std::uint64_t key, int value)
{
    groups[group].entries[key] = value;
    groups[group].changed = true;
}

void OutputMixSettings::read (const juce::PropertySet& file)
{
    for (int group = 0; group < numGroups; ++group)
    {
        const auto& format = formats[(size_t) group];
        const auto element = file.getXmlValue (format.tag);
        if (element == nullptr)
            continue;

        for (const auto* entry : element->getChildWithTagNameIterator (format.entryTag))
        {
            const auto key = entry->getStringAttribute (format.keyAttribute);
            set ((Group) group,
                 format.hexadecimalKey ? HardwareIds::fromHex (key) : HardwareIds::fromDecimal (key),
                 entry->getIntAttribute (valueAttribute));
        }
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
        for (const auto& [key, value] : values.entries)
        {
            auto* entry = element.createNewChildElement (format.entryTag);
            entry->setAttribute (format.keyAttribute, format.hexadecimalKey ? HardwareIds::toHex (key)
                                                                            : HardwareIds::toDecimal (key));
            entry->setAttribute (valueAttribute, value);
        }

        file.setValue (format.tag, &element);
        values.changed = false;
    }
}
