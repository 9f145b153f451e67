/*
 * Keeps the snapshots in a map by path and applies saves, renames and deletions to it before
 * posting the matching command, so the display needn't wait for the mixer. A list parsed later
 * replaces the whole map. Folders have no entries of their own in a parsed list: they are derived
 * by splitting the snapshots' paths. Renaming onto a taken number either removes the occupant or
 * shuffles its neighbours towards a free number. The same numbers serve as MIDI bank and program
 * when a program change picks a snapshot.
 */
#include "client/MxClnt_Snapshots.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "shared/ZTSnapshotUtils.h"

using juce::String;

namespace
{
constexpr int cMaxBank = 16382, cMaxProgram = 127;
// A MIDI data byte carries 7 bits, so a bank number is put together from two halves of that size.
constexpr int cBankBits = 7;

// Splits a path into its folder and file. Both are empty if it can't be split, so callers test the
// folder to skip such paths.
struct Parts
{
    explicit Parts (const String& path)
    {
        if (! ZTSnapshotUtils::getFolderAndFile (path, folder, file))
            folder = file = {};
    }

    String folder, file;
};

String join (const String& folder, const String& file)
{
    return folder + juce::File::getSeparatorString() + file;
}

// Swaps the number and keeps the title: "002 - Chorus" with index 3 becomes "003 - Chorus".
String renumber (const String& name, int index)
{
    return ZTSnapshotUtils::createIndexedString (index, ZTSnapshotUtils::withoutIndex (name));
}
} // namespace

MxClnt_Snapshots::MxClnt_Snapshots (ZTClnt_Application& app, MxClnt_Application& mixerApp)
    : ZTClnt_PathListener (app), MxClnt_ApplicationRef (mixerApp)
{
}

//======================================================================================================================

void MxClnt_Snapshots::ParseSnapshotInfo (const juce::var& data)
{
    std::vector<MxClnt_File> files;
    MxClnt_FileList::ParseFilesAndFolders (data, {}, files);
    // Folder entries are dropped, so a folder without snapshots isn't known here.
    files.erase (std::remove_if (files.begin(), files.end(), [] (auto& file) { return file.isFolder; }),
                 files.end());
    setSnapshots (files);
}

void MxClnt_Snapshots::setSnapshots (const std::vector<MxClnt_File>& files)
{
    snapshots.clear();

    // If a path comes twice, emplace() keeps the first.
    for (auto& file : files)
        snapshots.emplace (file.path, file);
}

void MxClnt_Snapshots::getSnapshots (MxClnt_FileList& list) const
{
    std::vector<MxClnt_File> files;

    for (auto& entry : snapshots)
        files.push_back (entry.second);

    list.setFiles (files);
}

bool MxClnt_Snapshots::snapshotExists (const String& path) const
{
    // The map's keys are case-sensitive, so find() would miss a path that differs only in case;
    // hence the search through the entries.
    return std::any_of (snapshots.begin(), snapshots.end(),
                        [&path] (auto& entry) { return entry.first.equalsIgnoreCase (path); });
}

void MxClnt_Snapshots::ParseSessionInfo (const juce::var& data)
{
    std::vector<MxClnt_File> files;
    MxClnt_FileList::ParseFilesAndFolders (data, {}, files);
    // An empty answer counts as an answer too: knowsSessions() is true from here on.
    awaitsSessions = false;
    SetSessions (files);
}

void MxClnt_Snapshots::SetSessions (const std::vector<MxClnt_File>& files)
{
    // The upper-case path decides the order and the exact path breaks ties, so "Gig" and "gig"
    // both survive side by side. Only exact duplicates collapse into one.
    std::map<std::pair<String, String>, MxClnt_File> sorted;
    for (auto& file : files)
        sorted.emplace (std::make_pair (file.path.toUpperCase(), file.path), file);

    std::vector<MxClnt_File> inOrder;
    for (auto& entry : sorted)
        inOrder.push_back (entry.second);
    sessions.setFiles (inOrder);
}

void MxClnt_Snapshots::GetSessions (MxClnt_FileList& list) const { list = sessions; }

//======================================================================================================================

void MxClnt_Snapshots::saveAsSnapshot (const String& path)
{
    // An entry that already has this path is kept as it is, since addSnapshot() uses
    // try_emplace().
    addSnapshot (path);
    GetMixerClient()->PostRootCommand ("SaveAsSnapshot", { { "snapshotName", path } });
}

void MxClnt_Snapshots::newSnapshot (const String& path)
{
    addSnapshot (path);
    GetMixerClient()->PostRootCommand ("SaveAsSnapshot", { { "snapshotName", path }, { "isNew", true } });
}

void MxClnt_Snapshots::deleteSnapshot (const String& path)
{
    snapshots.erase (path);
    GetMixerClient()->PostRootCommand ("DeleteSnapshot", { { "snapshotName", path } });
}

