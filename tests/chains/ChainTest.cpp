/*
 * Tests how the chain manager joins neighboring inserts of a track into one plug-in instance, and
 * when it splits, rebuilds or drops them. Insert plays the host's side: it answers the manager's
 * questions from plain fields and records activations, errors and resumes. A test arranges the
 * track, calls ChainChanged with a transaction number and compares instances() with the grouping
 * it expects. ChainSpans is tested alone first and then through the manager, where a span lets a
 * chain on a unit go on in a second instance.
 */
#include "library/ChainReport.h"
#include "library/ChainSpans.h"
#include "library/IPlugInServices.h"
#include "library/IZTK2ChainManager.h"
#include "library/ZTK2Settings.h"
#include "PlugInFixture.h"
#include <fstream>
#include <sstream>

namespace
{
struct Track;

/** An insert of a host: answers for its place on the track, and remembers what it was told. */
class Insert final : public IPlugInServices
{
public:
    Insert (Track& t, std::string n) : track (t), name (std::move (n)), info (effect()) {}
    // The inserts belong to the fixture and Release deletes nothing, so the count is there to
    // catch mistakes: anything but the first reference means that the manager kept one or gave
    // back too many.
    ~Insert() { EXPECT_EQ (references, 1) << name; }

    ZTK2Status QueryInterface (ZTK2Interface id, void** object) override
    {
        *object = id == kIPlugInServices ? this : nullptr;
        // The comma calls AddRef before the status is returned, so the reference is counted on
        // success alone.
        return id == kIPlugInServices ? AddRef(), kZTK2OK : kZTK2ErrInvalidInterface;
    }
    uint32_t AddRef() override { return uint32_t (++references); }
    uint32_t Release() override { return uint32_t (--references); }

    // Takes a reference of its own, which plugIn holds until Deactivate. The count of activations
    // shows the tests how often the audio was interrupted.
    ZTK2Status Activate (IZTK2PlugIn* p) override
    {
        p->AddRef();
        plugIn.reset (p);
        ++numActivations;
        return kZTK2OK;
    }
    // Needs an Activate before it, as plugIn is used without a check.
    ZTK2Status Deactivate() override
    {
        plugIn->Deallocate();
        plugIn = nullptr;
        return kZTK2OK;
    }
    ZTK2Status GetZTK2PluginAllocInfo (ZTK2PluginAllocInfo* record) override
    {
        *record = info;
        return kZTK2OK;
    }
    ZTK2Status GetNeighbors (IZTK2Unknown** previous, IZTK2Unknown** next, int32_t* isDisabled,
                             int32_t* trackNumber, int32_t* position) override;
    ZTK2Status GetInfo (uint32_t* numInputs, uint32_t* numOutputs, uint32_t* blockSize, float* rate) override
    {
        *numInputs = *numOutputs = 2;
        *blockSize = 64;
        *rate = sampleRate;
        return kZTK2OK;
    }
    uint32_t ZTK2Load (uint32_t) override { return info.load; }
    ZTK2Status HandleError (ZTK2Status status, uint32_t, uint32_t) override
    {
        // A broken chain is a warning about the track. Kept in error, it would make GetErrorState
        // report this insert as failed.
        if (status != kZTK2ErrBrokenChain)
            error = status;
        else
            isBroken = true;
        return kZTK2OK;
    }
    ZTK2Status GetErrorState (uint32_t* state) override
    {
        *state = error != 0;
        return kZTK2OK;
    }
    ZTK2Status GetDirtyState (uint32_t* state) override
    {
        *state = dirty;
        return kZTK2OK;
    }
    ZTK2Status GetZeroLatency (uint32_t* wanted, uint32_t* isExplicit) override
    {
        *wanted = zeroLatency;
        *isExplicit = zeroLatencyIsExplicit;
        return kZTK2OK;
    }
    ZTK2Status ReResumeAndTellHostToGetDelayComp() override
    {
        ++numResumes;
        return kZTK2OK;
    }
    // Receives the latency on which the members of a chain have agreed, and overwrites the
    // insert's own wish with it.
    ZTK2Status ChainSetZeroLatency (uint32_t enabled) override
    {
        zeroLatency = enabled;
        return kZTK2OK;
    }
    ZTK2Status GetName (const char** text) override
    {
        *text = name.c_str();
        return kZTK2OK;
    }
    ZTK2Status GetInstanceNumber (uint32_t* number) override
    {
        *number = 0;
        return kZTK2OK;
    }
    ZTK2Status GetBirthOrder (uint32_t* order) override
    {
        *order = birthOrder;
        return kZTK2OK;
    }

