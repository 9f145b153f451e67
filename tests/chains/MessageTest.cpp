#include "FakeDriver.h"
#include "library/ZTK2Settings.h"
#include "PlugInFixture.h"

namespace
{
/** Exactly what reaches the driver. */
class MessageTest : public testing::Test
{
protected:
    PlugInPtr allocate (const ZTK2PluginAllocInfo& info, uint32_t maxFrames = 64)
    {
        auto plugIn = makePlugIn (info);
        EXPECT_EQ (plugIn->Allocate (nullptr, "Host", 44100, maxFrames, 2, 2), 0);
        EXPECT_EQ (Exchange (0).process (*plugIn, 0), 0); // what every program gets
        driver.processed.clear();
        return plugIn;
    }

    /** The parameters of a call, up to the closing 0. */
    static Words messages (const FakeDriver::Processed& call, size_t sub = 0)
    {
        if (sub >= call.parameters.size())
            return {};
        const Words& area = call.parameters[sub];
        size_t length = 0;
        while (area[length] != 0)
            length += area[length] & 0xFFFF;
        return Words (area.begin(), area.begin() + ptrdiff_t (length));
    }

    PrivateHome home;
    FakeDriver driver;
};

const std::vector<uint32_t> kEightBlocks (8, 64);

ZTK2MemSpec at (uint32_t block, uint32_t offset) { return ZTK2MakeMemSpec (block, offset); }
} // namespace

TEST_F (MessageTest, ChangedWordsGoOutWithTheAudio)
{
    const auto plugIn = allocate (effect (kEightBlocks));
    plugIn->SetIntVar (at (7, 3), 1, 0);
    plugIn->SetIntVar (at (7, 5), 2, 0);
    Exchange exchange (64);
    ASSERT_EQ (exchange.process (*plugIn, 1), 0);
    ASSERT_EQ (driver.processed.size(), 1u);
    EXPECT_EQ (messages (driver.processed[0]), (Words{ 0x00140005, 0x07000003, 1, 1, 2 }));

    // Nothing that has not changed; and what is forced.
    plugIn->SetIntVar (at (7, 3), 1, 0);
    ASSERT_EQ (exchange.process (*plugIn, 1), 0);
    EXPECT_TRUE (driver.processed[1].parameters.empty());
    plugIn->SetFloatVar (at (7, 4), 1.0f, 0);
    plugIn->SetIntVar (at (7, 3), 1, 1);
    ASSERT_EQ (exchange.process (*plugIn, 1), 0);
    EXPECT_EQ (messages (driver.processed[2]), (Words{ 0x00140005, 0x07000003, 0, 1, 0x3F800000 }));
}

TEST_F (MessageTest, MessageReachesOver32Words)
{
    const auto plugIn = allocate (effect ({ 32, 200 }), 512);
    for (const uint32_t offset : { 10u, 42u, 43u, 150u })
        plugIn->SetIntVar (at (1, offset), int32_t (offset), 0);
    plugIn->SendAllParameters();
    EXPECT_EQ (messages (driver.processed.at (0)),
               (Words{ 0x00140005, 0x0100000A, 0x7FFFFFFF, 10, 42, 0x00140004, 0x0100002B, 0, 43, 0x00140004,
                       0x01000096, 0, 150 }));
}

TEST_F (MessageTest, ShortCallsCollectFramesFirst)
{
    const auto plugIn = allocate (effect());
    Exchange most (63), last (1);
    plugIn->SetIntVar (at (0, 20), 5, 0);
    ASSERT_EQ (most.process (*plugIn, 1), 0);
    ASSERT_EQ (last.process (*plugIn, 64), 0);
    ASSERT_EQ (driver.processed.size(), 2u);
    EXPECT_EQ (driver.processed[0].request, (Words{ 9, 0, 77, 0, 0, 1024, 0, 0, 0 }));
    EXPECT_EQ (driver.processed[1].request, (Words{ 9, 0, 77, 0, 0, 1024, 512, 1, 10 }));
    EXPECT_EQ (messages (driver.processed[1]), (Words{ 0x00140004, 20, 0, 5 }));
}

