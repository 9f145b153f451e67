// How an object lists files for clients: sessions, snapshots, presets.

#include "engine/model/CMxBase.h"

#include <filesystem>

namespace
{
/** Without those whose names are no text, as some on old disks: the toolkit would read on behind their ends. */
std::vector<juce::File> entriesOf (const juce::String& folder)
{
    // A folder that is missing or can't be read sets the error at once and gives an empty result;
    // an error midway ends the walk and keeps the entries found so far.
    std::vector<juce::File> entries;
    std::error_code error;
    for (std::filesystem::directory_iterator entry (folder.toStdString(), error), end;
         ! error && entry != end; entry.increment (error))
        if (const auto path = entry->path().string();
            juce::CharPointer_UTF8::isValidString (path.data(), (int) path.size()))
            entries.emplace_back (juce::String::fromUTF8 (path.c_str()));
    return entries;
}

// At depth 0 folders are left out, and a negative depth is passed down unchanged, so it sets no
// limit. With depth 1 a folder is listed with its files, but not with its subfolders.
void ListEntry (const juce::File& entry, const juce::String& extension, juce::var& list, int depth,
                bool& hasLocked)
{
    const auto isFolder = entry.isDirectory();
    // The extension has to come with its dot and in the same case, as getFileExtension() returns
    // it.
    if (! entry.exists() || (isFolder ? depth == 0 : entry.getFileExtension() != extension))
        return;

    const auto isWritable = entry.hasWriteAccess();
    hasLocked = hasLocked || ! isWritable;

    auto* record = new juce::DynamicObject();
    const juce::var owner (record);
    record->setProperty ("value", isFolder ? entry.getFileName() : entry.getFileNameWithoutExtension());
    record->setProperty ("type", isFolder ? "folder" : "file");
    // Renaming or deleting an entry needs write access to its parent, so that counts here, though
    // not in hasLocked.
    record->setProperty ("locked", ! isWritable || ! entry.getParentDirectory().hasWriteAccess());

    // A link may lead back up, which would never end.
    if (isFolder && ! entry.isSymbolicLink())
    {
        // Starts as an array, so an empty folder gets an empty list and not a void value.
        juce::var children{ juce::Array<juce::var>() };
        if (CMxBase::GetDirectoryInfo (entry.getFullPathName(), extension, children,
                                       depth < 0 ? depth : depth - 1))
        {
            record->setProperty ("locked", true);
            hasLocked = true;
        }
        record->setProperty ("children", children);
    }
    list.append (owner);
}

} // namespace

// The result tells whether something listed is locked, at whatever level, not whether the listing
// worked.
bool CMxBase::GetDirectoryInfo (const juce::String& folder, const juce::String& extension, juce::var& list,
                                int depth)
{
    if (! juce::File::isAbsolutePath (folder))
        return false;

    auto entries = entriesOf (folder);
    std::sort (entries.begin(), entries.end(),
               [] (const juce::File& a, const juce::File& b)
               {
                   // Natural order puts "Mix 2" before "Mix 10". Names that differ only in case
                   // compare as equal, so the exact comparison settles those.
                   const auto order = a.getFullPathName().compareNatural (b.getFullPathName(), false);
                   return order != 0 ? order < 0 : a.getFullPathName() < b.getFullPathName();
               });

    auto hasLocked = false;
    for (const auto& entry : entries)
        ListEntry (entry, extension, list, depth, hasLocked);
    return hasLocked;
}
