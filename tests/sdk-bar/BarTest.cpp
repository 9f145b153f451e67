/*
 * Tests the plug-in bar within one process, first through the exported functions with a test
 * effect, then as a component with a fake plug-in behind it. In the second case a click travels
 * from the button through a shared link to the host's thread and reaches the plug-in only when the
 * host comes by. Cutting the link stops whatever is still on its way. The switch that disables
 * bars is shared state, so the test that sets it also sets it back.
 */
#include "bar/PluginBarComponent.h"

#include "bar/ZTKPluginBar.h"
#include "sdk-bar/BarEffect.h"
#include "shared/StPluginBarDisabled.h"

#include <gtest/gtest.h>

namespace
{
using Bar = std::unique_ptr<IZTKPluginBar>;

// The caller owns the bar. The pointer is empty when the bar is refused, either for an interface
// version it doesn't know or because bars are switched off.
Bar open (BarEffect& effect, ZTKInterfaceVersion version = kZTKPluginBarInterface)
{
    constexpr int everything = 0x1f;
    return Bar (ZTK_CreatePluginBar (nullptr, effect.plug, &effect, everything, version));
}

/** A plug-in that offers zero latency, and counts what it is told. */
struct FakePlugIn : PluginBarHostInternal
{
    void loadVSTPreset() override {}
    void saveVSTPreset() override {}
    void copyVSTPreset() override {}
    void pasteVSTPreset() override {}
    void setPluginBarParameter (InternalPluginBarParams parameter, int value) override
    {
        values[parameter] = value;
    }
    // Reading a parameter that was never set adds it to the map with the value 0, so unknown ones
    // count as off.
    int getPluginBarParameter (InternalPluginBarParams parameter) override { return values[parameter]; }
    CZTKPlug* getPlug() override { return nullptr; }
    int getHostVendorVersion() override { return 0; }
    bool isBiasHost() override { return false; }
    bool isNuendoHost() override { return false; }
    bool isCubaseHost() override { return false; }
    bool isConsoleHost() override { return false; }
    bool isAbletonLiveHost() override { return false; }
    bool isRTASAdaptorHost() override { return false; }
    bool isClipboardPasteAvailable() override { return false; }

    std::map<InternalPluginBarParams, int> values{ { kBarOffersZeroLatency, 1 } };
};
} // namespace

TEST (PluginBars, StayAwayWhenTheUserHasSwitchedThemOff)
{
    BarEffect effect (false);
    EXPECT_EQ (ZTK_GetPluginBarHeight(), 24);
    EXPECT_NE (open (effect), nullptr);
    EXPECT_EQ (open (effect, kZTKPlugInterface), nullptr);

    setPluginBarDisabled (true);
    // A second effect, made after the switch was set, has to find the bars gone: the height falls
    // from 24 to 0 and no bar is created.
    BarEffect later (false);
    EXPECT_EQ (ZTK_GetPluginBarHeight(), 0);
    EXPECT_EQ (open (later), nullptr);
    EXPECT_FALSE (InitPluginBarSupport (false) || StopPluginBarSupport());
    // The setting outlives this test; left on, it would keep the bars away from the tests that
    // follow.
    setPluginBarDisabled (false);
}

TEST (PluginBars, TellTheirPlugInWhatWasChosen)
{
    BarEffect effect (false);
    const auto bar = open (effect);
    auto& inside = dynamic_cast<ZTKPluginBar&> (*bar);
    EXPECT_EQ (inside.getPluginBarParameter (kBarInterfaceVersion), 0x20200);
    inside.setPluginBarParameter (kBarZeroLatency, 1);
    EXPECT_EQ (inside.getPluginBarParameter (kBarZeroLatency), 1);
    inside.setPluginBarParameter (kBarDocumentation, 1);
    inside.setPluginBarParameter (kBarDocumentation, 3); // there is no such document
    // The comparison is with the whole log, so anything that document 3 added to it would fail
    // here.
    EXPECT_EQ (effect.log, "0:12:1");
}

TEST (PluginBars, ReachTheirPlugInOnTheHostsThreadUntilItIsGone)
{
    FakePlugIn plugIn;
    ZTKHostThread host;
    const auto link = std::make_shared<PluginBarLink> (plugIn, host);
    PluginBarComponent bar (link, PluginBarComponent::hasZeroLatency);
    bar.setBounds (0, 0, 600, PluginBarComponent::height);
    bar.setVisible (true);

    // Children are found by their order in the component. The cast to a reference throws if
    // another kind of child takes this place.
    auto& zeroLatency = dynamic_cast<juce::ImageButton&> (*bar.getChildComponent (1));
    ASSERT_TRUE (zeroLatency.isVisible());
    EXPECT_EQ (zeroLatency.getX(), bar.getChildComponent (0)->getRight() + 4);

    host.hostComesBy (true);
    const auto click = [&]
    {
        // JUCE delivers a triggered click later, as a message, so the message loop has to run
        // before the click has any effect.
        zeroLatency.triggerClick();
        juce::MessageManager::getInstance()->runDispatchLoopUntil (50);
    };
    click();
    // The click itself must not touch the plug-in: the value is still 0 until the host's next
    // visit, which makes it 1.
    EXPECT_EQ (plugIn.values[kBarZeroLatency], 0);
    host.hostComesBy (true);
    EXPECT_EQ (plugIn.values[kBarZeroLatency], 1);

    click();
    // The second click is still waiting when the link is cut. The host's next visit must drop it,
    // so the value stays as the first click left it.
    link->cut();
    host.hostComesBy (true);
    EXPECT_EQ (plugIn.values[kBarZeroLatency], 1);
}
