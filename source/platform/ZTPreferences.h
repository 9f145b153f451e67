#pragma once

#include "platform/ZTPropertyList.h"
#include <functional>

/** The preferences of this user in one domain: a property list that all programs share. */
class ZTPreferences
{
public:
    /** The identifier names the file; one that is not a plain name has no preferences and takes none. */
    explicit ZTPreferences (const std::string& identifier);

    /** What is stored now, nothing when there is no file yet. False when the file cannot be read. */
    bool read (ZTPropertyValue& root) const;

    /** Shows what is stored without a copy of it. False when the file cannot be read. */
    bool look (const std::function<void (const ZTPropertyValue& root)>& seen) const;

    /** Lets `edit` change what is stored, and stores it when `edit` answers true. No other program can change
        it in between. A file that makes no sense is kept under another name first. False when nothing was
        stored. When another program is at the file for long, the change counts for this program at once, and is stored
        later.
    */
    bool change (const std::function<bool (ZTPropertyValue& root)>& edit) const;

    /** Stores the changes that `changes` makes by way of this class with one write when it answers true, else none of
        them. On its thread they count at once; other programs wait. */
    bool changeTogether (const std::function<bool()>& changes) const;

private:
    std::string path;
};
