// What a status means to the user.

#include "library/ZTK2PluginSupport.h"
#include "plug/CZTKPlug.h"
#include "shared/WebDomain.h"

namespace
{
enum Argument
{
    kNothing,
    kStatus,
    kBlockSize,
    kSampleRate,
    kDriverBlockSize,
    kDriverSampleRate,
    kTickSize,
    kWentWrongByItself
};

struct Row
{
    ZTK2Status status;
    int message;
    Argument arguments[2];
};

constexpr int kNone = 0;
constexpr int kUnknownStatus = 29;
constexpr int kChainIsBroken = 36;

constexpr Row kMessages[] = {
    { -123, 43, { kStatus } },
    { -122, 42, { kStatus } },
    { -121, 41, { kStatus } },
    { -99, 20, { kBlockSize, kTickSize } },
    { -98, 38, { kStatus } },
    { -97, 40, { kStatus } },
    { -96, 45, { kStatus } },
    { -95, 38, { kStatus } },
    { -94, 38, { kStatus } },
    { -93, 38, { kStatus } },
    { -92, 40, { kStatus } },
    { -91, 39, { kStatus } },
    { -89, 38, { kStatus } },
    { -88, 38, { kStatus } },
    { -87, 38, { kStatus } },
    { -86, 38, { kStatus } },
    { -85, 37, { kStatus } },
    { -84, 38, { kStatus } },
    { -81, kChainIsBroken, {} },
    { -76, 15, {} },
    { -75, 28, { kStatus } },
    { -74, 34, {} },
    { -71, 33, {} },
    { -65, 30, { kStatus } },
    { -62, 23, { kWentWrongByItself } },
    { -60, 28, { kStatus } },
    { -59, 28, { kStatus } },
    { -56, 28, { kStatus } },
    { -55, 28, { kStatus } },
    { -54, 32, {} },
    { -53, 44, {} },
    { -49, 28, { kStatus } },
    { -40, 27, { kStatus } },
    { -38, 21, {} },
    { -33, 27, { kStatus } },
    { -31, 17, { kSampleRate } },
    { -30, 19, { kBlockSize } },
    { -29, 28, { kStatus } },
    { -25, 23, { kWentWrongByItself } },
    { -23, 31, {} },
    { -16, 30, { kStatus } },
    { -13, 30, { kStatus } },
    { -12, 23, { kWentWrongByItself } },
    { -10, 15, {} },
    { -9, 35, {} },
    { -1, 24, {} },
    { 0, kNone, {} },
    { 6, 18, { kBlockSize, kDriverBlockSize } },
    { 7, 16, { kSampleRate, kDriverSampleRate } },
};

Row rowOf (ZTK2Status status)
{
    for (const Row& row : kMessages)
        if (row.status == status)
            return row;
    return { status, kUnknownStatus, { kStatus } };
}

template <size_t size>
bool isOneOf (ZTK2Status status, const ZTK2Status (&list)[size])
{
    return std::find (std::begin (list), std::end (list), status) != std::end (list);
}
} // namespace

/** In the console inserts come and go with the units; it shows by itself which ones run. */
bool CZTKPlug::isExpectedSynchronousError (ZTK2Status status) const
{
    constexpr ZTK2Status withoutUnit[] = { -9, -13, -16, -54, -65, -91, -107 };
    constexpr ZTK2Status overload[] = { -12, -25, -62 };
    return isConsoleInsert
           && (isOneOf (status, withoutUnit) || (suppressesOverloadMessages && isOneOf (status, overload)));
}

bool CZTKPlug::isExpectedAsynchronousError (ZTK2Status status) const
{
    return status == kZTK2BlockSizeMismatch && ! isConsoleInsert && isTriumph;
}

void CZTKPlug::DisplayMessage (ZTK2Status status, int isSynchronous)
{
    const Row row = rowOf (status);
    if (row.message == kNone || (row.message == kChainIsBroken && isConsoleHost))
        return;
    std::fprintf (stderr, "%s: %s (%d)\n", GetName(), StaticStatusString (status), status);
}
