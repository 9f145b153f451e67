#include "meter/requests/SoftwareUpdate.h"
#include "meter/requests/ZTKSystemLogger.h"
#include "meter/ZTKMeter.h"
#include "panel/StudioDriver.h"

#include <gtest/gtest.h>

namespace
{
struct Profile
{
    explicit Profile (StudioDriver&)
    {
        const auto file =
            juce::File::getSpecialLocation (juce::File::userHomeDirectory).getChildFile ("profile.txt");
        juce::var unused (new juce::DynamicObject);
        const ZTK2InfoRef info;
        ZTKSystemLogger::LogConnectEventProfile (info.get(), event);
        file.replaceWithText ("an older and longer profile\n");
        EXPECT_EQ (ZTKSystemLogger::Log (file.getFullPathName(), info.get(), unused), file.getFullPathName());
        text = file.loadFileAsString();
    }

    bool has (const juce::String& line) const { return text.contains ("\n" + line + "\n"); }

    juce::var event{ new juce::DynamicObject };
    juce::String text;
};

TEST (SystemProfile, WithoutUnitsTheListsAreNull)
{
    StudioDriver driver;
    const Profile profile (driver);
    EXPECT_TRUE (profile.has ("Number of Devices:\t\t\t 0"));
    EXPECT_FALSE (profile.text.contains ("older"));
    EXPECT_NE (profile.event["os_version"].toString(), "Linux") << "support wants to know which";

    juce::StringArray keys;
    for (const auto& property : profile.event.getDynamicObject()->getProperties())
        keys.add (property.name.toString());
    EXPECT_EQ (keys.joinIntoString (" "),
               "software_version timestamp number_of_devices connections_types hardware_ids "
               "device_names os_version cpu ram model_name");
    for (const auto* list : { "connections_types", "hardware_ids", "device_names" })
        EXPECT_TRUE (profile.event[list].isVoid()) << list;
}

TEST (SystemProfile, EachUnitIsDescribedByItsOwnRecord)
{
    struct Silent : StudioDriver
    {
        ZTK2Status GetDeviceInfo (uint32_t unit, ZTK2DeviceInfo* info, uint32_t size) override
        {
            return unit == 1 ? kZTK2ErrInvalidDevice : StudioDriver::GetDeviceInfo (unit, info, size);
        }
    } driver;
    driver.AddUnit (1, 20, 6);
    driver.AddUnit (2, 20, 6);
    driver.AddUnit (3, 40, 3);
    driver.AddUnit (4, 5, 4);
    driver.buses = { StudioDriver::firewireBus (7) };

    const Profile profile (driver);
    EXPECT_EQ (juce::JSON::toString (profile.event["device_names"], true),
               R"(["Corvane r6 - SECH", " ...", " ...", "Corvane - VIER"])");
    EXPECT_EQ (juce::JSON::toString (profile.event["connections_types"], true),
               R"(["Thunderbolt", "Thunderbolt"])");
    EXPECT_EQ (profile.event["hardware_ids"].size(), 4);
    EXPECT_TRUE (profile.has ("Device Type: \t\t\t\t Corvane - VIER with Thunderbolt Option Card"));
    EXPECT_TRUE (profile.has ("\tBus ID:7"));
}

TEST (SoftwareUpdate, OnlyOldSystemsStayWithTheirLine)
{
    using Stats = juce::SystemStats;
    struct Case
    {
        juce::uint32 newest, installed;
        Stats::OperatingSystemType system;
        bool isNewer;
    };
    constexpr juce::uint32 v9130 = 0x090D0000;
    for (const auto& c :
         { Case{ 0, v9130, Stats::Linux, false }, Case{ 0x0A000000, 0, Stats::Linux, false },
           Case{ 151847680, v9130, Stats::Linux, true }, Case{ v9130, v9130, Stats::Linux, false },
           Case{ 0x090D0400, v9130, Stats::MacOSX_10_15, false },
           Case{ 0x090D0500, v9130, Stats::MacOSX_10_15, true },
           Case{ 0x090D0400, v9130, Stats::MacOS_11, true },
           Case{ 0x090D0400, 0x090D0100, Stats::Windows, true } })
        EXPECT_EQ (SoftwareUpdate::isNewer (c.newest, c.installed, c.system), c.isNewer)
            << c.newest << " " << c.system;
}
} // namespace
