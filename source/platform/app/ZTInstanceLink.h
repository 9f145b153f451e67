#pragma once

#include "ZTToolkit.h"

/** Keeps a program to one running instance for each user: a second launch hands its command line to the
    first.

    The toolkit's own hand-over does nothing on this system. Message thread only.
*/
class ZTInstanceLink
{
public:
    /** What became of a launch. */
    enum class Launch
    {
        first,      ///< no other instance runs, or none could be found out: running twice beats not at all
        handedOver, ///< the running instance has taken the command line
        unanswered  ///< one runs but does not answer, and will not take the command line later either
    };

    /** The name tells the program's link from that of others in the runtime folder. */
    explicit ZTInstanceLink (const juce::String& programName);
    ~ZTInstanceLink();

    /** Waits for an instance that only just starts, and takes the place of one that ends. The first instance
        gets the command lines of later launches from now on. */
    Launch launch (const juce::String& commandLine,
                   std::function<void (const juce::String& commandLine)> laterLaunch);

private:
    bool becomeFirst();
    bool handOver (const juce::String& commandLine);
    void accept();
    void read (int connection);
    void close (int connection);

    const std::string socketPath, lockPath;
    int lock = -1, listener = -1;
    std::map<int, std::string> received;
    std::function<void (const juce::String&)> onLaterLaunch;

    JUCE_DECLARE_NON_COPYABLE (ZTInstanceLink)
};
