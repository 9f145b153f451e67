// What one hears is what the strips show: a desk on paper, which knows nothing but the strips, against what leaves two linked
// cards. It goes for $ZT_WALK_SECONDS from $ZT_WALK_SEED on.

#include "platform/app/ZTSafeParser.h"
#include "road/RunningSystem.h"
#include "support/NumberFrom.h"

#include <deque>
#include <numeric>
#include <optional>
#include <random>

namespace
{
constexpr int numUnits = 2, numLines = 8, numSnapshots = 3, numSockets = 18;

/** Microphones, lines and a digital pair, each at the socket of its number. */
std::vector<int> inputsOf (int unit)
{
    // The numbers are sockets as well as channels, and a caller uses them as an index into
    // numSockets constants, so they have to stay below 18.
    const auto& card = WalkedCard::of (unit);
    std::vector<int> inputs ((size_t) card.numAnalog);
    std::iota (inputs.begin(), inputs.end(), 0);
    inputs.insert (inputs.end(), { card.digitalInput, card.digitalInput + 1 });
    return inputs;
}

// -144 dB and less is silence and gives a true 0. Otherwise -20 dB gives 0.1 and 0 dB gives 1.
double linear (double dB) { return dB <= -144 ? 0 : std::pow (10, dB / 20); }

/** What a signal brings to two sides. */
struct Sides
{
    double left = 0, right = 0;

    // The power stays the same from side to side: -1 gives 1 and 0, the middle gives 0.707 to
    // both, and 1 gives 0 and 1.
    static Sides at (double pan)
    {
        const double angle = (pan + 1) * juce::MathConstants<double>::pi / 4;
        return { std::cos (angle), std::sin (angle) };
    }
    void add (double amplitude, Sides share)
    {
        left += amplitude * share.left;
        right += amplitude * share.right;
    }
};

/** What a strip shows, by the names that clients know. */
struct Strip
{
    // The properties of the channel itself, of its preamp 0, and of its sends 0 and 2. What a
    // channel doesn't have is void here, and the questions below rely on that.
    juce::var own, preamp, aux, cue;

    double number (const char* name) const { return own[name]; }
    bool is (const char* name) const { return own[name]; }
    bool hasPreamp() const { return ! preamp["48V"].isVoid(); }
    bool isLine() const { return own["IOType"] == "Line"; }
    // A channel without this switch counts as being in the monitors.
    bool isInMonitors() const
    {
        return own["OutputMonitorMixEnable"].isVoid() || is ("OutputMonitorMixEnable");
    }
};
} // namespace

// Each step changes something through the client. Then look() reads the strips, workOut() predicts
// the outputs from them alone, and listen() measures what comes out. Both lists have to keep the
// same order, since they are compared by index: two monitors, two phones, then eight lines for
// each unit, which makes 20 values for two units.
class PaperDesk : public RunningSystem
{
protected:
    PaperDesk() : RunningSystem (numUnits) {}

    void SetUp() override
    {
        RunningSystem::SetUp();
        client.emplace (engine.getPort());
        for (int unit = 0; unit < numUnits; ++unit)
        {
            ASSERT_TRUE (isOnline (true, unit));
            // No two are alike, or one that stands in for another would sound right.
            std::vector<float> constants (numSockets);
            // Input 0 gets 0.0004 on the first unit and 0.000444 on the second, and input 1 of the
            // first gets 0.000548. Sockets that aren't in the list stay at 0.
            for (const int input : inputsOf (unit))
                constants[size_t (input)] = 0.0004f * (1 + 0.37f * float (input) + 0.11f * float (unit));
            feeds.push_back (constants);
            cables.emplace_back (driver, cardOf (unit));
            ASSERT_TRUE (cables.back().feed (constants));
        }
        client->set (monitor + "/CRMonitorLevel", "0.0");
        // The first phones get the cue mix, which is what workOut() expects there.
        client->set ("/devices/0/outputs/" + std::to_string (firstModel.firstCue) + "/MixInSource",
                     "\"cue\"");
        // A recall ends the history: nobody undoes these two.
        for (int part = 0; part < numSnapshots; ++part)
            ask ("post /SaveAsSnapshot {\"snapshotName\": " + snapshot (part) + "}");
        ask ("set /Snapshot " + snapshot (0));
    }

