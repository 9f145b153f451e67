#include "interface/ZTK2MixerWords.h"
#include "interface/ZTK2Selectors.h"
#include "library/IZTK2DeviceInterface.h"
#include "library/ZTK2PluginSupport.h"
#include "platform/ZTUserClient.h"
#include "support/DriverProcess.h"
#include "support/PrivateHome.h"

#include <atomic>
#include <chrono>
#include <gtest/gtest.h>
#include <thread>

namespace
{
using namespace std::chrono_literals;

constexpr uint64_t kUnit = 0x00A1B2C3;

IZTK2Driver* open (ZTK2Status& status)
{
    return static_cast<IZTK2Driver*> (OpenZTK2Driver2 ("Test", 12, &status, 1));
}

class RealDriver : public testing::Test
{
protected:
    void SetUp() override
    {
        ASSERT_TRUE (process.start());
        driver = open (status);
        ASSERT_NE (driver, nullptr) << status;
    }
    void TearDown() override
    {
        if (driver != nullptr)
            driver->Release();
    }

    PrivateHome home;
    DriverProcess process;
    ZTK2Status status = 0;
    IZTK2Driver* driver = nullptr;
};
} // namespace

/** PipeWire and PulseAudio look for their sound cards once, when the service manager starts them: right after it. */
TEST (DriverService, SaysThatProgramsReachIt)
{
    const PrivateHome home;
    const auto place = std::string (std::getenv ("HOME")) + "/notices";
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    std::strcpy (address.sun_path, place.c_str());
    const int notices = ::socket (AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    ASSERT_EQ (::bind (notices, reinterpret_cast<sockaddr*> (&address), sizeof (address)), 0);
    const timeval patience{ 20, 0 };
    ::setsockopt (notices, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof (patience));

    ::setenv ("NOTIFY_SOCKET", place.c_str(), 1);
    DriverProcess process;
    EXPECT_TRUE (process.start());
    ::unsetenv ("NOTIFY_SOCKET");
    char notice[100] = {};
    ::recv (notices, notice, sizeof (notice) - 1, 0);
    EXPECT_STREQ (notice, "READY=1");
    ::close (notices);
}

TEST_F (RealDriver, TellsEverythingAboutAUnit)
{
    ZTK2SystemInfo system{};
    EXPECT_EQ (driver->GetSystemInfo (&system, sizeof (system)), 0);
    EXPECT_EQ (system.numDevices, 1u);
    ZTK2DeviceInfo unit{}, byID{};
    EXPECT_EQ (driver->GetDeviceInfo (0, &unit, sizeof (unit)), 0);
    EXPECT_EQ (uint64_t (unit.hardwareID), kUnit);
    EXPECT_EQ (unit.numDSPs, 4u);
    EXPECT_EQ (driver->GetDeviceInfoForHwID (kUnit, &byID, sizeof (byID)), 0);
    EXPECT_STREQ (byID.serial, unit.serial);
    EXPECT_LT (driver->GetDeviceInfo (1, &unit, sizeof (unit)), 0);
    ZTK2SessionInfo session{};
    EXPECT_EQ (driver->SetSessionFormat (48000, 128), 0);
    EXPECT_EQ (driver->GetSessionInfo (0, &session, sizeof (session)), 0);
    EXPECT_STREQ (session.name, "Test");
    EXPECT_EQ (session.sampleRate, 48000u);
    ZTK2DSPInfo dsp{};
    EXPECT_EQ (driver->GetDSPInfo (0, 3, &dsp, sizeof (dsp)), 0);
    EXPECT_GT (dsp.codeSize, 0u);
    ZTK2BusInfo bus{};
    EXPECT_EQ (driver->GetBusInfo (0, &bus, sizeof (bus)), 0);

    ZTK2AudioDeviceInfo audio{};
    EXPECT_EQ (driver->GetAudioDeviceInfo (&audio, sizeof (audio)), 0);
    EXPECT_EQ (uint64_t (audio.hardwareID), kUnit);
    ZTK2ClockSourceInfo clock{};
    EXPECT_EQ (driver->GetAudioClockSourceInfo (0, &clock, sizeof (clock)), 0);
    EXPECT_STRNE (clock.name, "");
    ZTK2ChannelInfo channel{};
    EXPECT_EQ (driver->GetAudioChannelInfo (kZTK2Input, 0, &channel, sizeof (channel)), 0);
    EXPECT_STRNE (channel.name, "");

    uint32_t words[kZTK2NumReadbackWords] = {};
    EXPECT_EQ (driver->GetMixerReadback (kUnit, kZTK2NumReadbackWords, 0, words), 0);
    EXPECT_EQ (words[38], ~words[39]);

    ZTK2DriverIoRouting routings[8], changed;
    uint32_t count = 8;
    EXPECT_EQ (driver->GetDriverIoRoutings (kZTK2Input, 0, routings, &count), 0);
    ASSERT_EQ (count, 8u);
    changed = routings[2];
    std::snprintf (changed.name, sizeof (changed.name), "Vocals");
    changed.flags = kZTK2RoutingSetName;
    EXPECT_EQ (driver->SetDriverIoRoutings (kZTK2Input, 2, &changed, 1), 0);
    count = 1;
    EXPECT_EQ (driver->GetDriverIoRoutings (kZTK2Input, 2, routings, &count), 0);
    EXPECT_STREQ (routings[0].name, "Vocals");
}

TEST_F (RealDriver, CardsAnswerForTheirRegisters)
{
    void* object = nullptr;
    ASSERT_EQ (driver->GetDeviceInterfaceByIndex (0, kIZTK2PcieDevice, &object), 0);
    auto* const card = static_cast<IZTK2PcieDeviceInterface*> (object);
    card->AddRef();
    EXPECT_EQ (card->ReadReg (0x2218), 0x81090020u); // revision of the gate array
    EXPECT_EQ (card->ReadReg (0xFFFE), 0xFFFFFFFFu);
    card->Release();
}

TEST_F (RealDriver, LevelsReachTheUnit)
{
    process.control ("trace 00A1B2C3");
    EXPECT_EQ (driver->SetMixerBusParam (kUnit, 3, 0, 0, 0.5f), 0);
    EXPECT_TRUE (eventually (
        [this] { return process.control ("trace 00A1B2C3").find ("3f000000") != std::string::npos; }));
    driver->SetMixerBusParam (kUnit + 1, 3, 0, 0, 0.5f); // no such unit: the next call tells
    driver->ResetAudioMixerStatistics();                 // comes after it
    EXPECT_EQ (driver->SetMixerBusParam (kUnit, 3, 0, 0, 0.5f), -16);
}

/** The source of a cue without its switch to mono is a mix that nobody has asked for. */
TEST_F (RealDriver, SettingsThatAreGatheredReachTheUnitInOneMoment)
{
    void* object = nullptr;
    ASSERT_EQ (driver->QueryInterface (kIZTK2MixerProgress, &object), 0);
    auto* const mixers = static_cast<IZTK2MixerProgress*> (object);
    const auto countBatches = [&]
    {
        EXPECT_TRUE (eventually (
            [&]
            {
                uint32_t hasTaken = 0;
                return mixers->MixerHasTakenAll (kUnit, 0, &hasTaken) == 0 && hasTaken != 0;
            }));
        return std::stoul (process.control ("peek a1b2c3 3808"), nullptr, 16);
    };
    const auto before = countBatches();
    GatherZTK2MixerSettings (1);
    driver->SetMixerOtherParam (kUnit, kZTK2UnitCue1Source, 0);
    driver->SetMixerOtherParam (kUnit, kZTK2UnitCue1Switches, 1);
    driver->SetMixerInputParam (kUnit, 0, kZTK2InputPad, 1);
    GatherZTK2MixerSettings (0);
    EXPECT_EQ (countBatches(), before + 1);
    mixers->Release();
}

TEST_F (RealDriver, UnitsComeAndGo)
{
    static std::atomic<int> added, removed;
    const ZTK2NotificationCallback count = [] (uint32_t event, void*, void*)
    {
        added += event == kZTK2EventDeviceAdded;
        removed += event == kZTK2EventDeviceRemoved;
    };
    EXPECT_EQ (driver->RemoveNotificationCallback (count, this), -28);
    ASSERT_EQ (driver->AddNotificationCallback (count, this), 0);
    EXPECT_EQ (driver->AddNotificationCallback (count, nullptr), -28);
    process.control ("plug corvane 00A1B2C4");
    EXPECT_TRUE (eventually ([] { return added == 1; }));
    process.control ("unplug 00A1B2C4");
    EXPECT_TRUE (eventually ([] { return removed == 1; }));
    EXPECT_EQ (driver->RemoveNotificationCallback (count, this), 0);
}

TEST_F (RealDriver, DiesAndComesBack)
{
    static std::atomic<int> added, removed;
    const ZTK2NotificationCallback count = [] (uint32_t event, void*, void*)
    {
        added += event == kZTK2EventDeviceAdded;
        removed += event == kZTK2EventDeviceRemoved;
    };
    driver->AddNotificationCallback (count, this);

    driver->SetSessionFormat (96000, 256);

    // While calls are under way.
    std::atomic<bool> over{ false };
    std::thread caller (
        [&]
        {
            ZTK2SystemInfo system{};
            while (driver->GetSystemInfo (&system, sizeof (system)) == 0)
            {
            }
            over = true;
        });
    std::this_thread::sleep_for (20ms);
    process.kill();
    EXPECT_TRUE (eventually ([&] { return over.load(); }));
    caller.join();

    ZTK2DeviceInfo unit{};
    EXPECT_EQ (driver->GetDeviceInfo (0, &unit, sizeof (unit)), -9);
    EXPECT_EQ (driver->SetMixerBusParam (kUnit, 0, 0, 0, 1.0f), -9);
    EXPECT_EQ (open (status), nullptr);
    EXPECT_EQ (open (status), nullptr);
    EXPECT_EQ (status, -9);
    EXPECT_TRUE (eventually ([] { return removed == 1; }));

    // Whoever held the driver goes on with it.
    ASSERT_TRUE (process.start());
    IZTK2Driver* const again = open (status);
    ASSERT_EQ (again, driver) << status;
    EXPECT_TRUE (eventually ([] { return added == 1; }));
    EXPECT_EQ (driver->GetDeviceInfo (0, &unit, sizeof (unit)), 0);
    ZTK2SessionInfo session{};
    EXPECT_EQ (driver->GetSessionInfo (0, &session, sizeof (session)), 0);
    EXPECT_EQ (session.sampleRate, 96000u);
    process.control ("plug corvane 00A1B2C4");
    EXPECT_TRUE (eventually ([] { return added == 2; }));
    EXPECT_EQ (removed, 1);
    EXPECT_EQ (again->Release(), 1u);
}

TEST_F (RealDriver, CountsPluginsThatAreBeingLoaded)
{
    ASSERT_NE (driver->GetSharedMemoryPointer(), nullptr);
    EXPECT_FALSE (driver->IsPluginLoading());
    driver->SetPluginIsLoading (true);
    EXPECT_TRUE (driver->IsPluginLoading());

    // A program that dies meanwhile leaves its mark until the next one is alone.
    driver->Release();
    driver = open (status);
    ASSERT_NE (driver, nullptr);
    EXPECT_FALSE (driver->IsPluginLoading());
}
