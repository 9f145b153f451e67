/*
 * Checks the cache that follows which units are connected and remembers the image each one got
 * last. UpdateCache compares the driver's units with the cache and answers whether anything
 * changed, so the tests change the driver and then call it. The cache has eight places, and a unit
 * that leaves takes its remembered image with it.
 */
#include "meter/firmware/DeviceCache.h"
#include "meter/MeterDriver.h"

#include <gtest/gtest.h>

namespace
{
constexpr ZTK2DeviceType corvane = 5;

/** Units may also be away for a moment. */
struct ShakyDriver : MeterDriver
{
    // No unit here has the id 0, so with "away" at 0 every call goes to the normal driver.
    ZTK2Status GetDeviceInfoForHwID (uint64_t id, ZTK2DeviceInfo* info, uint32_t size) override
    {
        return id == away ? kZTK2ErrDeviceOffline : MeterDriver::GetDeviceInfoForHwID (id, info, size);
    }
    uint64_t away = 0;
};

TEST (DeviceCache, KnowsWhoCameAndWhoWent)
{
    ShakyDriver driver;
    DeviceCache cache;
    EXPECT_FALSE (cache.UpdateCache());
    driver.AddUnit (1, corvane, 4);
    EXPECT_TRUE (cache.UpdateCache());
    EXPECT_FALSE (cache.UpdateCache());

    // The unit is gone from the driver's list, but asking for its id says offline. That must not
    // count as leaving; once the answer changes, the next update reports it.
    driver.away = 1;
    driver.RemoveUnit (1);
    EXPECT_FALSE (cache.UpdateCache()) << "only for a moment";
    driver.away = 0;
    EXPECT_TRUE (cache.UpdateCache());

    for (uint64_t unit = 1; unit <= 8; ++unit)
        driver.AddUnit (unit, corvane, 4);
    EXPECT_TRUE (cache.UpdateCache());
    driver.AddUnit (9, corvane, 4);
    EXPECT_FALSE (cache.UpdateCache()) << "there is no room for a ninth";
    // The places run from 0 to 7, so 8 is refused.
    EXPECT_FALSE (cache.Add (8, {}));
    driver.RemoveUnit (2);
    EXPECT_TRUE (cache.UpdateCache()) << "now it has the place of another one";
}

TEST (DeviceCache, RemembersTheLastImageOfEachUnitUntilThatGoes)
{
    MeterDriver driver;
    driver.AddUnit (1, corvane, 4);
    driver.AddUnit (2, corvane, 4);
    DeviceCache cache;
    FWFirmwareUpdatePlainHeader image{ 1, { 2, 3 }, 4, 5, 6, 7, 8 };
    EXPECT_TRUE (cache.Add (0, image));
    EXPECT_TRUE (cache.AlreadyDidThisUpdate (0, image));
    EXPECT_FALSE (cache.AlreadyDidThisUpdate (1, image));

    auto same = image;
    same.reserved1[0] = same.reserved2 = 99; // no part of what the image is
    EXPECT_TRUE (cache.AlreadyDidThisUpdate (0, same));
    // A difference in any one of these five words makes it another image.
    for (auto word :
         { &FWFirmwareUpdatePlainHeader::magic, &FWFirmwareUpdatePlainHeader::fpgaVersion,
           &FWFirmwareUpdatePlainHeader::firmwareVersion, &FWFirmwareUpdatePlainHeader::bootLoaderVersion,
           &FWFirmwareUpdatePlainHeader::armVersion })
    {
        auto other = image;
        other.*word = 99;
        EXPECT_FALSE (cache.AlreadyDidThisUpdate (0, other));
    }

    driver.RemoveUnit (1);
    // This update must come between leaving and returning. Without it the cache would never see
    // that the unit was away.
    cache.UpdateCache();
    driver.AddUnit (1, corvane, 4);
    EXPECT_FALSE (cache.AlreadyDidThisUpdate (1, image));
}
} // namespace
