#pragma once

#include "platform/app/ZTFdListener.h"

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
        unanswered, ///< one runs but does not answer, and will not take the command line later either
        abandoned   ///< the running instance has taken it, and ended before it was done
    };

    /** A later launch that waits for what comes of its command line. */
    class Caller
    {
    public:
        explicit Caller (int connectionToKeep) : connection (connectionToKeep) {}

        /** A launch that is let go without an answer counts as abandoned. */
        ~Caller();

        /** Text that the launch prints, on STDOUT_FILENO or STDERR_FILENO. Nobody waits for a launch that stands still:
            what it can't take is lost. */
        void write (int stream, const std::string& text) const;
        void answer (int exitCode) const;

    private:
        const int connection;

        JUCE_DECLARE_NON_COPYABLE (Caller)
    };

    /** The name tells the program's link from that of others in the runtime folder. */
    explicit ZTInstanceLink (const juce::String& programName);
    ~ZTInstanceLink();

    /** Waits for an instance that only just starts, and takes the place of one that ends. The first instance
        gets the command lines of later launches from now on. */
    Launch launch (const juce::String& commandLine,
                   std::function<void (const juce::String& commandLine)> laterLaunch);

    /** The same for a program whose launches wait for the result, however long it takes. This one prints what the
        running instance says to it, and gets its exit code. */
    Launch launch (const juce::String& commandLine,
                   std::function<void (const juce::String& commandLine, std::unique_ptr<Caller>)> laterLaunch,
                   int& exitCode);

private:
    Launch launch (const juce::String& commandLine, int& exitCode);
    bool becomeFirst();
    void watch (int socket) const;
    void serve();
    int handOver (const juce::String& commandLine) const;
    void accept();
    void read (int connection);
    void close (int connection);

    const std::string socketPath, lockPath;
    int lock = -1, listener = -1;
    int sockets = -1; ///< tells which of them has something to say
    ZTFdListener socketListener;
    std::map<int, std::string> received;
    std::function<void (const juce::String&)> onLaterLaunch;
    std::function<void (const juce::String&, std::unique_ptr<Caller>)> onLaterWork;

    JUCE_DECLARE_NON_COPYABLE (ZTInstanceLink)
};
