#include "driver/kernel/UserClientServer.h"
#include "library/ZTK2Settings.h"
#include "PlugInFixture.h"

namespace
{
ZTK2Status allocate (IZTK2PlugIn& plugIn, uint32_t maxFrames = 256)
{
    return plugIn.Allocate (nullptr, "Host", 44100, maxFrames, 2, 2);
}

/** Calls of these sizes, over and over: every sample must come back once, as late as announced. */
void checkAudio (uint32_t maxFrames, const std::vector<uint32_t>& calls, bool zeroLatency)
{
    const auto plugIn = makePlugIn (effect());
    plugIn->SetZeroLatency (zeroLatency);
    ASSERT_EQ (allocate (*plugIn, maxFrames), 0);
    uint32_t latency = 0;
    ASSERT_EQ (plugIn->GetLatency (&latency), 0);

    uint32_t done = 0;
    for (size_t call = 0; done < 4000; ++call)
    {
        const uint32_t frames = calls[call % calls.size()];
        Exchange exchange (frames);
        ASSERT_EQ (exchange.process (*plugIn, float (done + 1)), 0) << frames << " at " << done;
        for (uint32_t i = 0; i < frames; ++i, ++done)
        {
            const float expected = done < latency ? 0.0f : float (done + 1 - latency);
            ASSERT_EQ (exchange.out[0][i], expected) << frames << " at " << done << ", " << latency;
            ASSERT_EQ (exchange.out[1][i], -expected);
        }
    }
}
} // namespace

TEST_F (PlugInTest, AudioComesBackAsLateAsAnnounced)
{
    // Hosts may keep to one block size or not, and parameters go out with every call or less often.
    for (const auto& [strict, limit] : { std::pair{ 1u, 0u }, std::pair{ 0u, 0xFFFFFFFFu } })
    {
        ZTK2Settings::kStrictBlockSize.Set (strict);
        ZTK2Settings::Set ("LimitParamRate", limit);
        for (const bool zeroLatency : { false, true })
        {
            for (const uint32_t frames : { 64u, 256u, 100u, 17u })
                checkAudio (frames, { frames }, zeroLatency);
            if (strict != 0)
                checkAudio (256, { 256, 3, 100, 64, 1, 255 }, zeroLatency);
        }
    }
}

TEST_F (PlugInTest, AudioGoesOnWhileTheDriverMovesThePlugIns)
{
    std::vector<PlugInPtr> plugIns;
    for (int i = 0; i < 4; ++i)
    {
        plugIns.push_back (makePlugIn (effect ({ 32 }, 4000)));
        ASSERT_EQ (allocate (*plugIns.back(), 64), 0);
    }
    uint32_t latency = 0;
    plugIns[0]->GetLatency (&latency);
    Exchange exchange (64);
    for (uint32_t done = 0; done < 64 * 40; done += 64)
    {
        if (done == 64 * 20) // there is no room for it until the others share a DSP
        {
            plugIns.push_back (makePlugIn (effect ({ 32 }, 8000)));
            ASSERT_EQ (allocate (*plugIns.back(), 64), 0);
        }
        for (int i = 0; i < 4; ++i)
        {
            ASSERT_EQ (exchange.process (*plugIns[size_t (i)], float (done + 1)), 0) << done;
            ASSERT_EQ (exchange.out[0][0], done < latency ? 0.0f : float (done + 1 - latency)) << done;
        }
    }
    EXPECT_TRUE (ZTKernelConsole::contains ("ZTK2System: ...Rebalancing completed.\n"));
}

TEST_F (PlugInTest, DSPReportsItsWordsBack)
{
    auto info = effect ({ 32, 16, 16 });
    info.numReadbackRegions = 2;
    info.readbackRegions[0] = { ZTK2MakeMemSpec (2, 4), 3 };
    info.readbackRegions[1] = { ZTK2MakeMemSpec (1, 0), 2 };
    const auto plugIn = makePlugIn (info);
    const int32_t written[] = { 3, 4, 5, 6, 7 };
    plugIn->SetIntArray (ZTK2MakeMemSpec (2, 3), written, 5, 1, 0);

    int32_t values[5] = { -1, -1, -1, -1, -1 };
    EXPECT_EQ (plugIn->GetIntArray (ZTK2MakeMemSpec (2, 3), values, 5, 1), kZTK2ErrNoReadback);
    EXPECT_EQ (values[0], 3); // not one of them
    EXPECT_EQ (values[1], 0);
    ASSERT_EQ (allocate (*plugIn, 64), 0);
    EXPECT_EQ (plugIn->GetIntVar (ZTK2MakeMemSpec (2, 4), values), kZTK2ErrNoReadback);

    Exchange exchange (64);
    for (int i = 0; i < 8; ++i)
        ASSERT_EQ (exchange.process (*plugIn, 1), 0);
    EXPECT_EQ (plugIn->GetIntArray (ZTK2MakeMemSpec (2, 3), values, 5, 1), 0);
    EXPECT_TRUE (std::equal (std::begin (values), std::end (values), written));
    EXPECT_EQ (plugIn->GetIntVar (ZTK2MakeMemSpec (2, 5), values), 0); // the last report holds
    EXPECT_EQ (values[0], 5);
    EXPECT_EQ (plugIn->GetIntVar (ZTK2MakeMemSpec (2, 16), values), kZTK2ErrInvalidParameter);
}

