// Anything happens to the microphones of some units, and none has 48 V that nobody gave to this very one. The walk keeps a list
// of its own of who was given some, and compares it with what the cards say. It goes for $ZT_WALK_SECONDS from $ZT_WALK_SEED
// on, with $ZT_WALK_UNITS units.

#include "platform/app/ZTSafeParser.h"
#include "platform/ZTFolders.h"
#include "road/RunningSystem.h"
#include "support/NumberFrom.h"

#include <deque>
#include <random>
#include <set>

namespace
{
// Nothing is escaped, so the text must not hold quotes or backslashes.
std::string quote (const std::string& text) { return '"' + text + '"'; }
} // namespace

// Three sets carry the walk: the units that are plugged in, the microphones that somebody gave 48
// V, and those that the history may switch on again. act() changes the studio and keeps the sets
// up to date. The test then waits until either a card has power without consent or isQuiet() finds
// strips, cards and sets in agreement.
class PhantomPowerWalk : public RunningSystem
{
protected:
    static constexpr int numMicrophones = 4; ///< of each unit
    // any() returns it for an empty set, too.
    static constexpr int nobody = -1;        ///< the unit of a mix that has none yet

    /** By unit and socket. */
    using Microphone = std::pair<int, int>;
    using Microphones = std::set<Microphone>;

    // The number is the place among the devices of the mixer, and the unit is the card that its ID
    // belongs to. The two can differ, and several mixers can belong to one unit.
    struct Mixer
    {
        int number, unit;
        bool isOnline;
    };

    // The number is read here once more because the members of this class don't exist yet while
    // the base is set up.
    PhantomPowerWalk() : RunningSystem (numberFrom ("ZT_WALK_UNITS", 2)) {}

    void SetUp() override
    {
        RunningSystem::SetUp();
        for (int unit = 0; unit < numUnits; ++unit)
        {
            there.insert (unit);
            ASSERT_TRUE (isOnline (true, unit));
        }
        writeSessionsOfOthers();
    }

    /** From studios in which every microphone wants 48 V: one has the same units, and one has others. */
    void writeSessionsOfOthers()
    {
        const juce::File folder (juce::String (ZTFolders::documents()) + "/Sessions");
        const auto own = folder.getChildFile ("0.ztkmix");
        // The file of the own session is the pattern for both others, so it has to be there before
        // anything is read.
        ask ("post /SaveSessionAs {\"name\": \"0.ztkmix\"}");
        ASSERT_TRUE (own.existsAsFile());
        const juce::String power ("<property id=\"kProp48VEnable\" type=\"kPTBoolean\">");
        auto text = own.loadFileAsString().replace (power + "0", power + "1");
        // Without this, a session that had no such property would give two harmless files, and the
        // walk would test nothing with them.
        ASSERT_TRUE (text.contains (power + "1"));
        ASSERT_TRUE (folder.getChildFile ("3.ztkmix").replaceWithText (text));
        // The IDs stand in the file as decimal numbers: 10597059 becomes 10597315. That is far
        // from the IDs of the own units, so mixers() reports nobody for them.
        for (int unit = 0; unit < numUnits; ++unit)
            text = text.replace (juce::String (firstId + unit), juce::String (firstId + 0x100 + unit));
        ASSERT_TRUE (folder.getChildFile ("4.ztkmix").replaceWithText (text));
    }

    //==================================================================================================================
    int roll (int sides) { return std::uniform_int_distribution (0, sides - 1) (random); }

    // A random element of a set of numbers. An empty set is caught first, because roll() needs at
    // least one side.
    template <typename Set>
    int any (const Set& set)
    {
        return set.empty() ? nobody : *std::next (set.begin(), roll (int (set.size())));
    }

    static std::string channel (int mixer, int index)
    {
        return "/devices/" + std::to_string (mixer) + "/inputs/" + std::to_string (index);
    }
    static std::string powerOf (int mixer, int index) { return channel (mixer, index) + "/preamps/0/48V"; }

    // Each request has a client of its own and asks for the port again, so it still works after
    // the engine has been started anew.
    std::string get (const std::string& path) const { return MixerClient (engine.getPort()).get (path); }
    std::string ask (const std::string& request) const
    {
        return request.substr (0, 80) + " -> " + MixerClient (engine.getPort()).ask (request).substr (0, 60);
    }