    Track& track;
    const std::string name;
    ZTK2PluginAllocInfo info;
    PlugInPtr plugIn;
    bool enabled = true, dirty = false, isBroken = false;
    float sampleRate = 44100;
    uint32_t zeroLatency = 0, zeroLatencyIsExplicit = 0;
    uint32_t birthOrder = 0;
    ZTK2Status error = 0;
    int numActivations = 0, numResumes = 0, references = 1;
};

struct Track
{
    // In the order of the signal, which may differ from that of the fixture's list of all inserts.
    std::vector<Insert*> inserts; // null: another maker's plug-in
    int32_t number = 3;
};

// The neighbors are handed out without AddRef, so the caller must not release them. A neighbor may
// be null for another maker's plug-in, just as at either end of the track. An insert that is not
// on the track has no neighbors, and its position is the length of the track.
ZTK2Status Insert::GetNeighbors (IZTK2Unknown** previous, IZTK2Unknown** next, int32_t* isDisabled,
                                 int32_t* trackNumber, int32_t* position)
{
    const auto own = std::find (track.inserts.begin(), track.inserts.end(), this);
    *previous = own != track.inserts.begin() && own != track.inserts.end() ? own[-1] : nullptr;
    *next = own != track.inserts.end() && own + 1 != track.inserts.end() ? own[1] : nullptr;
    *isDisabled = enabled ? 0 : 1;
    *trackNumber = track.number;
    *position = int32_t (own - track.inserts.begin());
    return kZTK2OK;
}

class ChainTest : public PlugInTest
{
protected:
    void SetUp() override
    {
        PlugInTest::SetUp();
        ZTK2Status status = 1;
        manager = OpenZTK2ChainManager ("Host", 10, &status);
        ASSERT_EQ (status, 0);
        // Drawn in the order A, B, C, which makes C the newest and the first to go when DSPs run
        // short.
        for (Insert* const insert : all)
            insert->birthOrder = manager->BirthOrder();
    }
    void TearDown() override
    {
        // Goes before the base class takes down what the plug-ins run on.
        manager->Release();
        PlugInTest::TearDown();
    }

    /** Who runs on the same instance, as "A B|C". */
    std::string instances() const
    {
        std::string text;
        for (const Insert* const insert : all)
            if (insert->plugIn != nullptr)
                text += insert->name + (insert->plugIn->IsChainEnd() ? "|" : " ");
        return text;
    }

    // Declared before the inserts, which hold a reference to it.
    Track track;
    Insert a{ track, "A" }, b{ track, "B" }, c{ track, "C" };
    std::vector<Insert*> all{ &a, &b, &c };
    IZTK2ChainManager* manager = nullptr;
};
} // namespace

TEST_F (ChainTest, ManagerIsOneForTheProcess)
{
    ZTK2Status status = 0;
    EXPECT_EQ (OpenZTK2ChainManager ("Other", 7, &status), nullptr);
    EXPECT_EQ (status, -10);
    EXPECT_EQ (OpenZTK2ChainManager ("Other", 6, &status), manager);
    // The second opening gave the same object and one more reference; the one from SetUp is left.
    EXPECT_EQ (manager->Release(), 1u);
}