TEST_F (PlugInTest, BypassedAudioIsAsLateAsBefore)
{
    auto info = effect();
    info.latency = 30; // of the effect itself
    const auto plugIn = makePlugIn (info);
    ASSERT_EQ (allocate (*plugIn, 64), 0);
    uint32_t latency = 0;
    plugIn->GetLatency (&latency);

    Exchange exchange (64);
    const auto run = [&] (uint32_t from, uint32_t delay)
    {
        for (uint32_t done = from; done < from + 1280; done += 64)
        {
            ASSERT_EQ (exchange.process (*plugIn, float (done)), 0);
            const float expected = done >= from + 512 ? -float (done + 5 - delay) : exchange.out[1][5];
            ASSERT_EQ (exchange.out[1][5], expected) << done;
        }
    };
    run (0, latency);
    EXPECT_EQ (plugIn->SetGlobalBypass (1), 0);
    run (1280, latency + 30);
    EXPECT_EQ (plugIn->SetGlobalBypass (0), 0);
    run (2560, latency);
}

TEST_F (PlugInTest, OtherThreadsMayAskAndWriteWhileAudioRuns)
{
    const auto plugIn = makePlugIn (effect ({ 32, 64 }));
    ASSERT_EQ (allocate (*plugIn, 64), 0);
    std::atomic<bool> done{ false };
    std::thread user (
        [&]
        {
            for (int32_t i = 0; ! done; ++i)
            {
                int32_t value = -1;
                EXPECT_EQ (plugIn->SetIntVar (ZTK2MakeMemSpec (1, uint32_t (i) % 64), i, 0), 0);
                EXPECT_EQ (plugIn->GetIntVar (ZTK2MakeMemSpec (1, uint32_t (i) % 64), &value), 0);
                EXPECT_EQ (value, i);
                EXPECT_EQ (i % 100 == 0 ? plugIn->AdjustLoad (500) : 0, 0);
                EXPECT_EQ (i % 1000 == 0 ? plugIn->SendAllParameters() : 0, 0);
            }
        });
    Exchange exchange (64);
    for (int i = 0; i < 500; ++i)
        ASSERT_EQ (exchange.process (*plugIn, 1), 0);
    done = true;
    user.join();
}

TEST_F (PlugInTest, PulledOutUnitFailsAndANewInstanceRunsOnTheNextOne)
{
    auto plugIn = makePlugIn (effect());
    ASSERT_EQ (allocate (*plugIn, 64), 0);
    Exchange exchange (64);
    ASSERT_EQ (exchange.process (*plugIn, 1), 0);
    ASSERT_TRUE (host.unplug (kCorvaneID));
    EXPECT_EQ (exchange.process (*plugIn, 1), kZTK2ErrUnplugged);
    EXPECT_EQ (plugIn->Deallocate(), 0);

    card = host.plug (CardModel::corvane(), kCorvaneID);
    ASSERT_NE (card, nullptr);
    plugIn = makePlugIn (effect());
    ASSERT_EQ (allocate (*plugIn, 64), 0);
    EXPECT_EQ (exchange.process (*plugIn, 1), 0);
}

TEST_F (PlugInTest, SideChainReachesTheDSP)
{
    auto info = effect ({ 32, 64 });
    info.blocks[1].flags = kZTK2SideChainBlock;
    info.numSideChainInputs = 1;
    const auto plugIn = makePlugIn (info);
    ASSERT_EQ (allocate (*plugIn, 64), 0);
    int32_t flags = 0;
    plugIn->GetIntVar (4, &flags);
    EXPECT_EQ (flags, 1 << 3);

    const Exchange::Samples samples (64, 0.5f);
    EXPECT_EQ (plugIn->SetSideChainData (0, 1, 64, samples.data()), kZTK2ErrInvalidChannelCount);
    EXPECT_EQ (plugIn->SetSideChainData (0, 0, 65, samples.data()), kZTK2ErrInvalidFrameCount);
    Exchange exchange (64);
    traceOf (*card);
    for (const uint32_t expected : { 0x3F000000u, 0u }) // set for one call
    {
        EXPECT_EQ (expected != 0 ? plugIn->SetSideChainData (0, 0, 64, samples.data()) : 0, 0);
        ASSERT_EQ (exchange.process (*plugIn, 1), 0);
        const Trace trace = traceOf (*card);
        ASSERT_GE (trace.size(), 4u);
        const DriverTest::Words& sideChain =
            trace[trace.size() - 2].second; // the process command is the last
        EXPECT_EQ (sideChain[0], 0x00070042u);
        EXPECT_EQ (sideChain[2], expected);
        EXPECT_EQ (sideChain[65], expected);
    }
}

TEST_F (PlugInTest, PlugInsOutliveTheDriverProgram)
{
    const std::string path = std::string (std::getenv ("XDG_RUNTIME_DIR")) + "/driver.sock";
    ZTUserClient::setOpener ([&path] (const std::string& service)
                             { return ZTUserClient::openSocket (service, { path }); });
    std::string error;
    auto server = std::make_unique<UserClientServer>();
    ASSERT_TRUE (server->start (path, error)) << error;

    const auto before = makePlugIn (effect()), after = makePlugIn (effect());
    Exchange exchange (64);
    ASSERT_EQ (allocate (*before, 64), 0);
    ASSERT_EQ (exchange.process (*before, 1), 0);

    server = nullptr;
    EXPECT_EQ (exchange.process (*before, 1), kZTK2ErrNoDriver);
    EXPECT_EQ (allocate (*after, 64), kZTK2ErrNoDriver);
    server = std::make_unique<UserClientServer>();
    ASSERT_TRUE (server->start (path, error)) << error;
    ASSERT_EQ (allocate (*after, 64), 0);
    EXPECT_EQ (exchange.process (*after, 1), 0);

    // The old one still has its rings, and starts anew like any other.
    EXPECT_EQ (exchange.process (*before, 1), kZTK2ErrNoDriver);
    EXPECT_EQ (before->Deallocate(), 0);
    EXPECT_EQ (allocate (*before, 64), 0);
    EXPECT_EQ (exchange.process (*before, 1), 0);
}
