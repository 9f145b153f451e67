// A random walk over everything that the console shows, while units come and go, the driver dies and sessions load. Half of the
// time its user types in another program, where no key may get lost. It goes for $ZT_WALK_SECONDS from $ZT_WALK_SEED on, with
// $ZT_WALK_UNITS, over the windows of two consoles with ZT_WALK_CONSOLES=2, of which the first begins with $ZT_WALK_WINDOWS.
// Where scripts work beside them, $ZT_WALK_SCRIPTS in number, everything is undone at the end; with a pause of $ZT_WALK_PAUSE ms
// after each thing that anybody does, the history holds a longer walk. ZT_WALK_DESKTOP=wayland or mutter is GNOME's.

#include "device-info/CZTK2Info.h"
#include "platform/app/ZTSafeParser.h"
#include "platform/app/ZTSettingsFile.h"
#include "platform/ZTFolders.h"
#include "road/CardWitness.h"
#include "road/DSPGuest.h"
#include "road/MixRecord.h"
#include "road/QuestionWatch.h"
#include "road/RandomAsker.h"
#include "road/RandomHand.h"
#include "road/RandomScript.h"
#include "road/RunningSystem.h"
#include "road/Typist.h"
#include "support/HiddenDisplay.h"
#include "support/NumberFrom.h"
#include "support/SameValue.h"

#include <atomic>
#include <deque>
#include <filesystem>
#include <mutex>
#include <optional>

#include "support/WindowManager.h" // its words are macros
#include <X11/keysym.h>

namespace
{
/** Meters never rest, and announcements have no value that lasts. */
bool lasts (const std::string& path)
{
    // A part of the path is enough, so "/devices/0/inputs/3/MeterLevel" is left out of the
    // comparison at whatever depth it lies.
    for (const std::string name : { "MeterLevel", "MeterPeakLevel", "MeterPulse", "ListChanged" })
        if (path.find (name) != std::string::npos)
            return false;
    return true;
}

// Lets a hand with a seeded die work at the real console, with events around it from happen(),
// questions from the asker and spells of typing in another program. After each step the engine has
// to be alive or to have ended well. Now and then everybody rests, and what the console believes
// is compared with what the mixer says. Most methods note what they do, and story() adds the last
// of these notes to a failure.
class Walk : public RunningSystem
{
protected:
    static constexpr int stepsBetweenChecks = 400;

    void SetUp() override
    {
        // Skipping in SetUp() also keeps the body of the test from running, so it may rely on the
        // hand and the questions being there.
        if (! HiddenDisplay::get().isRunning())
            GTEST_SKIP() << "no display here";

        const auto* named = std::getenv ("ZT_WALK_DESKTOP");
        const std::string desktop = named != nullptr ? named : "openbox";
        // A desktop asked for by name has to start. Where none is named, openbox is tried, and
        // without it the walk goes on with no typist.
        const bool isManaged = (hasTypist || named != nullptr) && manager.start (desktop);
        ASSERT_TRUE (isManaged || named == nullptr)
            << desktop << " doesn't start; missing: " << WindowManager::findMissing (desktop);
        // The subclass has chosen in its constructor what the hand must leave alone, which is done
        // by the time SetUp() runs.
        hand.emplace (seed, leaves);
        questions.emplace();
        if (hasTypist && isManaged)
            typist.emplace ([this] (int sides) { return hand->roll (sides); });
        ::unsetenv ("ZTK_INSTALL_SUPPORT"); // with the plug-ins that come with the programs
        ::setenv ("ZT_AUTOMATION_PORT", std::to_string (automationPort).c_str(), 1);
        // The settings have to be in their file before the console opens and reads them.
        if (const int numWindows = numberFrom ("ZT_WALK_WINDOWS", 1); numWindows > 1)
            arrangeWindows (numWindows);
        RunningSystem::SetUp();
        plugMoreUnits();
        if (hasTypist)
            asker.prepare();
        openConsole();
        if (numberFrom ("ZT_WALK_CONSOLES", 1) > 1)
            openSecondConsole();
    }