void MxClnt_Snapshots::renameSnapshot (const String& from, const String& to, bool shuffle)
{
    if (from == to)
        return;

    // Taken out first, so that the search for an occupant can't find the snapshot itself when only
    // its title changes.
    snapshots.erase (from);
    const Parts target (to);
    const auto index = ZTSnapshotUtils::getIndex (target.file);

    if (const auto occupant = findSnapshot (target.folder, index); occupant.isNotEmpty())
    {
        // Shuffling tries lower numbers first and goes upwards only if there is no gap down to 1.
        // With 1, 2, 3 and 5, renaming 5 to 2 finds no gap below, so 3 becomes 4, 2 becomes 3, and
        // the renamed one takes 2.
        if (! shuffle)
            snapshots.erase (occupant);
        else if (! moveSnapshotBefore (target.folder, index))
            moveSnapshotAfter (target.folder, index);
    }

    // Comes after the number is freed. The mixer gets the shuffle flag and does its own moving, so
    // the single steps made here aren't sent.
    addSnapshot (to);
    GetMixerClient()->PostRootCommand ("MoveSnapshot",
                                       { { "origName", from }, { "newName", to }, { "shuffle", shuffle } });
}

void MxClnt_Snapshots::renameFolder (const String& from, const String& to, bool shuffle)
{
    const auto index = ZTSnapshotUtils::getIndex (to);

    // The new folder name must carry a number; without one nothing changes and nothing is sent.
    if (from == to || index < 0)
        return;

    const auto occupant = findFolder (index);

    if (occupant.isNotEmpty() && shuffle)
    {
        // The folder's snapshots are set aside and erased before the shuffle, or the folder could
        // be pushed along as a neighbour. They return under the new number with the old title:
        // "003 - Live" renamed to "001 - Show" ends as "001 - Live".
        const auto moved = getSnapshotFilesForFolder (from);

        for (auto& path : moved)
            snapshots.erase (path);

        if (! moveFoldersBefore (index))
            moveFoldersAfter (index);

        // the folder keeps its title here, as the mixer does it
        for (auto& path : moved)
            addSnapshot (join (renumber (Parts (path).folder, index), Parts (path).file));
    }
    else
    {
        // A folder that only gets another title is its own occupant. Without the second test its
        // snapshots would be erased here instead of renamed.
        if (occupant.isNotEmpty() && occupant != from)
            for (auto& path : getSnapshotFilesForFolder (occupant))
                snapshots.erase (path);

        _renameFolder (from, to);
    }

    GetMixerClient()->PostRootCommand ("MoveSnapshot",
                                       { { "origName", from }, { "newName", to }, { "shuffle", shuffle } });
}

void MxClnt_Snapshots::deleteFolder (const String& folder)
{
    for (auto& path : getSnapshotFilesForFolder (folder))
        snapshots.erase (path);

    // Also removes an entry whose whole path is the folder's name.
    snapshots.erase (folder);
    GetMixerClient()->PostRootCommand ("DeleteSnapshot", { { "snapshotName", folder } });
}

void MxClnt_Snapshots::exportSnapshots (const String& volume, const String& folder)
{
    GetMixerClient()->PostRootCommand ("ExportSnapshots", { { "volume", volume }, { "folder", folder } });
}

void MxClnt_Snapshots::importSnapshots (const String& volume, const String& folder, bool append)
{
    GetMixerClient()->PostRootCommand ("ImportSnapshots",
                                       { { "volume", volume }, { "folder", folder }, { "append", append } });
}

//======================================================================================================================

String MxClnt_Snapshots::findSnapshot (const String& folder, int index) const
{
    // An empty folder or a negative index finds nothing, so a target without a number displaces no
    // one. If two snapshots share a number, the first in path order is returned.
    if (folder.isNotEmpty() && index >= 0)
        for (auto& entry : snapshots)
            if (const Parts parts (entry.first);
                parts.folder == folder && ZTSnapshotUtils::getIndex (parts.file) == index)
                return entry.first;

    return {};
}

// Finds a folder through the snapshots in it and returns its full name, or an empty string if the
// number is free.
String MxClnt_Snapshots::findFolder (int index) const
{
    for (auto& entry : snapshots)
        if (const Parts parts (entry.first);
            parts.folder.isNotEmpty() && ZTSnapshotUtils::getIndex (parts.folder) == index)
            return parts.folder;

    return {};
}

// Returns copies of the paths, so callers can erase from and add to the map while they loop over
// the result.
std::vector<String> MxClnt_Snapshots::getSnapshotFilesForFolder (const String& folder) const
{
    std::vector<String> paths;

    for (auto& entry : snapshots)
        if (const Parts parts (entry.first); parts.folder.isNotEmpty() && parts.folder == folder)
            paths.push_back (entry.first);

    return paths;
}

// Changes the list only and sends nothing. The new number should be free, since adding doesn't
// overwrite an entry with the same path.
void MxClnt_Snapshots::moveSnapshot (const String& path, const String& folder, int index)
{
    const auto file = Parts (path).file;
    snapshots.erase (path);
    addSnapshot (join (folder, renumber (file, index)));
}

