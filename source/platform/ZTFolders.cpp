#include "platform/ZTFolders.h"

#include <atomic>
#include <chrono>
#include <climits>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <dlfcn.h>
#include <filesystem>
#include <fstream>
#include <link.h>
#include <mutex>
#include <pwd.h>
#include <set>
#include <sys/auxv.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <system_error>
#include <thread>
#include <tuple>
#include <unistd.h>
#include <vector>

namespace
{
constexpr auto maker = "Zentara Audio";

std::string fromEnvironment (const char* name)
{
    const char* value = std::getenv (name);
    return value != nullptr && value[0] == '/' ? value : "";
}

/** Libraries have this code, too, and know by it what program they are in. It names the process, for others that this one starts. */
constexpr auto mayBeSilentVariable = "ZT_DISK_MAY_BE_SILENT_FOR";

bool isNamedByVariable()
{
    const char* const process = std::getenv (mayBeSilentVariable);
    return process != nullptr && process == std::to_string (::getpid());
}

std::string baseFolder (const char* variable, const char* belowHome)
{
    auto base = fromEnvironment (variable);
    return base.empty() ? ZTFolders::home() + "/" + belowHome : base;
}

/** The desktop lets users move their documents folder; the choice stands in user-dirs.dirs. */
std::string readDocumentsBase()
{
    if (auto direct = fromEnvironment ("XDG_DOCUMENTS_DIR"); ! direct.empty())
        return direct;

    std::ifstream choices (baseFolder ("XDG_CONFIG_HOME", ".config") + "/user-dirs.dirs");
    const std::string key = "XDG_DOCUMENTS_DIR=\"";
    const std::string homeToken = "$HOME";

    for (std::string line; std::getline (choices, line);)
    {
        if (line.compare (0, key.size(), key) != 0)
            continue;

        auto value = line.substr (key.size(), line.rfind ('"') - key.size());
        if (value.compare (0, homeToken.size(), homeToken) == 0)
            value = ZTFolders::home() + value.substr (homeToken.size());
        if (! value.empty() && value[0] == '/')
            return value;
    }

    return ZTFolders::home() + "/Documents";
}

/** What the program's first thread knows of the disk. Never destroyed: programs ask late. */
struct Disk
{
    using Clock = std::chrono::steady_clock;

    static Disk& get()
    {
        static auto& disk = *new Disk;
        return disk;
    }

    const bool mayBeSilent = isNamedByVariable(); ///< else everybody waits for it
    std::mutex lock;
    std::condition_variable changed;
    bool isAsked = false, hasBegun = false;
    Clock::time_point answersUntil;
    std::string documents; ///< where they were when the disk last answered

    std::set<std::string> made; ///< the first thread's
};

bool isFirstThread() { return ::getpid() == ::gettid(); }

/** So long does the first thread wait for an answer, and so long does one hold. A disk that is always slow would else count as
    silent each time. */
constexpr std::chrono::milliseconds patience (50), quickHolds (5), slowHolds (1000);

/** Returns when the disks with the user's folders have answered, which then holds for all threads. Only a slow one is slow twice: the
    first question may have met a moment of silence. */
void awaitAnswer()
{
    std::string documents;
    const auto isQuick = [&documents]
    {
        const auto start = Disk::Clock::now();
        documents = readDocumentsBase();
        struct statvfs answer; // no cache has this
        for (const auto& folder : { ZTFolders::home(), baseFolder ("XDG_CONFIG_HOME", ".config"), documents })
            std::ignore = ::statvfs (folder.c_str(), &answer);
        return Disk::Clock::now() - start < patience;
    };
    const auto holds = isQuick() || isQuick() ? quickHolds : slowHolds;
    auto& disk = Disk::get();
    const std::lock_guard<std::mutex> guard (disk.lock);
    disk.answersUntil = Disk::Clock::now() + holds;
    disk.documents = documents;
}

/** In a thread of its own, which ends with the answer. */
void askInBackground()
{
    auto& disk = Disk::get();
    disk.isAsked = true;
    disk.hasBegun = false;
    std::thread (
        [&disk]
        {
            {
                const std::lock_guard<std::mutex> guard (disk.lock);
                disk.hasBegun = true;
            }
            disk.changed.notify_all();
            awaitAnswer();
            const std::lock_guard<std::mutex> guard (disk.lock);
            disk.isAsked = false;
            disk.changed.notify_all();
        })
        .detach();
}

std::string documentsBase()
{
    auto& disk = Disk::get();
    if (! isFirstThread() || ! disk.mayBeSilent)
        return readDocumentsBase();
    const std::lock_guard<std::mutex> guard (disk.lock);
    if (disk.documents.empty())
        disk.documents = readDocumentsBase();
    return disk.documents;
}

/** The program, or the library that holds this code when a foreign program has loaded it. */
std::filesystem::path ownFile()
{
    std::error_code error;
    Dl_info own, program;
    const bool inLibrary = ::dladdr (reinterpret_cast<void*> (&ownFile), &own) != 0
                           && ::dladdr (reinterpret_cast<void*> (::getauxval (AT_ENTRY)), &program) != 0
                           && own.dli_fbase != program.dli_fbase;
    return std::filesystem::canonical (inLibrary ? own.dli_fname : "/proc/self/exe", error);
}

/** What a plug-in stands on that was copied elsewhere; this one stays where it was installed or built. */
std::filesystem::path ownLibrary()
{
    void* const library = ::dlopen ("libztk2-plugin-support.so", RTLD_LAZY | RTLD_NOLOAD);
    if (library == nullptr)
        return {};
    std::error_code error;
    link_map* loaded = nullptr;
    const bool isKnown = ::dlinfo (library, RTLD_DI_LINKMAP, &loaded) == 0;
    const auto file = std::filesystem::canonical (isKnown ? loaded->l_name : "", error);
    ::dlclose (library);
    return file;
}

std::string supportBase() { return baseFolder ("XDG_DATA_HOME", ".local/share") + "/" + maker; }
std::string shareBelow (const std::string& prefix) { return prefix + "/share/" + maker; }

/** The user's own folder may have the same name, and his plug-ins lie in it. It counts where the product is installed there. */
bool isInstalledBelow (const std::filesystem::path& folder)
{
    std::error_code ignored;
    const auto share = shareBelow (folder.string());
    return std::filesystem::is_directory (share, ignored)
           && (std::filesystem::is_directory (share + "/Fonts",
                                              ignored) // first: the user's disk may give no answer
               || ! std::filesystem::equivalent (share, supportBase(), ignored));
}

/** Empty when the product is installed in no folder above the file. */
std::string findPrefix (const std::filesystem::path& file)
{
    for (auto folder = file.parent_path(); folder.has_relative_path(); folder = folder.parent_path())
        if (isInstalledBelow (folder))
            return folder.string();
    return {};
}

std::string findPrefix()
{
    for (const auto& file : { ownFile(), ownLibrary() })
        if (auto folder = findPrefix (file); ! folder.empty())
            return folder;

    std::error_code ignored;
    const std::string local = "/usr/local";
    return std::filesystem::is_directory (shareBelow (local), ignored) ? local : "/usr";
}

bool belongsToUserAlone (const std::string& path)
{
    struct stat info;
    return ::lstat (path.c_str(), &info) == 0 && S_ISDIR (info.st_mode) && info.st_uid == ::geteuid()
           && (info.st_mode & 077) == 0;
}
} // namespace

