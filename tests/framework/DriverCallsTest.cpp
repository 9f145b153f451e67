#include "library/IZTK2DeviceInterface.h"
#include "library/ZTK2PluginSupport.h"
#include "library/ZTSettingsStore.h"
#include "support/PrivateHome.h"
#include "support/ScriptedDriver.h"

#include <gtest/gtest.h>

namespace
{
using Words = ScriptedDriver::Words;
using Bytes = ScriptedDriver::Bytes;
constexpr const char* kSettings = "Software\\Zentara Audio\\Brannic Plugins\\ZTK-2 Settings";
constexpr uint64_t kUnit = 0x1122334455667788;

uint32_t setting (const char* name)
{
    unsigned int value = 0;
    return OsDataGetVal (kSettings, name, &value, 0) == 0 ? value : 0xBAD;
}

/** A driver with one PCIe unit of 4 DSPs and no bus. */
class DriverCalls : public testing::Test
{
protected:
    DriverCalls()
    {
        ZTK2SystemInfo system{};
        system.numDevices = 1;
        system.numSessions = 1;
        scripted.answer (kZTK2SelGetSystemInfo, ScriptedDriver::bytesOfRecord (system));
        setUnit (5);
    }
    ~DriverCalls() override
    {
        if (driver != nullptr)
            driver->Release();
    }

    void setUnit (ZTK2DeviceType type, uint32_t word = 0x090D0001)
    {
        ZTK2DeviceInfoReply unit{};
        unit.info.type = type;
        unit.info.numDSPs = 4;
        unit.info.hardwareID = kUnit;
        unit.info.driverVersion = word;
        scripted.answer (kZTK2SelGetDeviceInfo, ScriptedDriver::bytesOfRecord (unit));
        scripted.answer (kZTK2SelGetDeviceInfoForHwID, ScriptedDriver::bytesOfRecord (unit));
    }

    IZTK2Driver& open (const char* name = "Test")
    {
        if (driver == nullptr)
            driver = static_cast<IZTK2Driver*> (OpenZTK2Driver2 (name, 12, &status, 1));
        EXPECT_EQ (status, 0);
        scripted.takeCalls();
        return *driver;
    }

    PrivateHome home;
    ScriptedDriver scripted;
    ZTK2Status status = 1;
    IZTK2Driver* driver = nullptr;
};
} // namespace

// ---- opening ----

TEST_F (DriverCalls, OpeningTellsTheDriverItsSettings)
{
    driver = static_cast<IZTK2Driver*> (OpenZTK2Driver2 ("First", 12, &status, 1));
    ASSERT_NE (driver, nullptr);
    const auto calls = scripted.takeCalls();
    const std::pair<uint32_t, Words> start[] = { { 142, { 0x73726946, 0x74, 0, 0, 0, 0, 0, 0, 0, 0 } },
                                                 { 109, {} },
                                                 { 111, { 0 } },
                                                 { 124, { 10000, 1 } },
                                                 { 133, { 100, 20 } } };
    for (size_t i = 0; i < std::size (start); ++i)
    {
        EXPECT_EQ (calls[i].selector, start[i].first) << i;
        EXPECT_EQ (calls[i].words(), start[i].second) << i;
    }
    EXPECT_EQ (calls.back().selector, 102u);
    EXPECT_EQ (calls.back().words(), (Words{ 0, 0, 0x73726946, 0x74, 0, 0, 0, 0, 0, 0, 0, 0 }));

    // Everybody shares it, whatever name they give.
    void* const again = OpenZTK2Driver ("Second", 1);
    EXPECT_EQ (again, driver);
    EXPECT_EQ (scripted.takeCalls().size(), 1u);
    EXPECT_EQ (driver->Release(), 1u);
}

