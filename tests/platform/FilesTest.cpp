#include "platform/ZTFileOps.h"
#include "platform/ZTFolders.h"
#include "platform/ZTLeftovers.h"
#include "platform/ZTRunMark.h"
#include "platform/ZTSafeName.h"
#include "platform/ZTSetAside.h"
#include "TestDisk.h"

#include <csignal>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{
class FilesTest : public testing::Test
{
protected:
    void SetUp() override
    {
        char pattern[] = "/tmp/zt-files-XXXXXX";
        home = ::mkdtemp (pattern);
        ::setenv ("HOME", home.c_str(), 1);
        for (auto* variable : { "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR", "XDG_DOCUMENTS_DIR" })
            ::unsetenv (variable);
    }

    void TearDown() override { fs::remove_all (home); }

    static std::string read (const std::string& path)
    {
        std::ifstream in (path);
        std::stringstream text;
        text << in.rdbuf();
        return text.str();
    }

    std::string home;
};

TEST_F (FilesTest, NamesFromOutsideStayInTheirFolder)
{
    const auto folder = home + "/Sessions";
    fs::create_directories (folder + "/Band");
    fs::create_directories (home + "/secret");
    fs::create_directory_symlink (home + "/secret", folder + "/way-out");

    for (auto* good : { "Song", "Band/Song.ztkmix", "a..b", "Ümlaut", "x~", ".hidden" })
        EXPECT_EQ (ZTSafeName::resolve (folder, good), folder + "/" + good) << good;

    for (auto* bad : { "", ".", "..", "../x", "Band/../../x", "/etc/passwd", "~", "~root/x", "Band//x",
                       "Band/", "a\nb", "way-out/x", "way-out" })
        EXPECT_EQ (ZTSafeName::resolve (folder, bad), "") << bad;
}

TEST_F (FilesTest, FailedWriteKeepsTheOldFile)
{
    const auto path = home + "/a/settings";
    ASSERT_TRUE (ZTFileOps::writeWhole (path, "one"));
    ASSERT_TRUE (ZTFileOps::writeWhole (path, "two"));
    EXPECT_EQ (read (path), "two");

    EXPECT_FALSE (ZTFileOps::writeWhole (home + "/a/settings/below-a-file", "x"));
    EXPECT_EQ (read (path), "two");
    EXPECT_EQ (std::distance (fs::directory_iterator (home + "/a"), {}), 1) << "a temporary file was left";
}

TEST_F (FilesTest, WhatCannotBeWrittenIsKnownBefore)
{
    constexpr size_t size = 1 << 20;
    fs::create_directories (home + "/folder/in the way");
    EXPECT_TRUE (ZTFileOps::canWrite (home + "/new/file", size));
    EXPECT_FALSE (ZTFileOps::canWrite (home + "/folder/in the way", size));
    EXPECT_FALSE (ZTFileOps::canWrite (home + "/" + std::string (256, 'x'), size));

    std::signal (SIGXFSZ, SIG_IGN);
    rlimit limit{};
    ::getrlimit (RLIMIT_FSIZE, &limit);
    const rlimit full{ size - 1, limit.rlim_max };
    ::setrlimit (RLIMIT_FSIZE, &full);
    EXPECT_FALSE (ZTFileOps::canWrite (home + "/new/file", size));
    EXPECT_FALSE (ZTFileOps::writeWhole (home + "/new/file", std::string (size, 'x')));
    EXPECT_EQ (errno, EFBIG) << "who saves is told why he can't";
    ::setrlimit (RLIMIT_FSIZE, &limit);
    EXPECT_TRUE (fs::is_empty (home + "/new"));
}

TEST_F (FilesTest, AWrittenFileIsThereAfterAPowerCut)
{
    TestDisk::synced.clear();
    ASSERT_TRUE (ZTFileOps::writeWhole (home + "/preset", "x"));
    ASSERT_EQ (TestDisk::synced.size(), 2u);
    EXPECT_NE (TestDisk::synced[0].find (".preset.new-"), std::string::npos) << "the content comes first";
    EXPECT_EQ (TestDisk::synced[1], home) << "then the name";

    fs::create_directories (home + "/folder");
    TestDisk::synced.clear();
    ASSERT_TRUE (ZTFileOps::rename (home + "/preset", home + "/folder/new name"));
    EXPECT_EQ (TestDisk::synced, (std::vector<std::string>{ home + "/folder", home }));
}