    void plugMoreUnits()
    {
        for (int unit = 2; unit <= numberFrom ("ZT_WALK_UNITS", 1); ++unit)
        {
            // Six times the same letter: unit 2 is "cccccc" and is awaited at /devices/1. Waiting
            // for one before the next is plugged keeps the units in that order.
            driver.control ("plug corvane " + std::string (6, char ('a' + unit)));
            EXPECT_TRUE (eventually (
                [&]
                {
                    const auto online = "/devices/" + std::to_string (unit - 1) + "/DeviceOnline";
                    return MixerClient (engine.getPort()).get (online) == "true";
                }));
        }
    }

    /** As on another machine: a program with a home of its own and without units. */
    void openSecondConsole()
    {
        const auto home = std::string (std::getenv ("HOME")) + "/second";
        std::filesystem::create_directories (home + "/run");
        // The XDG rules want a runtime folder that its owner alone can enter.
        std::filesystem::permissions (home + "/run", std::filesystem::perms::owner_all);
        const std::pair<const char*, std::string> variables[] = {
            { "HOME", home },
            { "XDG_RUNTIME_DIR", home + "/run" },
            { "XDG_CONFIG_HOME", home + "/config" },
            { "XDG_DATA_HOME", home + "/data" },
            { "ZTK2_SOCKET", home + "/nobody" },
            { "ZT_MIXER_SERVER", "127.0.0.1:" + std::to_string (engine.getPort()) },
            { "ZT_MIXER_PORT", std::to_string (secondAutomationPort - 1) },
            { "ZT_AUTOMATION_PORT", std::to_string (secondAutomationPort) },
        };

        // An optional, because a variable that wasn't set has to be unset again and not left
        // empty. The values are copied, as setenv() may spoil what getenv() has pointed to.
        std::vector<std::pair<const char*, std::optional<std::string>>> before;
        for (const auto& [name, value] : variables)
        {
            const auto* present = std::getenv (name);
            before.emplace_back (name,
                                 present != nullptr ? std::optional<std::string> (present) : std::nullopt);
            ::setenv (name, value.c_str(), 1);
        }

        // The child inherits the environment as it is at this moment, hence the changes around the
        // call.
        second.start ("zt-mixer-engine", { "-console" });
        // It has answered on its port before the old environment returns, and the rest of the test
        // runs with that one.
        EXPECT_TRUE (eventually ([this] { return MixerClient (secondAutomationPort).isOpen(); }));
        for (const auto& [name, value] : before)
            value ? ::setenv (name, value->c_str(), 1) : ::unsetenv (name);
    }

    /** As somebody has left them. The last one shows plug-ins in itself, not in windows of their own. */
    static void arrangeWindows (int count)
    {
        juce::StringArray windows;
        // Each window lies a little further right and down, the third at 180 120, so a part of
        // each stays visible.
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
        // The launched process has to end by itself. The windows belong to the engine that is
        // already running, and they may take a while to appear.
        ASSERT_TRUE (launch.endsWell());
        ASSERT_TRUE (eventually ([&] { return hand->seesWindows(); }));
    }

    void note (const std::string& event)
    {
        const auto now = juce::Time::getCurrentTime();
        const auto time =
            now.formatted ("%H:%M:%S.") + juce::String (now.getMilliseconds()).paddedLeft ('0', 3);
        // Scripts note their deeds from threads of their own, so the list is locked while it
        // changes.
        const std::lock_guard lock (noting);
        last.push_back (time.toStdString() + " " + event);
        // The last 60 events are enough to follow a failure, and a long walk doesn't fill the
        // memory.
        if (last.size() > 60)
            last.pop_front();
    }

    std::string story() const
    {
        std::string text = "seed " + std::to_string (seed) + ", step " + std::to_string (step) + "; last:\n";
        for (const auto& event : last)
            text += "  " + event + "\n";
        return text + questions->story();
    }

