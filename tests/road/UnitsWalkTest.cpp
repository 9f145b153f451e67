// A random walk over all that happens to units and their mixes: they come and go, also two at once and strangers, somebody
// changes, saves and recalls mixes, and the mixer starts anew. After each step everybody has what the model says. It takes
// $ZT_WALK_STEPS steps from $ZT_WALK_SEED on, with $ZT_WALK_UNITS units. With ZT_WALK_TAKE=1 a program records meanwhile.

#include "road/RunningSystem.h"
#include "road/StudioModel.h"
#include "stream/ProgramStream.h"
#include "support/NumberFrom.h"

#include <random>

namespace
{
using namespace StudioModel;

// Keeps a list of possible worlds beside the real mixer, because an event can end in more than one
// way. act() does something to the driver or the mixer and the same to the worlds; expectModel()
// then reads the mixer until at least one world fits, and drops those that don't. Who is plugged
// in is known for certain, so that set belongs to the walk and not to a world.
class UnitsWalk : public RunningSystem
{
protected:
    // The base is built before numUnits has its value, so the variable is read here a second time.
    // The default has to be the same in both places.
    UnitsWalk() : RunningSystem (numberFrom ("ZT_WALK_UNITS", 2)) {}

    void SetUp() override
    {
        RunningSystem::SetUp();
        for (int unit = 0; unit < numUnits; ++unit)
        {
            there.insert (cardOf (unit));
            ASSERT_TRUE (isOnline (true, unit));
        }
        // Mixes that differ from the start can be told apart when units change places. The first
        // call also creates the first world.
        for (const auto& unit : there)
            make (unit);
    }

    struct Device
    {
        int number;
        bool isOnline, hasPhantomPower;
        Mix mix;
    };

    /** What the mixer says; nothing while some place leads nowhere. */
    std::vector<Device> read()
    {
        MixerClient client (engine.getPort());
        std::vector<Device> devices;
        for (int i = 0, count = countMixers(); i < count; ++i)
        {
            const auto path = "/devices/" + std::to_string (i) + "/";
            // Shifting left and right again drops the top bit of the 64, so 0x8000000000a1b2c3
            // becomes 0xa1b2c3. An answer that is no number becomes 0.
            const auto id = std::strtoull (client.get (path + "DeviceHwID").c_str(), nullptr, 10) << 1 >> 1;
            // An id below 0x8000 counts as a mix without a unit, and its unit stays empty. The mix
            // number 0 plays no part, since fits() doesn't compare it.
            Device device{ i,
                           client.get (path + "DeviceOnline") == "true",
                           client.get (path + phantomPower) == "true",
                           { 0, id < 0x8000 ? "" : toHex (id), {} } };
            // The places can shift between two questions. A list with a hole is worth nothing, so
            // all of it is dropped and expectModel() reads again.
            if (id == 0)
                return {};
            for (const auto& entry : newContent)
                device.mix.content[entry.first] = client.get (path + entry.first);
            devices.push_back (std::move (device));
        }
        return devices;
    }

    static std::string toHex (unsigned long long id)
    {
        std::ostringstream text;
        text << std::hex << id;
        return text.str();
    }

    static std::string pathOf (const std::vector<Device>& devices, const std::string& unit)
    {
        // An empty result means that no mix belongs to the unit. Callers that may get one have to
        // test for it before they build a path from it.
        for (const auto& device : devices)
            if (device.mix.unit == unit)
                return "/devices/" + std::to_string (device.number) + "/";
        return {};
    }

    //==================================================================================================================
    static bool fits (const Mix& expected, const Mix& seen)
    {
        // An empty value in the model stands for "not known" and fits whatever the mixer has. The
        // lookup with at() relies on read() having asked for the same three paths that newContent
        // and make() use.
        return expected.unit == seen.unit
               && std::all_of (expected.content.begin(), expected.content.end(),
                               [&] (auto& entry) {
                                   return entry.second.empty()
                                          || seen.content.at (entry.first) == entry.second;
                               });
    }

    static bool hasPower (const Session& world, const Mix& mix)
    {
        // Two things have to come together: the mix asks for the power, and this world has given
        // it to that unit.
        return mix.wantsPhantomPower && world.given.count (mix.unit) != 0;
    }

