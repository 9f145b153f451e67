// Random mixes follow each other in every way in which a studio changes many things at once, and somebody listens: the sound
// ends where the same mix ended when it was set by hand, and on the way it is never louder than before or after. A program
// records meanwhile: the same holds for its take, and where a channel's own way stays as it is, the take is even. It goes for
// $ZT_WALK_SECONDS from $ZT_WALK_SEED on, on $ZT_WALK_UNITS, which with ZT_WALK_PULLS=1 lose their cables
// now and then, with $ZT_WALK_INSERTS in a channel, and with ZT_WALK_MODELS=1 also with models of preamps. With
// ZT_WALK_PRINTS=1 some takes are recorded behind the inserts: one is enough then, without models, since two plug-ins can meet
// at their loudest.

#include "road/MixRecord.h"
#include "road/RunningSystem.h"
#include "road/Take.h"
#include "support/NumberFrom.h"
#include "support/StallWatch.h"

#include <deque>
#include <random>

namespace
{
// A mix is a list of settings together with what was heard when they were set one by one: set()
// makes it, listen() waits until it is steady and measures it. step() then reaches the same mix in
// another way while hear() records the first card and the take, and compares the way and the end.
// `current` has to describe what plays at that moment, because step() takes it as the start; so
// whoever changes settings outside a step listens again or puts them back. The values of a Sound
// stand in the order of `ears`.
class WalkThatListens : public RunningSystem
{
protected:
    // Reads the number of units itself, as the base is constructed before numUnits has its value.
    WalkThatListens() : RunningSystem (numberFrom ("ZT_WALK_UNITS", 1)) {}

    void SetUp() override
    {
        ::unsetenv ("ZTK_INSTALL_SUPPORT"); // with the plug-ins that come with the programs
        RunningSystem::SetUp();
        client.emplace (engine.getPort());
        for (int unit = 0; unit < numUnits; ++unit)
        {
            ASSERT_TRUE (isOnline (true, unit));
            cables.emplace_back (driver, cardOf (unit));
            ASSERT_TRUE (feed (unit));
        }
        client->set (monitor + "/CRMonitorLevel", "0.0");
        client->set (numberedInput + "/Stereo", "true");
        // The numbered signal is there for Take::findGap(), and at -144 dB it stays out of what
        // the ears compare.
        client->set (numberedInput + "/FaderLevel", "-144.0");
        // When cables are pulled and there is one unit, that unit is the one to lose its cable,
        // and a take from it couldn't go on. With more units, loseCable() spares the first, and
        // the take is of that one.
        if (numUnitsInTake > 0 && (numUnits > 1 || ! arePulled))
            ASSERT_TRUE (take.emplace (numUnitsInTake).start());
    }

    /** Each input with a level of its own, or two that are mistaken for each other sound right. */
    bool feed (int unit) const
    {
        std::vector<float> constants ((size_t) numSockets);
        // Socket 0 of unit 0 gets 0.0004, socket 1 gets 0.000452 and socket 0 of unit 1 gets
        // 0.000428. These are 13 and 7 percent above the first, while isSame() forgives 2.3.
        for (size_t i = 0; i < constants.size(); ++i)
            constants[i] = 0.0004f * (1 + 0.13f * float (i) + 0.07f * float (unit));
        const auto& cable = cables[(size_t) unit];
        return unit == 0 ? cable.feedNumbered (constants) : cable.feed (constants);
    }

    // ---- mixes ----

    using Setting = std::pair<std::string, std::string>; ///< a path and its value
    using Sound = std::vector<double>;                   ///< by what is listened to

    // What listen() returns has no name and no settings. makeMix() adds them for the mixes that
    // are recalled later, set again or searched for solos.
    struct Mix
    {
        std::string name;
        std::vector<Setting> settings;
        Sound sound;
        std::shared_ptr<const MixRecord> record; ///< tells whether it is wrong in the mixer or at the unit
    };

