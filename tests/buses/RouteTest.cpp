/*
 * Sets properties on input routes and compares them with the table of a driver that stands in for
 * the real one. A write normally reaches that table at once; in a bulk transfer it is held back
 * until the end but can already be read from the route.
 */
#include "buses/EngineWithUnits.h"
#include "engine/buses/CMxIORoutes.h"
#include "engine/settings/GlobalSettings.h"

#include <gtest/gtest.h>

using namespace DMixer;

class RouteTest : public testing::Test
{
protected:
    CMxBase& route (unsigned index) { return *engine.Root().FindChild (kInputRoute, index); }
    const ZTK2DriverIoRouting& inDriver (unsigned index) const
    {
        return engine.driver.routings[kZTK2Input][index];
    }

    EngineWithUnits engine;
};

TEST_F (RouteTest, ShowsAndWritesTheDriversTable)
{
    ASSERT_GT (engine.Root().NumChildrenOfType (kInputRoute), 3);
    auto& first = route (0);
    // The qualified name calls CMxBase's own version, whatever the mixer's class declares under
    // it.
    auto* offered = engine.Mixer().CMxBase::FindChild (kIORoutesInputs, 0);
    EXPECT_EQ (first.GetString (kPropName), offered->GetString (kPropName));
    EXPECT_EQ (first.GetInt64 (kPropDeviceHwID), EngineWithUnits::firstUnit);
    EXPECT_TRUE (first.GetBool (kPropActive));

    // The driver has room for 31 bytes, and no half characters.
    const auto longName = juce::String::repeatedString (juce::CharPointer_UTF8 ("\xc3\xb6"), 20);
    // Twenty characters of two bytes make 40. Fifteen of them fill 30 bytes, and half of the
    // sixteenth would be needed to reach 31.
    EXPECT_EQ (first.SetString (kPropName, longName), kStatusOk);
    EXPECT_EQ (std::strlen (inDriver (0).name), 30u);
    EXPECT_EQ (first.GetString (kPropName), longName.substring (0, 15));

    // Headphone and cue share one channel type in the driver, so the route reads back as cue.
    first.SetInt (kPropIOType, kIOHeadphone);
    EXPECT_EQ (inDriver (0).channelID >> 8, (unsigned) kChanCue);
    EXPECT_EQ (first.GetInt (kPropIOType), kIOCue);
    // The type sits above the low eight bits. 300 is 256 + 44 and would spill into it, so it is
    // refused and the type stays.
    EXPECT_EQ (first.SetInt (kPropDriverRouteChanIndex, 300), kStatusOutOfRange);
    EXPECT_EQ (inDriver (0).channelID >> 8, (unsigned) kChanCue);

    first.SetInt64 (kPropDeviceHwID, 0);
    EXPECT_FALSE (first.GetBool (kPropActive));
    EXPECT_EQ (GetGlobalSettings()->GetIOMapEntry (0, 1)->hwID, "0");
}

TEST_F (RouteTest, ABulkTransferReachesTheDriverAtItsEnd)
{
    // Setting up may have written routes already, and only calls made during the transfer count.
    engine.driver.ForgetCalls();
    CMxIORoutes::s_BulkTransferMode = true;
    for (unsigned i = 0; i < 3; ++i)
        route (i).SetString (kPropName, "Bulk " + juce::String (i));
    EXPECT_TRUE (engine.driver.CallsTo ("SetDriverIoRoutings").empty());
    EXPECT_EQ (route (1).GetString (kPropName), "Bulk 1");
    CMxIORoutes::FinishBulkIOSettings();
    EXPECT_STREQ (inDriver (2).name, "Bulk 2");
}

TEST_F (RouteTest, ARouteThatTheDriverLacksSaysSo)
{
    // The route objects stay while the driver's table shrinks: reading gives a placeholder and
    // writing fails.
    engine.driver.routings[kZTK2Input].resize (1);
    EXPECT_EQ (route (2).GetString (kPropName), "Not Available");
    EXPECT_EQ (route (2).GetInt (kPropIOType), kIOUnassigned);
    EXPECT_EQ (route (2).SetString (kPropName, "x"), kStatusNotFound);
}
