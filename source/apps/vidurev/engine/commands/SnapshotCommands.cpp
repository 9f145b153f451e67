#include "engine/commands/PostCommandFamilies.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/root/MixerSet.h"
#include "engine/session/FileMoves.h"
#include "engine/session/FolderCopy.h"
#include "engine/session/SessionFileManager.h"
#include "platform/ZTFileOps.h"
#include "shared/ZTNamedFile.h"
#include "shared/ZTSnapshotUtils.h"

namespace
{
constexpr auto failed = DMixer::kStatusNotFound;
constexpr auto extension = SessionFileManager::extension;

DMixer::Status toStatus (bool good) { return good ? DMixer::kStatusOk : failed; }

bool moveToTrash (const juce::File& file)
{
    return ZTFileOps::moveToTrash (file.getFullPathName().toStdString());
}

juce::File itemOf (const juce::String& name, const juce::String& suffix = {})
{
    return FindNamedFile (ZTSnapshotUtils::getSnapshotsFolder (false), name, suffix);
}

bool isSnapshot (const juce::String& name)
{
    juce::String folder, file;
    return ZTSnapshotUtils::getFolderAndFile (name, folder, file);
}

juce::File fileOf (const juce::String& snapshot) { return itemOf (snapshot, extension); }

/** The mixer no longer goes by a snapshot that is in the trash. */
void forgetMissingSnapshots()
{
    if (auto* root = DMixer::GetRoot())
        for (const auto property : { kPropSnapshot, kPropPrimedSnapshot })
            root->ValidateSnapshot (property);
}

//======================================================================================================================
class CMxSaveAsSnapshot : public CMxPostCommand
{
public:
    CMxSaveAsSnapshot()
        : CMxPostCommand ("SaveAsSnapshot", { { "snapshotName", "<snapshot>" }, { "isNew", "[true|false]" } })
    {
    }

    DMixer::Status execute (juce::var& in, juce::var&) override
    {
        const auto name = in["snapshotName"].toString();
        const auto file = fileOf (name);
        auto* sessions = getSessionFileManager();
        if (! isObject (in) || ! isSnapshot (name) || file == juce::File() || sessions == nullptr
            || file.getParentDirectory().createDirectory().failed())
            return failed;

        if (file.exists() && ! ZTFileOps::copyToTrash (file.getFullPathName().toStdString()))
            return failed;

        const bool isNew = in["isNew"];
        if (isNew)
        {
            // A mix that can't be written must not take the place of the present one.
            if (! SessionFileManager::CanSave (file))
                return failed;
            DMixer::NewMixer (-1, 0, true);
            sessions->ClearCurSession();
        }
        if (! sessions->Save (file))
            return failed;

        if (isNew)
            DMixer::GetRoot()->SetSnapshotName (name, false);
        return DMixer::kStatusOk;
    }
};

//======================================================================================================================
/** Renames, moves and reorders snapshots and their folders. What stands at the new position makes room, or
    goes to the trash. */
class CMxMoveSnapshot : public CMxPostCommand
{
public:
    CMxMoveSnapshot()
        : CMxPostCommand ("MoveSnapshot", { { "origName", "[folder/]<preset>" },
                                            { "newName", "[folder/]<preset>" },
                                            { "shuffle", "[true/false]" } })
    {
    }

    DMixer::Status execute (juce::var& in, juce::var&) override
    {
        if (! isObject (in))
        {
            std::fprintf (stderr, "CMxMoveSnapshot::execute(): ERROR - inData is not a dynamic object.\n");
            return failed;
        }

        const auto from = in["origName"].toString();
        const auto to = in["newName"].toString();
        if (from.isEmpty() || to.isEmpty() || from == to)
            return failed;

        const bool shuffle = in["shuffle"];
        return toStatus (isSnapshot (from) ? renameSnapshot (from, to, shuffle)
                                           : renameFolder (from, to, shuffle));
    }

private:
    static bool renameSnapshot (const juce::String& from, const juce::String& to, bool shuffle)
    {
        const auto source = fileOf (from);
        const auto target = fileOf (to);
        if (! source.existsAsFile() || ! isSnapshot (to) || target == juce::File())
            return false;

        const auto folder = target.getParentDirectory();
        if (! folder.exists())
            return folder.createDirectory().wasOk() && move ({ { source, target } });

        return moveInto (source, target,
                         folder.findChildFiles (juce::File::findFiles, false, "*" + juce::String (extension)),
                         shuffle);
    }

    static bool renameFolder (const juce::String& from, const juce::String& to, bool shuffle)
    {
        const auto source = itemOf (from);
        const auto target = itemOf (to);
        const auto folders = ZTSnapshotUtils::getSnapshotsFolder (false).findChildFiles (
            juce::File::findDirectories | juce::File::ignoreHiddenFiles, false);
        return source.isDirectory() && target != juce::File() && moveInto (source, target, folders, shuffle);
    }

