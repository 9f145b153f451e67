// What the console costs as people have it: in the engine's program, in a real window, with a hand on the mouse. Every
// figure stands beside its yardstick, which is measured in the same run. One part alone: launch, windows, rest, meters, drag,
// set, units or memory. An empty window of the toolkit, which is one of the yardsticks, is this program too.

#include "Figures.h"
#include "support/DriverProcess.h"
#include "support/EngineProcess.h"
#include "support/HiddenDisplay.h"
#include "support/PrivateHome.h"
#include "support/ScreenHand.h"
#include "ZTToolkit.h"

#include <atomic>
#include <cmath>
#include <thread>
#include <X11/keysym.h>

namespace
{
constexpr int numInputs = 32, pixelsPerStrip = 96, wantedStrips = 32;
// The last three are plugged in only by the parts that need them.
const std::string card = "a1b2c3", secondCard = "a1b2d1", thirdCard = "a1b2d2", fourthCard = "a1b2d3",
                  fader = "/devices/0/inputs/0/FaderLevel";

void pause (int milliseconds) { std::this_thread::sleep_for (std::chrono::milliseconds (milliseconds)); }

//======================================================================================================================

/** The least that follows a mouse: a square under it, in a window of the toolkit. */
class PlainWindow : public juce::DocumentWindow
{
public:
    PlainWindow() : juce::DocumentWindow ("Plain", juce::Colours::black, 0)
    {
        setContentNonOwned (&content, false);
        setBounds (16, 16, 1568, 850);
        setVisible (true);
    }

private:
    struct Content : juce::Component
    {
        Content() { addAndMakeVisible (square); }
        void resized() override { square.setBounds (0, 0, 30, 30); }
        void mouseDrag (const juce::MouseEvent& e) override { square.setCentrePosition (e.getPosition()); }
        void paint (juce::Graphics& g) override { g.fillAll (juce::Colours::darkgrey); }

        struct : juce::Component
        {
            void paint (juce::Graphics& g) override { g.fillAll (juce::Colours::white); }
            // The square lies under the mouse, so it must let clicks through; otherwise the drag
            // would go to the square and not to the content, which moves it.
            bool hitTest (int, int) override { return false; }
        } square;
    } content;
};

int runPlainWindow()
{
    juce::JUCEApplicationBase::createInstance = []() -> juce::JUCEApplicationBase* { return nullptr; };
    juce::ScopedJuceInitialiser_GUI toolkit;
    PlainWindow window;
    // Runs until the process is killed, which is how the benchmark ends its plain windows.
    juce::MessageManager::getInstance()->runDispatchLoop();
    return 0;
}

//======================================================================================================================

class Bench
{
public:
    Bench()
    {
        // The engine is started only if the driver has come up. On failure isRunning stays false,
        // and main measures nothing.
        if (driver.start() && engine.start())
            isRunning = true;
    }

    /** Milliseconds from a launch to the last change of the picture, before the windows rest. */
    template <typename Launch>
    double timeToWholePicture (Launch&& launch)
    {
        // How long the picture must stay the same to count as whole. This wait is not part of the
        // result: with the last change at 420 ms the loop ends at about 1120 and 420 is returned.
        constexpr double rest = 700;
        const auto start = Clock::now();
        launch();
        double lastChange = 0;
        // Without a window this waits on with no limit. The first look always counts as a change,
        // because there is no earlier picture, so the result is at least the time to that look. A
        // picture that never rests keeps the loop going, which is why the parts silence the meters
        // first.
        for (std::vector<unsigned> before; lastChange == 0 || millisecondsSince (start) - lastChange < rest;)
            if (const auto windows = hand.findWindows(); ! windows.empty())
            {
                // Looks at the last window found, so a new one that comes last is watched from
                // then on.
                auto now = hand.look (windows.back());
                if (now != before)
                    lastChange = millisecondsSince (start);
                before = std::move (now);
            }
        return lastChange;
    }

    double openConsole (const std::vector<std::string>& options = {})
    {
        return timeToWholePicture (
            [&]
            {
                ChildProgram launch;
                launch.start ("zt-mixer-engine", options);
                launch.endsWell();
            });
    }

