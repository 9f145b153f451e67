// What a gesture costs from the client to the card and back, measured on the real programs. Every figure
// stands beside its yardstick, which is measured in the same run. One part alone: requests, drag, card,
// meters, memory, question, recalls, sessions, waits, crowd or stand-in.

#include "EchoServer.h"
#include "FaderHand.h"
#include "Figures.h"
#include "road/CardCables.h"
#include "support/DriverProcess.h"
#include "support/EngineProcess.h"
#include "support/EveryRequest.h"
#include "support/HiddenDisplay.h"
#include "support/PrivateHome.h"
#include "support/SlowDisk.h"

#include <atomic>
#include <cmath>
#include <fcntl.h>
#include <map>
#include <memory>

namespace
{
// Turns a running channel number into unit and input: channel 27 is input 1 of unit 1.
constexpr int cNumInputs = 26, cNumAuxes = 2;
// Without the trailing /value: set and get of the client take the path like this, while requests
// sent as raw text add it themselves.
const std::string cFader = "/devices/0/inputs/0/FaderLevel";
const std::string cMeter = "/devices/0/inputs/0/meters/0/MeterLevel";

//======================================================================================================================

double roundTrip (MixerClient& client, const std::vector<std::string>& requests)
{
    size_t next = 0;
    // The median is in milliseconds, the reports want microseconds. Each round waits for its
    // answer before the next request, so there is never more than one under way.
    return 1000
           * medianOf (20000,
                       [&]
                       {
                           // Goes round the list, so two requests with different values alternate.
                           client.send (requests[next++ % requests.size()]);
                           client.next();
                       });
}

void measureRequests (int port)
{
    // Stands before the client that connects to it, so it is also destroyed after it.
    const EchoServer echo;
    MixerClient plain (echo.port), client (port);
    // The same client code talks to both servers, so the ratio shows what the engine adds to a
    // bare exchange. The language leaves open which of the two round trips runs first, and neither
    // depends on the other.
    const auto compare = [&] (const char* figure, const std::vector<std::string>& requests)
    {
        report (figure, roundTrip (client, requests), "us", "bare echo, us", roundTrip (plain, requests),
                "under 3 times");
    };
    compare ("get, round trip", { "get " + cFader + "/value" });
    // Two values in turn, so that every set really moves the fader; repeating one value would
    // measure a set without a change.
    compare ("set with its update, round trip",
             { "set " + cFader + "/value -6.0", "set " + cFader + "/value -7.0" });
}

void measureSetToCard (const DriverProcess& driver, int port)
{
    MixerClient client (port);
    Times times, polls;

    for (int i = 0; i < 500; ++i)
    {
        driver.control ("trace a1b2c3");
        const auto start = Clock::now();
        // The values run from -1.0 to -60.0 and start again, so neighbouring rounds never send the
        // same one.
        client.send ("set " + cFader + "/value " + std::to_string (-1 - i % 60) + ".0");

        // Looks again without a pause. The time found can therefore be too long by about one look,
        // which is why the cost of a look is the yardstick.
        while (driver.control ("trace a1b2c3").find ("001d0004 00000000 00000000") == std::string::npos)
            continue;

        times.push_back (millisecondsSince (start));
        // Takes the answer to the set off the connection once the clock has been read, so that it
        // neither counts nor piles up.
        client.next();
        polls.push_back (timeOf ([&] { driver.control ("trace a1b2c3"); }));
    }

    report ("set to the words on the card's ring", median (times), "ms", "looking at the card once, ms",
            median (polls), "under 1 ms");
}

//======================================================================================================================

/** Faders that move together, a hundred sets a second on each, and what another client feels of it. */
void measureDrag (EngineProcess& engine, int numChannels)
{
    // With 32 channels that makes 25,600 sets in all, which is also the number of answers the
    // reader waits for.
    constexpr int setsPerSecond = 100, seconds = 8;
    MixerClient mover (engine.getPort()), other (engine.getPort());
    std::atomic<int> numAnswers{ 0 };
    // Reads the answers while the main thread sends, so that they don't pile up on the mover's
    // connection. One thread only sends and the other only receives. The reader ends at the full
    // count or at the first empty answer.
    std::thread reader (
        [&]
        {
            while (numAnswers < numChannels * setsPerSecond * seconds && ! mover.next().empty())
                ++numAnswers;
        });

    Times waits;
    const auto before = processorTime (engine.id(), true);
    const auto start = Clock::now();
    for (int step = 0; step < setsPerSecond * seconds; ++step)
    {
        for (int i = 0; i < numChannels; ++i)
            mover.send ("set /devices/" + std::to_string (i / cNumInputs) + "/inputs/"
                        + std::to_string (i % cNumInputs) + "/FaderLevel/value "
                        + std::to_string (-(step % 60)) + ".0");
        // Asked on another connection right after the burst of sets, when the engine has the most
        // to do.
        waits.push_back (timeOf ([&] { other.get ("/devices/0/inputs/0/Pan"); }));
        // Waits for a fixed point in time, start plus 10 ms for each step, and not for a fixed
        // span. A late step thus doesn't push back the ones after it, and the rate stays at a
        // hundred a second.
        std::this_thread::sleep_until (start + std::chrono::milliseconds (1000 / setsPerSecond) * (step + 1));
    }
    // Processor seconds over elapsed seconds: 2 s of work in 8 s are 25 %. It is taken before the
    // join, so waiting for late answers doesn't thin it out.
    const auto load = 100 * (processorTime (engine.id(), true) - before) / (millisecondsSince (start) / 1000);
    // Read before the join on purpose: answers that come later count as not in time. 24,320 of
    // 25,600 would be 95 %.
    const auto answered = 100.0 * numAnswers / (numChannels * setsPerSecond * seconds);
    reader.join();

    const auto faders = std::to_string (numChannels) + " faders move, ";
    report (faders + "load of the message thread", load, "%", "one core, %", 100, "under 50 %");
    report (faders + "sets answered in time", answered, "%", "sent, %", 100, "all");
    report (faders + "get of another client", median (waits), "ms", "the worst one, ms",
            *std::max_element (waits.begin(), waits.end()), "");
}

// Builds one request with 30 paths: the pulse, one output, 26 inputs and two auxes. The first
// input has to be among them, because newestLevel looks for its level.
std::string meterSubscription()
{
    std::string text = "subscribe {\"paths\": [\"/MeterPulse\", \"/devices/0/outputs/22/meters/0\"";

    for (int i = 0; i < cNumInputs; ++i)
        text += ", \"/devices/0/inputs/" + std::to_string (i) + "/meters/0\"";
    for (int i = 0; i < cNumAuxes; ++i)
        text += ", \"/devices/0/auxs/" + std::to_string (i) + "/meters/0\"";

    return text + "]}";
}

/** The level of the first input in a message of the server; 0 when there is none. */
double newestLevel (const std::string& message)
{
    const std::string data = "\"data\": ";
    // The path comes first in the message and its value behind the next data mark, so the search
    // for the mark starts at the path. The number is read up to the first character that doesn't
    // belong to it.
    const auto place = message.find (cMeter);
    // The 0 can't be mistaken for a level that measureMeters waits for, as those lie between -60
    // and -5.
    return place != std::string::npos ? std::atof (message.c_str() + message.find (data, place) + data.size())
                                      : 0;
}

/** The cost of the meters, and how long a new level of the card takes to the last of the clients. */
void measureMeters (const DriverProcess& driver, EngineProcess& engine, int numClients)
{
    // Declared before the thread that uses their handles, and the thread is joined before they go.
    std::vector<std::unique_ptr<MixerClient>> clients;

    for (int i = 0; i < numClients; ++i)
    {
        clients.push_back (std::make_unique<MixerClient> (engine.getPort()));
        clients.back()->send ("subscribe mode=multi");
        clients.back()->send (meterSubscription());
    }

    std::atomic<bool> done{ false };
    // Empties the connections of all clients but the last, so that the engine can keep sending to
    // them. The bytes are thrown away unread, which keeps this program's own share of the
    // processor small.
    std::thread others (
        [&]
        {
            std::vector<pollfd> handles;
            std::vector<char> buffer (1u << 18);
            // Written as i + 1 because size() - 1 would wrap round on an empty list. With a single
            // client no handle is collected, and poll simply waits.
            for (size_t i = 0; i + 1 < clients.size(); ++i)
                handles.push_back ({ clients[i]->getHandle(), POLLIN, 0 });

            // The 10 ms limit of poll lets the thread notice the end even when no message arrives.
            while (! done)
            {
                ::poll (handles.data(), handles.size(), 10);
                for (const auto& handle : handles)
                    if (handle.revents != 0)
                        ::recv (handle.fd, buffer.data(), buffer.size(), MSG_DONTWAIT);
            }
        });

    Times ages;
    auto& last = *clients.back();
    driver.control ("level a1b2c3 0 -20");
    last.next(); // the subscription's answer
    const auto start = Clock::now();
    const auto before = processorTime (engine.id());

    // rising levels show at once; falling ones sink at the meters' own pace
    for (int step = 0; millisecondsSince (start) < 4000; step = (step + 1) % 12)
    {
        // Twelve levels from -60 to -5 in steps of 5, then from the start again.
        const double level = -60 + 5 * step;
        const auto change = Clock::now();
        driver.control ("level a1b2c3 0 " + std::to_string (level));

        // Reads on until the last client sees the new level to within 0.1. Messages without the
        // meter, or with an older level, are passed over; a closed connection ends the wait.
        while (std::abs (newestLevel (last.next()) - level) > 0.1 && last.isOpen())
            continue;

        // Step 0 drops from -5 to -60, or from -20 in the first round, so its time would be that
        // of the sinking. It is waited for but not counted.
        if (step > 0)
            ages.push_back (millisecondsSince (change));
    }

    const auto load = 100 * (processorTime (engine.id()) - before) / (millisecondsSince (start) / 1000);
    // The thread must be over before the clients are destroyed, because it holds their bare
    // handles.
    done = true;
    others.join();

    const auto number = std::to_string (numClients);
    report ("meters to " + number + " clients, load of the engine", load, "%", "one core, %", 100,
            numClients == 64 ? "under 25 %" : "");
    report ("meters to " + number + " clients, age of the newest", median (ages), "ms",
            "the engine's tick, ms", 30, "");
}

//======================================================================================================================

/** How soon a plug-in is there for one client, while another one has caused a question that nobody answers. */
/** Starts the engine, and tells it with a launch without -silent that somebody sits there. */
void startWithUser (EngineProcess& engine)
{
    engine.start();
    ChildProgram launch;
    launch.start ("zt-mixer-engine", {});
    // The second launch has to end before anyone goes on, so that it isn't running beside the
    // engine during a measurement.
    eventually ([&] { return ! launch.isRunning(); });
}

void measureQuestion (EngineProcess& engine)
{
    if (! HiddenDisplay::get().isRunning())
        return;

    engine.stop();
    ::unsetenv ("ZTK_INSTALL_SUPPORT"); // with the plug-ins that come with the programs
    // Comes after the stop and the change of the environment, because a program receives its
    // environment when it starts. The variable stays unset for whatever main measures later.
    startWithUser (engine);

    MixerClient asker (engine.getPort()), other (engine.getPort());
    const std::string insert = "/devices/0/inputs/1/effects/0/EffectName";
    // One round puts the plug-in in and takes it out again, so each round starts with an empty
    // insert.
    const auto load = [&]
    {
        return medianOf (30,
                         [&]
                         {
                             other.set (insert, "\"ZTK Sample Strip\"");
                             other.set (insert, "\"\"");
                         });
    };

    // Has to be measured before the question is raised, on the same engine and the same insert.
    const auto without = load();
    asker.set (cFader, "-7.0");
    asker.ask ("post /NewSession {}");
    // An empty text in quotation marks is two characters long, so more than two means that a
    // question is there.
    const bool isOpen = eventually ([&] { return other.get ("/Question").size() > 2; });
    // If no question came up there is nothing to compare, and not-a-number shows that instead of a
    // figure that looks measured.
    report ("a plug-in comes and goes beside a question", isOpen ? load() : std::nan (""), "ms",
            "without a question, ms", without, "under 1.2 times");
    // Answers the question at last, so that it doesn't stay open in an engine that main still
    // owns.
    asker.ask ("post /CloseModalDialog {}");
}

/** From the request on, in milliseconds, until what leaves the card no longer changes. */
double timeUntilHeard (const CardCables& cables, const std::function<void()>& change)
{
    // 44.1 frames a millisecond is a rate of 44,100 a second. The tolerance is 1 % of the final
    // value: for an end of 0.5 the signal may be off by 0.005.
    constexpr double framesPerMs = 44.1, tolerance = 0.01;
    // The change is made while the recording runs, so frame 0 lies just before the request. The
    // half second afterwards must be long enough for the mix to settle, because the last frame is
    // taken as the final value.
    const auto recording = cables.record (
        [&change]
        {
            change();
            std::this_thread::sleep_for (std::chrono::milliseconds (500));
        });
    size_t frame = recording.numFrames();
    const double end = frame > 0 ? recording.at (frame - 1, monitorLeft) : 0;
    // Walks back from the end over all frames that already have the final value. What remains ends
    // with the last frame that still differed: 441 frames are 10 ms. An empty recording gives 0.
    // It works only if the signal is steady before and after the change.
    while (frame > 0 && std::abs (recording.at (frame - 1, monitorLeft) - end) <= tolerance * std::abs (end))
        --frame;
    return double (frame) / framesPerMs;
}

/** Two mixes that differ in gain and fader, and in an insert if there is one. */
void measureRecalls (const std::string& insert)
{
    ::unsetenv ("ZTK_INSTALL_SUPPORT"); // with the plug-ins that come with the programs
    DriverProcess driver;
    EngineProcess engine;
    driver.start();
    engine.start();
    MixerClient client (engine.getPort());
    const CardCables cables (driver, "a1b2c3");
    // The recording is judged by its level, so what is fed in must not vary by itself.
    cables.feed ({ 0.01f });
    client.set ("/devices/0/outputs/22/CRMonitorLevel", "0.0");

    const std::string input = "/devices/0/inputs/0", gain = input + "/effects/0/parameters/0/NormalizedValue";
    // The insert has to be chosen before its parameter can be set below; an empty name leaves the
    // place empty.
    client.set (input + "/effects/0/EffectName", "\"" + insert + "\"");
    const auto save =
        [&] (const char* name, const char* preampGain, const char* fader, const char* insertGain)
    {
        client.set (input + "/preamps/0/Gain", preampGain);
        client.set (cFader, fader);
        // Repeats the set until the answer is the value asked for. The two are compared as text,
        // so the value must be spelled as the engine writes it, such as 0.25. Without an insert
        // there is no such parameter, and the step is left out.
        if (! insert.empty())
            eventually ([&] { return client.set (gain, insertGain) == insertGain; });
        client.ask (std::string ("post /SaveAsSnapshot {\"snapshotName\": \"001 - Bench/") + name + "\"}");
    };
    save ("001 - Loud", "20.0", "-3.0", "0.25");
    // Saved last, so the soft mix is the current one and the first recall, of the loud one, brings
    // a change.
    save ("002 - Soft", "12.0", "-9.0", "0.5");

    Times recalls, faders;
    for (int i = 0; i < 20; ++i)
    {
        // The fader is moved after each recall to a place that neither mix uses: -12.0 after the
        // loud one with -3.0, -6.0 after the soft one with -9.0. Every recall and every move
        // therefore changes what is heard, without which timeUntilHeard would have nothing to
        // find.
        const bool isSoft = i % 2 != 0;
        recalls.push_back (timeUntilHeard (cables,
                                           [&] {
                                               client.set ("/Snapshot", isSoft
                                                                            ? "\"001 - Bench/002 - Soft\""
                                                                            : "\"001 - Bench/001 - Loud\"");
                                           }));
        faders.push_back (timeUntilHeard (cables, [&] { client.set (cFader, isSoft ? "-6.0" : "-12.0"); }));
    }
    report (insert.empty() ? "recall until the new mix is heard" : "the same with an insert",
            median (recalls), "ms", "a fader until it is heard, ms", median (faders), "");
}

void waitUntilServing (int port)
{
    // Each try makes a connection of its own, so one attempted before the engine listens doesn't
    // spoil the later ones.
    eventually ([port] { return MixerClient (port).get ("/MixerState") == "1"; });
}

void writeThrough (const std::string& path, size_t size)
{
    const std::string data (size, 'x');
    // Starts from an empty file every time, and fsync makes the time include the way to the disk
    // and not just to the system's cache.
    const int file = ::open (path.c_str(), O_CREAT | O_TRUNC | O_WRONLY, 0600);
    if (::write (file, data.data(), data.size()) > 0)
        ::fsync (file);
    ::close (file);
}

void measureSessions (int numUnits)
{
    DriverProcess driver;
    EngineProcess engine;
    driver.start();
    // Starts at 1 because the driver brings the first unit itself: four units take three more.
    for (int i = 1; i < numUnits; ++i)
        driver.control ("plug corvane a1b2d" + std::to_string (i));

    engine.start();
    const auto units = " of " + std::to_string (numUnits) + (numUnits == 1 ? " unit" : " units");
    const auto file = std::string (std::getenv ("HOME")) + "/yardstick";
    {
        MixerClient client (engine.getPort());
        client.ask ("post /SaveSessionAs {\"name\": \"Bench.ztkmix\"}");
        // The yardstick grows with the session, by 130,000 bytes for each unit: four units write
        // 520,000.
        const auto write =
            medianOf (20, [&] { writeThrough (file, 130000 * static_cast<size_t> (numUnits)); });
        report ("save a session" + units, medianOf (20, [&] { client.ask ("post /SaveSession"); }), "ms",
                "write such a file through, ms", write, "under 100 ms");
        report ("load a session" + units, medianOf (10, [&] { client.set ("/Session", "\"Bench\""); }), "ms",
                "write such a file through, ms", write, "under 100 ms");
    }

    Times starts, programs;
    for (int i = 0; i < 5; ++i)
    {
        // Outside both clocks. Each round leaves the engine running, so the next one has to stop
        // it first.
        engine.stop();
        programs.push_back (timeOf (
            [&]
            {
                ChildProgram other;
                other.start ("zt-mixer-engine", { "-silent", "-quit" });
                eventually ([&] { return ! other.isRunning(); });
            }));
        starts.push_back (timeOf (
            [&]
            {
                // Calls the start of the base class, so that the clock covers just the launch and
                // the wait for the first right answer, and nothing that the engine's own start may
                // add.
                engine.ChildProgram::start ("zt-mixer-engine", { "-silent" });
                waitUntilServing (engine.getPort());
            }));
    }

    // Cuts the leading " of" from the text: " of 4 units" becomes " 4 units".
    report ("start to listening with" + units.substr (3), median (starts), "ms",
            "the program alone, -quit, ms", median (programs), "under 500 ms");
}

/** How long others wait at most for an answer while a snapshot is recalled. */
double waitForRecall (int port, const std::string& snapshot)
{
    // Two connections, so that the questions of one don't queue behind the recall of the other.
    MixerClient hand (port), other (port);
    Times longest;
    for (int i = 0; i < 20; ++i)
    {
        longest.push_back (0);
        std::atomic<bool> isOver{ false };
        std::thread recall (
            [&]
            {
                hand.set ("/Snapshot", snapshot);
                isOver = true;
            });
        // Asks without a pause until the recall is answered and keeps the longest wait, since a
        // single question could fall beside the busy moment. The median of the 20 longest keeps
        // one odd recall from deciding the figure.
        while (! isOver)
            longest.back() = std::max (longest.back(), timeOf ([&] { other.get (cFader); }));
        recall.join();
    }
    return median (longest);
}

void measureRecallBesideStandIn()
{
    // Carries its own quotation marks, as it serves both as a value inside the JSON of the request
    // and as the value of a set.
    const std::string name = "\"001 - Song/001 - Verse\"";
    DriverProcess driver (2);
    EngineProcess engine;
    driver.start();
    engine.start();
    const auto secondIsOnline = [&engine] (const char* online)
    {
        return eventually (
            [&] { return MixerClient (engine.getPort()).get ("/devices/1/DeviceOnline") == online; });
    };
    secondIsOnline ("true");
    MixerClient (engine.getPort()).ask ("post /SaveAsSnapshot {\"snapshotName\": " + name + "}");
    // Measured while the second unit is still the one that the snapshot was saved with.
    const double itself = waitForRecall (engine.getPort(), name);

    driver.control ("unplug a1b2c4");
    // The old unit must be seen to go before the new one is plugged in. Otherwise the wait for
    // "true" could be satisfied by the unit that is leaving.
    secondIsOnline ("false");
    driver.control ("plug corvane a1b2c5");
    secondIsOnline ("true");
    report ("others wait for a recall beside a stand-in", waitForRecall (engine.getPort(), name), "ms",
            "with the unit itself, ms", itself, "under 1.3 times");
}

//======================================================================================================================

/** What every command and every property costs somebody else, who moves a fader meanwhile. */
void measureWaits()
{
    constexpr int diskMs = 500;
    // 15 << 20 is 15,728,640 characters.
    const auto longText = juce::String::repeatedString ("x", 15 << 20);
    // Sorted with the longest wait first; a multimap, so that equal waits don't displace each
    // other.
    std::multimap<double, std::string, std::greater<>> waits;
    double without = 0;

    for (const std::string where : { "slow disk", "15 MB of text", "four units" })
    {
        DriverProcess driver (where == "four units" ? 4 : 1);
        driver.start();
        // Set up before the engine starts, with a delay of 0 when another hardship is being tried.
        const SlowDisk disk (where == "slow disk" ? diskMs : 0);
        EngineProcess engine;
        engine.start();

        FaderHand hand (engine.getPort());
        MixerClient client (engine.getPort());
        EveryRequest every (client);
        // The first three seconds let the start-up pass, and their longest wait is thrown away.
        // The next three give the quiet yardstick, of which the largest of the three set-ups is
        // kept.
        std::this_thread::sleep_for (std::chrono::seconds (3));
        hand.takeLongest();
        std::this_thread::sleep_for (std::chrono::seconds (3));
        without = std::max (without, hand.takeLongest());

        for (const auto& request : where == "15 MB of text" ? every.with (longText) : every.plain())
        {
            every.carryOut (request);
            // The pause gives the work that a request leaves behind time to show, so that it is
            // booked to this request and not to the next.
            std::this_thread::sleep_for (std::chrono::milliseconds (30));
            waits.emplace (hand.takeLongest(), request.name + ", " + where);
        }
    }

    int numLeft = 10;
    // Reports the ten longest waits and passes over the rest.
    for (const auto& [wait, cause] : waits)
        if (numLeft-- > 0)
            report (cause, wait, "ms", "the longest wait without, ms", without, "under 100 ms");
}

/** The same for clients that want dialogs on the mixer's screen. */
void measureDialogs()
{
    if (! HiddenDisplay::get().isRunning())
        return;

    DriverProcess driver;
    driver.start();
    EngineProcess engine;
    startWithUser (engine);
    FaderHand hand (engine.getPort());
    std::this_thread::sleep_for (std::chrono::seconds (3));
    hand.takeLongest();
    std::this_thread::sleep_for (std::chrono::seconds (3));
    const auto without = hand.takeLongest();
    const auto reportWait = [&] (const std::string& name)
    {
        // Waits first, so that delayed effects of the requests fall into this figure. Taking the
        // longest wait also clears it for the next report.
        std::this_thread::sleep_for (std::chrono::seconds (3));
        report (name, hand.takeLongest(), "ms", "the longest wait without, ms", without, "under 100 ms");
    };

    MixerClient eager (engine.getPort());
    for (int i = 0; i < 1000; ++i)
        eager.ask ("post /Import {\"type\": \"IOMapPreset\"}");
    reportWait ("1,000 requests for a list of files");

    // Kept until the function ends, so that all 20 connections are still open while the waits are
    // measured. They send without waiting for an answer, which might not come before the question
    // is settled.
    std::vector<std::unique_ptr<MixerClient>> clients;
    for (int i = 0; i < 20; ++i)
    {
        clients.push_back (std::make_unique<MixerClient> (engine.getPort()));
        clients.back()->send ("post /NewSession {}");
    }
    reportWait ("20 clients ask for a new session");
}

/** The same for clients that all send something long at once. */
void measureCrowd()
{
    constexpr int numClients = 100;
    constexpr size_t size = 15 << 20;
    // Repeats the part until the whole has about 15 MB: "[]," has three characters and is repeated
    // 5,242,880 times. The list below adds a last "[]", because the repeated part ends with a
    // comma.
    const auto repeated = [] (const std::string& part)
    { return juce::String::repeatedString (part.c_str(), int (size / part.size())).toStdString(); };
    const std::pair<const char*, std::string> messages[] = {
        { "names", "set /devices/0/inputs/1/Name/value \"" + repeated ("x") + "\"" },
        { "lists", "{\"path\": \"x\", \"data\": [" + repeated ("[],") + "[]]}" },
        { "states", "post /FromXML {\"path\": \"/devices/0/inputs/1\", \"xml\": \"<mixer_object "
                    "type='kInput' version='3' state='"
                        + repeated ("x") + "'/>\"}" },
    };

    DriverProcess driver;
    driver.start();
    for (const auto& [name, message] : messages)
    {
        // A new engine for each kind of message, because the peak of its memory covers its whole
        // life and would otherwise still contain the kind before.
        EngineProcess engine;
        engine.start();
        FaderHand hand (engine.getPort());
        std::this_thread::sleep_for (std::chrono::seconds (3));
        hand.takeLongest();
        std::this_thread::sleep_for (std::chrono::seconds (3));
        const auto without = hand.takeLongest();

        std::vector<std::thread> clients;
        for (int i = 0; i < numClients; ++i)
            clients.emplace_back (
                [&engine, &text = message]
                {
                    MixerClient client (engine.getPort());
                    client.send (text);
                    client.next (2000);
                });
        for (auto& client : clients)
            client.join();

        const auto crowd = "100 clients with 15 MB of " + std::string (name);
        report (crowd, hand.takeLongest(), "ms", "the longest wait without, ms", without, "under 100 ms");
        // VmHWM is the highest resident memory that Linux has noted for the process; the yardstick
        // is what it holds once all clients are gone.
        report (crowd + ", memory", residentMegabytes (engine.id(), "VmHWM:"), "MB", "afterwards, MB",
                residentMegabytes (engine.id()), "under 800 MB");
    }
}

//======================================================================================================================

void measureMemory (EngineProcess& engine)
{
    // The hours are counted in changes, not in time: each one is 36,000 sets, sent as fast as they
    // are answered.
    constexpr int changesPerHour = 36000; // ten a second
    MixerClient client (engine.getPort());
    const auto atStart = residentMegabytes (engine.id());
    double before = atStart;

    for (int hour = 1; hour <= 3; ++hour)
    {
        for (int i = 0; i < changesPerHour; ++i)
        {
            const auto channel = "/devices/0/inputs/" + std::to_string (i % cNumInputs);
            const auto level = std::to_string (-(i % 60)) + ".0";
            switch (i % 3)
            {
                case 0:
                    client.set (channel + "/FaderLevel", level);
                    break;
                case 1:
                    client.set (channel + "/Pan", i % 2 != 0 ? "0.5" : "-0.5");
                    break;
                case 2:
                    client.set (channel + "/Mute", i % 2 != 0 ? "true" : "false");
                    break;
            }
        }

        const auto now = residentMegabytes (engine.id());
        report ("memory after " + std::to_string (hour) + " h of changes", now, "MB",
                hour == 1 ? "after start, MB" : "an hour before, MB", before, "no growth");
        // Each hour is compared with the one before, so steady growth shows up again every hour
        // and isn't hidden behind the rise after the start.
        before = now;
    }
}
} // namespace

