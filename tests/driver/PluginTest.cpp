/*
 * Checks how the driver places, runs, moves and frees plug-in instances on a simulated four-DSP
 * card, and what it refuses. The fixture opens a program and sets its session format; the helpers
 * then turn a C++ call into one selector call and unpack the reply. Tests read results in four
 * places: the reply status, the shared audio buffers, the load figures of a DSP and the trace of
 * commands that reached it. Freezing a DSP holds its commands back, so that threads can free,
 * unplug or rotate in the middle of an operation. The resource test needs no card, and the last
 * test brings its own.
 */
#include "driver/system/CResource.h"
#include "DriverFixture.h"
#include <set>

namespace
{
using Words = std::vector<uint32_t>;

// Builds a resource in memory whose header agrees with its size. The payload is functionalSize
// words plus 8 more, so 200 words give a length field of (200 + 8) * 4 = 832 bytes. The filler
// byte 0x11 makes a word read 0x11111111, which lets a test recognise the one byte it changes.
std::vector<uint8_t> resourceImage (uint32_t id, uint16_t type, uint32_t functionalSize, uint8_t version = 0)
{
    PluginResourceHeader header{
        kPluginResourceMagicHost, id, type, version, 0, (functionalSize + 8) * 4, functionalSize
    };
    std::vector<uint8_t> image (sizeof (header) + header.length, 0x11);
    std::memcpy (image.data(), &header, sizeof (header));
    return image;
}

class PluginTest : public CorvaneTest
{
protected:
    // The base class goes first, since the program talks to the driver and card that are set up
    // there. The format has to precede allocations, because an instance is later compared with the
    // format it was allocated under.
    void SetUp() override
    {
        CorvaneTest::SetUp();
        program = std::make_unique<Program>();
        setFormat (44100, 256);
    }

    int32_t setFormat (uint32_t rate, uint32_t blockSize)
    {
        ZTK2SetSessionFormat format{ rate, blockSize, "Host" };
        const auto reply = program->call (kZTK2SelSetSessionFormat, &format, sizeof (format), 4);
        // A refused call gives an empty reply, and copying nothing leaves INT32_MIN here, which
        // cannot be mistaken for a status of 0.
        int32_t status = INT32_MIN;
        std::copy_n (reply.begin(), reply.size(), reinterpret_cast<uint8_t*> (&status));
        return status;
    }

    // Sends the wide record and unpacks the wide reply. An empty reply would leave the structure
    // all zero and so look like status 0 with plug-in 0; the size check is what makes such a
    // refusal visible.
    ZTK2AllocatePluginReply64 allocate (const ZTK2PluginAllocInfo& info)
    {
        ZTK2AllocatePluginReply64 reply{};
        const auto bytes = program->call (kZTK2SelAllocatePlugin, &info, sizeof (info), sizeof (reply));
        EXPECT_EQ (bytes.size(), sizeof (reply));
        std::copy_n (bytes.begin(), bytes.size(), reinterpret_cast<uint8_t*> (&reply));
        return reply;
    }

    // Sends `ticks` blocks to the plug-in and awaits `collect` blocks of answers; the two are
    // independent, so a test can queue audio in one call and fetch it in another. Offsets count
    // words, not bytes. Of the six reply words the first two are kept: the status and the number
    // of ticks collected.
    Words process (uint32_t plugin, uint16_t ticks, uint16_t collect, uint32_t flags = 0,
                   uint32_t inputOffset = 0, uint32_t parameterOffset = 0)
    {
        ZTK2PluginRequest request{};
        request.pluginID = plugin;
        request.process.numTicks = ticks;
        request.process.numTicksToCollect = collect;
        request.process.inputOffset = inputOffset;
        request.process.flags = flags;
        request.process.parameterOffset = parameterOffset;
        Words reply (6);
        const auto bytes = program->call (kZTK2SelProcessPlugin, &request, sizeof (request), 24);
        std::copy_n (bytes.begin(), bytes.size(), reinterpret_cast<uint8_t*> (reply.data()));
        reply.resize (2);
        return reply;
    }

    // Serves the selectors that take a plug-in and at most one argument. The record is nine words
    // long whatever the selector uses, and the rest stay zero.
    int32_t request (uint32_t selector, uint32_t plugin, uint32_t argument = 0)
    {
        Words words (9);
        words[0] = plugin;
        words[1] = argument;
        return program->status (selector, words, 24);
    }

    uint32_t dspOf (uint32_t plugin) { return program->words (kZTK2SelGetPluginInfo, { plugin }, 168)[3]; }
    // Asks for one DSP of unit 0. An idle DSP reports 110 at the fixture's format, which is the
    // base the expected loads are built on.
    uint32_t loadOf (uint32_t dsp) { return program->words (kZTK2SelGetDSPInfo, { 0, dsp, 0 }, 168)[17]; }

    std::unique_ptr<Program> program;
};
} // namespace

TEST_F (PluginTest, AllocatedInstanceHasItsBuffersAndItsPlace)
{
    // Reading the trace also empties it, so this call drops the commands of the start-up and the
    // next reading holds just those of the allocation.
    traceOf (*card);
    const auto reply = allocate (stereoEffect());
    ASSERT_EQ (reply.status, 0);
    EXPECT_EQ (reply.pluginID, 0u);
    EXPECT_EQ (reply.inputLength, 1280u);
    EXPECT_EQ (reply.outputLength, 1280u);
    // The buffers lie in one piece. A ring of 1280 words takes 5120 bytes, so two inputs and two
    // outputs fill 20480 bytes, and the parameters begin right behind them with another 20480
    // bytes before the readback.
    const uint64_t a = reply.inputs[0];
    EXPECT_EQ (reply.inputs[1], a + 5120);
    EXPECT_EQ (reply.outputs[0], a + 10240);
    EXPECT_EQ (reply.outputs[1], a + 15360);
    EXPECT_EQ (reply.parameters, a + 20480);
    EXPECT_EQ (reply.readback, a + 40960);
    EXPECT_EQ (reply.inputs[2], 0u);
    // The upper half of a command word is its code and the lower half its length in words, itself
    // included. This one fills 0x40 words from 0xFFC0 with zero, so the block ends exactly at
    // 0x10000.
    EXPECT_EQ (traceOf (*card), (Trace{ { 0, { 0x00080004, 0x0000FFC0, 0, 0x40 } } }));
    // The idle 110, a surcharge of 44 for the instance and the effect's own 1000 make 1154.
    EXPECT_EQ (loadOf (0), 1154u);
    EXPECT_EQ (request (kZTK2SelFreePlugin, 0), 0);
    EXPECT_EQ (loadOf (0), 110u);
    EXPECT_EQ (request (kZTK2SelFreePlugin, 0), INT32_MIN); // unknown now
}

