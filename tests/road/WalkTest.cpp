// A random walk over everything that the console shows, while units come and go, the driver dies and sessions load. It goes
// for $ZT_WALK_SECONDS from $ZT_WALK_SEED on, over the windows of two consoles with ZT_WALK_CONSOLES=2, of which the first
// begins with $ZT_WALK_WINDOWS.

#include "platform/app/ZTSafeParser.h"
#include "platform/app/ZTSettingsFile.h"
#include "platform/ZTFolders.h"
#include "road/RandomHand.h"
#include "road/RunningSystem.h"
#include "support/HiddenDisplay.h"
#include "support/SameValue.h"

#include <deque>
#include <filesystem>
#include <optional>

namespace
{
int numberFrom (const char* variable, int otherwise)
{
    const auto* text = std::getenv (variable);
    return text != nullptr ? std::atoi (text) : otherwise;
}

/** Meters never rest, and announcements have no value that lasts. */
bool lasts (const std::string& path)
{
    for (const std::string name : { "MeterLevel", "MeterPeakLevel", "MeterPulse", "ListChanged" })
        if (path.find (name) != std::string::npos)
            return false;
    return true;
}

class Walk : public RunningSystem
{
protected:
    static constexpr int stepsBetweenChecks = 400;

    void SetUp() override
    {
        if (! HiddenDisplay::get().isRunning())
            GTEST_SKIP() << "no display here";

        hand.emplace (seed);
        ::unsetenv ("ZTK_INSTALL_SUPPORT"); // with the plug-ins that come with the programs
        ::setenv ("ZT_AUTOMATION_PORT", std::to_string (automationPort).c_str(), 1);
        if (const int numWindows = numberFrom ("ZT_WALK_WINDOWS", 1); numWindows > 1)
            arrangeWindows (numWindows);
        RunningSystem::SetUp();
        openConsole();
        if (numberFrom ("ZT_WALK_CONSOLES", 1) > 1)
            openSecondConsole();
    }

    /** As on another machine: a program with a home of its own and without units. */
    void openSecondConsole()
    {
        const auto home = std::string (std::getenv ("HOME")) + "/second";
        std::filesystem::create_directories (home + "/run");
        std::filesystem::permissions (home + "/run", std::filesystem::perms::owner_all);
        const std::pair<const char*, std::string> variables[] = {
            { "HOME", home },
            { "XDG_RUNTIME_DIR", home + "/run" },
            { "XDG_CONFIG_HOME", home + "/config" },
            { "XDG_DATA_HOME", home + "/data" },
            { "ZTK2_SOCKET", home + "/nobody" },
            { "ZT_MIXER_SERVER", "127.0.0.1:" + std::to_string (engine.getPort()) },
            { "ZT_MIXER_PORT", std::to_string (engine.getPort() - 6000) },
            { "ZT_AUTOMATION_PORT", std::to_string (automationPort - 1) },
        };

        std::vector<std::pair<const char*, std::optional<std::string>>> before;
        for (const auto& [name, value] : variables)
        {
            const auto* present = std::getenv (name);
            before.emplace_back (name,
                                 present != nullptr ? std::optional<std::string> (present) : std::nullopt);
            ::setenv (name, value.c_str(), 1);
        }

        second.start ("zt-mixer-engine", { "-console" });
        EXPECT_TRUE (eventually ([this] { return MixerClient (automationPort - 1).isOpen(); }));
        for (const auto& [name, value] : before)
            value ? ::setenv (name, value->c_str(), 1) : ::unsetenv (name);
    }

    /** As somebody has left them. The last one shows plug-ins in itself, not in windows of their own. */
    static void arrangeWindows (int count)
    {
        juce::StringArray windows;
        for (int i = 1; i <= count; ++i)
            windows.add (R"({"bounds": ")" + juce::String (60 * i) + " " + juce::String (40 * i)
                         + R"( 960 800", "data": {"UseSingleWindow": )" + (i == count ? "true" : "false")
                         + "}}");
        ZTSettingsFile file (juce::File (juce::String (ZTFolders::preferences() + "/ZT Rack Vidurev.ini")));
        file.setValue ("Windows", "[" + windows.joinIntoString (", ") + "]");
    }

    /** A second launch does it. */
    void openConsole()
    {
        ChildProgram launch;
        launch.start ("zt-mixer-engine", {});
        ASSERT_TRUE (launch.endsWell());
        ASSERT_TRUE (eventually ([&] { return hand->seesWindows(); }));
    }

    void note (const std::string& event)
    {
        last.push_back (event);
        if (last.size() > 60)
            last.pop_front();
    }

    std::string story() const
    {
        std::string text = "seed " + std::to_string (seed) + ", step " + std::to_string (step) + "; last:\n";
        for (const auto& event : last)
            text += "  " + event + "\n";
        return text;
    }

