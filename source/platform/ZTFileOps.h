#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

/** File operations that never leave half a file and never delete what a user may want back.

    All answer whether they did what they say; on failure nothing has changed.
*/
namespace ZTFileOps
{
/** Writes a temporary sibling, then renames it: whoever reads sees the old file or the new one. The new one is there
    after a power cut, too. */
bool writeWhole (const std::string& path, const std::string& content);

/** Whether writeWhole() could write a file of that size now. */
bool canWrite (const std::string& path, size_t size);

/** Writes everything into an open file, for whoever makes one piece by piece. A failure leaves what came before. */
bool writeAll (int file, const char* data, size_t size);

/** Reads a file that may have come from anywhere. It must be a regular one, which a pipe or a device is not, and hold
    no more than `maxBytes`; errno says what was wrong. */
bool readWhole (const std::string& path, size_t maxBytes, std::string& content);

/** Copies a file, or a folder with all that is in it; links are copied as links. errno says what was wrong. */
bool copy (const std::string& from, const std::string& to);

/** Gives a file or folder another name or place on its disk, which it has after a power cut, too. It takes the place of a
    file there. */
bool rename (const std::string& from, const std::string& to);

/** Moves a file or folder into the desktop's trash, made if there is none. One that was set aside goes there
    under its `original` path. */
bool moveToTrash (const std::string& path, const std::string& original = {});

/** Puts a copy of a file into the trash, for a file that is about to be replaced. */
bool copyToTrash (const std::string& path);

/** Renames a file or folder to a hidden sibling and returns the new path, empty on failure. Renaming it back
    is the way to undo. */
std::string setAside (const std::string& path);

/** Renames a file that cannot be read to a name with the suffix ".bad", so that nothing is written over it.
    An older ".bad" file is kept under a numbered name. */
bool keepDamaged (const std::string& path);

/** Puts right what killed programs and power cuts left in a folder and those below it: half-written files go, and what
    was set aside gets its name back, or a numbered one when that is taken. */
void mendLeftovers (const std::string& folder);

/** While one exists, writeWhole() and rename() on its thread return as soon as their files can be read. The disk takes its
    time for them, which is for another thread to wait for; after a power cut before that, mendLeftovers() brings back an
    old file. */
class StDiskLater
{
public:
    StDiskLater();
    ~StDiskLater();
    StDiskLater (const StDiskLater&) = delete;
    StDiskLater& operator= (const StDiskLater&) = delete;

    /** A function that waits until the disk has all that was written so far, for any thread. It answers false when the disk
        didn't take it all; what it refused is as it was before. Null when nothing was written. */
    std::function<bool()> takeRest();

    /** Has whoever waits for what this thread writes wait for another one's file, too. */
    static void awaitToo (std::function<bool()> isOnDisk);

private:
    struct Written;
    static thread_local StDiskLater* current;
    StDiskLater* const previous;
    std::vector<std::function<bool()>> written;

    friend bool writeWhole (const std::string&, const std::string&);
    friend bool rename (const std::string&, const std::string&);
};
} // namespace ZTFileOps
