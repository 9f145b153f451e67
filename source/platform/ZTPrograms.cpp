/*
 * Turns identifiers into program files and processes, and starts programs without a shell. One
 * table gives the file names: find() looks for such a file on disk, findProcess() compares it with
 * the executables behind /proc. Programs are started through spawn(), which answers 0 on failure,
 * and the callers rely on that 0. A started child has to be waited for once it ends, or it stays
 * behind as a zombie: run() does so itself, Companion when it is asked, and forget() on a thread
 * for the rest.
 */
#include "platform/ZTPrograms.h"

#include "platform/ZTFolders.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <optional>
#include <spawn.h>
#include <sstream>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{
// An identifier without a row here is unknown everywhere: find() answers empty, findProcess() 0
// and isThisOne() false.
constexpr struct
{
    const char* identifier;
    const char* program;
} programs[] = { { ZTPrograms::mixerEngine, "zt-mixer-engine" },
                 { ZTPrograms::console, "vidurev" },
                 { ZTPrograms::meter, "ztk-meter" },
                 { ZTPrograms::updater, "ztk-updater" },
                 { ZTPrograms::webView, "zt-web-view" } };

std::string programName (const std::string& identifier)
{
    for (const auto& row : programs)
        if (identifier == row.identifier)
            return row.program;
    return {};
}

std::string findOnPath (const std::string& name)
{
    const char* path = std::getenv ("PATH");
    std::stringstream folders (path != nullptr ? path : "/usr/bin:/bin");
    // An empty entry, which a shell takes for the current folder, is passed over.
    for (std::string folder; std::getline (folders, folder, ':');)
        if (! folder.empty() && ::access ((folder + "/" + name).c_str(), X_OK) == 0)
            return folder + "/" + name;
    return {};
}

// With the position 0, rfind() compares at the beginning only and does not search the rest of the
// text.
bool startsWith (const std::string& text, const char* beginning) { return text.rfind (beginning, 0) == 0; }

/** The first process of this user whose program name passes. */
template <typename Condition>
pid_t findProcessWhere (Condition&& passes)
{
    pid_t found = 0;
    DIR* processes = ::opendir ("/proc");
    // The condition also ends the search: readdir() is called only while the folder is open and
    // nothing has been found.
    while (const dirent* entry = processes != nullptr && found == 0 ? ::readdir (processes) : nullptr)
    {
        const std::string folder = std::string ("/proc/") + entry->d_name;
        struct stat owner;
        std::error_code error;
        // Only the entries that begin with a digit are processes. One that ends between readdir()
        // and stat() makes stat() fail and is skipped.
        if (! std::isdigit ((unsigned char) entry->d_name[0]) || ::stat (folder.c_str(), &owner) != 0
            || owner.st_uid != ::geteuid())
            continue;

        // The link names the whole file, whereas the kernel cuts the short name of a process at 15
        // characters. A link that can't be read sets `error`, and the process is skipped.
        const auto program = fs::read_symlink (folder + "/exe", error).filename().string();
        if (! error && passes (program))
            found = (pid_t) std::atoi (entry->d_name);
    }
    if (processes != nullptr)
        ::closedir (processes);
    return found;
}

pid_t getParentOf (pid_t process)
{
    std::ifstream status ("/proc/" + std::to_string (process) + "/status");
    // Stays 0 when the process is gone, which ends the climb in isStartedBy().
    pid_t parent = 0;
    for (std::string word; status >> word;)
        if (word == "PPid:" && status >> parent)
            break;
    return parent;
}

/** Whoever reads from a pipe waits until the last program has let go of it, and a host's files are none of ours. */
void leavePipes (posix_spawn_file_actions_t& actions)
{
    ::posix_spawn_file_actions_addclosefrom_np (&actions, STDERR_FILENO + 1);
    // These two are below the first descriptor that is closed, so they are looked at singly. Only
    // a pipe is replaced; a terminal or a plain file stays as the program's output.
    for (const int output : { STDOUT_FILENO, STDERR_FILENO })
        if (struct stat info; ::fstat (output, &info) == 0 && S_ISFIFO (info.st_mode))
            ::posix_spawn_file_actions_addopen (&actions, output, "/dev/null", O_WRONLY, 0);
}