TEST_F (MessageTest, FullAreaGoesOnWhereItStopped)
{
    const auto plugIn = allocate (effect ({ 32, 100 }), 16); // 32 words for each request
    std::vector<int32_t> values (100);
    std::iota (values.begin(), values.end(), 1);
    plugIn->SetIntArray (at (1, 0), values.data(), 100, 1, 0);
    plugIn->SendAllParameters();
    Words sent;
    for (const auto& call : driver.processed)
    {
        const Words words = messages (call);
        EXPECT_LT (words.size(), 32u);
        for (size_t i = 0; i < words.size(); i += words[i] & 0xFFFF)
        {
            EXPECT_EQ (words[i + 1], 0x01000000 + sent.size());
            sent.insert (sent.end(), words.begin() + ptrdiff_t (i) + 3,
                         words.begin() + ptrdiff_t (i + (words[i] & 0xFFFF)));
        }
    }
    EXPECT_EQ (sent, Words (values.begin(), values.end()));
}

TEST_F (MessageTest, MovedInstanceGetsEverythingAgain)
{
    const auto plugIn = allocate (effect (kEightBlocks));
    const int32_t values[] = { 0, 7, 7, 0, 9 };
    plugIn->SetIntArray (at (7, 0), values, 5, 1, 0);
    driver.statuses = { kZTK2ErrRebalanced };
    Exchange exchange (64);
    ASSERT_EQ (exchange.process (*plugIn, 1), 0);
    ASSERT_EQ (driver.processed.size(), 2u);
    EXPECT_EQ (messages (driver.processed[1]), (Words{ 0x00070005, 0, 0x40000000, 2, 2, 0x00070004,
                                                       0x07000001, 7, 7, 0x00070003, 0x07000004, 9 }));

    driver.statuses.assign (10, kZTK2ErrRebalanced);
    EXPECT_EQ (exchange.process (*plugIn, 1), kZTK2ErrRebalanced);
    EXPECT_EQ (driver.processed.size(), 6u);

    driver.statuses.clear();
    EXPECT_EQ (exchange.process (*plugIn, 1), 0);
    EXPECT_EQ (messages (driver.processed.at (6)), messages (driver.processed[1]));
}

TEST_F (MessageTest, LongArraysTakeSeveralRequests)
{
    const auto plugIn = allocate (effect ({ 32, 1500 }));
    const std::vector<int32_t> values (1500, 3);
    plugIn->SetIntArray (at (1, 0), values.data(), 1500, 1, 0);
    driver.statuses = { kZTK2ErrRebalanced };
    Exchange exchange (64);
    ASSERT_EQ (exchange.process (*plugIn, 1), 0);
    ASSERT_EQ (driver.processed.size(), 3u);
    const Words first = messages (driver.processed[1]), second = messages (driver.processed[2]);
    EXPECT_EQ (driver.processed[1].request[7], 0u); // no audio
    EXPECT_EQ (first.size(), 1023u);
    EXPECT_EQ (first[5], 0x00070002u + 1016);
    EXPECT_EQ (second[0], 0x00070002u + 484);
    EXPECT_EQ (second[1], 0x01000000u + 1016);

    // Moved again before it had everything.
    driver.processed.clear();
    driver.statuses = { kZTK2ErrRebalanced, kZTK2ErrRebalanced };
    ASSERT_EQ (exchange.process (*plugIn, 1), 0);
    ASSERT_EQ (driver.processed.size(), 4u);
    EXPECT_EQ (messages (driver.processed[2]), first);
    EXPECT_EQ (messages (driver.processed[3]), second);
}

