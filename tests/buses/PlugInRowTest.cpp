/*
 * Drives the row of plug-ins of a channel and reads the effect in the log that each test plug-in
 * keeps of what its host told it. Plug-ins come from the manager, go into a slot and are switched
 * on; from then on each change to the channel is passed along the chain of running ones. The later
 * tests cover scopes that put off the rewiring, a plug-in that outlives its channel, and settings
 * that go through XML and back.
 */
#include "engine/plugins/CMxPluginHelper.h"
#include "engine/plugins/StSuspendResume.h"
#include "engine/services/MixerPluginManager.h"
#include "support/InstalledPlugIns.h"

#include <gtest/gtest.h>

namespace
{
constexpr int diskSlot = 9;
// Needs more than 32 bits, so a host that cut the number short would be noticed.
constexpr std::uint64_t unit = 0x123456789a;

struct Channel : CMxPluginHelper
{
    Channel() : CMxPluginHelper (diskSlot) {}
    // Has to happen here: once the base class's destructor runs, a virtual call no longer reaches
    // this GetHwId.
    ~Channel() override { PluginReleaseAll(); }
    juce::uint64 GetHwId() override { return unit; }
};

std::uint64_t addressOf (ZTPlugInInstance& plugIn)
{
    return reinterpret_cast<std::uint64_t> (plugIn.getEffect());
}
} // namespace

class PlugInRowTest : public testing::Test
{
protected:
    // Members are built before this body runs, so the plug-ins are already installed when they are
    // described.
    PlugInRowTest() { InstalledPlugIns::describe (R"([{ "name": "ZTK Disk", "role": "disk" }])"); }

    /** Puts an instance of the one installed insert into a slot and switches it on. */
    ZTPlugInInstance& insert (Channel& channel, int slot)
    {
        auto* plugIn = MixerPluginManager::getInstance().CreatePluginFromName ("Alpha");
        channel.PluginInsert (plugIn, slot, true, false);
        channel.PluginResume (slot);
        return *plugIn;
    }

    static TestPlugInLog& logOf (ZTPlugInInstance& plugIn) { return InstalledPlugIns::logOf (plugIn); }

    InstalledPlugIns installed{ { "ZTK Alpha", "ZTK Disk" } };
};

TEST_F (PlugInRowTest, TellsEachPlugInItsNeighborsAndItsPlace)
{
    Channel channel;
    channel.PluginSetSendBeforeInserts (false);
    channel.PluginSetHardwareChannel (4);
    channel.PluginSetDelayCompGroup (-2, false);
    auto& first = insert (channel, 0);
    auto& second = insert (channel, 2);
    auto& third = insert (channel, 5);
    auto& disk = *channel.PluginInSlot (diskSlot);
    channel.PluginSetLLMDiskEnabled (true, 3, -1);

    // The disk plug-in sits after the last of the inserts before the send point.
    const std::vector<ZTPlugInInstance*> chain{ &first, &second, &disk, &third };
    for (size_t i = 0; i < chain.size(); ++i)
    {
        const auto& log = logOf (*chain[i]);
        // This word is 3 at both ends of the chain too; a missing neighbor shows as an address of
        // 0 instead.
        EXPECT_EQ (log.neighbors[1], 3u) << i;
        EXPECT_EQ (log.neighbors[4], i > 0 ? addressOf (*chain[i - 1]) : 0) << i;
        EXPECT_EQ (log.neighbors[5], i + 1 < chain.size() ? addressOf (*chain[i + 1]) : 0) << i;
        EXPECT_EQ (log.transaction, logOf (first).transaction) << "one number for a whole pass";
        EXPECT_TRUE (log.running);
        EXPECT_EQ ((log.mixerInfo[5] & 0xff) != 0, chain[i] == &second) << "the plug-in at the send point";
    }
    EXPECT_EQ (logOf (first).mixerInfo[2], unit);
    EXPECT_EQ (logOf (first).mixerInfo[3], 4u);
    EXPECT_EQ (logOf (first).mixerInfo[4], 32u);
    // The words are unsigned, so the negative group has to be read back as a signed number.
    EXPECT_EQ ((std::int64_t) logOf (first).mixerInfo[6], -2);

    channel.PluginSetChannels (2);
    channel.PluginSuspend (2);
    EXPECT_EQ (logOf (first).mixerInfo[4], 5u);
    EXPECT_EQ (logOf (first).channels, 2);
    // The suspended plug-in in slot 2 is skipped, and the disk plug-in moves up as the next
    // neighbor.
    EXPECT_EQ (logOf (first).neighbors[5], addressOf (disk));
    EXPECT_FALSE (logOf (second).running);
}

