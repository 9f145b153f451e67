#pragma once

#include "ZTToolkit.h"

struct ZTKUsageReporter;

/** Reports to the maker which units are used, with the user's consent only. What can't be sent waits in a file. */
class UsageReports
{
public:
    UsageReports();

    /** Gives what is on its way five seconds; the rest waits for another time. */
    ~UsageReports();

    /** The text is a JSON object that describes the units. */
    void SendConnectEvent (const juce::String& profile);
    void SendCachedData();

private:
    ZTKUsageReporter* const reporter;

    JUCE_DECLARE_NON_COPYABLE (UsageReports)
};