TEST_F (MessageTest, ExcludedWordsStayUntilTheyMayChangeTogether)
{
    const auto plugIn = allocate (effect (kEightBlocks));
    plugIn->SetIntVar (at (3, 11), 4, 0);
    plugIn->SendAllParameters();
    driver.processed.clear();

    uint32_t counter = 6;
    ASSERT_EQ (plugIn->BeginAtomic (at (3, 10), at (3, 12), &counter), 0);
    EXPECT_EQ (plugIn->SetParameterExclusionRange (at (2, 1), at (2, 2)), kZTK2ErrRangeAlreadySet);
    plugIn->SetIntVar (at (3, 11), 5, 0);
    plugIn->SetIntVar (at (3, 13), 6, 0);
    Exchange exchange (64);
    driver.statuses = { kZTK2ErrRebalanced };
    ASSERT_EQ (exchange.process (*plugIn, 1), 0);
    EXPECT_EQ (messages (driver.processed.at (0)), (Words{ 0x00140004, 0x0300000D, 0, 6 }));
    const Words again = messages (driver.processed.at (1));
    EXPECT_EQ (Words (again.end() - 6, again.end()),
               (Words{ 0x00070003, 0x0300000B, 4, 0x00070003, 0x0300000D, 6 }));

    ASSERT_EQ (plugIn->EndAtomic (at (3, 10), counter), 0);
    ASSERT_EQ (exchange.process (*plugIn, 1), 0);
    EXPECT_EQ (messages (driver.processed.at (2)), (Words{ 0x00140005, 0x0300000A, 0, 7, 5 }));

    EXPECT_EQ (plugIn->SetParameterExclusionRange (at (3, 10), at (4, 12)), kZTK2ErrInvalidRange);
    EXPECT_EQ (plugIn->SetParameterExclusionRange (at (3, 63), at (3, 64)), kZTK2ErrInvalidRange);
    EXPECT_EQ (plugIn->SetParameterExclusionRange (at (3, 5), at (3, 4)), kZTK2ErrInvalidRange);
}

TEST_F (MessageTest, TimedWordsGoWithTheirTick)
{
    auto info = effect ({ 32, 40 });
    info.blocks[1].flags = 8;
    const auto plugIn = allocate (info, 256);
    EXPECT_EQ (plugIn->SetTimedIntVar (at (1, 2), 5, 256, 0), kZTK2ErrInvalidParameter);
    EXPECT_EQ (plugIn->SetTimedIntVar (at (0, 20), 5, 0, 0), kZTK2ErrInvalidParameter);
    EXPECT_EQ (plugIn->SetTimedIntVar (at (1, 2), 5, 100, 0), 0);
    EXPECT_EQ (plugIn->SetTimedIntVar (at (1, 4), 6, 130, 0), 0);
    EXPECT_EQ (plugIn->SetTimedIntVar (at (1, 2), 7, 255, 0), 0);
    EXPECT_EQ (plugIn->SetIntVar (at (1, 0), 8, 0), 0);
    Exchange some (140), rest (116);
    const auto timed = [this] (uint32_t tick)
    {
        const uint32_t* const words = driver.input (0) + 128 * tick + 66;
        return Words (words, words + 4);
    };
    ASSERT_EQ (some.process (*plugIn, 1), 0); // two ticks and a bit
    EXPECT_EQ (timed (0), (Words{ 0x00140004, 0x01000000, 0, 8 }));
    EXPECT_EQ (timed (1), (Words{ 0x00140004, 0x01000002, 0, 5 }));
    ASSERT_EQ (rest.process (*plugIn, 1), 0);
    EXPECT_EQ (timed (2), (Words{ 0x00140004, 0x01000004, 0, 6 }));
    EXPECT_EQ (timed (3), (Words{ 0x00140004, 0x01000002, 0, 7 }));
    int32_t value = 0;
    EXPECT_EQ (plugIn->GetIntVar (at (1, 2), &value), 0);
    EXPECT_EQ (value, 7);
}