    // From 0 to sides - 1. All choices draw from the one generator, so an additional roll anywhere
    // changes the rest of the walk for a given seed.
    int roll (int sides) { return std::uniform_int_distribution (0, sides - 1) (random); }
    // Both ends are included: level (-40, 6) has 47 possible values.
    std::string level (int lowest, int highest)
    {
        return std::to_string (lowest + roll (highest - lowest + 1)) + ".0";
    }
    // True once in so many times: yes (4) in a quarter of the cases.
    std::string yes (int oneOf) { return roll (oneOf) == 0 ? "true" : "false"; }
    // One of -1, -0.5, 0, 0.5 and 1.
    std::string pan() { return std::to_string (roll (5) / 2.0 - 1); }
    static std::string quote (const std::string& text) { return '"' + text + '"'; }
    std::string inputPath (int unit, int number) const
    {
        return "/devices/" + std::to_string (unit) + "/inputs/" + std::to_string (number);
    }

    // An empty answer means that the mixer knows no such path.
    bool hasPreamp (const std::string& channel) { return ! client->get (channel + "/preamps/0/48V").empty(); }

    /** What a strip's preset has. */
    std::vector<Setting> choosePreset (const std::string& channel, bool hasPreamp)
    {
        std::vector<Setting> settings;
        if (hasPreamp)
        {
            const auto preamp = channel + "/preamps/0";
            const bool hasModel = numModels > 0 && roll (3) == 0;
            // Comes before the gain, and is set to nothing when no model is chosen, so that one
            // from an earlier mix doesn't stay.
            if (numModels > 0)
                settings.emplace_back (preamp + "/effects/0/EffectName",
                                       quote (hasModel ? "ZTK Sample Preamp" : ""));
            if (hasModel)
                settings.emplace_back (preamp + "/GainTapered", std::to_string (roll (8) / 10.0));
            else
                settings.emplace_back (preamp + "/Gain", level (10, 50));
            settings.emplace_back (preamp + "/Pad", yes (4));
        }
        for (int i = 0; i < numInserts; ++i)
        {
            const auto insert = channel + "/effects/" + std::to_string (i);
            const bool isThere = roll (3) > 0;
            // An empty name clears the place. The parameters are skipped then, since set() would
            // wait in vain for a plug-in to show them.
            settings.emplace_back (insert + "/EffectName", isThere ? quote ("ZTK Sample Strip") : quote (""));
            if (! isThere)
                continue;
            // Nine values from 0.25 to 0.75, one sixteenth apart; a roll of 4 gives the middle,
            // 0.5.
            settings.emplace_back (insert + "/parameters/0/NormalizedValue",
                                   std::to_string (0.25 + roll (9) / 16.0)); // -12 to +12 dB
            settings.emplace_back (insert + "/Power", roll (4) == 0 ? "false" : "true");
        }
        return settings;
    }

    std::vector<Setting> chooseStrip (const std::string& channel, bool hasPreamp)
    {
        // One strip in three keeps its preamp and inserts as they are. Such channels give
        // findHoles() something to check, as it passes over those whose own way has changed.
        auto settings = roll (3) > 0 ? choosePreset (channel, hasPreamp) : std::vector<Setting>();
        // The elements of a braced list are evaluated from left to right, so the rolls inside come
        // in a fixed order.
        settings.insert (settings.end(), { { channel + "/FaderLevel", level (-40, 6) },
                                           { channel + "/Mute", yes (6) },
                                           { channel + "/Solo", yes (20) },
                                           { channel + "/Pan", pan() },
                                           { channel + "/Pan2", pan() } });
        if (isPrinted)
            settings.emplace_back (channel + "/RecordPreEffects", yes (2));
        for (const int send : { aux1, cue1, cue2 })
        {
            const auto path = channel + "/sends/" + std::to_string (send);
            settings.emplace_back (path + "/Gain", roll (2) == 0 ? "-144.0" : level (-30, 0));
            settings.emplace_back (path + "/Pan", pan());
            settings.emplace_back (path + "/Bypass", yes (6));
        }
        return settings;
    }

    Mix chooseMix()
    {
        Mix mix;
        const auto add = [&mix] (const std::vector<Setting>& settings)
        { mix.settings.insert (mix.settings.end(), settings.begin(), settings.end()); };
        for (int unit = 0; unit < numUnits; ++unit)
        {
            for (int input = 0; input < numInputs; input += 2)
            {
                const bool isPair = roll (3) == 0;
                // The link comes before the strips, so their settings meet the channels as they
                // will be: one strip for a pair, two for single channels.
                add ({ { inputPath (unit, input) + "/Stereo", isPair ? "true" : "false" } });
                for (int side = 0; side < (isPair ? 1 : 2); ++side)
                {
                    const auto channel = inputPath (unit, input + side);
                    add (chooseStrip (channel, hasPreamp (channel)));
                }
            }
            const auto unitPath = "/devices/" + std::to_string (unit);
            add ({ { unitPath + "/auxs/0/FaderLevel", level (-30, 0) } });
        }
        return mix;
    }

