/*
 * Turns a flat list of paths into top entries, where each folder holds its own files, and answers
 * lookups by position, name or leading number. A tree from the mixer is first flattened by
 * ParseFilesAndFolders, and setFiles then groups the result. Name lookups give a position or -1,
 * and getEntry turns a position outside the list into null, so the two can be chained without a
 * test in between. Inside a folder, files keep paths without the folder's part, which getPaths
 * puts back in front.
 */
#include "client/MxClnt_FileList.h"

#include "platform/app/ZTSafeParser.h"
#include "shared/ZTSnapshotUtils.h"

namespace
{
template <typename Files>
int findName (const Files& files, const juce::String& name)
{
    const auto found =
        std::find_if (files.begin(), files.end(), [&name] (auto& file) { return file.name == name; });
    // An empty name finds nothing, even if an entry has an empty name.
    return name.isNotEmpty() && found != files.end() ? static_cast<int> (found - files.begin()) : -1;
}

template <typename Files>
void getNames (const Files& files, std::vector<juce::String>& names, std::vector<bool>& locked)
{
    names.clear();
    locked.clear();

    for (auto& file : files)
    {
        names.push_back (file.name);
        locked.push_back (file.isLocked);
    }
}

bool setIndex (int found, int& index)
{
    // The caller's index keeps its old value when nothing was found, so only the returned bool
    // tells whether it is new.
    if (found >= 0)
        index = found;

    return found >= 0;
}
} // namespace

MxClnt_File::MxClnt_File (const juce::String& p, bool folder, bool locked)
    : path (p), name (p), isFolder (folder), isLocked (locked)
{
    juce::String folderPart, filePart;

    // "Folder/Name" shows as "Name"; when the path splits but has no file part, the folder part is
    // shown. A path that doesn't split keeps the whole path as its name.
    if (ZTSnapshotUtils::getFolderAndFile (path, folderPart, filePart))
        name = filePart.isNotEmpty() ? filePart : folderPart;
}

//======================================================================================================================

void MxClnt_FileList::setFiles (const std::vector<MxClnt_File>& files)
{
    containsFolders = false;
    topEntries.clear();
    // Positions are kept rather than pointers, because topEntries may move its elements as it
    // grows.
    std::map<String, size_t> folders; // by path, where they stand

    const auto getFolder = [&] (const String& path, bool isLocked) -> CTopInfo&
    {
        containsFolders = true;

        // The size before the append is the position the new entry gets. A path already in the map
        // adds nothing, so the first mention of a folder decides its place and its lock. The
        // returned reference holds only until the next append.
        if (folders.emplace (path, topEntries.size()).second)
            topEntries.emplace_back (path, true, isLocked);

        return topEntries[folders[path]];
    };

    for (auto& file : files)
    {
        String folder, name;

        // With "A/x", "y", "A/z" the top level becomes A, y, and A holds x and z. A path with a
        // folder part but no file name still creates its folder, since getFolder runs before the
        // name is tested.
        if (file.isFolder)
            getFolder (file.path, file.isLocked);
        else if (! ZTSnapshotUtils::getFolderAndFile (file.path, folder, name))
            topEntries.emplace_back (file.path, false, file.isLocked);
        else if (auto& entry = getFolder (folder, file.isLocked); name.isNotEmpty())
            entry.files.emplace_back (name, false, file.isLocked);
    }
}

void MxClnt_FileList::newFolder (const String& name)
{
    // Only a folder of that name stands in the way; a top-level file may share it.
    if (name.isEmpty() || findTop (name, true) >= 0)
        return;

    // The new folder goes before the first entry, file or folder, with a greater name, or to the
    // end if there is none: "Beta" lands between "Alpha" and "Delta". The other entries aren't
    // sorted.
    const auto place = std::find_if (topEntries.begin(), topEntries.end(),
                                     [&name] (auto& entry) { return entry.name > name; });
    topEntries.insert (place, CTopInfo (name, true, false));
    containsFolders = true;
}

//======================================================================================================================

const MxClnt_FileList::CTopInfo* MxClnt_FileList::getEntry (int index) const
{
    return juce::isPositiveAndBelow (index, static_cast<int> (topEntries.size()))
               ? &topEntries[size_t (index)]
               : nullptr;
}

juce::String MxClnt_FileList::getName (int index) const
{
    const auto* entry = getEntry (index);
    return entry != nullptr ? entry->name : String();
}

bool MxClnt_FileList::isFolder (int index) const
{
    const auto* entry = getEntry (index);
    return entry != nullptr && entry->isFolder;
}

bool MxClnt_FileList::isLocked (int index) const
{
    const auto* entry = getEntry (index);
    return entry != nullptr && entry->isLocked;
}

int MxClnt_FileList::getNumFolders() const
{
    return static_cast<int> (
        std::count_if (topEntries.begin(), topEntries.end(), [] (auto& entry) { return entry.isFolder; }));
}

void MxClnt_FileList::getTopFolder (std::vector<String>& names, std::vector<bool>& locked) const
{
    getNames (topEntries, names, locked);
}

void MxClnt_FileList::getFolderFiles (int index, std::vector<String>& names, std::vector<bool>& locked) const
{
    const auto* entry = getEntry (index);
    // A position that isn't there passes an empty list on, so both output vectors are still
    // cleared.
    getNames (entry != nullptr ? entry->files : std::vector<MxClnt_File>(), names, locked);
}