TEST_F (DriverCalls, OpeningRefusesWhatDoesNotFit)
{
    setUnit (5, 0x090C0001);
    EXPECT_EQ (OpenZTK2Driver2 ("Test", 12, &status, 1), nullptr);
    EXPECT_EQ (status, -76);
    for (const uint32_t version : { 0u, 2u, 10u, 15u })
    {
        EXPECT_EQ (OpenZTK2Driver2 ("Test", version, &status, 0), nullptr);
        EXPECT_EQ (status, -10) << version;
    }
    auto* const unchecked = static_cast<IZTK2Driver*> (OpenZTK2Driver2 ("Test", 12, &status, 0));
    ASSERT_NE (unchecked, nullptr);
    unchecked->Release();

    ZTK2DeviceInfoReply empty{};
    scripted.answer (kZTK2SelGetDeviceInfo, ScriptedDriver::bytesOfRecord (empty));
    EXPECT_EQ (OpenZTK2Driver2 ("Test", 12, &status, 0), nullptr);
    EXPECT_EQ (status, -54);

    ::setenv ("ZTK2_SOCKET", "/tmp/no such driver", 1);
    EXPECT_EQ (OpenZTK2Driver2 ("Test", 12, &status, 0), nullptr);
    EXPECT_EQ (status, -9);
}

TEST_F (DriverCalls, CachedInformationIsAnObjectOfItsOwn)
{
    auto* const info = static_cast<IZTK2Unknown*> (OpenZTK2Driver2 ("Test", 9, &status, 0));
    ASSERT_NE (info, nullptr);
    void* other = info;
    EXPECT_EQ (info->QueryInterface (kIZTK2Driver, &other), -10);
    EXPECT_EQ (other, nullptr);
    EXPECT_EQ (info->Release(), 0u);
    // The driver was closed again.
    scripted.takeCalls();
    open();
    EXPECT_EQ (driver->AddRef(), 2u);
    EXPECT_EQ (driver->Release(), 1u);
}

// ---- records ----