    std::vector<Mixer> mixers() const
    {
        MixerClient client (engine.getPort());
        std::vector<Mixer> found;
        for (int i = 0, count = countMixers(); i < count; ++i)
        {
            const auto path = "/devices/" + std::to_string (i);
            // The two shifts drop the highest bit of the 64, and the rest is the ID. No answer
            // gives 0, which is below firstId and so belongs to nobody.
            const auto id = std::strtoull (client.get (path + "/DeviceHwID").c_str(), nullptr, 10) << 1 >> 1;
            const int unit = int (id) - firstId;
            // numUnits itself is let through: it is the stranger that absent() adds to the units
            // of the walk.
            found.push_back ({ i, unit >= 0 && unit <= numUnits ? unit : nobody,
                               client.get (path + "/DeviceOnline") == "true" });
        }
        return found;
    }

    //==================================================================================================================
    Microphones withPower() const
    {
        // This asks the cards through the driver and not the mixer, so a strip that shows the
        // wrong thing can't hide power that is on.
        Microphones found;
        for (const int unit : there)
        {
            std::ostringstream command;
            command << "peek " << cardOf (unit) << " " << std::hex << kRegMixerWindow + kMixerReadback;
            const auto switches = std::strtoul (driver.control (command.str()).c_str(), nullptr, 16);
            // Each socket has six bits, and the fourth of them is its 48 V: bits 3, 9, 15 and 21
            // for the four microphones.
            for (int socket = 0; socket < numMicrophones; ++socket)
                if ((switches >> (6 * socket + 3) & 1) != 0)
                    found.insert ({ unit, socket });
        }
        return found;
    }

    static std::string describe (const Microphones& microphones)
    {
        std::string text;
        for (const auto& [unit, socket] : microphones)
            text += " " + cardOf (unit) + ":" + std::to_string (socket);
        return text;
    }

    // What is on at the cards but not in the list of the walk. Anything in here is a failure,
    // however briefly it lasts.
    Microphones withoutConsent() const
    {
        Microphones found;
        for (const auto& microphone : withPower())
            if (given.count (microphone) == 0)
                found.insert (microphone);
        return found;
    }

    /** Each unit has its mixer, and each strip of one that is there shows what its microphone has. Then what isn't on any more,
        nobody has been given. */
    bool isQuiet()
    {
        const auto present = mixers();
        const auto power = withPower();
        Microphones shown;
        // Units are struck off as their mixers turn up. What is left at the end is plugged in and
        // has no mixer.
        auto waiting = there;
        for (const auto& mixer : present)
            for (int i = 0; mixer.unit != nobody && i < numMicrophones; ++i)
            {
                waiting.erase (mixer.unit);
                const bool isOn = get (powerOf (mixer.number, i)) == "true";
                // It isn't quiet yet if the mixer is wrong about the unit being there, if the
                // strip of a unit that is online differs from its card, or if a strip is on
                // without consent. The last one holds for absent units, too, as such a strip could
                // switch on the power when its unit comes back.
                if (mixer.isOnline != (there.count (mixer.unit) != 0)
                    || (mixer.isOnline && isOn != (power.count ({ mixer.unit, i }) != 0))
                    || (isOn && given.count ({ mixer.unit, i }) == 0))
                    return false;
                if (isOn)
                    shown.insert ({ mixer.unit, i });
            }
        if (! waiting.empty())
            return false;
        // Consent is withdrawn only after everything above agrees. Any earlier, a switch that is
        // still on its way would count as off, and its power would seem to come from nobody. An
        // absent unit keeps its consent as long as its strip shows the power on.
        for (const auto& mixer : present)
            for (int i = 0; i < numMicrophones; ++i)
                if (shown.count ({ mixer.unit, i }) == 0)
                    given.erase ({ mixer.unit, i });
        return true;
    }

    // In a pair one switch works for both, and ^ 1 finds the partner: 2 gives 3, and 3 gives 2.
    // Without a pair the same microphone is named twice, which a set ignores.
    void give (int unit, int socket, bool isPair)
    {
        for (const int microphone : { socket, isPair ? socket ^ 1 : socket })
            given.insert ({ unit, microphone });
        // From now on undo or redo may bring back whatever has been given so far.
        canComeBack.insert (given.begin(), given.end());
    }

    //==================================================================================================================
    std::string press (const Mixer& mixer, int index)
    {
        const auto power = powerOf (mixer.number, index);
        const bool isOn = get (power) == "true";
        // Consent has to be noted before the request goes out, since the card may have the power
        // before the answer is here. For switching off nothing is noted: isQuiet() withdraws the
        // consent once it sees the result.
        if (! isOn)
            give (mixer.unit, index, get (channel (mixer.number, index) + "/Stereo") == "true");
        return cardOf (mixer.unit) + ": " + ask ("set " + power + (isOn ? " false" : " true"));
    }

    std::string turnPanel (int unit, int bit, bool on) const
    {
        // The first number says which bit changes and the second what it becomes: bit 9 goes on
        // with 200 200 and off with 200 0, both in hex.
        std::ostringstream command;
        command << "panel " << cardOf (unit) << " 0 " << std::hex << (1u << bit) << " "
                << (on ? 1u << bit : 0);
        driver.control (command.str());
        // The mixer gets half a second to take up the change before anybody looks.
        std::this_thread::sleep_for (std::chrono::milliseconds (500));
        return command.str();
    }