    /** What happens around the person at the console. */
    std::string happen()
    {
        MixerClient other (engine.getPort());
        const auto session = "Walk " + std::to_string (hand->roll (3));
        const auto level = std::to_string (-hand->roll (60)) + ".0";
        static constexpr const char* visitors[] = { "b1b2b3", "c1c2c3", "d1d2d3" };
        const std::string guest = visitors[hand->roll ((int) std::size (visitors))];
        const auto strip = "/devices/0/inputs/" + std::to_string (hand->roll (16));
        // The units may be left pulled out, and the next expectAgreement() plugs the first one in
        // again. The returned text goes into the story.
        switch (hand->roll (16))
        {
            case 0:
                driver.control ("unplug " + card);
                return "the unit is pulled out";
            case 1:
            case 2:
                driver.control ("plug corvane " + card);
                return "the unit is there";
            case 3:
                driver.control ("plug corvane " + guest);
                return "unit " + guest + " comes";
            case 4:
                driver.control ("unplug " + guest);
                return "unit " + guest + " goes";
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
            case 9:
                // The second question comes after the change, so the text tells the new state.
                program.isHere() ? program.go() : program.come();
                return program.isHere() ? "a program takes what is left of the DSPs" : "it gives them back";
            case 10:
                return switchUnit();
            case 11:
                other.set (strip + "/preamps/0/effects/0/EffectName", "\"Sample Preamp\"");
                return "somebody puts a preamp on " + strip;
            case 12:
            case 13:
                other.set (strip + "/effects/" + std::to_string (hand->roll (4)) + "/EffectName",
                           "\"Sample Strip\"");
                return "somebody puts a plug-in on " + strip;
            case 14:
                driver.control ("unplug " + card);
                driver.control ("plug corvane " + guest);
                return "unit " + guest + " comes in the place of the first";
            default:
                other.set ("/devices/0/inputs/" + std::to_string (hand->roll (12)) + "/FaderLevel", level);
                return "somebody moves a fader to " + level;
        }
    }

    /** In the control panel. */
    static std::string switchUnit()
    {
        auto& info = *CZTK2Info::GetInstance (true);
        if (! info.CanCommunicateWithDevice (true))
            info.OpenDevice();
        const bool on = ! info.Enabled (0);
        info.SetEnabled (0, on);
        // The reference isn't used after this, and the text is made from the copied value.
        info.Release();
        return std::string ("the first unit is switched ") + (on ? "on" : "off") + " for plug-ins";
    }

    /** The engine may have been asked to end; then it has to end well, and starts anew. */
    void keepGoing()
    {
        // An engine that was asked to quit is fine, one that crashed fails here. The assertion
        // leaves only this method, and the loops of the tests look at HasFailure() themselves.
        if (! engine.isRunning())
        {
            ASSERT_TRUE (engine.endsWell()) << "the engine died; " << story();
            note ("a new start");
            ASSERT_TRUE (engine.start()) << story();
        }
        // The engine can also run on with all its windows closed, and then the hand would have
        // nothing to work on.
        if (! hand->seesWindows())
            openConsole();
    }

    /** Where the console believes something else than the mixer says. */
    std::vector<std::string> findDifferences()
    {
        auto all = findDifferences (automationPort);
        if (second.isRunning())
            for (const auto& difference : findDifferences (secondAutomationPort))
                all.push_back ("second console: " + difference);
        return all;
    }

    std::vector<std::string> findDifferences (int consolePort)
    {
        MixerClient console (consolePort), mixer (engine.getPort());
        // The answer lists pairs of a path and the value that the console holds for it.
        console.send ("post / {\"command\": \"copies\"}");
        const auto told = console.next();
        const auto copies = ZTSafeParser::parseJson (juce::String::fromUTF8 (told.c_str()))["data"];
        std::vector<std::string> differences;
        // An empty list would otherwise pass for perfect agreement.
        if (copies.size() == 0)
            return { "the console knows nothing: " + told.substr (0, 200) };

        std::string questions;
        // A zero byte ends each question. It is added as a char, because the literal "\0" would
        // add nothing to a string.
        for (const auto& entry : *copies.getArray())
            questions += "get " + entry[0].toString().toStdString() + '\0';
        // All questions go out at once and the answers are read in the same order. This keeps the
        // time short in which values can change between the two sides.
        mixer.sendBytes (questions);

        for (const auto& entry : *copies.getArray())
        {
            const auto path = entry[0].toString().toStdString();
            const auto answer = ZTSafeParser::parseJson (juce::String::fromUTF8 (mixer.next().c_str()));
            // One answer out of line would shift all that follow, so the comparison stops here and
            // reports this alone.
            if (answer["path"] != entry[0])
                return { "no answer to " + path + ", but "
                         + juce::JSON::toString (answer, true).toStdString() };

            // A path for which the mixer has no data isn't counted as a difference.
            if (lasts (path) && answer.hasProperty ("data") && ! isSameValue (entry[1], answer["data"]))
                differences.push_back (path + ": " + juce::JSON::toString (entry[1], true).toStdString()
                                       + " here, " + juce::JSON::toString (answer["data"], true).toStdString()
                                       + " there");
        }

        // The same copies are also held against the driver. This uses the connection to the mixer
        // again, so all answers above have to be read by now.
        CardWitness::Copies shown;
        for (const auto& entry : *copies.getArray())
            shown[entry[0].toString().toStdString()] = entry[1];
        for (auto& difference : CardWitness::findDifferences (shown, mixer, driver))
            differences.push_back (std::move (difference));
        return differences;
    }