TEST_F (DriverCalls, EveryOperationSendsItsRecord)
{
    constexpr uint32_t low = uint32_t (kUnit), high = uint32_t (kUnit >> 32);
    ZTK2Message message{ 1, 2, { 3, 4 }, { 5, 6, 7, 8 } };
    ZTK2BusInfo busInfo;
    float half = 0.5f;
    uint32_t bus = 3, side = 1;
    const struct
    {
        uint32_t selector;
        Words record;
        std::function<ZTK2Status (IZTK2Driver&)> run;
    } cases[] = {
        { 102,
          { 48000, 64, 0x74736554, 0, 0, 0, 0, 0, 0, 0, 0, 0 },
          [] (auto& d) { return d.SetSessionFormat (48000, 64); } },
        { 123, { 1, 2, 3, 4, 5, 6, 7, 8 }, [&] (auto& d) { return d.SendSystemMessage (&message); } },
        { 124, { 7500, 0 }, [] (auto& d) { return d.SetLoadLimit (7500, 0); } },
        { 125, { 2 }, [] (auto& d) { return d.AdjustAllocation (2); } },
        { 126, { 1, 0 }, [] (auto& d) { return d.SetAllocationEnabled (1, 0); } },
        { 133, { 10, 16777215 }, [] (auto& d) { return d.SetAllocationWeighting (5, 20000000); } },
        { 131, { low, high, 0, 4, 1, 0 }, [] (auto& d) { return d.SetMixerBusEnable (kUnit, 4, 1); } },
        { 131,
          { low, high, 1, 7, 2, 0xFFFFFFFD },
          [] (auto& d) { return d.SetMixerInputParam (kUnit, 7, 2, -3); } },
        { 131, { low, high, 2, 9, 8, 0 }, [] (auto& d) { return d.SetMixerOtherParam (kUnit, 9, 8); } },
        { 131,
          { low, high, 3, 96000, 0, 0 },
          [] (auto& d) { return d.AckMixerSampleRateChange (kUnit, 96000); } },
        { 138,
          { 1, low, high, 40, 1, 0 },
          [] (auto& d) { return d.SetMaximumUsableBusBandwidth (1, kUnit, 40); } },
        { 141, { 1, 500 }, [] (auto& d) { return d.SetBandwidthPercentHeadroom (1, 500); } },
        { 161, { 4 }, [] (auto& d) { return d.SetAudioSampleRate (4); } },
        { 162, { low, high }, [] (auto& d) { return d.SetAudioClockMaster (kUnit); } },
        { 163, { 2, 1 }, [] (auto& d) { return d.SetAudioClock (2, 1); } },
        { 164, { 16, 32 }, [] (auto& d) { return d.SetAudioAdditionalLatency (16, 32); } },
        { 166, { 5, 0, low, high }, [] (auto& d) { return d.SetDriverParameter (5, kUnit); } },
        { 176, { 1, 24 }, [] (auto& d) { return d.SetDriverIoRoutingCount (1, 24); } },
        { 173, { 0, 1 }, [] (auto& d) { return d.EnableCLI (0, 1); } },
        { 178, { 3 }, [] (auto& d) { return d.RemoveAudioMixerClient (3); } },
        { 179, { 256 }, [] (auto& d) { return d.SetAudioMixerBlockSize (256); } },
        { 182, { 1, 2, 3 }, [] (auto& d) { return d.DeallocateAudioMixerClientBuffer (1, 2, 3); } },
        { 183, { 64, 65 }, [] (auto& d) { return d.SetAudioMixerBufferOffsets (64, 65); } },
        { 185, {}, [] (auto& d) { return d.ResetAudioMixerStatistics(); } },
    };

    IZTK2Driver& d = open();
    for (const auto& c : cases)
    {
        const auto record = [&]
        {
            for (const auto& call : scripted.takeCalls())
                if (call.selector == c.selector)
                    return call.words();
            return Words{ 0xBAD };
        };
        scripted.answer (c.selector, Words{ 0 });
        EXPECT_EQ (c.run (d), 0) << c.selector;
        d.GetBusInfo (0, &busInfo, sizeof (busInfo)); // the settings of a mixer go out unanswered
        EXPECT_EQ (record(), c.record) << c.selector;
        if (c.selector == kZTK2SelSetMixerParam)
            continue;

        // The driver's own answer, a refusal without an answer, and a call that fails.
        scripted.answer (c.selector, Words{ uint32_t (-16) });
        EXPECT_EQ (c.run (d), -16) << c.selector;
        scripted.answer (c.selector, Words{});
        EXPECT_EQ (c.run (d), -9) << c.selector;
        scripted.takeCalls();
    }

    EXPECT_EQ (d.SetMixerBusParams (kUnit, 2, &bus, 1, &side, &half), 0);
    d.ResetAudioMixerStatistics(); // comes after it
    Words levels{ low, high, 2, 1, 3, 1, 0x3F000000 };
    levels.resize (34);
    EXPECT_EQ (scripted.takeCalls().front().words(), levels);
}

TEST_F (DriverCalls, ArgumentsOutOfRangeAreNotSent)
{
    IZTK2Driver& d = open();
    const uint32_t numbers[11] = {};
    const float levels[11] = {};
    uint32_t words[41], speed;
    EXPECT_EQ (d.SetMixerBusParams (kUnit, 0, numbers, 11, numbers, levels), -28);
    EXPECT_EQ (d.GetMixerReadback (kUnit, 41, 0, words), -28);
    EXPECT_EQ (d.GetMixerReadback (kUnit, 40, 0, nullptr), -28);
    EXPECT_EQ (d.SetLoadLimit (7499, 1), -8);
    EXPECT_EQ (d.SetLoadLimit (10001, 1), -8);
    EXPECT_EQ (d.GetMaximumBusSpeed (0, &speed), -8);
    EXPECT_EQ (d.GetDeviceInterfaceByIndex (0, kIZTK2PcieDevice, nullptr), -28);
    EXPECT_TRUE (scripted.takeCalls().empty());
    EXPECT_EQ (d.SetMixerBusParams (kUnit, 0, numbers, 10, numbers, levels), 0);
    d.ResetAudioMixerStatistics(); // comes after it
    EXPECT_EQ (scripted.takeCalls().front().input.size(), 136u);
}