    static std::string snapshot (int number)
    {
        return "\"001 - Song/00" + std::to_string (number) + " - Part\"";
    }
    static std::string pathOf (int unit, int input)
    {
        return "/devices/" + std::to_string (unit) + "/inputs/" + std::to_string (input);
    }

    using Strips = std::map<std::pair<int, int>, Strip>; ///< by unit and input

    // It asks for each channel anew, so it has to be called again after each change. With
    // flatvalue a property is its value, without an object around it, which is why a Strip can
    // read it directly.
    Strips look()
    {
        Strips strips;
        for (int unit = 0; unit < numUnits; ++unit)
            for (const int input : inputsOf (unit))
            {
                const auto tree = ZTSafeParser::parseJson (
                    juce::String (client->ask ("get " + pathOf (unit, input) + "?recursive=1&flatvalue=1")));
                const auto child = [&tree] (const char* kind, const char* index)
                { return tree["children"][kind]["children"][index]["properties"]; };
                strips[{ unit, input }] = { tree["properties"], child ("preamps", "0"), child ("sends", "0"),
                                            child ("sends", "2") };
            }
        return strips;
    }

    /** What lies behind the preamp, or the converter of a line. */
    static double receive (double signal, const Strip& strip)
    {
        // With a preamp, 0.001 at a gain of 30 dB is 20 dB above unity and becomes 0.01; the pad
        // takes it back to 0.001, and the phase switch makes that -0.001. A line is about 3.88
        // times as loud unless its pad is on. Whatever else comes in stays as it is.
        constexpr double unityGain = 10, pad = -20, betweenReferences = 11.78;
        if (strip.hasPreamp())
            return signal * linear (double (strip.preamp["Gain"]) - unityGain)
                   * (strip.preamp["Pad"] ? linear (pad) : 1) * (strip.preamp["Phase"] ? -1 : 1);
        return strip.isLine() && ! strip.is ("Pad") ? signal * linear (betweenReferences) : signal;
    }

    /** Monitors, phones, and the lines of each unit. */
    std::vector<double> workOut (const Strips& strips) const
    {
        // A solo counts across units: one on the second card silences strips of the first as well.
        const bool anySolo =
            std::any_of (strips.begin(), strips.end(), [] (auto& entry) { return entry.second.is ("Solo"); });
        Sides monitors, phones;
        std::vector<double> lines (numUnits * numLines);
        for (const auto& [place, own] : strips)
        {
            const auto [unit, input] = place;
            // The even number is the left one of two, so 5 looks at 4. at() needs that partner to
            // be among the strips.
            const auto& left = strips.at ({ unit, input & ~1 });
            const bool isRight = input % 2 == 1 && left.is ("Stereo");
            // A linked right side keeps its own signal but takes its settings from the left strip,
            // and from there Pan2 instead of Pan.
            const auto& strip = isRight ? left : own; // the one that somebody sees
            const double signal = receive (feeds[size_t (unit)][size_t (input)], strip);
            const double fader = strip.number ("FaderLevel");
            const bool isSilent =
                strip.is ("Mute") || (anySolo && ! strip.is ("Solo") && ! strip.is ("SoloSafe"));

            if (strip.isInMonitors() && ! isSilent)
                monitors.add (signal * linear (fader), Sides::at (strip.number (isRight ? "Pan2" : "Pan")));
            // The first send goes into the monitors on top of what the strip itself brings, the
            // other one into the phones.
            for (const auto& [send, mix] : { std::pair (&strip.aux, &monitors), { &strip.cue, &phones } })
            {
                const int choice = (*send)["PostFaderOverride"];
                // With 1 a send follows the fader and with 0 it doesn't. With -1 the aux does and
                // the cue doesn't.
                const bool followsFader =
                    choice == 1 || (choice == -1 && send == &strip.aux); // -1 is as the mixer has it
                const double level = (*send)["Gain"];
                // Mute and solo reach a send only if it follows the fader, so the cue can go on
                // while the monitors are silent. Levels in dB add up: a send at -10 behind a fader
                // at -5 brings -15. The two sides of a pair go hard left and right, and the pan of
                // the send counts for single channels only.
                if (! (*send)["Bypass"] && level > -144 && ! (followsFader && isSilent))
                    mix->add (signal * linear (level + (followsFader ? fader : 0)),
                              ! strip.is ("Stereo") ? Sides::at ((*send)["Pan"])
                              : isRight             ? Sides{ 0, 1 }
                                                    : Sides{ 1, 0 });
            }
            const auto output = strip.own["OutputDestination"].toString();
            const int line = output.substring (5).getIntValue() - 1 + isRight;
            // The fader, mute and solo play no part here: a line output gets the signal as it
            // comes from the preamp or converter. Channels with the same output add up.
            if (output.startsWith ("Line ") && line < numLines) // nobody listens to others
                lines[size_t (unit * numLines + line)] += signal;
        }
        // A first card without phones has nothing to measure there, and listen() puts 0 in the
        // same two places.
        if (firstModel.phones == 0)
            phones = {};
        std::vector<double> all{ monitors.left, monitors.right, phones.left, phones.right };
        all.insert (all.end(), lines.begin(), lines.end());
        return all;
    }