    /** Whether everybody has what that world says. What was the unit's own affair is known afterwards. */
    bool fits (Session& world, std::vector<Device> devices) const
    {
        for (auto& mix : world.mixes)
        {
            // The order of the devices doesn't matter here; a mix may be found at any place. A
            // unit that is plugged in has to be online, and one that is away has to be offline.
            const auto seen = std::find_if (devices.begin(), devices.end(),
                                            [&] (auto& device)
                                            {
                                                return device.isOnline == (there.count (mix.unit) != 0)
                                                       && device.hasPhantomPower == hasPower (world, mix)
                                                       && fits (mix, device.mix);
                                            });
            if (seen == devices.end())
                return false;
            // What was unknown is filled in from the mixer, and from the next step on it has to
            // stay that way. This changes the world even if a later mix doesn't fit, so callers
            // pass a copy.
            mix.content = seen->mix.content;
            // A device serves for one mix, or else two equal mixes could both be satisfied by the
            // same one.
            devices.erase (seen);
        }
        // Something left over is a mix that the mixer has and this world doesn't.
        return devices.empty();
    }

    static std::string describe (const Mix& mix, bool hasPhantomPower)
    {
        auto text = "    " + (mix.unit.empty() ? "nobody" : mix.unit) + (hasPhantomPower ? " 48V" : "");
        for (const auto& [path, value] : mix.content)
            text += " " + path.substr (path.rfind ('/') + 1) + "=" + value;
        return text + "\n";
    }

    void expectModel()
    {
        std::vector<Device> devices;
        Worlds possible;
        const bool isSame = eventually (
            [&]
            {
                // Each try reads the mixer afresh and starts from the same worlds, so a try that
                // came too early leaves no trace.
                devices = read();
                possible.clear();
                // A copy, since fits() writes into it. Worlds that differed only in what they
                // didn't know may be equal once that is filled in, and then one of them is enough.
                for (auto world : worlds)
                    if (fits (world, devices)
                        && std::find (possible.begin(), possible.end(), world) == possible.end())
                        possible.push_back (std::move (world));
                return ! possible.empty();
            },
            std::chrono::seconds (20));

        std::string text = "seed " + std::to_string (seed) + ":\n";
        // The last 40 events will do for the message. They keep their numbers in the whole story,
        // so after 100 events it begins with 60.
        for (size_t i = story.size() > 40 ? story.size() - 40 : 0; i < story.size(); ++i)
            text += "  " + std::to_string (i) + " " + story[i] + "\n";
        text += "  the mixer has\n";
        for (const auto& device : devices)
            text += describe (device.mix, device.hasPhantomPower);
        for (const auto& world : worlds)
        {
            text += "  instead of\n";
            for (const auto& mix : world.mixes)
                text += describe (mix, hasPower (world, mix));
        }
        // The text is made even when all is well, but shown only on failure. A failure leaves this
        // method before the worlds are replaced, and ends the loop of the test through
        // HasFatalFailure().
        ASSERT_TRUE (isSame) << text;

        // Changes multiply the worlds, and without a limit a long walk would take longer with each
        // step.
        if (possible.size() > maxWorlds)
            possible.resize (maxWorlds);
        worlds = std::move (possible);
    }

    //==================================================================================================================
    int roll (int sides) { return std::uniform_int_distribution (0, sides - 1) (random); }

    template <typename Set>
    std::string any (const Set& set)
    {
        // An empty set gives an empty string and costs no roll. Callers take the empty string as
        // "there is nobody".
        return set.empty() ? std::string() : *std::next (set.begin(), roll ((int) set.size()));
    }

    // Both picks come from the same set and may be equal. Then the result has one unit, which is
    // why the caller looks at its size.
    Units two (const Units& units) { return { any (units), any (units) }; }

    Units absent() const
    {
        Units units;
        for (int unit = 0; unit <= numUnits; ++unit) // one more than there are: the stranger
            if (there.count (cardOf (unit)) == 0)
                units.insert (cardOf (unit));
        return units;
    }

    template <typename Change>
    void change (Change&& change)
    {
        Worlds all;
        // One world may become several, and one for which the change returns nothing disappears.
        // With 3 worlds and 2 outcomes for each, 6 go on.
        for (auto& world : worlds)
            for (auto& next : change (world))
                all.push_back (std::move (next));
        worlds = std::move (all);
    }

    void goes (const std::string& unit)
    {
        // The worlds stay as they are: the mix of a unit that goes remains, and fits() now expects
        // it to be offline.
        driver.control ("unplug " + unit);
        there.erase (unit);
    }