TEST_F (DriverCalls, SettingsAreKeptForTheNextProgram)
{
    IZTK2Driver& d = open();
    d.SetLoadLimit (8000, 0);
    d.SetAllocationWeighting (5, 20000000);
    d.SetMaximumUsableBusBandwidth (1, 0, 60);
    d.SetMaximumBusSpeed (1, 4);
    d.SetFirewireLatency (3);
    scripted.answer (kZTK2SelSetLoadLimit, Words{ uint32_t (-8) });
    d.SetLoadLimit (9000, 1);
    scripted.answer (kZTK2SelSetLoadLimit, Words{ 0 });

    EXPECT_EQ (setting ("AllocationLoadWeighting"), 5u);
    EXPECT_EQ (setting ("AllocationMemoryWeighting"), 20000000u);
    EXPECT_EQ (d.GetMaximumUsableBusBandwidth (1, 0), 60u);
    EXPECT_EQ (d.FirewireLatency(), 3u);
    uint32_t speed = 0;
    EXPECT_EQ (d.GetMaximumBusSpeed (1, &speed), 0);
    EXPECT_EQ (speed, 4u);

    d.Release();
    driver = static_cast<IZTK2Driver*> (OpenZTK2Driver2 ("Next", 12, &status, 1));
    Words limit;
    for (const auto& call : scripted.takeCalls())
        if (call.selector == kZTK2SelSetLoadLimit)
            limit = call.words();
    EXPECT_EQ (limit, (Words{ 8000, 0 }));
}

// ---- answers ----

TEST_F (DriverCalls, ShortAnswersAreNoInformation)
{
    IZTK2Driver& d = open();
    ZTK2DeviceInfo unit{};
    ZTK2SystemInfo system{};
    ZTK2AudioDeviceInfo audio{};
    EXPECT_EQ (d.GetDeviceInfo (0, &unit, sizeof (unit)), 0);
    EXPECT_EQ (uint64_t (unit.hardwareID), kUnit);

    for (const uint32_t selector :
         { kZTK2SelGetDeviceInfo, kZTK2SelGetSystemInfo, kZTK2SelGetAudioDeviceInfo })
        scripted.answer (selector, Words (4));
    unit.type = 77;
    EXPECT_EQ (d.GetDeviceInfo (0, &unit, sizeof (unit)), -11);
    EXPECT_EQ (unit.type, 77);
    EXPECT_EQ (d.GetSystemInfo (&system, sizeof (system)), -11);
    EXPECT_EQ (d.GetAudioDeviceInfo (&audio, sizeof (audio)), -114);
    scripted.refuse (kZTK2SelGetAudioDeviceInfo);
    EXPECT_EQ (d.GetAudioDeviceInfo (&audio, sizeof (audio)), -9);
}

TEST_F (DriverCalls, ReadbackIsChecked)
{
    constexpr uint32_t sum = 0x12345678;
    const struct
    {
        uint32_t word5, complement, count, first;
        ZTK2Status status;
    } cases[] = { { sum, ~sum, 40, 0, 0 },
                  { sum + 1, ~sum, 40, 0, -106 },
                  { sum + 1, ~sum + 1, 40, 0, 0 }, // no check words
                  { sum + 1, ~sum, 40, 1, 0 },
                  { sum + 1, ~sum, 39, 0, 0 } };
    IZTK2Driver& d = open();
    for (const auto& c : cases)
    {
        Words reply (41);
        reply[1 + 5] = c.word5;
        reply[1 + 38] = sum;
        reply[1 + 39] = c.complement;
        scripted.answer (kZTK2SelGetMixerReadback, reply);
        Words words (41, 0xEEEEEEEE);
        EXPECT_EQ (d.GetMixerReadback (kUnit, c.count, c.first, words.data()), c.status);
        EXPECT_EQ (words[5], c.word5);
        EXPECT_EQ (words[c.count], 0xEEEEEEEE);
    }
}

