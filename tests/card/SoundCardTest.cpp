/*
 * Plays numbered samples through the virtual card and reads them back from a recording, so that
 * each value tells which frame it belongs to. Player writes its whole sound before it starts,
 * which keeps a slow test machine from disturbing the result. The tests then add what may go wrong
 * around it: careless programs, late writers, stops, sleep, and units that are linked, pulled out
 * and plugged in again. Tests that need an undisturbed take call waitUntilSettled first, since a
 * unit that has just come may interrupt it.
 */
#include "driver/card/CardControl.h"
#include "driver/common/CZTK2DeviceMixer.h"
#include "driver/DriverFixture.h"
#include "driver/kernel/IOAudioProgramStream.h"
#include "driver/pcie/PcieMixerRegisters.h"
#include "LocalStream.h"
#include "support/Eventually.h"
#include <cmath>

namespace
{
/** Numbers that no other frame has, small enough for two of them to fit. */
float sampleFor (uint64_t frame) { return float (1 + frame % 100000) / 1048576; }

// Channels that come back on the inputs: VIRTUAL 1.
constexpr uint32_t kVirtualOutput = 20, kVirtualInput = 18;
// Below the 100000 frames after which sampleFor repeats, so a value stands for one frame of such a
// take. sampleFor starts at 1 / 1048576 and is never 0, which leaves 0 to mean silence.
constexpr uint32_t kNumFrames = 30000;

/** Plays numbered samples on one channel, all of them written before the start: a busy machine changes nothing. */
class Player
{
public:
    // Needs a card, for the stream is used without a check for null. It allocates channel + 1
    // channels so that the index channel exists, and a ring that holds all frames, so that none is
    // overwritten before it is played.
    Player (uint32_t outputChannel, uint32_t numFrames, float (*sampleOf) (uint64_t) = sampleFor)
        : channel (outputChannel), stream (openLocalStream (ProgramStream::kPlay))
    {
        stream->allocate (channel + 1, 256, std::max (numFrames, kNumFrames));
        for (uint64_t frame = 0; frame < numFrames; ++frame)
        {
            uint32_t count = 1;
            stream->frames (frame, count)[channel] = sampleOf (frame);
        }
        // Frames count as written up to this end, so it is set after the samples are in place and
        // before anybody calls start.
        stream->setEnd (numFrames);
    }

    const uint32_t channel;
    const std::unique_ptr<ProgramStream> stream;
};
} // namespace

class SoundCardTest : public CorvaneTest
{
protected:
    /** Units that have just come still turn themselves up, and may be telling what they have, which interrupts a take. */
    void waitUntilSettled (std::initializer_list<uint64_t> units)
    {
        constexpr uint32_t monitorLevel = 1;
        for (const uint64_t id : units)
        {
            const auto mixer = host.findService (id)->Device()->Query<CZTK2DeviceMixer>();
            mixer->SetOtherParam (monitorLevel, 0); // arrives behind all that was set before
            EXPECT_TRUE (eventually ([&] { return mixer->HasTakenAll(); }));
        }
        // The mixers are quiet now, but the inputs may still change. A recorder that gets past
        // 10000 frames without an interruption shows that they have settled; each interruption
        // makes it start over.
        const auto recorder = startLocalStream (ProgramStream::kRecord, 1);
        EXPECT_TRUE (eventually (
            [&]
            {
                if (recorder->state() == ProgramStream::kInterrupted)
                {
                    recorder->prepare();
                    recorder->start();
                }
                return recorder->position() > 10000;
            }));
    }
};

