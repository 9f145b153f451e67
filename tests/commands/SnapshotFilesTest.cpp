/*
 * Checks how snapshot files and folders are renamed, imported, named and exported, and how volumes
 * are found among the mounts. The tests with files write into the snapshots folder, let FileMoves
 * or FolderCopy work on it and compare the folder with an expected listing. make() gives each file
 * its own name as content, and list() uses that to show where a file came from after it was moved.
 */
#include "engine/session/FileMoves.h"
#include "engine/session/FolderCopy.h"
#include "platform/ZTVolumes.h"
#include "shared/ZTSnapshotUtils.h"
#include "support/PrivateHome.h"

#include <gtest/gtest.h>

namespace
{
class SnapshotFilesTest : public testing::Test
{
protected:
    juce::File folder() { return ZTSnapshotUtils::getSnapshotsFolder (true); }

    void make (const juce::StringArray& names, const juce::File& parent)
    {
        for (const auto& name : names)
            parent.getChildFile (name).replaceWithText (name);
    }

    /** All files below a folder with what is in them, "new name<old name" where they differ. */
    static juce::String list (const juce::File& parent)
    {
        // A file at the top that still has its first name is listed plainly. In a subfolder the
        // path differs from the content, so the old name is added there even if the file itself
        // wasn't renamed.
        juce::StringArray names;
        for (const auto& file : parent.findChildFiles (juce::File::findFiles, true))
        {
            const auto name = file.getRelativePathFrom (parent);
            const auto content = file.loadFileAsString();
            names.add (content == name ? name : name + "<" + content);
        }
        // The order in which a folder is searched isn't fixed, so the names are sorted before they
        // are compared.
        names.sort (false);
        return names.joinIntoString (", ");
    }

private:
    PrivateHome home;
};

TEST_F (SnapshotFilesTest, ShufflingMovesTheNeighboursTowardsTheNearestGap)
{
    struct Case
    {
        const char* existing;
        int index;
        const char* after;
    };
    // In the first case 2, 3 and 4 move up, since 5 is free. In the second the gap is at 2, so 3,
    // 4 and 5 move down and leave 5 open, although 6 is free too. In the third 3 is free already
    // and nothing moves.
    for (const auto& test : { Case{ "001 - A,002 - B,003 - C,004 - D", 2,
                                    "001 - A, 003 - B<002 - B, 004 - C<003 - C, 005 - D<004 - D" },
                              Case{ "001 - A,003 - C,004 - D,005 - E", 5,
                                    "001 - A, 002 - C<003 - C, 003 - D<004 - D, 004 - E<005 - E" },
                              Case{ "001 - A,002 - B", 3, "001 - A, 002 - B" },
                              Case{ "000 - Z,001 - A", 1, "000 - Z, 002 - A<001 - A" },
                              Case{ "000 - Z", 0, "001 - Z<000 - Z" } })
    {
        folder().deleteRecursively();
        make (juce::StringArray::fromTokens (test.existing, ",", {}), folder());
        auto files = folder().findChildFiles (juce::File::findFiles, false);
        files.sort();
        EXPECT_TRUE (FileMoves::renameAll (FileMoves::makeRoom (files, test.index)));
        EXPECT_EQ (list (folder()), test.after) << test.existing;
    }
}

TEST_F (SnapshotFilesTest, RenamesHappenTogetherOrNotAtAll)
{
    const auto at = [this] (const char* name) { return folder().getChildFile (name); };

    make ({ "a", "b", "c", "taken" }, folder());
    // a and b swap names, so neither target is free at the start. Renaming one after the other
    // would lose a file or fail.
    EXPECT_TRUE (
        FileMoves::renameAll ({ { at ("a"), at ("b") }, { at ("b"), at ("a") }, { at ("c"), at ("d") } }));
    EXPECT_EQ (list (folder()), "a<b, b<a, d<c, taken");

    // The last target exists already, and below the second source is missing. In both calls the
    // moves that would have worked must not remain, so the list stays as it was.
    EXPECT_FALSE (FileMoves::renameAll (
        { { at ("a"), at ("x") }, { at ("b"), at ("y") }, { at ("d"), at ("taken") } }));
    EXPECT_FALSE (FileMoves::renameAll ({ { at ("a"), at ("x") }, { at ("missing"), at ("y") } }));
    EXPECT_EQ (list (folder()), "a<b, b<a, d<c, taken");
}

TEST_F (SnapshotFilesTest, ImportedFoldersReplaceTheOldOnesOrFollowThem)
{
    const auto source = folder().getSiblingFile ("Exported");
    for (const auto* name : { "001 - Live", "002 - Intro - Verse", "Loose" })
    {
        source.getChildFile (name).createDirectory();
        make ({ "001 - x.ztkmix" }, source.getChildFile (name));
    }
    folder().getChildFile ("004 - Old").createDirectory();
    make ({ "y" }, folder().getChildFile ("004 - Old"));

    // The highest position here is 4, so the imported folders get 5, 6 and 7. Their own numbers
    // are dropped, but the dash inside "Intro - Verse" belongs to the name and stays.
    EXPECT_TRUE (FolderCopy::append (source, folder()));
    juce::StringArray names;
    for (const auto& child : folder().findChildFiles (juce::File::findDirectories, false))
        names.add (child.getFileName());
    names.sort (false);
    EXPECT_EQ (names.joinIntoString (", "), "004 - Old, 005 - Live, 006 - Intro - Verse, 007 - Loose");

    EXPECT_TRUE (FolderCopy::replace (source, folder()));
    EXPECT_EQ (folder().getNumberOfChildFiles (juce::File::findDirectories), 3);
    // The two are the snapshots folder and the source beside it. A third would be a working folder
    // of the copy.
    EXPECT_EQ (folder().getParentDirectory().getNumberOfChildFiles (juce::File::findDirectories), 2)
        << "nothing left over";
}

TEST_F (SnapshotFilesTest, AFailedCopyKeepsWhatWasThere)
{
    const auto source = folder().getSiblingFile ("Exported");
    source.getChildFile ("001 - Live").createDirectory();
    // A socket can't be copied, whoever asks.
    ASSERT_EQ (
        ::mknod (source.getChildFile ("001 - Live/bad").getFullPathName().toRawUTF8(), S_IFSOCK | 0600, 0),
        0);
    make ({ "old" }, folder());

    EXPECT_FALSE (FolderCopy::replace (source, folder()));
    EXPECT_FALSE (FolderCopy::append (source, folder()));
    EXPECT_EQ (list (folder()), "old");
}

//======================================================================================================================
TEST_F (SnapshotFilesTest, WhatAKilledImportLeftGoesToTheTrash)
{
    // The hidden folder beside the real one is what an import leaves when it is cut off. Its
    // content must reach the trash under the plain name Snapshots, while the real folder is
    // untouched.
    const auto left = folder().getSiblingFile (".Snapshots.new-1/001 - Live");
    left.createDirectory();
    make ({ "001 - A" }, left);
    make ({ "001 - B" }, folder());

    FolderCopy::clearLeftovers (folder());
    EXPECT_FALSE (left.exists());
    EXPECT_EQ (list (folder()), "001 - B");
    EXPECT_EQ (list (juce::File (std::getenv ("XDG_DATA_HOME")).getChildFile ("Trash/files")),
               "Snapshots/001 - Live/001 - A<001 - A");
}

TEST (SnapshotNamesTest, PositionsAreReadAndWritten)
{
    struct Case
    {
        const char* name;
        bool indexed;
        const char* index;
        const char* rest;
    };
    for (const auto& test :
         { Case{ "003 - Verse", true, "003", "Verse" }, Case{ "Verse", false, "?", "Verse" },
           Case{ "Intro - Verse", false, "?", "?" }, Case{ "000 - Verse", true, "000", "Verse" },
           Case{ " - Verse", true, "", "Verse" }, Case{ "12a - Verse", true, "12a", "Verse" } })
    {
        // The question marks show which results were left alone. "Verse" sets the rest but no
        // index, "Intro - Verse" sets neither, and " - Verse" counts as indexed with an empty
        // index.
        juce::String index = "?", rest = "?";
        EXPECT_EQ (ZTSnapshotUtils::stripIndexString (test.name, index, rest), test.indexed) << test.name;
        EXPECT_EQ (index, test.index) << test.name;
        EXPECT_EQ (rest, test.rest) << test.name;
    }
    EXPECT_EQ (ZTSnapshotUtils::withoutIndex ("Intro - Verse"), "Intro - Verse");
    EXPECT_EQ (ZTSnapshotUtils::createIndexedString (5, "A"), "005 - A");
    EXPECT_EQ (ZTSnapshotUtils::createIndexedString (42, "A"), "042 - A");
    EXPECT_EQ (ZTSnapshotUtils::createIndexedString (1234, "A"), "1234 - A");
}

TEST (SnapshotNamesTest, AFolderAndAFileMakeASnapshot)
{
    // Exactly one slash is accepted: names with none or with two are refused.
    juce::String folder, file;
    for (const auto* name : { "", "a", "a/b/c" })
        EXPECT_FALSE (ZTSnapshotUtils::getFolderAndFile (name, folder, file)) << name;
    EXPECT_TRUE (ZTSnapshotUtils::getFolderAndFile ("001 - Live/002 - A", folder, file));
    EXPECT_EQ (folder + "|" + file, "001 - Live|002 - A");
}

TEST_F (SnapshotFilesTest, ExportStaysInItsFolder)
{
    const auto own = ZTVolumes::list().front().name;
    EXPECT_TRUE (
        ZTSnapshotUtils::getExportPath (own, "Tour").endsWith ("/Zentara Audio/Exported Snapshots/Tour"));
    // These would lead out of the export folder or to another level, so the answer is an empty
    // path.
    for (const auto* folder : { "..", ".", "~", "a/b", "/etc" })
        EXPECT_EQ (ZTSnapshotUtils::getExportPath (own, folder), "") << folder;
    for (const auto* volume : { "", "..", "nowhere" })
        EXPECT_EQ (ZTSnapshotUtils::getExportPath (volume, "Tour"), "") << volume;
}

TEST (VolumesTest, DisksAreFoundAmongTheMounts)
{
    // Spaces are written as octal \040 in this table, so the digits 2026 after it belong to the
    // name. The root, /mediation, which merely begins like /media, and the two network shares are
    // left out. The second disk of the same name gets a 2 behind it.
    const auto volumes =
        ZTVolumes::fromMountInfo ("22 1 8:1 / / rw - ext4 /dev/sda1 rw\n"
                                  "90 22 8:17 / /media/ann/TOUR\\0402026 rw - vfat /dev/sdb1 rw\n"
                                  "91 22 8:33 / /run/media/bob/TOUR\\0402026 rw - vfat /dev/sdc1 rw\n"
                                  "92 22 0:5 / /mediation rw - tmpfs none rw\n"
                                  "93 22 0:50 / /media/takes rw shared:9 - nfs4 studio:/takes rw\n"
                                  "94 22 0:51 / /media/mixes rw - cifs //studio/mixes rw\n");
    ASSERT_EQ (volumes.size(), 2u);
    EXPECT_EQ (volumes[0].name, "TOUR 2026");
    EXPECT_EQ (volumes[0].path, "/media/ann/TOUR 2026");
    EXPECT_EQ (volumes[1].name, "TOUR 2026 2");
}
} // namespace
