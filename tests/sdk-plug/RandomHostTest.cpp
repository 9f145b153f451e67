// A recording program whose user opens, plays, changes and closes tracks at random, for $ZT_WALK_SECONDS from
// $ZT_WALK_SEED on, beside a second one. Each sample of each track has one right value.

#include "sdk-plug/PlugEffect.h"
#include "sdk-plug/Sample.h"
#include "support/DriverProcess.h"
#include "support/NumberFrom.h"
#include "support/PrivateHome.h"

#include <cmath>
#include <deque>
#include <gtest/gtest.h>
#include <random>

namespace
{
// kLongestReturn is 6400 frames, about 0.15 seconds at kRate: so long after a block without DSP
// the unprocessed sound is still accepted.
constexpr int kBlock = 64, kTick = 64, kLongestReturn = 100 * kBlock;
constexpr float kRate = 44100;

/** A plug-in that changes the level, and by which of its parameters. */
struct Model
{
    const char* file;
    double lowest, highest; ///< decibels
    int gain, lowCut, power;
};
constexpr Model models[] = { { "ZTK Sample Strip.vst", -24, 24, 0, 1, 4 },
                             { "ZTK Sample Preamp.vst", -12, 12, 1, 3, 6 } };

/** Takes room on a DSP, of its time and its memory: whoever comes and goes makes holes, and others have to move. */
class Ballast : public PlugEffect
{
public:
    explicit Ballast (uint32_t numWords, int32_t ofTime = 500) : words (numWords), load (ofTime)
    {
        // Not left to the constructor of PlugEffect: during that one, virtual calls would still
        // reach PlugEffect's own load and allocation record, and words and load would not be set.
        start (kBlock, kRate);
    }

    int32_t ZTKLoad (int32_t) override { return load; }

    void GetZTK2PluginAllocInfo (ZTK2PluginAllocInfo* record) override
    {
        PlugEffect::GetZTK2PluginAllocInfo (record);
        record->blocks[0].length = words;
        record->load = uint32_t (load);
    }

private:
    const uint32_t words;
    const int32_t load;
};

/** A track with a plug-in on it, which knows what each of its samples has to be. */
class Track
{
public:
    enum Sound
    {
        noise,
        silence, ///< through a low cut: whatever comes out is somebody else's
        hum ///< a constant, through a low cut: never louder than it went in, also where a bad block cuts it off
    };

    Track (const Model& m, Sound s, float gain, uint32_t trackSeed) : model (m), sound (s), seed (trackSeed)
    {
        // Noise is compared sample by sample and so needs the low cut off; the other two sounds
        // need it on. Both parameters are set before the effect is switched on, so that it starts
        // without a glide.
        set (model.lowCut, sound != noise);
        set (model.gain, gain);
        sample.call (ZTVst2::effSetSampleRate, 0, nullptr, kRate);
        sample.call (ZTVst2::effSetBlockSize, kBlock);
        sample.call (ZTVst2::effMainsChanged, 1);
        lowest = highest = factor();
    }

    /** What it has no room for stays off. */
    void setGain (float value) { change (model.gain, value); }
    void setPower (bool isOn) { change (model.power, isOn ? 1 : 0); }

    /** Whether the interface has its sound; the support library says so. */
    bool isOnDSP()
    {
        IZTKPlug* plug = nullptr;
        sample.effect->dispatcher (sample.effect, ZTVst2::effVendorSpecific, kZTKGetPlug, 0, &plug, 0);
        return plug != nullptr && ! plug->isErrorDisabled();
    }

    /** Empty when every sample is right. */
    std::string play (bool withBadSamples)
    {
        float samples[2][kBlock];
        for (int i = 0; i < kBlock; ++i)
            samples[0][i] = samples[1][i] = withBadSamples ? NAN : soundAt (position + i);
        // Noted before the samples are checked, because isRight already has to know about this
        // block.
        if (withBadSamples)
            badBlocks.push_back (position);
        float* inPlace[] = { samples[0], samples[1] };
        // Asked before and after the block, since the place on the DSP can be lost or won while it
        // is processed. Either way the tolerance for unprocessed sound starts anew from this
        // block.
        const bool wasOnDSP = isOnDSP();
        sample.effect->processReplacing (sample.effect, inPlace, inPlace, kBlock);
        if (! wasOnDSP || ! isOnDSP())
            dryUntil = position + kLongestReturn;
        // Once the glide is over, only the exact factor of the current settings is right.
        if (position >= glideEnd)
            lowest = highest = factor();

        std::string fault;
        for (int i = 0; i < kBlock && fault.empty(); ++i)
            for (const auto& side : samples)
                if (! isRight (side[i], position + i))
                    fault = describe (side[i], position + i);
        position += kBlock;
        return fault;
    }

private:
    float get (int parameter) { return sample.effect->getParameter (sample.effect, parameter); }
    void set (int parameter, float value) { sample.effect->setParameter (sample.effect, parameter, value); }
    int getDelay() const { return sample.effect->initialDelay; }

