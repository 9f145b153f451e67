#include "engine/commands/PostCommandFamilies.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/root/MixerSet.h"
#include "engine/session/CommandInTurn.h"
#include "engine/session/FileMoves.h"
#include "engine/session/FolderCopy.h"
#include "engine/session/SessionFileManager.h"
#include "platform/ZTFileOps.h"
#include "shared/ZTNamedFile.h"
#include "shared/ZTSnapshotUtils.h"

#include <future>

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
class CMxSaveAsSnapshot : public CMxDiskCommand
{
public:
    CMxSaveAsSnapshot()
        : CMxDiskCommand ("SaveAsSnapshot", { { "snapshotName", "<snapshot>" }, { "isNew", "[true|false]" } })
    {
    }

    Disk getDisk (const juce::var& in) const override
    {
        return in["isNew"] ? Disk::changesMix : Disk::needed;
    }

protected:
    Rest take (const juce::var& in) override
    {
        auto* sessions = getSessionFileManager();
        const auto name = in["snapshotName"].toString();
        if (! isSnapshot (name) || sessions == nullptr)
            return refusal();
        if (in["isNew"])
            return takeNewMix (name);

        const auto rest = sessions->BeginSave ([name] (auto&) { return makeRoom (name); });
        return { [finish = rest.finish] (juce::var& out)
                 { return toStatus (finish (out) == DMixer::kStatusOk); },
                 rest.write };
    }

private:
    /** The snapshot's file, which doesn't exist or is in the trash, too. File() when that can't be. */
    static juce::File makeRoom (const juce::String& name)
    {
        const auto file = fileOf (name);
        const bool isRoom =
            file != juce::File() && file.getParentDirectory().createDirectory().wasOk()
            && (! file.exists() || ZTFileOps::copyToTrash (file.getFullPathName().toStdString()));
        return isRoom ? file : juce::File();
    }

    /** A mix that can't be written must not take the place of the present one. */
    static Rest takeNewMix (const juce::String& name)
    {
        const auto file = std::make_shared<juce::File>();
        const auto makeNew = [=] (juce::var&)
        {
            if (*file == juce::File())
                return failed;
            DMixer::NewMixer (-1, 0, true);
            getSessionFileManager()->ClearCurSession();
            return toStatus (saveInTurn (name, *file));
        };
        return { makeNew, [=]
                 {
                     const auto room = makeRoom (name);
                     if (room != juce::File() && SessionFileManager::CanSave (room))
                         *file = room;
                 } };
    }

    /** Right behind this turn. Whoever has asked for it hears of it when the disk has it. */
    static bool saveInTurn (const juce::String& name, const juce::File& file)
    {
        using ZTFileOps::StDiskLater;
        const auto saved = std::make_shared<std::promise<StDiskLater::Work>>();
        const auto take = [file]
        { return getSessionFileManager()->BeginSave ([file] (auto&) { return file; }); };
        const auto run = [=] (const auto& finish)
        {
            StDiskLater later;
            juce::var none;
            const bool isSaved = finish (none) == DMixer::kStatusOk;
            if (isSaved)
                DMixer::GetRoot()->SetSnapshotName (name, false);
            saved->set_value (isSaved ? later.takeRest() : [] { return false; });
        };
        DiskLine::join (CommandInTurn::make (take, run, false));
        return StDiskLater::run (
            [saved = saved->get_future().share()]
            {
                const auto& isOnDisk = saved.get();
                return isOnDisk == nullptr || isOnDisk();
            });
    }
};

//======================================================================================================================
/** Renames, moves and reorders snapshots and their folders. What stands at the new position makes room, or
    goes to the trash. */
class CMxMoveSnapshot : public CMxDiskCommand
{
public:
    CMxMoveSnapshot()
        : CMxDiskCommand ("MoveSnapshot", { { "origName", "[folder/]<preset>" },
                                            { "newName", "[folder/]<preset>" },
                                            { "shuffle", "[true/false]" } })
    {
    }

protected:
    Rest take (const juce::var& in) override
    {
        if (! isObject (in))
        {
            std::fprintf (stderr, "CMxMoveSnapshot::execute(): ERROR - inData is not a dynamic object.\n");
            return refusal();
        }

        const auto from = in["origName"].toString();
        const auto to = in["newName"].toString();
        if (from.isEmpty() || to.isEmpty() || from == to)
            return refusal();

        const bool shuffle = in["shuffle"];
        const auto moved = std::make_shared<Moves>();
        const auto finish = [moved] (juce::var&)
        {
            if (! moved->empty())
                follow (*moved);
            return toStatus (! moved->empty());
        };
        return { finish, [=] {
                    *moved = isSnapshot (from) ? renameSnapshot (from, to, shuffle)
                                               : renameFolder (from, to, shuffle);
                } };
    }

private:
    using Moves = std::vector<FileMoves::Move>; ///< empty when nothing could be moved

