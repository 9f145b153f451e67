#include "platform/ZTTurn.h"

#include "platform/ZTFolders.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <thread>
#include <unistd.h>

ZTTurn::ZTTurn (const std::string& name, std::chrono::milliseconds patience)
    : file (::open ((ZTFolders::caches() + "/" + name + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600))
{
    const auto end = std::chrono::steady_clock::now() + patience;
    while (! (hasLock = ::flock (file, LOCK_EX | LOCK_NB) == 0) && errno == EWOULDBLOCK
           && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for (std::chrono::milliseconds (50));
}

ZTTurn::~ZTTurn()
{
    if (file >= 0)
        ::close (file);
}
