// What SlowDisk.h puts before the system's own calls.

#include <cerrno>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <dirent.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <string>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/syscall.h>
#include <time.h>
#include <unistd.h>

namespace
{
// A variable that is unset counts as 0, and so does a text that is no number.
int numberIn (const char* variable)
{
    const char* const text = std::getenv (variable);
    return text != nullptr ? std::atoi (text) : 0;
}

int openNow (const char* path, int flags, mode_t mode)
{
    // Asks the kernel directly, since open() is replaced below and would lead back into
    // openSlowly().
    return static_cast<int> (::syscall (SYS_openat, AT_FDCWD, path, flags, mode));
}

/** The first thread of a program is the one that serves its windows and clients. */
void noteWait (const char* call, const char* path)
{
    const char* const notes = std::getenv ("SLOW_DISK_NOTES");
    if (notes == nullptr || ::gettid() != ::getpid())
        return;
    // Has room for a path of 4095 characters with the call's name, the space and the line's end.
    char line[4200];
    const int size = std::snprintf (line, sizeof (line), "%s %s\n", call, path);
    // Appending lets several programs write to the same notes without overwriting each other's
    // lines.
    const int to = openNow (notes, O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0600);
    if (to >= 0 && ::write (to, line, static_cast<size_t> (size)) > 0)
        ::close (to);
}

/** The runtime folder is memory. */
bool isOnDisk (const std::string& path)
{
    const auto isBelow = [&path] (const char* variable)
    {
        const char* const folder = std::getenv (variable);
        return folder != nullptr && path.compare (0, std::strlen (folder), folder) == 0;
    };
    // The second test matters when the runtime folder lies inside the home folder: with /home/a
    // and /home/a/run, /home/a/run/x is not on disk but /home/a/x is. An unset variable matches
    // nothing.
    return isBelow ("HOME") && ! isBelow ("XDG_RUNTIME_DIR");
}

void awaitAnswer (const char* call, const char* path)
{
    const char* const silence = std::getenv ("SLOW_DISK_SILENCE");
    // The plain access() is replaced below and would come back to awaitAnswer() without end.
    const auto isSilent = [silence] { return ::syscall (SYS_access, silence, F_OK) == 0; };
    if (silence == nullptr || path == nullptr || ! isSilent() || ! isOnDisk (path))
        return;
    // Noted once for the whole silence, however many rounds of 5 milliseconds the loop takes until
    // the file has gone.
    noteWait (call, path);
    for (const timespec moment{ 0, 5000000 }; isSilent();)
        ::nanosleep (&moment, nullptr);
}

void takeTime (const char* call, const char* path)
{
    noteWait (call, path);
    const int milliseconds = numberIn ("SLOW_DISK_MS");
    // The nanoseconds must stay below a full second, so 1500 milliseconds are split into 1 second
    // and 500000000 nanoseconds.
    const timespec time{ milliseconds / 1000, milliseconds % 1000 * 1000000L };
    ::nanosleep (&time, nullptr);
}

int takeTime (const char* call, int file)
{
    char handle[64], path[4096];
    std::snprintf (handle, sizeof (handle), "/proc/self/fd/%d", file);
    const auto length = ::readlink (handle, path, sizeof (path) - 1);
    // readlink() writes no final zero. When it fails, as for the -1 that sync() passes, the path
    // becomes empty.
    path[length > 0 ? length : 0] = 0;
    takeTime (call, path);
    // Reports success after the delay; the system's own call is not made, so nothing is flushed to
    // the real disk.
    return 0;
}

/** What clients have opened. */
bool isSession (const char* path)
{
    return std::strstr (path, "/Sessions/") != nullptr || std::strstr (path, "/Snapshots/") != nullptr;
}

int openSlowly (const char* path, int flags, mode_t mode)
{
    awaitAnswer ("open", path);
    // Only opening a session or snapshot to read costs the fixed time. Other opens go straight on,
    // once a silent disk has answered.
    if ((flags & O_ACCMODE) == O_RDONLY && isSession (path))
        takeTime ("read", path);
    return openNow (path, flags, mode);
}
} // namespace

extern "C"
{
    int fsync (int file) { return takeTime ("fsync", file); }
    int fdatasync (int file) { return takeTime ("fdatasync", file); }
    int syncfs (int file) noexcept { return takeTime ("syncfs", file); }
    void sync() noexcept { takeTime ("sync", -1); }

    int open (const char* path, int flags, ...)
    {
        va_list rest;
        va_start (rest, flags);
        // The caller passes a mode only along with certain flags such as O_CREAT; reading an
        // argument that was not passed would be undefined.
        const auto mode = (flags & O_CREAT) != 0 ? va_arg (rest, mode_t) : 0;
        va_end (rest);
        return openSlowly (path, flags, mode);
    }
    // Gives both names one body, so programs that call the 64-bit variant are delayed as well.
    int open64 (const char* path, int flags, ...) __attribute__ ((alias ("open")));

// Defines a call that waits out a silence and then goes on to the system's own function. RTLD_NEXT
// finds the next definition after this library, where a plain call would recurse; the static keeps
// it after the first lookup. `call` serves as function name, symbol and text of the note. These
// calls wait for a silent disk but do not take the fixed time.
#define ASKS_FIRST(result, call, parameters, arguments)                                                      \
    result call parameters                                                                                   \
    {                                                                                                        \
        awaitAnswer (#call, path);                                                                           \
        static const auto next = reinterpret_cast<result (*) parameters> (::dlsym (RTLD_NEXT, #call));       \
        return next arguments;                                                                               \
    }
    // The macro's body uses `path`, so each parameter list has to name its path that way.
    ASKS_FIRST (int, stat, (const char* path, struct stat* found) noexcept, (path, found))
    ASKS_FIRST (int, stat64, (const char* path, struct stat64* found) noexcept, (path, found))
    ASKS_FIRST (int, lstat, (const char* path, struct stat* found) noexcept, (path, found))
    ASKS_FIRST (int, statvfs, (const char* path, struct statvfs* found) noexcept, (path, found))
    ASKS_FIRST (int, access, (const char* path, int mode) noexcept, (path, mode))
    ASKS_FIRST (int, mkdir, (const char* path, mode_t mode) noexcept, (path, mode))
    ASKS_FIRST (DIR*, opendir, (const char* path), (path))

    int link (const char* from, const char* to) noexcept
    {
        // The plain link() would be this function again, hence the system call. Links work too
        // when the variable is unset.
        if (numberIn ("SLOW_DISK_WITHOUT_LINKS") == 0)
            return static_cast<int> (::syscall (SYS_linkat, AT_FDCWD, from, AT_FDCWD, to, 0));
        // EPERM is what Linux reports for a file system that has no hard links, so callers take
        // the same way as there.
        errno = EPERM;
        return -1;
    }
}