TEST_F (ChainTest, NeighborsRunAsOneInstanceThatFollowsTheTrack)
{
    track.inserts = { &a, &b, &c };
    // One call on any member is enough to build the whole chain.
    ASSERT_EQ (manager->ChainChanged (&b, 5), 0);
    EXPECT_EQ (instances(), "A B C|");
    EXPECT_EQ (manager->ChainChanged (&a, 5), 0); // the same transaction
    EXPECT_EQ (manager->ChainChanged (&a, 0), 0); // nothing changed
    EXPECT_EQ (a.numActivations, 1);
    // Nothing on the track has changed, so it takes the force to activate the members a second
    // time.
    EXPECT_EQ (manager->ChainChanged (&c, kZTK2ForceReallocation), 0);
    EXPECT_EQ (a.numActivations, 2);

    // The audio goes through all of them at once.
    Exchange exchange (64);
    uint32_t latency = 0;
    ASSERT_EQ (c.plugIn->GetLatency (&latency), 0);
    for (uint32_t done = 0; done < 640; done += 64)
    {
        ASSERT_EQ (exchange.process (*c.plugIn, float (done + 1)), 0);
        // The input rises by one with each frame, so the last sample of a block is done + 64 and
        // comes out later by the latency. With a latency of 64, the block at 128 ends in 128.
        EXPECT_EQ (exchange.out[0][63], done < latency ? 0.0f : float (done + 64 - latency));
    }

    b.enabled = false;
    // A call on the disabled insert ends the old instance for all three. A and C come back when
    // each is called in the same transaction.
    ASSERT_EQ (manager->ChainChanged (&b, 6), 0);
    EXPECT_EQ (instances(), "");
    ASSERT_EQ (manager->ChainChanged (&a, 6), 0);
    ASSERT_EQ (manager->ChainChanged (&c, 6), 0);
    EXPECT_EQ (instances(), "A|C|");
    EXPECT_TRUE (a.isBroken); // audio leaves the DSPs between the two
    EXPECT_EQ (manager->ChainChanged (&a, 7), 0);
    EXPECT_EQ (a.numActivations, 3); // a disabled neighbor is no reason to interrupt anybody

    track.inserts = { &c, &a };
    ASSERT_EQ (manager->ChainChanged (&c, 8), 0);
    // The chain is now C, then A. A is its end and bears the bar, though it is printed first.
    EXPECT_EQ (instances(), "A|C ");
    EXPECT_EQ (manager->GetNextTransactionNumber(), 9u);
}

TEST_F (ChainTest, DeletedPlugInLeavesItsNeighborsRunning)
{
    track.inserts = { &a, &b, &c };
    ASSERT_EQ (manager->ChainChanged (&a, 1), 0);
    EXPECT_EQ (manager->PluginWillBeDeleted (&b), 0);
    EXPECT_EQ (instances(), "A|C|");
    // The manager has let go of B by the time the call returns, as the host may delete it then. A
    // and C go on separately until the next transaction finds them side by side.
    EXPECT_EQ (b.references, 1);
    track.inserts = { &a, &c };
    EXPECT_EQ (manager->ChainChanged (&a, 2), 0);
    EXPECT_EQ (instances(), "A C|");
}

TEST_F (ChainTest, ChainThatDoesNotFitIsSplitAndThenLosesItsNewestPlugIn)
{
    track.inserts = { &a, &b, &c };
    // Loads are in hundredths of a percent, so two of these would need 120% of a DSP and each
    // insert gets an instance of its own.
    for (Insert* const insert : all)
        insert->info.load = 6000;
    ASSERT_EQ (manager->ChainChanged (&a, 1), 0);
    EXPECT_EQ (instances(), "A|B|C|");
    EXPECT_EQ (manager->DispatchSubPlugError (&c, 4, 0), 0);
    EXPECT_EQ (std::make_tuple (a.error, c.error), std::make_tuple (0, 4));

    // No DSP has room for the new one.
    a.birthOrder = manager->BirthOrder();
    // Almost a whole DSP, while B and C take 60% each. A has just drawn a new birth order and is
    // now the newest, so it has to yield and not the older ones.
    a.info.load = 9999;
    // The track is the same as before, so this mark is what tells the manager to look at the
    // insert again.
    a.dirty = true;
    EXPECT_EQ (manager->ChainChanged (&a, 2), 0);
    EXPECT_EQ (a.error, kZTK2ErrNotEnoughDSP);
    EXPECT_EQ (instances(), "B|C|");
}

TEST_F (ChainTest, ErrorsReachTheMemberTheyBelongTo)
{
    track.inserts = { &a, &b, &c };
    // No chain has been built yet, so there is no member to find.
    EXPECT_EQ (manager->DispatchSubPlugError (&a, 4, 1), kZTK2ErrInvalidChain);
    ASSERT_EQ (manager->ChainChanged (&a, 1), 0);
    // Members of a joined instance count from 1, so 2 is B. Index 9 below lies past the end and
    // reaches nobody.
    EXPECT_EQ (manager->DispatchSubPlugError (&a, 4, 2), 0);
    EXPECT_EQ (std::make_tuple (a.error, b.error, c.error), std::make_tuple (0, 4, 0));
    EXPECT_EQ (manager->DispatchSubPlugError (&a, 5, 9), kZTK2ErrInvalidArgument);
    EXPECT_EQ (manager->DispatchSubPlugError (&a, 5, kZTK2WholeChain), 0);
    EXPECT_EQ (std::make_tuple (a.error, b.error, c.error), std::make_tuple (5, 5, 5));
}