    double openEmptyWindow()
    {
        ChildProgram plain;
        // Starts this same program with "plain", which main turns into runPlainWindow.
        const auto time = timeToWholePicture ([&] { plain.start ("bench-Console", { "plain" }); });
        plain.kill();
        // The window has to be gone before the next measurement, which would otherwise look at it.
        eventually ([&] { return hand.findWindows().empty(); });
        return time;
    }

    // Strikes the keys once and waits until no window is left, so it expects just one to be open.
    void closeConsole()
    {
        hand.strike ({ XK_Control_L, XK_w });
        eventually ([&] { return hand.findWindows().empty(); });
    }

    /** A test tone on each input of all units. */
    template <typename Level>
    void setTones (Level&& level)
    {
        for (const auto& each : { card, secondCard, thirdCard, fourthCard })
            for (int input = 0; input < numInputs; ++input)
                driver.control ("level " + each + " " + std::to_string (input) + " "
                                + std::to_string (level (input)));
    }

    // Silence comes first and the reset after it, then a second for the meters to settle.
    // timeToWholePicture and the figures at rest depend on a picture without movement.
    void restMeters()
    {
        setTones ([] (int) { return -144; });
        // or they would sink for 40 seconds
        MixerClient (engine.getPort()).send (R"(post /ClearClips {"reset": true})");
        pause (1000);
    }

    /** Of the engine's program, in percent of a core. */
    double getLoad (int seconds)
    {
        const auto before = processorTime (engine.id());
        const auto start = Clock::now();
        pause (1000 * seconds);
        // Divides by the time that really passed, since a pause may last longer than asked: half a
        // second of processor time in 10 seconds is 5 percent. Several busy threads together can
        // exceed 100.
        return 100 * (processorTime (engine.id()) - before) / (millisecondsSince (start) / 1000);
    }

    double getFader() { return std::atof (MixerClient (engine.getPort()).get (fader).c_str()); }

    /** Where the first input's fader can be taken, found by trying; the button is still held then. */
    ScreenHand::Place takeFader()
    {
        const auto window = hand.findWindows().back();
        // Searches upwards from near the bottom edge, in steps of 12, to a third of the height:
        // for a window at 16 that is 850 high, from 781 to just above 299.
        for (int y = window.y + window.height * 9 / 10; y > window.y + window.height / 3; y -= 12)
            for (int x = window.x + 100; x < window.x + 150; x += 10)
            {
                const auto before = getFader();
                hand.moveTo (x, y);
                hand.press();
                hand.moveTo (x, y - 6);
                pause (30);
                // Only a press on the fader changes its value, so a difference after six pixels of
                // movement proves the spot. The place returned is where the mouse is now.
                if (getFader() != before)
                    return { x, y - 6, 0, 0 };
                hand.release();
                // Closes what the press on a wrong spot may have opened, before the next try.
                hand.strike ({ XK_Escape });
            }
        // An x of 0 tells the caller that nothing was found; no button is held then.
        return {};
    }

    void measureLaunch();
    void measureWindows();
    void measureRest();
    void measureMeters();
    void measureDrag();
    void measureSet();
    void measureUnits();
    void measureMemory();

    bool isRunning = false;

private:
    /** From a movement of the mouse to the first change of the picture beside it. */
    double measurePicture (ScreenHand::Place from, int rounds)
    {
        Times times;
        for (int i = 0; i < rounds; ++i)
        {
            const int y = from.y - 40 + 3 * (i % 20);
            const ScreenHand::Place region{ from.x - 10, from.y - 90, 40, 160 };
            const auto before = hand.look (region);
            const auto start = Clock::now();
            hand.moveTo (from.x, y);
            // Gives up after half a second. Such a round still enters the times, but a few of them
            // hardly move the median.
            while (hand.look (region) == before && millisecondsSince (start) < 500)
                continue;
            times.push_back (millisecondsSince (start));
            pause (40 + i % 16); // anywhere within a frame
        }
        return median (times);
    }

