#pragma once

#include "library/IZTK2Driver.h"
#include "ZTToolkit.h"

class CZTK2Info;

/** Bandwidth of all buses of one type. Index -1 names the totals; other indices out of range answer 0. */
class ZTK2BusStats
{
public:
    ZTK2BusStats (ZTK2BusType, CZTK2Info*);

    void Update (CZTK2Info*);

    int NumBusses() const;
    ZTK2BusInfo GetBusInfo (int index) const;
    uint32_t GetBandwidthMaximum (int index) const;
    uint32_t GetBandwidthLimit (int index) const;
    uint32_t GetBandwidthAvailable (int index) const;
    uint32_t GetBandwidthAllocated (int index) const;
    uint32_t GetBandwidthConsumed (int index) const;
    uint32_t GetBandwidthReserved (int index) const;
    static uint32_t GetBandwidthReserved (const ZTK2BusInfo*);

    // One item for each bus, joined by ", ".
    juce::String GetBusSpeedsString() const;
    juce::String GetComsumedPercentagesString() const;
    juce::String GetReservedPercentagesString() const;

private:
    juce::String Join (const std::function<juce::String (const ZTK2BusInfo&)>& item) const;

    ZTK2BusType type;
    std::vector<ZTK2BusInfo> records; // the totals first
};
