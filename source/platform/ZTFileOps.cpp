#include "platform/ZTFileOps.h"

#include "platform/ZTFolders.h"
#include "platform/ZTLatestTexts.h"
#include "platform/ZTLeftovers.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <fcntl.h>
#include <filesystem>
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
        const auto name =
            ZTHiddenFile::shortened (original.stem().string(), ending.size() + infoSuffix.size()) + ending;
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

    const auto copied = ZTHiddenFile::nameOf (from, "copied", ZTHiddenFile::makeTag());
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

/** A linked file stays a link: its target is what gets replaced. */
fs::path placeOf (const std::string& path)
{
    std::error_code ignored;
    return fs::is_symlink (path, ignored) ? fs::weakly_canonical (path, ignored)
                                          : fs::absolute (path, ignored);
}

std::unique_ptr<ZTNewFile> makeNewFile (const std::string& path)
{
    std::error_code ignored;
    fs::create_directories (fs::path (path).parent_path(), ignored);
    return ZTNewFile::make (placeOf (path));
}
} // namespace

namespace ZTFileOps
{
thread_local StDiskLater* StDiskLater::current = nullptr;

StDiskLater::StDiskLater (std::function<void (Work)> other) : helper (std::move (other)) {}

StDiskLater::~StDiskLater()
{
    current = previous;
    if (const auto rest = takeRest())
        rest();
}

StDiskLater::Work StDiskLater::takeRest()
{
    if (waiting.empty())
        return {};
    return [works = std::exchange (waiting, {})]
    {
        bool good = true;
        for (const auto& work : works)
            good = work() && good;
        return good;
    };
}

bool StDiskLater::run (Work work)
{
    if (current == nullptr)
        return work();
    if (current->helper != nullptr)
        current->helper (std::move (work));
    else
        current->waiting.push_back (std::move (work));
    return true;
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
    const auto file = makeNewFile (path);
    return file != nullptr && file->hasRoomFor (size);
}

bool writeWhole (const std::string& path, const std::string& content)
{
    auto file = makeNewFile (path);
    if (file == nullptr || ! file->write (content))
        return false;
    return StDiskLater::run (ZTLatestTexts::add (std::move (file), StDiskLater::isOn()));
}

bool readWhole (const std::string& path, size_t maxBytes, std::string& content)
{
    const auto open = [] (const fs::path& text)
    { return ::open (text.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK); }; // or a pipe waits for its other end

    const auto place = placeOf (path);
    ZTLeftovers::mendFile (place);
    int file = open (ZTLatestTexts::find (place));
    if (file < 0 && errno == ENOENT) // it has its place by now
        file = open (place);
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
        if (ZTNewFile::keepChangesOf (to.parent_path()) && ZTNewFile::keepChangesOf (from.parent_path()))
            return true;
        std::error_code ignored;
        if (! fs::exists (from, ignored))
            fs::rename (to, from, ignored);
        return false;
    };
    return StDiskLater::run (isOnDisk);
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

std::optional<std::string> keepDamaged (const std::string& path)
{
    auto kept = path + ".bad";
    for (int n = 2; ::access (kept.c_str(), F_OK) == 0 && n < 10000; ++n)
        kept = path + "." + std::to_string (n) + ".bad";
    return ::rename (path.c_str(), kept.c_str()) == 0 ? std::make_optional (kept) : std::nullopt;
}
} // namespace ZTFileOps