    // Declared in this order so that the engine is destroyed before the driver that it was started
    // after.
    DriverProcess driver;
    EngineProcess engine;
    ScreenHand hand;
};

void Bench::measureLaunch()
{
    restMeters();
    const auto empty = openEmptyWindow();
    report ("second launch to the whole picture", openConsole(), "ms", "an empty window of the toolkit, ms",
            empty, "under 3 times");
    closeConsole();
}

void Bench::measureWindows()
{
    constexpr int rounds = 5;
    restMeters();
    const auto empty = openEmptyWindow();
    openConsole();
    Times pages, settings, others;
    for (int i = 0; i < rounds; ++i)
    {
        const auto closeOther = [&]
        {
            hand.strike ({ XK_Control_L, XK_w });
            // Waits for a single window, or the next measurement could still look at the one that
            // is closing.
            eventually ([&] { return hand.findWindows().size() == 1; });
        };
        // Ends with page 1, so the first strike of the following round is a change of page again.
        for (const ScreenHand::Key page : { XK_2, XK_3, XK_4, XK_1 })
            pages.push_back (timeToWholePicture ([&] { hand.strike ({ XK_Control_L, page }); }));
        settings.push_back (timeToWholePicture ([&] { hand.strike ({ XK_Control_L, XK_7 }); }));
        closeOther();
        others.push_back (openConsole ({ "-newwindow" }));
        closeOther();
    }
    const auto yardstick = "an empty window of the toolkit, ms", aim = "under it";
    report ("another page", median (pages), "ms", yardstick, empty, aim);
    report ("SETTINGS", median (settings), "ms", yardstick, empty, aim);
    report ("a second window", median (others), "ms", yardstick, empty, aim);
    closeConsole();
}

void Bench::measureRest()
{
    restMeters();
    // Measured before the console opens, so that the difference is the console's share alone.
    const auto alone = getLoad (10);
    openConsole();
    report ("the console at rest", getLoad (10) - alone, "%", "the engine without it, %", alone,
            "under 0.5 %");
    closeConsole();
}

void Bench::measureMeters()
{
    driver.control ("plug corvane " + secondCard);
    // The second unit must be online before the window is widened, as its strips are to fill the
    // space.
    eventually ([&] { return MixerClient (engine.getPort()).get ("/devices/1/DeviceOnline") == "true"; });
    restMeters();
    openConsole();
    const auto small = hand.findWindows().back();
    // Takes the window by its lower right corner, three pixels inside, and pulls it to about 300 +
    // 32 * 96 = 3372 pixels of width.
    hand.moveTo (small.x + small.width - 3, small.y + small.height - 3);
    hand.press();
    hand.moveTo (small.x + 300 + wantedStrips * pixelsPerStrip, small.y + small.height - 3);
    hand.release();
    pause (1000);
    // Counts from the width that was really reached, less 200 for the rest of the window: 3375
    // pixels give 33 strips.
    const auto strips = (hand.findWindows().back().width - 200) / pixelsPerStrip;
    const auto still = getLoad (5);
    std::atomic<bool> done{ false };
    std::thread musicians (
        [&]
        {
            // Each level swings between -45 and -15, and the input number shifts the phase, so the
            // meters don't move in step.
            for (int time = 0; ! done; ++time, pause (30))
                setTones ([time] (int input) { return -30 + 15 * std::sin (0.05 * time + input); });
        });
    report ("meters of " + std::to_string (strips) + " strips move", getLoad (10) - still, "%",
            "the same, still, %", still, "under 15 %");
    done = true;
    // The thread uses local variables of this method, so it has to end before they do.
    musicians.join();
    // Leaves the units as they were, for the parts that follow.
    driver.control ("unplug " + secondCard);
    closeConsole();
}

void Bench::measureDrag()
{
    restMeters();
    openConsole();
    // From here the button is held, through both measurements with the console, until the release
    // after measurePicture.
    const auto place = takeFader();
    if (place.x == 0)
    {
        std::printf ("No fader was found.\n");
        return;
    }

    Times times, looks;
    for (int i = 0; i < 300; ++i)
    {
        driver.control ("trace " + card);
        const auto start = Clock::now();
        hand.moveTo (place.x, place.y + 3 * (i % 20));
        // Asks again without a pause, as a pause would blur a figure of a few milliseconds; after
        // 500 ms the round is given up.
        while (driver.control ("trace " + card).find ("001d0004 00000000 00000000") == std::string::npos
               && millisecondsSince (start) < 500)
            continue;
        times.push_back (millisecondsSince (start));
        // One look is the floor of the figure above, which contains at least one such call.
        looks.push_back (timeOf ([&] { driver.control ("trace " + card); }));
        // Between 0 and 15 ms, so that the movements don't fall into step with something periodic.
        pause (i % 16);
    }
    report ("from the mouse to the words on the card's ring", median (times), "ms",
            "looking at the card once, ms", median (looks), "under 2 ms");

    const auto picture = measurePicture (place, 200);
    hand.release();
    closeConsole();

    ChildProgram plain;
    // The time is not used; the call only waits until the plain window is there and at rest.
    timeToWholePicture ([&] { plain.start ("bench-Console", { "plain" }); });
    // The same place and the same rounds as with the console, so that the two figures can be
    // compared.
    hand.moveTo (place.x, place.y);
    hand.press();
    report ("from the mouse to the picture", picture, "ms", "a plain component of the toolkit, ms",
            measurePicture (place, 200), "under 2 frames");
    hand.release();
    plain.kill();
}

void Bench::measureSet()
{
    restMeters(); // or the console's picture is never whole
    MixerClient client (engine.getPort());
    Times with, without;
    // Sets input 5, while the drag moves input 0, so the two don't fight over one value. timeOf
    // gives milliseconds, so 0.12 becomes 120 us.
    const auto setOften = [&] (Times& times)
    {
        for (int i = 0; i < 3000; ++i)
            times.push_back (
                1000
                * timeOf (
                    [&]
                    { client.set ("/devices/0/inputs/5/FaderLevel", std::to_string (-(i % 60)) + ".0"); }));
    };

    // The machine may be busier at one time than at another.
    for (int i = 0; i < 2; ++i)
    {
        // Runs without a console come before, between and after those with one, so a slow change
        // of the machine's load touches both sides.
        setOften (without);
        openConsole();
        const auto place = takeFader();
        std::atomic<bool> isDone{ false };
        std::thread drag (
            [&]
            {
                for (int step = 0; ! isDone; ++step, pause (10))
                    hand.moveTo (place.x, place.y + 3 * (step % 20));
            });
        setOften (with);
        isDone = true;
        // The thread must have ended before the release, or it could move the mouse after it, and
        // two threads would use the hand at once.
        drag.join();
        hand.release();
        closeConsole();
    }
    setOften (without);
    report ("a set by another client during a drag", median (with), "us", "without a console, us",
            median (without), "under 1.3 times");
}

void Bench::measureUnits()
{
    constexpr int rounds = 12;
    for (const auto& other : { secondCard, thirdCard, fourthCard })
        driver.control ("plug corvane " + other);
    // Waits for the unit plugged in last, the fourth, which has index 3.
    eventually ([&] { return MixerClient (engine.getPort()).get ("/devices/3/DeviceOnline") == "true"; });
    restMeters();
    openConsole();

    // from the news that every client hears
    const auto timeAfter = [&] (const std::string& command)
    {
        MixerClient client (engine.getPort());
        // Subscribes before the command is sent, so that the news cannot pass unheard.
        client.ask ("subscribe /MixerState/value");
        driver.control (command);
        // Silences the returning unit as well, since moving meters would keep the picture from
        // resting.
        setTones ([] (int) { return -144; });
        client.hears ("/MixerState", [] (const std::string& state) { return state != "1"; });
        // Nothing is launched: the clock starts when the news has been heard, and the time runs to
        // the last change of the picture.
        return timeToWholePicture ([] {});
    };
    Times goes, comes, pages;
    for (int i = 0; i < rounds; ++i)
    {
        pages.push_back (timeToWholePicture (
            [&] {
                // Alternates between pages 2 and 1, so that every strike changes the page.
                hand.strike ({ XK_Control_L, ScreenHand::Key (i % 2 == 0 ? XK_2 : XK_1) });
            }));
        goes.push_back (timeAfter ("unplug " + card));
        comes.push_back (timeAfter ("plug corvane " + card));
        restMeters();
    }
    report ("one of four units goes", median (goes), "ms", "another page, ms", median (pages), "no growth");
    report ("it comes back", median (comes), "ms", "another page, ms", median (pages), "no growth");

    for (const auto& other : { secondCard, thirdCard, fourthCard })
        driver.control ("unplug " + other);
    closeConsole();
}

void Bench::measureMemory()
{
    constexpr int rounds = 900;    // of four clicks or keys and more: an hour's worth
    constexpr int popoverMs = 100; // until it has opened
    openConsole();
    double early = 0;
    for (int i = 0; i < rounds; ++i)
    {
        const auto window = hand.findWindows().back();
        const ScreenHand::Key pages[] = { XK_1, XK_2, XK_3, XK_4 };
        hand.strike ({ XK_Control_L, pages[i % 4] });
        // The factors spread the clicks over the window: with 1568 by 850 pixels, round 40 clicks
        // 362 to the right of its corner and 110 below it. The window must be wider than 300 and
        // higher than 150 for the remainders to work.
        const int x = window.x + 150 + i * 37 % (window.width - 300),
                  y = window.y + 90 + i * 53 % (window.height - 150);
        for (const auto& [atX, atY] : { std::pair (x, y), std::pair (x, window.y + window.height - 45) })
        {
            hand.click (atX, atY);
            pause (popoverMs);
            // Closes what the click has opened, so that the next click reaches the page again.
            hand.strike ({ XK_Escape });
        }
        // Opens and closes SETTINGS in every tenth round, 90 times in all.
        if (i % 10 == 0)
        {
            const auto settings = [&] { return hand.findWindows().size() > 1; };
            hand.strike ({ XK_Control_L, XK_7 });
            if (! eventually (settings))
            {
                std::printf ("No SETTINGS came in round %d.\n", i);
                return;
            }
            hand.strike ({ XK_Control_L, XK_w });
            eventually ([&] { return ! settings(); });
        }
        MixerClient (engine.getPort()).get (fader); // the console has done it all
        // Taken in round 300, when caches and the like have had time to fill; what grows after it
        // shows in the final figure.
        if (i == rounds / 3)
            early = residentMegabytes (engine.id());
    }
    report ("memory after all clicks", residentMegabytes (engine.id()), "MB", "after a third of them, MB",
            early, "no growth");
    closeConsole();
}
} // namespace

