// How an object lists files for clients: sessions, snapshots, presets.

#include "engine/model/CMxBase.h"

namespace
{

void ListEntry (const juce::File& entry, const juce::String& extension, juce::var& list, int depth,
                bool& hasLocked)
{
    const auto isFolder = entry.isDirectory();
    if (! entry.exists() || (isFolder ? depth == 0 : entry.getFileExtension() != extension))
        return;

    const auto isWritable = entry.hasWriteAccess();
    hasLocked = hasLocked || ! isWritable;

    auto* record = new juce::DynamicObject();
    const juce::var owner (record);
    record->setProperty ("value", isFolder ? entry.getFileName() : entry.getFileNameWithoutExtension());
    record->setProperty ("type", isFolder ? "folder" : "file");
    record->setProperty ("locked", ! isWritable || ! entry.getParentDirectory().hasWriteAccess());

    // A link may lead back up, which would never end.
    if (isFolder && ! entry.isSymbolicLink())
    {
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

bool CMxBase::GetDirectoryInfo (const juce::String& folder, const juce::String& extension, juce::var& list,
                                int depth)
{
    if (! juce::File::isAbsolutePath (folder))
        return false;

    auto entries = juce::File (folder).findChildFiles (juce::File::findFilesAndDirectories, false);
    std::sort (entries.begin(), entries.end(),
               [] (const juce::File& a, const juce::File& b)
               {
                   const auto order = a.getFullPathName().compareNatural (b.getFullPathName(), false);
                   return order != 0 ? order < 0 : a.getFullPathName() < b.getFullPathName();
               });

    auto hasLocked = false;
    for (const auto& entry : entries)
        ListEntry (entry, extension, list, depth, hasLocked);
    return hasLocked;
}
