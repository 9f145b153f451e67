#include "device-info/ZTK2BusStats.h"

#include "device-info/CZTK2Info.h"

namespace
{
constexpr uint32_t bandwidthPerSpeedUnit = 98240;

/** The fields that add up in the totals. In this order: maximum, limit, available, allocated, consumed. */
constexpr uint32_t ZTK2BusInfo::*summed[] = { &ZTK2BusInfo::maximumBandwidth, &ZTK2BusInfo::usableBandwidth,
                                              &ZTK2BusInfo::availableBandwidth,
                                              &ZTK2BusInfo::allocatedBandwidth,
                                              &ZTK2BusInfo::consumedBandwidth };

juce::String PercentText (uint32_t part, uint32_t whole)
{
    return whole == 0 ? juce::String ("0%") : juce::String ((int) ((double) part / whole * 100.0)) + "%";
}
} // namespace

ZTK2BusStats::ZTK2BusStats (ZTK2BusType busType, CZTK2Info* info) : type (busType) { Update (info); }

void ZTK2BusStats::Update (CZTK2Info* info)
{
    records.assign (1, ZTK2BusInfo{});
    for (int bus = 0, end = info != nullptr ? info->NumBusses() : 0; bus < end; ++bus)
    {
        ZTK2BusInfo record{};
        if (info->GetBusInfo (bus, &record, sizeof (record)) != kZTK2OK || record.type != type)
            continue;
        for (const auto field : summed)
            records[0].*field += record.*field;
        records.push_back (record);
    }
}

int ZTK2BusStats::NumBusses() const { return (int) records.size() - 1; }

ZTK2BusInfo ZTK2BusStats::GetBusInfo (int index) const
{
    return index >= -1 && index < NumBusses() ? records[(size_t) (index + 1)] : ZTK2BusInfo{};
}

uint32_t ZTK2BusStats::GetBandwidthMaximum (int index) const { return GetBusInfo (index).*summed[0]; }
uint32_t ZTK2BusStats::GetBandwidthLimit (int index) const { return GetBusInfo (index).*summed[1]; }
uint32_t ZTK2BusStats::GetBandwidthAvailable (int index) const { return GetBusInfo (index).*summed[2]; }
uint32_t ZTK2BusStats::GetBandwidthAllocated (int index) const { return GetBusInfo (index).*summed[3]; }
uint32_t ZTK2BusStats::GetBandwidthConsumed (int index) const { return GetBusInfo (index).*summed[4]; }

uint32_t ZTK2BusStats::GetBandwidthReserved (int index) const
{
    const auto bus = GetBusInfo (index);
    return GetBandwidthReserved (&bus);
}

uint32_t ZTK2BusStats::GetBandwidthReserved (const ZTK2BusInfo* bus)
{
    if (bus == nullptr)
        return 0;
    const auto inUse = (uint64_t) (bus->*summed[2]) + bus->*summed[3];
    return inUse < bus->*summed[0] ? (uint32_t) (bus->*summed[0] - inUse) : 0;
}

juce::String ZTK2BusStats::Join (const std::function<juce::String (const ZTK2BusInfo&)>& item) const
{
    juce::StringArray items;
    for (int bus = 0; bus < NumBusses(); ++bus)
        items.add (item (GetBusInfo (bus)));
    return items.joinIntoString (", ");
}

juce::String ZTK2BusStats::GetBusSpeedsString() const
{
    return Join ([] (auto& bus) { return juce::String (bus.*summed[0] / bandwidthPerSpeedUnit); });
}

juce::String ZTK2BusStats::GetComsumedPercentagesString() const
{
    return Join ([] (auto& bus) { return PercentText (bus.*summed[4], bus.*summed[0]); });
}

juce::String ZTK2BusStats::GetReservedPercentagesString() const
{
    return Join ([] (auto& bus) { return PercentText (GetBandwidthReserved (&bus), bus.*summed[0]); });
}
