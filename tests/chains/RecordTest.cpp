#include "FakeDriver.h"
#include "library/PlugInLoad.h"
#include "PlugInFixture.h"

namespace
{
/** What makes a record wrong. */
struct Refusal
{
    const char* name;
    ZTK2Status status;
    std::function<void (ZTK2PluginAllocInfo&)> spoil;
};

const Refusal refusals[] = {
    { "nothing", 0, [] (auto&) {} },
    { "short record", -8, [] (auto& info) { info.recordSize = 2743; } },
    { "shortest record", 0, [] (auto& info) { info.recordSize = 2744; } },
    { "too many blocks", -35, [] (auto& info) { info.numBlocks = 129; } },
    { "too many resources", -36, [] (auto& info) { info.numResources = 49; } },
    { "too many regions", -37, [] (auto& info) { info.numReadbackRegions = 33; } },
    { "empty block", -34, [] (auto& info) { info.blocks[1].length = 0; } },
    { "two timed blocks", -34, [] (auto& info) { info.blocks[0].flags = info.blocks[1].flags = 8; } },
    { "long timed block", -34,
      [] (auto& info) {
          info.blocks[1] = { 1, 56, 8, 8 };
      } },
    { "longest timed block", 0,
      [] (auto& info) {
          info.blocks[1] = { 1, 55, 8, 8 };
      } },
    { "side chain without a block", -40, [] (auto& info) { info.numSideChainInputs = 1; } },
    { "empty region", -37, [] (auto& info) { info.numReadbackRegions = 1; } },
    { "region behind its block", -28,
      [] (auto& info)
      {
          info.numReadbackRegions = 1;
          info.readbackRegions[0] = { 30, 3 };
      } },
    { "insert without its strip", -107,
      [] (auto& info)
      {
          info.flags = ZTK2_AF_SYNCH_PLUGIN;
          info.insertKind = 1;
      } },
    { "insert with too many blocks", -35,
      [] (auto& info)
      {
          info.flags = ZTK2_AF_SYNCH_PLUGIN | ZTK2_AF_INTEGRATED_PREAMP;
          info.insertKind = 1;
          info.numBlocks = 126;
      } },
    { "placed member of a chain", -8,
      [] (auto& info)
      {
          info.flags = ZTK2_AF_SYNCH_PLUGIN;
          info.blocks[0].location = 4;
      } },
    { "no delay group", 0,
      [] (auto& info)
      {
          info.flags = ZTK2_AF_SYNCH_PLUGIN;
          info.delayCompGroup = uint32_t (-1);
      } },
    { "unknown delay group", -8,
      [] (auto& info)
      {
          info.flags = ZTK2_AF_SYNCH_PLUGIN;
          info.delayCompGroup = 32;
      } },
};
} // namespace

TEST (RecordTest, WhatCannotWorkIsRefused)
{
    for (const Refusal& refusal : refusals)
    {
        auto info = effect ({ 32, 16 });
        refusal.spoil (info);
        ZTK2Status status = 1;
        const PlugInPtr plugIn (CreateZTK2PlugIn2 (7, &info, &status));
        EXPECT_EQ (status, refusal.status) << refusal.name;
        EXPECT_EQ (plugIn != nullptr, refusal.status == 0) << refusal.name;
    }
}

TEST (RecordTest, OnlyPlugInsAreMade)
{
    const auto info = effect();
    for (uint32_t kind = 0; kind < 10; ++kind)
    {
        const bool isPlugIn = kind == 2 || kind == 3 || kind == 4 || kind == 7;
        ZTK2Status status = 1;
        const PlugInPtr plugIn (CreateZTK2PlugIn2 (kind, &info, &status));
        EXPECT_EQ (status, isPlugIn ? 0 : -10);
        EXPECT_EQ (plugIn != nullptr, isPlugIn);
    }
    const PlugInPtr unbound (CreateZTK2PlugIn (7, nullptr));
    int32_t value = 0;
    EXPECT_EQ (unbound->GetIntVar (0, &value), kZTK2ErrNotAllocated);
    EXPECT_EQ (unbound->Deallocate(), kZTK2ErrNotAllocated);
    EXPECT_EQ (unbound->Process (nullptr, nullptr, 64, 0, nullptr), kZTK2ErrNotAllocated);
    EXPECT_EQ (unbound->Driver(), nullptr);
}

TEST (RecordTest, FirstValueWrittenIsCaptured)
{
    const auto plugIn = makePlugIn (effect());
    EXPECT_EQ (plugIn->GetCapturedCoefs(), nullptr);
    plugIn->EnableCoefCapture (1);
    const int32_t array[] = { 7, 8, 9 };
    plugIn->SetIntArray (20, array, 3, 1, 0);
    plugIn->SetIntVar (10, 5, 0);
    plugIn->SetIntVar (10, 6, 0);
    plugIn->SetIntVar (999, 1, 0); // also what cannot be set
    plugIn->EnableCoefCapture (0);
    plugIn->SetIntVar (11, 5, 0);
    const std::unique_ptr<uint32_t, decltype (&std::free)> words (plugIn->GetCapturedCoefs(), &std::free);
    ASSERT_NE (words, nullptr);
    EXPECT_EQ (Words (words.get(), words.get() + 11), (Words{ 5, 10, 5, 20, 7, 20, 8, 20, 9, 999, 1 }));
}

