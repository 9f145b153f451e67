/*
 * Takes turns by an exclusive lock on a common file, asked for every 10 ms.
 */
#include "platform/ZTTurn.h"

#include <fcntl.h>
#include <sys/file.h>
#include <thread>
#include <unistd.h>

ZTTurn::ZTTurn (const std::string& folder, const std::string& fileName, std::chrono::milliseconds patience)
    : file (folder.empty()
                ? -1
                : ::open ((folder + "/" + fileName).c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600))
{
    const auto end = std::chrono::steady_clock::now() + patience;
    // The lock is tried before the clock is read, so a patience of 0 still gets one attempt.
    while (file >= 0 && ! (hasLock = ::flock (file, LOCK_EX | LOCK_NB) == 0)
           && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for (std::chrono::milliseconds (10));
}

ZTTurn::~ZTTurn()
{
    if (file >= 0)
        ::close (file);
}