/** The new process, 0 when there is none. It has a session of its own, and so outlives this one and its terminal. */
pid_t spawn (const std::string& file, const std::vector<std::string>& arguments,
             const posix_spawn_file_actions_t* actions = nullptr)
{
    // posix_spawn() wants pointers to non-const text. They point into `file` and `arguments`,
    // which live until the call has returned.
    std::vector<char*> argv = { const_cast<char*> (file.c_str()) };
    for (const auto& argument : arguments)
        argv.push_back (const_cast<char*> (argument.c_str()));
    argv.push_back (nullptr);

    posix_spawnattr_t attributes;
    ::posix_spawnattr_init (&attributes);
    ::posix_spawnattr_setflags (&attributes, POSIX_SPAWN_SETSID);
    pid_t process = 0;
    // The error is the return value, not errno, and `process` means nothing after a failure.
    const int failure = ::posix_spawn (&process, file.c_str(), actions, &attributes, argv.data(), environ);
    ::posix_spawnattr_destroy (&attributes);
    return failure == 0 ? process : 0;
}

pid_t spawnWithoutPipes (const std::string& file, const std::vector<std::string>& arguments)
{
    posix_spawn_file_actions_t actions;
    ::posix_spawn_file_actions_init (&actions);
    leavePipes (actions);
    const auto process = spawn (file, arguments, &actions);
    ::posix_spawn_file_actions_destroy (&actions);
    return process;
}

/** Takes what a program prints on one of its outputs, and never lets it wait. */
class PrintedText
{
public:
    // A file in memory grows as needed, so the program never blocks on a full pipe and nobody has
    // to read while it runs. The child gets only the duplicate, as the descriptor itself closes on
    // exec. If the file can't be made, the output is not redirected and get() answers empty.
    PrintedText (posix_spawn_file_actions_t& actions, int output)
        : file (::memfd_create ("output", MFD_CLOEXEC))
    {
        if (file >= 0)
            ::posix_spawn_file_actions_adddup2 (&actions, file, output);
    }
    ~PrintedText()
    {
        if (file >= 0)
            ::close (file);
    }
    // A copy would close the same descriptor a second time.
    PrintedText (const PrintedText&) = delete;
    PrintedText& operator= (const PrintedText&) = delete;

    /** Its beginning, which is all that is wanted of one that has printed more. */
    std::string get() const
    {
        std::string text (65536, 0);
        // The program's duplicate shares its file position with `file`, so a plain read() would
        // begin where the printing stopped. pread() begins at 0 regardless.
        const auto size = ::pread (file, text.data(), text.size(), 0);
        text.resize (size > 0 ? (size_t) size : 0);
        return text;
    }

private:
    const int file;
};

/** Nobody asks for its end any more, but the system wants to tell somebody. */
void forget (pid_t process, std::function<void()> hasFailed = {})
{
    // Nothing was started, so `hasFailed` is not called either; the caller learns of it from the
    // 0.
    if (process == 0)
        return;

    // The thread is detached and so owns copies of all it needs. It blocks in waitpid(), which
    // removes the ended process from the system's table, and calls `hasFailed` itself.
    std::thread (
        [process, hasFailed = std::move (hasFailed), start = std::chrono::steady_clock::now()]
        {
            int status = 0;
            ::waitpid (process, &status, 0);
            // Whatever runs for longer has shown something.
            if (hasFailed != nullptr && status != 0
                && std::chrono::steady_clock::now() - start < std::chrono::seconds (10))
                hasFailed();
        })
        .detach();
}
} // namespace

