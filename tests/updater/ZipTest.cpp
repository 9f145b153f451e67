// Zip archives that the user opens: everything beside the archive, and nothing anywhere else.

#include "updater/ZipMaker.h"

#include "import/ZTKZip.h"
#include "platform/ZTArchive.h"
#include "platform/ZTFolders.h"
#include <gtest/gtest.h>
#include <set>
#include <sys/wait.h>

namespace
{
/** A folder with a neighbour that no archive may reach. */
struct ZipTest : testing::Test
{
    ZipTest()
    {
        folder.deleteRecursively();
        folder.createDirectory();
        outside.createDirectory();
    }

    bool extract (const juce::File& archive)
    {
        const auto path = archive.getFullPathName();
        return ZTKZip (path).Extract();
    }

    const juce::File home{ juce::String (ZTFolders::home()) };
    const juce::File folder = home.getChildFile ("opened"), outside = home.getChildFile ("outside");
};
} // namespace

TEST_F (ZipTest, ReplacesFilesAndKeepsWhatItDoesntName)
{
    folder.getChildFile ("a/old.txt").create();
    folder.getChildFile ("a/Grün.txt").replaceWithText ("old");
    const auto zip = ZipMaker()
                         .folder ("empty")
                         .file ("a/Grün.txt", "new")
                         .file ("a/run", "#!", S_IFREG | 0700)
                         .write (folder.getChildFile ("x.zip"));

    EXPECT_TRUE (extract (zip));
    EXPECT_EQ (folder.getChildFile ("a/Grün.txt").loadFileAsString(), "new");
    EXPECT_TRUE (folder.getChildFile ("a/old.txt").existsAsFile());
    EXPECT_TRUE (folder.getChildFile ("empty").isDirectory());

    struct stat info;
    ASSERT_EQ (::stat (folder.getChildFile ("a/run").getFullPathName().toRawUTF8(), &info), 0);
    EXPECT_EQ (info.st_mode & 0777, 0755u);
    EXPECT_TRUE (extract (ZipMaker().write (folder.getChildFile ("empty.zip"))));
}

TEST_F (ZipTest, RefusesWhatLeadsElsewhereBeforeItWritesAnything)
{
    folder.getChildFile ("door").deleteFile();
    outside.createSymbolicLink (folder.getChildFile ("door"), true);

    const struct
    {
        const char* what;
        ZipMaker archive;
    } cases[] = {
        { "a step up", ZipMaker().file ("good", "x").file ("../outside/bad", "x") },
        { "a step up inside", ZipMaker().file ("good", "x").file ("a/../../outside/bad", "x") },
        { "an absolute name", ZipMaker().file ("good", "x").file ("/bad", "x") },
        { "a backslash", ZipMaker().file ("good", "x").file ("..\\bad", "x") },
        { "a link", ZipMaker().file ("good", "x").link ("l", "good") },
        { "a name twice", ZipMaker().file ("good", "x").file ("good", "y") },
        { "file and folder", ZipMaker().file ("good", "x").file ("good/bad", "y") },
        { "no UTF-8", ZipMaker().file ("good", "x").file ("\xff\xfe", "y") },
    };
    for (const auto& each : cases)
    {
        EXPECT_FALSE (extract (each.archive.write (folder.getChildFile ("x.zip")))) << each.what;
        EXPECT_FALSE (folder.getChildFile ("good").exists()) << each.what;
    }

    EXPECT_FALSE (extract (ZipMaker().file ("door/bad", "x").write (folder.getChildFile ("x.zip"))));
    EXPECT_EQ (outside.getNumberOfChildFiles (juce::File::findFilesAndDirectories), 0);
}

TEST_F (ZipTest, ReportsDamageAndLeavesTheFormerFile)
{
    const auto old = folder.getChildFile ("a.txt");
    const auto archive = folder.getChildFile ("x.zip");
    const auto check = [&] (const char* what)
    {
        EXPECT_FALSE (extract (archive)) << what;
        EXPECT_EQ (old.loadFileAsString(), "old") << what;
        EXPECT_EQ (folder.getNumberOfChildFiles (juce::File::findFilesAndDirectories), 2) << what;
    };
    old.replaceWithText ("old");

    ZipMaker().file ("a.txt", "new").withWrongChecksum().write (archive);
    check ("checksum");
    ZipMaker().file ("a.txt", "new").withLength (7).write (archive);
    check ("length");
    archive.replaceWithText ("no archive");
    check ("no archive");

    juce::MemoryBlock whole;
    ZipMaker().file ("a.txt", std::string (5000, 'x')).write (archive).loadFileAsData (whole);
    archive.replaceWithData (whole.getData(), whole.getSize() - 30);
    check ("cut off");
}

