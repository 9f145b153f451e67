#pragma once

#include <memory>
#include <string>

/** What a program is doing, so that its next run knows what this one has ended with.

    Writing waits for no disk: the home folder may lie on a server that gives no answer. The text outlives the program in the
    runtime folder, which is memory. Its copy in the given folder follows in the background, and outlives the computer's run.

    Each computer has marks of its own in a folder that it shares, and a program holds a lock on its mark for as long as it
    runs. So nobody takes what another one is doing for the end of a run.
*/
class ZTRunMark
{
public:
    ZTRunMark (const std::string& folder, const std::string& name);
    ~ZTRunMark(); ///< waits until the disk has the last text
    ZTRunMark (const ZTRunMark&) = delete;
    ZTRunMark& operator= (const ZTRunMark&) = delete;

    /** What the last run had written when it ended. */
    const std::string& getLast() const { return last; }

    void write (const std::string& text);

private:
    class LockedFile;
    class Copy;

    std::unique_ptr<LockedFile> memory, disk;
    std::unique_ptr<Copy> copy; ///< to the disk
    std::string last;
};