    static std::vector<std::string> inBoth (std::vector<std::string> some, std::vector<std::string> others)
    {
        std::vector<std::string> common;
        // set_intersection() needs both sides sorted, and the arguments are copies so that they
        // may be. Texts contain the values, so a path that differs in another way the second time
        // drops out.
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
        // First everybody stops, then the undo recording ends, and only then are the two sides
        // compared. A hand still at work would bring new differences with each round.
        if (typist.has_value())
            typist->stepBack();
        hand->rest();
        questions->excuse(); // with Escape
        note ("a rest");
        // The walk may have pulled the unit out, and the comparison is to include it.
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
            // The list can only shrink: with A and B at first, then B and C, B remains, and if B
            // is gone the next time, they agree. A difference that arises later isn't added.
            return (differences = inBoth (differences, findDifferences())).empty();
        };
        EXPECT_TRUE (eventually (isSame))
            << differences.size() << " differences, at first\n  " << firstOf (differences) << story();
    }

    /** Places on what the first console has as faders, as far as the screen shows them. */
    std::vector<juce::Point<int>> findFaders()
    {
        MixerClient console (automationPort);
        console.send ("get /?recursive=1");
        const auto windows =
            ZTSafeParser::parseJson (juce::String::fromUTF8 (console.next().c_str()))["data"];
        // The windows are searched from the last to the first, so the last in the list that covers
        // a place counts as the one on top.
        const auto shown = ScreenHand().findWindows();
        const auto isOnTop = [&shown] (juce::Point<int> place, juce::Point<int> window)
        {
            const auto top =
                std::find_if (shown.rbegin(), shown.rend(),
                              [place] (const ScreenHand::Place& w) {
                                  return juce::Rectangle<int> (w.x, w.y, w.width, w.height).contains (place);
                              });
            // The two lists have no common name for a window, so its upper left corner tells
            // whether it is the same.
            return top != shown.rend() && juce::Point<int> (top->x, top->y) == window
                   && top->title.find ("Settings") == std::string::npos; // sliders there have the name, too
        };

        std::vector<juce::Point<int>> found;
        using Look = void (const juce::var&, juce::Point<int> parent, juce::Rectangle<int> seenOfParent,
                           juce::Point<int> window);
        // A named function object, because it calls itself for the children.
        const std::function<Look> look = [&] (const juce::var& component, juce::Point<int> parent,
                                              juce::Rectangle<int> seenOfParent, juce::Point<int> window)
        {
            const auto& properties = component["properties"];
            const auto number = [&properties] (const char* name) { return (int) properties[name]["value"]; };
            // What is invisible hides its children as well, so they needn't be looked at.
            if (! properties["visible"]["value"])
                return;

            // Positions are relative to the parent: a child at 10, 20 in a parent at 100, 50 lies
            // at 110, 70 on the screen.
            const auto whole =
                juce::Rectangle<int> (number ("x"), number ("y"), number ("width"), number ("height"))
                + parent;
            // Only the call for a window passes an empty rectangle. Children are visited only if
            // something of their parent can be seen, so they can't be taken for windows.
            const auto isWindow = seenOfParent.isEmpty();
            const auto seen = isWindow ? whole : whole.getIntersection (seenOfParent);
            if (seen.isEmpty())
                return;
            // The centre is where the mouse will go, so it has to be within the visible part and
            // not under another window.
            if (isWindow)
                window = whole.getPosition();
            else if (properties["id"]["value"] == "Fader" && seen.contains (whole.getCentre())
                     && isOnTop (whole.getCentre(), window))
                found.push_back (whole.getCentre());
            if (auto* children = component["children"].getDynamicObject())
                for (const auto& child : children->getProperties())
                    look (child.value, whole.getPosition(), seen, window);
        };
        if (auto* all = windows["children"].getDynamicObject())
            for (const auto& window : all->getProperties())
                look (window.value, {}, {}, {});
        return found;
    }