int main (int argc, char** argv)
{
    const std::string wanted = argc > 1 ? argv[1] : "";
    // Comes before the home and the display are set up, because the child has to appear on its
    // parent's display, where the hand looks for it.
    if (wanted == "plain")
        return runPlainWindow();

    const PrivateHome home;
    // Must be set before the first get(). The width leaves room for the window that measureMeters
    // pulls to about 3372 pixels.
    HiddenDisplay::size = "3600x1080";
    if (! HiddenDisplay::get().isRunning())
    {
        std::printf ("There is no program for a hidden display.\n");
        return 1;
    }

    Bench bench;
    if (! bench.isRunning)
    {
        std::printf ("The programs did not start; nothing was measured.\n");
        return 1;
    }

    const struct
    {
        const char* name;
        void (Bench::*measure)();
    } parts[] = { { "launch", &Bench::measureLaunch }, { "windows", &Bench::measureWindows },
                  { "rest", &Bench::measureRest },     { "meters", &Bench::measureMeters },
                  { "drag", &Bench::measureDrag },     { "set", &Bench::measureSet },
                  { "units", &Bench::measureUnits },   { "memory", &Bench::measureMemory } };
    // Runs the parts in the order of the table, on one engine. A name that is not in the table
    // measures nothing.
    for (const auto& part : parts)
        if (wanted.empty() || wanted == part.name)
            (bench.*part.measure)();
}
