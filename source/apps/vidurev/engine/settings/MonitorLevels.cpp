#include "engine/settings/MonitorLevels.h"

namespace
{
constexpr auto entryTag = "MonitorLevel", idAttribute = "HardwareID", valueAttribute = "Value";
} // namespace

std::optional<float> MonitorLevels::get (std::uint64_t id) const
{
    const auto found = levels.entries.find (HardwareIds::withoutOfflineBit (id));
    return found != levels.entries.end() ? std::optional (found->second) : std::nullopt;
}

void MonitorLevels::set (std::uint64_t id, float dB)
{
    if (get (id) != dB)
        levels.set (dB, HardwareIds::withoutOfflineBit (id));
}

void MonitorLevels::read (const juce::XmlElement& element)
{
    for (const auto* entry : element.getChildWithTagNameIterator (entryTag))
        set (HardwareIds::fromDecimal (entry->getStringAttribute (idAttribute)),
             static_cast<float> (entry->getDoubleAttribute (valueAttribute)));
}

void MonitorLevels::write (juce::XmlElement& element) const
{
    for (const auto& [key, level] : levels.entries)
    {
        auto* entry = element.createNewChildElement (entryTag);
        entry->setAttribute (idAttribute, HardwareIds::toDecimal (std::get<0> (key)));
        entry->setAttribute (valueAttribute, level);
    }
}
