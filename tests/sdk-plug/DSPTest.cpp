// Effects on the card of a running driver.

#include "library/ZTK2PluginSupport.h"
#include "plug/PlugSettings.h"
#include "sdk-plug/PlugEffect.h"
#include "support/DriverProcess.h"
#include "support/PrivateHome.h"

class PlugDSPTest : public testing::Test
{
protected:
    void SetUp() override { ASSERT_TRUE (driver.start()); }

    /** DSP programs that run on the card. */
    static int numOnCard()
    {
        const auto opened =
            ZTK2Ref<IZTK2Driver>::adopt (static_cast<IZTK2Driver*> (OpenZTK2Driver ("Tests", 8)));
        int count = 0;
        ZTK2DSPInfo info{};
        for (uint32_t dsp = 0; opened && ZTSUCCEEDED (opened->GetDSPInfo (0, dsp, &info, sizeof (info)));
             ++dsp)
            count += int (info.numPlugins);
        return count;
    }

    PrivateHome home;
    DriverProcess driver;
    PlugHost host;
};

TEST_F (PlugDSPTest, APulseComesBackAsLateAsTold)
{
    PlugEffect effect;
    effect.start();
    EXPECT_EQ (numOnCard(), 1);
    ASSERT_GT (effect.latency, 0);
    EXPECT_EQ (effect.delayOfPulse (40), effect.latency);
    EXPECT_EQ (effect.calls[ZTVst2::effMainsChanged], 1);

    effect.stop();
    EXPECT_EQ (numOnCard(), 0) << "another program may want the DSP";
    EXPECT_EQ (effect.delayOfPulse (1), 0) << "without a DSP the sound passes";

    effect.start (256);
    EXPECT_EQ (numOnCard(), 1);
    EXPECT_EQ (effect.delayOfPulse (40), effect.latency);
}

TEST_F (PlugDSPTest, APlaceThatIsKeptIsUsedAgain)
{
    ZT::OsDataSetVal (PlugSettings::kDeallocOnSuspend.path, PlugSettings::kDeallocOnSuspend.name, 0);
    PlugEffect effect (kZTKPlugInterfaceWithEvents);
    const auto numCreated = [&]
    { return std::count (effect.events.begin(), effect.events.end(), kZTKPlugVendorSpecific_WillCreateDSP); };
    effect.start();
    effect.stop();
    EXPECT_EQ (numOnCard(), 1);
    effect.start();
    EXPECT_EQ (numCreated(), 1);
    EXPECT_EQ (effect.delayOfPulse (40), effect.latency);
    effect.start (64, 96000);
    EXPECT_EQ (numCreated(), 2);
    EXPECT_EQ (numOnCard(), 1);
}

TEST_F (PlugDSPTest, SoundPassesOnceTheDriverHasDied)
{
    PlugEffect effect;
    effect.start();
    effect.delayOfPulse (40);
    driver.kill();

    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ (effect.delayOfPulse (1), 0);
    EXPECT_LT (std::chrono::steady_clock::now() - start, std::chrono::milliseconds (500));
    EXPECT_TRUE (effect.plug->isErrorDisabled());

    effect.stop();
    ASSERT_TRUE (driver.start());
    effect.start();
    EXPECT_FALSE (effect.plug->isErrorDisabled());
    EXPECT_EQ (effect.delayOfPulse (40), effect.latency);
}

TEST_F (PlugDSPTest, OnlyConnectedPinsAreOnTheDSP)
{
    host.connectedPins = 0;
    PlugEffect effect;
    effect.start();
    EXPECT_EQ (effect.plug->GetNumInputs(), 1);
    EXPECT_EQ (effect.plug->GetNumOutputs(), 1);
    host.connectedPins = 1;
    effect.start();
    EXPECT_EQ (effect.plug->GetNumInputs(), 1);
}

TEST_F (PlugDSPTest, NeighboursRunAsOneChain)
{
    host.chains = true;
    host.product = "ZT VST Host";
    PlugEffect first, second, last;
    const auto change = [&] (std::vector<PlugEffect*> track)
    {
        static int transaction = 0;
        host.track = std::move (track);
        ++transaction;
        for (auto* effect : { &first, &second, &last })
            effect->request (kZTKChainChanged, transaction);
    };
    for (auto* effect : { &first, &second, &last })
        effect->start();
    EXPECT_EQ (numOnCard(), 0) << "each waits for its chain";

    change ({ &first, &second, &last });
    EXPECT_EQ (first.plug->GetChainArrayLength(), 3u);
    EXPECT_EQ (first.delayOfPulse (1), 0) << "the last one brings the sound back";
    EXPECT_EQ (last.delayOfPulse (40), last.latency);
    EXPECT_GT (last.latency, 0);

    change ({ &first, &second });
    EXPECT_EQ (last.delayOfPulse (1), 0);
    EXPECT_EQ (second.delayOfPulse (40), second.latency);

    change ({});
    EXPECT_EQ (numOnCard(), 0);
    char name[1][kZTK2ChainNameLength];
    EXPECT_EQ (first.plug->GetChainNames (name, 0), -1);
}

TEST_F (PlugDSPTest, AudioGoesOnWhileTheChainChanges)
{
    host.chains = true;
    host.product = "ZT VST Host";
    PlugEffect first, second;
    host.track = { &first, &second };
    first.start();
    second.start();

    std::atomic<bool> isDone{ false };
    std::thread audio (
        [&]
        {
            while (! isDone)
                second.delayOfPulse (4);
        });
    for (int transaction = 1; transaction < 60; ++transaction)
    {
        if (transaction % 3 == 0)
            second.stop();
        if (transaction % 3 == 1)
            second.start();
        second.request (kZTKChainChanged, transaction);
        second.plug->SetFloatVar (8, float (transaction), 0);
    }
    isDone = true;
    audio.join();
    host.track.clear();
    first.request (kZTKChainChanged, 1000);
    second.request (kZTKChainChanged, 1000);
    EXPECT_EQ (numOnCard(), 0);
}

TEST_F (PlugDSPTest, ZeroLatencyIsHeardOfByTheHost)
{
    PlugEffect effect;
    effect.plug->SetZeroLatency (1);
    effect.start();
    const int quick = effect.latency;
    host.asked.clear();
    effect.plug->SetZeroLatency (0);
    EXPECT_GT (effect.latency, quick);
    EXPECT_EQ (std::count (host.asked.begin(), host.asked.end(), ZTVst2::kHostIOChanged), 1);
    EXPECT_EQ (effect.delayOfPulse (40), effect.latency);
}

TEST_F (PlugDSPTest, SleepGivesThePlaceBackAndWakingTakesItAgain)
{
    PlugEffect effect, stopped;
    effect.start();
    for (auto* each : { &effect, &stopped })
        each->plug->SystemSleep();
    EXPECT_EQ (numOnCard(), 0);
    for (auto* each : { &effect, &stopped })
        each->plug->SystemWake();
    EXPECT_EQ (numOnCard(), 1) << "what did not run before does not run after";
    EXPECT_EQ (effect.delayOfPulse (40), effect.latency);
}