    /** These belong to the studio, not to its mixes. */
    std::vector<Setting> chooseCues()
    {
        std::vector<Setting> settings;
        for (int cue = 0; cue < 2; ++cue)
        {
            const auto path = "/devices/0/outputs/" + std::to_string (firstModel.firstCue + cue);
            settings.insert (settings.end(),
                             { { path + "/MixInSource", quote (roll (2) == 0 ? "mon" : "cue") },
                               { path + "/MixToMono", yes (4) } });
        }
        return settings;
    }

    void set (const std::vector<Setting>& settings)
    {
        for (const auto& [path, value] : settings)
        {
            // The parameters of a plug-in can be set once it is loaded; until then the path
            // answers with nothing. The reference p is needed because a lambda can't capture a
            // structured binding directly before C++20.
            if (path.find ("/parameters/") != std::string::npos)
                EXPECT_TRUE (eventually ([&, &p = path] { return ! client->get (p).empty(); })) << path;
            client->set (path, value);
        }
    }

    /** Where "undo" or "redo" leads to. */
    std::string findStep (const std::string& way)
    {
        const auto steps = client->ask ("get /UndoRedo/values");
        // Finds the name of the step and goes back from there to the nearest value, whose label is
        // 9 characters long. From {"value": 7, "name": "undo"} it takes the 7. It relies on the
        // value standing before the name and being followed by a comma.
        const auto value = steps.rfind ("\"value\": ", steps.find (quote (way))) + 9;
        return steps.substr (value, steps.find (',', value) - value);
    }

    // ---- listening ----

    /** False when the card has stood still. Where the machine did, nobody could follow the card, and another take begins. */
    bool keepTake (CardRecording& recorded)
    {
        constexpr std::chrono::milliseconds cardsBuffer{ 90 };
        const auto stall = stalls.takeLongest();
        if (! take || take->runs())
            return true;
        // A stall shorter than what the card buffers doesn't explain why the take has stopped, so
        // this counts as a failure.
        if (stall < cardsBuffer)
            return false;
        // What was recorded up to the stall is dropped. With no frames, findBursts() and
        // findHoles() have nothing to complain of, and endOf() gives 0 for the take, so that
        // step() listens once more for the end.
        recorded = { {}, 1 };
        ++numTakesLost;
        return take->start();
    }

    /** Where somebody listens: at a socket of the first card, or to what a program records of an input. */
    struct Ear
    {
        // Chooses the recording in which `channel` counts; see Hearing::at().
        bool isInTake;
        int channel;
        std::string name;
    };
    std::vector<Ear> makeEars() const
    {
        std::vector<Ear> all;
        std::vector<int> outputs{ monitorLeft, monitorRight };
        // A model whose phones are 0 has none, and is heard at the monitor outputs alone.
        for (int i = 0; i < 4 && firstModel.phones != 0; ++i)
            outputs.push_back (firstModel.phones + i);
        for (const int output : outputs)
            all.push_back ({ false, output, "output " + std::to_string (output) });
        for (int unit = 0; unit < numUnitsInTake; ++unit)
            for (int input = 0; input < numInputs; ++input)
                all.push_back (
                    { true, Take::channelOf (unit, input), "the take of " + inputPath (unit, input) });
        return all;
    }

    struct Hearing
    {
        CardRecording sockets, take;
        const CardRecording& at (const Ear& ear) const { return ear.isInTake ? take : sockets; }
    };

    Hearing hear (const std::function<void()>& meanwhile) const
    {
        Hearing hearing{ { {}, numCardOutputs }, { {}, 1 } };
        // Runs inside the recording of the take, if there is one, so both recordings cover
        // `meanwhile`. The sockets are those of the first unit, whichever unit is changed.
        const auto listenToSockets = [&] { hearing.sockets = cables[0].record (meanwhile); };
        if (take)
            hearing.take = take->record (listenToSockets);
        else
            listenToSockets();
        return hearing;
    }

