#include "platform/ZTFileOps.h"

#include "platform/ZTFolders.h"

#include <algorithm>
#include <atomic>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <fcntl.h>
#include <filesystem>
#include <regex>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace fs = std::filesystem;

namespace
{
bool writeText (int file, const std::string& text)
{
    return ZTFileOps::writeAll (file, text.data(), text.size());
}

/** Until then, a power cut takes back what has changed in the folder. Some network drives can't. */
bool keepChangesOf (const fs::path& folder)
{
    const int file = ::open (folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (file < 0)
        return errno == EACCES; // it may be written to without being listed
    const bool done = ::fsync (file) == 0 || errno == EINVAL || errno == ENOTSUP;
    ::close (file);
    return done;
}

/** Whether another program of that number runs, and may still be at work. */
bool isOtherProcess (int id) { return id != ::getpid() && (::kill (id, 0) == 0 || errno == EPERM); }

/** The beginning of a name that leaves room for an addition: a name may have 255 bytes. */
std::string shortened (std::string name, size_t addition)
{
    constexpr size_t longestName = 255;
    const auto isInsideCharacter = [] (char c) { return ((unsigned char) c & 0xc0) == 0x80; };

    if (name.size() + addition <= longestName)
        return name;
    auto size = longestName - std::min (addition, longestName);
    while (size > 0 && isInsideCharacter (name[size]))
        --size;
    return name.substr (0, size);
}

/** A free name. One that a killed program has left may hold the same process number. */
std::string hiddenSibling (const fs::path& path, const std::string& purpose)
{
    static std::atomic<unsigned> counter{ 0 };
    for (;;)
    {
        const auto tag = "." + purpose + "-" + std::to_string (::getpid()) + "-" + std::to_string (++counter);
        const auto name =
            path.parent_path() / ("." + shortened (path.filename().string(), tag.size() + 1) + tag);
        std::error_code error;
        if (! fs::exists (fs::symlink_status (name, error)))
            return name.string();
    }
}

/** Keeps a file until the disk has its successor, whose size stands in the name. An empty one stands for none. Not every
    kind of disk can. */
std::string keepPredecessor (const fs::path& path, size_t newSize)
{
    const auto name = hiddenSibling (path, "before" + std::to_string (newSize));
    if (::link (path.c_str(), name.c_str()) == 0)
        return name;
    const int file =
        errno == ENOENT ? ::open (name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600) : -1;
    if (file < 0)
        return {};
    ::close (file);
    return name;
}

void bringBack (const fs::path& predecessor, const fs::path& path)
{
    std::error_code error;
    if (fs::file_size (predecessor, error) > 0)
        return fs::rename (predecessor, path, error);
    fs::remove (path, error);
    fs::remove (predecessor, error);
}

/** The info file of a trashed item holds its old path with percent-encoded bytes. */
std::string percentEncoded (const std::string& path)
{
    static const std::string plain = "/-._~";
    std::string out;
    for (const unsigned char c : path)
    {
        char hex[4];
        std::snprintf (hex, sizeof (hex), "%%%02X", c);
        out +=
            std::isalnum (c) || plain.find ((char) c) != std::string::npos ? std::string (1, (char) c) : hex;
    }
    return out;
}

std::string trashFolder()
{
    const char* data = std::getenv ("XDG_DATA_HOME");
    const bool set = data != nullptr && data[0] == '/';
    return (set ? std::string (data) : ZTFolders::home() + "/.local/share") + "/Trash";
}

/** Claims a free name by creating its info file, which is what keeps two programs apart. */
std::string claimTrashName (const std::string& trash, const fs::path& original)
{
    char when[32];
    const std::time_t now = std::time (nullptr);
    std::tm local{};
    ::localtime_r (&now, &local);
    std::strftime (when, sizeof (when), "%Y-%m-%dT%H:%M:%S", &local);

    for (int n = 1; n < 10000; ++n)
    {
        const std::string infoSuffix = ".trashinfo";
        const auto ending = (n > 1 ? "." + std::to_string (n) : "") + original.extension().string();
        const auto name = shortened (original.stem().string(), ending.size() + infoSuffix.size()) + ending;
        const auto info = trash + "/info/" + name + infoSuffix;
        std::error_code error;
        if (fs::exists (fs::symlink_status (trash + "/files/" + name, error)))
            continue;

        const int file = ::open (info.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
        if (file < 0 && errno == EEXIST)
            continue;
        if (file < 0)
            return {};

        const bool written = writeText (file, "[Trash Info]\nPath=" + percentEncoded (original.string())
                                                  + "\nDeletionDate=" + when + "\n");
        ::close (file);
        if (written)
            return name;
        ::unlink (info.c_str());
        return {};
    }
    return {};
}

/** Across file systems a rename is refused; the copy must be whole before the original goes, which then
    happens at once. */
bool moveAcross (const fs::path& from, const fs::path& to)
{
    std::error_code error;
    fs::rename (from, to, error);
    if (! error)
        return true;

    const auto copied = hiddenSibling (from, "copied");
    fs::copy (from, to, fs::copy_options::recursive | fs::copy_options::copy_symlinks, error);
    if (! error)
        fs::rename (from, copied, error);

    std::error_code ignored;
    fs::remove_all (error ? to : fs::path (copied), ignored);
    return ! error;
}

uint64_t sizeOf (const fs::path& path)
{
    std::error_code error;
    if (fs::is_regular_file (fs::symlink_status (path, error)))
        return fs::file_size (path, error);
    uint64_t total = 0;
    for (fs::recursive_directory_iterator entry (path, error), end; ! error && entry != end;
         entry.increment (error))
        if (std::error_code ignored; fs::is_regular_file (entry->symlink_status (ignored)))
            total += entry->file_size (ignored);
    return total;
}

/** Claims a name for the original path and has `transfer` bring the file or folder there. */
template <typename Transfer>
bool intoTrash (const std::string& path, const std::string& originalPath, Transfer&& transfer)
{
    std::error_code error;
    if (! fs::exists (fs::symlink_status (path, error)))
        return false;

    const auto trash = trashFolder();
    fs::create_directories (trash + "/files", error);
    fs::create_directories (trash + "/info", error);

    const auto name = claimTrashName (trash, fs::absolute (originalPath, error).lexically_normal());
    if (name.empty())
        return false;
    if (transfer (fs::path (path), fs::path (trash + "/files/" + name)))
        return true;

    fs::remove_all (trash + "/files/" + name, error); // what a full disk still took
    ::unlink ((trash + "/info/" + name + ".trashinfo").c_str());
    return false;
}

/** Where a file goes; the folder is made. */
fs::path placeOf (const std::string& path)
{
    std::error_code ignored;
    fs::create_directories (fs::path (path).parent_path(), ignored);

    // A linked file stays a link: its target is what gets replaced.
    return fs::is_symlink (path, ignored) ? fs::weakly_canonical (path, ignored)
                                          : fs::absolute (path, ignored);
}
} // namespace

namespace ZTFileOps
{
struct StDiskLater::Written
{
    /** Waits for the disk. */
    bool operator()() const
    {
        const bool good = ::fdatasync (file) == 0 && keepChangesOf (path.parent_path());
        struct stat ours, present;
        const bool isThere = ::fstat (file, &ours) == 0 && ::stat (path.c_str(), &present) == 0
                             && ours.st_ino == present.st_ino && ours.st_dev == present.st_dev;
        if (! good && isThere) // else a newer one has taken its place
            bringBack (predecessor, path);
        ::unlink (predecessor.c_str());
        ::close (file);
        return good;
    }

    int file;
    fs::path path, predecessor;
};

thread_local StDiskLater* StDiskLater::current = nullptr;

StDiskLater::StDiskLater() : previous (std::exchange (current, this)) {}

StDiskLater::~StDiskLater()
{
    current = previous;
    if (const auto rest = takeRest())
        rest();
}

std::function<bool()> StDiskLater::takeRest()
{
    if (written.empty())
        return {};
    return [files = std::exchange (written, {})]
    {
        bool good = true;
        for (const auto& isOnDisk : files)
            good = isOnDisk() && good;
        return good;
    };
}

void StDiskLater::awaitToo (std::function<bool()> isOnDisk)
{
    if (current != nullptr)
        current->written.push_back (std::move (isOnDisk));
}

bool writeAll (int file, const char* data, size_t size)
{
    for (size_t done = 0; done < size;)
    {
        const auto written = ::write (file, data + done, size - done);
        if (written < 0 && errno == EINTR)
            continue;
        if (written <= 0)
            return false;
        done += (size_t) written;
    }
    return true;
}

bool canWrite (const std::string& path, size_t size)
{
    const auto target = placeOf (path);
    struct stat old;
    if (::stat (target.c_str(), &old) == 0 ? ! S_ISREG (old.st_mode) : errno != ENOENT)
        return false;

    const auto temporary = hiddenSibling (target, "new");
    const int file = ::open (temporary.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (file < 0)
        return false;

    const bool good = ::posix_fallocate (file, 0, (off_t) size) == 0;
    ::close (file);
    ::unlink (temporary.c_str());
    return good;
}

bool writeWhole (const std::string& path, const std::string& content)
{
    const auto target = placeOf (path);
    const auto temporary = hiddenSibling (target, "new");

    struct stat old;
    const mode_t mode = ::stat (target.c_str(), &old) == 0 ? (old.st_mode & 0777) : 0644;
    const int file = ::open (temporary.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
    if (file < 0)
        return false;

    bool good = writeText (file, content);
    const auto predecessor =
        good && StDiskLater::current != nullptr ? keepPredecessor (target, content.size()) : std::string();
    if (! predecessor.empty() && ::rename (temporary.c_str(), target.c_str()) == 0)
    {
        StDiskLater::current->written.push_back (StDiskLater::Written{ file, target, predecessor });
        return true;
    }

    good = good && ::fdatasync (file) == 0;
    good = ::close (file) == 0 && good;
    if (good && ::rename (temporary.c_str(), target.c_str()) == 0)
        return keepChangesOf (target.parent_path());

    ::unlink (temporary.c_str());
    ::unlink (predecessor.c_str());
    return false;
}

bool readWhole (const std::string& path, size_t maxBytes, std::string& content)
{
    const int file =
        ::open (path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK); // or a pipe waits for its other end
    if (file < 0)
        return false;

    struct stat info;
    int problem = ::fstat (file, &info) != 0 ? errno : 0;
    if (problem == 0 && ! S_ISREG (info.st_mode))
        problem = EINVAL;

    std::string read;
    char buffer[65536];
    while (problem == 0)
    {
        const auto got = ::read (file, buffer, sizeof (buffer));
        if (got == 0)
            break;
        if (got > 0)
            read.append (buffer, (size_t) got);
        if (read.size() > maxBytes)
            problem = EFBIG;
        else if (got < 0 && errno != EINTR)
            problem = errno;
    }
    ::close (file);
    errno = problem;
    if (problem == 0)
        content = std::move (read);
    return problem == 0;
}

bool copy (const std::string& from, const std::string& to)
{
    std::error_code error, ignored;
    fs::copy (from, to, fs::copy_options::recursive | fs::copy_options::copy_symlinks, error);

    // The standard library calls a full disk an input/output error.
    if (error == std::errc::io_error
        && fs::space (fs::path (to).parent_path(), ignored).available < sizeOf (from))
        error = std::make_error_code (std::errc::no_space_on_device);
    errno = error.value();
    return ! error;
}

bool rename (const std::string& from, const std::string& to)
{
    if (::rename (from.c_str(), to.c_str()) != 0)
        return false;

    const auto isOnDisk = [from = fs::path (from), to = fs::path (to)]
    {
        if (keepChangesOf (to.parent_path()) && keepChangesOf (from.parent_path()))
            return true;
        std::error_code ignored;
        if (! fs::exists (from, ignored))
            fs::rename (to, from, ignored);
        return false;
    };
    if (StDiskLater::current == nullptr)
        return isOnDisk();
    StDiskLater::awaitToo (isOnDisk);
    return true;
}

bool moveToTrash (const std::string& path, const std::string& original)
{
    return intoTrash (path, original.empty() ? path : original, moveAcross);
}

bool copyToTrash (const std::string& path)
{
    return intoTrash (path, path,
                      [] (const fs::path& from, const fs::path& to)
                      {
                          std::error_code error;
                          return fs::copy_file (from, to, error);
                      });
}

std::string setAside (const std::string& path)
{
    const auto aside = hiddenSibling (path, "aside");
    return ::rename (path.c_str(), aside.c_str()) == 0 ? aside : std::string();
}

bool keepDamaged (const std::string& path)
{
    auto kept = path + ".bad";
    for (int n = 2; ::access (kept.c_str(), F_OK) == 0 && n < 10000; ++n)
        kept = path + "." + std::to_string (n) + ".bad";
    return ::rename (path.c_str(), kept.c_str()) == 0;
}

void mendLeftovers (const std::string& folder)
{
    static const std::regex pattern ("\\.(.+)\\.(new|aside|before([0-9]+))-([0-9]+)-[0-9]+");
    std::error_code error;
    std::vector<fs::path> found;
    for (fs::recursive_directory_iterator
             entry (folder, fs::directory_options::skip_permission_denied, error),
         end;
         ! error && entry != end; entry.increment (error))
        found.push_back (entry->path());

    for (const auto& path : found)
    {
        const auto leftover = path.filename().string();
        std::smatch parts;
        if (! std::regex_match (leftover, parts, pattern)
            || isOtherProcess (std::atoi (parts[4].str().c_str())))
            continue;

        if (parts[2] == "new")
        {
            if (fs::is_regular_file (fs::symlink_status (path, error)))
                fs::remove (path, error);
            continue;
        }

        const fs::path name (parts[1].str());
        auto original = path.parent_path() / name;
        if (parts[3].matched) // what followed it may not have reached the disk
        {
            if (std::to_string (fs::file_size (original, error)) == parts[3])
                fs::remove (path, error);
            else
                bringBack (path, original);
            continue;
        }
        for (int n = 2; fs::exists (fs::symlink_status (original, error)); ++n)
            original = path.parent_path()
                       / (name.stem().string() + " (" + std::to_string (n) + ")" + name.extension().string());
        fs::rename (path, original, error);
    }
}
} // namespace ZTFileOps
