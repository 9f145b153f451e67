#include "platform/ZTNewFile.h"

#include "platform/ZTFileOps.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{
constexpr auto newText = "new", oldFile = "before", noFile = "first";

/** Not to be forged, only to tell one text from what is left of it. */
class Sum
{
public:
    void add (const char* data, size_t size)
    {
        for (size_t i = 0; i < size; ++i)
            value = (value ^ (unsigned char) data[i]) * 0x100000001b3;
    }

    uint64_t value = 0xcbf29ce484222325;
};

uint64_t sumOf (int file)
{
    Sum sum;
    char buffer[65536];
    off_t place = 0;
    for (ssize_t got; (got = ::pread (file, buffer, sizeof (buffer), place)) > 0; place += got)
        sum.add (buffer, (size_t) got);
    return sum.value;
}
} // namespace

ZTNewFile::ZTNewFile (const Path& place, const std::string& newTag, int newHandle)
    : file (place), path (ZTHiddenFile::nameOf (place, newText, newTag)), tag (newTag), handle (newHandle)
{
}

/** The way back goes first: alone it would speak for whatever comes later. Why a text wasn't written stays in errno. */
ZTNewFile::~ZTNewFile()
{
    const int reason = errno;
    ::unlink (before.c_str());
    ::unlink (path.c_str());
    ::close (handle);
    errno = reason;
}

std::unique_ptr<ZTNewFile> ZTNewFile::make (const Path& file)
{
    struct stat old;
    const bool isThere = ::stat (file.c_str(), &old) == 0;
    if (! isThere && errno != ENOENT)
        return {};
    if (isThere && ! S_ISREG (old.st_mode))
    {
        errno = EISDIR;
        return {};
    }
    for (;;)
    {
        const auto tag = ZTHiddenFile::makeTag();
        const int handle =
            ::open (ZTHiddenFile::nameOf (file, newText, tag).c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC,
                    isThere ? old.st_mode & 0777 : 0644);
        if (handle < 0)
            return {};

        std::unique_ptr<ZTNewFile> made (new ZTNewFile (file, tag, handle));
        const bool isOthers = ::flock (handle, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
        struct stat ours;
        if (! isOthers && ::fstat (handle, &ours) == 0 && ours.st_nlink > 0)
            return made;
        // else somebody has taken it for a leftover before it had its lock
    }
}

void ZTNewFile::sortOut (std::vector<ZTHiddenFile>& hidden)
{
    const auto rank = [] (const ZTHiddenFile& file)
    {
        const std::string purposes[] = { oldFile, noFile, newText };
        return std::find (std::begin (purposes), std::end (purposes), file.purpose) - std::begin (purposes);
    };
    hidden.erase (std::remove_if (hidden.begin(), hidden.end(),
                                  [&] (const ZTHiddenFile& file) { return rank (file) == 3; }),
                  hidden.end());
    std::sort (hidden.begin(), hidden.end(),
               [&] (const ZTHiddenFile& a, const ZTHiddenFile& b) { return rank (a) < rank (b); });
}

std::unique_ptr<ZTNewFile> ZTNewFile::adopt (const ZTHiddenFile& leftover)
{
    const int handle = ::open (leftover.twin (newText).c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (handle < 0)
        return {};
    if (::flock (handle, LOCK_SH | LOCK_NB) != 0)
    {
        ::close (handle);
        return {};
    }
    std::unique_ptr<ZTNewFile> adopted (new ZTNewFile (leftover.file, leftover.tag, handle));
    adopted->sum = leftover.number;
    if (leftover.purpose != newText)
        adopted->before = leftover.path;
    adopted->hadFile = leftover.purpose == oldFile;
    return adopted;
}

bool ZTNewFile::write (const std::string& text)
{
    Sum all;
    all.add (text.data(), text.size());
    sum = all.value;
    return ZTFileOps::writeAll (handle, text.data(), text.size());
}

bool ZTNewFile::hasRoomFor (size_t wanted) const
{
    return ::posix_fallocate (handle, 0, (off_t) wanted) == 0;
}

bool ZTNewFile::takePlace()
{
    const auto purpose = [this] (const char* what) { return what + std::to_string (sum); };
    const auto second = ZTHiddenFile::nameOf (file, newText, ZTHiddenFile::makeTag());
    if (! ZTHiddenFile::hasRoomFor (file, purpose (oldFile), tag)
        || ::link (path.c_str(), second.c_str()) != 0)
        return false;

    const auto keep = [&] (const Path& what, const char* why)
    {
        before = ZTHiddenFile::nameOf (file, purpose (why), tag);
        return ::link (what.c_str(), before.c_str()) == 0;
    };
    hadFile = keep (file, oldFile);
    const bool isKept = hadFile || (errno == ENOENT && keep (path, noFile));
    if (isKept && ::rename (second.c_str(), file.c_str()) == 0)
        return true;

    if (isKept)
        ::unlink (before.c_str());
    before.clear();
    ::unlink (second.c_str());
    return false;
}

bool ZTNewFile::isPresent() const
{
    struct stat ours, present;
    return ::fstat (handle, &ours) == 0 && ::stat (file.c_str(), &present) == 0
           && ours.st_ino == present.st_ino && ours.st_dev == present.st_dev;
}

bool ZTNewFile::isCutOff() const
{
    constexpr std::chrono::seconds longestWrite{ 60 }; // what is younger somebody has written into it since
    struct stat ours;
    return isPresent() && ::fstat (handle, &ours) == 0
           && std::chrono::seconds (ours.st_mtim.tv_sec) <= ZTHiddenFile::timeOf (tag) + longestWrite
           && sumOf (handle) != sum;
}

void ZTNewFile::giveBack()
{
    if (before.empty() || ! isPresent())
        return;
    if (hadFile)
        ::rename (before.c_str(), file.c_str());
    else
        ::unlink (file.c_str());
}

bool ZTNewFile::syncText() const { return ::fdatasync (handle) == 0; }

bool ZTNewFile::reachDisk()
{
    return syncText() && (! before.empty() || ::rename (path.c_str(), file.c_str()) == 0)
           && keepChangesOf (file.parent_path());
}

bool ZTNewFile::keepChangesOf (const Path& folder)
{
    const int handle = ::open (folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (handle < 0)
        return errno == EACCES; // it may be written to without being listed
    const bool done = ::fsync (handle) == 0 || errno == EINVAL || errno == ENOTSUP;
    ::close (handle);
    return done;
}