    std::string step (const char* way)
    {
        const auto steps = ZTSafeParser::parseJson (
            juce::String (MixerClient (engine.getPort()).ask ("get /UndoRedo/values")));
        bool hasHistory = false;
        std::string request;
        for (int i = 0; i < steps.size(); ++i)
        {
            // The current state is no step, and a step that isn't enabled can't be taken, so
            // neither counts as history.
            hasHistory = hasHistory || (steps[i]["type"] != "current" && steps[i]["enabled"]);
            if (steps[i]["type"] == way)
                request = "set /UndoRedo " + steps[i]["value"].toString().toStdString();
        }
        if (! hasHistory)
        {
            // With the history gone, nothing that has been switched off can come back, and what is
            // on now is all that is left to remember.
            canComeBack = given;
            return {};
        }
        // Which microphones a step brings back isn't worked out. All candidates get consent before
        // the request, and isQuiet() takes it from those that stay off.
        given.insert (canComeBack.begin(), canComeBack.end());
        return way + (": " + ask (request));
    }

    /** A strip takes the state of another one. */
    std::string copyState (const Mixer& from, int index, const Mixer& to, int target) const
    {
        MixerClient client (engine.getPort());
        const auto state = ZTSafeParser::parseJson (juce::String::fromUTF8 (
            client.ask ("post /ToXML {\"path\": " + quote (channel (from.number, index)) + "}").c_str()));
        // toString() makes a JSON string of it, quotes and escapes included, so it goes into the
        // request as it is, without quote().
        const auto xml = juce::JSON::toString (state["xml"], true).toStdString();
        // Nobody gives consent here: a state with 48 V must not switch it on for the strip that
        // takes it, or withoutConsent() finds it.
        client.ask ("post /FromXML {\"path\": " + quote (channel (to.number, target)) + ", \"xml\": " + xml
                    + "}");
        return cardOf (to.unit) + ":" + std::to_string (target) + " takes the state of " + cardOf (from.unit)
               + ":" + std::to_string (index);
    }

    std::set<int> absent() const
    {
        std::set<int> units;
        for (int unit = 0; unit <= numUnits; ++unit) // one more than there are: the stranger
            if (there.count (unit) == 0)
                units.insert (unit);
        return units;
    }

    /** What happens, and whether somebody has pressed anything. */
    std::pair<std::string, bool> act()
    {
        const auto all = mixers();
        // There has to be at least one mixer to choose from. Both may be the same one.
        const auto &mixer = all[size_t (roll (int (all.size())))],
                   &other = all[size_t (roll (int (all.size())))];
        // Everything is rolled in advance, whether the turn needs it or not.
        const int index = roll (numMicrophones), turn = roll (100);
        const auto strip = channel (mixer.number, index);
        const auto name = std::to_string (roll (3)), snapshot = quote ("001 - Song/00" + name + " - Part");

        if (turn < 30)
            return { press (mixer, index), true };
        // Linking gives no consent either, so a microphone mustn't get power just because its new
        // partner has it.
        if (turn < 42)
            return { ask ("set " + strip + "/Stereo "
                          + (get (strip + "/Stereo") == "true" ? "false" : "true")),
                     true };
        if (turn < 50)
        {
            // A card that isn't there has no panel. An empty event makes the test roll again
            // without counting a step.
            if (! mixer.isOnline)
                return {};
            // The link of a pair is a bit of its left channel: for microphone 3 it is 6 * 2 + 2 =
            // 14, while its 48 V is bit 21.
            if (turn >= 46)
                return { turnPanel (mixer.unit, 6 * (index & ~1) + 2, get (strip + "/Stereo") != "true"),
                         true };
            const bool isOn = get (powerOf (mixer.number, index)) == "true";
            // As in press(), the consent comes before the switch.
            if (! isOn)
                give (mixer.unit, index, get (strip + "/Stereo") == "true");
            return { turnPanel (mixer.unit, 6 * index + 3, ! isOn), true };
        }
        if (turn < 57)
        {
            const int unit = any (there);
            if (unit == nobody)
                return {};
            pull (unit);
            there.erase (unit);
            return { cardOf (unit) + " goes", false };
        }
        if (turn < 66)
        {
            // The stranger is among the absent ones, so it can take the place of a unit that has
            // gone. There are never more than numUnits at once.
            const int unit = any (absent());
            if (int (there.size()) == numUnits)
                return {};
            plug (unit);
            there.insert (unit);
            return { cardOf (unit) + " comes", false };
        }
        if (turn < 68)
        {
            EXPECT_TRUE (engine.stop());
            engine.ChildProgram::start ("zt-mixer-engine", { "-silent" });
            // The next step needs a mixer that answers, or it would find no devices to choose
            // from.
            EXPECT_TRUE (eventually ([this] { return get ("/MixerState") == "1"; }));
            return { "the mixer starts anew", false };
        }
        if (turn < 72)
            return { ask ("post /SaveSessionAs {\"name\": " + quote (name + ".ztkmix") + "}"), false };
        if (turn < 74)
            return { ask ("post /SaveAsSnapshot {\"snapshotName\": " + snapshot + "}"), false };
        // Sessions 0 to 2 are those that the walk saves itself, and 3 and 4 are the ones with 48 V
        // everywhere. Loading one of them gives no consent.
        if (turn < 81)
            return { ask ("set /Session " + quote (std::to_string (roll (5)))), true };
        if (turn < 83)
            return { ask ("set /Snapshot " + snapshot), true };
        // With more than four mixers none is added, and the turn is skipped.
        if (turn < 85)
            return { all.size() > 4 ? "" : ask ("post /AddDevice {\"type\": \"Corvane\"}"), false };
        // Only a mixer whose unit is away can be removed, and not the last one, since each turn
        // has to find at least one.
        if (turn < 88)
            return { mixer.isOnline || all.size() < 2 ? ""
                                                      : "of " + std::to_string (mixer.unit) + ": "
                                                            + ask ("post /RemoveDevice {\"path\": \"/devices/"
                                                                   + std::to_string (mixer.number) + "\"}"),
                     false };
        if (turn < 92)
            return { copyState (mixer, index, other, roll (numMicrophones)), true };
        return { step (turn < 97 ? "undo" : "redo"), true };
    }