    /** Whether a turn of the wheel there changes the mix. */
    bool movesFader (juce::Point<int> place, std::chrono::seconds limit)
    {
        MixerClient client (engine.getPort());
        ScreenHand mouse;
        mouse.moveTo (place.x, place.y);
        // Recorded after the mouse has moved and before the wheel turns, so that the turn is what
        // makes the difference.
        const MixRecord before (client); // the fader may be that of a send
        return eventually (
            [&, notches = 3]() mutable
            {
                // The first turn is by -3, the next by 3, and so on. At the lower end the first
                // does nothing and the second moves it.
                mouse.turnWheel (notches = -notches); // it may be at one of its ends
                std::this_thread::sleep_for (std::chrono::milliseconds (200));
                return ! before.findDifferences (MixRecord (client)).empty();
            },
            limit);
    }

    /** Somebody who asks for a new session holds up nobody at the console. */
    void expectWorkGoesOnBesideAQuestion()
    {
        constexpr int fewEnough = 5; // where settings have locked them, none moves
        auto faders = findFaders();
        // Taking the smaller number means that the list is only ever cut and gets no empty places
        // added.
        faders.resize (std::min (faders.size(), size_t (fewEnough)));
        // The fader has to move without a question first. If it stands still later, the question
        // is to blame and not the fader.
        const auto place =
            std::find_if (faders.begin(), faders.end(),
                          [this] (auto p) { return movesFader (p, std::chrono::seconds (1)); });
        // Without a fader that moves there is nothing to prove, and that is no failure.
        if (place == faders.end())
            return;

        MixerClient other (engine.getPort());
        // Sent without reading an answer, so that this thread is free to turn the wheel while the
        // question stands.
        other.send ("post /NewSession {}");
        EXPECT_TRUE (eventually ([&] { return other.get ("/Question").size() > 2; })) << story();
        // The question may lie above the fader now. Then the wheel wouldn't reach it, and this
        // time isn't counted.
        if (const auto now = findFaders(); std::find (now.begin(), now.end(), *place) != now.end())
        {
            EXPECT_TRUE (movesFader (*place, std::chrono::seconds (10)))
                << "the fader at " << place->toString() << "; " << story();
            ++numFadersMoved;
        }
        // Taken away again, or the walk would go on with a question that it didn't ask for.
        other.ask ("post /CloseModalDialog {}");
    }

    /** A question comes while the hand is in the middle of something, and goes on with it. */
    std::string goOn()
    {
        ScreenHand fingers;
        const bool usesKeyboard = hand->roll (2) == 0;
        // From 8 to 37 times with 50 ms between them, so it lasts from 0.4 to almost 2 seconds and
        // the question appears somewhere in between.
        for (int i = 0, times = 8 + hand->roll (30); i < times; ++i)
        {
            usesKeyboard ? fingers.strike ({ XK_Return }) : (fingers.press(), fingers.release());
            std::this_thread::sleep_for (std::chrono::milliseconds (50));
        }
        return usesKeyboard ? "Return, again and again" : "clicks there, again and again";
    }

    /** What nobody could have read, nobody has answered. */
    void expectQuestionsAreRead()
    {
        // Asked after each step, so the story still ends with what the hand did to the question.
        if (const auto hasty = questions->takeHasty(); ! hasty.empty())
            ADD_FAILURE() << hasty << story();
    }

    /** One thing at the console. */
    void work()
    {
        // One step in 80 brings a question, one in 40 of the others an event, and the rest belong
        // to the hand. All rolls come from the hand's die, so the seed decides them.
        if (hand->roll (80) == 0)
        {
            note (asker.act());
            note (goOn());
        }
        else if (hand->roll (40) == 0)
            note (happen());
        else
        {
            const auto deed = hand->act();
            note (deed);
            // This reads the words in which the hand tells its deed, so they have to change
            // together. A deed with " at " and without ", a" is one of the mouse and excuses
            // nothing; one of the keyboard does, unless it names Return.
            const bool isMouse = deed.find (" at ") != std::string::npos,
                       hasTyped = deed.find (", a") != std::string::npos;
            if (hasTyped || (! isMouse && deed.find ("Return") == std::string::npos))
                questions->excuse(); // Escape counts at once, and so does what is typed into a field
        }
        if (typist.has_value())
            typist->stepBack();
    }

