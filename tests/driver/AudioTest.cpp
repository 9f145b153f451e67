/*
 * Drives the driver's audio side from several ends and compares what each of them sees. Requests
 * go in as a program's selector calls, through the operating system's engine or as mixer clients,
 * and their effect is read from replies, card registers or the samples that reach the card.
 * AudioMixerTest builds on AudioTest and puts a mixer, a messenger and a session on top of its
 * device manager. Effects that may take a while are awaited with eventually.
 */
#include "card/LocalStream.h"
#include "driver/pcie/AudioNames.h"
#include "driver/system/CZTK2AudioMixer.h"
#include "driver/system/macosx/ZTK2AudioEngine.h"
#include "DriverFixture.h"
#include "support/Eventually.h"
#include <cmath>
#include <future>
#include <sys/mman.h>

namespace
{
// Sends the input words to a selector and returns a typed reply. It starts as zeros, so an empty
// answer would look like status 0; the size expectation catches that.
template <class Info>
ZTK2AudioInfoReply<Info> ask (Program& program, uint32_t selector, std::vector<uint32_t> input)
{
    ZTK2AudioInfoReply<Info> reply{};
    const auto bytes = program.call (selector, input.data(), input.size() * 4, sizeof (reply));
    EXPECT_EQ (bytes.size(), sizeof (reply));
    std::copy_n (bytes.begin(), bytes.size(), reinterpret_cast<uint8_t*> (&reply));
    return reply;
}
} // namespace

TEST (AudioNameTest, ChannelsAndClockSources)
{
    // The high byte picks the kind and the low byte counts from 1. Kinds with left and right use
    // two numbers per pair: 3 in 0x0203 is the left of the second pair, AUX2 L, and 4 in 0x0A04
    // the right, CUE2 R. An unknown kind still shows its number.
    const std::pair<uint16_t, const char*> cases[] = { { 0x0203, "AUX2 L" },    { 0x0105, "MIC/LINE 5" },
                                                       { 0x0501, "S/PDIF  L" }, { 0x0902, "MON  R" },
                                                       { 0x0A04, "CUE2 R" },    { 0x0B01, "TALKBACK 1" },
                                                       { 0xFF07, "UNKNOWN 7" } };
    for (const auto& [id, expected] : cases)
    {
        AudioNames::Name name;
        AudioNames::makeChannelName (id, name);
        EXPECT_STREQ (name, expected);
    }
    AudioNames::Name names[AudioNames::kMaxClockSources];
    // Single backslashes separate the names and an empty name ends the list, so "never" is not
    // read and the count is 3. The 40 letters are cut to 31, which makes 32 characters with the
    // terminating zero.
    const std::string text = "A\\" + std::string (40, 'b') + "\\C\\\\never";
    EXPECT_EQ (AudioNames::parseClockSources (text.data(), uint32_t (text.size()), names), 3u);
    EXPECT_STREQ (names[0], "A");
    EXPECT_EQ (std::string (names[1]), std::string (31, 'b'));
    EXPECT_STREQ (names[2], "C");
    std::string many;
    for (int i = 0; i < 20; ++i)
        many += "x\\";
    EXPECT_EQ (AudioNames::parseClockSources (many.data(), uint32_t (many.size()), names), 16u);
}

class AudioTest : public CorvaneTest
{
protected:
    void SetUp() override
    {
        CorvaneTest::SetUp();
        manager = host.systemDevice()->DeviceManager();
        program = std::make_unique<Program>();
    }

    CZTRef<CDeviceManager> manager;
    std::unique_ptr<Program> program;
};

