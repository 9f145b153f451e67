/*
 * Starts the real ztk-meter as a child process, with a driver process where one is needed, and
 * judges it by exit code, printed text, windows and files. The first launch that stays serves a
 * socket; later launches hand their work to it and still report the result as their own. The
 * fixture takes the display away, and tests that need windows ask HiddenDisplay for one or skip
 * the rest. Since processes run side by side, the tests wait for a socket or a window before the
 * next step.
 */
#include "device-info/SoundCardUse.h"
#include "look/ZTPanel.h"
#include "meter/FirmwareFile.h"
#include "stream/ProgramStream.h"
#include "support/BinFolder.h"
#include "support/DriverProcess.h"
#include "support/HiddenDisplay.h"
#include "support/ScreenHand.h"
#include "support/ToolkitLoop.h"
#include "updater/TestPackage.h"

#include <gtest/gtest.h>

namespace
{
/** The program as a shell or an installer starts it. */
class MeterCommandLine : public testing::Test
{
protected:
    // Children inherit this environment, so it must be set before the first launch. The desktop
    // folder is moved into the home that the tests use.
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
        // The size of the trace stands for the load: an image of 4032 bytes, at two characters a
        // byte, would alone pass 8000.
        return driver.control ("trace 00A1B2C3").size() > 8000;
    }

    static juce::File home() { return juce::File (juce::String (ZTFolders::home())); }

    // A launch that runs on while the test does something else. Ending a juce::ChildProcess object
    // doesn't end its process, so a launch that may still be running needs kill().
    struct Run : juce::ChildProcess
    {
        explicit Run (juce::StringArray arguments)
        {
            arguments.insert (0, juce::String (BinFolder()) + "/ztk-meter");
            EXPECT_TRUE (start (arguments));
        }

        /** Its exit code, with what it printed. */
        int end (juce::String& said)
        {
            // Reading comes first, as it lasts until the program closes its output. A program that
            // prints more than the pipe holds would otherwise wait for a reader while the test
            // waits for its end.
            said = readAllProcessOutput();
            EXPECT_TRUE (waitForProcessToFinish (20000));
            return (int) getExitCode();
        }
    };
    int run (const juce::StringArray& arguments) { return Run (arguments).end (said); }

    // The socket's file is the sign that a first program is ready to take work. A launch made
    // before that could become the first itself.
    static bool isThere()
    {
        return eventually (
            [] {
                return juce::File (juce::String (ZTFolders::runtime()))
                    .getChildFile ("ztk-meter.sock")
                    .exists();
            });
    }

    /** A window of any program; without a width when there is none. */
    static ScreenHand::Place window (const juce::String& title)
    {
        for (const auto& each : ScreenHand().findWindows())
            if (title == each.title.c_str())
                return each;
        return {};
    }
    static bool opens (const juce::String& title)
    {
        return eventually ([&] { return window (title).width > 0; });
    }

    juce::String said;
};

constexpr auto packageQuestion = "Install Plug-Ins";

TEST_F (MeterCommandLine, EndsWithTheRightCodeWithoutADisplay)
{
    DriverProcess driver;
    ASSERT_TRUE (driver.start());
    const auto text = home().getChildFile ("notes.txt");
    text.create();
    const auto image = writeImage();
    const auto headerOnly =
        FirmwareFile{ 9, 1, 0x54554247, 0 }.writeTo (home().getChildFile ("header.bin")).getFullPathName();

    // A missing display gives 1 and work that failed gives 255. The driver stays the same for all
    // cases, so the image sent by one of them can still be found after the loop.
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

    ::kill (driver.id(), SIGSTOP);
    // A stopped driver is still there but answers nothing, so the launch must give up by itself
    // instead of waiting for ever. The driver is woken afterwards so that it can go on to its end.
    EXPECT_EQ (run ({ "-q", "-fw" }), 255);
    EXPECT_TRUE (said.contains ("(Error -9)")) << said;
    ::kill (driver.id(), SIGCONT);
}

TEST_F (MeterCommandLine, LoadsNoFirmwareWhileSomebodyRecords)
{
    DriverProcess driver;
    ASSERT_TRUE (driver.start());
    const auto image = writeImage();
    // This copy lies in the firmware folder, where "-fw" looks. The other image is handed over by
    // its path, so both ways to a load are tried during the recording.
    FirmwareFile{ 9, 0x0A000000, 0x54554247, 4000 }.write ("Corvane.bin");
    const auto recording = ProgramStream::open (ProgramStream::kRecord);
    ASSERT_TRUE (recording != nullptr && recording->allocate (2, 256, 8192));
    recording->start();

    // The search for updates only puts the load off and ends well, while an image that was asked
    // for by name counts as failed.
    EXPECT_EQ (run ({ "-q", "-fw" }), 0);
    EXPECT_TRUE (said.contains ("A program is recording")) << said;
    EXPECT_EQ (run ({ "-q", image }), 255);
    EXPECT_TRUE (said.contains ("(Error -68)")) << said;
    EXPECT_FALSE (hasImage (driver));

    recording->stop();
    EXPECT_TRUE (eventually ([] { return ! SoundCardUse::read().isRecording; })); // a moment later
    // The same command now loads the image, so the attempt during the recording wasn't noted as
    // declined.
    EXPECT_EQ (run ({ "-q", "-fw" }), 0) << said;
    EXPECT_TRUE (hasImage (driver));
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
    ASSERT_TRUE (isThere());
    // Nothing has been loaded yet, so the image found below must come from the later launch.
    EXPECT_FALSE (hasImage (driver));
    EXPECT_EQ (run ({ "-q", image }), 0);
    EXPECT_TRUE (hasImage (driver));
    EXPECT_TRUE (said.contains ("power off the external ZTK device")) << said;
    EXPECT_TRUE (meter.isRunning());
    EXPECT_EQ (run ({ "-quit" }), 0);
    // The program has to end by itself after "-quit", which came from another process.
    EXPECT_TRUE (meter.endsWell());
}

