// What SlowDisk.h puts before the system's own calls.

#include <cerrno>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <sys/syscall.h>
#include <time.h>
#include <unistd.h>

namespace
{
int numberIn (const char* variable)
{
    const char* const text = std::getenv (variable);
    return text != nullptr ? std::atoi (text) : 0;
}

int openNow (const char* path, int flags, mode_t mode)
{
    return static_cast<int> (::syscall (SYS_openat, AT_FDCWD, path, flags, mode));
}

/** The first thread of a program is the one that serves its windows and clients. */
void noteWait (const char* call, const char* path)
{
    const char* const notes = std::getenv ("SLOW_DISK_NOTES");
    if (notes == nullptr || ::gettid() != ::getpid())
        return;
    char line[4200];
    const int size = std::snprintf (line, sizeof (line), "%s %s\n", call, path);
    const int to = openNow (notes, O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0600);
    if (to >= 0 && ::write (to, line, static_cast<size_t> (size)) > 0)
        ::close (to);
}

void takeTime (const char* call, const char* path)
{
    noteWait (call, path);
    const int milliseconds = numberIn ("SLOW_DISK_MS");
    const timespec time{ milliseconds / 1000, milliseconds % 1000 * 1000000L };
    ::nanosleep (&time, nullptr);
}

int takeTime (const char* call, int file)
{
    char handle[64], path[4096];
    std::snprintf (handle, sizeof (handle), "/proc/self/fd/%d", file);
    const auto length = ::readlink (handle, path, sizeof (path) - 1);
    path[length > 0 ? length : 0] = 0;
    takeTime (call, path);
    return 0;
}

/** What clients have opened. */
bool isSession (const char* path)
{
    return std::strstr (path, "/Sessions/") != nullptr || std::strstr (path, "/Snapshots/") != nullptr;
}

int openSlowly (const char* path, int flags, mode_t mode)
{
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
        const auto mode = (flags & O_CREAT) != 0 ? va_arg (rest, mode_t) : 0;
        va_end (rest);
        return openSlowly (path, flags, mode);
    }
    int open64 (const char* path, int flags, ...) __attribute__ ((alias ("open")));

    int link (const char* from, const char* to) noexcept
    {
        if (numberIn ("SLOW_DISK_WITHOUT_LINKS") == 0)
            return static_cast<int> (::syscall (SYS_linkat, AT_FDCWD, from, AT_FDCWD, to, 0));
        errno = EPERM;
        return -1;
    }
}