TEST_F (PluginTest, AudioGoesThroughTheDSP)
{
    const auto reply = allocate (stereoEffect());
    auto* const left = reinterpret_cast<uint32_t*> (reply.inputs[0]);
    auto* const right = reinterpret_cast<uint32_t*> (reply.inputs[1]);
    auto* const parameters = reinterpret_cast<uint32_t*> (reply.parameters);
    // A parameter command of five words, followed by the zero that ends the list. Its address is
    // relative to the plug-in's block, here the very first word.
    const Words standard{ 0x00070005, 0, 0x40000000, 2, 2, 0 };
    std::copy (standard.begin(), standard.end(), parameters);
    for (uint32_t tick = 0; tick < 4; ++tick)
        for (uint32_t i = 0; i < 64; ++i)
        {
            // A tick takes 128 words of the ring, though just 64 of them are samples. The first
            // two words are left for the command that carries the block, so samples start at word
            // 2. Four ticks of 64 make up the session's block of 256.
            left[128 * tick + 2 + i] = 1000 * tick + i;
            right[128 * tick + 2 + i] = 5000 + 1000 * tick + i;
        }
    traceOf (*card);
    EXPECT_EQ (process (reply.pluginID, 4, 0), (Words{ 0, 0 }));
    // Sends nothing new and collects the four ticks queued by the call before.
    EXPECT_EQ (process (reply.pluginID, 0, 4, 0, 0, 1024), (Words{ 3, 4 }));
    for (uint32_t output = 0; output < 2; ++output)
        for (uint32_t tick = 0; tick < 4; ++tick)
        {
            const auto* const block = reinterpret_cast<uint32_t*> (reply.outputs[output]) + 128 * tick;
            // An answer has a header of four words, one more pair than the input, and its length
            // field counts them: 4 + 64 = 68 = 0x44. The third word names the output, so swapped
            // channels would show here. Samples therefore run from word 4 to word 67.
            EXPECT_EQ (Words (block, block + 4), (Words{ 0x80020044, 0, output, 0 }));
            EXPECT_EQ (block[4], 5000 * output + 1000 * tick);
            EXPECT_EQ (block[67], 5000 * output + 1000 * tick + 63);
        }
    const Trace trace = traceOf (*card);
    // One parameter command, then three commands for each of the four ticks: the left input, the
    // right input and the order to process, 13 in all.
    ASSERT_EQ (trace.size(), 1u + 4 * 3);
    // The program wrote address 0 and the DSP receives 0xFFC0, so the driver has turned the offset
    // into the block's real address. The closing zero is not sent.
    EXPECT_EQ (trace[0].second, (Words{ 0x00070005, 0xFFC0, 0x40000000, 2, 2 }));
    EXPECT_EQ (trace[1].second.size(), 66u);
    // The order to process follows both inputs of its tick and carries the address of the
    // plug-in's block in its last word.
    EXPECT_EQ (trace[3].second[0], 0x000B0004u);
    EXPECT_EQ (trace[3].second[3], 0xFFC0u);
}

TEST_F (PluginTest, ProcessRefusesWhatDoesNotFitItsRings)
{
    const auto reply = allocate (stereoEffect());
    struct Case
    {
        uint32_t inputOffset;
        uint16_t ticks;
        int32_t status;
    };
    // A tick needs 128 words of a ring of 1280. Offset 1152 ends exactly at 1280 and passes, while
    // 1153 would end at 1281. 0xFFFFFFFF + 128 would wrap round to 127 in 32 bits and seem to fit,
    // so the sum must not be trusted to that width. Eleven ticks need 1408 words even from offset
    // 0.
    for (const Case& c :
         { Case{ 1280 - 128, 1, 0 }, Case{ 1280 - 127, 1, kZTK2ErrInvalidBufferOffset },
           Case{ 0xFFFFFFFF, 1, kZTK2ErrInvalidBufferOffset }, Case{ 0, 11, kZTK2ErrInvalidBufferOffset } })
        EXPECT_EQ (int32_t (process (reply.pluginID, c.ticks, 0xFFFF, 0, c.inputOffset)[0]), c.status)
            << c.inputOffset;

    auto* const parameters = reinterpret_cast<uint32_t*> (reply.parameters);
    // Each list holds one bad command. The top byte of an address picks the block and the rest is
    // an offset into its 64 words, so 64 is the first offset too far. A fill from 1 with
    // 0xFFFFFFFF words would wrap to an end of 0. Code 0x0009 is one the driver itself uses to
    // move DSP memory, and a program may not send it. The last one claims 65535 words, more than
    // the 5120 of the parameter buffer.
    const std::pair<Words, int32_t> badParameters[] = {
        { { 0x00070003, 0x01000000, 1, 0 }, kZTK2ErrParamMemDesc }, // no such block
        { { 0x00070003, 64, 1, 0 }, kZTK2ErrParamOffset },          // behind its end
        { { 0x00080003, 0, 1, 0 }, kZTK2ErrParamSize },
        { { 0x00080004, 0, 0, 65 }, kZTK2ErrParamOffset }, // fills more than the block has
        { { 0x00080004, 1, 0, 0xFFFFFFFF }, kZTK2ErrParamOffset },
        { { 0x00090003, 0, 1, 0 }, kZTK2ErrInvalidParameter },
        { { 0x0007FFFF, 0, 1, 0 }, kZTK2ErrParamBufferExceeded },
    };
    for (const auto& [words, status] : badParameters)
    {
        std::copy (words.begin(), words.end(), parameters);
        EXPECT_EQ (int32_t (process (reply.pluginID, 1, 0xFFFF)[0]), status) << std::hex << words[0];
    }
}

