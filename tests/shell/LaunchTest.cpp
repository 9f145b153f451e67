// How the program starts, hears of later launches and ends.

#include "support/DriverProcess.h"
#include "support/EngineProcess.h"
#include "support/HiddenDisplay.h"
#include "support/PrivateHome.h"

#include <fcntl.h>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/syscall.h>

namespace
{
// A file that is missing or can't be read gives an empty string, so callers can poll for one that
// is yet to be written.
std::string contentOf (const std::filesystem::path& file)
{
    std::ifstream stream (file);
    return { std::istreambuf_iterator<char> (stream), {} };
}

class Launch : public testing::Test
{
protected:
    /** True when the launch ended without a failure. */
    bool launch (const std::vector<std::string>& arguments)
    {
        // Runs the program a second time beside the engine and judges it by how that process ends,
        // not by what the engine does with the request.
        ChildProgram later;
        later.start ("zt-mixer-engine", arguments);
        return later.endsWell();
    }

    // Connects anew at each call. It tells that something answers at the port, not which process
    // does.
    bool isServing() const { return MixerClient (engine.getPort()).isOpen(); }

    // Members are destroyed in reverse order, so the engine and the driver go before the home they
    // work in.
    const PrivateHome home;
    DriverProcess driver;
    EngineProcess engine;
};

TEST_F (Launch, TakesThePlaceOfAnInstanceThatEnds)
{
    // The qualified name picks ChildProgram's start, which takes the program and its arguments as
    // they are given here.
    engine.ChildProgram::start ("zt-mixer-engine", { "-silent" });
    ASSERT_TRUE (eventually ([&] { return isServing(); }));

    // It ends while the next launch already talks to it. Its first thread hears both, so it hears them in order.
    ::kill (engine.id(), SIGSTOP);
    ::syscall (SYS_tgkill, engine.id(), engine.id(), SIGTERM);
    // The engine is stopped with SIGTERM pending for its first thread, whose id equals that of the
    // process. The new launch thus meets an instance that is there but silent, and the pause lets
    // it get in touch before SIGCONT wakes the engine to its end.
    ChildProgram next;
    next.start ("zt-mixer-engine", { "-silent" });
    std::this_thread::sleep_for (std::chrono::milliseconds (700));
    ::kill (engine.id(), SIGCONT);

    EXPECT_TRUE (engine.endsWell());
    // The old engine is gone by now, so an answer can only come from the new one. If that has
    // ended instead, the wait stops early and the next line reports it.
    EXPECT_TRUE (eventually ([&] { return isServing() || ! next.isRunning(); }));
    EXPECT_TRUE (next.stop());
}

// With the engine frozen, a launch that needed its answer couldn't end. Help, version, a misspelt
// option and a missing session must all be settled by the new process alone.
TEST_F (Launch, AnswersQuestionsAndMistakesAtOnce)
{
    engine.ChildProgram::start ("zt-mixer-engine", { "-silent" });
    ASSERT_TRUE (eventually ([&] { return isServing(); }));
    ::kill (engine.id(), SIGSTOP); // nobody needs it for that

    EXPECT_TRUE (launch ({ "--help" }));
    EXPECT_TRUE (launch ({ "--version" }));
    EXPECT_FALSE (launch ({ "-slient" }));
    EXPECT_FALSE (launch ({ "No such session.ztkmix" }));
    ::kill (engine.id(), SIGCONT);
}

TEST_F (Launch, HandsTestCommandsOverAsTheyStand)
{
    const std::filesystem::path folder = std::getenv ("HOME");
    // Child processes inherit this folder, so the bare file names below mean the same to them as
    // to the test.
    std::filesystem::current_path (folder);
    std::ofstream ("notes.txt") << "mine";
    std::ofstream ("GetParams") << "a file of that name changes nothing";
    engine.ChildProgram::start ("zt-mixer-engine", { "-silent" });
    ASSERT_TRUE (eventually ([&] { return isServing(); }));

    // The launch ends well even though the engine refuses the path: its result tells of the
    // handing over, not of the command. That nothing was written shows in the last check, where
    // the notes are unchanged.
    EXPECT_TRUE (launch ({ "-test", "GetParams", "notes.txt" })) << "not a full path, so refused";
    EXPECT_TRUE (launch ({ "-test", "GetParams", folder / "the report.txt" }));
    // The engine writes the report in its own time, so the file is polled. The leading newline
    // asks for the word at the start of a line.
    EXPECT_TRUE (eventually (
        [&] { return contentOf ("the report.txt").find ("\nsamplerate ") != std::string::npos; }));
    EXPECT_EQ (contentOf ("notes.txt"), "mine");
}

TEST_F (Launch, OpensSessionsWhateverTheirNames)
{
    const std::filesystem::path folder = std::getenv ("HOME");
    std::filesystem::current_path (folder);
    engine.ChildProgram::start ("zt-mixer-engine", { "-silent" });
    ASSERT_TRUE (eventually ([&] { return isServing(); }));
    MixerClient client (engine.getPort());
    // One real session is saved and then searched for below the home, as the test doesn't know its
    // folder. Its copies differ in nothing but their names.
    ASSERT_EQ (client.ask ("post /SaveSessionAs {\"name\": \"Take.ztkmix\"}"), "{}");
    std::filesystem::path saved;
    for (const auto& entry : std::filesystem::recursive_directory_iterator (folder))
        if (entry.path().filename() == "Take.ztkmix")
            saved = entry.path();

    for (const std::string name : { "Take 2", "'Live' take", "Two\twords", "\u591c \u00dcbung" })
    {
        std::filesystem::copy_file (saved, folder / (name + ".ztkmix"));
        EXPECT_TRUE (launch ({ name + ".ztkmix" }));
        // Only the last four bytes and the closing quote are looked for, such as ords" for the
        // name with a tab. They are plain letters, digits or spaces in all four names, so it
        // doesn't matter how the answer escapes the rest.
        const auto end = name.substr (name.size() - 4) + "\"";
        EXPECT_TRUE (eventually ([&] { return client.get ("/Session").find (end) != std::string::npos; },
                                 std::chrono::seconds (10)))
            << name;
    }
}

TEST_F (Launch, SurvivesTheReaderOfItsMessages)
{
    ::unsetenv ("DISPLAY");
    int ends[2];
    ASSERT_EQ (::pipe2 (ends, O_CLOEXEC), 0);
    // Keeps the real error stream while the engine is started with a pipe in its place. The pipe's
    // reading end is closed and, with O_CLOEXEC, isn't inherited either, so whatever the engine
    // writes there fails. Afterwards the test gets its own stream back.
    const int messages = ::dup (STDERR_FILENO);
    ::dup2 (ends[1], STDERR_FILENO);
    ::close (ends[0]);
    ::close (ends[1]);
    engine.ChildProgram::start ("zt-mixer-engine", { "-silent" });
    ::dup2 (messages, STDERR_FILENO);
    ::close (messages);

    EXPECT_TRUE (eventually ([&] { return isServing() || ! engine.isRunning(); }));
    EXPECT_FALSE (launch ({})) << "there is no display for a window";
    EXPECT_TRUE (engine.stop());
}

TEST_F (Launch, EndsWellWhileAWindowWaits)
{
    auto& display = HiddenDisplay::get();
    if (! display.isRunning())
        GTEST_SKIP() << "no display here";
    ASSERT_TRUE (driver.start());

    // The window that waits for the unit opens at some moment after the start.
    for (const int milliseconds : { 0, 50, 150, 300 })
    {
        engine.ChildProgram::start ("zt-mixer-engine", {});
        ASSERT_TRUE (eventually ([&] { return isServing(); }));
        std::this_thread::sleep_for (std::chrono::milliseconds (milliseconds));
        EXPECT_TRUE (engine.stop()) << "after " << milliseconds << " ms";
    }
}

/** With a graphics card, the thread that draws often notices first. */
class LaunchOnDisplay : public Launch, public testing::WithParamInterface<const char*>
{
protected:
    // Linux keeps each thread's name in its comm file, followed by a newline, and cuts it to 15
    // characters. The name asked for below has exactly 15, so it can be compared whole.
    static bool hasThread (int program, const std::string& name)
    {
        for (const auto& thread :
             std::filesystem::directory_iterator ("/proc/" + std::to_string (program) + "/task"))
            if (contentOf (thread.path() / "comm") == name + "\n")
                return true;
        return false;
    }
};
// The parameter is the value of ZT_NO_OPENGL, so "1" is the run without the card and "0" the one
// with it.
INSTANTIATE_TEST_SUITE_P (WithoutCard, LaunchOnDisplay, testing::Values ("1"));
INSTANTIATE_TEST_SUITE_P (WithCard, LaunchOnDisplay, testing::Values ("0"));

TEST_P (LaunchOnDisplay, KeepsMixAndWindowsWhenTheDisplayGoes)
{
    auto& display = HiddenDisplay::get();
    if (! display.isRunning())
        GTEST_SKIP() << "no display here";
    ::setenv ("ZT_NO_OPENGL", GetParam(), 1);
    const std::string fader = "/devices/0/inputs/0/FaderLevel";
    engine.ChildProgram::start ("zt-mixer-engine", { "-silent" });
    ASSERT_TRUE (eventually ([&] { return isServing(); }));
    // The engine was started silently. This second launch, without arguments, is what asks it for
    // its windows.
    EXPECT_TRUE (launch ({}));
    EXPECT_EQ (MixerClient (engine.getPort()).set (fader, "-7.5"), "-7.5");
    // Drawing with the card counts only once its thread exists. Without this wait the display
    // could go before that, and the run would test the same as the other one.
    if (*GetParam() == '0' && ! eventually ([&] { return hasThread (engine.id(), "OpenGL Renderer"); }))
        GTEST_SKIP() << "no OpenGL here";

    // From here nobody stops the engine: it must notice the loss itself, end without a failure and
    // write down its windows. The next start, again without windows, shows that the mix was kept
    // too.
    display.kill();
    EXPECT_TRUE (engine.endsWell());
    EXPECT_NE (contentOf (std::filesystem::path (std::getenv ("XDG_CONFIG_HOME")) / "Zentara Audio"
                          / "ZT Rack Vidurev.ini")
                   .find ("name=\"Windows\""),
               std::string::npos);
    ::unsetenv ("DISPLAY");
    engine.ChildProgram::start ("zt-mixer-engine", { "-silent" });
    ASSERT_TRUE (eventually ([&] { return isServing(); }));
    EXPECT_EQ (MixerClient (engine.getPort()).get (fader), "-7.5");
}
} // namespace
