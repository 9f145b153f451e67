#include "platform/app/FileChanges.h"

#include "platform/ZTFileOps.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{
// A line of the journal is one of these words, or a sign with the path of a target or the name of the run.
constexpr auto applying = "apply", committed = "commit";
constexpr char wasThere = '=', isNew = '+', isRun = '#';
constexpr auto formerPrefix = ".zt-former-", nextPrefix = ".zt-next-";

std::string makeRunName()
{
    return juce::String::toHexString (juce::Random::getSystemRandom().nextInt64()).toStdString() + "-";
}

/** Links count by themselves. */
bool isThere (const fs::path& path)
{
    std::error_code ignored;
    return fs::exists (fs::symlink_status (path, ignored));
}

void erase (const fs::path& path)
{
    std::error_code ignored;
    fs::remove_all (path, ignored);
}

juce::Result failed (const char* what, const fs::path& path, const std::string& reason)
{
    return juce::Result::fail (what + juce::String (path.string()) + " (" + reason + ")");
}

juce::Result failed (const char* what, const fs::path& path, const std::error_code& error)
{
    return failed (what, path, error.message());
}
} // namespace

FileChanges::FileChanges (const juce::File& journalFile) : FileChanges (pathOf (journalFile), makeRunName())
{
    std::error_code ignored;
    fs::create_directories (journal.parent_path(), ignored);
}

FileChanges::~FileChanges()
{
    if (! isCommitted)
        undo();
}

FileChanges::Change FileChanges::makeChange (const Path& target, bool existed) const
{
    const auto name = run + std::to_string (changes.size());
    return { target, existed, target.parent_path() / (formerPrefix + name),
             target.parent_path() / (nextPrefix + name) };
}

/** The journal is ahead of every change, so that none is forgotten. */
bool FileChanges::write (const std::string& line)
{
    if (! notes.is_open())
    {
        notes.open (journal, std::ios::trunc);
        notes << isRun << run << '\n';
    }
    notes << line << '\n' << std::flush;
    isNoted = isNoted && notes.good();
    return isNoted;
}

/** What was done so far is on all disks that it touches. */
bool FileChanges::flush() const
{
    std::set<Path> folders = { journal.parent_path() };
    for (const auto& change : changes)
        folders.insert (change.target.parent_path());

    std::set<dev_t> disks;
    bool isGood = true;
    for (const auto& folder : folders)
    {
        const int file = ::open (folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
        struct stat info;
        if (file < 0 || ::fstat (file, &info) != 0
            || (disks.insert (info.st_dev).second && ::syncfs (file) != 0))
            isGood = false;
        if (file >= 0)
            ::close (file);
    }
    return isGood;
}

bool FileChanges::note (const Path& target)
{
    const bool existed = isThere (target);
    if (! write ((existed ? wasThere : isNew) + target.string()))
        return false;
    changes.push_back (makeChange (target, existed));
    return true;
}

juce::Result FileChanges::put (const juce::File& source, const juce::File& target, Source use)
{
    const auto from = pathOf (source), to = pathOf (target);
    std::error_code error;
    fs::create_directories (to.parent_path(), error);
    if (error)
        return failed ("unable to create folder ", to.parent_path(), error);
    if (! note (to))
        return juce::Result::fail ("unable to write " + juce::String (journal.string()));

    const auto next = changes.back().next;
    if ((use == Source::moved && ::rename (from.c_str(), next.c_str()) == 0) || ZTFileOps::copy (from, next))
        return juce::Result::ok();

    const auto why = failed ("unable to write ", to, std::strerror (errno));
    erase (next);
    changes.pop_back();
    return why;
}

void FileChanges::remove (const juce::File& target)
{
    if (const auto path = pathOf (target); isThere (path) && removed.insert (path).second)
        note (path);
}

juce::Result FileChanges::apply()
{
    if (changes.empty())
        return juce::Result::ok();

    if (! flush() || ! write (applying) || ! flush())
        return juce::Result::fail ("unable to write " + juce::String (journal.string()));

    isApplied = true;
    for (const auto& change : changes)
    {
        std::error_code error;
        if (isThere (change.target))
            fs::rename (change.target, change.former, error);
        if (error)
            return failed ("unable to delete file ", change.target, error);
        if (isThere (change.next))
            fs::rename (change.next, change.target, error);
        if (error)
            return failed ("unable to write ", change.target, error);
    }
    return flush() ? juce::Result::ok() : juce::Result::fail ("unable to write all files to the disk");
}

void FileChanges::undo()
{
    for (auto change = changes.rbegin(); change != changes.rend(); ++change)
    {
        std::error_code ignored;
        if (isApplied && isThere (change->former))
        {
            erase (change->target);
            fs::rename (change->former, change->target, ignored);
        }
        else if (isApplied && ! change->existed && ! isThere (change->next))
            erase (change->target);
        erase (change->next);
    }
    if (isApplied)
        flush(); // or the journal is gone before its work is done
    notes.close();
    erase (journal);
}

bool FileChanges::commit()
{
    isCommitted = changes.empty() || (write (committed) && flush());
    if (! isCommitted)
        write (applying); // so that a later run takes it back, too
    if (isCommitted)
        finish();
    return isCommitted;
}

void FileChanges::finish()
{
    for (const auto& change : changes)
        erase (change.former);
    notes.close();
    erase (journal);
}

void FileChanges::recover (const juce::File& journalFile)
{
    FileChanges left (pathOf (journalFile), {}); // older ones had no name
    std::ifstream lines (left.journal);
    for (std::string line; std::getline (lines, line) && ! lines.eof();)
        if (line == applying || line == committed)
        {
            left.isApplied = true;
            left.isCommitted = line == committed;
        }
        else if (line[0] == isRun)
            left.run = line.substr (1);
        else if (line.size() > 1)
            left.changes.push_back (left.makeChange (line.substr (1), line[0] == wasThere));
    if (left.isCommitted)
        left.finish();
}

void FileChanges::sweep (const juce::File& folder, bool withFoldersInside)
{
    for (const auto* prefix : { formerPrefix, nextPrefix })
        for (const auto& left : folder.findChildFiles (juce::File::findFilesAndDirectories, withFoldersInside,
                                                       juce::String (prefix) + "*"))
            erase (pathOf (left));
}
