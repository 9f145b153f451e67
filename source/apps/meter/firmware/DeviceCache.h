#pragma once

#include "device-info/CZTK2Info.h"

/** The units that are known, and the last firmware that each was offered or got. Eight units; a ninth isn't known.
    Message thread only. */
class DeviceCache
{
public:
    /** Looks at the units again; true when one has come or gone. One that is away for a moment counts as there. */
    bool UpdateCache();

    /** Notes the firmware image for the unit; false when the unit can't be known. */
    bool Add (int unit, const FWFirmwareUpdatePlainHeader&);

    bool AlreadyDidThisUpdate (int unit, const FWFirmwareUpdatePlainHeader&) const;

private:
    struct Slot
    {
        uint64_t hardwareID = 0; ///< 0 for a free one
        FWFirmwareUpdatePlainHeader header{};
        bool recorded = false;
    };

    Slot* Find (uint64_t hardwareID);

    Slot slots[8];
};
