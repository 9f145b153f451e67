#include "platform/ZTPreferences.h"

#include "platform/ZTFileOps.h"
#include "platform/ZTFolders.h"
#include "platform/ZTSafeName.h"
#include <algorithm>
#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <fcntl.h>
#include <map>
#include <mutex>
#include <optional>
#include <sys/file.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>
#include <utility>

namespace
{
enum class Found
{
    list,
    nothing,
    damage,
    failure
};

Found readFile (const std::string& path, ZTPropertyValue& root)
{
    constexpr size_t moreThanSettingsTake = 256 << 20;
    std::string text;
    if (path.empty() || ! ZTFileOps::readWhole (path, moreThanSettingsTake, text))
        return ! path.empty() && errno == ENOENT ? Found::nothing : Found::failure;
    return ZTPropertyList::parse (text, root) ? Found::list : Found::damage;
}

/** Which state of a file this is. Each one lies in a file of its own, since nobody writes into one that is there. */
struct FileState
{
    explicit FileState (const std::string& path) : exists (::stat (path.c_str(), &file) == 0) {}

    bool operator== (const FileState& other) const
    {
        return exists && other.exists && file.st_ino == other.file.st_ino && file.st_dev == other.file.st_dev
               && file.st_size == other.file.st_size && file.st_ctim.tv_sec == other.file.st_ctim.tv_sec
               && file.st_ctim.tv_nsec == other.file.st_ctim.tv_nsec;
    }

    /** The next state will have another time, however coarse the clock of the files is. */
    bool isPast() const
    {
        timespec now{};
        ::clock_gettime (CLOCK_REALTIME, &now);
        return exists && now.tv_sec - file.st_ctim.tv_sec > 1;
    }

    struct stat file
    {
    };
    bool exists;
};

/** A plug-in asks for a dozen settings when it starts, and a mixer has dozens of plug-ins. */
class LastRead
{
public:
    bool find (const std::string& wantedPath, const FileState& wantedState, ZTPropertyValue& value)
    {
        const std::lock_guard<std::mutex> guard (lock);
        const bool isSame = path == wantedPath && state == wantedState;
        if (isSame)
            value = root;
        return isSame;
    }

    /** Whatever state the file may be in by now. */
    bool findAny (const std::string& wantedPath, ZTPropertyValue& value)
    {
        const std::lock_guard<std::mutex> guard (lock);
        if (path == wantedPath)
            value = root;
        return path == wantedPath;
    }

    /** Without a state where the file may have changed since without showing it. */
    void keep (const std::string& newPath, const std::optional<FileState>& newState,
               const ZTPropertyValue& value)
    {
        const std::lock_guard<std::mutex> guard (lock);
        path = newPath;
        state = newState;
        root = value;
    }

private:
    std::mutex lock;
    std::string path;
    std::optional<FileState> state;
    ZTPropertyValue root;
};

/** Never destroyed: programs read settings late. */
LastRead& lastRead()
{
    static auto* const instance = new LastRead;
    return *instance;
}

using Milliseconds = std::chrono::milliseconds;

/** Programs take turns. A program that was stopped with the lock in hand must not stop the others. */
class FileLock
{
public:
    FileLock (const std::string& path, Milliseconds patience)
        : file (path.empty() ? -1 : ::open ((path + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600))
    {
        const auto end = std::chrono::steady_clock::now() + patience;
        while (file >= 0 && ! (isHeld = ::flock (file, LOCK_EX | LOCK_NB) == 0)
               && std::chrono::steady_clock::now() < end)
            std::this_thread::sleep_for (std::chrono::microseconds (500));
    }
    ~FileLock()
    {
        if (file >= 0)
            ::close (file);
    }
    FileLock (const FileLock&) = delete;
    FileLock& operator= (const FileLock&) = delete;

    bool isHeld = false;

private:
    const int file;
};
/** What this thread changes together, if it does. */
struct Together
{
    const std::string& path;
    ZTPropertyValue& root;
};
thread_local Together* together = nullptr;

ZTPropertyValue* findTogether (const std::string& path)
{
    return together != nullptr && together->path == path ? &together->root : nullptr;
}

/** The text of a list, empty when it couldn't be read again: all programs would lose their settings. */
std::string formatReadable (const ZTPropertyValue& root)
{
    const auto text = ZTPropertyList::format (root);
    ZTPropertyValue again;
    return ZTPropertyList::parse (text, again) ? text : std::string();
}

bool store (const std::string& path, Found found, const ZTPropertyValue& root)
{
    const auto text = formatReadable (root);
    return ! text.empty() && (found != Found::damage || ZTFileOps::keepDamaged (path))
           && ZTFileOps::writeWhole (path, text);
}

/** Makes the changes between two states in what is there now. */
void repeatChanges (const ZTPropertyValue& before, const ZTPropertyValue& after, ZTPropertyValue& present)
{
    for (const auto& [name, value] : before.entries)
        if (after.find (name) == nullptr)
            present.remove (name);

    for (const auto& [name, value] : after.entries)
    {
        const auto* old = before.find (name);
        if (value.isDictionary() && (old == nullptr || old->isDictionary()))
        {
            auto* there = present.find (name);
            if (there == nullptr || ! there->isDictionary())
                there = &present.set (name, {});
            repeatChanges (old != nullptr ? *old : ZTPropertyValue(), value, *there);
        }
        else if (old == nullptr || old->kind != value.kind || old->number != value.number
                 || old->text != value.text)
            present.set (name, value);
    }
}

/** Changes that found another program at the file for long. They count here at once, and are written when it is done, at
    the latest before this program ends. */
class WaitingChanges
{
public:
    ~WaitingChanges()
    {
        {
            const std::lock_guard<std::mutex> guard (lock);
            isEnding = true;
        }
        ended.notify_one();
        if (writer.joinable())
            writer.join();
    }

