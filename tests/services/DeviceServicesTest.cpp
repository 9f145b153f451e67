/*
 * Checks what stands between the mixer engine and the driver of the units: an info object that
 * passes calls on, a manager that turns the driver's events into messages, a list that remembers
 * units and their names, and the blinking that identifies a unit. Where a driver is needed, a
 * RecordingDriver plays its part: a test adds units to it, calls the service, and compares the
 * answers or the calls that arrived. Units may come, go or restart in the middle of a test, and
 * the same service object has to follow. Messages arrive only while the message loop runs, so they
 * must be collected before they are compared.
 */
#include "device-info/CZTK2Info.h"
#include "device-info/DriverAccess.h"
#include "engine/services/DeviceList.h"
#include "engine/services/IdentifyDevice.h"
#include "engine/services/ZTDeviceManager.h"
#include "platform/HardwareIdText.h"
#include "platform/ZTFolders.h"
#include "support/PrivateHome.h"
#include "support/RecordingDriver.h"
#include "ZTToolkit.h"

#include <gtest/gtest.h>

namespace
{
// Tests that need a second unit, or one that doesn't exist, count up from this number.
constexpr uint64_t unitId = 0x00A1B2C3;

// Info objects are given back through Release() instead of being deleted, so the pointer below
// needs this as its deleter.
struct InfoRelease
{
    void operator() (CZTK2Info* info) const { info->Release(); }
};
using InfoPointer = std::unique_ptr<CZTK2Info, InfoRelease>;

// Collects the messages in place of the manager's own callback, which is not called from here.
struct Listener : ZTDeviceManager
{
    void actionListenerCallback (const juce::String& message) override { messages.add (message); }

    // Lets the message loop run for 20 ms and hands over what has come since the last call. It has
    // to be called on the message thread.
    juce::StringArray Take()
    {
        juce::MessageManager::getInstance()->runDispatchLoopUntil (20);
        return std::exchange (messages, {});
    }

