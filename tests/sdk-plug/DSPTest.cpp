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

/** Some hosts set both for each file, some tell the length of each block, and some start an effect anew as soon as it has
    another delay. */
TEST_F (PlugDSPTest, AHostMaySetAnotherFormatWhileTheEffectRuns)
{
    PlugEffect effect (kZTKPlugInterfaceWithEvents);
    effect.start();
    const auto numCreated = [&]
    { return std::count (effect.events.begin(), effect.events.end(), kZTKPlugVendorSpecific_WillCreateDSP); };
    const struct
    {
        int opcode;
        int64_t blockSize;
        float rate;
        int numCreated;
        float rateOnDSP;
        int room;
    } steps[] = {
        { ZTVst2::effSetBlockSize, 17, 0, 1, 48000, 64 },
        { ZTVst2::effSetSampleRate, 0, 48000, 1, 48000, 64 },
        { ZTVst2::effSetSampleRate, 0, 96000, 2, 96000, 64 },
        { ZTVst2::effSetBlockSize, 256, 0, 3, 96000, 256 },
        { ZTVst2::effSetBlockSize, 64, 0, 3, 96000, 256 },
        { ZTVst2::kEffectSetBlockSizeAndSampleRate, 512, 44100, 4, 44100, 512 },
    };
    for (const auto& step : steps)
    {
        effect.call (step.opcode, step.blockSize, step.rate);
        EXPECT_EQ (numCreated(), step.numCreated);
        EXPECT_EQ (effect.plug->GetSampleRate(), step.rateOnDSP);
        EXPECT_EQ (effect.plug->GetBlockSize(), step.room);
        EXPECT_EQ (numOnCard(), 1);
        EXPECT_EQ (effect.delayOfPulse (40), effect.latency);
    }

    int numTold = 0;
    effect.hostHearsDelay = [&]
    {
        ++numTold;
        effect.stop();
        effect.call (ZTVst2::effMainsChanged, 1);
    };
    effect.call (ZTVst2::effSetBlockSize, 2048);
    EXPECT_EQ (numTold, 1);
    EXPECT_EQ (numOnCard(), 1);
    EXPECT_EQ (effect.delayOfPulse (80), effect.latency);

    effect.stop();
    effect.call (ZTVst2::effSetSampleRate, 0, 88200);
    EXPECT_EQ (numOnCard(), 0) << "its host has stopped it";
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

    driver.kill();
    effect.delayOfPulse (1);
    ASSERT_TRUE (driver.start());
    effect.stop();
    effect.start (64, 96000);
    EXPECT_EQ (effect.delayOfPulse (40), effect.latency) << "a place is no use when its instance has gone";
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

/** The host goes on making up for the delay, and the other tracks stay where they are. */
TEST_F (PlugDSPTest, ATrackStaysInStepWhenItsDSPGoes)
{
    PlugEffect effect;
    effect.tellsDelay = true;
    effect.start();
    ASSERT_GT (effect.latency, 64);

    const auto play = [&effect] (int first, int numBlocks)
    {
        std::vector<float> heard;
        for (int block = 0; block < numBlocks; ++block)
        {
            float samples[2][64];
            for (int i = 0; i < 64; ++i)
                samples[0][i] = samples[1][i] = float (first + 64 * block + i) / 65536;
            float* inPlace[] = { samples[0], samples[1] };
            effect.plug->ProcessZTK (inPlace, inPlace, 64, 0);
            heard.insert (heard.end(), samples[1], samples[1] + 64);
        }
        return heard;
    };
    play (1, 40);
    driver.kill();
    const auto heard = play (1 + 40 * 64, 10);
    for (size_t i = 0; i < heard.size(); ++i)
        ASSERT_EQ (heard[i], float (1 + 40 * 64 + int (i) - effect.latency) / 65536) << i;

    effect.stop();
    ASSERT_TRUE (driver.start());
    effect.start();
    for (const float sample : play (10000, 2))
        EXPECT_EQ (sample, 0) << "of before the stop";
}

/** The one audio thread of a host waits for the whole unit once. */
TEST_F (PlugDSPTest, AUnitThatHangsIsWaitedForOnce)
{
    std::vector<std::unique_ptr<PlugEffect>> effects;
    for (int i = 0; i < 12; ++i)
    {
        effects.push_back (std::make_unique<PlugEffect>());
        effects.back()->start();
    }
    const auto playAll = [&effects]
    {
        for (int block = 0; block < 40; ++block)
            for (const auto& effect : effects)
                effect->delayOfPulse (1);
    };
    const auto each = [this] (const char* command)
    {
        for (const char* dsp : { "0", "1", "2", "3" })
            driver.control (std::string (command) + " 00A1B2C3 " + dsp);
    };
    playAll();
    each ("freeze");
    const auto start = std::chrono::steady_clock::now();
    playAll();
    const std::chrono::duration<double> waited = std::chrono::steady_clock::now() - start;
    EXPECT_LT (waited.count(), 3.5); // 1.65 s and a moment for each other DSP
    RecordProperty ("seconds", std::to_string (waited.count()));
    for (const auto& effect : effects)
        EXPECT_TRUE (effect->plug->isErrorDisabled());

    each ("thaw");
    for (const auto& effect : effects)
    {
        effect->stop();
        effect->start();
        EXPECT_EQ (effect->delayOfPulse (40), effect->latency);
    }
}

/** An editor elsewhere shows an effect that another object has on a DSP. */
TEST_F (PlugDSPTest, ARemoteCopyHasNoLifeOnADSP)
{
    PlugHost console ("ZTK", "Vidurev");
    PlugEffect effect;
    effect.request (kZTKSetRemote, 1);
    for (int i = 0; i < 3; ++i)
    {
        effect.start();
        EXPECT_EQ (numOnCard(), 0);
        EXPECT_FALSE (effect.plug->isErrorDisabled());
        effect.stop();
    }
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

    effect.plug->SystemSleep();
    effect.stop();
    effect.plug->SystemWake();
    EXPECT_EQ (numOnCard(), 0) << "nor what the host has stopped meanwhile";
}