namespace ZTFolders
{
std::string home()
{
    if (auto fromShell = fromEnvironment ("HOME"); ! fromShell.empty())
        return fromShell;

    const passwd* user = ::getpwuid (::geteuid());
    return user != nullptr && user->pw_dir != nullptr ? user->pw_dir : "/tmp";
}

void goOnWithoutDisk() { ::setenv (mayBeSilentVariable, std::to_string (::getpid()).c_str(), 1); }

bool goesOnWithoutDisk() { return Disk::get().mayBeSilent; }

bool answer()
{
    auto& disk = Disk::get();
    if (! disk.mayBeSilent)
        return true;

    if (! isFirstThread())
    {
        awaitAnswer();
        return true;
    }

    std::unique_lock<std::mutex> guard (disk.lock);
    if (Disk::Clock::now() < disk.answersUntil)
        return true;
    if (disk.isAsked)
        return false;
    try
    {
        askInBackground();
    }
    catch (const std::system_error&) // the system has no room for another thread
    {
        disk.isAsked = false;
        return true;
    }
    const auto isAnswered = [&disk] { return ! disk.isAsked; };
    if (disk.answersUntil == Disk::Clock::time_point()) // there is nothing to go by, and nobody waits along
        disk.changed.wait (guard, isAnswered);
    disk.changed.wait (guard, [&disk] { return disk.hasBegun; }); // a busy computer is no silent disk
    return disk.changed.wait_for (guard, patience, isAnswered);
}

std::string made (const std::string& path)
{
    auto& disk = Disk::get();
    const bool isKnown = isFirstThread() && disk.mayBeSilent;
    if (isKnown && (disk.made.count (path) != 0 || ! answer()))
        return path;
    std::error_code ignored;
    std::filesystem::create_directories (path, ignored);
    if (isKnown)
        disk.made.insert (path);
    return path;
}

std::string preferences() { return made (baseFolder ("XDG_CONFIG_HOME", ".config") + "/" + maker); }
std::string documents() { return made (documentsBase() + "/" + maker); }
std::string support() { return made (supportBase()); }
std::string logs() { return made (baseFolder ("XDG_STATE_HOME", ".local/state") + "/" + maker); }
std::string caches() { return made (baseFolder ("XDG_CACHE_HOME", ".cache") + "/" + maker); }

std::string autostart() { return made (baseFolder ("XDG_CONFIG_HOME", ".config") + "/autostart"); }

std::string prefix()
{
    // Nothing to destroy: a library's thread may still ask when the program ends, and a plug-in leaves nothing behind.
    struct Path
    {
        char text[PATH_MAX] = {};
    };
    static const Path found = []
    {
        Path path;
        findPrefix().copy (path.text, sizeof (path.text) - 1);
        return path;
    }();
    return found.text;
}

std::string installedSupport()
{
    auto chosen = fromEnvironment ("ZTK_INSTALL_SUPPORT");
    return chosen.empty() ? shareBelow (prefix()) : chosen;
}

std::string runtime()
{
    // Anybody could make a folder of this name in /tmp first.
    const auto base = fromEnvironment ("XDG_RUNTIME_DIR");
    const auto path = base.empty()
                          ? made (baseFolder ("XDG_STATE_HOME", ".local/state") + "/" + maker) + "/run"
                          : base + "/zentara-audio";

    ::mkdir (path.c_str(), 0700);
    if (belongsToUserAlone (path))
        return path;

    static std::atomic<bool> isTold{ false }; // some ask many times a second
    if (! isTold.exchange (true))
        std::fprintf (stderr, "The folder %s is missing, open to others or not yours: local links are off.\n",
                      path.c_str());
    return {};
}
} // namespace ZTFolders
