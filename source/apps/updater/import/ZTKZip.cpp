#include "import/ZTKZip.h"

#include "platform/ZTArchive.h"
#include "platform/ZTFolders.h"

#include <algorithm>
#include <filesystem>

bool ZTKZip::Extract()
{
    const auto folder = juce::File (path).getParentDirectory().getFullPathName().toStdString();
    ZTArchive archive (path.toStdString());

    // Hidden files of the home folder are what shell and desktop run at the next login.
    std::error_code ignored;
    const bool isHome = std::filesystem::equivalent (folder, ZTFolders::home(), ignored);
    const auto isRefused = [&] (const ZTArchive::Entry& entry)
    { return entry.kind == ZTArchive::Kind::link || (isHome && entry.name[0] == '.'); };

    const auto& entries = archive.entries();
    const auto refused = std::find_if (entries.begin(), entries.end(), isRefused);
    if (refused == entries.end() && archive.unpack (folder))
        return true;

    problem =
        archive.failure().empty() ? refused->name + " may not be unpacked into " + folder : archive.failure();
    return false;
}