TEST_F (ChainTest, MembersAgreeOnTheirLatency)
{
    struct Case
    {
        uint32_t wanted[2], isExplicit[2], result;
    };
    track.inserts = { &a, &b };
    // Without an explicit wish, one member that wants zero latency is enough. An explicit wish
    // outweighs one that is not: in the third case A wants it, but B has explicitly refused. Where
    // both are explicit and disagree, as in the last case, it is on.
    for (const Case& test : { Case{ { 0, 0 }, { 0, 0 }, 0 }, Case{ { 0, 1 }, { 0, 0 }, 1 },
                              Case{ { 1, 0 }, { 0, 1 }, 0 }, Case{ { 0, 1 }, { 1, 1 }, 1 } })
    {
        for (int i = 0; i < 2; ++i)
        {
            all[size_t (i)]->zeroLatency = test.wanted[i];
            all[size_t (i)]->zeroLatencyIsExplicit = test.isExplicit[i];
        }
        ASSERT_EQ (manager->ChainChanged (&a, kZTK2ForceReallocation), 0);
        EXPECT_EQ (a.zeroLatency, test.result);
        EXPECT_EQ (b.plugIn->ZeroLatencyEnabled(), test.result);
    }
    // The last case has left zero latency on, so this changes nothing and B is not resumed.
    // Turning it off does reach B.
    EXPECT_EQ (manager->SetZeroLatency (&a, 1), 0);
    EXPECT_EQ (b.numResumes, 0);
    EXPECT_EQ (manager->SetZeroLatency (&a, 0), 0);
    EXPECT_EQ (b.zeroLatency, 0u);
    EXPECT_EQ (b.numResumes, 1);
    EXPECT_EQ (manager->SetZeroLatency (&c, 0), kZTK2ErrInvalidChain);
}

TEST_F (ChainTest, SettingsKeepChainsWholeAndReportThem)
{
    ZTK2Settings::Set ("ChainSplittingEnabled", 0);
    ZTK2Settings::Set ("DumpChainsEnabled", 1);
    // Opened anew after the settings are written, so that the manager starts with them. It also
    // has to do without a place for the status.
    manager->Release();
    manager = OpenZTK2ChainManager ("Host", 10, nullptr);
    track.inserts = { &a, &b, &c };
    // Three times 40% is more than one DSP has. As the chain may not be split, the newest member
    // drops out.
    for (Insert* const insert : all)
        insert->info.load = 4000;
    c.info.latency = 12;
    EXPECT_EQ (manager->ChainChanged (&a, 1), 0);
    EXPECT_EQ (instances(), "A B|");
    EXPECT_EQ (c.error, kZTK2ErrNotEnoughDSP);

    const std::string path = std::string (std::getenv ("HOME")) + "/chains.txt";
    EXPECT_EQ (manager->DumpChains ("/nowhere/chains.txt"), kZTK2ErrInvalidArgument);
    ASSERT_EQ (manager->DumpChains (path.c_str()), 0);
    std::stringstream report;
    report << std::ifstream (path).rdbuf();
    // C is listed at its position with its load and latency although it does not run.
    EXPECT_EQ (report.str(), "Format for plugins is: name enabled-state [load, latency]\n"
                             "Chain 0 track 3\n"
                             "\tZTK2 device index 0, DSP 0\n"
                             "\tPlugins:\n"
                             "\t\tposition 0 A Enabled [40.00%, 0]\n"
                             "\t\tposition 1 B Enabled [40.00%, 0]\n"
                             "\t\tposition 2 C **Error Disabled** [40.00%, 12]\n");
}

TEST_F (ChainTest, NamesShowTheWholeTrack)
{
    track.inserts = { &a, nullptr, &b, &c };
    ASSERT_EQ (manager->ChainChanged (&c, 1), 0);
    ASSERT_EQ (manager->ChainChanged (&a, 1), 0);
    // B follows another maker's plug-in, so the audio has to leave the DSPs after A and enter them
    // again here.
    EXPECT_TRUE (b.isBroken); // the later chain
    EXPECT_EQ (manager->GetChainArrayLength (&b), 4u);
    b.error = -25;
    char names[5][kZTK2ChainNameLength];
    // The result is the position of C on the whole track, where the foreign plug-in counts too. An
    // error puts a name in parentheses, and the spare fifth row is emptied.
    EXPECT_EQ (manager->GetChainNames (&c, names, 5), 3);
    EXPECT_EQ ((std::vector<std::string> (std::begin (names), std::end (names))),
               (std::vector<std::string>{ "A", "----", "(B)", "C", "" }));
    // Three rows cannot hold the four names.
    EXPECT_EQ (manager->GetChainNames (&c, names, 3), -1);
    EXPECT_STREQ (inputName (10), "Talkback");
    EXPECT_STREQ (inputName (32), "INVALID");
}