// A session format that differs from the one at allocation does not stop processing; the call
// answers with a small positive number, 6 for the block size and 7 for the rate. Setting 256 again
// before the second check leaves the rate as the sole difference, and the flag silences the note.
TEST_F (PluginTest, FormatMismatchIsANote)
{
    const auto reply = allocate (stereoEffect());
    EXPECT_EQ (setFormat (44100, 512), 0);
    EXPECT_EQ (process (reply.pluginID, 1, 0xFFFF)[0], 6u);
    EXPECT_EQ (setFormat (48000, 256), 0);
    EXPECT_EQ (process (reply.pluginID, 1, 0xFFFF)[0], 7u);
    EXPECT_EQ (process (reply.pluginID, 1, 0xFFFF, kPluginProcessAnyFormat)[0], 0u);
    EXPECT_EQ (setFormat (44099, 256), kZTK2ErrInvalidSampleRate);
}

// The narrow record carries the same request in a smaller layout and must lead to the same load,
// here 1234 + 44 + 110.
TEST_F (PluginTest, NarrowRecordsPlaceTheSameInstance)
{
    const ZTK2PluginAllocInfo wide = stereoEffect (1234);
    ZTK2PluginAllocInfo32 narrow{};
    narrow.recordSize = sizeof (narrow);
    narrow.numBlocks = 1;
    narrow.blocks[0] = wide.blocks[0];
    // Copies a run of consecutive members at once, which works as long as the wide record keeps
    // them in the order and width of the narrow one's array.
    std::memcpy (narrow.values, &wide.numInputs, sizeof (narrow.values));
    std::memcpy (narrow.moreValues, &wide.synchInput1, sizeof (narrow.moreValues));
    narrow.dspMask = wide.dspMask;
    const auto bytes = program->call (kZTK2SelAllocatePlugin, &narrow, sizeof (narrow), 304);
    ASSERT_EQ (bytes.size(), 304u);
    EXPECT_EQ (loadOf (0), 1234u + 44 + 110);

    ZTK2PluginAllocInfo bad = wide;
    // Neither record has this size, so the call is refused as a whole and returns no bytes. The
    // same holds for one block more than 128 and, below, for a reply buffer too small for the
    // answer.
    bad.recordSize = 2700;
    EXPECT_TRUE (program->call (kZTK2SelAllocatePlugin, &bad, sizeof (bad), 304).empty());
    bad = wide;
    bad.numBlocks = 129;
    EXPECT_TRUE (program->call (kZTK2SelAllocatePlugin, &bad, sizeof (bad), 304).empty());
    EXPECT_TRUE (program->call (kZTK2SelAllocatePlugin, &wide, sizeof (wide), 200).empty());
}

TEST_F (PluginTest, InstancesSpreadOverTheDSPsAndMoveTogetherForALargeOne)
{
    // No DSP has room for the large one until the small ones share a DSP.
    program->status (kZTK2SelSetLoadLimit, { 10000, 1 });
    std::vector<uint32_t> small;
    for (int i = 0; i < 4; ++i)
        small.push_back (allocate (stereoEffect (4000)).pluginID);
    std::set<uint32_t> dsps;
    for (const uint32_t plugin : small)
        dsps.insert (dspOf (plugin));
    EXPECT_EQ (dsps.size(), 4u);

    const auto large = allocate (stereoEffect (8000));
    ASSERT_EQ (large.status, 0);
    EXPECT_TRUE (ZTKernelConsole::contains ("ZTK2System: ...Rebalancing completed.\n"));
    for (const uint32_t plugin : small)
    {
        EXPECT_NE (dspOf (plugin), dspOf (large.pluginID));
        // An instance that was moved learns it once from its next call; the call after that works
        // again. The same pair of checks serves in other tests to tell whether something was
        // moved.
        EXPECT_EQ (int32_t (process (plugin, 1, 0)[0]),
                   kZTK2ErrRebalanced); // parameters are to be sent again
        EXPECT_EQ (process (plugin, 1, 0xFFFF)[0], 0u);
    }
    // The second large one needs a DSP to itself as well, so the four small ones end up in pairs
    // on the remaining two. A third would force all four onto one DSP, at 4 * 4044 + 110 = 16286.
    EXPECT_EQ (allocate (stereoEffect (8000)).status, 0);
    EXPECT_EQ (int32_t (process (small[0], 1, 0)[0]), kZTK2ErrRebalanced);
    EXPECT_EQ (allocate (stereoEffect (8000)).status,
               kZTK2ErrNotEnoughCycles); // a plan that does not fit moves nobody
    EXPECT_EQ (process (small[0], 1, 0xFFFF)[0], 0u);
    // 9890 + 110 is exactly 10000, and the surcharge of 44 takes it over the limit. No
    // rearrangement can help, hence a different error from the one above.
    EXPECT_EQ (allocate (stereoEffect (9890)).status, kZTK2ErrNotEnoughDSP); // not even on an empty DSP
}

// A delay of 0xFFFFFFFF must not wrap to a small buffer size. The second half repeats it without
// channels, so the refusal cannot rest on the audio rings alone.
TEST_F (PluginTest, ADelayBeyondAllMemoryIsRefused)
{
    auto info = stereoEffect();
    info.bufferDelay = 0xFFFFFFFF;
    EXPECT_EQ (allocate (info).status, kZTK2ErrInvalidSize);
    info.numInputs = info.numOutputs = 0; // no channel needs a buffer for it
    info.flags = ZTK2_AF_LIMIT_PARAM_RATE;
    EXPECT_EQ (allocate (info).status, kZTK2ErrInvalidSize);
}

// Two instances of 6000 bring a DSP to 2 * 6044 + 110 = 12198, which the limit in the other tests
// would forbid. Without one they are accepted, and still shared out evenly.
TEST_F (PluginTest, WithoutALimitInstancesSpreadOverFullDSPsToo)
{
    std::vector<uint32_t> numOnDSP (4);
    for (int i = 0; i < 8; ++i)
        ++numOnDSP[dspOf (allocate (stereoEffect (6000)).pluginID)];
    EXPECT_EQ (numOnDSP, (std::vector<uint32_t>{ 2, 2, 2, 2 }));
}