    void come (const Units& units)
    {
        for (const auto& unit : units)
            driver.control ("plug corvane " + unit);
        change (
            [&] (const Session& world)
            {
                // Both values of the last flag are tried and both results kept, and expectModel()
                // finds out which of them the mixer has chosen.
                auto all = StudioModel::come (world, units, there, newMix(), true);
                for (auto& other : StudioModel::come (world, units, there, newMix(), false))
                    all.push_back (std::move (other));
                return all;
            });
        // After the change, because the model has to be told who was there before these came.
        there.insert (units.begin(), units.end());
    }

    /** Gives a unit's mix what no other has. */
    void make (const std::string& unit)
    {
        // The unit needs a mix in the mixer already, for the path of one without is empty.
        const auto path = pathOf (read(), unit);
        const auto number = std::to_string (++numMade);
        MixerClient client (engine.getPort());
        // The running number makes the values unique: the 7th gets -7.0, "MIC 7" and, as 7 is odd,
        // a pad that is off.
        std::map<std::string, std::string> made{ { "inputs/0/FaderLevel", "-" + number + ".0" },
                                                 { "inputs/1/Name", "\"MIC " + number + "\"" },
                                                 { "inputs/2/Pad", numMade % 2 == 0 ? "true" : "false" } };
        // The model keeps what set() returns and not what was sent, so a value that comes back in
        // another form still compares equal later.
        for (auto& [name, value] : made)
            value = client.set (path + name, value);
        const bool isOn = roll (3) == 0;
        client.set (path + phantomPower, isOn ? "true" : "false");
        if (worlds.empty())
            worlds.emplace_back();
        for (auto& world : worlds)
        {
            // A world without a mix for this unit gets one at the end, which happens for all units
            // during SetUp.
            auto mix = StudioModel::find (world.mixes, unit);
            if (mix == world.mixes.end())
                mix = world.mixes.insert (mix, newMix());
            mix->unit = unit;
            mix->content = made;
            mix->wantsPhantomPower = isOn;
            // Switching it by hand also settles whether the power is given, and hasPower() needs
            // both.
            if (isOn)
                world.given.insert (unit);
            else
                world.given.erase (unit);
        }
    }

    Mix newMix()
    {
        // The numbers leave room between them: with 2 units they are 3, 6, 9 and so on.
        numMixes += numUnits + 1;
        return { numMixes, {}, newContent };
    }

    std::string act()
    {
        MixerClient client (engine.getPort());
        const auto session = "Song " + std::to_string (roll (3));
        // Events with two cases come twice as often. One that isn't possible now returns an empty
        // text, and the test rolls again without counting a step.
        switch (roll (14))
        {
            case 0:
            case 1:
                if (const auto unit = any (there); ! unit.empty())
                {
                    goes (unit);
                    return unit + " goes";
                }
                return {};
            case 2:
            case 3:
                if (const auto unit = any (absent()); ! unit.empty() && (int) there.size() < numUnits)
                {
                    come ({ unit });
                    return unit + " comes";
                }
                return {};
            case 4:
                // The newcomer is chosen while the other is still there, so the same unit can't
                // come for itself.
                if (const auto gone = any (there), unit = any (absent()); ! gone.empty() && ! unit.empty())
                {
                    goes (gone);
                    come ({ unit });
                    return unit + " comes for " + gone;
                }
                return {};
            case 5:
                // With 2 units in all, this needs both places to be free.
                if (const auto units = two (absent());
                    units.size() == 2 && (int) there.size() + 2 <= numUnits)
                {
                    come (units);
                    return "two come at once";
                }
                return {};
            case 6:
            case 7:
                if (const auto unit = any (there); ! unit.empty())
                {
                    make (unit);
                    return "somebody mixes on " + unit;
                }
                return {};
            case 8:
                client.ask ("post /SaveSessionAs {\"name\": \"" + session + ".ztkmix\"}");
                // All worlds are saved, since it isn't settled which of them went into the file.
                saved[session] = worlds;
                return "somebody saves " + session;
            case 9:
            case 10:
                // Names that this walk hasn't saved are left alone, as the model wouldn't know
                // what they hold.
                if (saved.count (session) == 0)
                    return {};
                client.set ("/Session", "\"" + session + "\"");
                change (
                    [&, mix = newMix()] (const Session& world)
                    {
                        Worlds all;
                        // Each saved world meets each present one: 2 saved and 3 present make 6
                        // loads, and the equal results are merged in expectModel(). All of them
                        // share one new mix, made before the first load.
                        for (const auto& original : saved[session])
                            for (auto& loaded : StudioModel::load (original, there, world, mix))
                                all.push_back (std::move (loaded));
                        return all;
                    });
                return "somebody loads " + session;
            case 11:
                // With 4 mixes one more is still allowed, with 5 no longer. The first world speaks
                // for all, for each has as many mixes as the mixer had at the last check.
                if (worlds.front().mixes.size() > mostMixes)
                    return {};
                client.ask ("post /AddDevice {\"type\": \"Corvane\"}");
                change (
                    [mix = newMix()] (Session world)
                    {
                        world.mixes.push_back (mix);
                        return Worlds{ world };
                    });
                return "somebody prepares a mix";
            case 12:
                if (const auto unit = any (absent()), path = pathOf (read(), unit); ! path.empty())
                {
                    client.ask ("post /RemoveDevice {\"path\": \"" + path + "\"}");
                    change (
                        [&] (Session world)
                        {
                            // The path was found in the mixer, and the worlds have all matched it,
                            // so the mix to erase is there.
                            world.mixes.erase (StudioModel::find (world.mixes, unit));
                            return Worlds{ keepWanted (world) };
                        });
                    return "somebody removes the mix of " + unit;
                }
                return {};
            default:
                if (const auto unit = any (there); roll (3) != 0 && ! unit.empty())
                {
                    const auto place = std::to_string (roll ((int) there.size()));
                    // The worlds don't change: whatever the order, each unit has to keep its mix.
                    client.set (pathOf (read(), unit) + "MultiUnitOrder", place);
                    return unit + " takes place " + place;
                }
                return restart();
        }
    }