TEST_F (FilesTest, TheDiskCanBeWaitedForElsewhere)
{
    const auto count = [&] { return std::distance (fs::directory_iterator (home), {}); };
    ASSERT_TRUE (ZTFileOps::writeWhole (home + "/preset", "old"));
    TestDisk::synced.clear();

    ZTFileOps::StDiskLater later;
    EXPECT_EQ (later.takeRest(), nullptr);
    ASSERT_TRUE (ZTFileOps::writeWhole (home + "/preset", "new"));
    ASSERT_TRUE (ZTFileOps::writeWhole (home + "/another", "new"));
    EXPECT_EQ (read (home + "/preset"), "new");
    EXPECT_TRUE (TestDisk::synced.empty());
    EXPECT_EQ (count(), 6) << "each has a second name, and something that leads back";

    EXPECT_TRUE (later.takeRest()());
    EXPECT_EQ (TestDisk::synced.size(), 4u) << "two texts and their names";
    EXPECT_EQ (count(), 2);
}

TEST_F (FilesTest, ADiskWithoutSecondNamesKeepsTheOldFileUntilItHasTheNewOne)
{
    ASSERT_TRUE (ZTFileOps::writeWhole (home + "/preset", "old"));
    TestDisk::hasLinks = false;
    ZTFileOps::StDiskLater later;
    for (auto* text : { "new", "newest" })
        ASSERT_TRUE (ZTFileOps::writeWhole (home + "/preset", text));
    TestDisk::hasLinks = true;

    std::string text;
    EXPECT_EQ (read (home + "/preset"), "old");
    EXPECT_TRUE (ZTFileOps::readWhole (home + "/preset", 100, text));
    EXPECT_EQ (text, "newest") << "who has written it finds it";
    EXPECT_TRUE (later.takeRest()());
    EXPECT_EQ (read (home + "/preset"), "newest");
    EXPECT_EQ (std::distance (fs::directory_iterator (home), {}), 1);
}

TEST_F (FilesTest, WhatTheDiskRefusesGivesWayToWhatWasThere)
{
    ASSERT_TRUE (ZTFileOps::writeWhole (home + "/preset", "old"));
    ZTFileOps::StDiskLater later;
    for (auto* name : { "/preset", "/preset", "/fresh" })
        ASSERT_TRUE (ZTFileOps::writeWhole (home + name, "new"));
    TestDisk::isBroken = true;
    EXPECT_FALSE (later.takeRest()());
    TestDisk::isBroken = false;
    EXPECT_EQ (read (home + "/preset"), "old");
    EXPECT_EQ (std::distance (fs::directory_iterator (home), {}), 1);
}

TEST_F (FilesTest, WhatAnEarlierVersionKeptComesBackOnlyWhereNothingElseIs)
{
    for (const std::string name : { "changed since", "empty", "gone" })
        std::ofstream (home + "/." + name + ".before9-" + std::to_string (::getppid()) + "-3") << "old";
    std::ofstream (home + "/changed since") << "new";
    std::ofstream (home + "/empty").flush();
    ZTLeftovers::mendFolder (home);
    EXPECT_EQ (read (home + "/changed since"), "new");
    EXPECT_EQ (read (home + "/empty"), "old");
    EXPECT_EQ (read (home + "/gone"), "old");
    EXPECT_EQ (std::distance (fs::directory_iterator (home), {}), 3);
}

TEST_F (FilesTest, TrashKeepsBothFilesOfOneName)
{
    for (auto* content : { "first", "second" })
    {
        ASSERT_TRUE (ZTFileOps::writeWhole (home + "/Song.ztkmix", content));
        ASSERT_TRUE (ZTFileOps::moveToTrash (home + "/Song.ztkmix"));
    }
    const auto trash = home + "/.local/share/Trash/";
    EXPECT_EQ (read (trash + "files/Song.ztkmix"), "first");
    EXPECT_EQ (read (trash + "files/Song.2.ztkmix"), "second");
    EXPECT_NE (read (trash + "info/Song.2.ztkmix.trashinfo").find ("Path=" + home + "/Song.ztkmix"),
               std::string::npos);
    EXPECT_FALSE (ZTFileOps::moveToTrash (home + "/Song.ztkmix")) << "nothing was there";
}