namespace ZTPrograms
{
std::string find (const std::string& identifier)
{
    const auto name = programName (identifier);
    // An empty name must stop here: joined to a folder it would name the folder itself, and a
    // folder passes the X_OK test.
    if (name.empty())
        return {};

    std::error_code error;
    // When the link can't be read this is an empty path, which the loop skips.
    const auto beside = fs::read_symlink ("/proc/self/exe", error).parent_path();
    for (const auto& folder : { beside, fs::path (ZTFolders::prefix()) / "bin" })
        if (! folder.empty() && ::access ((folder / name).c_str(), X_OK) == 0)
            return folder / name;

    return findOnPath (name);
}

bool isThisOne (const std::string& identifier)
{
    std::error_code error;
    const auto file = fs::read_symlink ("/proc/self/exe", error).filename().string();
    // An unreadable link and an unknown identifier both give an empty name, and those two must not
    // count as equal.
    return ! file.empty() && file == programName (identifier);
}

pid_t findProcess (const std::string& identifier)
{
    const auto name = programName (identifier);
    return name.empty() ? 0 : findProcessWhere ([&] (const std::string& program) { return program == name; });
}

bool isStartedBy (pid_t process)
{
    // Climbs from parent to parent. If 500 started 620, and 620 this process, the climb visits
    // 620, then 500, and answers true for 500. For a stranger it reaches 1, or 0 when a parent has
    // vanished, and answers false.
    pid_t starter = ::getppid();
    while (starter > 1 && starter != process)
        starter = getParentOf (starter);
    return starter > 1;
}

bool isInFrontOfTerminal()
{
    // Fails for a process without a controlling terminal, such as one that spawn() has put into
    // its own session.
    const int terminal = ::open ("/dev/tty", O_RDONLY | O_CLOEXEC | O_NOCTTY);
    if (terminal < 0)
        return false;
    // A shell gives each job a process group and the terminal to one of them, so a job in the
    // background has another group here.
    const bool isInFront = ::tcgetpgrp (terminal) == ::getpgrp();
    ::close (terminal);
    return isInFront;
}

pid_t findProcessLike (const std::vector<std::string>& texts)
{
    return findProcessWhere (
        [&] (const std::string& program)
        {
            // An empty text is contained in every name and would match the first process.
            return std::any_of (texts.begin(), texts.end(),
                                [&] (const std::string& text)
                                { return ! text.empty() && program.find (text) != std::string::npos; });
        });
}

bool start (const std::string& file, const std::vector<std::string>& arguments)
{
    const auto process = spawnWithoutPipes (file, arguments);
    forget (process);
    return process != 0;
}

Companion::Companion (const std::string& file, const std::vector<std::string>& arguments)
    : process (spawnWithoutPipes (file, arguments))
{
}

Companion::~Companion()
{
    // Asking first matters: once the ended process has been waited for, its number may belong to
    // another one, which the signal would hit.
    if (! isRunning())
        return;
    ::kill (process, SIGTERM);
    forget (process);
}

bool Companion::isRunning()
{
    // waitpid() answers 0 only while the process runs. Anything else clears the number, so that it
    // is neither waited for nor signalled again.
    if (process != 0 && ::waitpid (process, nullptr, WNOHANG) != 0)
        process = 0;
    return process != 0;
}

int run (const std::string& file, const std::vector<std::string>& arguments,
         const std::function<void (const std::function<bool()>& hasEnded)>& wait, Output* output)
{
    // A wait status holds the exit code in its second byte, so WEXITSTATUS() of this gives 127.
    constexpr int couldNotStart = 127 << 8; // as a shell reports it
    posix_spawn_file_actions_t actions;
    ::posix_spawn_file_actions_init (&actions);
    std::optional<PrintedText> text, errors;
    if (output != nullptr)
    {
        text.emplace (actions, STDOUT_FILENO);
        errors.emplace (actions, STDERR_FILENO);
    }
    const auto process = spawn (file, arguments, &actions);
    ::posix_spawn_file_actions_destroy (&actions);
    if (process == 0)
        return couldNotStart;

    int status = 0;
    bool ended = false;
    // `ended` remembers the answer, because a process can be waited for only once and `status` is
    // filled by that one call.
    wait ([&] { return ended || (ended = ::waitpid (process, &status, WNOHANG) != 0); });
    // Needed when `wait` returns early. A signal that interrupts the call is no end, so it is
    // repeated; any other error ends the loop.
    while (! ended)
        ended = ::waitpid (process, &status, 0) != -1 || errno != EINTR;
    if (output != nullptr)
        *output = { text->get(), errors->get() };
    return status;
}

bool openOutside (const std::string& pageOrFile, std::function<void()> hasFailed)
{
    const bool isPage = startsWith (pageOrFile, "http://") || startsWith (pageOrFile, "https://");
    // A file has to be an absolute path, so a text that begins with a dash never reaches the
    // opener as an option.
    if (! isPage && (pageOrFile.empty() || pageOrFile[0] != '/' || ::access (pageOrFile.c_str(), R_OK) != 0))
        return false;

    const auto opener = findOnPath ("xdg-open");
    const auto process = opener.empty() ? 0 : spawnWithoutPipes (opener, { pageOrFile });
    forget (process, std::move (hasFailed));
    return process != 0;
}
} // namespace ZTPrograms