TEST_F (MessageTest, MembersOfAChainKnowTheirPlaces)
{
    auto second = effect ({ 32, 16 });
    second.pluginID = 88;
    second.latency = 20;
    auto first = effect();
    first.next = reinterpret_cast<uint64_t> (&second);
    first.latency = 10;
    const auto plugIn = makePlugIn (first);
    const uint32_t loads[] = { 1000, 2000 };
    ASSERT_EQ (plugIn->Allocate (loads, "Host", 44100, 64, 2, 2), 0);

    ASSERT_EQ (driver.records.size(), 3u); // the members, then the head
    const auto& head = driver.records[2];
    EXPECT_EQ (head.chainID, 6);
    EXPECT_EQ (head.blocks[0].length, 10u);
    EXPECT_EQ (head.load, (2 * 23 + 87) * 1u);
    EXPECT_EQ (driver.records[0].blocks[0].location, 6u);
    EXPECT_EQ (driver.records[1].blocks[0].location, 8u);
    EXPECT_EQ (driver.records[1].load, 2000u);
    EXPECT_EQ (driver.records[1].firstBlock, 2u);

    ASSERT_EQ (plugIn->SendAllParameters(), 0);
    EXPECT_EQ (messages (driver.processed.at (0), 0),
               (Words{ 0x00140009, 0, 0xAC, 0x40000000, 2, 2, 2, 77, 88 }));
    EXPECT_EQ (messages (driver.processed.at (0), 2), (Words{ 0x00140006, 0, 0, 0x40000000, 2, 2 }));
}

TEST_F (MessageTest, SettingsChooseLoadAndDSPs)
{
    ZTK2Settings::Set ("AssumeMaxLoad", 1);
    ZTK2Settings::Set ("ProcessDSPDisableKeys", 1);
    ZTK2Settings::Set ("DisableDSP02", 1);
    ZTK2Settings::Set ("DisableDSP63", 1);
    auto second = effect ({ 32 }, 700), first = effect ({ 32 }, 600);
    first.next = reinterpret_cast<uint64_t> (&second);
    const auto plugIn = makePlugIn (first);
    const uint32_t loads[] = { 1, 2 };
    ASSERT_EQ (plugIn->Allocate (loads, "Host", 44100, 64, 2, 2), 0);
    EXPECT_EQ (driver.records[0].load, 600u);
    EXPECT_EQ (driver.records[1].load, 700u);
    EXPECT_EQ (driver.records[2].dspMask, 0x7FFFFFFFFFFFFFFBu);
}

TEST_F (MessageTest, ErrorsOfTheDSPHaveTheirStatus)
{
    struct Case
    {
        uint32_t header[4];
        ZTK2Status status;
        int32_t subPlug;
    };
    for (const Case& test :
         { Case{ { 0x80020044, 0x20000, 0, 0xF0010003 }, 5, 3 },
           Case{ { 0x80020044, 0, 0, 0xF0010004 }, 4, 1 }, Case{ { 0x80020044, 0, 0, 0xF0060001 }, -91, 1 },
           Case{ { 0x80020044, 0, 0, 0xF0019999 }, -50, 1 }, Case{ { 0x80020044, 0, 1, 0 }, -50, -1 },
           Case{ { 0xCCCCCCCC, 0, 0, 0 }, -38, -1 } })
    {
        const auto plugIn = makePlugIn (effect());
        plugIn->SetZeroLatency (1);
        ASSERT_EQ (plugIn->Allocate (nullptr, "Host", 44100, 64, 2, 2), 0);
        Exchange exchange (64);
        ASSERT_EQ (exchange.process (*plugIn, 1), 0); // silence comes first
        std::copy (std::begin (test.header), std::end (test.header), driver.tickHeader);
        ASSERT_EQ (exchange.process (*plugIn, 1), 0);
        EXPECT_EQ (exchange.process (*plugIn, 1), test.status) << std::hex << test.header[3];
        EXPECT_EQ (exchange.subPlug, test.subPlug);
        EXPECT_EQ (exchange.out[0], Exchange::Samples (64));
        driver.tickHeader[0] = 0x80020044;
        driver.tickHeader[2] = driver.tickHeader[3] = 0;
        exchange.process (*plugIn, 1);
        EXPECT_EQ (exchange.process (*plugIn, 1), 0); // and the stream goes on
    }
}

TEST_F (MessageTest, NotesAreToldOnce)
{
    const auto plugIn = allocate (effect());
    driver.statuses = { 6, 6, 7, 3, 7 };
    Exchange exchange (64);
    std::vector<ZTK2Status> statuses;
    for (int i = 0; i < 5; ++i)
        statuses.push_back (exchange.process (*plugIn, 1));
    EXPECT_EQ (statuses, (std::vector<ZTK2Status>{ 6, 0, 7, 0, 0 }));
}