void MxClnt_FileList::getPaths (std::vector<String>& paths) const
{
    paths.clear();

    for (auto& entry : topEntries)
    {
        // The separator keeps a folder apart from a file of the same name when operator!= compares
        // paths.
        const auto path = entry.isFolder ? entry.path + juce::File::getSeparatorString() : entry.path;
        paths.push_back (path);

        for (auto& file : entry.files)
            paths.push_back (path + file.path);
    }
}

//======================================================================================================================

int MxClnt_FileList::findTop (const String& name, bool folder) const
{
    // Files and folders are searched apart, as both kinds share the top level and may have equal
    // names.
    const auto found =
        std::find_if (topEntries.begin(), topEntries.end(),
                      [&] (auto& entry) { return entry.isFolder == folder && entry.name == name; });
    return name.isNotEmpty() && found != topEntries.end() ? static_cast<int> (found - topEntries.begin())
                                                          : -1;
}

bool MxClnt_FileList::getFolderIndex (const String& name, int& index) const
{
    return setIndex (findTop (name, true), index);
}

bool MxClnt_FileList::getFileIndex (const String& name, int& index) const
{
    return setIndex (findTop (name, false), index);
}

bool MxClnt_FileList::getFolderFileIndex (const String& folder, const String& file, int& index) const
{
    const auto* entry = getEntry (findTop (folder, true));
    return entry != nullptr && setIndex (findName (entry->files, file), index);
}

bool MxClnt_FileList::IsFileLocked (const String& folder, const String& file) const
{
    // An empty folder name finds no folder, so the question falls through to the top-level files,
    // where an unknown name counts as unlocked.
    if (const auto* entry = getEntry (findTop (folder, true)))
    {
        const auto index = findName (entry->files, file);
        return index >= 0 ? entry->files[size_t (index)].isLocked : entry->isLocked;
    }

    return isLocked (findTop (file, false));
}

//======================================================================================================================

int MxClnt_FileList::getNextFolderIndex() const
{
    // Folder numbers start at 1 when no folder has a higher one. Gaps aren't filled: 1 and 4 give
    // 5.
    int highest = 0;

    for (auto& entry : topEntries)
        if (entry.isFolder)
            highest = juce::jmax (highest, ZTSnapshotUtils::getIndex (entry.name));

    return highest + 1;
}

int MxClnt_FileList::getNextFileIndex (int index) const
{
    // Files, unlike folders, start at 0, which is also the answer for an empty folder or a
    // position that isn't there.
    int highest = -1;

    if (const auto* entry = getEntry (index))
        for (auto& file : entry->files)
            highest = juce::jmax (highest, ZTSnapshotUtils::getIndex (file.name));

    return highest + 1;
}

bool MxClnt_FileList::getFolderWithIndex (int number, String& name) const
{
    // The test for a negative number keeps it from matching a name for which getIndex itself gives
    // a negative result. The first match wins, and name stays untouched when there is none.
    for (auto& entry : topEntries)
        if (entry.isFolder && number >= 0 && ZTSnapshotUtils::getIndex (entry.name) == number)
        {
            name = entry.name;
            return true;
        }

    return false;
}

bool MxClnt_FileList::getFileWithIndex (const String& folder, int number, String& name) const
{
    if (const auto* entry = getEntry (findTop (folder, true)))
        for (auto& file : entry->files)
            if (number >= 0 && ZTSnapshotUtils::getIndex (file.name) == number)
            {
                name = file.name;
                return true;
            }

    return false;
}

//======================================================================================================================

bool MxClnt_FileList::operator!= (const MxClnt_FileList& other) const
{
    // Order counts, so the same paths in another order make the lists differ, while a changed lock
    // alone doesn't.
    std::vector<String> own, others;
    getPaths (own);
    other.getPaths (others);
    return own != others;
}

bool MxClnt_FileList::FilesAndFoldersAreEqual (const std::vector<MxClnt_File>& first,
                                               const std::vector<MxClnt_File>& second)
{
    // Passing both ends makes lists of different lengths unequal instead of reading past the
    // shorter one.
    return std::equal (first.begin(), first.end(), second.begin(), second.end(),
                       [] (auto& a, auto& b) { return a.path == b.path; });
}

void MxClnt_FileList::ParseFilesAndFolders (const juce::var& list, const String& parent,
                                            std::vector<MxClnt_File>& out)
{
    const auto* entries = list.getArray();

    // This also ends the recursion: an entry without children yields no array.
    if (entries == nullptr)
        return;

    for (auto& entry : *entries)
    {
        // An entry without a value is skipped together with its children, as they would have no
        // parent path.
        if (! entry.hasProperty ("value"))
            continue;

        const auto name = entry["value"].toString();
        const auto path = parent.isEmpty() ? name : parent + juce::File::getSeparatorString() + name;
        // A folder goes in before its children, so "A" holding "B" appends "A", then "A/B" with
        // "/" as separator. That lets setFiles take the folder's lock from its own entry.
        out.emplace_back (path, entry["type"] == "folder", entry["locked"]);
        ParseFilesAndFolders (entry["children"], path, out);
    }
}
