#pragma once

#include "ZTToolkit.h"

#include <atomic>
#include <string_view>
#include <unordered_set>

/** The names that one sender's texts have brought lately, such as the keys of JSON objects.

    The toolkit keeps all names in one sorted list. Every new one makes it slower for the whole program, which looks only
    now and then for those that nobody uses any more. So whoever keeps bringing new ones is refused after a while, and
    nobody else. Strangers could come again and again: some hundred names are each one's own, and all share the room for
    more.
*/
class ZTSenderNames
{
public:
    using Names = std::unordered_set<std::string_view>;

    void setStranger() { isStranger = true; }

    /** False when that many new ones have no room just now. What this sender has brought before always passes. */
    bool add (const Names& names);

    /** The same for whoever's texts this thread is reading; files of the program's own have no sender. */
    static bool addToCurrent (const Names& names);
    static bool isCurrentStranger();

    /** While it exists, what this thread reads comes from the sender. */
    class StReading
    {
    public:
        explicit StReading (std::shared_ptr<ZTSenderNames> sender);
        ~StReading();

    private:
        std::shared_ptr<ZTSenderNames> previous;

        JUCE_DECLARE_NON_COPYABLE (StReading)
    };

private:
    std::unordered_set<size_t> known; ///< their hashes, as a name may be megabytes long
    juce::uint32 start = 0;
    std::atomic<bool> isStranger{ false };
};
