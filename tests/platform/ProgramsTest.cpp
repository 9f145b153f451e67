#include "platform/ZTPrograms.h"
#include "support/PrivateHome.h"

#include <fstream>
#include <future>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace
{
TEST (Programs, ARunTellsHowItEndedAndItsArgumentsArriveLetterByLetter)
{
    const auto waitForEnd = [] (const std::function<bool()>& hasEnded)
    {
        while (! hasEnded())
            std::this_thread::yield();
    };
    const auto giveUp = [] (const std::function<bool()>&) {};

    struct Case
    {
        const char* file;
        std::vector<std::string> arguments;
        int status;
    };
    const std::string odd = "my $HOME 'pack\" age; exit 5";
    for (const auto& c :
         { Case{ "/bin/sh", { "-c", "exit 3" }, 3 << 8 }, Case{ "/bin/true", {}, 0 },
           Case{ "/bin/sh", { "-c", "kill -9 $$" }, 9 }, Case{ "/bin/no-such-program", {}, 127 << 8 },
           Case{ "", {}, 127 << 8 }, Case{ "/usr/bin/test", { odd, "=", odd }, 0 } })
    {
        EXPECT_EQ (ZTPrograms::run (c.file, c.arguments, waitForEnd), c.status) << c.file;
        EXPECT_EQ (ZTPrograms::run (c.file, c.arguments, giveUp), c.status) << "it is waited for in any case";
    }
}

TEST (Programs, KnowWhoHasStartedThem)
{
    EXPECT_TRUE (ZTPrograms::isStartedBy (::getppid()));
    EXPECT_FALSE (ZTPrograms::isStartedBy (::getpid()));
    EXPECT_FALSE (ZTPrograms::isStartedBy (-1));
}

TEST (Programs, APageThatTheDesktopCannotShowIsReported)
{
    const PrivateHome home;
    const std::string folder = std::getenv ("HOME");
    const std::string before = std::getenv ("PATH");
    ::setenv ("PATH", folder.c_str(), 1);
    EXPECT_FALSE (ZTPrograms::openOutside ("https://zentara.example")) << "there is nothing that could";

    for (const bool hasBrowser : { true, false })
    {
        std::ofstream (folder + "/xdg-open") << "#!/bin/sh\nexit " << (hasBrowser ? 0 : 3) << "\n";
        ::chmod ((folder + "/xdg-open").c_str(), 0700);
        const auto failure =
            std::make_shared<std::promise<void>>(); // the other thread may still be in it afterwards
        EXPECT_TRUE (
            ZTPrograms::openOutside ("https://zentara.example", [failure] { failure->set_value(); }));
        if (! hasBrowser)
            EXPECT_EQ (failure->get_future().wait_for (std::chrono::seconds (20)), std::future_status::ready);
    }
    ::setenv ("PATH", before.c_str(), 1);
}
} // namespace