    float factor()
    {
        const double decibels = model.lowest + double (get (model.gain)) * (model.highest - model.lowest);
        // Switched off, the plug-in passes the level on unchanged. Otherwise the parameter runs
        // evenly over the decibels: 0.25 on the strip is -24 + 0.25 * 48 = -12 dB, a factor of
        // about 0.25.
        return get (model.power) < 0.5f ? 1 : float (std::pow (10.0, decibels / 20));
    }

    void change (int parameter, float value)
    {
        constexpr float longestGlide = 0.1f;
        set (parameter, value);
        // Widened and not replaced: while the level glides, everything between the old and the new
        // factor is right, and a second change during a glide has to keep the range of the first.
        lowest = std::min (lowest, factor());
        highest = std::max (highest, factor());
        // Apart from the delay this is 4410 frames of glide and 128 each for two blocks and two
        // ticks, 4666 in all.
        glideEnd = position + getDelay() + int (longestGlide * kRate) + 2 * kBlock + 2 * kTick;
    }

    // Depends on nothing but the frame, the kind of sound and the seed, so the right value can be
    // worked out again for whatever delay applies. Before frame 0 there was silence.
    float soundAt (int64_t frame) const
    {
        if (frame < 0 || sound == silence)
            return 0;
        if (sound == hum)
            return 0.5f;
        const auto word = uint32_t ((uint64_t (frame) * 2654435761u + seed) * 40503u >> 7);
        // From 0.25 to just under 0.5. It is never 0, so a dropped sample shows, and never
        // negative, which isRight needs to take lowest for the lower limit.
        return 0.25f + float (word % 8192) / 32768;
    }

    bool isBad (int64_t frame) const
    {
        return std::any_of (badBlocks.begin(), badBlocks.end(),
                            [=] (int64_t first) { return frame >= first && frame < first + kBlock; });
    }

    bool isRight (float heard, int64_t frame)
    {
        // What comes out at this frame went in getDelay() frames earlier: with a delay of 128,
        // frame 200 has to carry frame 72.
        const int64_t source = frame - getDelay();
        // In a changeover the sound may come delayed or directly, so a bad block on either way
        // leaves nothing to compare.
        if (frame < dryUntil && (isBad (source) || isBad (frame)))
            return true;
        // A bad block of noise has to come out as zeros. For the hum the full value stays, as it
        // only serves as an upper limit.
        const float sent = isBad (source) && sound == noise ? 0 : soundAt (source);
        const float tolerance = 1e-5f * std::max (highest, 1.0f);
        // The unprocessed sound has to match exactly, delayed or not, and a gap is allowed.
        // Anything else still has to pass as processed sound below.
        if (frame < dryUntil && (heard == sent || heard == soundAt (frame) || heard == 0))
            return true;
        if (sound == hum) // a low cut swings a little over
            return std::abs (heard) <= 1.2f * sent * highest + tolerance;
        // For silence sent is 0, so both limits shrink to the tolerance.
        return heard >= sent * lowest - tolerance && heard <= sent * highest + tolerance;
    }

    std::string describe (float heard, int64_t frame)
    {
        std::ostringstream text;
        text << "sample " << frame << " is " << heard << " in the place of " << soundAt (frame - getDelay())
             << " times " << lowest << " to " << highest << " (sound " << sound << ", delay " << getDelay()
             << ", on a DSP " << isOnDSP() << ")";
        return text.str();
    }

    const Model& model;
    // Declared after model, because members are made in this order and the file name comes from
    // there.
    Sample sample{ model.file };
    const Sound sound;
    const uint32_t seed;
    int64_t position = 0, glideEnd = 0, dryUntil = 0;
    std::deque<int64_t> badBlocks;
    float lowest = 1, highest = 1;
};

/** The user of one recording program. */
class Song
{
public:
    Song (unsigned seed, size_t mostTracks) : random (seed), most (mostTracks) {}

