/*
 * Renames a file or folder to make room, and gives the name back once the program that did so has
 * ended. A lock tells whether it still runs: the constructor takes it, and takeBack() leaves alone
 * what another handle has locked.
 */
#include "platform/ZTSetAside.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{
int openToLock (const fs::path& path)
{
    return ::open (path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK); // or a pipe waits for its other end
}

/** Some network drives have no locks. */
bool isOthers (int handle) { return ::flock (handle, LOCK_SH | LOCK_NB) != 0 && errno == EWOULDBLOCK; }
} // namespace

ZTSetAside::ZTSetAside (const Path& what) : handle (openToLock (what))
{
    ::flock (handle, LOCK_EX | LOCK_NB);
    // The lock belongs to the open file and not to its name, so it outlasts the rename.
    const auto aside = ZTHiddenFile::nameOf (what, "aside", ZTHiddenFile::makeTag());
    if (::rename (what.c_str(), aside.c_str()) == 0)
        path = aside;
}

ZTSetAside::~ZTSetAside() { ::close (handle); }

void ZTSetAside::takeBack (const ZTHiddenFile& aside)
{
    const int handle = openToLock (aside.path);
    std::error_code error;
    if (! isOthers (handle))
    {
        auto original = aside.file;
        // symlink_status() also finds links that lead nowhere. "a.txt" becomes "a (2).txt", then
        // "a (3).txt".
        for (int n = 2; fs::exists (fs::symlink_status (original, error)); ++n)
            original.replace_filename (aside.file.stem().string() + " (" + std::to_string (n) + ")"
                                       + aside.file.extension().string());
        fs::rename (aside.path, original, error);
    }
    ::close (handle);
}