TEST (LoadTest, TransportAndMixerCostTheirShare)
{
    EXPECT_EQ (PlugInLoad::ofTransport (1, 4, 44100), 110);
    EXPECT_EQ (PlugInLoad::ofTransport (3, 2, 96000), 243);

    struct Case
    {
        PlugInLoad::ConsoleInsert insert;
        int32_t load;
    };
    for (const Case& test : { Case{ { 44100, 7, false, false, false, false }, 123 },
                              Case{ { 44100, 7, false, true, false, true }, 195 },
                              Case{ { 48000, 7, true, true, false, false }, 132 },
                              Case{ { 192000, 4, false, false, false, true }, 296 },
                              Case{ { 44100, 5, true, false, true, false }, -15 } })
        EXPECT_EQ (PlugInLoad::ofConsoleInsert (test.insert), test.load);
}

// ---- an insert in the mixer of a unit ----

TEST (InsertTest, ADozenOfAKindAsksForLittleMoreThanOne)
{
    const PrivateHome home;
    FakeDriver driver;
    const struct
    {
        PluginResourceHeader header{ kPluginResourceMagicHost, 42, kResourceCode, 1, 0, 8, 2 };
        uint32_t words[2] = {};
    } resource;
    Words buffer (16);
    const auto address = reinterpret_cast<uint64_t> (buffer.data());
    driver.answer (kZTK2SelAllocateSharedDMABuffer, Words{ uint32_t (address), uint32_t (address >> 32) });

    auto info = effect ({ 40 });
    info.flags = ZTK2_AF_SYNCH_PLUGIN | ZTK2_AF_INTEGRATED_PREAMP;
    info.insertKind = 1;
    info.hardwareID = 5;
    info.numResources = 1;
    info.resources[0] = reinterpret_cast<uint64_t> (&resource);
    std::vector<PlugInPtr> inserts;
    for (int i = 0; i < 12; ++i)
    {
        inserts.push_back (makePlugIn (info));
        ASSERT_EQ (inserts.back()->Allocate (nullptr, "Host", 44100, 64, 2, 2), 0);
    }
    std::map<uint32_t, int> counts;
    const auto countAgain = [&]
    {
        counts.clear();
        for (const auto& call : driver.takeCalls())
            ++counts[call.selector];
    };
    countAgain();
    EXPECT_EQ (counts[kZTK2SelAllocatePlugin], 12);
    EXPECT_EQ (counts[kZTK2SelRegisterSharedResourceDMA], 1);
    EXPECT_EQ (counts[kZTK2SelGetMixerParam], 1);

    auto* const shared = static_cast<IZTK2Driver*> (OpenZTK2Driver ("Host", 1));
    ASSERT_NE (shared, nullptr);
    shared->SetMixerBusEnable (5, 0, 0);
    EXPECT_EQ (inserts[0]->AdjustLoad (100), 0);
    countAgain();
    EXPECT_EQ (counts[kZTK2SelGetMixerParam], 1) << "there are others now";

    GatherZTK2MixerSettings (1);
    inserts.clear();
    countAgain();
    EXPECT_EQ (counts[kZTK2SelFreePlugin], 0) << "they leave together";
    GatherZTK2MixerSettings (0);
    ZTK2SystemInfo system{};
    shared->GetSystemInfo (&system, sizeof (system));
    countAgain();
    EXPECT_EQ (counts[kZTK2SelFreePlugin], 12);
    shared->Release();
}

TEST (InsertTest, StripDelaysShorterInserts)
{
    const PrivateHome home;
    FakeDriver driver;
    auto* const shared = static_cast<IZTK2Driver*> (OpenZTK2Driver ("Host", 1));
    ASSERT_NE (shared, nullptr);
    shared->SetMaximumDelayComp (300);

    auto info = effect ({ 40 });
    info.flags = ZTK2_AF_SYNCH_PLUGIN | ZTK2_AF_INTEGRATED_PREAMP;
    info.insertKind = 1;
    info.hardwareID = 5;
    info.synchInput1 = 3;
    info.latency = 100;
    const auto plugIn = makePlugIn (info);
    ASSERT_EQ (plugIn->Allocate (nullptr, "Host", 44100, 64, 2, 2), 0);
    ASSERT_EQ (driver.records.size(), 2u);
    const auto& member = driver.records[0];
    EXPECT_EQ (driver.records[1].latency, 100u);
    EXPECT_EQ (member.numBlocks, 5u);
    for (uint32_t b = 1; b < 5; ++b)
        EXPECT_EQ (member.blocks[b].location, (Words{ 14, 15, 6, 7 }[b - 1]));
    EXPECT_EQ (plugIn->DelayCompIsOverloaded(), 0u);

    // Audio stays in the mixer; the DSP starts with the first call.
    Exchange exchange (64);
    ASSERT_EQ (exchange.process (*plugIn, 1), 0);
    EXPECT_EQ (driver.processed.back().request[7], 0u);
    EXPECT_EQ (driver.count (kZTK2SelPluginEnableSynchProcessing), 1);

    auto& instance = static_cast<CZTK2PlugIn&> (*plugIn);
    const auto word = [&instance] (uint32_t offset)
    {
        uint32_t value = 0;
        EXPECT_EQ (instance.Parameters().get (1, offset, &value, 1, 1), 0);
        return value;
    };
    EXPECT_EQ (word (5), 512u); // the first power of two with room for 300 and a step
    EXPECT_EQ (word (22), 0x3A924925u);
    driver.messages = { { 0, 10, {}, { 250 } } };
    ZTK2Message messages[4];
    EXPECT_EQ (plugIn->ReadMessages (messages, 4), 0);
    EXPECT_EQ (word (8), 150u);
    EXPECT_EQ (instance.ChainSetASIOSend (1, 1), 0);
    EXPECT_EQ (word (4), 4u);
    EXPECT_EQ (word (16), 200u);
    EXPECT_EQ (instance.ChainHasASIOSend (1), 1u);
    EXPECT_EQ (instance.ConfigureSpan (24, 1, 400), 0);
    EXPECT_NE (plugIn->DelayCompIsOverloaded(), 0u);
    shared->Release();
}