TEST_F (DriverCalls, RoutingsTravelInParts)
{
    constexpr uint32_t total = 150;
    std::vector<ZTK2DriverIoRouting> table (total);
    for (uint32_t i = 0; i < total; ++i)
        table[i].channelID = i;
    scripted.answer (kZTK2SelGetDriverIoRoutings,
                     [&table] (const ScriptedDriver::Call& call)
                     {
                         const Words request = call.words();
                         const uint32_t count = std::min (request[3], total - request[2]);
                         Bytes reply = ScriptedDriver::bytesOf ({ 0, request[1], request[2], count });
                         const auto* const start =
                             reinterpret_cast<const uint8_t*> (table.data() + request[2]);
                         reply.insert (reply.end(), start, start + count * sizeof (table[0]));
                         return reply;
                     });

    IZTK2Driver& d = open();
    std::vector<ZTK2DriverIoRouting> read (200);
    uint32_t count = 200;
    EXPECT_EQ (d.GetDriverIoRoutings (1, 10, read.data(), &count), 0);
    EXPECT_EQ (count, 140u);
    EXPECT_EQ (read[139].channelID, 149u);
    scripted.takeCalls();

    EXPECT_EQ (d.SetDriverIoRoutings (1, 10, table.data(), total), 0);
    std::vector<Words> headers;
    for (const auto& call : scripted.takeCalls())
        headers.push_back (
            { call.words()[1], call.words()[2], call.words()[3], uint32_t (call.input.size()) });
    EXPECT_EQ (headers,
               (std::vector<Words>{ { 1, 10, 64, 3088 }, { 1, 74, 64, 3088 }, { 1, 138, 22, 1072 } }));

    // More than was asked for, and more than came.
    for (const uint32_t claimed : { 3u, 2u })
    {
        scripted.answer (kZTK2SelGetDriverIoRoutings, Words{ 0, 1, 0, claimed, 0, 0 });
        count = 2;
        EXPECT_EQ (d.GetDriverIoRoutings (1, 0, read.data(), &count), -11);
        EXPECT_EQ (count, 0u);
    }
}

TEST_F (DriverCalls, TextsAreCutAtTheirEnd)
{
    IZTK2Driver& d = open();
    scripted.answer (kZTK2SelGetCLIResponse, Bytes (132, 'x'));
    std::string text (130, '?');
    EXPECT_EQ (d.GetCLIResponse (0, text.data()), 0);
    EXPECT_EQ (text, std::string (127, 'x') + std::string (1, 0) + "??");
    EXPECT_EQ (d.SendCLICommand (0, std::string (200, 'y').c_str()), 0);
    const auto sent = scripted.takeCalls().back().input;
    EXPECT_EQ (sent.size(), 132u);
    EXPECT_EQ (sent.back(), 0);
    EXPECT_EQ (sent[130], 'y');
}

TEST_F (DriverCalls, LatencyFollowsTheBlocksOfTheUnits)
{
    const struct
    {
        uint32_t frames;
        bool strict;
        uint32_t input, output;
    } cases[] = { { 0, true, 0, 0 },       { 32, true, 192, 128 }, { 48, true, 208, 160 },
                  { 512, true, 576, 64 },  { 513, true, 576, 63 }, { 32, false, 96, 32 },
                  { 100, false, 160, 60 }, { 512, false, 512, 0 }, { 48, false, 208, 64 } };
    IZTK2Driver& d = open();
    for (const auto& c : cases)
    {
        d.SetCompatibilityMode (c.strict);
        EXPECT_EQ (d.Latency (c.frames, 0, 44100), c.input) << c.frames << c.strict;
        EXPECT_EQ (d.Latency (c.frames, 1, 44100), c.output) << c.frames << c.strict;
    }

    d.SetCompatibilityMode (1);
    d.SetCompatibilityModeOverride (1);
    EXPECT_EQ (d.Latency (512, 0, 44100), 512u);
    d.SetCompatibilityModeOverride (0);

    // On FireWire a call counts as at least 512 frames, twice that at double rates.
    setUnit (3);
    EXPECT_EQ (d.Latency (32, 0, 44100), 576u);
    EXPECT_EQ (d.Latency (32, 0, 96000), 1088u);
}

