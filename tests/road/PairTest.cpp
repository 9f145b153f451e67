// Two linked inputs: what they sound like, and what their microphones are given. The walk goes for $ZT_WALK_SECONDS from
// $ZT_WALK_SEED on.

#include "platform/app/ZTSafeParser.h"
#include "platform/ZTFolders.h"
#include "road/RunningSystem.h"
#include "support/NumberFrom.h"

#include <deque>
#include <random>
#include <set>

namespace
{
std::string quote (const std::string& text) { return '"' + text + '"'; }

constexpr auto seconds = [] (double count) { return std::chrono::milliseconds (int (count * 1000)); };
} // namespace

class PairRoad : public RunningSystem
{
protected:
    /** What leaves the monitors, the first phones and two line outputs. */
    std::vector<double> listen() const
    {
        const auto sound = cables.record ([] { std::this_thread::sleep_for (seconds (0.05)); });
        std::vector<double> heard;
        for (const int output : { int (monitorLeft), int (monitorRight), int (phonesLeft), int (phonesRight),
                                  int (line1), line1 + 1 })
            heard.push_back (sound.numFrames() > 0 ? sound.at (sound.numFrames() - 1, output) : -1);
        return heard;
    }

    bool hears (const std::vector<double>& wanted)
    {
        std::vector<double> heard;
        const bool isSame = eventually (
            [&]
            {
                heard = listen();
                return std::equal (heard.begin(), heard.end(), wanted.begin(),
                                   [] (double a, double b) { return std::abs (a - b) < 1e-4; });
            },
            std::chrono::seconds (10));
        if (! isSame)
            for (const double value : heard)
                std::printf ("%.5f ", value);
        return isSame;
    }

    bool feed() const { return cables.feed ({ 0.01f, 0.02f }); }

    const CardCables cables{ driver, card };
};

TEST_F (PairRoad, SoundsTheSameAfterALinkARecallAReplugAndARestart)
{
    MixerClient client (engine.getPort());
    client.set (monitor + "/CRMonitorLevel", "0.0");
    client.set ("/devices/0/outputs/18/MixInSource", "\"cue\"");
    client.set (input + "/preamps/0/Gain", "30.0");
    client.set (input + "/sends/2/Gain", "-20.0");
    const std::vector<std::pair<std::string, std::string>> ofRight{
        { "/preamps/0/Gain", "20.0" }, { "/preamps/0/Pad", "true" }, { "/preamps/0/Phase", "true" },
        { "/sends/2/Gain", "0.0" },    { "/FaderLevel", "-10.0" },
    };
    for (const auto& [name, value] : ofRight)
        client.set (secondInput + name, value);
    ASSERT_TRUE (feed());

    client.set (input + "/Stereo", "true");
    EXPECT_TRUE (hears ({ 0.1, 0.2, 0.01, 0.02, 0, 0 }));
    client.set (input + "/OutputDestination", "\"Line 1-2\"");
    const std::vector<double> wanted{ 0.1, 0.2, 0.01, 0.02, 0.1, 0.2 };
    EXPECT_TRUE (hears (wanted));

    client.ask (R"(post /SaveAsSnapshot {"snapshotName": "001 - Song/001 - Pair"})");
    client.set (input + "/Stereo", "false");
    for (const auto& [name, value] : ofRight)
        client.set (secondInput + name, value);
    client.set ("/Snapshot", "\"001 - Song/001 - Pair\"");
    EXPECT_TRUE (hears (wanted)) << "after a recall";

    pull();
    ASSERT_TRUE (isOnline (false));
    plug();
    ASSERT_TRUE (isOnline (true) && feed());
    EXPECT_TRUE (hears (wanted)) << "after a replug";

    ASSERT_TRUE (engine.stop());
    driver.kill();
    ASSERT_TRUE (driver.start() && feed() && engine.start());
    EXPECT_TRUE (hears (wanted)) << "after a restart";
}

/** Anything happens to the microphones of two units but one thing: nobody gives 48 V to a ribbon microphone. */
class PhantomPowerWalk : public RunningSystem
{
protected:
    static constexpr int numUnits = 2, numMicrophones = 4;
    /** By unit and socket. */
    using Microphone = std::pair<int, int>;

    PhantomPowerWalk() : RunningSystem (numUnits)
    {
        for (int pair = 0; pair < numUnits * numMicrophones / 2; ++pair)
            if (const int side = roll (3); side < 2)
                ribbons.insert ({ pair % numUnits, pair / numUnits * 2 + side });
    }

    int roll (int sides) { return std::uniform_int_distribution (0, sides - 1) (random); }
    static std::string channel (int device, int index)
    {
        return "/devices/" + std::to_string (device) + "/inputs/" + std::to_string (index);
    }
    std::string get (const std::string& path) const { return MixerClient (engine.getPort()).get (path); }
    std::string press (const std::string& path) const
    {
        return ask ("set " + path + (get (path) == "true" ? " false" : " true"));
    }
    std::string ask (const std::string& request) const
    {
        return request + " -> " + MixerClient (engine.getPort()).ask (request).substr (0, 60);
    }

    /** The unit that a mixer has, or waits for. */
    int unitOf (int device) const
    {
        return int (std::strtoull (get ("/devices/" + std::to_string (device) + "/DeviceHwID").c_str(),
                                   nullptr, 10)
                    & 0xFFFFFFFF)
               - 0xA1B2C3;
    }

    /** Whether somebody who switches the strip on gives 48 V to microphones that stand it. */
    bool standsPower (int device, int index) const
    {
        const int unit = unitOf (device);
        const bool isPair = get (channel (device, index) + "/Stereo") == "true";
        return ribbons.count ({ unit, index }) == 0 && (! isPair || ribbons.count ({ unit, index ^ 1 }) == 0);
    }