    /** What happens around the person at the console. */
    std::string happen()
    {
        MixerClient other (engine.getPort());
        const auto session = "Walk " + std::to_string (hand->roll (3));
        const auto level = std::to_string (-hand->roll (60)) + ".0";
        const auto guest = hand->roll (2) == 0 ? "b1b2b3" : "c1c2c3";
        switch (hand->roll (10))
        {
            case 0:
                driver.control ("unplug " + card);
                return "the unit is pulled out";
            case 1:
            case 2:
                driver.control ("plug corvane " + card);
                return "the unit is there";
            case 3:
                driver.control (std::string ("plug corvane ") + guest);
                return std::string ("unit ") + guest + " comes";
            case 4:
                driver.control (std::string ("unplug ") + guest);
                return std::string ("unit ") + guest + " goes";
            case 5:
                driver.kill();
                driver.start();
                return "the driver dies and comes back";
            case 6:
                other.ask ("post /SaveSessionAs {\"name\": \"" + session + ".ztkmix\"}");
                return "somebody saves " + session;
            case 7:
                other.set ("/Session", "\"" + session + "\"");
                return "somebody loads " + session;
            case 8:
                other.set ("/SampleRate", hand->roll (2) == 0 ? "44100" : "96000");
                return "the sample rate changes";
            default:
                other.set ("/devices/0/inputs/" + std::to_string (hand->roll (12)) + "/FaderLevel", level);
                return "somebody moves a fader to " + level;
        }
    }

    /** The engine may have been asked to end; then it has to end well, and starts anew. */
    void keepGoing()
    {
        if (! engine.isRunning())
        {
            ASSERT_TRUE (engine.endsWell()) << "the engine died; " << story();
            note ("a new start");
            ASSERT_TRUE (engine.start()) << story();
        }
        if (! hand->seesWindows())
            openConsole();
    }

    /** Where the console believes something else than the mixer says. */
    std::vector<std::string> findDifferences()
    {
        auto all = findDifferences (automationPort);
        if (second.isRunning())
            for (const auto& difference : findDifferences (automationPort - 1))
                all.push_back ("second console: " + difference);
        return all;
    }

    std::vector<std::string> findDifferences (int consolePort)
    {
        MixerClient console (consolePort), mixer (engine.getPort());
        console.send ("post / {\"command\": \"copies\"}");
        const auto told = console.next();
        const auto copies = ZTSafeParser::parseJson (juce::String::fromUTF8 (told.c_str()))["data"];
        std::vector<std::string> differences;
        if (copies.size() == 0)
            return { "the console knows nothing: " + told.substr (0, 200) };

        std::string questions;
        for (const auto& entry : *copies.getArray())
            questions += "get " + entry[0].toString().toStdString() + '\0';
        mixer.sendBytes (questions);

        for (const auto& entry : *copies.getArray())
        {
            const auto path = entry[0].toString().toStdString();
            const auto answer = ZTSafeParser::parseJson (juce::String::fromUTF8 (mixer.next().c_str()));
            if (answer["path"] != entry[0])
                return { "no answer to " + path + ", but "
                         + juce::JSON::toString (answer, true).toStdString() };

            if (lasts (path) && answer.hasProperty ("data") && ! isSameValue (entry[1], answer["data"]))
                differences.push_back (path + ": " + juce::JSON::toString (entry[1], true).toStdString()
                                       + " here, " + juce::JSON::toString (answer["data"], true).toStdString()
                                       + " there");
        }
        return differences;
    }

    static std::vector<std::string> inBoth (std::vector<std::string> some, std::vector<std::string> others)
    {
        std::vector<std::string> common;
        std::sort (some.begin(), some.end());
        std::sort (others.begin(), others.end());
        std::set_intersection (some.begin(), some.end(), others.begin(), others.end(),
                               std::back_inserter (common));
        return common;
    }

    static std::string firstOf (const std::vector<std::string>& differences)
    {
        std::string text;
        for (size_t i = 0; i < differences.size() && i < 20; ++i)
            text += differences[i] + "\n  ";
        return text;
    }

    void expectAgreement()
    {
        hand->rest();
        note ("a rest");
        driver.control ("plug corvane " + card);
        keepGoing();
        EXPECT_TRUE (eventually ([&]
                                 { return MixerClient (engine.getPort()).get ("/UndoRecording") == "false"; },
                                 std::chrono::seconds (10)))
            << "undo goes on recording; " << story();

        // a clip light may change between the two questions, so only what stays different counts
        auto differences = findDifferences();
        const auto isSame = [&]
        {
            std::this_thread::sleep_for (
                std::chrono::milliseconds (500)); // for the last changes, and not to keep them busy
            return (differences = inBoth (differences, findDifferences())).empty();
        };
        EXPECT_TRUE (eventually (isSame))
            << differences.size() << " differences, at first\n  " << firstOf (differences) << story();
    }

    const unsigned seed = (unsigned) numberFrom ("ZT_WALK_SEED", 1);
    const int automationPort = engine.getPort() - 12000; ///< no other test's mixer has it
    ChildProgram second;                                 ///< only with two consoles
    std::optional<RandomHand> hand;                      ///< it needs the display
    int step = 0;
    std::deque<std::string> last;
};

TEST_F (Walk, LeavesConsoleAndMixerInAgreement)
{
    const auto end =
        std::chrono::steady_clock::now() + std::chrono::seconds (numberFrom ("ZT_WALK_SECONDS", 20));
    std::printf ("seed %u\n", seed);

    while (std::chrono::steady_clock::now() < end && ! HasFailure())
    {
        ++step;
        note (hand->roll (40) == 0 ? happen() : hand->act());
        keepGoing();

        // its answer comes when it has seen to the hand's wish
        MixerClient client (engine.getPort());
        if (engine.isRunning())
            ASSERT_TRUE (! client.get ("/MixerState").empty() || ! engine.isRunning())
                << "no answer; " << story();
        if (step % stepsBetweenChecks == 0)
            expectAgreement();
    }

    expectAgreement();
    std::printf ("%d steps\n", step);
    EXPECT_TRUE (engine.stop()) << story();
}
} // namespace