    std::vector<double> listen() const
    {
        std::vector<double> heard;
        for (int unit = 0; unit < numUnits; ++unit)
        {
            // The signals are constant, so the last frame will do. Without a frame the value is
            // -1, far from what is worked out, so the attempt fails and is made again.
            const auto sound = cables[size_t (unit)].record (
                [] { std::this_thread::sleep_for (std::chrono::milliseconds (30)); });
            const auto last = [&sound] (int output)
            { return sound.numFrames() > 0 ? sound.at (sound.numFrames() - 1, output) : -1; };
            const auto& card = WalkedCard::of (unit);
            // Monitors and phones are heard on the first card only, though the strips of both
            // units feed them.
            if (unit == 0)
            {
                for (const int output : { int (monitorLeft), int (monitorRight) })
                    heard.push_back (last (output));
                for (const int side : { 0, 1 })
                    heard.push_back (card.phones != 0 ? last (card.phones + side) : 0);
            }
            // Each unit fills eight places, whatever its card has, or the lines of the next one
            // would move. Lines that the card lacks count as 0.
            for (int line = 0; line < numLines; ++line)
                heard.push_back (line < card.numLines ? last (line1 + line) : 0);
        }
        return heard;
    }

    // ---- steps ----

    int roll (int sides) { return std::uniform_int_distribution (0, sides - 1) (random); }
    // The result is for the story of a failure: the request and the beginning of the answer.
    std::string ask (const std::string& request)
    {
        return request + " -> " + client->ask (request).substr (0, 60);
    }
    std::string input()
    {
        const int unit = roll (numUnits);
        const auto inputs = inputsOf (unit);
        return pathOf (unit, inputs[size_t (roll (int (inputs.size())))]);
    }

    // It takes the first step of that type in the list. With nothing to undo or redo it sends no
    // request and returns an empty text.
    std::string step (const char* way)
    {
        const auto steps = ZTSafeParser::parseJson (juce::String (client->ask ("get /UndoRedo/values")));
        for (int i = 0; i < steps.size(); ++i)
            if (steps[i]["type"] == way)
                return ask ("set /UndoRedo " + steps[i]["value"].toString().toStdString());
        return {};
    }

    std::string turnSomething()
    {
        // One in three is true. The pan goes from -1 to 1 in quarters, and the level from 0 down
        // to -29 dB.
        const auto yes = [this] { return std::string (roll (3) == 0 ? "true" : "false"); };
        const auto pan = [this] { return std::to_string (roll (9) / 4.0 - 1); };
        const auto level = [this] { return std::to_string (-roll (30)) + ".0"; };
        // All values are rolled before one is picked, in the order of the list, so another entry
        // changes the walk that a seed gives.
        const std::pair<const char*, std::string> values[] = {
            { "FaderLevel", level() },
            { "Mute", yes() },
            { "Solo", yes() },
            { "SoloSafe", yes() },
            { "Pan", pan() },
            { "Pan2", pan() },
            { "Pad", yes() },
            { "OutputMonitorMixEnable", yes() },
            { "preamps/0/Gain", std::to_string (10 + roll (30)) + ".0" },
            { "preamps/0/Pad", yes() },
            { "preamps/0/Phase", yes() },
            { "sends/0/Gain", level() },
            { "sends/0/PostFaderOverride", std::to_string (roll (2)) },
            { "sends/2/Gain", level() },
            { "sends/2/Pan", pan() },
            { "sends/2/Bypass", yes() },
        };
        const auto& [name, value] = values[roll (int (std::size (values)))];
        return ask ("set " + input() + "/" + name + " " + value);
    }