TEST_F (AudioTest, InformationComesFromTheUnit)
{
    const auto device = ask<ZTK2AudioDeviceInfo> (*program, kZTK2SelGetAudioDeviceInfo, {});
    EXPECT_EQ (device.status, 0);
    EXPECT_STREQ (device.info.name, "ZTK2 Audio");
    EXPECT_EQ (device.info.hardwareID, kCorvaneID);
    EXPECT_EQ (device.info.numInputs, 32u);
    EXPECT_EQ (device.info.numOutputs, 46u);
    EXPECT_EQ (device.info.numClockSources, 4u);
    EXPECT_EQ (device.info.sampleRateHz, 44100u);

    const auto clock = ask<ZTK2ClockSourceInfo> (*program, kZTK2SelGetAudioClockSourceInfo, { 2 });
    EXPECT_EQ (clock.info.source, 7u);
    EXPECT_STREQ (clock.info.name, "Word Clock");
    const auto channel = ask<ZTK2ChannelInfo> (*program, kZTK2SelGetAudioChannelInfo, { 1, 16 });
    EXPECT_EQ (channel.info.type, 5u);
    EXPECT_EQ (channel.info.channelID, 0x0501u);
    EXPECT_STREQ (channel.info.name, "S/PDIF  L");
    // The 46 outputs are numbered from 0, so 46 is the first one past the end. A bad direction, as
    // in the next call, gets a different error.
    EXPECT_EQ (ask<ZTK2ChannelInfo> (*program, kZTK2SelGetAudioChannelInfo, { 0, 46 }).status, -113);
    EXPECT_EQ (ask<ZTK2ChannelInfo> (*program, kZTK2SelGetAudioChannelInfo, { 0xFFFFFFFF, 0 }).status,
               kZTK2ErrInvalidParameter);
}

TEST_F (AudioTest, SampleRateReachesTheUnitAndTheOperatingSystem)
{
    std::vector<uint32_t> events;
    std::mutex lock;
    const uint32_t id = manager->AddNotificationCallback (
        [&] (uint32_t event, uint64_t)
        {
            const std::lock_guard<std::mutex> held (lock);
            events.push_back (event);
        });
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ (program->status (kZTK2SelSetAudioSampleRate, { 4 }), 0);
    EXPECT_LT (std::chrono::steady_clock::now() - start, std::chrono::milliseconds (800));
    EXPECT_EQ (ask<ZTK2AudioDeviceInfo> (*program, kZTK2SelGetAudioDeviceInfo, {}).info.sampleRateHz, 96000u);
    // The shift binds tighter than the bitwise or, so this is 12 + 1024: the rate number 4 sits
    // above the low byte. The low byte changes with the clock and is 0 once S/PDIF is chosen.
    EXPECT_EQ (card->peek (0xC074), 12u | 4 << 8);
    const auto engine = host.systemDevice()->AudioEngine();
    ASSERT_NE (engine, nullptr);
    EXPECT_TRUE (eventually ([&] { return engine->sampleRate() == 96000; }));
    EXPECT_EQ (program->status (kZTK2SelSetAudioSampleRate, { 7 }), kZTK2ErrInvalidSampleRate);

    EXPECT_EQ (program->status (kZTK2SelSetAudioClock, { 5, 0 }), 0);
    EXPECT_TRUE (eventually ([&] { return engine->ClockControl().value() == 1; })); // ADAT
    EXPECT_TRUE (engine->ClockControl().setValue (0)); // S/PDIF, chosen by a person
    EXPECT_EQ (card->peek (0xC074) & 0xFF, 0u);
    manager->RemoveNotificationCallback (id);
    // One event comes from the program's change to source 5 and one from the engine's control; the
    // change of rate must not add a third.
    EXPECT_EQ (std::count (events.begin(), events.end(), uint32_t (kZTK2EventClockSource)), 2);
}