    /** With other units than before, perhaps. */
    std::string restart()
    {
        EXPECT_TRUE (engine.stop());
        std::string text = "the mixer starts anew";
        // The units are exchanged while the mixer is stopped, so it finds the others when it
        // starts and hears nothing of the change itself.
        if (const auto gone = any (there), unit = any (absent());
            roll (2) == 0 && ! gone.empty() && ! unit.empty())
        {
            goes (gone);
            come ({ unit });
            text += ", with " + unit + " for " + gone;
        }
        engine.ChildProgram::start ("zt-mixer-engine", { "-silent" });
        EXPECT_TRUE (eventually ([&] { return MixerClient (engine.getPort()).get ("/MixerState") == "1"; }));
        return text;
    }

    static constexpr auto phantomPower = "inputs/0/48V";
    static constexpr size_t maxWorlds = 50, mostMixes = 4;
    // The values of a new mix. A fader has to be at 0.0, while name and pad are left open, as an
    // empty value fits anything.
    const std::map<std::string, std::string> newContent{ { "inputs/0/FaderLevel", "0.0" },
                                                         { "inputs/1/Name", "" },
                                                         { "inputs/2/Pad", "" } };

    const int numUnits = numberFrom ("ZT_WALK_UNITS", 2);
    const unsigned seed = (unsigned) numberFrom ("ZT_WALK_SEED", 1);
    // Members are initialised in the order of their declaration, so the seed has to stand above
    // this.
    std::mt19937 random{ seed };
    Units there;
    // Not empty from the first make() on: expectModel() replaces it only when some world fits.
    Worlds worlds;
    std::map<std::string, Worlds> saved;
    std::vector<std::string> story;
    int numMade = 0, numMixes = 0;
};
} // namespace

TEST_F (UnitsWalk, EverybodyHasTheMixThatIsTheirs)
{
    const auto take =
        numberFrom ("ZT_WALK_TAKE", 0) != 0 ? ProgramStream::open (ProgramStream::kRecord) : nullptr;
    if (take != nullptr)
    {
        ASSERT_TRUE (take->allocate (2, 256, 8192));
        take->start();
    }

    expectModel();
    // The story grows only with events that took place, so its length is the number of steps done.
    for (const int end = numberFrom ("ZT_WALK_STEPS", 12); (int) story.size() < end && ! HasFatalFailure();)
        if (const auto event = act(); ! event.empty())
        {
            story.push_back (event);
            expectModel();
        }
    EXPECT_TRUE (engine.stop());
}