/** Frees a number by moving towards lower ones; all moves happen, or none. */
bool MxClnt_Snapshots::moveSnapshotBefore (const String& folder, int index)
{
    if (index <= 0)
        return false;

    const auto occupant = findSnapshot (folder, index);

    if (occupant.isEmpty())
        return true;

    // Recursion looks for the gap first, and moves happen only on the way back. If it gets to 0
    // without a gap, false comes back through the calls before anything has moved. With 2 and 3
    // taken and 1 free, freeing 3 turns 2 into 1, then 3 into 2.
    if (! moveSnapshotBefore (folder, index - 1))
        return false;

    moveSnapshot (occupant, folder, index - 1);
    return true;
}

void MxClnt_Snapshots::moveSnapshotAfter (const String& folder, int index)
{
    if (const auto occupant = findSnapshot (folder, index); occupant.isNotEmpty())
    {
        // The higher neighbour moves first, so its number is free when this one takes it. The
        // recursion ends at the first free number.
        moveSnapshotAfter (folder, index + 1);
        moveSnapshot (occupant, folder, index + 1);
    }
}

// Moves the folder's snapshots to the new folder name; their own numbers and titles stay.
void MxClnt_Snapshots::_renameFolder (const String& from, const String& to)
{
    for (auto& path : getSnapshotFilesForFolder (from))
    {
        snapshots.erase (path);
        addSnapshot (join (to, Parts (path).file));
    }
}

bool MxClnt_Snapshots::moveFoldersBefore (int index)
{
    if (index <= 0)
        return false;

    const auto occupant = findFolder (index);

    if (occupant.isEmpty())
        return true;

    // As with single snapshots, the gap must be found before a folder is renamed, so a failure
    // leaves the folders untouched.
    if (! moveFoldersBefore (index - 1))
        return false;

    _renameFolder (occupant, renumber (occupant, index - 1));
    return true;
}

void MxClnt_Snapshots::moveFoldersAfter (int index)
{
    if (const auto occupant = findFolder (index); occupant.isNotEmpty())
    {
        // Works from the far end back, so two folders don't merge under one name on the way.
        moveFoldersAfter (index + 1);
        _renameFolder (occupant, renumber (occupant, index + 1));
    }
}

//======================================================================================================================

void MxClnt_Snapshots::cleanUpSnapshots (const String& folder)
{
    int index = 0;

    // Goes by path order and counts up for each snapshot, moved or not: 1, 3 and 7 become 1, 2 and
    // 3.
    for (auto& path : getSnapshotFilesForFolder (folder))
        if (ZTSnapshotUtils::getIndex (Parts (path).file) != ++index)
            moveSnapshot (path, folder, index);
}

void MxClnt_Snapshots::cleanUpFolders()
{
    // Collected first because renaming changes the map, and as a set so that a folder counts once
    // however many snapshots it has.
    std::set<String> folders;

    for (auto& entry : snapshots)
        if (const Parts parts (entry.first); parts.folder.isNotEmpty())
            folders.insert (parts.folder);

    int index = 0;

    for (auto& folder : folders)
        if (ZTSnapshotUtils::getIndex (folder) != ++index)
            _renameFolder (folder, renumber (folder, index));
}

//======================================================================================================================

void MxClnt_Snapshots::getMIDIMap (std::map<std::pair<int, int>, String>& map) const
{
    for (auto& entry : snapshots)
    {
        const Parts parts (entry.first);
        const auto bank = ZTSnapshotUtils::getIndex (parts.folder);
        const auto program = ZTSnapshotUtils::getIndex (parts.file);

        // The numbers are used without an offset: "001 - Live/002 - Chorus" is bank 1, program 2.
        // If two snapshots share a place, the first in path order keeps it.
        if (bank >= 0 && bank <= cMaxBank && program >= 0 && program <= cMaxProgram)
            map.try_emplace ({ bank, program }, entry.first);
    }
}

void MxClnt_Snapshots::setMSBBank (int number)
{
    // Replaces the upper 7 bits and keeps the lower ones: bank 5 with 2 here becomes 2 * 128 + 5 =
    // 261.
    midiBank = (midiBank & ((1 << cBankBits) - 1)) | (number & ((1 << cBankBits) - 1)) << cBankBits;
}

void MxClnt_Snapshots::setLSBBank (int number)
{
    // Replaces the lower 7 bits: 261 with 3 here becomes 259.
    midiBank = (midiBank & ~((1 << cBankBits) - 1)) | (number & ((1 << cBankBits) - 1));
}

void MxClnt_Snapshots::setProgramChange (int program)
{
    std::map<std::pair<int, int>, String> map;
    getMIDIMap (map);

    // Bank changes are only stored; it is the program change that loads. A place without a
    // snapshot does nothing.
    if (const auto found = map.find ({ midiBank, program }); found != map.end())
        GetMixer()->SetSnapshot (found->second);
}

void MxClnt_Snapshots::updateBankFromSnapshot (const String& path)
{
    std::map<std::pair<int, int>, String> map;
    getMIDIMap (map);

    // Follows the loaded snapshot, so a later program change without a bank picks from the same
    // folder. An empty or unmapped path leaves the bank alone.
    for (auto& [place, mapped] : map)
        if (path.isNotEmpty() && mapped == path)
            midiBank = place.first;
}