/** Or two threads would wait for each other as soon as one of them holds what the listener wants. */
TEST_F (AudioTest, AListenerHearsOfAnEventWhileItIsBusyWithAnother)
{
    // The listener waits inside the device event until the clock event arrives. If events were
    // delivered strictly one after another, the second would queue behind the first, the wait
    // would run out after 20 seconds and heard would stay false.
    std::promise<void> clockEvent;
    // set_value throws when it is called a second time, so further clock events are ignored.
    std::once_flag first;
    std::atomic<bool> heard{ false };
    const uint32_t id = manager->AddNotificationCallback (
        [&] (uint32_t event, uint64_t)
        {
            if (event == kZTK2EventDeviceAdded)
                heard =
                    clockEvent.get_future().wait_for (std::chrono::seconds (20)) == std::future_status::ready;
            if (event == kZTK2EventClockSource)
                std::call_once (first, [&] { clockEvent.set_value(); });
        });
    std::thread arrival ([&] { EXPECT_NE (host.plug (CardModel::corvane(), 0x8100), nullptr); });
    // Should the clock event arrive before the listener begins to wait, the future is ready
    // already and the wait ends at once.
    EXPECT_TRUE (eventually ([&] { return manager->NumAudioDevices() == 2; }));
    EXPECT_EQ (program->status (kZTK2SelSetAudioClock, { 5, 0 }), 0);
    arrival.join();
    manager->RemoveNotificationCallback (id);
    EXPECT_TRUE (heard);
}

/** What it has when it comes is no news. */
TEST_F (AudioTest, AUnitThatComesWithAnotherSampleRateIsNoFault)
{
    EXPECT_TRUE (host.unplug (kCorvaneID));
    // The rate is accepted with no unit plugged in. 4 means 96000, while a fresh unit reported
    // 44100 in the information test.
    EXPECT_EQ (program->status (kZTK2SelSetAudioSampleRate, { 4 }), 0);
    testing::internal::CaptureStderr();
    for (int i = 0; i < 100; ++i)
    {
        EXPECT_NE (host.plug (CardModel::corvane(), kCorvaneID), nullptr);
        EXPECT_TRUE (host.unplug (kCorvaneID));
    }
    EXPECT_EQ (testing::internal::GetCapturedStderr(), "");
}

TEST_F (AudioTest, RoutingsAreKeptAndResolved)
{
    // Four header words come before the entries: the second is the direction, the third the first
    // channel and the fourth the number of entries. An entry takes 12 words, hence 16 in all.
    Words request{ 0, 0, 2, 1 };
    request.resize (16);
    ZTK2DriverIoRouting routing{ kCorvaneID, 0x0C01, 3, "Mine" };
    std::memcpy (request.data() + 4, &routing, sizeof (routing));
    EXPECT_EQ (program->status (kZTK2SelSetDriverIoRoutings, request), 0);
    // Asks for 3 channels from channel 1. The routing was stored for channel 2, so it is the
    // second entry of the answer, which starts at word 4 + 12 = 16.
    Words question{ 0, 0, 1, 3 };
    question.resize (16);
    const Words reply = program->words (kZTK2SelGetDriverIoRoutings, question, 400);
    ASSERT_EQ (reply.size(), 4u + 3 * 12);
    EXPECT_EQ (reply[3], 3u);
    EXPECT_EQ (reply[4 + 12 + 2], 0x0C01u);
    EXPECT_EQ (reply[4 + 12 + 3], 0u); // flags are for requests

    request[3] = question[3] = 0;
    EXPECT_EQ (program->status (kZTK2SelSetDriverIoRoutings, request), 0);
    EXPECT_EQ (program->words (kZTK2SelGetDriverIoRoutings, question, 400).size(), 4u);

    request[3] = 193;
    EXPECT_EQ (program->status (kZTK2SelSetDriverIoRoutings, request), kZTK2ErrInvalidParameter);
    request[1] = 2;
    request[3] = 1;
    EXPECT_EQ (program->status (kZTK2SelSetDriverIoRoutings, request), kZTK2ErrInvalidParameter);
    request[1] = 0;
    // As a first channel, this plus one entry wraps to 0 in 32 bits, so a check of the sum alone
    // would let it pass.
    request[2] = 0xFFFFFFFF;
    EXPECT_EQ (program->status (kZTK2SelSetDriverIoRoutings, request), kZTK2ErrInvalidArgument);
    EXPECT_EQ (program->status (kZTK2SelSetDriverIoRoutingCount, { 0, 193 }), kZTK2ErrInvalidChannelCount);
    EXPECT_EQ (program->status (kZTK2SelSetDriverIoRoutingCount, { 0, 8 }), 0);
    EXPECT_EQ (ask<ZTK2AudioDeviceInfo> (*program, kZTK2SelGetAudioDeviceInfo, {}).info.numOutputs, 8u);
}