TEST (StatusText, IsNeverMissing)
{
    const std::pair<ZTK2Status, const char*> cases[] = {
        { 0, "Succeeded" },
        { 7, "Clients are using different sample rates" },
        { 4, "Unrecognized status code" },
        { 8, "Unrecognized status code" },
        { -9, "Driver not installed/component mismatch" },
        { -131, "Network error" },
        { -7, "Unrecognized error status code" },
        { -132, "Unrecognized error status code" },
    };
    for (const auto& c : cases)
        EXPECT_STREQ (StaticStatusString (c.first), c.second) << c.first;
}

TEST_F (DriverCalls, AudioClientsGetTheirNumber)
{
    constexpr size_t used = 536; // what programs hand over
    ZTK2AudioClientRequest client{};
    std::memset (&client, 0x55, sizeof (client));
    client.bufferSizeInFrames = 256;
    const Bytes sent = ScriptedDriver::bytesOfRecord (client);
    scripted.answer (kZTK2SelAddAudioMixerClient,
                     [] (const ScriptedDriver::Call& call)
                     {
                         Bytes reply = call.input;
                         std::fill_n (reply.begin(), 4, uint8_t (0));
                         reply[4] = 9;
                         return reply;
                     });
    IZTK2Driver& d = open();
    EXPECT_EQ (d.AddAudioMixerClient (&client), 0);
    const auto call = scripted.takeCalls().back();
    ASSERT_EQ (call.input.size(), sizeof (client));
    EXPECT_TRUE (std::equal (sent.begin() + 4, sent.begin() + used, call.input.begin() + 4));
    EXPECT_EQ (client.clientID & 0xFF, 9u);
    EXPECT_EQ (ScriptedDriver::bytesOfRecord (client).back(), 0x55);

    void* buffer = this;
    scripted.answer (kZTK2SelAllocateAudioMixerClientBuffer, Words{ 0, 0 });
    EXPECT_EQ (d.AllocateAudioMixerClientBuffer (9, 0, 1, 2, &buffer), -13);
    EXPECT_EQ (buffer, nullptr);
    uint32_t frames = 7, input = 7, output = 7;
    scripted.answer (kZTK2SelGetAudioMixerBlockSize, Words{ uint32_t (-8), 512 });
    EXPECT_EQ (d.GetAudioMixerBlockSize (&frames), -8);
    EXPECT_EQ (frames, 0u);
    scripted.answer (kZTK2SelGetAudioMixerLatency, Words{ 0, 100, 200 });
    EXPECT_EQ (d.GetAudioMixerLatency (&input, &output), 0);
    EXPECT_EQ (output, 200u);
    uint64_t info[4] = { 1 };
    EXPECT_EQ (d.WaitForBufferSwitch (info), -11);
}

// ---- one unit by its bus ----