    /** What is heard now, once it stays the same. */
    Mix listen()
    {
        // Both are empty at first, and Sounds of different length are not the same, so at least
        // two recordings are compared before anything counts as steady.
        Sound heard, before;
        const bool isSteady = eventually (
            [&]
            {
                before = heard;
                for (int turn = 0; turn < 20; ++turn) // a mixer that gets no processor is steady, too
                    client->get ("/MixerState");
                heard = endOf (hear ([] { pause (200); }));
                return isSame (before, heard);
            });
        EXPECT_TRUE (isSteady);
        return { {}, {}, heard, std::make_shared<MixRecord> (*client) };
    }

    static void pause (int milliseconds)
    {
        std::this_thread::sleep_for (std::chrono::milliseconds (milliseconds));
    }

    Sound endOf (const Hearing& hearing) const
    {
        Sound sound;
        for (const auto& ear : ears)
        {
            const auto& recording = hearing.at (ear);
            const auto numFrames = recording.numFrames();
            // The inputs are fed with constants, so a single sample, the last one, is the level.
            // The sign is dropped.
            sound.push_back (numFrames > 0 ? std::abs (recording.at (numFrames - 1, ear.channel)) : 0);
        }
        return sound;
    }

    static bool isSame (const Sound& a, const Sound& b)
    {
        constexpr double tolerance = 0.023, silence = 1e-6; // a fifth of a decibel
        // Measured against the louder one: 1.00 and 1.02 are the same, 1.00 and 1.03 are not. The
        // small addition keeps two nearly silent ears from differing by their noise.
        return std::equal (
            a.begin(), a.end(), b.begin(), b.end(),
            [] (double first, double second)
            { return std::abs (first - second) <= tolerance * std::max (first, second) + silence; });
    }

    /** How much louder than all of these it has been on the way. */
    std::string findBursts (const Hearing& hearing, const std::vector<Sound>& allowed) const
    {
        constexpr double tolerance = 1.06, silence = 1e-5; // half a decibel
        std::string bursts;
        for (size_t i = 0; i < std::size (ears); ++i)
        {
            const auto& recording = hearing.at (ears[i]);
            double limit = 0;
            // The limit is the loudest of the allowed sounds for this ear. From 0.2 to 0.1 it is
            // 0.2, and a sample is too loud above 0.21201.
            for (const auto& sound : allowed)
                limit = std::max (limit, sound[i]);
            int numTooLoud = 0;
            size_t first = 0;
            double peak = 0;
            for (size_t frame = 0; frame < recording.numFrames(); ++frame)
                if (const double sample = std::abs (recording.at (frame, ears[i].channel));
                    sample > tolerance * limit + silence)
                {
                    // Remembers the first frame that is too loud, as the counter is 0 just once.
                    // Frames divided by 44.1 are milliseconds at 44.1 kHz.
                    first = numTooLoud++ == 0 ? frame : first;
                    peak = std::max (peak, sample);
                }
            if (numTooLoud > 0)
                bursts +=
                    "  " + ears[i].name + " is "
                    + std::to_string (CardRecording::toDecibels (peak) - CardRecording::toDecibels (limit))
                    + " dB too loud for " + std::to_string (numTooLoud / 44.1) + " ms, "
                    + std::to_string (double (first) / 44.1) + " ms after the start\n";
        }
        return bursts;
    }

