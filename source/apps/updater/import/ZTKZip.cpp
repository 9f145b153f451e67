#include "import/ZTKZip.h"

#include "platform/app/FileChanges.h"
#include "platform/ZTArchive.h"
#include "platform/ZTFolders.h"
#include "platform/ZTSafeName.h"

#include <algorithm>

namespace
{
juce::File inCaches (const char* name)
{
    return juce::File (juce::String (ZTFolders::caches())).getChildFile (name);
}
juce::File getJournal() { return inCaches (".unfinished-zip"); }
juce::File getUnpacked() { return inCaches ("unpacked-zip"); }

/** Prepares what was unpacked, up to the first that is missing or can't be written. */
juce::Result prepare (FileChanges& changes, const std::vector<ZTArchive::Entry>& entries,
                      const juce::File& folder)
{
    const auto top = folder.getFullPathName();
    for (const auto& entry : entries)
    {
        const auto from = getUnpacked().getChildFile (entry.name), to = folder.getChildFile (entry.name);
        const auto parent = to.getParentDirectory().getFullPathName();
        if (! from.exists())
            break;

        // What lies there already may hold links of its own.
        if (parent != top && ! ZTSafeName::isBelow (top.toStdString(), parent.toStdString()))
            return juce::Result::fail (parent + " leads out of " + top);
        if (from.isDirectory() != to.isDirectory() && to.exists())
            return juce::Result::fail (to.getFullPathName() + " is there, and not of the same kind");

        const auto result = from.isDirectory() ? to.createDirectory() : changes.put (from, to);
        if (result.failed())
            return result;
    }
    return juce::Result::ok();
}
} // namespace

void ZTKZip::MendLeftovers()
{
    FileChanges::recover (getJournal());
    getUnpacked().deleteRecursively();
}

bool ZTKZip::fail (const juce::String& what)
{
    problem = what;
    return false;
}

bool ZTKZip::Extract()
{
    const auto folder = juce::File (path).getParentDirectory();
    ZTArchive archive (path.toStdString());

    // Hidden files of the home folder are what shell and desktop run at the next login.
    std::error_code ignored;
    const bool isHome =
        std::filesystem::equivalent (folder.getFullPathName().toStdString(), ZTFolders::home(), ignored);
    const auto isRefused = [&] (const ZTArchive::Entry& entry)
    { return entry.kind == ZTArchive::Kind::link || (isHome && entry.name[0] == '.'); };

    const auto& entries = archive.entries();
    const auto refused = std::find_if (entries.begin(), entries.end(), isRefused);
    if (refused != entries.end())
        return fail (juce::String (refused->name) + " may not be unpacked into " + folder.getFullPathName());

    MendLeftovers();
    getUnpacked().createDirectory();
    const bool isUnpacked = archive.unpack (getUnpacked().getFullPathName().toStdString());

    FileChanges changes (getJournal());
    auto result = prepare (changes, entries, folder);
    if (const auto applied = changes.apply(); applied.failed())
        result = applied;
    else if (! changes.commit())
        result = juce::Result::fail ("unable to write " + getJournal().getFullPathName());
    getUnpacked().deleteRecursively();

    if (! isUnpacked)
        return fail (archive.failure());
    return result.wasOk() || fail (result.getErrorMessage());
}