    static constexpr int firstId = 0xA1B2C3;
    // The seed has to be declared before the generator that starts from it.
    const int numUnits = numberFrom ("ZT_WALK_UNITS", 2), seed = numberFrom ("ZT_WALK_SEED", 1);
    std::mt19937 random{ unsigned (seed) };
    std::set<int> there;

    /** What somebody has switched on and hasn't seen go off since. */
    Microphones given;
    /** What undo and redo can bring back. */
    Microphones canComeBack;
};

TEST_F (PhantomPowerWalk, NoMicrophoneHasWhatNobodyGaveIt)
{
    const auto end =
        std::chrono::steady_clock::now() + std::chrono::seconds (numberFrom ("ZT_WALK_SECONDS", 10));
    std::deque<std::string> last;
    for (int step = 0; std::chrono::steady_clock::now() < end;)
    {
        // This is for events without a hand at work: they must not take away power that was on
        // before.
        const auto before = withPower();
        const auto [event, isHandAtWork] = act();
        if (event.empty())
            continue;
        last.push_back (std::to_string (++step) + " " + event);
        if (last.size() > 25)
            last.pop_front();

        Microphones wrong;
        // The wait ends at once when a card has power that nobody gave. isQuiet() isn't asked in
        // that case, so it can't change the list of consent that the report shows.
        const bool isRight = eventually ([&] { return ! (wrong = withoutConsent()).empty() || isQuiet(); },
                                         std::chrono::seconds (10));
        std::string fault = isRight ? "" : "a strip is wrong, or a unit has no mixer";
        // Power without consent comes first, as it explains more than a strip that doesn't settle.
        // The other direction is checked only if nobody pressed anything, since a hand may well
        // switch off what was on.
        if (! wrong.empty())
            fault = "nobody gave 48 V to" + describe (wrong);
        else if (isRight && ! isHandAtWork)
            for (const auto& microphone : before) // of units that are still there
                if (there.count (microphone.first) != 0 && withPower().count (microphone) == 0)
                    fault = "nobody took 48 V from" + describe ({ microphone });
        if (fault.empty())
            continue;

        std::string story;
        for (const auto& line : last)
            story += "  " + line + "\n";
        // One line for each mixer: its number, its unit, whether it is online, and what its four
        // strips show.
        for (const auto& mixer : mixers())
            for (int i = 0; i < numMicrophones; ++i)
                story += (i == 0 ? "  " + std::to_string (mixer.number) + " of " + std::to_string (mixer.unit)
                                       + (mixer.isOnline ? " on" : " off")
                                 : "")
                         + " " + get (powerOf (mixer.number, i)) + (i == 3 ? "\n" : "");
        // Both sets are printed as they are now, beside the last 25 events, so one can see which
        // microphone is in one and not in the other.
        FAIL() << "seed " << seed << ", step " << step << ": " << fault << "\n"
               << story << "  given:" << describe (given) << "\n  on:" << describe (withPower());
    }
}