    /** An output that no other channel has, which only the list of a left or single channel tells. */
    std::string chooseOutput()
    {
        const int unit = roll (numUnits);
        const auto inputs = inputsOf (unit);
        const int number = inputs[size_t (roll (int (inputs.size())))] & ~1;
        const auto path = pathOf (unit, number) + "/OutputDestination";
        const auto choices = ZTSafeParser::parseJson (juce::String (client->ask ("get " + path + "/values")));
        if (choices.size() == 0)
            return "finds no outputs";
        // Only the first eight choices are considered, and one that isn't enabled is left alone.
        const auto& choice = choices[roll (std::min (choices.size(), numLines))];
        return choice["enabled"]
                   ? ask ("set " + path + " \"" + choice["value"].toString().toStdString() + "\"")
                   : "finds " + choice["value"].toString().toStdString() + " taken";
    }

    std::string act()
    {
        // Out of 100 turns, 20 link or unlink, 10 undo, 6 redo, 6 copy and paste a channel, 3 save
        // a snapshot, 5 recall one, 6 choose an output, and the other 50 or so less one, 44, turn
        // a single setting.
        const int turn = roll (100);
        const auto part = snapshot (roll (numSnapshots));
        if (turn < 20)
            return ask ("set " + input() + "/Stereo " + (roll (3) > 0 ? "true" : "false"));
        if (turn < 36)
            return step (turn < 30 ? "undo" : "redo");
        if (turn < 42)
            return ask ("post /CopyChannel {\"channelPath\": \"" + input() + "\"}") + ", "
                   + ask ("post /PasteChannel {\"channelPaths\": [\"" + input() + "\"]}");
        if (turn < 50)
            return turn < 45 ? ask ("post /SaveAsSnapshot {\"snapshotName\": " + part + "}")
                             : ask ("set /Snapshot " + part);
        return turn < 56 ? chooseOutput() : turnSomething();
    }

    // The seed has to stand before the generator, as members are initialized in the order of their
    // declaration.
    const int seed = numberFrom ("ZT_WALK_SEED", 1);
    std::mt19937 random{ unsigned (seed) };
    std::optional<MixerClient> client;
    // A deque leaves the cables where they are when another unit's are added at its end.
    std::deque<CardCables> cables;
    std::vector<std::vector<float>> feeds;
};

TEST_F (PaperDesk, SoundsAsTheStripsShow)
{
    const auto end =
        std::chrono::steady_clock::now() + std::chrono::seconds (numberFrom ("ZT_WALK_SECONDS", 10));
    std::deque<std::string> last;
    for (int step = 0; std::chrono::steady_clock::now() < end; ++step)
    {
        last.push_back (act());
        if (last.size() > 12)
            last.pop_front();

        std::vector<double> wanted, heard;
        // Strips and sound are taken anew in each attempt, since both may still be on their way to
        // the new state. The margin grows with the level: for 0.5 it is 0.0001 + 0.002.
        const auto isRight = [&]
        {
            wanted = workOut (look());
            heard = listen();
            return std::equal (wanted.begin(), wanted.end(), heard.begin(),
                               [] (double a, double b)
                               { return std::abs (a - b) < 1e-4 + 0.004 * std::abs (a); });
        };
        if (eventually (isRight))
            continue;

        std::string story;
        for (const auto& event : last)
            story += "  " + event + "\n";
        // This margin has no part that grows with the level, so the list may also show outputs
        // that were close enough to pass.
        for (size_t i = 0; i < wanted.size(); ++i)
            if (std::abs (wanted[i] - heard[i]) > 1e-4)
                story += "  " + std::to_string (i) + ": " + std::to_string (heard[i]) + ", not "
                         + std::to_string (wanted[i]) + "\n";
        // The walk ends at the first mismatch that stays. The seed is named so that the same rolls
        // can be had again.
        FAIL() << "seed " << seed << ", step " << step << "\n" << story;
    }
}