// An allocation arrives while another instance is being freed and still occupies its DSP. DSP 0
// carries 6044 + 3044 + 110 = 9198 and the others 9154, so 3644 more fits nowhere until the
// leaving one is gone; then DSP 0 comes to 6798. The one that stays is bound to DSP 0 and must
// survive the rearrangement.
TEST_F (PluginTest, FreeingAnInstanceCostsNobodyElseHisPlace)
{
    program->status (kZTK2SelSetLoadLimit, { 10000, 1 });
    const auto onDSP = [this] (uint32_t dsp, uint32_t load)
    {
        auto info = stereoEffect (load);
        info.dspMask = 1u << dsp;
        return allocate (info).pluginID;
    };
    const uint32_t leaving = onDSP (0, 6000);
    const uint32_t staying = onDSP (0, 3000);
    for (uint32_t dsp = 1; dsp < 4; ++dsp)
        onDSP (dsp, 9000);

    // The DSP holds on to the one that leaves, and somebody needs its room.
    card->freeze (0, true);
    // The queued tick cannot be consumed while the DSP is frozen, so the free that follows has
    // something to wait for.
    process (leaving, 1, 0);
    std::thread end ([&] { EXPECT_EQ (request (kZTK2SelFreePlugin, leaving), 0); });
    // Gives the free time to get under way, and the thaw comes 200 ms later, so the allocation
    // starts while the DSP is still holding on.
    std::this_thread::sleep_for (std::chrono::milliseconds (100));
    std::thread thaw (
        [this]
        {
            std::this_thread::sleep_for (std::chrono::milliseconds (200));
            card->freeze (0, false);
        });
    EXPECT_EQ (allocate (stereoEffect (3600)).status, 0);
    end.join();
    thaw.join();
    EXPECT_EQ (int32_t (process (staying, 1, 0)[0]), kZTK2ErrRebalanced);
    EXPECT_EQ (process (staying, 1, 0xFFFF)[0], 0u);
}

// A resource that two instances on one DSP use is loaded for the first and unloaded with the last.
TEST_F (PluginTest, SharedResourceIsLoadedOncePerDSP)
{
    const auto image = resourceImage (0x1234, kResourcePM, 200);
    // The image travels through a buffer shared with the driver: ask for one, copy the image to
    // the address returned, then register that address.
    Words buffer{ uint32_t (image.size()) };
    const auto addressBytes = program->call (kZTK2SelAllocateSharedDMABuffer, buffer.data(), 4, 8);
    uint64_t address = 0;
    std::memcpy (&address, addressBytes.data(), 8);
    std::memcpy (reinterpret_cast<void*> (address), image.data(), image.size());
    ZTK2DataBlock block{ 0, uint32_t (image.size()), address };
    const auto status = program->call (kZTK2SelRegisterSharedResourceDMA, &block, sizeof (block), 4);
    EXPECT_EQ (status, std::vector<uint8_t> (4, 0));

    auto info = stereoEffect (100);
    info.numResources = 1;
    info.resources[0] = 0x1234;
    info.dspMask = 1;
    traceOf (*card);
    const auto first = allocate (info);
    ASSERT_EQ (first.status, 0);
    const Trace loaded = traceOf (*card);
    ASSERT_EQ (loaded.size(), 2u);
    // The command consists of two words and the whole image. The image's second word is its id,
    // which is why the id turns up as word 3.
    EXPECT_EQ (loaded[0].second[0], 0x00040000u | (image.size() / 4 + 2));
    EXPECT_EQ (loaded[0].second[3], 0x1234u);

    const auto second = allocate (info);
    EXPECT_EQ (traceOf (*card).size(), 1u); // its own block only
    request (kZTK2SelFreePlugin, first.pluginID);
    // The second instance still needs the resource, so freeing the first sends nothing at all.
    EXPECT_TRUE (traceOf (*card).empty());
    request (kZTK2SelFreePlugin, second.pluginID);
    EXPECT_EQ (traceOf (*card), (Trace{ { 0, { 0x00060003, 0x1234, kResourcePM } } }));

    info.resources[0] = 0x9999;
    EXPECT_EQ (allocate (info).status, kZTK2ErrInvalidSharedResource);
}

// Members are added to the chain first, and allocating the head places them all together. The load
// shows it: 100 + 500 share a single surcharge of 44.
TEST_F (PluginTest, ChainIsOneInstance)
{
    const uint32_t chain = program->words (kZTK2SelAllocateChain, {}, 4)[0];
    auto head = stereoEffect (100, 10);
    head.chainID = int32_t (chain);
    auto member = stereoEffect (500, 32);
    member.chainID = int32_t (chain);
    member.blocks[0].location = 4; // points into the head's block
    member.numBlocks = 2;
    member.blocks[1] = { kResourceDM, 8, 0x00000002, 0 };
    const auto added = program->call (kZTK2SelAddSubPluginToChain, &member, sizeof (member), 4);
    EXPECT_EQ (added, std::vector<uint8_t> (4, 0));
    traceOf (*card);
    const auto reply = allocate (head);
    ASSERT_EQ (reply.status, 0);
    EXPECT_EQ (loadOf (0), 600u + 44 + 110);
    const Trace trace = traceOf (*card);
    ASSERT_EQ (trace.size(), 4u); // three blocks, then where they point
    // The commands that clear the blocks carry the address in word 1, so the expected pointers can
    // be computed wherever the blocks landed.
    const auto block = [&trace] (size_t i) { return trace[i].second[1]; };
    // Pairs of where to write and what to write. Word 4 of the head's block receives the address
    // of the member's first block, and word 2 of that block receives the address of the second.
    EXPECT_EQ (trace[3].second, (Words{ 0x00150005, block (0) + 4, block (1), block (1) + 2, block (2) }));

    member.chainID = 99;
    EXPECT_TRUE (program->call (kZTK2SelAddSubPluginToChain, &member, sizeof (member), 4).empty());
    EXPECT_EQ (request (kZTK2SelFreePlugin, reply.pluginID), 0);
}

TEST_F (PluginTest, UnpluggedUnitFailsItsInstancesAtOnce)
{
    const auto reply = allocate (stereoEffect());
    card->freeze (0, true);
    // Two ticks are left unanswered on a frozen DSP, so there is work that can no longer finish
    // when the unit goes.
    process (reply.pluginID, 2, 0);
    ASSERT_TRUE (host.unplug (kCorvaneID));
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ (int32_t (process (reply.pluginID, 1, 1)[0]), kZTK2ErrUnplugged);
    const auto* const output = reinterpret_cast<uint32_t*> (reply.outputs[0]);
    // The output buffer stays readable after the unit is gone, and the driver marks the missing
    // tick in its header.
    EXPECT_EQ (output[3], 0xF0060001u);
    EXPECT_EQ (request (kZTK2SelFreePlugin, reply.pluginID), 0);
    // Neither the collecting nor the freeing may sit out a timeout for hardware that is not there
    // any more.
    EXPECT_LT (std::chrono::steady_clock::now() - start, std::chrono::milliseconds (500));
    EXPECT_EQ (allocate (stereoEffect()).status, kZTK2ErrNoDSPs);
}

