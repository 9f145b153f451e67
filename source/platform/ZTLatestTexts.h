#pragma once

#include "platform/ZTNewFile.h"

#include <functional>
#include <map>
#include <mutex>

/** The texts of one file that its disk may not have yet.

    However many there are, one wait is enough: the newest that the disk takes stands for all before it. What the disk
    refuses gives way to the one before.
*/
class ZTLatestTexts
{
public:
    using Path = ZTNewFile::Path;

    /** Adds the newest text of a file, which takes its place before the disk has it if that is wanted, and possible. The
        result waits for the disk, on any thread; false when it didn't take the text. */
    static std::function<bool()> add (std::unique_ptr<ZTNewFile>, bool isWantedAtOnce);

    /** Where the newest text of a file can be read. */
    static Path find (const Path& file);

private:
    static std::shared_ptr<ZTLatestTexts> of (const Path& file, bool make);

    bool reachDisk (size_t number);

    std::mutex disk; ///< for whoever waits for it

    std::mutex lock;
    std::map<size_t, std::shared_ptr<ZTNewFile>> texts;
    size_t last = 0, onDisk = 0; ///< numbers of texts
};
