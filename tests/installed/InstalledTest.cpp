// The installed form: everything is found there, and nothing in the folder that it was built in.

#include "installed/Installation.h"
#include "meter/FirmwareFile.h"
#include "support/DriverProcess.h"
#include "support/EngineProcess.h"

#include <fstream>

namespace
{
/** The files of the build folder that a running program uses. */
std::string filesOfBuild (pid_t process)
{
    std::string found;
    // The kernel lists every file mapped into the process here, its libraries included. The slash
    // after the folder keeps out others whose names merely begin alike. An empty result means that
    // nothing came from the build.
    std::ifstream maps ("/proc/" + std::to_string (process) + "/maps");
    for (std::string line; std::getline (maps, line);)
        if (line.find (BinFolder() + "/") != std::string::npos)
            found += line + "\n";
    return found;
}

// A file that can't be read gives an empty text, so a search in it simply finds nothing.
juce::String textOf (const std::string& file) { return juce::File (juce::String (file)).loadFileAsString(); }
} // namespace

TEST_F (Installation, RunsByItself)
{
    ::setenv ("DISPLAY", "", 1);
    DriverProcess driver;
    EngineProcess engine;
    // Has to be set before start(), so that the installed programs run.
    driver.programFolder = engine.programFolder = prefix() + "/bin";
    ASSERT_TRUE (driver.start());
    ASSERT_TRUE (engine.start());
    EXPECT_EQ (filesOfBuild (driver.id()), "");
    EXPECT_EQ (filesOfBuild (engine.id()), "");
    EXPECT_TRUE (engine.stop());

    for (const char* program : { "ztk-updater", "ztk-meter", "zt-coreaudio-panel", "zt-licence" })
    {
        juce::ChildProcess libraries;
        // These are not started: ldd names the libraries that each would load, and shows a missing
        // one as "not found".
        libraries.start (juce::StringArray{ "ldd", juce::String (prefix() + "/bin/" + program) });
        const auto list = libraries.readAllProcessOutput();
        EXPECT_FALSE (list.contains ("not found") || list.contains (juce::String (BinFolder())))
            << program << list;
    }
}

/** For a user without a home folder and a display, too. */
TEST_F (Installation, EveryProgramSaysWhatItUnderstands)
{
    int numPrograms = 0;
    for (const auto& program : std::filesystem::directory_iterator (prefix() + "/bin"))
    {
        const juce::String name (program.path().filename().string());
        ++numPrograms;
        for (const auto& [question, answer] :
             { std::make_pair (juce::String ("--help"), "Usage: " + name), { "--version", " 9." } })
        {
            juce::ChildProcess asked;
            // env -i starts the program with an empty environment, so neither HOME nor DISPLAY is
            // set.
            asked.start (juce::StringArray{ "env", "-i", juce::String (program.path().string()), question });
            const auto said = asked.readAllProcessOutput();
            EXPECT_TRUE (asked.waitForProcessToFinish (10000));
            EXPECT_EQ (asked.getExitCode(), 0u) << name << said;
            EXPECT_TRUE (said.contains (answer)) << name << said;
        }
    }
    // Without this an empty folder would pass.
    EXPECT_GE (numPrograms, 7);
}

