#include "platform/ZTPrograms.h"

#include <gtest/gtest.h>
#include <thread>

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
} // namespace
