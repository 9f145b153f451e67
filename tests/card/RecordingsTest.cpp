/*
 * Checks what a running recording forbids the rest of the system, and what a recording program
 * gets after a unit is pulled out. Listener is a second program that collects the driver's events
 * under a lock, while streams from openLocalStream record and play beside it. The first test
 * changes rate, inputs and firmware before, during and after a take and compares the answers with
 * the events heard. The second feeds the card a rising count, so that a repeated or lost frame
 * shows in the numbers themselves.
 */
#include "driver/DriverFixture.h"
#include "LocalStream.h"
#include "support/Eventually.h"

namespace
{
constexpr uint32_t kRate96 = 4;

/** A program that listens to the driver. */
class Listener : public Program
{
public:
    Listener()
    {
        // Set before the driver is asked for notifications, because a new listener is told the
        // present state at once and that first event would otherwise be lost.
        client->setNotificationHandler (
            [this] (const ZTUserClientNotification& notification)
            {
                const std::lock_guard<std::mutex> held (lock);
                events.push_back (notification.result);
            });
        const ZTK2SetNotificationParams params{ 1, 1, 1 };
        call (kZTK2SelSetNotificationParams, &params, sizeof (params), 0);
    }
    // The handler captures this, so it has to be gone before lock and events are destroyed.
    ~Listener() { client->setNotificationHandler (nullptr); }

    /** What it has heard of recordings. */
    std::vector<uint32_t> heard()
    {
        const std::lock_guard<std::mutex> held (lock);
        std::vector<uint32_t> recordings;
        for (const uint32_t event : events)
            if (event == kZTK2EventStreamingStarted || event == kZTK2EventStreamingStopped)
                recordings.push_back (event);
        return recordings;
    }
    // Waits for the number of events and then compares the whole list, so an event too many fails
    // as well as a wrong one. One that comes after the comparison goes unnoticed, which is why the
    // test sleeps before it expects no news.
    bool hears (const std::vector<uint32_t>& expected)
    {
        return eventually ([&] { return heard().size() >= expected.size(); }) && heard() == expected;
    }

    /** What the driver says to firmware for a unit that is not there. */
    int32_t loadFirmware()
    {
        uint64_t address = 0;
        const uint32_t size = 4096;
        const auto buffer = call (kZTK2SelAllocateSharedDMABuffer, &size, sizeof (size), sizeof (address));
        std::copy_n (buffer.begin(), buffer.size(), reinterpret_cast<uint8_t*> (&address));
        // Unit 9 does not exist, so kZTK2ErrInvalidDevice means that the request got past the
        // check for running streams, and kZTK2ErrDeviceOffline that a stream held it back. The
        // address goes in two halves, the low one first: 0x123456000 becomes 0x23456000 and 1.
        return status (kZTK2SelLoadFirmware, { 9, size, uint32_t (address), uint32_t (address >> 32) });
    }

private:
    std::mutex lock;
    std::vector<uint32_t> events;
};

constexpr uint32_t begins = kZTK2EventStreamingStarted, ends = kZTK2EventStreamingStopped;
} // namespace

class RecordingsTest : public CorvaneTest
{
};