    /** Where the way of an input is the same before and after, its take doesn't notice that something else has changed. */
    std::string findHoles (const CardRecording& take, const Mix& end) const
    {
        constexpr double tolerance = 0.06, silence = 1e-6; // half a decibel
        // Compares with `current`, so this has to run before step() replaces it.
        const auto differences = current.record->findDifferences (*end.record);
        std::string holes;
        for (int i = 0; i < numUnitsInTake * numInputs && take.numFrames() > 0; ++i)
        {
            const int unit = i / numInputs, input = Take::channelOf (unit, i % numInputs);
            const auto path = inputPath (unit, i % numInputs);
            const auto isOnItsWay = [&] (const std::string& difference)
            {
                // The path is looked for at the very start of the difference, and the slash in
                // each part keeps input 1 from matching input 10.
                for (const auto* part : { "/preamps/", "/effects/", "/Stereo", "/RecordPreEffects" })
                    if (difference.rfind (path + part, 0) == 0)
                        return true;
                return false;
            };
            // The first frame is the yardstick. Unlike findBursts(), this also notices a take that
            // becomes quieter for a moment.
            const double level = take.at (0, input);
            const auto isEven = [&] (size_t frame)
            { return std::abs (take.at (frame, input) - level) <= tolerance * std::abs (level) + silence; };
            // An input is left out when its own way is among the differences, or when it ends at
            // another level than it began.
            if (std::any_of (differences.begin(), differences.end(), isOnItsWay)
                || ! isEven (take.numFrames() - 1)) // the settings of an insert, which aren't in the record
                continue;
            size_t first = 0, numUneven = 0;
            double farthest = level;
            for (size_t frame = 0; frame < take.numFrames(); ++frame)
                if (const double now = take.at (frame, input); ! isEven (frame))
                {
                    first = numUneven++ == 0 ? frame : first;
                    farthest = std::abs (now - level) > std::abs (farthest - level) ? now : farthest;
                }
            if (numUneven > 0)
                holes += "  the take of " + path + " goes from " + std::to_string (level) + " to "
                         + std::to_string (farthest) + " for " + std::to_string (double (numUneven) / 44.1)
                         + " ms, " + std::to_string (double (first) / 44.1) + " ms after the start\n";
        }
        return holes;
    }

    /** Does something that has to end with this mix. */
    void step (const std::string& what, const Mix& end, const std::function<void()>& act,
               std::vector<Sound> allowed = {})
    {
        // After a failure `current` may no longer be what plays, so further steps would report
        // errors that follow from the first.
        if (HasFailure())
            return;
        ++numSteps;
        // The start and the end are allowed in any case. A caller adds sounds that may be heard in
        // between, such as that of a mix recalled for a moment.
        allowed.insert (allowed.end(), { current.sound, end.sound });
        story += "\n  " + std::to_string (numSteps) + ": " + what;
        auto hearing = hear (
            [&]
            {
                act();
                pause (400);
            });
        // Has to come before the checks below, since it may empty the take.
        EXPECT_TRUE (keepTake (hearing.take)) << "the take has stopped; " << story;
        EXPECT_EQ (findBursts (hearing, allowed) + Take::findGap (hearing.take, numberedChannel), "")
            << story;
        // More than two allowed sounds mean that the way leads through another mix, where the take
        // may rightly change.
        if (allowed.size() == 2)
            EXPECT_EQ (findHoles (hearing.take, end), "") << story;

        // The end of the recording above is tried first. If it isn't right yet, short recordings
        // follow for up to ten seconds, and these may not be too loud either.
        auto heard = endOf (hearing);
        const bool isRight = eventually (
            [&]
            {
                if (isSame (heard, end.sound))
                    return true;
                const auto later = hear ([] { pause (50); });
                EXPECT_EQ (findBursts (later, allowed), "") << story << ", later";
                heard = endOf (later);
                return false;
            },
            std::chrono::seconds (10));
        std::string differences;
        for (size_t i = 0; i < std::size (ears); ++i)
            differences += "  " + ears[i].name + ": " + std::to_string (CardRecording::toDecibels (heard[i]))
                           + " dB instead of " + std::to_string (CardRecording::toDecibels (end.sound[i]))
                           + "\n";
        // Lists where the mixer's settings differ from those of the wanted mix. If there are none,
        // the settings are right and the sound alone is wrong.
        if (! isRight)
            for (const auto& difference : end.record->findDifferences (MixRecord (*client)))
                differences += "  " + difference + "\n";
        EXPECT_TRUE (isRight) << story << " ends with\n" << differences;
        current = end;
    }

    // Uses one name for all channels, so stepToPreset() has to follow before the next call.
    void savePreset (const std::string& channel)
    {
        client->ask (
            "post /SaveAsPreset {\"pluginName\": \"Channel Strip\", \"presetName\": \"Walk\", \"path\": "
            + quote (channel) + "}");
    }
    void stepToPreset (const std::string& channel, const Mix& end)
    {
        step ("preset of " + channel, end, [&] { client->set (channel + "/Preset", quote ("Walk")); });
    }