TEST_F (AudioTest, FirmwareCommandLineIsBounded)
{
    EXPECT_EQ (program->status (kZTK2SelEnableCLI, { 0, 1 }), 0);
    ZTK2CLIRecord record{ 0, {} };
    // Without a terminating zero the driver has to stop at the end of the field. 127 characters
    // come back, which with their zero and the 4 bytes ahead of the text make the 132 asked for
    // below; room for 131 gets no answer.
    std::memset (record.text, 'x', sizeof (record.text)); // no end
    const auto status = program->call (kZTK2SelSendCLICommand, &record, sizeof (record), 4);
    EXPECT_EQ (status, std::vector<uint8_t> (4, 0));
    std::string response;
    EXPECT_TRUE (eventually (
        [&]
        {
            const auto reply = program->call (kZTK2SelGetCLIResponse, "\0\0\0\0", 4, 132);
            response = reinterpret_cast<const char*> (reply.data()) + 4;
            return ! response.empty();
        }));
    EXPECT_EQ (response, std::string (127, 'x'));
    EXPECT_TRUE (program->call (kZTK2SelGetCLIResponse, "\0\0\0\0", 4, 131).empty());
}

TEST_F (AudioTest, TheOperatingSystemPlaysAndRecords)
{
    const auto engine = host.systemDevice()->AudioEngine();
    ASSERT_NE (engine, nullptr);
    EXPECT_EQ (engine->numSampleFramesPerBuffer(), 8192u);
    EXPECT_EQ (engine->ChannelName (1, 17), "S/PDIF  L");
    card->setTestTone (3, 0);
    const auto player = startLocalStream (ProgramStream::kPlay, 46);
    const auto recorder = startLocalStream (ProgramStream::kRecord, 32);
    ASSERT_NE (player, nullptr);
    ASSERT_NE (recorder, nullptr);
    EXPECT_EQ (card->peek (0x2240), 8191u);
    EXPECT_EQ (card->peek (0x226C), 367u);
    float loudest = 0;
    EXPECT_TRUE (eventually (
        [&]
        {
            // Each pass goes on where the last one ended and writes up to 4000 frames ahead of the
            // play position, so there is something to play until the next poll.
            for (uint64_t frame = player->end(); frame < player->position() + 4000; ++frame)
            {
                uint32_t count = 1;
                float* const output = player->frames (frame, count);
                // Full scale is 1.0, so 2.0 has to be clipped to the largest integer. NaN must
                // become 0, because converting it to an integer is undefined in C++. -1.0 is
                // exactly INT32_MIN and needs no clipping.
                output[7] = 2.0f; // too loud
                output[8] = std::nanf ("");
                output[9] = -1.0f;
                player->setEnd (frame + 1);
                loudest = std::max (loudest, std::abs (recorder->frames (frame, count)[3]));
            }
            return loudest > 0.9f && card->audioSide().lastOutputSample (7) == 0x7FFFFFFF;
        }));
    EXPECT_EQ (card->audioSide().lastOutputSample (8), 0);
    EXPECT_EQ (card->audioSide().lastOutputSample (9), INT32_MIN);
    EXPECT_TRUE (eventually ([&] { return engine->loopCount() > 0; }));
    player->release();
    recorder->release();
    EXPECT_EQ (card->peek (0x2248), 0u);
}