// An instance bound by its mask is skipped by the rotation and is not told to send its parameters
// again; the unbound one moves from DSP 1 to DSP 0 and is told.
TEST_F (PluginTest, RotationLeavesBoundInstancesWhereTheyAre)
{
    auto info = stereoEffect();
    info.dspMask = 1;
    const uint32_t bound = allocate (info).pluginID;
    const uint32_t free = allocate (stereoEffect()).pluginID;
    ASSERT_EQ (dspOf (free), 1u);
    EXPECT_EQ (program->status (kZTK2SelAdjustAllocation, { 0 }), 0);
    EXPECT_EQ (dspOf (bound), 0u);
    EXPECT_EQ (dspOf (free), 0u);
    EXPECT_EQ (process (bound, 1, 0)[0], 0u);
    EXPECT_EQ (int32_t (process (free, 1, 0)[0]), kZTK2ErrRebalanced);
}

TEST_F (PluginTest, ARotationThatDoesNotFitMovesNobody)
{
    program->status (kZTK2SelSetLoadLimit, { 10000, 1 });
    auto info = stereoEffect (6000);
    info.dspMask = 1;
    allocate (info); // stays on the first DSP
    // Bits 0 and 1 allow DSPs 0 and 1. DSP 0 already carries 6154 and 5044 more would make 11198,
    // so the instance starts on DSP 1, and a rotation back to DSP 0 fails for the same sum. The
    // failed plan must leave it undisturbed, which is why the final call returns 0.
    info.dspMask = 3;
    info.load = 5000;
    const uint32_t large = allocate (info).pluginID;
    ASSERT_EQ (dspOf (large), 1u);
    EXPECT_EQ (program->status (kZTK2SelAdjustAllocation, { 0 }), kZTK2ErrNotEnoughCycles);
    EXPECT_EQ (dspOf (large), 1u);
    EXPECT_EQ (process (large, 1, 0)[0], 0u);
}

TEST_F (PluginTest, InstancesAreFoundWhereTheirMemoryWasMovedTo)
{
    // Allocates on DSP 0 with blocks of the given lengths. The first block has no pointer to it;
    // the address of a later one is to be stored at location 0, which costs an extra command to
    // the DSP.
    const auto onFirstDSP = [this] (std::vector<uint32_t> blockLengths)
    {
        auto info = stereoEffect (100);
        info.dspMask = 1;
        info.numBlocks = uint32_t (blockLengths.size());
        for (uint32_t i = 0; i < info.numBlocks; ++i)
            info.blocks[i] = { kResourceDM, blockLengths[i], i == 0 ? kZTK2NoLocation : 0, 0 };
        return allocate (info);
    };
    // Blocks have 0x10000 - 0x1000 = 61440 words to share. Two of 20000 leave 21440, and freeing
    // the first adds a hole of 20000 on the other side of the second. Neither is enough for 30000
    // until the second has moved.
    const auto removed = onFirstDSP ({ 20000 });
    const auto kept = onFirstDSP ({ 20000 });
    request (kZTK2SelFreePlugin, removed.pluginID);
    traceOf (*card);
    ASSERT_EQ (onFirstDSP ({ 30000 }).status, 0); // fits once `kept` has moved into the hole
    const Trace moves = traceOf (*card);
    const auto move = std::find_if (moves.begin(), moves.end(),
                                    [] (const auto& entry) { return entry.second[0] == 0x00090004; });
    ASSERT_NE (move, moves.end());

    EXPECT_EQ (process (kept.pluginID, 1, 0)[0], 0u);
    // Word 2 of the move command is the new address, and the next order to process must name it in
    // word 3. The program itself notices nothing, since its call returns 0.
    EXPECT_EQ (traceOf (*card).back().second[3], move->second[2]);

    // What did not fit after all is not among those that learn where their blocks are.
    request (kZTK2SelFreePlugin, kept.pluginID);
    traceOf (*card);
    // 65536 - 4096 - 30000 = 31440 words remain, and the request asks for 25000 + 6440, the same
    // sum. It takes two blocks because a single one would need no pointer command, and it is the
    // absence of code 0x0015 that is checked.
    const uint32_t room = 0x10000 - 0x1000 - 30000;
    EXPECT_EQ (onFirstDSP ({ 25000, room - 25000 }).status, kZTK2ErrNotEnoughDSPMem);
    for (const auto& entry : traceOf (*card))
        EXPECT_NE (entry.second[0] >> 16, 0x15u);
}

/** What lies on a DSP is one stream of commands: what one program spoils there, all would hear. */
TEST_F (PluginTest, ADSPThatLostItsPlaceStartsAfreshAndTheOthersPlayOn)
{
    auto info = stereoEffect();
    info.dspMask = 1;
    const auto spoiler = allocate (info), neighbour = allocate (info);
    card->freeze (0, true);
    EXPECT_EQ (process (spoiler.pluginID, 1, 0)[0], 0u);
    // Offset 64 fits the ring, since 64 + 128 = 192, but it straddles two ticks. The refusal must
    // not harm the queue: the following call at 128 is accepted.
    EXPECT_EQ (int32_t (process (spoiler.pluginID, 1, 0, 0, 64)[0]), kZTK2ErrInvalidBufferOffset);
    EXPECT_EQ (process (spoiler.pluginID, 1, 0, 0, 128)[0], 0u);

    *reinterpret_cast<uint32_t*> (spoiler.inputs[0]) = 0x3F800000; // a sample in place of the command
    process (neighbour.pluginID, 1, 0);
    card->freeze (0, false);
    const auto fault = int32_t (process (neighbour.pluginID, 0, 1)[0]);
    EXPECT_TRUE (fault == kZTK2ErrStreamCorrupt || fault == kZTK2ErrBusOperation)
        << fault << ": it may be found while the answer is awaited, or before";

    const auto* const output = reinterpret_cast<uint32_t*> (neighbour.outputs[0]);
    // A new value in each round proves that the answer belongs to this round and is not left over
    // from an earlier one.
    for (uint32_t round = 1; round < 4; ++round)
    {
        reinterpret_cast<uint32_t*> (neighbour.inputs[0])[2] = round;
        EXPECT_EQ (process (neighbour.pluginID, 1, 0), (Words{ 0, 0 }));
        EXPECT_EQ (process (neighbour.pluginID, 0, 1), (Words{ 3, 1 }));
        EXPECT_EQ (output[4], round);
    }
    const Trace trace = traceOf (*card);
    // The restarted DSP has lost more than its plug-ins, so the mixer's levels have to be sent to
    // it again.
    EXPECT_TRUE (std::any_of (trace.begin(), trace.end(),
                              [] (const auto& entry)
                              { return entry.second[0] == 0x001D0004; })); // the mixer's levels
}