TEST_F (DriverCalls, UnitsAreReachedByTheirBus)
{
    IZTK2Driver& d = open();
    void* object = this;
    for (const ZTK2Interface id : { 1001u, 1002u, 1003u, 1u })
    {
        EXPECT_EQ (d.GetDeviceInterfaceByIndex (0, id, &object), -10) << id;
        EXPECT_EQ (object, nullptr);
    }

    ASSERT_EQ (d.GetDeviceInterfaceByIndex (0, kIZTK2UsbDevice, &object), 0);
    auto* const usb = static_cast<IZTK2UsbDeviceInterface*> (object);
    EXPECT_EQ (usb->AddRef(), 1u);
    EXPECT_EQ (usb->QueryInterface (kIZTK2UsbDevice, nullptr), -28);
    ASSERT_EQ (d.GetDeviceInterfaceByIndex (0, kIZTK2PcieDevice, &object), 0);
    auto* const pcie = static_cast<IZTK2PcieDeviceInterface*> (object);
    EXPECT_EQ (pcie->AddRef(), 1u);
    scripted.takeCalls();

    scripted.answer (kZTK2SelDeviceRequest, Words{ 0, 0xABCD });
    EXPECT_EQ (usb->ReadReg (4), 0xABCDu);
    EXPECT_EQ (pcie->ReadReg (4), 0xABCDu);
    auto calls = scripted.takeCalls();
    EXPECT_EQ (calls[0].words(), (Words{ 0, 0, 0x10004, 1 }));
    EXPECT_EQ (calls[1].words(), (Words{ 0, 0, 4 }));

    uint32_t values[4] = { 7, 7, 7, 7 };
    EXPECT_EQ (usb->ReadBuffer (4, values, 3), -11); // too short
    EXPECT_EQ (usb->ReadBuffer (4, values, 0x40000000), -28);
    EXPECT_EQ (usb->GetCyfx3Versions (values), -11);
    EXPECT_EQ (values[0], 7u);
    scripted.answer (kZTK2SelDeviceRequest, Words{ 0, 1, 2, 3 });
    EXPECT_EQ (usb->GetCyfx3Versions (values), 0);
    EXPECT_EQ (values[2], 3u);

    const uint32_t block[4] = { 1, 2, 3, 4 };
    scripted.takeCalls();
    EXPECT_EQ (usb->WriteEEPROM (block, block, -1), 0);
    EXPECT_EQ (scripted.takeCalls()[0].words(), (Words{ 0, 15, 1, 2, 3, 4, 1, 2, 3, 4, 0xFFFFFFFF }));
    const std::pair<Words, ZTK2Status> failures[] = { { { uint32_t (-5), 0, 0x23, 0 }, 3 },
                                                      { { uint32_t (-5), 0, 0, 0 }, -5 },
                                                      { {}, -11 } };
    for (const auto& failure : failures)
    {
        scripted.answer (kZTK2SelDeviceRequest, failure.first);
        EXPECT_EQ (pcie->WriteEEPROM (block, block, 0), failure.second);
        EXPECT_EQ (pcie->WriteReg (1, 2), -11);
    }
    EXPECT_EQ (usb->Release(), 0u);
    EXPECT_EQ (pcie->Release(), 0u);
}

TEST_F (DriverCalls, FirewireTransfersAreExact)
{
    setUnit (6);
    IZTK2Driver& d = open();
    void* object = nullptr;
    ASSERT_EQ (d.GetDeviceInterfaceByIndex (0, kIZTK2FirewireDevice, &object), 0);
    auto* const unit = static_cast<IZTK2FirewireDeviceInterface*> (object);
    unit->AddRef();
    scripted.takeCalls();

    scripted.answer (kZTK2SelDeviceRequest, Words{ 0, 0x11223344 });
    uint32_t data = 0;
    EXPECT_EQ (unit->AsyncRead (kUnit, &data, 4), 0);
    EXPECT_EQ (data, 0x11223344u);
    EXPECT_EQ (unit->AsyncRead (kUnit, &data, 3), 0); // the room limits the answer
    EXPECT_EQ (unit->AsyncRead (kUnit, &data, 0xFFFFFFFF), -28);
    EXPECT_EQ (unit->AsyncWrite (kUnit, &data, 0xFFFFFFF0), -28);

    scripted.answer (kZTK2SelDeviceRequest, Words{ 0 });
    EXPECT_EQ (unit->AsyncRead (kUnit, &data, 4), -11);
    scripted.takeCalls();
    EXPECT_EQ (unit->AsyncWrite (kUnit, &data, 4), 0);
    EXPECT_EQ (scripted.takeCalls()[0].words(),
               (Words{ 0, 4, uint32_t (kUnit), uint32_t (kUnit >> 32), 4, 0, 0x11223344 }));
    scripted.answer (kZTK2SelDeviceRequest, Words{});
    EXPECT_EQ (unit->AsyncWrite (kUnit, &data, 4), -11);
    unit->Release();
}