TEST_F (AudioTest, InterfacesComeAndGoWhileTheOperatingSystemPlays)
{
    const auto recorder = startLocalStream (ProgramStream::kRecord, 32);
    ASSERT_NE (recorder, nullptr);
    const auto goesOn = [&]
    {
        // The hardware stood still: the program is told so, and starts again.
        const bool told = eventually ([&] { return recorder->state() == ProgramStream::kInterrupted; });
        recorder->prepare();
        recorder->start();
        return told && eventually ([&] { return recorder->position() > 1000; })
               && recorder->state() == ProgramStream::kFine;
    };
    for (int round = 0; round < 3; ++round)
    {
        host.plug (CardModel::corvane(), 0x8100);
        EXPECT_TRUE (goesOn());
        EXPECT_TRUE (host.unplug (0x8100));
        EXPECT_TRUE (goesOn());
    }
    recorder->release();

    // The engine learns of new channels after the table has them.
    host.plug (CardModel::corvane(), 0x8100);
    // Room for 2 frames of 32 channels and one sample more. 7.0 is a mark: sample 63, the last one
    // asked for, must be overwritten and sample 64 must not, although the two units together have
    // 64 inputs.
    std::vector<float> samples (2 * 32 + 1, 7.0f);
    manager->ReadAudioInputData (0, samples.data(), 2, 32);
    EXPECT_NE (samples[63], 7.0f);
    EXPECT_EQ (samples[64], 7.0f);
}

TEST_F (AudioTest, EngineFollowsTheInterfaces)
{
    const auto engine = host.systemDevice()->AudioEngine();
    host.plug (CardModel::corvane(), 0x8100);
    // The same engine object has to live on while a unit remains, even when the first one leaves;
    // it goes with the last.
    EXPECT_EQ (host.systemDevice()->AudioEngine(), engine);
    EXPECT_EQ (engine->stream (1)->format().numChannels, 64u);
    EXPECT_TRUE (host.unplug (kCorvaneID));
    EXPECT_EQ (host.systemDevice()->AudioEngine(), engine);
    EXPECT_TRUE (host.unplug (0x8100));
    EXPECT_EQ (host.systemDevice()->AudioEngine(), nullptr);
}

TEST_F (AudioTest, TwoUnitsShareOneClock)
{
    CardModel second = CardModel::corvane();
    second.descriptor = 4u << 20 | 4u << 8 | 1u << 4 | 1u << 31; // type 7
    second.subsystem = 3;
    const auto other = host.plug (second, 0x8100);
    ASSERT_NE (other, nullptr);
    EXPECT_EQ (program->status (kZTK2SelSetAudioSampleRate, { 2 }), 0);
    EXPECT_TRUE (eventually ([&] { return other->peek (0xC5BC) == 119; }));
    EXPECT_EQ (other->peek (0xC074), 10u | 2 << 8); // over the link
    EXPECT_EQ (card->peek (0x22C4), 1u);

    EXPECT_EQ (program->status (kZTK2SelSetAudioClockMaster, { 0x8100, 0 }), 0);
    const auto device = ask<ZTK2AudioDeviceInfo> (*program, kZTK2SelGetAudioDeviceInfo, {});
    EXPECT_EQ (device.info.hardwareID, 0x8100u);
    EXPECT_EQ (device.info.numUnits, 2u);
    EXPECT_EQ (device.info.unitIDs[1], kCorvaneID);
    EXPECT_EQ (program->status (kZTK2SelSetAudioClockMaster, { 0x9999, 0 }), kZTK2ErrInvalidHardwareID);
}

// ---- programs that stream beside the operating system ----

class AudioMixerTest : public AudioTest
{
protected:
    void SetUp() override
    {
        AudioTest::SetUp();
        allocator = CZTRef<CAllocator>::adopt (new CAllocator);
        mixer = CZTRef<CZTK2AudioMixer>::adopt (new CZTK2AudioMixer);
        mixer->Initialize (manager.get(), allocator.get());
        messenger = CZTRef<CMessenger>::adopt (new CMessenger);
        messenger->Initialize (manager.get(), allocator.get(), mixer.get());
        session = CZTRef<CSession>::adopt (new CSession (std::make_shared<OwnTask>()));
    }

