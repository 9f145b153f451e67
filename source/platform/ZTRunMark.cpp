/*
 * Keeps a text in two files of one name, in the runtime folder and in the caller's folder, and
 * finds what was left there last time. The locks on both make programs that run at once take
 * different names. write() fills the runtime file directly, while a thread in Copy brings the text
 * to the other one, so the caller does not wait for that disk.
 */
#include "platform/ZTRunMark.h"

#include "platform/ZTFolders.h"

#include <cerrno>
#include <condition_variable>
#include <fcntl.h>
#include <fstream>
#include <functional>
#include <mutex>
#include <optional>
#include <sstream>
#include <sys/file.h>
#include <thread>
#include <tuple>
#include <unistd.h>
#include <utility>

namespace
{
/** Tells apart the systems that write into one folder: other computers, or a second one of this user's. */
std::string nameOfSystem (const std::string& folder)
{
    std::string computer;
    std::ifstream machine ("/etc/machine-id");
    std::getline (machine, computer);
    std::ostringstream name;
    // The hash gives a short name without slashes, whatever the folder is called.
    name << std::hex << std::hash<std::string>() (computer + ZTFolders::runtime() + folder);
    return name.str();
}
} // namespace

/** One that can't be made holds nothing. */
class ZTRunMark::LockedFile
{
public:
    LockedFile (const std::string& folder, const std::string& name)
    {
        if (! folder.empty())
            file = ::open ((folder + "/" + name).c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
        // Only a lock held elsewhere makes the file another's; where locking fails otherwise, the
        // file is used without it. Closing the descriptor gives up the lock, and so does the end
        // of the program, even a sudden one.
        if (file >= 0 && ::flock (file, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK)
        {
            isOthers = true;
            ::close (std::exchange (file, -1));
        }
    }
    ~LockedFile()
    {
        if (file >= 0)
            ::close (file);
    }
    LockedFile (const LockedFile&) = delete;
    LockedFile& operator= (const LockedFile&) = delete;

    /** Nothing when nobody has written there yet. */
    std::optional<std::string> read() const
    {
        std::string all;
        char text[4096];
        for (ssize_t count; (count = ::pread (file, text, sizeof (text), off_t (all.size()))) > 0;)
            all.append (text, size_t (count));
        // Cut at the first zero, because a shorter text leaves the rest of a longer one: "ok" over
        // "running" leaves "ok", a zero and "ning".
        return all.empty() ? std::nullopt : std::make_optional (all.substr (0, all.find ('\0')));
    }

    /** In one piece, with an end of its own: the program may be killed at any moment, and what was there may be longer. */
    void write (const std::string& text) const
    {
        std::ignore = ::pwrite (file, text.c_str(), text.size() + 1, 0);
    }

    void reachDisk() const { ::fdatasync (file); }

    bool isOthers = false; ///< another program holds it

private:
    int file = -1;
};

/** Has the latest text as soon as its disk takes it. */
class ZTRunMark::Copy
{
public:
    explicit Copy (const LockedFile& f)
        : file (f), latest (f.read().value_or ("")), written (latest), writer ([this] { follow(); })
    {
    }
    ~Copy()
    {
        // The thread writes a text that is still waiting before it heeds this, so join() may take
        // as long as the disk does.
        change ([this] { isComplete = true; });
        writer.join();
    }

    void write (const std::string& text)
    {
        change ([&] { latest = text; });
    }

private:
    template <typename Change>
    void change (Change&& make)
    {
        {
            const std::lock_guard<std::mutex> guard (lock);
            make();
        }
        changed.notify_one();
    }

    void follow()
    {
        std::unique_lock<std::mutex> guard (lock);
        while (true)
        {
            changed.wait (guard, [this] { return latest != written || isComplete; });
            if (latest == written)
                return;
            written = latest;
            // The disk is slow, and write() must not wait for it. Texts that arrive meanwhile
            // replace one another, and only the latest is written next. `written` belongs to this
            // thread, so it can be read without the lock.
            guard.unlock();
            file.write (written);
            file.reachDisk();
            guard.lock();
        }
    }

    const LockedFile& file;
    std::condition_variable changed;

    std::mutex lock;
    std::string latest, written;
    bool isComplete = false;

    // Declared last because the thread starts at once and uses all the members above.
    std::thread writer;
};

//======================================================================================================================
ZTRunMark::ZTRunMark (const std::string& folder, const std::string& name)
{
    constexpr int mostPrograms = 16;
    const auto own = name + " " + nameOfSystem (folder);
    for (int number = 1; number <= mostPrograms; ++number)
    {
        const auto file = own + (number > 1 ? " " + std::to_string (number) : "");
        memory = std::make_unique<LockedFile> (ZTFolders::runtime(), file);
        disk = std::make_unique<LockedFile> (folder, file);
        // Both have to be free, so that the two files always share one number; otherwise the next
        // number is tried for both.
        if (! memory->isOthers && ! disk->isOthers)
            break;
    }
    copy = std::make_unique<Copy> (*disk);
    // The runtime file comes first, since the disk may lag behind it.
    last = memory->read().value_or (disk->read().value_or (""));
}

ZTRunMark::~ZTRunMark() = default;

void ZTRunMark::write (const std::string& text)
{
    memory->write (text);
    copy->write (text);
}
