#pragma once

#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

/** File operations that never leave half a file and never delete what a user may want back.

    All answer whether they did what they say; on failure nothing has changed.
*/
namespace ZTFileOps
{
/** Writes a temporary sibling, then renames it: whoever reads sees the old file or the new one. The new one is there
    after a power cut, too. errno says why there is no room for it. */
bool writeWhole (const std::string& path, const std::string& content);

/** Whether writeWhole() could write a file of that size now. */
bool canWrite (const std::string& path, size_t size);

/** Writes everything into an open file, for whoever makes one piece by piece. A failure leaves what came before. */
bool writeAll (int file, const char* data, size_t size);

/** Reads a file that may have come from anywhere. It must be a regular one, which a pipe or a device is not, and hold
    no more than `maxBytes`; errno says what was wrong. One that writeWhole() has not finished, for a power cut, is put right
    first. */
bool readWhole (const std::string& path, size_t maxBytes, std::string& content);

/** Copies a file, or a folder with all that is in it; links are copied as links. errno says what was wrong. */
bool copy (const std::string& from, const std::string& to);

/** Gives a file or folder another name or place on its disk, which it has after a power cut, too. It takes the place of a
    file there. */
bool rename (const std::string& from, const std::string& to);

/** Moves a file or folder into the desktop's trash, made if there is none. One that was renamed meanwhile goes
    there under its `original` path. */
bool moveToTrash (const std::string& path, const std::string& original = {});

/** Puts a copy of a file into the trash, for a file that is about to be replaced. */
bool copyToTrash (const std::string& path);

/** Renames a file that cannot be read to a name with the suffix ".bad", so that nothing is written over it.
    An older ".bad" file is kept under a numbered name. Answers where it is now, or nothing when that failed. */
std::optional<std::string> keepDamaged (const std::string& path);

/** While one exists, writeWhole() and rename() on its thread return as soon as their files can be read. The disk takes its
    time for them, which is for another thread to wait for. Where a power cut or a failure comes first, the next reader finds
    the old file. */
class StDiskLater
{
public:
    using Work = std::function<bool()>;

    StDiskLater() = default;

    /** For a thread that never waits for a disk: gives all work to somebody else at once. */
    explicit StDiskLater (std::function<void (Work)> helper);

    ~StDiskLater();
    StDiskLater (const StDiskLater&) = delete;
    StDiskLater& operator= (const StDiskLater&) = delete;

    /** A function that waits until the disk has all that was written so far, for any thread. It answers false when the disk
        didn't take it all; what it refused is as it was before. Null when nothing was written. */
    Work takeRest();

    static bool isOn() { return current != nullptr; }

    /** Carries out what takes a disk its time: now, or on the thread that waits for what this one has written. False when it
        is known to have failed. */
    static bool run (Work);

private:
    static thread_local StDiskLater* current;
    StDiskLater* const previous = std::exchange (current, this);
    const std::function<void (Work)> helper;
    std::vector<Work> waiting;
};
} // namespace ZTFileOps