    void recall (const Mix& mix) { client->set ("/Snapshot", quote ("001 - Walk/" + mix.name)); }

    /** For a moment, in which the next mix may be called up. */
    void loseCable (int unit, const Mix& next)
    {
        // Measured before the cable goes, with the solos put back afterwards, so `current` still
        // holds for the step.
        const auto withoutSolos = listenWithoutSolosOf (unit);
        // The next mix is called up when neither it nor the present one has solos on this unit:
        // what it sounds like without them hasn't been measured.
        const bool isCalled = withoutSolos.empty() && ! hasSolos (next, unit) && roll (2) == 0;
        const auto end = isCalled ? next : current;
        const auto what = "cable of unit " + std::to_string (unit)
                          + (isCalled ? ", and meanwhile recall of " + next.name : "");
        const auto lose = [&]
        {
            pull (unit);
            pause (roll (1000));
            if (isCalled)
                recall (next);
            pause (roll (1000));
            plug (unit);
            EXPECT_TRUE (feed (unit)); // the card is a new one
        };
        if (unit == 0)
        {
            // The first unit carries the sockets that hear() records, so its cable is out before
            // the recording begins, and the step checks just what follows its return.
            lose(); // nobody hears anything there until it is back
            step (what, end, [] {});
        }
        else
            step (what, end, lose, withoutSolos);
        client->ask ("get /devices/0"); // units may have changed places: who hasn't asked changes nothing
    }

    bool hasSolos (const Mix& mix, int unit) const
    {
        return std::any_of (mix.settings.begin(), mix.settings.end(),
                            [start = "/devices/" + std::to_string (unit) + "/"] (const Setting& setting)
                            {
                                const auto& [path, value] = setting;
                                return value == "true" && path.rfind (start, 0) == 0
                                       && path.find ("/Solo") != std::string::npos;
                            });
    }

    /** While a unit is away, its solos silence nobody. Nothing when it has none. */
    std::vector<Sound> listenWithoutSolosOf (int unit)
    {
        std::vector<Setting> solos;
        for (int input = 0; input < numInputs; ++input)
            if (const auto solo = inputPath (unit, input) + "/Solo"; client->get (solo) == "true")
                solos.emplace_back (solo, "true");
        if (solos.empty())
            return {};
        for (const auto& solo : solos)
            client->set (solo.first, "false");
        const auto sound = listen().sound;
        set (solos);
        // Waits until the solos are heard again; the result isn't needed.
        listen();
        return { sound };
    }