// An instance with no outputs shares a DSP with one that has them. It is processed first but
// collected last, so an answer credited to the wrong instance would show up as a missing tick or a
// stale value. Its own ticks still count as collected.
TEST_F (PluginTest, APlugInWithoutOutputsTakesNobodysAnswers)
{
    auto info = stereoEffect();
    info.dspMask = 1;
    const auto neighbour = allocate (info);
    info.numOutputs = 0;
    const auto meter = allocate (info);
    ASSERT_EQ (meter.status, 0);
    const auto* const output = reinterpret_cast<uint32_t*> (neighbour.outputs[0]);
    for (uint32_t round = 1; round < 4; ++round)
    {
        reinterpret_cast<uint32_t*> (neighbour.inputs[0])[2] = round;
        EXPECT_EQ (process (meter.pluginID, 1, 0), (Words{ 0, 0 }));
        EXPECT_EQ (process (neighbour.pluginID, 1, 0), (Words{ 0, 0 }));
        EXPECT_EQ (process (neighbour.pluginID, 0, 1), (Words{ 3, 1 }));
        EXPECT_EQ (process (meter.pluginID, 0, 1), (Words{ 3, 1 }));
        EXPECT_EQ (output[4], round);
    }
}

/** Somebody takes a unit out of the choice for new plug-ins while others are being moved: those that run keep a place. */
TEST_F (PluginTest, AUnitThatIsSwitchedOffDuringARebalanceCostsNobodyHisPlace)
{
    std::vector<uint32_t> plugins;
    for (int i = 0; i < 8; ++i)
        plugins.push_back (allocate (stereoEffect()).pluginID);
    std::atomic<bool> done{ false };
    std::thread mover (
        [&done]
        {
            // Each thread opens a program of its own, so rotation and switching reach the driver
            // as calls from separate clients.
            Program other;
            while (! done)
                other.status (kZTK2SelAdjustAllocation, { 0 });
        });
    Program third;
    for (uint32_t i = 0; i < 200; ++i)
        EXPECT_EQ (third.status (kZTK2SelSetAllocationEnabled, { 0, i % 2 }), 0);
    done = true;
    // The rotation must have ended before the checks. A move after the first call below would make
    // the second one report it too.
    mover.join();
    for (const uint32_t plugin : plugins)
    {
        process (plugin, 1, 0); // tells that it was moved
        EXPECT_EQ (process (plugin, 1, 0)[0], 0u);
    }
}

// Sixteen ticks are outstanding when the instance is freed. A wait for each would add up to 16 *
// 1.65 = 26.4 s, so staying under 8 s shows that the driver gives up on the DSP and not on one
// tick at a time.
TEST_F (PluginTest, ADSPThatStandsStillIsWaitedForOnce)
{
    setFormat (44100, 1024);
    const auto reply = allocate (stereoEffect());
    card->freeze (0, true);
    for (int call = 0; call < 16; ++call)
        EXPECT_EQ (process (reply.pluginID, 1, 0)[0], 0u);
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ (request (kZTK2SelFreePlugin, reply.pluginID), 0);
    EXPECT_LT (std::chrono::steady_clock::now() - start, std::chrono::seconds (8)); // not 16 times 1.65 s
}

// The first allocation may spend time finding out that DSP 0 does not answer, and then goes
// elsewhere. The next six together get one second, so the finding has to be remembered.
TEST_F (PluginTest, ADSPThatStandsStillIsAvoidedUntilItGoesOn)
{
    auto info = stereoEffect();
    info.numBlocks = 2; // the DSP has to take note of the second one
    info.blocks[1] = { kResourceDM, 64, 0, 0 };
    card->freeze (0, true);
    auto start = std::chrono::steady_clock::now();
    const auto first = allocate (info);
    EXPECT_LT (std::chrono::steady_clock::now() - start, std::chrono::seconds (4)); // a busy one has six
    EXPECT_EQ (first.status, 0);
    EXPECT_NE (dspOf (first.pluginID), 0u);
    start = std::chrono::steady_clock::now();
    for (int i = 0; i < 6; ++i)
        EXPECT_NE (dspOf (allocate (info).pluginID), 0u);
    EXPECT_LT (std::chrono::steady_clock::now() - start, std::chrono::seconds (1));

    card->freeze (0, false);
    // Now nothing but DSP 0 will do, and the loop tries up to 50 times, 20 ms apart, until an
    // allocation lands there.
    info.dspMask = 1;
    uint32_t dsp = 1;
    for (int i = 0; i < 50 && dsp != 0; ++i) // it first takes what has waited
    {
        std::this_thread::sleep_for (std::chrono::milliseconds (20));
        dsp = dspOf (allocate (info).pluginID);
    }
    EXPECT_EQ (dsp, 0u);
}

TEST_F (PluginTest, AUnitPulledOutWhileItIsLoadedLeavesThePluginToAnother)
{
    // The second unit is there before the first is pulled, so the interrupted allocation has
    // somewhere to go and the program sees an ordinary success.
    ASSERT_NE (host.plug (CardModel::corvane(), 0x8100), nullptr);
    auto info = stereoEffect();
    info.numBlocks = 2; // the DSP has to take note of the second one
    info.blocks[1] = { kResourceDM, 64, 0, 0 };
    card->freeze (0, true);
    std::thread pull (
        [this]
        {
            std::this_thread::sleep_for (std::chrono::milliseconds (100));
            EXPECT_TRUE (host.unplug (kCorvaneID));
        });
    const auto reply = allocate (info);
    pull.join();
    EXPECT_EQ (reply.status, 0);
    EXPECT_EQ (process (reply.pluginID, 1, 0)[0], 0u);
}

