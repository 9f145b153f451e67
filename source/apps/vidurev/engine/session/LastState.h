#pragma once

#include "ZTToolkit.h"

/** The file with the mixer's last state, as this run knows it.

    What stands there and was never read is not written over, as in a home folder that was mounted after the start. It is
    kept under another name and offered to the user, until he has answered.
*/
class LastState
{
public:
    explicit LastState (juce::File f) : file (std::move (f)) {}

    /** This run has just read what is there. */
    void hasRead() { known = Seen (file); }

    /** Any thread, one at a time. */
    bool write (const juce::XmlElement& document);

    /** Asks whether to open a state that was set aside. Any thread. */
    static void offer (const juce::File& kept, const juce::String& why);

    /** Asks what nobody has answered in the last run. */
    static void offerAgain();

private:
    /** A file's time and size: a server may give it another number each time it comes back. */
    struct Seen
    {
        Seen() = default;
        explicit Seen (const juce::File& f)
            : seconds (f.getLastModificationTime().toMilliseconds() / 1000), size (f.getSize())
        {
        }
        bool operator== (const Seen& other) const { return seconds == other.seconds && size == other.size; }

        juce::int64 seconds = 0, size = 0;
    };

    const juce::File file;
    Seen known;
    bool hasSetAside = false; ///< once is enough where another program writes there, too
};