    /** They may still have clicks in line, and the mixer what these have asked for. */
    void letConsolesCatchUp()
    {
        // Without a second console nobody listens on its port, and it is passed over.
        for (const int port : { automationPort, secondAutomationPort })
            if (MixerClient console (port); console.isOpen())
                for (int i = 0; i < 3; ++i) // between two answers it looks at what the window system has sent
                    console.get ("/");
        // Waits for the answer, so whatever the mixer had in line before is done when this
        // returns.
        MixerClient (engine.getPort()).ask ("get /Session/values"); // its turn is behind whatever is saved
    }

    /** In the recording program, where each key is meant for it, whatever happens in the mixer. */
    void nameTracks (std::chrono::steady_clock::duration time)
    {
        // Clicks still on their way would reach the console after the mix is recorded and look
        // like keys that went astray.
        EXPECT_TRUE (typist->leaveConsole()) << story();
        // Either others change the mix meanwhile, or nobody does.
        MixerClient client (engine.getPort());
        // Holds the mix if nobody else may change it during the typing. Empty means that others
        // may, and then the mix isn't compared afterwards.
        std::optional<MixRecord> before;
        if (hand->roll (2) == 0)
        {
            letConsolesCatchUp();
            // He may just have saved the session. One without changes is replaced without a question.
            constexpr int mostTries = 5;
            // Runs at least once and up to five times, until the mixer says that the session has
            // changes. A roll of 17 sets the fader to -17.5. The record is made after the change,
            // so this one isn't taken for a lost key.
            for (int i = 0; i == 0 || (i < mostTries && client.get ("/Dirty") != "true"); ++i)
            {
                client.set (input + "/FaderLevel", std::to_string (-hand->roll (60)) + ".5");
                before = MixRecord::whenAtRest (client);
            }
        }
        note ("turns to the other program, with /Dirty " + client.get ("/Dirty"));
        // Alt Tab is tried only where the first way didn't bring the keyboard.
        ASSERT_TRUE (typist->begin() || typist->beginWithAltTab())
            << "it doesn't get the keyboard; " << story();
        for (const auto end = std::chrono::steady_clock::now() + time;
             std::chrono::steady_clock::now() < end && ! HasFailure();)
        {
            ++step;
            keepGoing();
            // Seven times in eight he types. Otherwise a question comes, or an event if the mix
            // isn't being watched, since most events would change it.
            if (hand->roll (8) != 0)
                note (typist->act());
            else
                note (before.has_value() || hand->roll (2) == 0 ? asker.act() : happen());
            // Compared after each thing he does, so a lost key is noticed next to the event that
            // took it.
            EXPECT_EQ (typist->findLoss(), "") << story();
            expectQuestionsAreRead();
        }
        if (before.has_value())
        {
            // If any of his keys had reached the mixer, the mix would differ here, even when the
            // text in his program is complete.
            const auto after = MixRecord::whenAtRest (client);
            ASSERT_TRUE (after.has_value()) << "the mix doesn't come to rest; " << story();
            const auto differences = before->findDifferences (*after);
            EXPECT_TRUE (differences.empty()) << firstOf (differences) << story();
        }
        typist->stepBack();
        note ("turns to the console");
    }

    const unsigned seed = (unsigned) numberFrom ("ZT_WALK_SEED", 1);
    // below those of all tests' mixers, and no other walk's
    const int automationPort = engine.getPort() - 12000;
    // An odd number from 5001 to 7899; the even one below it is for the second console's own
    // mixer. Process 3000 gets 5201 and 5200.
    const int secondAutomationPort = 5001 + 2 * (::getpid() % 1450);
    DSPGuest program;
    ChildProgram second; ///< only with two consoles
    // The hand doesn't exist yet when this is built. The function looks for it when it rolls, so
    // the asker mustn't roll before SetUp() has made the hand.
    RandomAsker asker{ engine.getPort(), [this] (int sides) { return hand->roll (sides); } };
    // This and the next are defaults that a subclass changes in its constructor. SetUp() reads
    // them, so later changes do nothing.
    RandomHand::Leaves leaves = RandomHand::Leaves::nothing;
    bool hasTypist = true;
    WindowManager manager;
    std::optional<QuestionWatch> questions;
    std::optional<RandomHand> hand; ///< it needs the display
    // Declared after the manager and so destroyed before it, while his window still has somebody
    // to manage it.
    std::optional<Typist> typist;   ///< and a window manager
    int step = 0, numFadersMoved = 0;
    std::mutex noting;
    std::deque<std::string> last;
};