// ---- in the mixer of a unit ----

TEST (SpanTest, PairsStayInsideTheReservedInputs)
{
    struct Case
    {
        uint32_t first, count;
        std::vector<uint32_t> taken;
    };
    constexpr uint64_t unit = 1;
    // A pair may start at an odd input but must end inside the range: 27 with 4 inputs gives 27
    // and 29, 25 with 3 leaves input 27 over, and a single input gives none.
    for (const Case& test : { Case{ 24, 8, { 24, 26, 28, 30 } }, Case{ 27, 4, { 27, 29 } },
                              Case{ 25, 3, { 25 } }, Case{ 31, 1, {} } })
    {
        ChainSpans spans;
        ASSERT_EQ (spans.reserve (unit, test.first, test.count, 5), 0);
        std::vector<uint32_t> taken;
        for (uint32_t input; (input = spans.take (unit)) != kZTK2NoSynchInput;)
            taken.push_back (input);
        EXPECT_EQ (taken, test.taken);
        EXPECT_EQ (spans.numInUse (unit), 2 * taken.size());
        for (const uint32_t input : taken)
            spans.giveBack (unit, input);
        // With all pairs given back, the range can be reserved again, and the new extra latency
        // replaces the old.
        EXPECT_EQ (spans.reserve (unit, test.first, test.count, 7), 0);
        EXPECT_EQ (spans.extraLatency (unit), 7u);
    }

    ChainSpans spans;
    EXPECT_EQ (spans.reserve (unit, 23, 2, 0), kZTK2ErrInvalidArgument);
    // In 32 bits 25 + 0xFFFFFFFF wraps around to 24, so a plain check of the sum would let this
    // pass.
    EXPECT_EQ (spans.reserve (unit, 25, 0xFFFFFFFF, 0), kZTK2ErrInvalidArgument);
    for (uint64_t device = 1; device <= 8; ++device)
        EXPECT_EQ (spans.reserve (device, 24, 2, 0), 0);
    EXPECT_EQ (spans.reserve (9, 24, 2, 0), kZTK2ErrNotEnoughMem);
    // A count of 0 gives up the reservation of unit 3. Eight units fit, so the ninth now finds a
    // place.
    EXPECT_EQ (spans.reserve (3, 0, 0, 0), 0);
    EXPECT_EQ (spans.reserve (9, 24, 2, 0), 0);
}

TEST_F (ChainTest, InsertOfAUnitGoesOnBehindASpan)
{
    track.inserts = { &a, &b, &c };
    for (Insert* const insert : all)
    {
        insert->info.flags = ZTK2_AF_SYNCH_PLUGIN | ZTK2_AF_INTEGRATED_PREAMP;
        insert->info.insertKind = 1;
        insert->info.hardwareID = kCorvaneID;
        insert->info.synchInput1 = 2;
        // Two of these take 90% of a DSP, and a third does not fit beside them.
        insert->info.load = 4500;
        insert->info.latency = 10;
    }
    EXPECT_EQ (manager->ChainChanged (&a, 1), 0);
    EXPECT_EQ (instances(), "A B|"); // without a span the last one finds no room
    EXPECT_EQ (c.error, kZTK2ErrNotEnoughDSP);

    // The range would end at input 33, past the last one at 31.
    EXPECT_EQ (manager->SetDeviceSpan (kCorvaneID, 30, 4, 0), kZTK2ErrInvalidArgument);
    EXPECT_EQ (manager->SetDeviceSpan (kCorvaneID, 24, 8, 100), 0);
    // Forced, since the track is unchanged. C is tried again although its earlier error still
    // stands.
    EXPECT_EQ (manager->ChainChanged (&a, kZTK2ForceReallocation), 0);
    EXPECT_EQ (instances(), "A B|C|");
    EXPECT_EQ (manager->GetActiveSpansOnDevice (kCorvaneID), 2u);
    // The range may not change while a pair of it is in use. Deleting C, the part behind the span,
    // gives both inputs back.
    EXPECT_EQ (manager->SetDeviceSpan (kCorvaneID, 24, 2, 100), kZTK2ErrSpansInUse);

    EXPECT_EQ (manager->PluginWillBeDeleted (&c), 0);
    EXPECT_EQ (manager->GetActiveSpansOnDevice (kCorvaneID), 0u);
    EXPECT_EQ (instances(), "A B|");
}
