#include "platform/ZTLeftovers.h"

#include "platform/ZTFileOps.h"
#include "platform/ZTNewFile.h"
#include "platform/ZTSetAside.h"

#include <algorithm>
#include <map>
#include <sys/stat.h>

namespace fs = std::filesystem;

namespace
{
using HiddenFiles = std::vector<ZTHiddenFile>;

/** Earlier versions gave a new file no second name, so nobody can tell it from others. What was there before comes back only
    where nothing else is. */
void mendOfEarlierVersion (const ZTHiddenFile& before)
{
    std::error_code error;
    const auto isEmpty = [&error] (const fs::path& path)
    { return ! fs::exists (path, error) || fs::file_size (path, error) == 0; };
    if (isEmpty (before.file) && ! isEmpty (before.path))
        fs::rename (before.path, before.file, error);
    else
        fs::remove (before.path, error);
}

/** Those without a maker go. The disk gets them first: one may be what a living program has just replaced, and would have to
    go back to. */
bool remove (const HiddenFiles& left)
{
    bool good = true;
    for (const auto& one : left)
        if (const auto text = ZTNewFile::adopt (one))
            good = text->syncText() && good;
    return good;
}

/** Goes back from texts that were cut off until there is a whole one. What is none of them has been written since, and
    stays. */
void mend (const fs::path& file, HiddenFiles left)
{
    std::error_code error;
    ZTNewFile::sortOut (left);
    for (const auto& text : left)
        if (text.purpose == "before" && ! fs::exists (text.twin ("new"), error))
            mendOfEarlierVersion (text);

    for (;;)
    {
        const auto found = std::find_if (left.begin(), left.end(),
                                         [&] (const ZTHiddenFile& text)
                                         { return fs::equivalent (text.twin ("new"), file, error); });
        if (found == left.end())
            break;
        const std::shared_ptr<ZTNewFile> present = ZTNewFile::adopt (*found);
        if (present == nullptr)
            return; // its maker waits for the disk
        if (present->isCutOff())
        {
            present->giveBack();
            continue;
        }
        ZTFileOps::StDiskLater::run (
            [present, left]
            {
                if (present->reachDisk())
                    return remove (left);
                present->giveBack();
                return false;
            });
        return;
    }
    if (! left.empty())
        ZTFileOps::StDiskLater::run ([left] { return remove (left); });
}
} // namespace

/** What the disk may not have has a second name, and what earlier versions lost is empty. */
void ZTLeftovers::mendFile (const Path& file)
{
    struct stat present;
    if (::stat (file.c_str(), &present) == 0 && S_ISREG (present.st_mode)
        && (present.st_nlink > 1 || present.st_size == 0))
        mend (file, ZTHiddenFile::findOf (file));
}

void ZTLeftovers::mendFolder (const Path& folder)
{
    std::map<fs::path, HiddenFiles> texts;
    for (auto& hidden : ZTHiddenFile::findBelow (folder))
        if (hidden.purpose == "aside")
            ZTSetAside::takeBack (hidden);
        else
            texts[hidden.file].push_back (std::move (hidden));
    for (auto& [file, left] : texts)
        mend (file, std::move (left));
}
