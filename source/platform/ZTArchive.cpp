#include "platform/ZTArchive.h"

#include "platform/ZTFileOps.h"
#include "platform/ZTSafeName.h"

#include <archive.h>
#include <archive_entry.h>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <functional>
#include <locale.h>
#include <map>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>
#include <utility>

namespace fs = std::filesystem;

namespace
{
/** Names beyond ASCII come as null in a locale without them, such as that of a program that never chose one. */
class StTextInUTF8
{
public:
    StTextInUTF8() : ours (::newlocale (LC_CTYPE_MASK, "C.UTF-8", nullptr)), former (::uselocale (ours)) {}
    ~StTextInUTF8()
    {
        ::uselocale (former);
        if (ours != nullptr)
            ::freelocale (ours);
    }

private:
    const locale_t ours, former;
};

class Handle
{
public:
    explicit Handle (int number) : number (number) {}
    ~Handle() { close(); }
    Handle (const Handle&) = delete;
    Handle& operator= (const Handle&) = delete;

    operator int() const { return number; }
    bool close() { return number < 0 || ::close (std::exchange (number, -1)) == 0; }

private:
    int number;
};

/** One walk through an archive, from its first entry to its last. */
class Reader
{
public:
    explicit Reader (const std::string& path)
        : file (::open (path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK)), reader (::archive_read_new())
    {
        struct stat info;
        if (file < 0 || ::fstat (file, &info) != 0)
            problem = std::strerror (errno);
        else if (! S_ISREG (info.st_mode))
            problem = "it is no file";
        else if (! isEmptyArchive())
        {
            // The plain zip reader takes a file that was cut off for a whole one.
            ::archive_read_support_format_zip_seekable (reader);
            if (::archive_read_open_fd (reader, file, 1 << 16) != ARCHIVE_OK)
                noteProblem();
        }
    }

    ~Reader() { ::archive_read_free (reader); }
    Reader (const Reader&) = delete;
    Reader& operator= (const Reader&) = delete;

    /** Null at the end, and when there is a problem. */
    archive_entry* next()
    {
        archive_entry* entry = nullptr;
        if (isEmpty || ! problem.empty())
            return nullptr;
        const int result = ::archive_read_next_header (reader, &entry);
        if (result == ARCHIVE_OK)
            return entry;
        if (result != ARCHIVE_EOF)
            noteProblem();
        return nullptr;
    }

    /** Hands on the content of the entry piece by piece, until one is refused or there is more than the table of
        contents has promised. A wrong checksum or length comes as a mere warning, at the end. */
    bool read (uint64_t promised, const std::function<bool (const char* data, size_t size)>& take)
    {
        for (uint64_t total = 0;;)
        {
            const auto got = ::archive_read_data (reader, buffer.data(), buffer.size());
            total += (uint64_t) std::max<ssize_t> (got, 0);
            if (total > promised)
            {
                problem = "it holds more than its table of contents says";
                return false;
            }
            if (got == 0)
                return true;
            if (got < 0)
            {
                noteProblem();
                return false;
            }
            if (! take (buffer.data(), (size_t) got))
                return false;
        }
    }

    std::string problem;

private:
    /** A valid archive, but one that the library doesn't know. */
    bool isEmptyArchive()
    {
        char start[4] = {};
        isEmpty = ::pread (file, start, 4, 0) == 4 && std::memcmp (start, "PK\5\6", 4) == 0;
        return isEmpty;
    }

    void noteProblem()
    {
        const char* text = ::archive_error_string (reader);
        problem = text != nullptr ? text : "it is damaged";
    }

    const StTextInUTF8 locale;
    const Handle file;
    archive* const reader;
    bool isEmpty = false;
    std::vector<char> buffer = std::vector<char> (1 << 18);
};

/** FNV-1a: enough to tell whether somebody has changed a file. */
struct Fingerprint
{
    bool add (const char* data, size_t size)
    {
        for (size_t i = 0; i < size; ++i)
            value = (value ^ (unsigned char) data[i]) * 0x100000001b3;
        return true;
    }