TEST_F (MessageTest, FailedAllocationLeavesNothingBehind)
{
    const auto plugIn = makePlugIn (effect());
    const auto attempt = [&] { return plugIn->Allocate (nullptr, "Host", 44100, 64, 2, 2); };
    driver.allocationStatus = kZTK2ErrNotEnoughDSP;
    EXPECT_EQ (attempt(), kZTK2ErrNotEnoughDSP);
    driver.allocationStatus = 0;
    driver.allocationReplySize = 160;
    EXPECT_EQ (attempt(), kZTK2ErrIO);
    driver.allocationReplySize = 304;
    EXPECT_EQ (plugIn->Deallocate(), kZTK2ErrNotAllocated);
    EXPECT_EQ (plugIn->Driver(), nullptr);
    EXPECT_EQ (driver.count (kZTK2SelFreePlugin), 0);

    EXPECT_EQ (attempt(), 0);
    EXPECT_EQ (attempt(), kZTK2ErrAlreadyAllocated);
    EXPECT_EQ (plugIn->Deallocate(), 0);
    EXPECT_EQ (driver.count (kZTK2SelFreePlugin), 1);
}

TEST_F (MessageTest, InstanceThatCannotWorkNeverReachesTheDriver)
{
    struct Case
    {
        ZTK2Status status;
        std::function<void (ZTK2PluginAllocInfo&)> spoil;
    };
    const Case cases[] = {
        { kZTK2ErrInvalidChannelCount, [] (auto& info) { info.numInputs = 33; } },
        { kZTK2ErrInvalidChannelCount, [] (auto& info) { info.numOutputs = 3; } },
        { kZTK2ErrReadbackTooBig,
          [] (auto& info)
          {
              info.numReadbackRegions = 1;
              info.readbackRegions[0] = { ZTK2MakeMemSpec (1, 0), 511 };
          } },
        { kZTK2ErrNoDSPs, [] (auto& info) { info.flags = ZTK2_AF_SYNCH_PLUGIN; } },
        { kZTK2ErrInvalidSharedResource,
          [] (auto& info)
          {
              static const PluginResourceHeader foreign{ 1, 2 };
              info.numResources = 1;
              info.resources[0] = reinterpret_cast<uint64_t> (&foreign);
          } },
    };
    for (const Case& test : cases)
    {
        auto info = effect ({ 32, 600 });
        test.spoil (info);
        EXPECT_EQ (makePlugIn (info)->Allocate (nullptr, "Host", 44100, 64, 40, 40), test.status);
    }
    EXPECT_TRUE (driver.records.empty());
}

TEST_F (MessageTest, RampHasAtLeastOneStep)
{
    const auto plugIn = allocate (effect ({ 32, 16 }));
    const auto ramp = [&]
    {
        Words words (7);
        plugIn->GetIntArray (at (1, 2), reinterpret_cast<int32_t*> (words.data()), 7, 1);
        return words;
    };
    EXPECT_EQ (plugIn->SetRamp (at (1, 2), 16, 4.0, 0.05), 0);
    EXPECT_EQ (ramp(), (Words{ 16, 34, 0x41800000, 0x3AF0F0F1, 0xFFFFFFFF, 0, 0xFFFFFFFF }));
    EXPECT_EQ (plugIn->SetRamp (at (1, 2), 16, 4.0, 0), 0);
    EXPECT_EQ (ramp(), (Words{ 16, 1, 0x41800000, 0x3D800000, 0xFFFFFFFF, 0, 0xFFFFFFFF }));
    EXPECT_EQ (plugIn->SetRamp (at (1, 2), 16, 0, 1), kZTK2ErrInvalidParameter);
}

TEST_F (MessageTest, DelayCompensationStaysInTheLibrary)
{
    const auto plugIn = allocate (effect());
    driver.messages = { { 0, 9, {}, { 1 } }, { 0, 10, {}, { 64 } }, { 0, 9, {}, { 0 } } };
    ZTK2Message messages[4];
    ASSERT_EQ (plugIn->ReadMessages (messages, 4), 2);
    EXPECT_EQ (messages[0].values[0], 1u);
    EXPECT_EQ (messages[1].values[0], 0u);
}