    /** Does something, and plays for a moment. */
    void goOn()
    {
        const int what = pick (10);
        // A case whose condition fails falls through to the later ones. With the most tracks open,
        // a 0 to 3 closes one instead of opening another; without tracks, 4 to 8 take away a
        // ballast if there is one, as 9 does when there are already eight.
        if (what < 4 && tracks.size() < most)
            open();
        else if (what < 6 && ! tracks.empty())
            tracks.erase (tracks.begin() + pick (int (tracks.size())));
        else if (what < 8 && ! tracks.empty())
            tracks[size_t (pick (int (tracks.size())))]->setGain (float (pick (25)) / 24);
        else if (what == 8 && ! tracks.empty())
            tracks[size_t (pick (int (tracks.size())))]->setPower (pick (2) == 0);
        else if (what == 9 && ballast.size() < 8)
            ballast.push_back (std::make_unique<Ballast> (1000u * unsigned (1 + pick (25))));
        else if (! ballast.empty())
            ballast.erase (ballast.begin() + pick (int (ballast.size())));
        play (1 + pick (20));
    }

    void open()
    {
        // pick (5) - 2 runs from -2 to 2, so three of five tracks get noise and one each silence
        // and hum. One track in four is a preamp.
        const auto sound = Track::Sound (std::max (0, pick (5) - 2));
        tracks.push_back (
            std::make_unique<Track> (models[pick (4) == 0], sound, float (pick (25)) / 24, random()));
    }

    void play (int numBlocks)
    {
        for (int block = 0; block < numBlocks; ++block)
        {
            // Usually beyond the last track: with 45 tracks, 45 of 200 blocks have a bad one, and
            // never more than one track at a time.
            const int bad = pick (200);
            // Each track plays even after a fault, so that all stay at the same position; only the
            // first ten faults are reported.
            for (size_t i = 0; i < tracks.size(); ++i)
                if (const auto fault = tracks[i]->play (int (i) == bad); ! fault.empty() && numFaults++ < 10)
                    ADD_FAILURE() << "track " << i << " of " << tracks.size() << ": " << fault;
        }
    }

    int numWithoutDSP() const
    {
        return int (std::count_if (tracks.begin(), tracks.end(),
                                   [] (const auto& track) { return ! track->isOnDSP(); }));
    }

    // From 0 to count - 1. count must not be 0, which is why goOn looks for an empty list first.
    int pick (int count) { return int (random() % unsigned (count)); }

    std::vector<std::unique_ptr<Track>> tracks;

private:
    // Declared before ballast, so it is there before the first one is made and goes only after the
    // last.
    const PlugHost host; ///< the ballast's
    std::vector<std::unique_ptr<Ballast>> ballast;
    std::mt19937 random;
    const size_t most;
    int numFaults = 0;
};

const int seed = numberFrom ("ZT_WALK_SEED", 1);

std::chrono::steady_clock::time_point endOfWalk (int secondsOtherwise)
{
    return std::chrono::steady_clock::now()
           + std::chrono::seconds (numberFrom ("ZT_WALK_SECONDS", secondsOtherwise));
}
} // namespace

/** Only beside the next one, whose driver it uses. */
TEST (RandomHost, TheProgramBeside)
{
    if (std::getenv ("ZT_BESIDE") == nullptr)
        GTEST_SKIP() << "Another test starts this one.";
    // Another seed than the program it runs beside, so that the two don't do the same things.
    Song song (unsigned (seed) + 1000, 25);
    for (const auto end = endOfWalk (8); std::chrono::steady_clock::now() < end && ! HasFailure();)
        song.goOn();
}

TEST (RandomHost, EverySampleIsAsItWasMixed)
{
    const PrivateHome home;
    DriverProcess driver;
    ASSERT_TRUE (driver.start());
    ::setenv ("ZT_BESIDE", "1", 1);
    // ZT_BESIDE has to be set before the start, because the child takes over the environment and
    // its test skips itself without it.
    ChildProgram beside;
    beside.start ("test-sdk-plug", { "--gtest_filter=RandomHost.TheProgramBeside" });

    Song song (unsigned (seed), 45);
    for (const auto end = endOfWalk (8); std::chrono::steady_clock::now() < end && ! HasFailure();)
    {
        song.goOn();
        // On average one turn in 400 kills the driver and starts it again, and one in 400 takes
        // the unit away for 20 blocks. The tracks are checked throughout.
        switch (song.pick (400))
        {
            case 0:
                driver.kill();
                ASSERT_TRUE (driver.start());
                break;
            case 1:
                driver.control ("unplug 00A1B2C3");
                song.play (20);
                driver.control ("plug corvane 00A1B2C3");
                break;
            default:
                break;
        }
    }
    EXPECT_TRUE (beside.endsWell()) << "the program beside has heard something wrong";
    RecordProperty ("seed", seed);
}

