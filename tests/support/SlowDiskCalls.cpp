// What SlowDisk.h puts before the system's own calls.

#include <cerrno>
#include <cstdio>
#include <cstdlib>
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

/** The first thread of a program is the one that serves its windows and clients. */
void noteWait (const char* call, int file)
{
    const char* const notes = std::getenv ("SLOW_DISK_NOTES");
    if (notes == nullptr || ::gettid() != ::getpid())
        return;
    char handle[64], path[4096], line[4200];
    std::snprintf (handle, sizeof (handle), "/proc/self/fd/%d", file);
    const auto length = ::readlink (handle, path, sizeof (path) - 1);
    path[length > 0 ? length : 0] = 0;
    const int size = std::snprintf (line, sizeof (line), "%s %s\n", call, path);
    const int to = ::open (notes, O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0600);
    if (to >= 0 && ::write (to, line, static_cast<size_t> (size)) > 0)
        ::close (to);
}

int takeTime (const char* call, int file)
{
    noteWait (call, file);
    const int milliseconds = numberIn ("SLOW_DISK_MS");
    const timespec time{ milliseconds / 1000, milliseconds % 1000 * 1000000L };
    ::nanosleep (&time, nullptr);
    return 0;
}
} // namespace

extern "C"
{
    int fsync (int file) { return takeTime ("fsync", file); }
    int fdatasync (int file) { return takeTime ("fdatasync", file); }
    int syncfs (int file) noexcept { return takeTime ("syncfs", file); }
    void sync() noexcept { takeTime ("sync", -1); }

    int link (const char* from, const char* to) noexcept
    {
        if (numberIn ("SLOW_DISK_WITHOUT_LINKS") == 0)
            return static_cast<int> (::syscall (SYS_linkat, AT_FDCWD, from, AT_FDCWD, to, 0));
        errno = EPERM;
        return -1;
    }
}