    bool hasPower (const Microphone& microphone) const
    {
        std::ostringstream command;
        command << "peek " << cardOf (microphone.first) << " " << std::hex
                << kRegMixerWindow + kMixerReadback;
        const auto answer = driver.control (command.str()); // an error when it is pulled
        return answer.find ("error") == std::string::npos
               && (std::strtoul (answer.c_str(), nullptr, 16) >> (6 * microphone.second + 3) & 1) != 0;
    }

    bool ribbonsAreSafe() const
    {
        return std::none_of (ribbons.begin(), ribbons.end(),
                             [this] (const Microphone& ribbon) { return hasPower (ribbon); });
    }

    /** Each strip of a unit that is there shows what its microphone has. */
    bool stripsAreRight() const
    {
        for (int device = 0; device < numUnits; ++device)
            for (int i = 0; i < numMicrophones
                            && get ("/devices/" + std::to_string (device) + "/DeviceOnline") == "true";
                 ++i)
                if ((get (channel (device, i) + "/preamps/0/48V") == "true")
                    != hasPower ({ unitOf (device), i }))
                    return false;
        return true;
    }

    std::string step (const char* way) const
    {
        const auto steps = ZTSafeParser::parseJson (
            juce::String (MixerClient (engine.getPort()).ask ("get /UndoRedo/values")));
        for (int i = 0; i < steps.size(); ++i)
            if (steps[i]["type"] == way)
                return ask ("set /UndoRedo " + steps[i]["value"].toString().toStdString());
        return {};
    }

    std::string turnPanel (int unit, int bit, bool on) const
    {
        std::ostringstream command;
        command << "panel " << cardOf (unit) << " 0 " << std::hex << (1u << bit) << " "
                << (on ? 1u << bit : 0);
        driver.control (command.str());
        std::this_thread::sleep_for (seconds (0.5));
        return command.str();
    }

    /** Mixers and their strips change places with the units, and nobody presses a strip that is about to do that. */
    void awaitUnits (int count) const
    {
        EXPECT_TRUE (eventually (
            [&]
            {
                int numOnline = 0;
                for (int device = 0; device < numUnits; ++device)
                    numOnline += get ("/devices/" + std::to_string (device) + "/DeviceOnline") == "true";
                return numOnline == count;
            }));
    }

    std::string act()
    {
        const int device = roll (numUnits), index = roll (numMicrophones), unit = unitOf (device);
        const auto strip = channel (device, index), power = strip + "/preamps/0/48V";
        const auto name = std::to_string (roll (3)), snapshot = quote ("001 - Song/00" + name + " - Part");
        const bool isOn = get (power) == "true",
                   mayPress = isOn ? roll (3) == 0 : standsPower (device, index);
        const int turn = roll (100);
        if (turn < 30)
            return mayPress ? press (power) : "lets it be";
        if (turn < 55)
            return press (strip + "/Stereo");
        if (turn < 60)
            return mayPress ? turnPanel (unit, 6 * index + 3, ! isOn) : "lets it be";
        if (turn < 65)
            return turnPanel (unit, 6 * (index & ~1) + 2, get (strip + "/Stereo") != "true");
        if (turn < 69)
        {
            pull (unit);
            awaitUnits (driver.control ("trace " + cardOf (1 - unit)).find ("error") == std::string::npos);
            return "pulls " + cardOf (unit);
        }
        if (turn < 76)
        {
            for (int i = 0; i < numUnits; ++i)
                plug ((unit + i) % numUnits);
            awaitUnits (numUnits);
            if (roll (5) != 0)
                return "plugs all";
            EXPECT_TRUE (engine.stop() && engine.start());
            return "starts the mixer anew";
        }
        if (turn < 79)
            return ask ("post /SaveSessionAs {\"name\": " + quote (name) + "}");
        if (turn < 82)
            return ask ("post /SaveAsSnapshot {\"snapshotName\": " + snapshot + "}");
        if (turn < 86)
            return ask ("set /Session " + quote (name));
        if (turn < 90)
            return ask ("set /Snapshot " + snapshot);
        return step (turn < 96 ? "undo" : "redo");
    }

    const int seed = numberFrom ("ZT_WALK_SEED", 1);
    std::mt19937 random{ unsigned (seed) };
    std::set<Microphone> ribbons;
};

TEST_F (PhantomPowerWalk, NoMicrophoneHasWhatNobodyGaveIt)
{
    ASSERT_TRUE (isOnline (true, 1));
    const auto end =
        std::chrono::steady_clock::now() + std::chrono::seconds (numberFrom ("ZT_WALK_SECONDS", 10));
    std::deque<std::string> last;
    for (int step = 0; std::chrono::steady_clock::now() < end; ++step)
    {
        last.push_back (act());
        if (last.size() > 25)
            last.pop_front();

        bool isSafe = true;
        const auto isQuiet = [&] { return ! (isSafe = isSafe && ribbonsAreSafe()) || stripsAreRight(); };
        const bool isRight = roll (4) == 0 || eventually (isQuiet, std::chrono::seconds (10));
        if (isSafe && ribbonsAreSafe() && isRight)
            continue;

        for (const auto& [unit, socket] : ribbons)
            last.push_back ("ribbon at " + cardOf (unit) + " " + std::to_string (socket)
                            + (hasPower ({ unit, socket }) ? " has 48 V" : ""));
        std::string story;
        for (const auto& event : last)
            story += "  " + event + "\n";
        FAIL() << "seed " << seed << ", step " << step << (isRight ? "" : ": a strip is wrong") << "\n"
               << story;
    }
}
