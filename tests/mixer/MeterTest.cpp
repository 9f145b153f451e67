/*
 * Writes raw words where a unit would report its levels and checks what the inputs and the monitor
 * make of them. A tick of the mixer's high-priority timer carries the words into the properties,
 * but only while a network client wants meters; otherwise the level is found when somebody asks.
 * The last test hands a level straight to an input to follow fader, send and mute.
 */
#include "mixer/TestUnits.h"

#include "engine/buses/CMxMeter.h"
#include "engine/buses/CMxOutput.h"
#include "engine/settings/GlobalSettings.h"
#include "server/mixer/CMxNtwk_Server.h"

using namespace DMixer;

namespace
{
constexpr std::uint64_t kId = 0x00A1B2C3;

// A real server on the local host, so that a client can connect to whatever port it was bound to.
// The qualified call picks exactly the base's startNetworking, and shutdown has to run here,
// before the base is destroyed.
struct Server : CMxNtwk_Server
{
    Server()
    {
        setBindAddress ("127.0.0.1");
        EXPECT_TRUE (initializeServer ("_test._tcp.", "Test", 0, {}, false));
        ZTSrv_Server::startNetworking();
    }
    ~Server() override { shutdown(); }
};
} // namespace

/** A unit whose levels somebody watches. */
class Meters : public TestUnits
{
protected:
    Meters()
    {
        Root().SetInt (kPropMixerState, 1);
        Tick(); // takes the state of the front panel
    }

    void Watch()
    {
        EXPECT_TRUE (client.connect ("127.0.0.1", server.getBoundPort()));
        // The connection is handled in the message loop, so the loop has to run for the server to
        // notice the client. It gets at most 100 * 10 ms, about a second.
        for (int i = 0; i < 100 && ! server.ClientsRequireMeters(); ++i)
            juce::MessageManager::getInstance()->runDispatchLoopUntil (10);
        EXPECT_TRUE (server.ClientsRequireMeters());
    }

    void Tick() { mixer.CallTimerCallbacks (MixerTimerPriority::high); }

    CMxInput& On (int hardwareChannel)
    {
        for (auto* input : mixer.ChildrenOfType (kInput))
            if (input->GetInt (kPropFWSynchIn) == hardwareChannel)
                return static_cast<CMxInput&> (*input);
        throw std::runtime_error ("no such input");
    }

    CMxMixer& mixer = AddUnit (kId, kDesktop);
    // Points into the first unit's memory, so mixer, whose AddUnit creates that unit, has to be
    // declared earlier.
    std::uint32_t* words = driver.units.front().readback;
    Server server;
    juce::StreamingSocket client;
};

TEST_F (Meters, ShowTheLevelsOfTheirChannels)
{
    // Unlinked so that 8 and 9 show a level each.
    On (8).SetBool (kPropStereo, false);
    // Each word holds two channels, the first in its upper half: 0xFFFF is silence for 8 and full
    // scale for 9. In the same way 0x8000 is half scale, or -6.02 dB, for 26, and 4095 is full
    // scale for the monitor's left side. Silence shows as -77.
    words[16] = 0xFFFF;        // hardware inputs 8 and 9
    words[23] = 0x8000u << 16; // 26 and 27
    words[18] = 4095u << 16;   // monitor
    words[17] = 41u << 8;
    Watch();
    Tick();
    EXPECT_EQ (On (9).GetFloat (kPropMeterLevel), 0.0f);
    EXPECT_TRUE (On (9).GetBool (kPropMeterClip));
    EXPECT_EQ (On (8).GetFloat (kPropMeterLevel), -77.0f);
    EXPECT_NEAR (On (26).GetFloat (kPropMeterLevel), -6.02, 0.01);
    auto* monitor = mixer.FindOutput (kIOMonitor);
    EXPECT_EQ (monitor->GetFloat (kPropMeterLevel), 0.0f);
    EXPECT_TRUE (monitor->GetBool (kPropMeterClip));
    EXPECT_EQ (monitor->GetFloat (kPropMeterLevel2), -77.0f);
    EXPECT_EQ (mixer.GetFloat (kPropTemperature), 41.0f);
}

TEST_F (Meters, RestWhileNobodyWatchesButKnowTheLevelWhenAsked)
{
    On (8).SetBool (kPropStereo, false);
    int numChanges = 0;
    std::uint64_t id = 0;
    const auto count = [] (Property, const PropValue&, void* changes, CMxObject*) -> Status
    {
        ++*static_cast<int*> (changes);
        return kStatusOk;
    };
    On (9).SetPropertyChangeCallback (kPropMeterLevel, count, &numChanges, id);
    for (const auto& [word, level] : { std::pair (0xFFFFu, 0.0f), { 0x8000u, -6.02f } })
    {
        // The peak holds the highest level, so without this the second round would still show 0 dB
        // from the first instead of -6.02.
        On (9).FindChild (kMeter, 0)->SetBool (kPropClearPeak, true);
        words[16] = word;
        const int before = numChanges;
        for (int i = 0; i < 4; ++i)
        {
            Tick();
            juce::Thread::sleep (16);
        }
        // Four ticks pass without a client and change nothing, yet the question below gets the
        // present level.
        EXPECT_EQ (numChanges, before);
        EXPECT_NEAR (On (9).GetFloat (kPropMeterPeakLevel), level, 0.01);
    }
}

TEST_F (Meters, FollowTheFaderWhenAsked)
{
    On (8).SetBool (kPropStereo, false);
    // 46395 / 65535 is about 0.7079, the same -3 dB that is handed in below, so both sources
    // agree.
    words[16] = 46395; // whoever asks may hear it from the unit, too
    auto& input = On (9);
    input.SetFloat (kPropFaderLevel, -10);
    input.SetFloat (kPropHP1SendLevel, 6);
    input.DoMetersMono (0.7079458f, 16, 0, 0); // -3 dB
    // Before the fader, its -10 dB does not count. The send does: -3 + 6 = 3 dB, which is shown as
    // 0 and marked as clipping.
    EXPECT_NEAR (input.GetFloat (kPropMeterLevel), -3, 0.001);
    EXPECT_EQ (input.GetFloat (kPropMeterLevelHP1L), 0.0f);
    EXPECT_TRUE (input.GetBool (kPropMeterClipHP1L));

    GetGlobalSettings()->SetPostFaderMetering (true);
    input.SetBool (kPropClearPeak, true);
    input.DoMetersMono (0.7079458f, 32, 0, 0);
    // Now the fader counts: -3 - 10 = -13 dB. The peak of -3 dB had to be cleared first, or it
    // would still stand.
    EXPECT_NEAR (input.GetFloat (kPropMeterPeakLevel), -13, 0.001);
    input.SetBool (kPropClearPeak, true);
    input.SetBool (kPropMute, true);
    input.DoMetersMono (0.7079458f, 48, 0, 0);
    // After the fader also means after the mute, so a muted input shows the lowest level.
    EXPECT_EQ (input.GetFloat (kPropMeterPeakLevel), -77.0f);
}