// One allocation hangs on a frozen DSP while another program sets formats, reads figures and
// changes the mixer. Those calls can return just if the driver does not keep the others out while
// it waits.
TEST_F (PluginTest, NobodyElseWaitsForADSPThatIsBeingLoaded)
{
    auto info = stereoEffect();
    info.numBlocks = 2; // the DSP has to take note of the second one
    info.blocks[1] = { kResourceDM, 64, 0, 0 };
    info.dspMask = 1;
    card->freeze (0, true);
    std::atomic<bool> isLoaded{ false };
    std::thread loading (
        [&]
        {
            while (allocate (info).status != 0) // on a slow machine it seems to hang
                std::this_thread::sleep_for (std::chrono::milliseconds (10));
            isLoaded = true;
        });
    std::this_thread::sleep_for (std::chrono::milliseconds (100));

    Program other;
    std::vector<uint32_t> level{ uint32_t (kCorvaneID), 0, 5, 1, 0, 0, 0xFFFF };
    level.resize (34);
    const ZTK2SetSessionFormat format{ 48000, 64, "Vidurev" };
    EXPECT_EQ (other.call (kZTK2SelSetSessionFormat, &format, sizeof (format), 4),
               std::vector<uint8_t> (4, 0));
    EXPECT_EQ (other.words (kZTK2SelGetSystemInfo, {}, 64)[3], 2u);
    for (uint32_t dsp = 0; dsp < 4; ++dsp)
        EXPECT_EQ (other.words (kZTK2SelGetDSPInfo, { 0, dsp, 1 }, 168)[17], 119u);
    EXPECT_EQ (other.status (kZTK2SelSetMixerBusParam, level), 0);
    EXPECT_EQ (other.status (kZTK2SelSetAudioAdditionalLatency, { 1, 2 }), 0); // tells everybody
    // A unit that arrives now is a second party that waits, and the mixer call after it must still
    // get through.
    std::thread arriving ([this] { EXPECT_NE (host.plug (CardModel::corvane(), 0x8100), nullptr); });
    std::this_thread::sleep_for (std::chrono::milliseconds (100)); // its DSPs have to wait
    EXPECT_EQ (other.status (kZTK2SelSetMixerBusParam, level), 0);
    // Confirms that the calls above returned while the loading was still under way; had it
    // finished, they would have proved nothing.
    EXPECT_FALSE (isLoaded);
    card->freeze (0, false);
    loading.join();
    arriving.join();
}

TEST_F (PluginTest, AProgramThatDiesWhileItAllocatesLeavesNothingBehind)
{
    // Stands in for a program's address space and counts its mappings, so that the test can see
    // when buffers were mapped and whether they were all unmapped in the end. Counting up first
    // makes the first address 0x1000, not null.
    struct DyingTask final : IOTask
    {
        std::atomic<int> numMapped{ 0 };
        uint64_t mapBuffer (int, uint64_t) override { return 0x1000u * uint32_t (++numMapped); }
        void unmapBuffer (uint64_t, uint64_t) override { --numMapped; }
        bool notify (const ZTUserClientNotification&) override { return false; }
    };
    const auto image = resourceImage (0x77, kResourcePM, 200);
    // Registered by the fixture's program, which lives on, so the resource itself does not vanish
    // with the dying client.
    program->call (kZTK2SelRegisterSharedResource, image.data(), image.size(), 4);
    auto info = stereoEffect();
    info.numResources = 1;
    info.resources[0] = 0x77;
    info.dspMask = 1;

    const auto task = std::make_shared<DyingTask>();
    auto client = IOUserClient::create (*host.systemDevice(), task);
    const auto call = [&client] (uint32_t selector, const void* input, size_t size, size_t capacity)
    {
        std::vector<uint8_t> output (capacity);
        client->callMethod (selector, input, size, output.data(), capacity);
    };
    const ZTK2SetSessionFormat format{ 44100, 256, "Host" };
    call (kZTK2SelOpen, nullptr, 0, 0);
    call (kZTK2SelSetSessionFormat, &format, sizeof (format), 4);

    card->freeze (0, true); // the DSP answers late, and the program is gone by then
    std::thread allocation ([&] { call (kZTK2SelAllocatePlugin, &info, sizeof (info), 304); });
    // A first mapping shows that the allocation is under way, and the frozen DSP keeps it from
    // finishing. The death then falls into the middle of it.
    while (task->numMapped == 0)
        std::this_thread::yield();
    std::thread death ([&] { client->clientDied(); });
    std::this_thread::sleep_for (std::chrono::milliseconds (50));
    card->freeze (0, false);
    allocation.join();
    death.join();
    // Whichever thread finishes last, the mappings are gone and the load is back to that of an
    // idle DSP.
    EXPECT_EQ (task->numMapped, 0);
    EXPECT_EQ (loadOf (0), 110u);
}

TEST_F (PluginTest, AllocationsWaitForTheEndOfAShutDown)
{
    Program other;
    EXPECT_EQ (other.status (kZTK2SelAdjustAllocation, { 1 }), 0);
    // The value 1 stands for no answer yet; a finished allocation would have replaced it with its
    // status.
    std::atomic<int> status{ 1 };
    std::thread allocation ([&] { status = allocate (stereoEffect()).status; });
    std::this_thread::sleep_for (std::chrono::milliseconds (100));
    EXPECT_EQ (status, 1);
    other.client = nullptr; // the program that closed the gate is gone
    allocation.join();
    EXPECT_EQ (status, 0);
    EXPECT_EQ (program->status (kZTK2SelAdjustAllocation, { 3 }), kZTK2ErrInvalidArgument);

    // Its last call may come after its end.
    const auto dead = CZTRef<CSession>::adopt (new CSession (nullptr));
    dead->SetClosed();
    host.systemDevice()->DeviceManager()->SetShutDownInProgress (dead.get());
    EXPECT_EQ (allocate (stereoEffect()).status, 0);
}