/** What a program plays comes back in the very frame in which it plays it, whatever others do. */
TEST_F (SoundCardTest, RecordingsLieWhereTheyBelongWhileOthersDoWhatTheyLike)
{
    waitUntilSettled ({ kCorvaneID });
    // Both orders of starting must give the same frame numbers.
    for (const bool playerFirst : { true, false })
    {
        Player player (kVirtualOutput, kNumFrames);
        const auto recorder = openLocalStream (ProgramStream::kRecord);
        recorder->allocate (kVirtualInput + 1, 256, kNumFrames);
        (playerFirst ? player.stream : recorder)->start();
        (playerFirst ? recorder : player.stream)->start();

        // Has 2000 frames and no more, so it runs dry during the take and must end as kStarved
        // without harm to the others.
        Player stopsWriting (3, 2000);
        stopsWriting.stream->start();
        // Plays NaN on the very output that is recorded. One NaN in the mix would differ both from
        // 0 and from sampleFor, and so count as misplaced.
        Player isHostile (kVirtualOutput, kNumFrames, [] (uint64_t) { return std::nanf (""); });
        isHostile.stream->start();
        for (uint64_t round = 0; recorder->position() < kNumFrames; ++round)
        {
            // The product wraps around in 64 bits, so the end jumps forwards and backwards over
            // the whole range, starting with 0 in round 0.
            isHostile.stream->setEnd (round * 0x9E3779B97F4A7C15u);
            isHostile.stream->wakeAt (round % 2 != 0 ? UINT64_MAX : 0);
            std::this_thread::sleep_for (std::chrono::milliseconds (1));
        }

        uint32_t numMisplaced = 0, numSilent = 0;
        for (uint64_t frame = 0; frame < kNumFrames; ++frame)
        {
            uint32_t count = 1;
            const float sample = recorder->frames (frame, count)[kVirtualInput];
            // Silence and misplaced sound are counted apart: a stall of the machine may cost up to
            // 1500 silent frames, but a wrong sample is not excused.
            numSilent += sample == 0.0f ? 1 : 0;
            numMisplaced += sample != 0.0f && sample != sampleFor (frame) ? 1 : 0;
        }
        EXPECT_EQ (numMisplaced, 0u);
        EXPECT_LT (numSilent, kNumFrames / 20); // none, unless the whole machine stands still for a while
        EXPECT_EQ (recorder->state(), ProgramStream::kFine);
        EXPECT_EQ (stopsWriting.stream->state(), ProgramStream::kStarved);
    }
}

/** A program, or the thread that mixes, was late: nobody has heard those frames, so the program is told. */
TEST (IOAudioProgramStreamTest, FramesThatAreWrittenTooLateAreMissing)
{
    const auto stream = IOAudioProgramStream::create ({ kZTK2Output, 1, 64, 1024 });
    ASSERT_NE (stream, nullptr);
    auto& head = *reinterpret_cast<ZTK2AudioStreamHead*> (stream->memory->address());
    std::vector<float> samples (4096);
    // Mixes with the given deadline and tells whether the stream has been marked as starved in its
    // present run.
    const auto mixFrom = [&] (uint64_t deadline)
    {
        stream->play ({ samples.data(), uint32_t (samples.size()), 1 }, deadline, deadline + 2000);
        return head.starvedRun == head.run;
    };
    // Differs from what starvedRun holds at first, so the two become equal only when the stream
    // starves.
    head.run = 1;
    stream->follow (0);
    head.end = 500;
    EXPECT_FALSE (mixFrom (0));
    // Frames 0 to 499 were mixed by the first call. Frame 500 is the next one due and can still be
    // written in time, so this is not starvation.
    EXPECT_FALSE (mixFrom (head.firstFrame + 500));
    head.end = 1000;
    // Frame 500 has been written by now, but the deadline has moved one frame past it. That single
    // missed frame is enough.
    EXPECT_TRUE (mixFrom (head.firstFrame + 501));
}

/** Sound is mixed far ahead of what is heard. */
TEST_F (SoundCardTest, AfterStopNothingMoreIsHeard)
{
    constexpr uint32_t aFewMs = 2000; // far less than is mixed
    const auto recorder = startLocalStream (ProgramStream::kRecord, kVirtualInput + 1);
    const Player player (kVirtualOutput, kNumFrames);
    player.stream->start();
    ASSERT_TRUE (eventually ([&] { return player.stream->position() > 5000; }));
    // Read before the stop, so that the recording is searched from 2000 frames before it to 8000
    // after it.
    const uint64_t stoppedAt = player.stream->position(), recordedAt = recorder->position();
    player.stream->stop();
    ASSERT_TRUE (eventually ([&] { return recorder->position() > recordedAt + 8000; }));
    float last = 0;
    for (uint64_t frame = recordedAt - 2000; frame < recordedAt + 8000; ++frame)
    {
        uint32_t count = 1;
        // sampleFor rises with the frame here, so the largest sample names the last frame that was
        // heard. A stop at position 5000 allows values below sampleFor (7000), which is 7001 /
        // 1048576.
        last = std::max (last, recorder->frames (frame, count)[kVirtualInput]);
    }
    // Without this, a player that was never heard would pass the next check.
    EXPECT_GT (last, 0.0f);
    EXPECT_LT (last, sampleFor (stoppedAt + aFewMs));
}

TEST_F (SoundCardTest, ProgramsMayOpenTheCardAllAtOnce)
{
    // The opener is shared by all threads, so it is set once around them. openLocalStream would
    // not do here: the first thread to finish would reset it while others are still opening.
    ZTUserClient::setOpener (OpenLocalUserClient);
    // Sized before the threads start, because each of them keeps a reference to its own element.
    std::vector<std::unique_ptr<ProgramStream>> streams (16);
    std::vector<std::thread> programs;
    for (auto& stream : streams)
        programs.emplace_back (
            [&stream]
            {
                stream = ProgramStream::open (ProgramStream::kRecord);
                if (stream->allocate (1, 256, 8192))
                    stream->start();
            });
    for (auto& program : programs)
        program.join();
    ZTUserClient::setOpener (nullptr);
    for (const auto& stream : streams)
        EXPECT_TRUE (eventually ([&] { return stream->position() > 100; }));
}

