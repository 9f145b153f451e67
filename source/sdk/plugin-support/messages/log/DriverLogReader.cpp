/*
 * Reads, writes and clears the driver's log and sets its levels, all through control calls on one
 * device handle that is open as long as the object lives. Reading follows an index that counts
 * entries, compares it with the driver's write index and fetches what lies between in limited
 * portions. The level tables are kept here as copies: a change is made in the copy first, and then
 * the whole table is sent.
 */
#include "messages/log/DriverLogReader.h"

#include <algorithm>
#include <stdexcept>

namespace
{
constexpr uint32_t entriesInCall = 84; // what fits into a page of memory
constexpr int lowestLevel = 2;         // logging level 0, which nobody can choose
} // namespace

DriverLogReader::DriverLogReader() : device (OpenZTK2SystemDevice())
{
    if (device == 0)
        throw std::runtime_error ("Cannot open system driver.");

    uint32_t size = 0;
    // A throwing constructor doesn't run the destructor, so the handle has to be closed here by
    // hand.
    if (ZTFAILED (ZTK2Ioctl (device, kZTK2SelLogGetSize, nullptr, 0, &logSize, sizeof (logSize), &size))
        || size != sizeof (logSize))
    {
        CloseZTK2SystemDevice (device);
        throw std::runtime_error ("Cannot retrieve log size from driver.\n");
    }

    // The size that comes back becomes the number of facilities, one byte for each. It limits the
    // next call and what sendLevels transmits, so this call has to come first.
    ZTK2Ioctl (device, kZTK2SelLogGetFacilityLevels, nullptr, 0, levels, sizeof (levels), &numFacilities);
    ZTK2Ioctl (device, kZTK2SelLogGetFacilityDPFLevels, nullptr, 0, printLevels, numFacilities, nullptr);
    // Facility 0 speaks for all. A table value of 5 gives level 3, and values below 3 are raised
    // to level 1.
    currentLevel = std::max (levels[0] - lowestLevel, 1);
}

DriverLogReader::~DriverLogReader() { CloseZTK2SystemDevice (device); }

std::optional<uint32_t> DriverLogReader::writeIndex() const
{
    uint32_t index = 0, size = 0;
    const auto status = ZTK2Ioctl (device, kZTK2SelLogGetIndex, nullptr, 0, &index, sizeof (index), &size);
    return ZTSUCCEEDED (status) && size == sizeof (index) ? std::optional<uint32_t> (index) : std::nullopt;
}

/** An eighth of the ring stays out of reach: it may be written anew while somebody reads. */
uint32_t DriverLogReader::startBefore (uint32_t index) const
{
    // With a ring of 8000 entries the margin is 7000: index 10000 gives 3000, and index 5000 gives
    // 0, as the subtraction would wrap below zero.
    const uint32_t margin = logSize - logSize / 8;
    return index > margin ? index - margin : 0;
}

uint32_t DriverLogReader::Read (ZTLogEntry* entries, uint32_t maxEntries)
{
    auto end = writeIndex();
    if (! end)
        return 0;

    // Where this reader stopped may have been overwritten since, or the log was emptied by somebody else.
    if (! nextIndex || *nextIndex > *end || *end - *nextIndex > logSize)
        nextIndex = startBefore (*end);

    uint32_t delivered = 0;
    while (delivered < maxEntries && *nextIndex < *end)
    {
        // The smallest of the room left, the entries waiting and the limit for a call: with room
        // for 200 and 100 waiting, calls fetch 84 and then 16.
        const uint32_t count = std::min ({ maxEntries - delivered, *end - *nextIndex, entriesInCall });
        const uint32_t length = count * uint32_t (sizeof (ZTLogEntry));
        const ZTK2LogReadEntries request{ {}, count, *nextIndex };
        uint32_t size = 0;

        const auto status = ZTK2Ioctl (device, kZTK2SelLogReadEntries, &request, sizeof (request),
                                       entries + delivered, length, &size);
        if (ZTSUCCEEDED (status) && size == length)
        {
            *nextIndex += count;
            delivered += count;
            continue;
        }

        // The driver has gone, or has written over these entries meanwhile.
        const auto newEnd = writeIndex();
        // An unchanged write index means that trying again would fail in the same way, so the
        // entries delivered so far are returned.
        if (! newEnd || *newEnd == *end)
            break;
        end = newEnd;
        nextIndex = startBefore (*end);
    }
    return delivered;
}

ZTK2Status DriverLogReader::Write (const ZTLogEntry* entries, uint32_t count)
{
    // Stops at the first portion that fails; portions before it have already been handed to the
    // driver.
    for (uint32_t done = 0; done < count; done += entriesInCall)
    {
        const uint32_t length = std::min (count - done, entriesInCall) * uint32_t (sizeof (ZTLogEntry));
        const auto status = ZTK2Ioctl (device, kZTK2SelLogWrite, entries + done, length, nullptr, 0, nullptr);
        if (ZTFAILED (status))
            return status;
    }
    return kZTK2OK;
}

void DriverLogReader::Clear()
{
    ZTK2Ioctl (device, kZTK2SelLogReset, nullptr, 0, nullptr, 0, nullptr);
    // If the index can't be read, this leaves no position, and the next Read starts afresh.
    nextIndex = writeIndex();
}

// ---- levels ----

ZTK2Status DriverLogReader::sendLevels (uint32_t selector, const uint8_t* table) const
{
    // There are two results: whether the call got through, and the driver's own answer. The preset
    // error remains if the driver doesn't fill in an answer.
    ZTK2Status result = kZTK2ErrNoDriver;
    const auto status = ZTK2Ioctl (device, selector, table, numFacilities, &result, sizeof (result), nullptr);
    return ZTFAILED (status) ? status : result;
}

ZTK2Status DriverLogReader::SetFacilityLevel (uint8_t facility, uint8_t level)
{
    if (facility >= maxFacilities)
        return kZTK2ErrInvalidParameter;
    levels[facility] = level;
    return sendLevels (kZTK2SelLogSetFacilityLevels, levels);
}

ZTK2Status DriverLogReader::SetFacilityDPFLevel (uint8_t facility, uint8_t level)
{
    if (facility >= maxFacilities)
        return kZTK2ErrInvalidParameter;
    printLevels[facility] = level;
    return sendLevels (kZTK2SelLogSetFacilityDPFLevels, printLevels);
}

bool DriverLogReader::SetFacilityDPFLevel (const char* pattern, const char* levelText)
{
    uint8_t level;
    if (! parseLevelString (levelText, level))
        return false;
    // The whole table is sent once for each facility that matches.
    for (uint32_t facility = 0; facility < kNumFacilities; ++facility)
        if (facilityStringMatch (pattern, facility))
            SetFacilityDPFLevel (uint8_t (facility), level);
    return true;
}

ZTK2Status DriverLogReader::SetLoggingLevel (int level)
{
    // Level 1 is stored as 3, which is the place of "Info" in s_LogLevel.
    std::fill (std::begin (levels), std::end (levels), uint8_t (level + lowestLevel));
    currentLevel = level;
    return sendLevels (kZTK2SelLogSetFacilityLevels, levels);
}