// Members of a group are told the largest latency among them: the fast one reads 300 at first and
// its own 100 once the slow one is freed. The input numbers differ because a slot takes one
// instance.
TEST_F (PluginTest, DelayCompensationGroupKnowsItsSlowestMember)
{
    const auto allocateInGroup = [this] (uint32_t latency, uint32_t input)
    {
        auto info = stereoEffect (100);
        info.flags = ZTK2_AF_SYNCH_PLUGIN;
        info.hardwareID = kCorvaneID;
        info.insertKind = 1;
        info.synchInput1 = input;
        info.delayCompGroup = 2;
        info.latency = latency;
        const auto reply = allocate (info);
        EXPECT_EQ (reply.status, 0);
        return reply.pluginID;
    };
    const auto readMessages = [this] (uint32_t plugin)
    {
        Words words (9);
        words[0] = plugin;
        return program->words (kZTK2SelReadPluginMessage, words, 320);
    };
    const uint32_t slow = allocateInGroup (300, 1);
    const uint32_t fast = allocateInGroup (100, 2);
    const Words messages = readMessages (fast);
    ASSERT_EQ (messages.size(), 8u);
    EXPECT_EQ (messages[1], 10u);
    EXPECT_EQ (messages[4], 300u);
    EXPECT_EQ (request (kZTK2SelFreePlugin, slow), 0);
    EXPECT_EQ (readMessages (fast)[4], 100u);

    auto occupied = stereoEffect (100);
    occupied.flags = ZTK2_AF_SYNCH_PLUGIN;
    occupied.hardwareID = kCorvaneID;
    occupied.insertKind = 1;
    occupied.synchInput1 = 2;
    // The slot belongs to the fast instance. The refused allocation must clean up after itself
    // without giving that slot away, which the last call checks.
    EXPECT_EQ (allocate (occupied).status, kZTK2ErrSynchSlotOccupied);
    EXPECT_EQ (request (kZTK2SelPluginEnableSynchProcessing, fast, 1), 0); // still owns its slot
}

TEST (ResourceTest, PlaceholderFollowsFromTheId)
{
    const auto resource = CZTRef<CSharedResource>::adopt (
        CSharedResource::Create (resourceImage (0x1234, kResourceDMOverwritable, 4)));
    ASSERT_NE (resource, nullptr);
    const Words data = resource->GetOverwritableResourceAlgorithmicData();
    const Words tail (data.end() - 4, data.end());
    // The first of these words is the complement of the id, ~0x1234 = 0xFFFFEDCB, with its bytes
    // swapped like the other three.
    EXPECT_EQ (tail, (Words{ __builtin_bswap32 (0xFFFFEDCB), __builtin_bswap32 (0x72986182),
                             __builtin_bswap32 (0x6ABA986D), __builtin_bswap32 (0x262BCE1C) }));

    auto newer = resourceImage (0x1234, kResourceDMOverwritable, 4, 7);
    newer.back() = 0x77;
    // Version 7 replaces version 0, while offering the same version a second time changes nothing
    // and returns false.
    EXPECT_TRUE (resource->Update (newer));
    EXPECT_FALSE (resource->Update (newer));
    // The image's last byte is the highest one of a little-endian word, so 0x77 over the filler
    // 0x11 reads 0x77111111.
    EXPECT_EQ (resource->OverwritableData().back(), 0x77111111u);

    auto tooShort = resourceImage (1, kResourceDM, 4);
    // The header still promises the full length, so an image one byte short is rejected.
    tooShort.resize (tooShort.size() - 1);
    EXPECT_EQ (CSharedResource::Create (tooShort), nullptr);
}

namespace
{
/** A card whose command rings seem to stand still, as when it is pulled out between two looks at it. */
class StandingCard final : public IPciCard
{
public:
    void attach (IPciHost* host) override { card.attach (host); }
    uint32_t readConfig (uint32_t offset) override { return card.readConfig (offset); }
    uint32_t registerSpaceSize() const override { return card.registerSpaceSize(); }
    void writeRegister (uint32_t offset, uint32_t value) override { card.writeRegister (offset, value); }
    bool interruptLine() override { return card.interruptLine(); }
    uint32_t readRegister (uint32_t offset) override
    {
        // Just the consumer position of ring 0 is hidden. All ones is what a read from a PCI
        // device that is gone returns, while the wrapped card goes on working and answering.
        const bool hidden = standing && offset == PcieRingBase (0) + kRingConsumer;
        return hidden ? 0xFFFFFFFF : card.readRegister (offset);
    }

    VirtualCard card{ CardModel::corvane(), kCorvaneID + 1, std::make_shared<CardClock>() };
    std::atomic<bool> standing{ false };
};
} // namespace

TEST_F (PluginTest, AnswersMayBeSeenBeforeTheirCommandsHavePassed)
{
    // The fixture's program and card go first, so that the count below is that of a driver without
    // either and can be compared at the end.
    program = nullptr;
    host.unplug (kCorvaneID);
    const uint32_t numFree = CDMADescriptor::FreeCount();

    const auto standing = std::make_shared<StandingCard>();
    auto slot = std::make_shared<IOPCIDevice> (standing);
    auto service = IOService::launch (std::make_shared<com_zentra_driver_ZTK2Pcie2>(), slot.get());
    ASSERT_NE (service, nullptr);
    program = std::make_unique<Program>();
    setFormat (44100, 256);
    const auto plugin = allocate (stereoEffect());
    ASSERT_EQ (plugin.status, 0);
    traceOf (standing->card);

    standing->standing = true;
    for (int call = 0; call < 20; ++call)
    {
        EXPECT_EQ (process (plugin.pluginID, 1, 0), (Words{ 0, 0 }));
        EXPECT_EQ (program->status (kZTK2SelSetMixerParam, { uint32_t (kCorvaneID + 1), 0, 1, 0, 1, 1 }), 0);
        // The answer is in host memory although the ring does not seem to have advanced. It must
        // be delivered, and the commands behind it stay on the books, along with those of the
        // mixer call.
        EXPECT_EQ (process (plugin.pluginID, 0, 1)[1], 1u);
    }
    standing->card.pullOut();
    service->terminate();
    program = nullptr;
    service = nullptr;
    slot = nullptr;
    // Releasing may be finished by scheduled requests, so the count is taken after they have run.
    // It shows that descriptors of commands which never seemed to pass were given back as well.
    CZTOS::WaitForScheduledRequests();
    EXPECT_EQ (CDMADescriptor::FreeCount(), numFree);
}
