#include "platform/ZTRunMark.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <tuple>
#include <unistd.h>
#include <utility>

ZTRunMark::ZTRunMark (const std::string& folder, const std::string& name)
{
    constexpr int mostPrograms = 16;
    for (int number = 1; number <= mostPrograms; ++number)
    {
        const auto path = folder + "/" + name + (number > 1 ? " " + std::to_string (number) : "");
        file = ::open (path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0644);
        if (file < 0 || ::flock (file, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK)
            break;
        ::close (std::exchange (file, -1));
    }

    char text[4096];
    for (ssize_t count; (count = ::pread (file, text, sizeof (text), off_t (last.size()))) > 0;)
        last.append (text, size_t (count));
    last.resize (std::min (last.find ('\0'), last.size()));
}

ZTRunMark::~ZTRunMark()
{
    if (file >= 0)
        ::close (file);
}

/** In one piece, with an end of its own: the program may be killed at any moment, and what was there may be longer. */
void ZTRunMark::write (const std::string& text)
{
    std::ignore = ::pwrite (file, text.c_str(), text.size() + 1, 0);
}