/** As after an update: the mix is as it was, although a session was named at the start, and nobody reads the environment. */
TEST_F (Installation, StartsDriverAndMixerAgainAsTheyWere)
{
    ::setenv ("DISPLAY", "", 1);
    ::setenv ("ZT_TEST_SECRET", "nobody-elses-business", 1);
    const auto script = prefix() + "/lib/zentara-audio/running-programs";
    const std::string level = "/devices/0/inputs/0/FaderLevel", session = "/Session";
    DriverProcess driver;
    EngineProcess engine;
    driver.programFolder = engine.programFolder = prefix() + "/bin";
    // Each attempt makes a new client, so the question can be repeated while the engine is away
    // during its restart.
    const auto says = [&] (const std::string& path, const std::string& value)
    { return eventually ([&] { return MixerClient (engine.getPort()).get (path) == value; }); };

    ASSERT_TRUE (driver.start());
    ASSERT_TRUE (engine.start());
    // The session is saved, and the engine stopped, only to get a file that the next start can
    // name.
    MixerClient (engine.getPort()).ask ("post /SaveSessionAs {\"name\": \"Evening\"}");
    ASSERT_TRUE (engine.stop());
    const auto file = juce::File (juce::String (ZTFolders::home()))
                          .findChildFiles (juce::File::findFiles, true, "Evening.*");
    ASSERT_EQ (file.size(), 1);
    // The cast reaches the start() of the base class, which takes the program and its arguments.
    static_cast<ChildProgram&> (engine).start ("zt-mixer-engine",
                                               { "-silent", file[0].getFullPathName().toStdString() });
    ASSERT_TRUE (says (session, "\"Evening\""));
    // Set after the session was loaded and not saved by the test, so this value tells the mix at
    // the restart from the one in the file.
    ASSERT_EQ (MixerClient (engine.getPort()).set (level, "-11.0"), "-11.0");

    EXPECT_EQ (std::system (("\"" + script + "\" restart").c_str()), 0);
    // The processes that the test started have ended. The new ones are no children of it, and are
    // reached through the port.
    EXPECT_FALSE (driver.isRunning() || engine.isRunning());
    EXPECT_TRUE (says ("/devices/0/DeviceOnline", "true"));
    EXPECT_TRUE (says (level, "-11.0"));
    // Command lines can be read by other users on a usual system, so no value from the environment
    // may turn up in one.
    for (const auto& process : std::filesystem::directory_iterator ("/proc"))
        EXPECT_FALSE (textOf (process.path().string() + "/cmdline").contains ("elses-business"))
            << process.path();

    EXPECT_EQ (std::system (("\"" + script + "\" stop").c_str()), 0);
    // Nobody answers any more, which gives an empty text.
    EXPECT_EQ (MixerClient (engine.getPort()).get (level), "");
}

/** The meter would say that it has failed, while the unit still writes. */
TEST_F (Installation, NoUpdateEndsTheDriverWhileAUnitWritesItsFirmware)
{
    ::setenv ("DISPLAY", "", 1);
    const auto script = prefix() + "/lib/zentara-audio/running-programs";
    const auto image =
        FirmwareFile{ 9, 0x0A000000 }.writeTo (juce::File (juce::String (root())).getChildFile ("new.bin"));
    DriverProcess driver;
    ChildProgram meter;
    driver.programFolder = meter.programFolder = prefix() + "/bin";
    ASSERT_TRUE (driver.start());
    driver.control ("freeze 00A1B2C3 0");
    meter.start ("ztk-meter", { "-q", image.getFullPathName().toStdString() });
    // Wait until the meter has mapped the buffer; before that, the script might run without a
    // meter at work.
    ASSERT_TRUE (eventually (
        [&] { return textOf ("/proc/" + std::to_string (meter.id()) + "/maps").contains ("ztk2-buffer"); }));

    // The script reports success, yet leaves the driver running.
    EXPECT_EQ (std::system (("\"" + script + "\" restart").c_str()), 0);
    EXPECT_TRUE (driver.isRunning());
    // Only now can the meter finish, and it must do so without an error.
    driver.control ("thaw 00A1B2C3 0");
    EXPECT_TRUE (meter.endsWell());
}

