/*
 * Moves, copies, drops and saves what several stores keep under a unit's identifier. The
 * operations strip the offline bit from the identifiers they are given, then go through copyUnit
 * or forgetUnits, which hand the call on to the stores. toXml and fromXml work by way of a
 * temporary UnitSettings that holds a single unit.
 */
#include "engine/settings/UnitSettings.h"

namespace
{
constexpr auto idAttribute = "id";
}

void UnitSettings::move (std::uint64_t makeshift, std::uint64_t unit)
{
    // Both are stripped before they are compared: an identifier with the bit and without it means
    // one unit, and going on would let forget erase the settings just copied onto themselves.
    makeshift = HardwareIds::withoutOfflineBit (makeshift);
    unit = HardwareIds::withoutOfflineBit (unit);
    if (makeshift == unit)
        return;

    copyUnit (*this, makeshift, unit, UnitCopy::replacesOwn);
    forget (makeshift);
}

void UnitSettings::takeOver (std::uint64_t absent, std::uint64_t standIn)
{
    copyUnit (*this, HardwareIds::withoutOfflineBit (absent), HardwareIds::withoutOfflineBit (standIn),
              UnitCopy::keepsOwn);
}

void UnitSettings::forget (std::uint64_t makeshift)
{
    // Stored identifiers have no offline bit, so this one has to lose its own or nothing would
    // match.
    forgetUnits ([id = HardwareIds::withoutOfflineBit (makeshift)] (std::uint64_t own) { return own == id; });
}

void UnitSettings::forgetMakeshift() { forgetUnits (HardwareIds::isMakeshift); }

void UnitSettings::copyUnit (const UnitSettings& source, std::uint64_t from, std::uint64_t to, UnitCopy copy)
{
    channels.copyUnit (source.channels, from, to, copy);
    headphones.copyUnit (source.headphones, from, to, copy);
    surround.copyUnit (source.surround, from, to, copy);
    // Nobody arranges units that are away: they stand behind the others. So an order that was chosen stays.
    orders.copyUnit (source.orders, from, to);
    hiddenChannels.copyUnit (source.hiddenChannels, from, to);
}

void UnitSettings::forgetUnits (const UnitFilter& filter)
{
    channels.forgetUnits (filter);
    headphones.forgetUnits (filter);
    monitors.forgetUnits (filter);
    surround.forgetUnits (filter);
    orders.forgetUnits (filter);
    hiddenChannels.forgetUnits (filter);
}

//======================================================================================================================
std::unique_ptr<juce::XmlElement> UnitSettings::toXml (std::uint64_t id) const
{
    id = HardwareIds::withoutOfflineBit (id);
    // The write functions of channels and headphones take no identifier, so a copy with this unit
    // alone keeps the other units out of the element.
    UnitSettings unit;
    unit.channels.copyUnit (channels, id, id, UnitCopy::keepsOwn);
    unit.headphones.copyUnit (headphones, id, id, UnitCopy::keepsOwn);
    unit.surround.copyUnit (surround, id, id, UnitCopy::keepsOwn);

    auto element = std::make_unique<juce::XmlElement> (tag);
    element->setAttribute (idAttribute, HardwareIds::toDecimal (id));
    unit.channels.writePadsAndLineModes (*element);
    unit.channels.writeOpticalInputsAndNames (*element);
    unit.channels.writeOpticalOutputs (*element);
    unit.surround.write (*element, id, true);
    if (! unit.headphones.isEmpty())
        unit.headphones.write (*element->createNewChildElement (HeadphoneSources::tag));
    return element;
}

void UnitSettings::fromXml (const juce::XmlElement& element, std::uint64_t id, UnitCopy copy)
{
    UnitSettings unit;
    unit.channels.read (element);
    unit.surround.read (element, kSurroundStereo, true);
    if (const auto* headphoneElement = element.getChildByName (HeadphoneSources::tag))
        unit.headphones.read (*headphoneElement);
    // The settings were read under the identifier saved in the element. The copy files them under
    // id, and the policy settles which value stays where the unit has one already.
    copyUnit (unit, savedId (element), HardwareIds::withoutOfflineBit (id), copy);
}

std::uint64_t UnitSettings::savedId (const juce::XmlElement& element)
{
    return HardwareIds::fromDecimal (element.getStringAttribute (idAttribute));
}
