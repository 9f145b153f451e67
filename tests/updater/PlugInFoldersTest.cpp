// What the mixer offers for its inserts when plug-ins lie in several folders.

#include "engine/services/MixerPluginManager.h"
#include "platform/app/FileChanges.h"
#include "platform/ZTFolders.h"
#include "platform/ZTTurn.h"
#include "shared/ZTPlugInFiles.h"
#include "support/InstalledPlugIns.h"
#include <gtest/gtest.h>
#include <sys/wait.h>

namespace
{
int count (const char* name)
{
    std::vector<juce::String> names, shortNames, categories;
    std::vector<int> ids;
    MixerPluginManager::getInstance().getPlugInNames (kPluginInsert, names, shortNames, categories, ids);
    return (int) std::count (names.begin(), names.end(), juce::String (name));
}

/** Installs "ZTK Cut", and leaves it as an update does that is killed while it replaces it. */
void cutOffUpdate()
{
    const auto plugIn = ZTPlugInFiles::PlugIns().getChildFile ("ZTK Cut.vst");
    plugIn.getParentDirectory().createDirectory();
    InstalledPlugIns::original().copyFileTo (plugIn);
    const auto process = ::fork();
    if (process == 0)
    {
        FileChanges changes (ZTPlugInFiles::UnfinishedUpdate());
        changes.remove (plugIn);
        changes.apply();
        ::_exit (plugIn.exists());
    }
    int status = -1;
    ::waitpid (process, &status, 0);
    ASSERT_EQ (status, 0);
}
} // namespace

TEST (PlugInFolders, AllAreOfferedAndTheFirstOfANameCounts)
{
    const juce::File support (ZTFolders::support());
    const auto first = support.getChildFile ("Corvane/Plugins"),
               second = support.getChildFile ("ZTK-2 Brannic Plug-Ins");
    for (const auto& [folder, name] : { std::pair (first, "ZTK Both"),
                                        { first, "ZTK One" },
                                        { second, "ZTK Both" },
                                        { second, "ZTK Two" } })
    {
        folder.createDirectory();
        InstalledPlugIns::original().copyFileTo (folder.getChildFile (juce::String (name) + ".vst"));
    }
    second.getChildFile ("Plug-Ins.json").replaceWithText (R"([ { "name": "ZTK Two", "shortNames": "2" } ])");

    std::vector<juce::String> names, shortNames, categories;
    std::vector<int> ids;
    MixerPluginManager::getInstance().getPlugInNames (kPluginInsert, names, shortNames, categories, ids);
    EXPECT_EQ (count ("ZTK Both"), 1);
    EXPECT_EQ (count ("ZTK One"), 1);
    ASSERT_EQ (count ("ZTK Two"), 1);
    EXPECT_EQ (shortNames[(size_t) (std::find (names.begin(), names.end(), "ZTK Two") - names.begin())], "2");
}

TEST (PlugInFolders, AnUpdateThatWasCutOffCostsNone)
{
    cutOffUpdate();
    EXPECT_EQ (count ("ZTK Cut"), 1);
}

TEST (PlugInFolders, AnUpdaterAtWorkIsLeftAlone)
{
    cutOffUpdate();
    const ZTTurn updaters (ZTFolders::caches(), ZTPlugInFiles::updatersTurn);
    EXPECT_EQ (count ("ZTK Cut"), 0);
    EXPECT_TRUE (ZTPlugInFiles::UnfinishedUpdate().exists());
}