/** Without a word all of them are measured. */
int main (int argc, char** argv)
{
    const PrivateHome home;
    // Looks at the first word alone. A word that matches no part leaves the table with its
    // heading.
    const auto isWanted = [&] (const char* part) { return argc < 2 || std::strcmp (argv[1], part) == 0; };
    std::printf ("%-46s %10s %-5s  %-34s %9s  %8s  %s\n", "figure", "measured", "", "yardstick", "", "ratio",
                 "aim");
    {
        // Shared by the parts in this block and gone at its end, since the parts below start
        // programs of their own.
        DriverProcess driver;
        EngineProcess engine;
        if (! driver.start() || ! engine.start())
        {
            std::fprintf (stderr, "The programs did not start; nothing was measured.\n");
            return 1;
        }

        if (isWanted ("requests"))
            measureRequests (engine.getPort());
        if (isWanted ("drag"))
        {
            // 32 faders need a second unit, as one has 26 inputs. It is unplugged afterwards, so
            // that the next parts find a single unit again.
            driver.control ("plug corvane a1b2d1");
            eventually ([&]
                        { return MixerClient (engine.getPort()).get ("/devices/1/DeviceOnline") == "true"; });
            measureDrag (engine, 32);
            driver.control ("unplug a1b2d1");
        }
        if (isWanted ("card"))
            measureSetToCard (driver, engine.getPort());
        if (isWanted ("meters"))
            for (const int clients : { 1, 16, 64, 256 })
                measureMeters (driver, engine, clients);
        if (isWanted ("memory"))
            measureMemory (engine);
        // Comes last in the block because it restarts the engine in another environment and with a
        // user.
        if (isWanted ("question"))
            measureQuestion (engine);
    }
    if (isWanted ("recalls"))
        for (const std::string insert : { "", "ZTK Sample Strip" })
            measureRecalls (insert);
    if (isWanted ("sessions"))
        for (const int units : { 1, 2, 4 })
            measureSessions (units);
    if (isWanted ("waits"))
    {
        measureWaits();
        measureDialogs();
    }
    if (isWanted ("crowd"))
        measureCrowd();
    if (isWanted ("stand-in"))
        measureRecallBesideStandIn();
}
