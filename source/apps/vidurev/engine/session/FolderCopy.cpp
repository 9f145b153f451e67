#include "engine/session/FolderCopy.h"

#include "engine/session/FileMoves.h"
#include "platform/ZTFileOps.h"
#include "shared/ZTSnapshotUtils.h"

#include <filesystem>

namespace fs = std::filesystem;

namespace
{
juce::Array<juce::File> foldersIn (const juce::File& folder)
{
    auto folders = folder.findChildFiles (juce::File::findDirectories | juce::File::ignoreHiddenFiles, false);
    folders.sort();
    return folders;
}

/** A hidden folder beside the destination that holds the copies until all of them are made. */
class Staging
{
public:
    Staging (const juce::File& source, const juce::File& destination)
        : folder (destination.getSiblingFile ("." + destination.getFileName() + ".new-"
                                              + juce::Uuid().toDashedString()))
    {
        complete = folder.createDirectory().wasOk();
        for (const auto& child : foldersIn (source))
            complete = complete && copy (child, folder.getChildFile (child.getFileName()));
    }

    ~Staging() { folder.deleteRecursively(); }

    const juce::File folder;
    bool complete;

private:
    static bool copy (const juce::File& from, const juce::File& to)
    {
        std::error_code error;
        fs::copy (from.getFullPathName().toStdString(), to.getFullPathName().toStdString(),
                  fs::copy_options::recursive | fs::copy_options::copy_symlinks, error);
        return ! error;
    }

    JUCE_DECLARE_NON_COPYABLE (Staging)
};
} // namespace

namespace FolderCopy
{
bool replace (const juce::File& source, const juce::File& destination)
{
    const Staging staging (source, destination);
    if (! staging.complete)
        return false;
    if (! destination.exists())
        return FileMoves::renameAll ({ { staging.folder, destination } });

    const auto path = destination.getFullPathName().toStdString();
    const auto old = ZTFileOps::setAside (path);
    if (old.empty())
        return false;
    if (FileMoves::renameAll ({ { staging.folder, destination } }))
        return ZTFileOps::moveToTrash (old, path);

    FileMoves::renameAll ({ { juce::File (old), destination } });
    return false;
}

bool append (const juce::File& source, const juce::File& destination)
{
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