TEST_F (MeterCommandLine, LaunchesThatComeTogetherAreAllCarriedOut)
{
    const auto broken = home().getChildFile ("broken.ztk");
    broken.replaceWithText ("a download that has ended early");
    const auto one = makePackage ("one").write (home().getChildFile ("one.ztk")).getFullPathName(),
               two = makePackage ("two", "Spring").write (home().getChildFile ("two.ztk")).getFullPathName();
    // Starts three launches before it waits for any of them. The broken package in the middle must
    // fail alone, and each launch must get its own message and code.
    const auto check = [&]
    {
        Run first ({ "-q", one }), second ({ "-q", broken.getFullPathName() }), third ({ "-q", two });
        EXPECT_EQ (first.end (said), 0) << said;
        EXPECT_TRUE (said.contains ("Plugin Update Complete.")) << said;
        EXPECT_EQ (second.end (said), 255) << said;
        EXPECT_TRUE (said.contains ("Unable to Install Plugin")) << said;
        EXPECT_EQ (third.end (said), 0) << said;
        for (const auto* kept : { "Dist/Tube.ztk", "Dist/Spring.ztk" })
            EXPECT_TRUE (inSupport (kept).deleteFile()) << kept;
    };
    check(); // the first launch is the program

    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display here";
    ChildProgram meter;
    meter.start ("ztk-meter", { "-b" });
    ASSERT_TRUE (isThere());
    // The same again, but now all three find a program that is already running.
    check();

    // A question that nobody answers holds up who comes after it, but not who only wants the window.
    Run unanswered ({ one });
    // The question must be open before the next launch starts, or the two could change places.
    ASSERT_TRUE (opens (packageQuestion));
    Run waiting ({ "-q", two });
    EXPECT_EQ (run ({}), 0);
    // check() has cleared this file away, so its absence means that the waiting launch hasn't had
    // its turn.
    EXPECT_FALSE (inSupport ("Dist/Spring.ztk").exists());
    meter.kill();
    // The launch lives longer than the program that worked for it, and has to notice that and
    // report a failure.
    EXPECT_EQ (unanswered.end (said), 255);
    EXPECT_TRUE (said.contains ("ended before this was done")) << said;
    waiting.kill();
}

/** A double click on a download must not be enough to have the mixer run it. */
TEST_F (MeterCommandLine, APackageIsOnlyInstalledWhenItsUserSaysSo)
{
    const auto package = makePackage ("one").write (home().getChildFile ("one.ztk")).getFullPathName();
    // Without a display there is nobody to ask, and without "-q" nobody has agreed, so the package
    // is refused.
    EXPECT_EQ (run ({ package }), 255);
    EXPECT_TRUE (said.contains ("nobody can be asked")) << said;
    EXPECT_FALSE (inSupport ("Dist/Tube.ztk").exists());

    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display here";
    constexpr int key = ZTPanel::keyWidth + ZTPanel::gap;
    // Refusal comes first, because the package installed by the second round would spoil the check
    // that no file is there.
    for (const bool agrees : { false, true })
    {
        Run opened ({ package });
        ASSERT_TRUE (opens (packageQuestion));
        const auto question = window (packageQuestion);
        // The answer that Return gives is at the right. A window that has just opened may not hear the first click.
        const auto answer = [&]
        {
            // Aims at the middle of a key in the bottom row: half a step from the right edge to
            // refuse, one whole step further left to agree.
            ScreenHand().click (question.x + question.width - key / 2 - (agrees ? key : 0),
                                question.y + question.height - ZTPanel::keyHeight / 2);
            runFor (200);
            return window (packageQuestion).width == 0;
        };
        // Clicks again until the question is gone, which makes up for a first click that wasn't
        // heard.
        EXPECT_TRUE (eventually (answer));
        if (agrees)
            EXPECT_TRUE (opens ("ZTK Updater"));
        else
            EXPECT_EQ (opened.end (said), 255) << said;
        EXPECT_EQ (inSupport ("Dist/Tube.ztk").exists(), agrees);
        // After agreement the updater's window keeps the program open, so it has to be ended here.
        opened.kill();
    }
}

TEST_F (MeterCommandLine, WhoWantsTheWindowGetsItAfterACommandLineThatEnds)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display here";

    // Its message is answered by the one that ends it.
    const auto settings = home().getChildFile ("studio.reg");
    settings.replaceWithText (
        "REGEDIT4\n[HKEY_LOCAL_MACHINE\\Software\\Zentara Audio\\Brannic Plugins]\n\"a\"=dword:1");
    Run import ({ settings.getFullPathName() });
    ASSERT_TRUE (opens ("Reg File Loaded"));
    ChildProgram window;
    window.start ("ztk-meter", {});
    // Gives the second launch time to reach the first, which is still held by its message.
    // Otherwise "-quit" could overtake it.
    std::this_thread::sleep_for (std::chrono::milliseconds (500));
    EXPECT_EQ (run ({ "-quit" }), 0);
    EXPECT_EQ (import.end (said), 0) << said;
    // The first program has ended, so this socket must belong to the launch that wanted the
    // window.
    EXPECT_TRUE (isThere());
    EXPECT_TRUE (window.isRunning());
    EXPECT_TRUE (window.stop());
}
} // namespace
