#include "platform/ZTFileOps.h"
#include "platform/ZTLeftovers.h"
#include "platform/ZTTurn.h"
#include "TestDisk.h"

#include <atomic>
#include <csignal>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{
constexpr int numFiles = 3;

/** What all programs see. The texts are numbered in the order in which they were saved. */
struct Shared
{
    std::atomic<int> last{ 0 }, confirmed[numFiles]{};
};

/** Programs that save the same few files until they are killed, on a disk that takes its time. */
class KilledSavers : public testing::Test
{
protected:
    KilledSavers()
    {
        char pattern[] = "/tmp/zt-savers-XXXXXX";
        folder = ::mkdtemp (pattern);
        auto* const memory =
            ::mmap (nullptr, sizeof (Shared), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
        shared = new (memory) Shared;
    }

    ~KilledSavers() override
    {
        ::munmap (shared, sizeof (Shared));
        fs::remove_all (folder);
    }

    std::string nameOf (int file) const { return folder + "/Session " + std::to_string (file) + ".ztkmix"; }

    static std::string textOf (int number)
    {
        return std::to_string (number) + std::string (static_cast<size_t> (number * 7919 % 5000), '.') + "!";
    }

    void save (int file)
    {
        ZTFileOps::StDiskLater later;
        int number = 0;
        {
            const ZTTurn turn (folder, ".turn", std::chrono::seconds (10));
            number = ++shared->last;
            if (! ZTFileOps::writeWhole (nameOf (file), textOf (number)))
                ::_exit (1);
        }
        if (const auto rest = later.takeRest(); rest != nullptr && ! rest())
            ::_exit (1);
        confirm (file, number);
    }

    void confirm (int file, int number)
    {
        auto& confirmed = shared->confirmed[file];
        for (int before = confirmed; before < number && ! confirmed.compare_exchange_weak (before, number);)
            ;
    }

    pid_t startSaver (unsigned seed)
    {
        const auto saver = ::fork();
        if (saver != 0)
            return saver;
        std::srand (seed);
        TestDisk::mostMicroseconds = 2000;
        for (;;)
            save (std::rand() % numFiles);
    }

    /** The numbers of killed programs belong to others by now. */
    void letDaysPass()
    {
        std::vector<fs::path> files;
        for (const auto& entry : fs::directory_iterator (folder))
            files.push_back (entry.path());
        for (const auto& file : files)
            if (const auto name = file.string(); name.find (".ztkmix.") != name.npos)
            {
                const auto end = name.rfind ('-'), start = name.rfind ('-', end - 1) + 1;
                fs::rename (file, name.substr (0, start) + std::to_string (::getppid()) + name.substr (end));
            }
    }

    /** As other programs do, some time later. */
    void writeInPlace (int file)
    {
        const int number = ++shared->last;
        std::ofstream (nameOf (file)) << textOf (number);
        fs::last_write_time (nameOf (file), fs::file_time_type::clock::now() + std::chrono::hours (1));
        const int handle = ::open (nameOf (file).c_str(), O_RDONLY);
        ::fsync (handle);
        ::close (handle);
        confirm (file, number);
    }

    void expectAll()
    {
        for (int file = 0; file < numFiles; ++file)
        {
            std::string text;
            const bool isThere = ZTFileOps::readWhole (nameOf (file), 1 << 20, text);
            const int confirmed = shared->confirmed[file], number = std::atoi (text.c_str());
            ASSERT_TRUE (isThere || confirmed == 0) << confirmed << " has gone";
            if (! isThere)
                continue;
            ASSERT_EQ (text, textOf (number)) << "cut off";
            ASSERT_GE (number, confirmed);
        }
    }

    std::string folder;
    Shared* shared;
};
} // namespace

TEST_F (KilledSavers, LeaveTheLastConfirmedFileOrANewerOne)
{
    std::srand (52);
    for (unsigned round = 0; round < 60; ++round)
    {
        SCOPED_TRACE (round);
        pid_t savers[3];
        for (auto& saver : savers)
            saver = startSaver (round * 3 + static_cast<unsigned> (&saver - savers));
        const auto end = std::chrono::steady_clock::now() + std::chrono::microseconds (std::rand() % 20000);
        do
            ZTLeftovers::mendFolder (folder); // as a program does that starts meanwhile
        while (std::chrono::steady_clock::now() < end);
        for (const auto saver : savers)
        {
            ::kill (saver, SIGKILL);
            int status = 0;
            ::waitpid (saver, &status, 0);
            ASSERT_TRUE (WIFSIGNALED (status)) << "it failed to save";
        }

        const int what = std::rand();
        if (what % 2 != 0)
            TestDisk::cutPower (folder);
        if (what % 3 != 0)
            letDaysPass();
        if (what % 5 == 0)
            writeInPlace (0);
        if (what % 7 != 0)
            ZTLeftovers::mendFolder (folder);
        expectAll();
        if (HasFatalFailure())
            return;
    }
    ZTLeftovers::mendFolder (folder);
    EXPECT_EQ (std::distance (fs::directory_iterator (folder), {}), numFiles + 1) << "something was left";
}