    juce::StringArray messages;
};

// One info object goes through all three states: no driver, a driver with a unit, and a driver
// that can no longer be opened. It must not need to be made anew for any of them.
TEST (DeviceServices, NeutralAnswersWithoutADriverThenItAppears)
{
    const InfoPointer info (CZTK2Info::GetInstance (true));
    char text[40];
    EXPECT_EQ (info->GetSystemDriverVersion (text), kZTK2ErrNoDriver);
    EXPECT_STREQ (text, "N/A");
    EXPECT_EQ (info->NumUnits(), 0);
    EXPECT_EQ (info->BufferSize(), 512u);
    EXPECT_EQ (info->SetMixerOtherParam (1, 2, 3), kZTK2ErrNoDriver);

    // Constructing it is enough to make it the driver that OpenDevice() finds.
    RecordingDriver driver;
    driver.AddUnit (unitId, 5, 4);
    EXPECT_TRUE (info->OpenDevice());
    EXPECT_EQ (info->NumOnlineUnits(), 1);
    // The card is asked for by its place in the list, while the call below names the unit by its
    // id.
    EXPECT_EQ (info->CardType (0), 7);
    EXPECT_EQ (info->SetMixerOtherParam (unitId, 29, 3), kZTK2OK);
    EXPECT_EQ (driver.calls.back(), (RecordingDriver::Call{ "SetMixerOtherParam", { unitId, 29, 3 } }));

    // The driver object still exists, but nothing can open it now. The count must fall to 0
    // instead of staying at what was last known.
    DriverAccess::SetOpener (nullptr);
    EXPECT_FALSE (info->OpenDevice());
    EXPECT_EQ (info->NumUnits(), 0);
}

/** Dies when it is told something, and is there again with the next call. */
struct RestartingDriver : RecordingDriver
{
    ZTK2Status SetMixerOtherParam (uint64_t, uint32_t, int32_t) override { return kZTK2ErrNoDriver; }
};

TEST (DeviceServices, UnitsOfADriverThatHasStartedAnewComeAnew)
{
    RestartingDriver driver;
    driver.AddUnit (unitId, 5, 4);
    const InfoPointer info (CZTK2Info::GetInstance (false));
    DeviceList devices;
    devices.Init();
    // Updates the list once and gives the number of units with whether the list has changed. Each
    // call is a step of its own, so the order of the checks matters.
    const auto look = [&]
    {
        bool listChanged = false, modeChanged = false;
        devices.UpdateDeviceList (listChanged, modeChanged);
        return std::pair (devices.NumDeviceHwIds(), listChanged);
    };
    // The first look takes the unit in, and its answer doesn't matter here.
    look();
    EXPECT_EQ (look(), std::pair (1, false));

    // This call fails for want of a driver. The list must then be seen empty once before the unit
    // returns: a direct step from one unit to one unit would look like no change at all.
    info->SetMixerOtherParam (unitId, 29, 3);
    EXPECT_EQ (look(), std::pair (0, true)) << "it knows nothing of what was set before";
    EXPECT_EQ (look(), std::pair (1, true));
    EXPECT_EQ (look(), std::pair (1, false));
    devices.Cleanup();
}

TEST (DeviceServices, BandwidthOfOnePlugIn)
{
    const InfoPointer info (CZTK2Info::GetInstance (true));
    // The figures follow the rate only nearly: 1253163 * 44100 / 48000 would be about 1151343,
    // which is 55 more than the second one. So both are pinned exactly.
    EXPECT_EQ (info->AssumedBandwidthPerPlugin (48000), 1253163u);
    EXPECT_EQ (info->AssumedBandwidthPerPlugin (44100), 1151288u);
}

TEST (DeviceServices, FirmwareComparison)
{
    RecordingDriver driver;
    // A reference, so that the versions are set in the driver's own unit and not in a copy.
    auto& unit = driver.AddUnit (unitId, 5, 4).info;
    unit.firmwareVersion = 0x02050001;
    unit.bootLoaderVersion = 0x01000005;
    unit.fpgaRevision = 0x31000010;
    unit.interfaceVersion = 0x01000001;
    const InfoPointer info (CZTK2Info::GetInstance (true));

    // A part with this value is left out of the comparison.
    constexpr uint32_t none = 0xFFFFFFFF;
    // One newer part outweighs an older one, which gives 1. The top byte of the firmware goes
    // before everything: 0x03 against the unit's 0x02 gives 2, and 0x01 gives -2 even beside a
    // much newer boot loader. In the last case only the two highest bits differ, 0xF against 0x3,
    // and the result stays 0.
    const struct
    {
        const char* what;
        uint32_t fpga, firmware, bootLoader, arm;
        int result;
    } cases[] = { { "all the same", 0x31000010, 0x02050001, 0x01000005, 0x01000001, 0 },
                  { "newer boot loader only", none, 0x02050001, 0x01000006, none, 1 },
                  { "older firmware", none, 0x02040001, none, none, -1 },
                  { "older firmware but newer controller", none, 0x02040001, none, 0x01000002, 1 },
                  { "next generation", none, 0x03000000, none, none, 2 },
                  { "last generation", none, 0x01000000, 0x09000000, none, -2 },
                  { "model bits of the FPGA word do not count", 0xF1000010, none, none, none, 0 } };
    for (const auto& c : cases)
        EXPECT_EQ (info->CompareFirmwareVersion (0, { 0, {}, c.fpga, c.firmware, c.bootLoader, 0, c.arm }),
                   c.result)
            << c.what;
}

TEST (DeviceServices, HardwareIdTextsDiffer)
{
    std::set<std::string> texts;
    // The factor puts the number into both 16-bit halves, so 0x123 becomes 0x01230123. A text that
    // dropped either half would still differ here, but one that mixed them badly would give fewer
    // than 4096.
    for (uint64_t id = 0; id < 4096; ++id)
    {
        char text[40];
        FormatHardwareIdText (id * 0x10001, text);
        EXPECT_EQ (std::strlen (text), 23u);
        texts.insert (text);
    }
    EXPECT_EQ (texts.size(), 4096u);
}

TEST (DeviceServices, EventsBecomeMessagesInOrder)
{
    RecordingDriver driver;
    Listener manager;

    // Without a unit the driver stays open, so that its first one is heard of.
    ASSERT_TRUE (manager.Initialize (kDeviceTypePcie));
    EXPECT_TRUE (manager.Take().isEmpty());
    EXPECT_EQ (manager.GetClock(), -1);

    driver.AddUnit (unitId, 5, 4);
    // Adding a unit says nothing by itself; the manager hears of it through this event.
    driver.Notify (1);
    EXPECT_EQ (manager.Take(),
               juce::StringArray ("Bus-mount", "Device-update_clock", "Device-update_locked"));
    EXPECT_EQ (manager.GetClock(), 2);

    EXPECT_TRUE (manager.SetClock (4));
    EXPECT_EQ (manager.GetClock(), 4);
    driver.sampleRate = 1; // another program changed it
    // The new clock must be there right after the event, without a run of the message loop in
    // between.
    driver.Notify (103);
    EXPECT_EQ (manager.GetClock(), 1);
    EXPECT_EQ (manager.GetClockNames().getAllKeys().joinIntoString (","),
               "44.1 kHz,48 kHz,88.2 kHz,96 kHz,176.4 kHz,192 kHz");

    driver.RemoveUnit (unitId);
    // The same event tells of units that come and that go, so the manager has to look for itself
    // which it was.
    driver.Notify (1);
    EXPECT_FALSE (manager.IsDeviceOnline());
    EXPECT_EQ (manager.GetClock(), -1);
}

TEST (DeviceServices, IdentifyingAUnitBlinksItsLightsInOrder)
{
    RecordingDriver driver;
    driver.AddUnit (unitId, 5, 4);
    const InfoPointer info (CZTK2Info::GetInstance (true));
    IdentifyDevice identifier;
    identifier.SetZTK2Info (info.get());
    identifier.Identify (unitId);

    std::vector<uint64_t> modes;
    // The blinking advances only within Do(). 80 ticks of 20 ms give it at least 1.6 seconds for
    // the whole pattern.
    for (int tick = 0; tick < 80; ++tick)
    {
        identifier.Do();
        juce::Thread::sleep (20);
    }
    for (const auto& call : driver.CallsTo ("SetMixerOtherParam"))
        modes.push_back (call.arguments[2]);
    // Nine calls from 80 ticks: a tick that changes nothing sends nothing. The final 0 ends the
    // identification.
    EXPECT_EQ (modes, (std::vector<uint64_t>{ 3, 1, 2, 1, 3, 1, 2, 1, 0 }));
}

TEST (DeviceServices, NoUnitKeepsTheLightsOfAnIdentificationThatIsCutShort)
{
    constexpr uint64_t otherId = unitId + 1;
    RecordingDriver driver;
    driver.AddUnit (unitId, 5, 4);
    driver.AddUnit (otherId, 5, 4);
    const InfoPointer info (CZTK2Info::GetInstance (true));
    IdentifyDevice identifier;
    identifier.SetZTK2Info (info.get());

    // One Do() shortly after the start brings the lights on but leaves the pattern unfinished.
    const auto begin = [&] (uint64_t id)
    {
        identifier.Identify (id);
        juce::Thread::sleep (5);
        identifier.Do();
    };
    begin (unitId);
    // This cuts the first identification short, and the test of the first unit then cuts this one
    // short.
    begin (otherId);
    EXPECT_EQ (identifier.Test (unitId, 1), kZTK2OK);
    EXPECT_NE (identifier.Test (unitId + 2, 1), kZTK2OK) << "no such unit";

    std::map<uint64_t, uint64_t> lights;
    // Later calls replace earlier ones, so what remains is the last mode that each unit was sent.
    for (const auto& call : driver.CallsTo ("SetMixerOtherParam"))
        lights[call.arguments[0]] = call.arguments[2];
    EXPECT_EQ (lights[otherId], 0u);
    EXPECT_EQ (lights[unitId], 1u);
}

TEST (DeviceServices, NamesOfUnitsComeBackAsTheyWereTyped)
{
    const PrivateHome home;
    const juce::File cache =
        juce::File (ZTFolders::preferences()).getChildFile ("ZT Mixer Engine Device Names.cache");
    // The cache is broken before any list reads it. It has to be put aside under another name, and
    // storing must work all the same.
    cache.replaceWithText ("<PROPERTIES><VALUE name=");

    // Names that look like markup must stay text. If the third were parsed and written again, it
    // could come back as the fourth, and the entity in the last one contains itself.
    const char* const names[] = { "K\u00fcche & \"Saal\"", "<b/> left", "<b  c='1'/>", "<b c=\"1\"/>",
                                  "<!DOCTYPE x [<!ENTITY a '-&a;'>]><x>&a;</x>" };
    // A juce::String made from a plain char pointer expects ASCII, so the umlaut needs the UTF-8
    // pointer.
    const auto name = [&] (size_t index) { return juce::String (juce::CharPointer_UTF8 (names[index])); };
    {
        // This list is gone before the second one is made, which therefore has to find the names
        // in the cache.
        DeviceList list;
        list.Init();
        for (size_t i = 0; i < std::size (names); ++i)
            list.SetNameForHwId (unitId + i, name (i));
        list.Cleanup();
    }
    EXPECT_TRUE (juce::File (cache.getFullPathName() + ".bad").existsAsFile());

    DeviceList list;
    list.Init();
    for (size_t i = 0; i < std::size (names); ++i)
        EXPECT_EQ (list.GetNameFromHwId (unitId + i), name (i));
    list.Cleanup();
}
} // namespace
