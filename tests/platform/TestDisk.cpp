#include "TestDisk.h"

#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <mutex>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace fs = std::filesystem;

std::vector<std::string> TestDisk::synced;
bool TestDisk::isBroken = false, TestDisk::hasLinks = true;
int TestDisk::mostMicroseconds = 0;

namespace
{
/** On a file it means nothing to the system, and all programs can see it. */
constexpr auto onDisk = fs::perms::sticky_bit;
} // namespace

extern "C" int fsync (int file)
{
    if (TestDisk::isBroken)
    {
        errno = EIO;
        return -1;
    }
    if (TestDisk::mostMicroseconds > 0)
        ::usleep (static_cast<useconds_t> (std::rand() % TestDisk::mostMicroseconds));

    std::error_code error;
    const fs::path handle = "/proc/self/fd/" + std::to_string (file);
    {
        static std::mutex lock; // marks of several programs write side by side
        const std::lock_guard guard (lock);
        TestDisk::synced.push_back (fs::read_symlink (handle, error).string());
    }
    if (fs::is_regular_file (handle, error))
        fs::permissions (handle, onDisk, fs::perm_options::add, error);
    return 0;
}

extern "C" int fdatasync (int file) { return fsync (file); }

extern "C" int link (const char* from, const char* to) noexcept
{
    errno = EPERM;
    return TestDisk::hasLinks ? static_cast<int> (::syscall (SYS_linkat, AT_FDCWD, from, AT_FDCWD, to, 0))
                              : -1;
}

void TestDisk::cutPower (const std::string& folder)
{
    for (const auto& entry : fs::directory_iterator (folder))
        if (entry.is_regular_file() && (entry.status().permissions() & onDisk) == fs::perms::none)
        {
            const auto size = entry.file_size();
            fs::resize_file (entry, static_cast<size_t> (std::rand()) % (size + 1));
            if (std::rand() % 2 != 0)
                fs::resize_file (entry, size); // with zeros
        }
}
