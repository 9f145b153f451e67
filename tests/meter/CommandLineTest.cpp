#include "meter/FirmwareFile.h"
#include "support/BinFolder.h"
#include "support/DriverProcess.h"
#include "support/HiddenDisplay.h"

#include <gtest/gtest.h>

namespace
{
/** The program as a shell or an installer starts it. */
class MeterCommandLine : public testing::Test
{
protected:
    MeterCommandLine()
    {
        ::unsetenv ("DISPLAY");
        ::unsetenv ("WAYLAND_DISPLAY");
        ::setenv ("XDG_DESKTOP_DIR", home().getChildFile ("Desktop").getFullPathName().toRawUTF8(), 1);
    }

    /** Its path holds what shells would read. */
    static juce::String writeImage()
    {
        const FirmwareFile image{ 9, 0x0A000000, 0x54554247, 4000 };
        return image.writeTo (home().getChildFile ("Firm \"ware\" $HOME.bin")).getFullPathName();
    }
    static bool hasImage (const DriverProcess& driver)
    {
        return driver.control ("trace 00A1B2C3").size() > 8000;
    }

    static juce::File home() { return juce::File (juce::String (ZTFolders::home())); }

    /** Its exit code, with what it printed in `said`. */
    int run (juce::StringArray arguments)
    {
        arguments.insert (0, juce::String (BinFolder()) + "/ztk-meter");
        juce::ChildProcess program;
        EXPECT_TRUE (program.start (arguments));
        said = program.readAllProcessOutput();
        EXPECT_TRUE (program.waitForProcessToFinish (20000));
        return (int) program.getExitCode();
    }

    juce::String said;
};

TEST_F (MeterCommandLine, EndsWithTheRightCodeWithoutADisplay)
{
    DriverProcess driver;
    ASSERT_TRUE (driver.start());
    const auto text = home().getChildFile ("notes.txt");
    text.create();
    const auto image = writeImage();
    const auto headerOnly =
        FirmwareFile{ 9, 1, 0x54554247, 0 }.writeTo (home().getChildFile ("header.bin")).getFullPathName();

    const struct
    {
        juce::StringArray arguments;
        int code;
        const char* says;
    } cases[] = {
        { {}, 1, "no display" },
        { { "-n" }, 0, "" },
        { { "-gsp" }, 0, "" },
        { { "-q", "-fw" }, 0, "" },
        { { "-q", image }, 0, "power off the external ZTK device" },
        { { headerOnly }, 255, "problem updating your firmware" },
        { { text.getFullPathName() }, 255, "cannot be loaded" },
    };
    for (const auto& c : cases)
    {
        EXPECT_EQ (run (c.arguments), c.code) << c.arguments.joinIntoString (" ") << ": " << said;
        EXPECT_TRUE (said.contains (c.says)) << c.arguments.joinIntoString (" ") << ": " << said;
    }
    EXPECT_TRUE (hasImage (driver)) << "the unit has got its image";
}

TEST_F (MeterCommandLine, ALaterLaunchHandsItsFilesToTheFirst)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display here";

    DriverProcess driver;
    ASSERT_TRUE (driver.start());
    ChildProgram meter;
    meter.start ("ztk-meter", { "-b", "-q" });
    const auto image = writeImage();
    EXPECT_TRUE (eventually (
        [] {
            return juce::File (juce::String (ZTFolders::runtime())).getChildFile ("ztk-meter.sock").exists();
        }));
    EXPECT_FALSE (hasImage (driver));
    EXPECT_EQ (run ({ image }), 0);
    EXPECT_TRUE (eventually ([&] { return hasImage (driver); }));
    EXPECT_TRUE (meter.isRunning());
    EXPECT_EQ (run ({ "-quit" }), 0);
    EXPECT_TRUE (meter.endsWell());
}
} // namespace
