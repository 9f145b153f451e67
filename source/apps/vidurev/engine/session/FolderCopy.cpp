#include "engine/session/FolderCopy.h"

#include "engine/session/FileMoves.h"
#include "platform/ZTFileOps.h"
#include "shared/ZTSnapshotUtils.h"

#include <algorithm>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <mutex>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{
juce::Array<juce::File> foldersIn (const juce::File& folder)
{
    auto folders = folder.findChildFiles (juce::File::findDirectories | juce::File::ignoreHiddenFiles, false);
    folders.sort();
    return folders;
}

/** Each begins by clearing away what a killed one has left, which would be the other one's copies. */
std::mutex oneAtATime;

/** What the names of a destination's hidden siblings begin with. */
juce::String prefixOf (const juce::File& destination) { return "." + destination.getFileName() + ".new-"; }

/** A full disk or a stick that was pulled may show only when the data really goes there. */
bool flush (const juce::File& file)
{
    const int handle = ::open (file.getFullPathName().toRawUTF8(), O_RDONLY | O_CLOEXEC);
    const bool good = handle >= 0 && ::fsync (handle) == 0;
    if (handle >= 0)
        ::close (handle);
    return good;
}

/** Both names stay taken all the time where the file system can do that, so a kill leaves the one content or the
    other. */
bool changePlaces (const juce::File& a, const juce::File& b)
{
    if (::renameat2 (AT_FDCWD, a.getFullPathName().toRawUTF8(), AT_FDCWD, b.getFullPathName().toRawUTF8(),
                     RENAME_EXCHANGE)
        == 0)
        return true;

    return FileMoves::renameAll ({ { a, b }, { b, a } });
}

/** A hidden folder beside the destination that holds the copies until all of them are made. */
class Staging
{
public:
    Staging (const juce::File& source, const juce::File& destination)
        : folder (destination.getSiblingFile (prefixOf (destination) + juce::Uuid().toDashedString()))
    {
        FolderCopy::clearLeftovers (destination);
        complete = folder.createDirectory().wasOk();
        for (const auto& child : foldersIn (source))
            complete = complete && copy (child, folder.getChildFile (child.getFileName()));
    }

    ~Staging() { folder.deleteRecursively(); }

    juce::File folder;
    bool complete;

private:
    static bool copy (const juce::File& from, const juce::File& to)
    {
        std::error_code error;
        fs::copy (from.getFullPathName().toStdString(), to.getFullPathName().toStdString(),
                  fs::copy_options::recursive | fs::copy_options::copy_symlinks, error);
        if (error)
            return false;

        const auto copies = to.findChildFiles (juce::File::findFilesAndDirectories, true);
        return flush (to)
               && std::all_of (copies.begin(), copies.end(),
                               [] (const juce::File& f) { return f.isSymbolicLink() || flush (f); });
    }

    JUCE_DECLARE_NON_COPYABLE (Staging)
};
} // namespace

namespace FolderCopy
{
void clearLeftovers (const juce::File& destination)
{
    for (const auto& folder :
         destination.getParentDirectory().findChildFiles (juce::File::findDirectories, false))
        if (folder.getFileName().startsWith (prefixOf (destination)))
            ZTFileOps::moveToTrash (folder.getFullPathName().toStdString(),
                                    destination.getFullPathName().toStdString());
}

bool replace (const juce::File& source, const juce::File& destination)
{
    const std::lock_guard<std::mutex> turn (oneAtATime);
    Staging staging (source, destination);
    if (! staging.complete)
        return false;
    if (! destination.exists())
        return FileMoves::renameAll ({ { staging.folder, destination } })
               && flush (destination.getParentDirectory());
    if (! changePlaces (staging.folder, destination))
        return false;

    // The staging folder now holds what was there before.
    if (ZTFileOps::moveToTrash (staging.folder.getFullPathName().toStdString(),
                                destination.getFullPathName().toStdString()))
        return flush (destination.getParentDirectory());

    if (! changePlaces (staging.folder, destination))
        staging.folder = juce::File(); // not to be deleted
    return false;
}

bool append (const juce::File& source, const juce::File& destination)
{
    const std::lock_guard<std::mutex> turn (oneAtATime);
    const Staging staging (source, destination);
    if (! staging.complete || destination.createDirectory().failed())
        return false;

    int next = 0;
    for (const auto& folder : foldersIn (destination))
        next = juce::jmax (next, ZTSnapshotUtils::getIndex (folder.getFileName()) + 1);

    std::vector<FileMoves::Move> moves;
    for (const auto& folder : foldersIn (staging.folder))
    {
        const auto name = ZTSnapshotUtils::withoutIndex (folder.getFileName());
        moves.push_back (
            { folder, destination.getChildFile (ZTSnapshotUtils::createIndexedString (next++, name)) });
    }
    return FileMoves::renameAll (moves);
}
} // namespace FolderCopy