TEST_F (FilesTest, TheLongestNamesWorkToo)
{
    const auto name = home + "/" + std::string (248, 'x') + ".ztkmix";

    for (int i = 0; i < 2; ++i)
    {
        ASSERT_TRUE (ZTFileOps::writeWhole (name, "x"));
        ASSERT_TRUE (ZTFileOps::copyToTrash (name));
        ASSERT_TRUE (ZTFileOps::moveToTrash (name));
    }
    EXPECT_EQ (std::distance (fs::directory_iterator (home + "/.local/share/Trash/files"), {}), 4);
}

TEST_F (FilesTest, DamagedFilesAreNeverOverwritten)
{
    for (auto* content : { "first", "second" })
    {
        ASSERT_TRUE (ZTFileOps::writeWhole (home + "/s", content));
        ASSERT_TRUE (ZTFileOps::keepDamaged (home + "/s"));
    }
    EXPECT_EQ (read (home + "/s.bad"), "first");
    EXPECT_EQ (read (home + "/s.2.bad"), "second");
}

/** As on two computers that share a home folder. */
TEST_F (FilesTest, WhatAProgramIsDoingIsNoEndOfAnother)
{
    const auto openOn = [this] (const std::string& computer)
    {
        const auto memory = home + "/" + computer;
        fs::create_directory (memory);
        ::setenv ("XDG_RUNTIME_DIR", memory.c_str(), 1);
        return std::make_unique<ZTRunMark> (home, "doing");
    };
    auto first = openOn ("first"), second = openOn ("second"), third = openOn ("second");
    first->write ("a long piece of work");
    first->write ("this");
    second->write ("that");
    EXPECT_EQ (third->getLast(), "");
    for (auto* program : { &first, &second, &third })
        program->reset(); // killed
    EXPECT_EQ (openOn ("second")->getLast(), "that");

    fs::remove_all (home + "/first"); // that computer was switched off
    EXPECT_EQ (openOn ("first")->getLast(), "this");
}

TEST_F (FilesTest, WhatKilledProgramsLeftIsPutRight)
{
    const auto folder = home + "/Snapshots/001 - Live";
    fs::create_directories (folder);
    const int numberOfOthersByNow = ::getppid();
    const auto make = [&] (const std::string& name, const std::string& purpose)
    {
        const auto path =
            folder + "/." + name + "." + purpose + "-" + std::to_string (numberOfOthersByNow) + "-3";
        std::ofstream (path) << name;
        return path;
    };
    std::ofstream (folder + "/002 - B.ztkmix") << "another";
    make ("001 - A.ztkmix", "aside");
    make ("002 - B.ztkmix", "aside");
    const auto half = make ("003 - C.ztkmix", "new");
    const auto busy = make ("004 - D.ztkmix", "new");
    const int writer = ::open (busy.c_str(), O_RDONLY | O_CLOEXEC);
    ASSERT_EQ (::flock (writer, LOCK_EX), 0);

    fs::create_directory (folder + "/005 - E");
    const ZTSetAside folderOnItsWay (folder + "/005 - E");

    ZTLeftovers::mendFolder (home + "/Snapshots");
    EXPECT_TRUE (fs::exists (folderOnItsWay.getPath()));
    EXPECT_EQ (read (folder + "/001 - A.ztkmix"), "001 - A.ztkmix");
    EXPECT_EQ (read (folder + "/002 - B.ztkmix"), "another");
    EXPECT_EQ (read (folder + "/002 - B (2).ztkmix"), "002 - B.ztkmix");
    EXPECT_FALSE (fs::exists (half));
    EXPECT_TRUE (fs::exists (busy)) << "somebody still writes it";
    ::close (writer);
}

TEST_F (FilesTest, RuntimeFolderOfOthersIsRefused)
{
    EXPECT_EQ (ZTFolders::runtime(), home + "/.local/state/Zentara Audio/run");
    ::setenv ("XDG_RUNTIME_DIR", home.c_str(), 1);
    EXPECT_EQ (ZTFolders::runtime(), home + "/zentara-audio");
    ::chmod ((home + "/zentara-audio").c_str(), 0755);
    EXPECT_EQ (ZTFolders::runtime(), "");
}

TEST_F (FilesTest, DocumentsFollowTheDesktopsChoice)
{
    EXPECT_EQ (ZTFolders::documents(), home + "/Documents/Zentara Audio");
    fs::create_directories (home + "/.config");
    std::ofstream (home + "/.config/user-dirs.dirs") << "XDG_DOCUMENTS_DIR=\"$HOME/Dokumente\"\n";
    EXPECT_EQ (ZTFolders::documents(), home + "/Dokumente/Zentara Audio");
}
} // namespace