/** Two users are logged in: other programs find the same mixer as before, whichever starts sooner. */
TEST_F (Installation, ThePortStaysWithItsMixer)
{
    ::setenv ("DISPLAY", "", 1);
    ::setenv ("ZTK2_SOCKET", "/nowhere", 1);
    const std::string name = "/devices/0/inputs/0/Name",
                      script = prefix() + "/lib/zentara-audio/running-programs";
    EngineProcess first, second;
    first.programFolder = second.programFolder = prefix() + "/bin";
    // The variables are set in the test itself and inherited by the engine. They stay set, so
    // after the second call the script runs as "berta" too. The control pipe in the user's folder
    // shows that the engine is up.
    const auto startAs = [] (EngineProcess& engine, const std::string& user)
    {
        const auto home = root() + "/" + user;
        std::filesystem::create_directories (home);
        for (const auto* variable : { "HOME", "XDG_RUNTIME_DIR", "XDG_CONFIG_HOME", "XDG_DOCUMENTS_DIR" })
            ::setenv (variable, home.c_str(), 1);
        static_cast<ChildProgram&> (engine).start ("zt-mixer-engine", { "-silent" });
        return eventually (
            [&]
            { return std::filesystem::exists (home + "/zentara-audio/ZTPipeServerControlConnection_in"); });
    };
    const auto says = [&] (const std::string& text)
    { return eventually ([&] { return MixerClient (second.getPort()).get (name) == text; }); };

    // so that the second one gets it
    juce::StreamingSocket taken;
    // While this socket holds the port of the second engine, the first one has to do without it.
    ASSERT_TRUE (taken.createListener (second.getPort()));
    ASSERT_TRUE (startAs (first, "anna"));
    ::kill (first.id(), SIGSTOP);
    // The first engine is halted by now and can't take the port that becomes free here.
    taken.close();
    ASSERT_TRUE (startAs (second, "berta"));
    ASSERT_TRUE (says ("\"ANALOG 1\""));
    ::kill (first.id(), SIGCONT);
    // A name that only this mixer has: if the two changed ports at the restart, the other name
    // would answer.
    ASSERT_EQ (MixerClient (second.getPort()).set (name, "\"Berta's\""), "\"Berta's\"");

    EXPECT_EQ (std::system (("\"" + script + "\" restart").c_str()), 0);
    EXPECT_TRUE (says ("\"Berta's\""));
    EXPECT_EQ (std::system (("\"" + script + "\" stop").c_str()), 0);
}

TEST_F (Installation, NamesTheFilesWhereTheyWillBe)
{
    // The paths must be those of the final place, without the root that DESTDIR put in front.
    EXPECT_TRUE (textOf (prefix() + "/share/applications/ztk-meter.desktop")
                     .contains ("Exec=/usr/local/bin/ztk-meter -clicked %f"));
    EXPECT_TRUE (textOf (prefix() + "/lib/systemd/user/default.target.wants/ztk2-system.service")
                     .contains ("ExecStart=\"/usr/local/bin/ztk2-system\""));
    EXPECT_TRUE (textOf (prefix() + "/share/alsa/alsa.conf.d/60-corvane.conf")
                     .contains ("\"/usr/local/lib/zentara-audio/"));
    EXPECT_TRUE (textOf (prefix() + "/share/Zentara Audio/Documentation/architecture.md").isNotEmpty());
}

/** An empty entry is the folder in which a program was started: a project that was downloaded, with a library of its own. */
TEST_F (Installation, NothingLooksForLibrariesWhereItWasStarted)
{
    int numFiles = 0;
    for (const auto& folder : { buildFolder() + "/bin", buildFolder() + "/share", prefix() })
        for (const auto& file : std::filesystem::recursive_directory_iterator (folder))
        {
            char start[4] = {};
            std::ifstream (file.path()).read (start, sizeof (start));
            // Only ELF files have such a section to read. A folder or a shorter file leaves zeros
            // in the buffer and is passed over.
            if (std::string (start, sizeof (start)) != "\177ELF")
                continue;
            juce::ChildProcess reader;
            reader.start (juce::StringArray{ "readelf", "-d", juce::String (file.path().string()) });
            // "path: [" fits both forms that readelf prints, rpath and runpath. Without either the
            // list is empty and the file passes.
            const auto list = reader.readAllProcessOutput().fromFirstOccurrenceOf ("path: [", false, false);
            // With a colon at both ends, an empty entry shows as "::" wherever it stands: "/a:"
            // becomes ":/a::", while "/a:/b" becomes ":/a:/b:".
            const auto path = ":" + list.upToFirstOccurrenceOf ("]", false, false) + ":";
            EXPECT_FALSE (list.isNotEmpty() && path.contains ("::")) << file.path() << path;
            ++numFiles;
        }
    // Makes sure that the search did come across programs and libraries.
    EXPECT_GT (numFiles, 20);
}