    /** The neighbours are the numbered files or folders that the moved one joins. */
    static bool moveInto (const juce::File& source, const juce::File& target,
                          juce::Array<juce::File> neighbours, bool shuffle)
    {
        neighbours.removeIf ([&source] (const auto& file) { return FileMoves::isSame (source, file); });
        neighbours.sort();

        std::vector<FileMoves::Move> moves;
        const int index = ZTSnapshotUtils::getIndex (target.getFileName());
        if (shuffle && index >= 0)
            moves = FileMoves::makeRoom (neighbours, index);
        else if (! discard (index >= 0 ? FileMoves::findIndex (neighbours, index) : juce::File())
                 || ! (FileMoves::isSame (source, target) || discard (target)))
            return false;

        moves.push_back ({ source, target });
        return move (moves);
    }

    static bool discard (const juce::File& file) { return ! file.exists() || moveToTrash (file); }

    /** The current session and the names of snapshots follow their files. */
    static bool move (const std::vector<FileMoves::Move>& moves)
    {
        if (! FileMoves::renameAll (moves))
        {
            const auto& [from, to] = moves.back();
            std::fprintf (
                stderr,
                "CMxMoveSnapshot: ERROR - Could NOT move %s to the new location %s; nothing has changed.\n",
                from.getFullPathName().toRawUTF8(), to.getFullPathName().toRawUTF8());
            return false;
        }

        auto* sessions = getSessionFileManager();
        const auto placeOf = [&moves] (const juce::File& file)
        {
            for (const auto& [from, to] : moves)
                if (file == from || file.isAChildOf (from))
                    return file == from ? to : to.getChildFile (file.getRelativePathFrom (from));
            return file;
        };
        if (sessions != nullptr)
            if (const auto current = sessions->GetCurSession(); placeOf (current) != current)
                sessions->SetCurSession (placeOf (current));

        auto& root = *DMixer::GetRoot();
        for (const auto property : { kPropSnapshot, kPropPrimedSnapshot })
        {
            const auto name = root.GetString (property);
            const auto file = name.isNotEmpty() ? fileOf (name) : juce::File();
            if (placeOf (file) == file)
                continue;
            const auto newName = placeOf (file)
                                     .getRelativePathFrom (ZTSnapshotUtils::getSnapshotsFolder (false))
                                     .upToLastOccurrenceOf (extension, false, false);
            property == kPropSnapshot ? root.SetSnapshotName (newName, true)
                                      : root.SetPrimedSnapshotName (newName, true);
        }
        forgetMissingSnapshots();
        return true;
    }
};

//======================================================================================================================
class CMxDeleteSnapshot : public CMxPostCommand
{
public:
    CMxDeleteSnapshot() : CMxPostCommand ("DeleteSnapshot", { { "snapshotName", "[folder/]<preset>" } }) {}

    DMixer::Status execute (juce::var& in, juce::var&) override
    {
        if (! isObject (in))
        {
            std::fprintf (stderr, "CMxDeleteSnapshot::execute(): ERROR - inData is not a dynamic object.\n");
            return failed;
        }

        const auto name = in["snapshotName"].toString();
        const auto item = isSnapshot (name) ? fileOf (name) : itemOf (name);
        if (! item.exists() || ! moveToTrash (item))
            return failed;

        forgetMissingSnapshots();
        return DMixer::kStatusOk;
    }
};

//======================================================================================================================
/** Copies all snapshot folders to a volume or back. */
class CMxPortSnapshots : public CMxPostCommand
{
public:
    explicit CMxPortSnapshots (const juce::String& name)
        : CMxPostCommand (name, { { "volume", "<volume>" }, { "folder", "<folder>" } })
    {
    }

    DMixer::Status execute (juce::var& in, juce::var&) final
    {
        const auto folder = in["folder"].toString();
        const auto exported = folder.isNotEmpty()
                                  ? ZTSnapshotUtils::getExportPath (in["volume"].toString(), folder)
                                  : juce::String();
        return toStatus (exported.isNotEmpty() && copy (juce::File (exported), in));
    }

protected:
    virtual bool copy (const juce::File& exported, const juce::var& in) = 0;
};

class CMxExportSnapshots : public CMxPortSnapshots
{
public:
    CMxExportSnapshots() : CMxPortSnapshots ("ExportSnapshots") {}

protected:
    bool copy (const juce::File& exported, const juce::var&) override
    {
        const auto snapshots = ZTSnapshotUtils::getSnapshotsFolder (false);
        return snapshots.isDirectory()
               && ZTFileOps::StDiskLater::run ([=] { return FolderCopy::replace (snapshots, exported); });
    }
};

class CMxImportSnapshots : public CMxPortSnapshots
{
public:
    CMxImportSnapshots() : CMxPortSnapshots ("ImportSnapshots") {}

protected:
    bool copy (const juce::File& exported, const juce::var& in) override
    {
        const auto snapshots = ZTSnapshotUtils::getSnapshotsFolder (false);
        const auto copyAll = in["append"] ? FolderCopy::append : FolderCopy::replace;
        return exported.isDirectory()
               && ZTFileOps::StDiskLater::run ([=] { return copyAll (exported, snapshots); });
    }
};
} // namespace

void PostCommands::addSnapshotCommands (List& list)
{
    add<CMxSaveAsSnapshot, CMxMoveSnapshot, CMxDeleteSnapshot, CMxExportSnapshots, CMxImportSnapshots> (list);
}