    uint64_t value = 0xcbf29ce484222325;
};

/** In the reader's locale. */
bool isText (const char* name) { return name != nullptr && std::mbstowcs (nullptr, name, 0) != (size_t) -1; }

std::string withoutSlash (std::string name)
{
    if (name.size() > 1 && name.back() == '/')
        name.pop_back();
    return name;
}

std::string parentOf (const std::string& name)
{
    const auto slash = name.rfind ('/');
    return slash == std::string::npos ? std::string() : name.substr (0, slash);
}

/** Writes beside the file that is to be replaced. */
bool writeFile (Reader& reader, const std::string& path, const ZTArchive::Entry& entry)
{
    const auto part = path + ".part-" + std::to_string (::getpid());
    ::unlink (part.c_str());
    Handle file (::open (part.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
    if (file < 0)
        return false;

    const auto take = [&] (const char* data, size_t size) { return ZTFileOps::writeAll (file, data, size); };
    if (reader.read (entry.size, take) && ::fchmod (file, entry.isProgram ? 0755 : 0644) == 0 && file.close()
        && ::rename (part.c_str(), path.c_str()) == 0)
        return true;

    const int why = errno;
    ::unlink (part.c_str());
    errno = why;
    return false;
}
} // namespace

bool ZTArchive::Entry::linkStaysIn (const std::string& folder) const
{
    // Steps up are only allowed at the start: after another link they would lead elsewhere than they seem to.
    auto where = parentOf (name);
    auto rest = target;
    while (rest == ".." || rest.compare (0, 3, "../") == 0)
    {
        if (where == folder || where.empty())
            return false;
        where = parentOf (where);
        rest = rest.size() > 3 ? rest.substr (3) : std::string();
    }
    const bool startsInside =
        folder.empty() || where == folder || where.compare (0, folder.size() + 1, folder + "/") == 0;
    return startsInside && (rest.empty() || ZTSafeName::isSafe (withoutSlash (rest)));
}

ZTArchive::ZTArchive (const std::string& archivePath, Limits limits) : path (archivePath)
{
    if (! list (limits) || ! checkNames())
        contents.clear();
}

bool ZTArchive::fail (const std::string& what)
{
    problem = what;
    return false;
}

bool ZTArchive::failToWrite (const std::string& what)
{
    isDiskAtFault = true;
    return fail (what);
}

bool ZTArchive::list (Limits limits)
{
    Reader reader (path);
    uint64_t total = 0;
    while (auto* entry = reader.next())
    {
        const char* name = ::archive_entry_pathname (entry);
        if (! isText (name))
            return fail ("a name in it is no UTF-8 text");

        const auto type = ::archive_entry_filetype (entry);
        const char* target = type == AE_IFLNK ? ::archive_entry_symlink (entry) : "";
        if ((type != AE_IFREG && type != AE_IFDIR && type != AE_IFLNK) || ! isText (target))
            return fail (std::string (name) + " is neither file, folder nor link");

        const auto size = (uint64_t) std::max<int64_t> (0, ::archive_entry_size (entry));
        total += size;
        if (contents.size() == limits.entries || size > limits.bytes || total > limits.bytes)
            return fail ("it holds too much");
        contents.push_back ({ withoutSlash (name),
                              type == AE_IFLNK   ? Kind::link
                              : type == AE_IFDIR ? Kind::folder
                                                 : Kind::file,
                              size, (::archive_entry_perm (entry) & 0111) != 0, target });
    }
    return reader.problem.empty() || fail (reader.problem);
}

bool ZTArchive::checkNames()
{
    std::map<std::string, Kind> kinds;
    for (const auto& entry : contents)
    {
        if (! ZTSafeName::isSafe (entry.name) || entry.name.find ('\\') != std::string::npos)
            return fail ("the name \"" + entry.name + "\" is not allowed");
        if (! kinds.emplace (entry.name, entry.kind).second)
            return fail (entry.name + " is in it twice");
        if (entry.kind == Kind::link && ! entry.linkStaysIn (""))
            return fail ("the link " + entry.name + " leads out of it");
    }
    for (const auto& entry : contents)
        for (auto parent = parentOf (entry.name); ! parent.empty(); parent = parentOf (parent))
            if (const auto found = kinds.find (parent); found != kinds.end() && found->second != Kind::folder)
                return fail (parent + " is not only a folder");
    return true;
}

const ZTArchive::Entry* ZTArchive::find (const std::string& name) const
{
    for (const auto& entry : contents)
        if (entry.name == name)
            return &entry;
    return nullptr;
}

bool ZTArchive::read (const std::string& name, uint64_t maxBytes, std::string& content)
{
    const auto* wanted = find (name);
    if (wanted == nullptr || wanted->kind != Kind::file)
        return false;

    content.clear();
    Reader reader (path);
    while (auto* entry = reader.next())
        if (withoutSlash (::archive_entry_pathname (entry)) == name)
            return reader.read (wanted->size,
                                [&] (const char* data, size_t size)
                                {
                                    content.append (data, size);
                                    return content.size() <= maxBytes;
                                });
    return false;
}

bool ZTArchive::examine (const std::function<bool (const Entry&)>& isWanted)
{
    if (! problem.empty())
        return false;

    Reader reader (path);
    for (auto& entry : contents)
    {
        if (reader.next() == nullptr)
            return fail (reader.problem);
        if (entry.kind != Kind::file || (isWanted != nullptr && ! isWanted (entry)))
            continue;

        Fingerprint fingerprint;
        if (! reader.read (entry.size,
                           [&] (const char* data, size_t size) { return fingerprint.add (data, size); }))
            return fail (entry.name + ": " + reader.problem);
        entry.fingerprint = fingerprint.value;
    }
    return true;
}

uint64_t ZTArchive::fingerprintOf (const std::string& file)
{
    Fingerprint fingerprint;
    std::ifstream in (file, std::ios::binary);
    for (char data[1 << 14]; in.read (data, sizeof (data)) || in.gcount() > 0;)
        fingerprint.add (data, (size_t) in.gcount());
    return in.bad() ? 0 : fingerprint.value;
}

bool ZTArchive::unpack (const std::string& folder)
{
    if (! problem.empty())
        return false;

    uint64_t total = 0;
    for (const auto& entry : contents)
        total += entry.size;
    struct statvfs disk;
    if (::statvfs (folder.c_str(), &disk) != 0)
        return failToWrite (folder + ": " + std::strerror (errno));
    if (total > (uint64_t) disk.f_bavail * disk.f_frsize)
        return failToWrite ("there is not enough room for it in " + folder);

    Reader reader (path);
    for (const auto& entry : contents)
    {
        const auto* found = reader.next();
        if (found == nullptr)
            return fail (reader.problem);
        if (entry.kind == Kind::link)
            continue;

        // What lies there already may hold links of its own.
        const auto inside = entry.kind == Kind::folder ? entry.name : parentOf (entry.name);
        if (! inside.empty() && ! ZTSafeName::isBelow (folder, folder + "/" + inside))
            return fail (inside + " leads out of " + folder);

        std::error_code error;
        const auto where = folder + "/" + entry.name;
        fs::create_directories (
            entry.kind == Kind::folder ? fs::path (where) : fs::path (where).parent_path(), error);
        if (error)
            return failToWrite (entry.name + ": " + error.message());
        if (entry.kind == Kind::file && ! writeFile (reader, where, entry))
            return reader.problem.empty() ? failToWrite (entry.name + ": " + std::strerror (errno))
                                          : fail (entry.name + ": " + reader.problem);
    }

    // Last, so that nothing is ever written through one.
    for (const auto& entry : contents)
    {
        std::error_code error;
        const fs::path where = folder + "/" + entry.name;
        if (entry.kind != Kind::link)
            continue;
        fs::create_directories (where.parent_path(), error);
        fs::remove (where, error);
        fs::create_symlink (entry.target, where, error);
        if (error)
            return fail (entry.name + ": " + error.message());
    }
    return true;
}