/** Beside the hands at the consoles, scripts work on the same mix. */
class WalkWithScripts : public Walk
{
protected:
    WalkWithScripts()
    {
        leaves = RandomHand::Leaves::session;
        hasTypist = false;
    }
    // The threads use members of this class and its base, so they have to end before those go.
    // This also covers a test that stops early, as destroying a thread that can still be joined
    // ends the process.
    ~WalkWithScripts() override { stopScripts(); }

    void startScripts()
    {
        isOver = false;
        // Each script gets a seed of its own: with seed 1 they are 1001, 1002 and so on, and those
        // started later go on counting instead of repeating the first. Copied when the thread is
        // made, the numbers aren't shared.
        for (int i = 0; i < numberFrom ("ZT_WALK_SCRIPTS", 1); ++i)
            scripts.emplace_back (
                [this, number = i, scriptSeed = ++numScripts + 1000 * seed]
                {
                    RandomScript script (engine.getPort(), scriptSeed);
                    while (! isOver)
                    {
                        note ("script " + std::to_string (number) + ": " + script.act());
                        // Each script waits for up to 399 ms beyond the pause, so their deeds fall
                        // between each other in changing order.
                        std::this_thread::sleep_for (std::chrono::milliseconds (pause + script.roll (400)));
                    }
                });
    }

    void stopScripts()
    {
        // Each thread finishes what it is doing and then sees this, so after the joins none of
        // them changes the mix. With no scripts running it does nothing, so it may be called
        // twice.
        isOver = true;
        for (auto& script : scripts)
            script.join();
        scripts.clear();
    }

    /** Undoes until nothing is left, once nobody records any more, and says how many steps that were. */
    int goBack()
    {
        MixerClient client (engine.getPort());
        // While something is still being recorded, the last step isn't complete, and undoing would
        // miss it.
        EXPECT_TRUE (eventually ([&] { return client.get ("/UndoRecording") == "false"; })) << story();
        for (int steps = 0;; ++steps)
        {
            const auto ways = ZTSafeParser::parseJson (
                juce::String::fromUTF8 (client.ask ("get /UndoRedo/values").c_str()));
            // The first entry is the way back. Where it is missing or not enabled, the beginning
            // has been reached.
            if (ways.size() == 0 || ! ways[0]["enabled"])
                return steps;
            client.ask ("set /UndoRedo " + ways[0]["value"].toString().toStdString());
        }
    }

    /** A history begins anew with a session, and when units come or go. Until the mixer stands still, it may do so again. */
    void beginHistory()
    {
        stopScripts();
        hand->rest();
        do
        {
            // The subscriptions come first, so an end of the history during the steps below is
            // heard too. Then the loop starts over with a new connection, and old news can't count
            // again.
            watch.emplace (engine.getPort());
            for (const std::string path : endings)
                watch->ask ("subscribe " + path);
            MixerClient client (engine.getPort());
            EXPECT_TRUE (eventually ([&] { return client.get ("/MixerState") == "1"; })) << story();
            // Back to the beginning first, so that the record is of the state to which goBack()
            // will return later.
            goBack();
            start.emplace (client);
            firstState = std::atoi (client.get ("/UndoRedo").c_str());
        } while (hasHistoryEnded() && ! HasFailure());
        note ("a history begins");
        // Scripts start only now, as their changes must not get into the record.
        startScripts();
    }

    /** Undoes all that has happened since the history began. */
    void expectStart()
    {
        stopScripts();
        hand->rest();
        MixerClient reader (engine.getPort());
        // Counted before anything is undone. It shows in the output whether the walk changed
        // anything that could be restored.
        const auto numChanged = start->findDifferences (MixRecord (reader)).size();
        const int numSteps = goBack();
        std::vector<std::string> differences;
        // The mix may need a moment after the last step, so it is read again until it equals the
        // start or 20 seconds are over.
        EXPECT_TRUE (
            eventually ([&] { return (differences = start->findDifferences (MixRecord (reader))).empty(); },
                        std::chrono::seconds (20)))
            << differences.size() << " differences, at first\n  " << firstOf (differences) << story();
        std::printf ("%zu values had changed, %d steps undone\n", numChanged, numSteps);
    }