    static Moves renameSnapshot (const juce::String& from, const juce::String& to, bool shuffle)
    {
        const auto source = fileOf (from);
        const auto target = fileOf (to);
        if (! source.existsAsFile() || ! isSnapshot (to) || target == juce::File())
            return {};

        const auto folder = target.getParentDirectory();
        if (! folder.exists())
            return folder.createDirectory().wasOk() ? move ({ { source, target } }) : Moves();

        return moveInto (source, target,
                         folder.findChildFiles (juce::File::findFiles, false, "*" + juce::String (extension)),
                         shuffle);
    }

    static Moves renameFolder (const juce::String& from, const juce::String& to, bool shuffle)
    {
        const auto source = itemOf (from);
        const auto target = itemOf (to);
        const auto folders = ZTSnapshotUtils::getSnapshotsFolder (false).findChildFiles (
            juce::File::findDirectories | juce::File::ignoreHiddenFiles, false);
        return source.isDirectory() && target != juce::File() ? moveInto (source, target, folders, shuffle)
                                                              : Moves();
    }

    /** The neighbours are the numbered files or folders that the moved one joins. */
    static Moves moveInto (const juce::File& source, const juce::File& target,
                           juce::Array<juce::File> neighbours, bool shuffle)
    {
        neighbours.removeIf ([&source] (const auto& file) { return FileMoves::isSame (source, file); });
        neighbours.sort();

        Moves moves;
        const int index = ZTSnapshotUtils::getIndex (target.getFileName());
        if (shuffle && index >= 0)
            moves = FileMoves::makeRoom (neighbours, index);
        else if (! discard (index >= 0 ? FileMoves::findIndex (neighbours, index) : juce::File())
                 || ! (FileMoves::isSame (source, target) || discard (target)))
            return {};

        moves.push_back ({ source, target });
        return move (moves);
    }

    static bool discard (const juce::File& file) { return ! file.exists() || moveToTrash (file); }

    static Moves move (const Moves& moves)
    {
        if (FileMoves::renameAll (moves))
            return moves;
        const auto& [from, to] = moves.back();
        std::fprintf (
            stderr,
            "CMxMoveSnapshot: ERROR - Could NOT move %s to the new location %s; nothing has changed.\n",
            from.getFullPathName().toRawUTF8(), to.getFullPathName().toRawUTF8());
        return {};
    }

    /** Sessions and the names of snapshots go with their files. */
    static void follow (const Moves& moves)
    {
        auto* sessions = getSessionFileManager();
        const auto placeOf = [&moves] (const juce::File& file)
        {
            for (const auto& [from, to] : moves)
                if (file == from || file.isAChildOf (from))
                    return file == from ? to : to.getChildFile (file.getRelativePathFrom (from));
            return file;
        };
        if (sessions != nullptr)
            sessions->FilesHaveMoved (placeOf);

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
    }
};

//======================================================================================================================
class CMxDeleteSnapshot : public CMxFileCommand
{
public:
    CMxDeleteSnapshot() : CMxFileCommand ("DeleteSnapshot", { { "snapshotName", "[folder/]<preset>" } }) {}

protected:
    DMixer::Status change (const juce::var& in, juce::var&) override
    {
        if (! isObject (in))
        {
            std::fprintf (stderr, "CMxDeleteSnapshot::execute(): ERROR - inData is not a dynamic object.\n");
            return failed;
        }

        const auto name = in["snapshotName"].toString();
        const auto item = isSnapshot (name) ? fileOf (name) : itemOf (name);
        return toStatus (item.exists() && moveToTrash (item));
    }

    void hasChanged (const juce::var&) override { forgetMissingSnapshots(); }
};

//======================================================================================================================
/** Copies all snapshot folders to a volume or back. */
class CMxPortSnapshots : public CMxFileCommand
{
public:
    explicit CMxPortSnapshots (const juce::String& name)
        : CMxFileCommand (name, { { "volume", "<volume>" }, { "folder", "<folder>" } })
    {
    }

protected:
    DMixer::Status change (const juce::var& in, juce::var&) final
    {
        const auto folder = in["folder"].toString();
        const auto exported = folder.isNotEmpty()
                                  ? ZTSnapshotUtils::getExportPath (in["volume"].toString(), folder)
                                  : juce::String();
        return toStatus (exported.isNotEmpty() && copy (juce::File (exported), in));
    }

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
