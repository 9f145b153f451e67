#include "DriverFixture.h"

TEST_F (DriverTest, SystemInformationHasTheRoomsLength)
{
    Program program;
    const Words withRoom = program.words (kZTK2SelGetSystemInfo, {}, 64);
    EXPECT_EQ (withRoom, (Words{ 32, 0, 0x090D0001, 1, 10000, 0, 0, 20 }));
    EXPECT_EQ (program.words (kZTK2SelGetSystemInfo, {}, 32).front(), 28u);
    EXPECT_EQ (program.words (kZTK2SelGetSystemInfo, {}, 28).size(), 7u);
    EXPECT_EQ (program.client->property ("BuildNumber"), "20");
    EXPECT_EQ (program.client->property ("BuildVersionInfo"), "9.13.1 build 20");
}

TEST_F (CorvaneTest, IsOnlineWithFourDSPs)
{
    Program program;
    const auto reply = program.call (kZTK2SelGetDeviceInfo, "\0\0\0\0", 4, 300);
    ASSERT_EQ (reply.size(), 168u);
    ZTK2DeviceInfoReply info;
    std::memcpy (&info, reply.data(), sizeof (info));
    EXPECT_EQ (info.status, 0);
    EXPECT_EQ (info.info.recordSize, 164u);
    EXPECT_EQ (info.info.type, 5);
    EXPECT_EQ (info.info.revision, 1u);
    EXPECT_EQ (info.info.numDSPs, 4u);
    EXPECT_EQ (info.info.hardwareID, kCorvaneID);
    EXPECT_EQ (info.info.fpgaRevision, 0x81090020u);
    EXPECT_STREQ (info.info.name, "Corvane Thunderbolt - VIER");
    EXPECT_EQ (info.info.cardDescriptor, 0x80100410u);
    EXPECT_EQ (info.info.present, 1u);
    EXPECT_EQ (program.words (kZTK2SelGetSystemInfo, {}, 64)[1], 1u);
}
