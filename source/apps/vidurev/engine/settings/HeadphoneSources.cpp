/*
 * Keeps a source number for each pair of unit and headphone, and converts the pairs to and from
 * XML. In memory the two are separate keys; in XML they share one hex number. Identifiers are
 * masked on every way in, which keeps the top four bits free for the headphone.
 */
#include "engine/settings/HeadphoneSources.h"

namespace
{
constexpr auto entryTag = "HpDeviceMixInSource";
constexpr auto keyAttribute = "HpNumPlusDeviceHwID";
constexpr auto valueAttribute = "Value";

/** As text, the headphone's number stands in the top four bits, above the unit's identifier. */
constexpr int numberShift = 60;
constexpr auto idMask = (std::uint64_t (1) << numberShift) - 1;
} // namespace

int HeadphoneSources::get (std::uint64_t id, unsigned headphone) const
{
    return sources.get (headphone == 2 ? 2 : 1, id & idMask, headphone);
}

void HeadphoneSources::set (std::uint64_t id, unsigned headphone, int source)
{
    sources.set (source, id & idMask, headphone);
}

void HeadphoneSources::copyUnit (const HeadphoneSources& source, std::uint64_t from, std::uint64_t to,
                                 UnitCopy copy)
{
    sources.copyUnit (source.sources, from & idMask, to & idMask, copy);
}

void HeadphoneSources::read (const juce::XmlElement& element)
{
    for (const auto* entry : element.getChildWithTagNameIterator (entryTag))
    {
        const auto key = HardwareIds::fromHex (entry->getStringAttribute (keyAttribute));
        // The key 0x2000000000001234 gives headphone 2, and set masks the rest down to unit
        // 0x1234.
        set (key, (unsigned) (key >> numberShift), entry->getIntAttribute (valueAttribute));
    }
}

void HeadphoneSources::write (juce::XmlElement& element) const
{
    for (const auto& [key, source] : sources.entries)
    {
        auto* entry = element.createNewChildElement (entryTag);
        const auto [id, headphone] = key;
        // Four bits hold the numbers 0 to 15; a larger one would lose its upper bits in the shift.
        entry->setAttribute (keyAttribute,
                             HardwareIds::toHex (id | std::uint64_t (headphone) << numberShift));
        entry->setAttribute (valueAttribute, source);
    }
}