    /** Soon it will forget its first steps. */
    bool isHistoryFull()
    {
        constexpr int full = 2000;
        MixerClient client (engine.getPort());
        // Measured from where this history began, as the number needn't start at 0.
        return std::atoi (client.get ("/UndoRedo").c_str()) - firstState > full;
    }

    static constexpr const char* endings[] = { "/MixerState/value", "/Snapshot/value" };
    bool hasHistoryEnded()
    {
        // Reads all that has arrived, without waiting. Other news is skipped, one of the endings
        // stops the search, and a closed connection counts as an end, since the mixer was stopped.
        while (watch->isOpen())
        {
            const auto news = watch->next (0);
            if (news.empty())
                return false;
            if (std::any_of (std::begin (endings), std::end (endings),
                             [&news] (auto& path) { return news.find (path) != std::string::npos; }))
                break;
        }
        std::printf ("step %d: the history begins anew\n", step);
        return true;
    }

    const int pause = numberFrom ("ZT_WALK_PAUSE", 0);
    std::optional<MixRecord> start;
    int firstState = 0;
    std::optional<MixerClient> watch;
    // Atomic, because the scripts read it in their threads while the test writes it.
    std::atomic<bool> isOver{ false };
    std::vector<std::thread> scripts;
    unsigned numScripts = 0;
};

TEST_F (WalkWithScripts, UndoneToItsStartTheMixIsWhatItWas)
{
    const auto end =
        std::chrono::steady_clock::now() + std::chrono::seconds (numberFrom ("ZT_WALK_SECONDS", 10));
    std::printf ("seed %u\n", seed);

    beginHistory();
    while (std::chrono::steady_clock::now() < end && ! HasFailure())
    {
        ++step;
        note (hand->act());
        keepGoing();
        std::this_thread::sleep_for (std::chrono::milliseconds (pause));
        const bool hasEnded = hasHistoryEnded();
        // Usually the walk goes on. It gets past here when the history has ended or has grown too
        // long.
        if (! hasEnded && ! isHistoryFull())
            continue;
        // A history that ended can't lead back to its start, so there is nothing to compare. A
        // full one is checked before it loses its first steps.
        if (! hasEnded)
            expectStart();
        beginHistory();
    }

    // The last stretch is checked too, unless the history ended in it.
    if (! hasHistoryEnded())
        expectStart();
    expectAgreement();
    std::printf ("%d steps\n", step);
    EXPECT_TRUE (engine.stop()) << story();
}

TEST_F (Walk, LeavesConsoleAndMixerInAgreement)
{
    using Clock = std::chrono::steady_clock;
    const auto end = Clock::now() + std::chrono::seconds (numberFrom ("ZT_WALK_SECONDS", 20));
    std::printf ("seed %u\n", seed);

    int lastCheck = 0;
    // Notes when the hand last came to the console, from which the time for the typing is taken.
    for (auto turned = Clock::now(); Clock::now() < end && ! HasFailure();)
    {
        ++step;
        work();
        keepGoing();
        expectQuestionsAreRead();

        // its answer comes when it has seen to the hand's wish
        MixerClient client (engine.getPort());
        // It may quit between the question and its answer, so an empty answer is a failure only if
        // it is still running.
        if (engine.isRunning())
            ASSERT_TRUE (! client.get ("/MixerState").empty() || ! engine.isRunning())
                << "no answer; " << story();
        // Typing counts steps as well and may jump over a multiple of 400, so the distance is
        // compared and not the remainder.
        if (step - lastCheck >= stepsBetweenChecks)
        {
            lastCheck = step;
            expectAgreement();
            expectWorkGoesOnBesideAQuestion();
        }
        if (typist.has_value() && hand->roll (100) == 0)
        {
            // As long as he has been at the console: after 6 seconds there he types for about 6.
            // This may go beyond the end, which is looked at only afterwards.
            nameTracks (Clock::now() - turned); // half of the time
            turned = Clock::now();
        }
    }

    // Once more at the end, since a short walk may not have reached its first check.
    expectAgreement();
    std::printf ("%d steps, %d faders moved beside a question\n", step, numFadersMoved);
    EXPECT_TRUE (engine.stop()) << story();
}
} // namespace