/** Without a hand: neither the host nor the user does anything. */
TEST (RandomHost, ALostPlaceIsFoundAgain)
{
    const PrivateHome home;
    DriverProcess driver;
    ASSERT_TRUE (driver.start());
    Song song (unsigned (seed), 30);
    for (int i = 0; i < 30; ++i)
        song.open();
    song.play (20);
    // All 30 have to be on a DSP first, or the counts below would say nothing about the fault.
    ASSERT_EQ (song.numWithoutDSP(), 0);

    const struct
    {
        const char* name;
        std::function<void()> ends, begins;
    } faults[] = { { "the driver", [&] { driver.kill(); }, [&] { EXPECT_TRUE (driver.start()); } },
                   { "the unit", [&] { driver.control ("unplug 00A1B2C3"); },
                     [&] { driver.control ("plug corvane 00A1B2C3"); } } };
    for (const auto& fault : faults)
    {
        fault.ends();
        song.play (20);
        EXPECT_EQ (song.numWithoutDSP(), 30) << fault.name;
        fault.begins();
        const auto allAreBack = [&]
        {
            // Time only passes for the tracks when they play, and each block played while waiting
            // is checked too.
            song.play (1);
            return song.numWithoutDSP() == 0;
        };
        EXPECT_TRUE (eventually (allAreBack, std::chrono::seconds (10))) << fault.name;
        song.play (60);
    }
}

/** The same for one that came when all was full. */
TEST (RandomHost, WhoFoundNoRoomGetsItLater)
{
    const PrivateHome home;
    DriverProcess driver;
    ASSERT_TRUE (driver.start());
    const PlugHost host;
    std::vector<std::unique_ptr<Ballast>> others;
    // Each load is added until one finds no room, and the smaller ones then fill what the larger
    // left over. After the last 100 fails, there is no room for the song's track either.
    for (const int32_t load : { 8000, 500, 100 })
        do
            others.push_back (std::make_unique<Ballast> (100, load));
        while (! others.back()->hasFailed);

    Song song (unsigned (seed), 1);
    song.open();
    song.play (20);
    EXPECT_EQ (song.numWithoutDSP(), 1);
    // Frees the room without touching the track, which has to notice by itself.
    others.clear();
    const auto isThere = [&]
    {
        song.play (1);
        return song.numWithoutDSP() == 0;
    };
    EXPECT_TRUE (eventually (isThere, std::chrono::seconds (10)));
    song.play (60);
}

/** Whatever has been played in between. */
TEST (RandomHost, ASongIsTheSameFileEachTime)
{
    const PrivateHome home;
    DriverProcess driver;
    ASSERT_TRUE (driver.start());
    const auto render = [] (float gain, float constant)
    {
        Sample strip (models[0].file);
        strip.effect->setParameter (strip.effect, models[0].gain, gain);
        strip.effect->setParameter (strip.effect, models[0].lowCut, 1);
        strip.call (ZTVst2::effSetSampleRate, 0, nullptr, kRate);
        strip.call (ZTVst2::effSetBlockSize, kBlock);
        strip.call (ZTVst2::effMainsChanged, 1);
        std::vector<float> file;
        for (int frame = 0; frame < 200 * kBlock; frame += kBlock)
        {
            float samples[2][kBlock], *inPlace[] = { samples[0], samples[1] };
            for (int i = 0; i < kBlock; ++i)
                samples[0][i] = samples[1][i] = constant + 0.1f * std::sin (0.05f * float (frame + i));
            strip.effect->processReplacing (strip.effect, inPlace, inPlace, kBlock);
            file.insert (file.end(), samples[1], samples[1] + kBlock);
        }
        return file;
    };
    const auto first = render (0.25f, 0);
    for (int i = 0; i < 3; ++i)
    {
        // Other gains, 0, 0.5 and 1, and a constant in the sound leave different traces behind
        // than the render that is repeated. The comparison after it allows no difference in any
        // sample.
        render (float (i) / 2, 0.5f);
        EXPECT_EQ (render (0.25f, 0), first) << i;
    }
}