/** Programs that play while the computer sleeps are told afterwards, and play on. */
TEST_F (SoundCardTest, StreamsSurviveTheSleepOfTheComputer)
{
    const auto recorder = startLocalStream (ProgramStream::kRecord, kVirtualInput + 1);
    // Waits for 1000 frames or for trouble, whichever comes first, and is true only if the
    // recorder is still fine then.
    const auto advances = [&]
    {
        const auto isFine = [&] { return recorder->state() == ProgramStream::kFine; };
        return eventually ([&] { return recorder->position() >= 1000 || ! isFine(); }) && isFine();
    };
    const auto startAgain = [&]
    {
        recorder->prepare();
        recorder->start();
    };
    if (! advances()) // a card that has just come may still be telling what it has
        startAgain();
    EXPECT_TRUE (advances());
    host.sleep();
    EXPECT_EQ (card->peek (0x2248), 0u);
    std::this_thread::sleep_for (std::chrono::seconds (1));
    EXPECT_EQ (recorder->state(), ProgramStream::kFine); // the sleep may take a while to come
    host.wake();
    // Checked without waiting: the streams must know of the sleep by the time wake returns.
    EXPECT_EQ (recorder->state(), ProgramStream::kInterrupted);
    startAgain();
    const Player player (0, kNumFrames);
    player.stream->start();
    EXPECT_TRUE (advances());
    EXPECT_TRUE (eventually ([&] { return card->audioSide().lastOutputSample (0) != 0; }));
}

/** Two units are one mixer: the strips of both are heard in the first one's monitors, and its mixes at the second one's
    phones. What a program plays on both at once is there in the same frame. */
TEST_F (SoundCardTest, LinkedUnitsAreHeardTogether)
{
    constexpr uint64_t secondID = kCorvaneID + 0x100; // as another model's own
    const auto second = host.plug (CardModel::corvane(), secondID);
    ASSERT_NE (second, nullptr);
    EXPECT_EQ (Program().status (kZTK2SelSetAudioSampleRate, { 2 }), 0); // and with it the clocks
    const auto mixerOf = [this] (uint64_t id)
    { return host.findService (id)->Device()->Query<CZTK2DeviceMixer>(); };
    // The bits of the float 1.0, as the parameter travels in an integer.
    constexpr uint32_t unity = 0x3F800000, monitorLevel = 1;
    const auto mix = [&]
    {
        mixerOf (kCorvaneID)->SetOtherParam (monitorLevel, 192);
        for (const uint64_t id : { kCorvaneID, secondID })
            mixerOf (id)->SetMixerBusParam (5, 0, 0, unity);
    };
    mix();
    const auto monitorOf = [] (VirtualCard& unit)
    { return unit.peek (kRegMixerWindow + kMixerReadback + 4 * 18) >> 16; };
    const auto isHeard = [&] (VirtualCard& unit, int level)
    {
        return eventually (
            [&]
            {
                // Clears the mark and gives the card 10 ms, so that the level read next is a new
                // one.
                unit.poke (kRegMixerWindow + kMixerReadbackReady, 0);
                std::this_thread::sleep_for (std::chrono::milliseconds (10));
                return std::abs (int (monitorOf (unit)) - level) < 3;
            });
    };
    const auto expectBothHearBoth = [&]
    {
        // The levels follow 4096 * 10^(dB / 20): -6 dB gives 2052 and -12 dB gives 1029. They
        // differ from unit to unit, so a reading left over from the first tone cannot pass for the
        // second.
        for (const auto& [player, decibels, level] :
             { std::tuple (card.get(), -6, 2052), { second.get(), -12, 1029 } })
        {
            player->setTestTone (5, decibels);
            ASSERT_TRUE (isHeard (*card, level)) << decibels;
            ASSERT_TRUE (isHeard (*second, level)) << decibels;
            player->clearTestTone (5);
        }
    };
    // Each unit leads the clock once, and the one that was there first leads at the end.
    for (const uint64_t leader : { secondID, kCorvaneID })
    {
        EXPECT_EQ (Program().status (kZTK2SelSetAudioClockMaster, { uint32_t (leader), 0 }), 0);
        ASSERT_NO_FATAL_FAILURE (expectBothHearBoth());
    }
    host.sleep();
    host.wake();
    // Levels and sends are set again after the sleep, before the tones are measured anew.
    mix();
    ASSERT_NO_FATAL_FAILURE (expectBothHearBoth());

    // Each unit adds 46 outputs and 32 inputs, and those of the second follow the first one's: its
    // virtual output is 46 + 20 = 66 and its virtual input 32 + 18 = 50.
    constexpr uint32_t numChannels = 2 * 46, secondVirtual = 46 + kVirtualOutput,
                       secondInput = 32 + kVirtualInput;
    const auto player = openLocalStream (ProgramStream::kPlay);
    ASSERT_TRUE (player->allocate (numChannels, 256, kNumFrames));
    const auto recorder = openLocalStream (ProgramStream::kRecord);
    ASSERT_TRUE (recorder->allocate (64, 256, kNumFrames));
    for (uint64_t frame = 0; frame < kNumFrames; ++frame)
    {
        uint32_t count = 1;
        float* const samples = player->frames (frame, count);
        samples[kVirtualOutput] = samples[secondVirtual] = sampleFor (frame);
    }
    player->setEnd (kNumFrames);
    player->start();
    recorder->start();
    EXPECT_TRUE (eventually ([&] { return recorder->position() >= kNumFrames; }));
    uint32_t numApart = 0, numSilent = 0;
    for (uint64_t frame = 0; frame < kNumFrames; ++frame)
    {
        uint32_t count = 1;
        const float* const samples = recorder->frames (frame, count);
        // The two inputs are compared with each other, which two silent ones would pass as well;
        // numSilent rules that out.
        numApart += samples[kVirtualInput] != samples[secondInput] ? 1 : 0;
        numSilent += samples[secondInput] == 0 ? 1 : 0;
    }
    EXPECT_EQ (numApart, 0u);
    EXPECT_LT (numSilent, kNumFrames / 10);

    EXPECT_TRUE (host.unplug (secondID));
    EXPECT_TRUE (eventually (
        [&]
        {
            // isHeard allows a difference of 2 and would accept a faint rest, whereas here the
            // level must be exactly 0.
            card->poke (kRegMixerWindow + kMixerReadbackReady, 0);
            std::this_thread::sleep_for (std::chrono::milliseconds (10));
            return monitorOf (*card) == 0;
        }));
}