    // The session ends first and takes its clients out of the mixer, which is shut down after
    // that. A test may have ended the session itself, so ending it twice has to work.
    void TearDown() override
    {
        messenger->EndSession (*session);
        mixer->Shutdown();
        AudioTest::TearDown();
    }

    /** The test itself, which sees buffers where the driver sees them. */
    struct OwnTask final : IOTask
    {
        // The mapping is in the test's own process, so tests can cast the address to a pointer and
        // write samples directly. MAP_SHARED makes them visible through other mappings of the same
        // buffer.
        uint64_t mapBuffer (int descriptor, uint64_t size) override
        {
            return reinterpret_cast<uint64_t> (
                ::mmap (nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, descriptor, 0));
        }
        void unmapBuffer (uint64_t address, uint64_t size) override
        {
            ::munmap (reinterpret_cast<void*> (address), size);
        }
        bool notify (const ZTUserClientNotification&) override { return true; }
    };

    // Adds a client to the session through the messenger. A refusal comes in the status of a
    // full-length reply, so the expectations here hold for refused clients too; 77 only has to
    // come back unchanged.
    ZTK2AudioClientRequest addClient (uint32_t bufferSize, uint32_t flags)
    {
        ZTK2AudioClientRequest request{};
        std::strcpy (request.name, "Program");
        request.bufferSizeInFrames = bufferSize;
        request.flags = flags;
        request.user1 = 77;
        ZTK2AudioClientRequest reply{};
        MessengerCall call (*session, &request, sizeof (request), &reply, sizeof (reply));
        messenger->DispatchAddAudioMixerClient (call);
        EXPECT_EQ (call.ReplyLength(), sizeof (reply));
        EXPECT_EQ (uint64_t (reply.user1), 77u);
        return reply;
    }

    CZTRef<CAllocator> allocator;
    CZTRef<CZTK2AudioMixer> mixer;
    CZTRef<CMessenger> messenger;
    CZTRef<CSession> session;
};

TEST_F (AudioMixerTest, StreamsBothWaysAndAddsProgramsUp)
{
    EXPECT_EQ (addClient (512, 2).status, kZTK2ErrInvalidBuffer); // no interface is active
    EXPECT_EQ (mixer->SetActiveInterface (manager->AudioExtensions()[0].get()), 0);
    EXPECT_EQ (mixer->SetBlockSize (31), kZTK2ErrInvalidArgument);
    EXPECT_EQ (mixer->SetBlockSize (8193), kZTK2ErrInvalidArgument);
    EXPECT_EQ (mixer->SetBlockSize (300), 0); // does not fit the buffer a whole number of times
    // A client's buffer must hold at least one block, and 299 is one frame short of it.
    EXPECT_EQ (addClient (299, 2).status, kZTK2ErrInvalidBuffer);

    card->setTestTone (0, 0);
    std::vector<CZTRef<CZTK2AudioMixerClient>> clients;
    int32_t* recorded = nullptr;
    for (const uint32_t flags : { 2u, 2u, 0u })
    {
        const auto reply = addClient (1024, flags);
        ASSERT_EQ (reply.status, 0);
        clients.push_back (mixer->FindClient (reply.clientID));
        auto* const played = reinterpret_cast<int32_t*> (clients.back()->AllocateAudioBuffer (0, 5, 1));
        recorded = reinterpret_cast<int32_t*> (clients.back()->AllocateAudioBuffer (1, 0, 1));
        ASSERT_NE (played, nullptr);
        // 2048 frames are two halves of 1024. Two clients at 0x50000000 add up to 0xA0000000,
        // which does not fit a signed 32-bit sample, so the mix must stop at 0x7FFFFFFF; wrapping
        // would make it negative.
        std::fill_n (played, 2048, flags == 0 ? 5 : 0x50000000);
    }
    EXPECT_TRUE (eventually ([&] { return card->audioSide().lastOutputSample (5) == 0x7FFFFFFF; }));
    EXPECT_TRUE (eventually (
        [&] { return std::any_of (recorded, recorded + 2048, [] (int32_t s) { return s > 0x70000000; }); }));
    EXPECT_TRUE (eventually ([&] { return clients[0]->FrameCounter() > 3000; }));

    // An input that is gone is silent; it does not repeat what it heard last.
    const ZTK2DriverIoRouting gone{ 0x9999, 1, kZTK2RoutingSetChannel | kZTK2RoutingSetName, "Gone" };
    EXPECT_EQ (manager->SetDriverIoRoutings (kZTK2Input, 0, &gone, 1), 0);
    // Read once, without waiting: the silence must be in both halves by the time the routing call
    // returns.
    EXPECT_TRUE (std::all_of (recorded, recorded + 2048, [] (int32_t s) { return s == 0; }));

    uint32_t latencies[2];
    EXPECT_EQ (mixer->GetLatency (&latencies[0], &latencies[1]), 0);
    EXPECT_EQ (latencies[0], 46u);
    messenger->EndSession (*session); // the program is gone
    EXPECT_EQ (mixer->GetStats().numClients, 0u);
    EXPECT_FALSE (mixer->IsTransportRunning());
}