/** A DSP gets a plug-in's settings with its blocks. A take would hear the sound without them. */
TEST_F (PlugInRowTest, APlugInHasItsSettingsBeforeTheSoundPassesIt)
{
    Channel channel;
    EXPECT_GT (logOf (insert (channel, 1)).blocksWhenChained, 0);
}

TEST_F (PlugInRowTest, WiresOnceAtTheEndOfALongOperation)
{
    Channel channel;
    auto& plugIn = insert (channel, 1);
    auto& log = logOf (plugIn);
    // Inserting has already caused starts, so only the difference counts.
    const int startsBefore = log.starts;
    {
        const StSuspendResume outer;
        const StSuspendResume inner;
        for (int i = 0; i < 3; ++i)
        {
            channel.PluginSuspendGraph();
            channel.PluginResumeGraph();
        }
        // Three balanced pairs would have the graph running again, but an open scope holds it
        // back. Only when the outer of the two ends is it wired, once instead of three times.
        EXPECT_FALSE (channel.PluginGraphIsRunning());
    }
    EXPECT_TRUE (channel.PluginGraphIsRunning());
    EXPECT_EQ (log.starts, startsBefore + 1);

    {
        // Two disconnects and one reconnect leave one open, so the end of the scope must not start
        // the graph.
        const StSuspendResume scope;
        channel.PluginSuspendGraph();
        channel.PluginSuspendGraph();
        channel.PluginResumeGraph();
    }
    EXPECT_FALSE (channel.PluginGraphIsRunning()) << "more disconnects than reconnects";
    {
        const StSuspendResume scope;
        auto gone = std::make_unique<Channel>();
        gone->PluginSuspendGraph();
        gone->PluginResumeGraph();
        gone.reset(); // the scope must not touch it any more
    }
}

TEST_F (PlugInRowTest, APlugInThatLeftAsksInVain)
{
    auto channel = std::make_unique<Channel>();
    auto& kept = insert (*channel, 0);
    // Empties the slot but leaves the instance alive; from here on the test has to destroy it.
    channel->PluginInsert (nullptr, 0, true, true);
    channel.reset();

    std::uint64_t record[8] = { sizeof (record) };
    auto* host = kept.getEffect();
    ASSERT_NE (host, nullptr);
    auto& log = logOf (kept);
    // Wipes what was noted in the channel, so old neighbors can't pass for a new answer.
    log = {};
    kept.chainChanged (1); // makes it ask for its neighbors
    EXPECT_EQ (log.neighbors[1], 0u);
    EXPECT_FALSE (log.running);
    CMxPluginHelper::PluginDestroy (&kept);
}

TEST_F (PlugInRowTest, SettingsTravelThroughSessionXml)
{
    auto& manager = MixerPluginManager::getInstance();
    std::unique_ptr<ZTPlugInInstance> plugIn (manager.CreatePluginFromName ("Alpha"));
    plugIn->getParameters()[1]->setValue (0.75f);
    juce::XmlElement element ("insert_effect");
    CMxPluginHelper::PluginSaveStateToXml (plugIn.get(), &element);
    // The number is stored as hexadecimal text.
    EXPECT_EQ (element.getChildElementAllSubText ("plugin_unique_id", {}).getHexValue32(),
               plugIn->getEffect()->uniqueID);

    std::unique_ptr<ZTPlugInInstance> restored (CMxPluginHelper::PluginRestoreStateFromXml (element));
    ASSERT_NE (restored, nullptr);
    EXPECT_FLOAT_EQ (restored->getParameters()[1]->getValue(), 0.75f);

    // A text that claims more bytes than it has is not believed.
    for (auto* state : { "2000000000.AAAA", "-1.AAAA", "99999999999999999999.A", "", "." })
    {
        auto* saved = element.getChildByName ("plugin_state");
        // Adding text appends to what is there, so without this the texts of earlier rounds would
        // stay in front.
        saved->deleteAllTextElements();
        saved->addTextElement (state);
        // The same instance is used for each text, so 0.75 also shows that a refused text changes
        // nothing.
        CMxPluginHelper::LoadStateInformation (restored.get(), element);
        EXPECT_FLOAT_EQ (restored->getParameters()[1]->getValue(), 0.75f) << state;
    }
}
