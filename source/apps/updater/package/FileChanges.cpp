#include "package/FileChanges.h"

namespace fs = std::filesystem;

namespace
{
// A line of the journal is one of these words, or a sign and the path of a target.
constexpr auto applying = "apply", committed = "commit";
constexpr char wasThere = '=', isNew = '+';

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

juce::Result failed (const char* what, const fs::path& path, const std::error_code& error)
{
    return juce::Result::fail (what + juce::String (path.string()) + " (" + error.message() + ")");
}
} // namespace

FileChanges::FileChanges (const juce::File& journalFile) : journal (pathOf (journalFile))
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
    const auto number = std::to_string (changes.size());
    return { target, existed, target.parent_path() / (".zt-former-" + number),
             target.parent_path() / (".zt-next-" + number) };
}

/** The journal is ahead of every change, so that none is forgotten. */
bool FileChanges::write (const std::string& line)
{
    if (! notes.is_open())
        notes.open (journal, std::ios::trunc);
    notes << line << '\n' << std::flush;
    isNoted = isNoted && notes.good();
    return isNoted;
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

    const auto& next = changes.back().next;
    erase (next);
    if (use == Source::moved)
        fs::rename (from, next, error);
    if (use == Source::copied || error)
        fs::copy (from, next, fs::copy_options::recursive | fs::copy_options::copy_symlinks, error);
    return error ? failed ("unable to write ", to, error) : juce::Result::ok();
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

    if (! write (applying))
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
    return juce::Result::ok();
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
    notes.close();
    erase (journal);
}

bool FileChanges::commit()
{
    isCommitted = changes.empty() || write (committed);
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
    FileChanges left (pathOf (journalFile));
    std::ifstream lines (left.journal);
    for (std::string line; std::getline (lines, line) && ! lines.eof();)
        if (line == applying)
            left.isApplied = true;
        else if (line == committed)
            left.isCommitted = true;
        else if (line.size() > 1)
            left.changes.push_back (left.makeChange (line.substr (1), line[0] == wasThere));
    if (left.isCommitted)
        left.finish();
}