TEST_F (AudioMixerTest, EveryKindOfProgramIsHeardWithoutGaps)
{
    ASSERT_EQ (mixer->SetActiveInterface (manager->AudioExtensions()[0].get()), 0);
    mixer->SetBufferOffsets (4096, 0); // time enough for a busy machine
    // Waits for the level, then watches for 400 milliseconds that it stays. The second eventually
    // is meant to time out, so each success takes at least that long.
    const auto heardWithoutGaps = [this] (int32_t level)
    {
        const auto output = [this] { return card->audioSide().lastOutputSample (5); };
        return eventually ([&] { return output() == level; })
               && ! eventually ([&] { return output() != level; }, std::chrono::milliseconds (400));
    };
    const auto play = [this] (uint32_t flags, int32_t level)
    {
        const auto client = mixer->FindClient (addClient (4096, flags).clientID);
        std::fill_n (reinterpret_cast<int32_t*> (client->AllocateAudioBuffer (0, 5, 1)), 8192, level);
    };
    play (0, 5);
    EXPECT_TRUE (heardWithoutGaps (5));
    play (kAudioClientLowLatency, 70);
    // 5 + 70 = 75, so a lost program would show as 5 or 70.
    EXPECT_TRUE (heardWithoutGaps (75));

    // A program that says when it is ready is heard just as often, however often it says so.
    mixer->SetBufferSwitchCallback (
        [this] (uint32_t, uint64_t)
        {
            // Said twice per switch: if the second call mixed the buffers again, or held one back,
            // the output would leave 75.
            mixer->OutputReady (session.get());
            mixer->OutputReady (session.get());
        });
    EXPECT_TRUE (heardWithoutGaps (75));
    // The callback uses the session, which TearDown ends, so it is taken off first.
    mixer->SetBufferSwitchCallback (nullptr);
}

TEST_F (AudioMixerTest, HardwareBlockFollowsTheRate)
{
    mixer->SetBlockSize (1024);
    // The block asked for stays 1024 while the hardware's grows with the rate number: 256 for 1
    // and 2, 512 for 4, and the full 1024 only for 6.
    const std::pair<int, uint32_t> cases[] = { { 1, 256 }, { 2, 256 }, { 4, 512 }, { 6, 1024 } };
    for (const auto& [rate, block] : cases)
    {
        mixer->SetSampleRate (rate);
        EXPECT_EQ (mixer->HardwareBlockSize(), block);
    }
}