TEST_F (RecordingsTest, NothingInterruptsARecordingAndAllIsFreeAfterIt)
{
    Listener engine;
    EXPECT_TRUE (engine.hears ({ ends }));
    const auto setRate = [&] (uint32_t rate) { return engine.status (kZTK2SelSetAudioSampleRate, { rate }); };
    const auto setInputs = [&] (uint32_t count) {
        return engine.status (kZTK2SelSetDriverIoRoutingCount, { kZTK2Input, count });
    };

    // Sound servers have the card open, and players lock nothing but the firmware.
    const auto recorder = openLocalStream (ProgramStream::kRecord);
    ASSERT_TRUE (recorder->allocate (2, 256, 8192));
    // The recorder has its ring but has not started, so it holds nothing back yet.
    EXPECT_EQ (engine.loadFirmware(), kZTK2ErrInvalidDevice);
    const auto player = startLocalStream (ProgramStream::kPlay, 2);
    EXPECT_EQ (engine.loadFirmware(), kZTK2ErrDeviceOffline);
    EXPECT_EQ (setInputs (30), 0);
    // New inputs interrupt a stream that is merely allocated, hence the second allocate below.
    EXPECT_TRUE (eventually ([&] { return recorder->state() == ProgramStream::kInterrupted; }));
    EXPECT_EQ (setRate (kRate96), 0);
    player->stop();

    ASSERT_TRUE (recorder->allocate (2, 256, 8192)); // at the new rate
    recorder->start();
    EXPECT_EQ (setRate (1), kZTK2ErrDeviceOffline);
    EXPECT_TRUE (engine.hears ({ ends, begins }));
    EXPECT_EQ (setInputs (32), kZTK2ErrDeviceOffline);
    EXPECT_EQ (engine.loadFirmware(), kZTK2ErrDeviceOffline);
    EXPECT_EQ (setRate (kRate96), 0); // no change
    EXPECT_EQ (setInputs (30), 0);
    // A newcomer hears the present state and not the history: begins, without the ends that came
    // before it.
    EXPECT_TRUE (Listener().hears ({ begins }));
    EXPECT_EQ (recorder->state(), ProgramStream::kFine);

    // As programs do after an interruption.
    recorder->stop();
    // A stop does not free the card at once. The recorder starts again after 100 ms, and the half
    // second that follows gives a wrong ends event time to arrive.
    EXPECT_EQ (setRate (1), kZTK2ErrDeviceOffline);
    std::this_thread::sleep_for (std::chrono::milliseconds (100));
    recorder->start();
    std::this_thread::sleep_for (std::chrono::milliseconds (500));
    EXPECT_TRUE (engine.hears ({ ends, begins }));

    recorder->stop();
    EXPECT_TRUE (eventually ([&] { return setRate (1) == 0; }));
    EXPECT_TRUE (engine.hears ({ ends, begins, ends }));
    EXPECT_EQ (setInputs (32), 0);
    EXPECT_EQ (engine.loadFirmware(), kZTK2ErrInvalidDevice);
}

/** The program's ring still holds what was recorded before the pause. */
TEST_F (RecordingsTest, AfterAnInterruptionNothingComesTwice)
{
    constexpr uint32_t numFrames = 44100 * 8;
    const auto counting = std::make_shared<CardSound>();
    counting->numChannels = 1;
    // Counts from 1, so that 0 can mean silence. The last sample is 352800 << 8 = 90316800, which
    // fits into 32 bits.
    for (int32_t frame = 0; frame < int32_t (numFrames); ++frame)
        counting->samples.push_back ((frame + 1) << 8);
    card->audioSide().cardStreams().cardSockets().feed (counting);
    ASSERT_NE (host.plug (CardModel::corvane(), 0x8100), nullptr);

    const auto recorder = startLocalStream (ProgramStream::kRecord, 1);
    uint64_t next = 0;
    int32_t last = 0, numInterruptions = 0, largestGap = 0;
    const auto start = std::chrono::steady_clock::now();
    for (bool isPluggedIn = true; std::chrono::steady_clock::now() - start < std::chrono::seconds (2);)
    {
        if (isPluggedIn && std::chrono::steady_clock::now() - start > std::chrono::seconds (1))
        {
            isPluggedIn = false;
            // Runs on its own thread, so that the loop goes on reading while the unit goes away.
            std::thread ([this] { host.unplug (0x8100); }).detach();
        }
        const uint64_t position = recorder->position(); // before the state, which then knows whether it holds
        if (recorder->state() == ProgramStream::kInterrupted)
        {
            ++numInterruptions;
            recorder->prepare();
            recorder->start();
            // Positions count from zero again after prepare, but last is kept: a frame from before
            // the interruption would then fail the comparison below.
            next = 0;
            continue;
        }
        for (; next < position; ++next)
        {
            uint32_t count = 1;
            // Undoes the shift of the feed: 256 of a full scale of 2^31, times 2^23, is 1 again.
            const auto value = int32_t (recorder->frames (next, count)[0] * (1 << 23));
            if (value == 0)
                continue;
            ASSERT_GT (value, last) << "after " << numInterruptions;
            // Counts the frames left out between two neighbors: 105 after 100 is a gap of 4. The
            // limit below is 8820 frames.
            if (last != 0)
                largestGap = std::max (largestGap, value - last - 1);
            last = value;
        }
        std::this_thread::sleep_for (std::chrono::milliseconds (1));
    }
    EXPECT_GE (numInterruptions, 1);
    EXPECT_LT (largestGap, 44100 / 5);
}