/** The unit that is pulled out has led the other one's clock until then. */
TEST_F (SoundCardTest, ATakeHasNoHoleWhereAnotherUnitGoesAndComes)
{
    constexpr uint64_t secondID = 0x8100;
    // The ring holds the whole take, so it can be examined at the end. sampleFor repeats after
    // 100000 frames, so frame 100000 has the value of frame 0.
    constexpr uint32_t numFrames = 150000;
    ASSERT_NE (host.plug (CardModel::corvane(), secondID), nullptr);
    // Comes before the recording, which would refuse a change of rate.
    EXPECT_EQ (Program().status (kZTK2SelSetAudioSampleRate, { 2 }), 0); // and with it the clocks
    const auto manager = host.systemDevice()->DeviceManager();
    // The one driver channel leaves and returns through the unit that stays. The other unit can
    // then go without taking the signal with it, and what remains to be seen is the change of
    // clock.
    const ZTK2DriverIoRouting loop{ secondID, 0x0701, kZTK2RoutingSetChannel, {} };
    for (const uint32_t direction : { uint32_t (kZTK2Output), uint32_t (kZTK2Input) })
    {
        EXPECT_EQ (manager->SetDriverIoRoutings (direction, 0, &loop, 1), kZTK2OK);
        EXPECT_EQ (manager->SetDriverIoRoutingCount (direction, 1), kZTK2OK);
    }
    waitUntilSettled ({ kCorvaneID, secondID });

    const Player player (0, numFrames);
    const auto recorder = openLocalStream (ProgramStream::kRecord);
    ASSERT_TRUE (recorder->allocate (1, 256, numFrames));
    player.stream->start();
    recorder->start();
    EXPECT_TRUE (eventually ([&] { return recorder->position() > 5000; }));
    EXPECT_TRUE (host.unplug (kCorvaneID));
    EXPECT_NE (host.plug (CardModel::corvane(), kCorvaneID), nullptr);
    EXPECT_TRUE (eventually ([&] { return recorder->position() >= numFrames; }));
    EXPECT_EQ (recorder->state(), ProgramStream::kFine);

    uint32_t numWrong = 0;
    for (uint64_t frame = 0; frame < numFrames; ++frame)
    {
        uint32_t count = 1;
        // No silence is forgiven here, unlike in the tests above: each frame must come back
        // exactly.
        numWrong += *recorder->frames (frame, count) != sampleFor (frame) ? 1 : 0;
    }
    EXPECT_EQ (numWrong, 0u);
}