TEST_F (ZipTest, FilesBeforeOneThatCantBeWrittenStay)
{
    const auto place = [&] (const char* name) { return folder.getChildFile (name); };
    place ("b/inside").create();
    place ("a").replaceWithText ("old");
    EXPECT_FALSE (
        extract (ZipMaker().file ("a", "new").file ("b", "new").file ("c", "new").write (place ("x.zip"))));
    EXPECT_EQ (place ("a").loadFileAsString(), "new");
    EXPECT_TRUE (place ("b/inside").existsAsFile());
    EXPECT_FALSE (place ("c").exists());
}

/** Whenever it happens, there are all old files or all new ones. */
TEST_F (ZipTest, OneThatIsCutOffLeavesNothingMixed)
{
    constexpr int numFiles = 60;
    ZipMaker maker;
    for (int i = 0; i < numFiles; ++i)
        maker.file (juce::String (i).toStdString(), std::string (50000, 'n'));
    const auto archive = maker.write (folder.getChildFile ("x.zip"));

    std::set<int> seen;
    for (int milliseconds = 1; milliseconds < 1000 && seen.size() < 2; milliseconds += milliseconds / 8 + 1)
    {
        for (int i = 0; i < numFiles; ++i)
            folder.getChildFile (juce::String (i)).replaceWithText ("old");

        const auto process = ::fork();
        if (process == 0)
            ::_exit (extract (archive) ? 0 : 1);
        juce::Thread::sleep (milliseconds);
        ::kill (process, SIGKILL);
        ::waitpid (process, nullptr, 0);

        ZTKZip::MendLeftovers();
        int numNew = 0;
        for (int i = 0; i < numFiles; ++i)
            numNew += folder.getChildFile (juce::String (i)).getSize() > 3 ? 1 : 0;
        EXPECT_TRUE (numNew == 0 || numNew == numFiles) << numNew << " after " << milliseconds << " ms";
        EXPECT_EQ (folder.getNumberOfChildFiles (juce::File::findFilesAndDirectories), numFiles + 1);
        seen.insert (numNew);
    }
    EXPECT_EQ (seen.size(), 2u);
}

TEST_F (ZipTest, HandsOnNoMoreThanItsTableOfContentsSays)
{
    const auto archive = ZipMaker()
                             .file ("a", std::string (3 << 20, 'x'))
                             .withLength (5)
                             .write (folder.getChildFile ("x.zip"));
    std::string content;
    EXPECT_FALSE (ZTArchive (archive.getFullPathName().toStdString()).read ("a", 1 << 30, content));
    EXPECT_TRUE (content.empty());
}

TEST_F (ZipTest, WritesNoHiddenFilesIntoTheHomeFolder)
{
    const auto bad =
        ZipMaker().file ("a.txt", "x").file (".profile", "x").write (home.getChildFile ("x.zip"));
    EXPECT_FALSE (extract (bad));
    EXPECT_FALSE (home.getChildFile ("a.txt").exists());
    EXPECT_TRUE (extract (ZipMaker().file ("a.txt", "x").write (home.getChildFile ("x.zip"))));
}

TEST_F (ZipTest, LinksStayInTheirFolder)
{
    const auto staysIn = [&] (const std::string& name, const std::string& target)
    {
        ZTArchive archive (ZipMaker()
                               .link (name, target)
                               .write (folder.getChildFile ("x.zip"))
                               .getFullPathName()
                               .toStdString());
        return archive.failure().empty() && archive.entries()[0].linkStaysIn ("bin/x");
    };
    EXPECT_TRUE (staysIn ("bin/x/l", "lib/y"));
    EXPECT_TRUE (staysIn ("bin/x/a/l", "../lib"));
    EXPECT_TRUE (staysIn ("bin/x/a/l", ".."));
    EXPECT_FALSE (staysIn ("bin/x", "y"));
    EXPECT_FALSE (staysIn ("bin/x/l", "../y"));
    EXPECT_FALSE (staysIn ("bin/xy/l", "y"));
    EXPECT_FALSE (staysIn ("bin/x/l", "a/../../y"));
    EXPECT_FALSE (staysIn ("bin/x/l", "/etc/passwd"));
}