    static constexpr int numInputs = 6;
    // The right side of the numbered pair is the last socket that is fed, hence the count one
    // above it.
    const int numberedChannel = firstModel.digitalInput + 1, numSockets = numberedChannel + 1;
    const std::string numberedInput = inputPath (0, firstModel.digitalInput);
    enum
    {
        // These are indices of sends: 0, 2 and 3. Send 1 isn't used here.
        aux1,
        cue1 = 2,
        cue2
    };
    const unsigned seed = (unsigned) numberFrom ("ZT_WALK_SEED", 1);
    const int numUnits = numberFrom ("ZT_WALK_UNITS", 1);
    const int numInserts = numberFrom ("ZT_WALK_INSERTS", 1), numModels = numberFrom ("ZT_WALK_MODELS", 0);
    std::mt19937 random{ seed };
    const bool arePulled = numberFrom ("ZT_WALK_PULLS", 0) != 0,
               isPrinted = numberFrom ("ZT_WALK_PRINTS", 0) != 0;
    // No take for a model that offers none, one of the first unit when cables are pulled, and
    // otherwise one of all units. It stands below the members it reads and above `ears`, which
    // reads it, since members are initialized in the order of their declaration.
    const int numUnitsInTake = firstModel.numTaken == 0 ? 0 : arePulled ? 1 : numUnits;
    const std::vector<Ear> ears = makeEars();
    // Growing at the end, a deque leaves its elements where they are.
    std::deque<CardCables> cables;
    std::optional<Take> take;
    StallWatch stalls;
    std::optional<MixerClient> client;
    Mix current;
    int numSteps = 0, numTakesLost = 0;
    std::string story = "seed " + std::to_string (seed);
};

/** A unit knows of a pair before it takes the source of a cue, and uses other levels from then on. */
TEST_F (WalkThatListens, ALinkIsHeardInNoCueThatIsSwitchedWithIt)
{
    const auto left = inputPath (0, 0);
    const std::string source = "/devices/0/outputs/" + std::to_string (firstModel.firstCue) + "/MixInSource";
    // The right input's send to the cue is 40 dB above the left one's. A cue that changed its
    // source before the link held would be far louder than both ends allow.
    set ({ { left + "/FaderLevel", "-30.0" },
           { left + "/Solo", "true" },
           { left + "/sends/2/Gain", "-40.0" },
           { inputPath (0, 1) + "/sends/2/Gain", "0.0" },
           { source, quote ("mon") } });
    const auto before = listen();
    // Both changes fall between the two switches, so that one undo is expected to take back the
    // link and the source together.
    client->set ("/UndoRecording", "true");
    set ({ { left + "/Stereo", "true" }, { source, quote ("cue") } });
    client->set ("/UndoRecording", "false");
    const auto after = current = listen();
    for (const std::string way : { "undo", "redo" })
    {
        const auto state = findStep (way);
        step (way, way == "undo" ? before : after, [&] { client->set ("/UndoRedo", state); });
    }
}

/** One song records in front of an insert that is loud there, the next one behind it. */
TEST_F (WalkThatListens, ATakeHearsNoPlugInOnItsWay)
{
    const auto channel = inputPath (0, 0), insert = channel + "/effects/0";
    // Behind the insert, the first song's gain of 0.75 would be loud in the take. It is heard
    // there if the take changes its place before the gain goes down, or on the way back after it
    // has gone up.
    const struct
    {
        std::string name, gain, isInFront;
    } songs[] = { { "001 - Song/001 - Dry", "0.75", "true" },
                  { "001 - Song/002 - Printed", "0.25", "false" } };
    std::vector<Mix> mixes;
    for (const auto& song : songs)
    {
        set ({ { insert + "/EffectName", quote ("ZTK Sample Strip") },
               { insert + "/parameters/0/NormalizedValue", song.gain },
               { channel + "/RecordPreEffects", song.isInFront } });
        mixes.push_back (current = listen());
        client->ask ("post /SaveAsSnapshot {\"snapshotName\": " + quote (song.name) + "}");
    }
    // The second song is the one in place now, so starting with the first makes each of the four
    // steps a real change.
    for (const size_t next : { 0, 1, 0, 1 })
        step (songs[next].name, mixes[next], [&] { client->set ("/Snapshot", quote (songs[next].name)); });
}

TEST_F (WalkThatListens, ATakeHearsNothingOfAPresetWithTheModelThatIsThere)
{
    const auto channel = inputPath (0, 0), preamp = channel + "/preamps/0";
    set ({ { preamp + "/effects/0/EffectName", quote ("ZTK Sample Preamp") },
           { preamp + "/GainTapered", "0.5" } });
    current = listen();
    savePreset (channel);
    // Start and end are the same mix, so the records show no difference and findHoles() demands an
    // even take from each input.
    stepToPreset (channel, current);
}

TEST_F (WalkThatListens, NoMixIsLouderOnTheWayThanBeforeAndAfter)
{
    const auto end =
        std::chrono::steady_clock::now() + std::chrono::seconds (numberFrom ("ZT_WALK_SECONDS", 10));
    std::printf ("seed %u\n", seed);

    set (chooseCues());
    std::vector<Mix> mixes;
    const auto setByHand = [this] (const std::vector<Setting>& settings)
    {
        set (settings);
        return current = listen();
    };
    // Leaves the new mix playing and in `current`, and saves it as a snapshot and as a session
    // under one name. Name and settings are filled in after setByHand(), whose result has neither.
    const auto makeMix = [&] (int number)
    {
        const auto settings = chooseMix().settings;
        auto mix = setByHand (settings);
        mix.settings = settings;
        mix.name = "00" + std::to_string (number + 1) + " - Mix";
        client->ask ("post /SaveAsSnapshot {\"snapshotName\": \"001 - Walk/" + mix.name + "\"}");
        client->ask ("post /SaveSessionAs {\"name\": \"" + mix.name + "\"}");
        return mix;
    };
    for (int i = 0; i < 3; ++i)
        mixes.push_back (makeMix (i));

    // Gives 0, 2 or 4, the left side of a possible pair, whose settings count whether it is linked
    // or not.
    const auto chooseInput = [&] { return roll (numInputs / 2) * 2; };
    while (std::chrono::steady_clock::now() < end && ! HasFailure())
    {
        const int number = roll ((int) mixes.size());
        const auto& mix = mixes[(size_t) number];
        // A copy, because several of the cases below replace `current` before they come back to
        // this mix.
        const auto before = current;
        switch (roll (9))
        {
            case 0:
            case 1:
            case 2:
                step ("recall of " + mix.name, mix, [&] { recall (mix); });
                break;
            case 3:
                step ("session " + mix.name, mix, [&] { client->set ("/Session", quote (mix.name)); });
                break;
            case 4:
            {
                const auto& other = mixes[(size_t) roll ((int) mixes.size())];
                // The second recall may come while the first is still under way, so the sound of
                // the other mix is allowed as well.
                step ("recall of " + other.name + " and at once of " + mix.name, mix,
                      [&]
                      {
                          recall (other);
                          pause (roll (60));
                          recall (mix);
                      },
                      { other.sound });
                break;
            }
            case 5:
            {
                const auto state = client->get ("/UndoRedo");
                client->set ("/UndoRecording", "true");
                if (roll (4) > 0)
                    set (mix.settings);
                if (roll (2) == 0)
                    set (chooseCues());
                client->set ("/UndoRecording", "false");
                // Happens when both rolls leave everything alone, or when the chosen mix was in
                // place. There is no new step to undo then.
                if (client->get ("/UndoRedo") == state)
                    break; // it was that mix already
                const auto after = current = listen();
                for (const std::string way : { "undo", "redo", "undo" })
                {
                    // Looked up anew for each turn, since every undo or redo moves the place from
                    // which the next one starts.
                    const auto state = findStep (way);
                    step (way, way == "undo" ? before : after, [&] { client->set ("/UndoRedo", state); });
                }
                break;
            }
            case 6:
            {
                const auto channel = inputPath (roll (numUnits), chooseInput());
                client->ask ("post /CopyChannel {\"channelPath\": " + quote (channel) + "}");
                // Puts another strip on the channel, so that the paste has something to bring
                // back.
                setByHand (chooseStrip (channel, false)); // preamps stay as they are
                step ("paste to " + channel, before,
                      [&]
                      { client->ask ("post /PasteChannel {\"channelPaths\": [" + quote (channel) + "]}"); });
                break;
            }
            case 7:
            {
                const auto channel = inputPath (roll (numUnits), chooseInput());
                savePreset (channel);
                setByHand (choosePreset (channel, hasPreamp (channel)));
                stepToPreset (channel, before);
                break;
            }
            case 8:
            {
                const auto link = inputPath (roll (numUnits), chooseInput()) + "/Stereo";
                // The wanted value is worked out once, when the lambda is made. The second press
                // after the undo therefore sets the same value again and doesn't toggle by what it
                // finds.
                const auto press = [&, wanted = client->get (link) == "true" ? "false" : "true"]
                { client->set (link, wanted); };
                client->set ("/UndoRecording", "true");
                press();
                client->set ("/UndoRecording", "false");
                const auto after = current = listen();
                // The state is asked for as the lambda is made, so the question doesn't fall into
                // the recording.
                step ("undo of " + link, before,
                      [&, state = findStep ("undo")] { client->set ("/UndoRedo", state); });
                step (link, after, press);
                break;
            }
        }
        // With several units, one other than the first loses its cable, so the ears at the first
        // card and its take hear what that does. A single unit has to be the one itself.
        if (arePulled && roll (5) == 0)
            loseCable (numUnits > 1 ? 1 + roll (numUnits - 1) : 0, mix);
        // Replaces the mix under its old number and name. This comes last in the round, since
        // `mix` refers to the same place and is still used above.
        if (roll (12) == 0)
            mixes[(size_t) number] = makeMix (number);
    }
    std::printf ("%d steps; the machine has lost %d takes\n", numSteps, numTakesLost);
    EXPECT_TRUE (engine.stop());
}
} // namespace
