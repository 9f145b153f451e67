#include "usage/ProcessLock.h"

#include "platform/ZTFolders.h"

#include <chrono>
#include <fcntl.h>
#include <sys/file.h>
#include <thread>
#include <unistd.h>

ProcessLock::ProcessLock (const std::string& name, int timeOutMs)
{
    using namespace std::chrono;
    constexpr milliseconds step{ 10 };

    const auto folder = ZTFolders::runtime();
    file = folder.empty()
               ? -1
               : ::open ((folder + "/" + name + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    const auto end = steady_clock::now() + milliseconds (timeOutMs);
    while (file >= 0)
    {
        isHeld = ::flock (file, LOCK_EX | LOCK_NB) == 0;
        if (isHeld || steady_clock::now() >= end)
            break;
        std::this_thread::sleep_for (step);
    }
}

ProcessLock::~ProcessLock()
{
    if (file >= 0)
        ::close (file);
}
