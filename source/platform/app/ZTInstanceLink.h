#pragma once

#include "ZTToolkit.h"

/** Keeps a program to one running instance for each user: a second launch hands its command line to the
    first.

    The toolkit's own hand-over does nothing on this system. Message thread only.
*/
class ZTInstanceLink
{
public:
    /** The name tells the program's link from that of others in the runtime folder. */
    explicit ZTInstanceLink (const juce::String& programName);
    ~ZTInstanceLink();

    /** True when no other instance runs; from then on `secondLaunch` gets the command lines of later
        launches. Also true when this user has no safe runtime folder: running twice is better than not at
        all. */
    bool becomeFirst (std::function<void (const juce::String& commandLine)> secondLaunch);

    /** Hands the command line to the running instance. Names of files in it become absolute. */
    bool handOver (const juce::String& commandLine);

private:
    void accept();
    void read (int connection);
    void close (int connection);

    const std::string socketPath, lockPath;
    int lock = -1, listener = -1;
    std::map<int, std::string> received;
    std::function<void (const juce::String&)> onSecondLaunch;

    JUCE_DECLARE_NON_COPYABLE (ZTInstanceLink)
};