    void add (const std::string& path, ZTPropertyValue before, ZTPropertyValue after)
    {
        const std::lock_guard<std::mutex> guard (lock);
        changes[path].emplace_back (std::move (before), std::move (after));
        if (! writer.joinable())
            writer = std::thread ([this] { run(); });
    }

    /** Returns how many there were, for forget(). */
    size_t makeIn (const std::string& path, ZTPropertyValue& root)
    {
        const std::lock_guard<std::mutex> guard (lock);
        const auto found = changes.find (path);
        if (found == changes.end())
            return 0;
        for (const auto& [before, after] : found->second)
            repeatChanges (before, after, root);
        return found->second.size();
    }

    /** For who has written the first ones. */
    void forget (const std::string& path, size_t count)
    {
        const std::lock_guard<std::mutex> guard (lock);
        const auto found = changes.find (path);
        if (found == changes.end())
            return;
        found->second.erase (found->second.begin(), found->second.begin() + std::ptrdiff_t (count));
        if (found->second.empty())
            changes.erase (found);
    }

private:
    void run()
    {
        constexpr auto pause = Milliseconds (100), lastPatience = Milliseconds (5000);
        for (;;)
        {
            std::unique_lock<std::mutex> guard (lock);
            const bool isLast = ended.wait_for (guard, pause, [this] { return isEnding; });
            std::vector<std::string> paths;
            for (const auto& [path, list] : changes)
                paths.push_back (path);
            guard.unlock();

            for (const auto& path : paths)
                writeAll (path, isLast ? lastPatience : Milliseconds());
            if (isLast)
                return;
        }
    }

    void writeAll (const std::string& path, Milliseconds patience)
    {
        const FileLock turn (path, patience);
        ZTPropertyValue root;
        const auto found = turn.isHeld ? readFile (path, root) : Found::failure;
        if (found == Found::failure)
            return;
        const auto count = makeIn (path, root);
        if (store (path, found, root))
            forget (path, count);
    }

    std::mutex lock;
    std::condition_variable ended;
    std::map<std::string, std::vector<std::pair<ZTPropertyValue, ZTPropertyValue>>> changes;
    std::thread writer;
    bool isEnding = false;
};

WaitingChanges& waitingChanges()
{
    static WaitingChanges instance;
    return instance;
}
} // namespace

ZTPreferences::ZTPreferences (const std::string& identifier)
    : path (ZTSafeName::isSafePart (identifier) ? ZTFolders::preferences() + "/" + identifier + ".plist"
                                                : std::string())
{
}

bool ZTPreferences::read (ZTPropertyValue& root) const
{
    if (const auto* open = findTogether (path))
    {
        root = *open;
        return true;
    }
    if (! ZTFolders::answer() && lastRead().findAny (path, root))
    {
        waitingChanges().makeIn (path, root);
        return true;
    }
    const FileState before (path);
    auto found = Found::list;
    if (! lastRead().find (path, before, root))
    {
        root = {};
        found = readFile (path, root);
        const bool isOnlyState = before.isPast() && before == FileState (path);
        if (found == Found::list)
            lastRead().keep (path, isOnlyState ? std::optional (before) : std::nullopt, root);
    }
    waitingChanges().makeIn (path, root);
    return found == Found::list || found == Found::nothing;
}

bool ZTPreferences::look (const std::function<void (const ZTPropertyValue& root)>& seen) const
{
    ZTPropertyValue root;
    const auto* const open = findTogether (path);
    if (open == nullptr && ! read (root))
        return false;
    seen (open != nullptr ? *open : root);
    return true;
}

bool ZTPreferences::changeTogether (const std::function<bool()>& changes) const
{
    return change (
        [&] (ZTPropertyValue& root)
        {
            Together open{ path, root };
            auto* const before = std::exchange (together, &open);
            const bool isWanted = changes();
            together = before;
            return isWanted;
        });
}

bool ZTPreferences::change (const std::function<bool (ZTPropertyValue& root)>& edit) const
{
    if (path.empty())
        return false;
    if (auto* open = findTogether (path))
        return edit (*open);
    // A program's windows and clients wait for its main thread.
    const auto patience = Milliseconds (::getpid() == ::gettid() ? 20 : 5000);
    ZTPropertyValue root;
    const bool isAway = ! ZTFolders::answer() && lastRead().findAny (path, root);
    const FileLock turn (isAway ? std::string() : path, patience);
    const Found found = isAway ? Found::list : readFile (path, root);
    if (found == Found::failure)
        return false;

    auto& waiting = waitingChanges();
    const auto count = waiting.makeIn (path, root);
    auto before = root;
    if (! edit (root))
        return false;
    if (! turn.isHeld)
    {
        if (formatReadable (root).empty()) // it would keep all later ones from being stored
            return false;
        waiting.add (path, std::move (before), std::move (root));
        return true;
    }
    if (! store (path, found, root))
        return false;
    waiting.forget (path, count);
    lastRead().keep (path, std::nullopt, root);
    return true;
}
