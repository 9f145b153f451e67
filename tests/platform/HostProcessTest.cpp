#include "platform/ZTHostProcess.h"

#include <cstdlib>
#include <gtest/gtest.h>

TEST (HostProcess, IsReadFromItsFileAndTheDesktopsUnit)
{
    constexpr struct
    {
        const char *file, *controlGroups, *name, *identifier, *version;
    } cases[] = {
        { "/usr/lib/ardour7/ardour-7.3.0~ds0", "0::/user.slice/app-gnome-org.ardour.Ardour-4711.scope\n",
          "ardour", "org.ardour.Ardour", "7.3.0" },
        { "/opt/bitwig/BitwigStudio", "0::/app.slice/app-com.bitwig.BitwigStudio@1f2e.service\n",
          "BitwigStudio", "com.bitwig.BitwigStudio", "" },
        { "/opt/REAPER/reaper", "0::/app.slice/app-org.kde.konsole-99.scope\n", "reaper", "reaper",
          "" }, // from a terminal
        { "/usr/bin/Qtractor", "0::/\n", "Qtractor", "qtractor", "" },
        { "", "", "", "", "" },
    };
    for (const auto& row : cases)
    {
        const auto host = ZTHostProcess::fromSystem (row.file, row.controlGroups);
        EXPECT_EQ (host.name, row.name);
        EXPECT_EQ (host.identifier, row.identifier);
        EXPECT_EQ (host.version, row.version);
    }
}

TEST (HostProcess, CanBeAnotherForTests)
{
    ::setenv ("ZT_HOST_PROCESS", "Live;com.ableton.live;11.2", 1);
    const auto host = ZTHostProcess::get();
    EXPECT_EQ (host.name, "Live");
    EXPECT_EQ (host.identifier, "com.ableton.live");
    EXPECT_EQ (host.version, "11.2");

    ::unsetenv ("ZT_HOST_PROCESS");
    EXPECT_EQ (ZTHostProcess::get().name, "test-platform");
}
