/*
 * Drives the settings pages as a user would, against a StudioDriver whose units, buses and
 * sessions each test shapes first. A test then opens a page, finds its controls by name, clicks or
 * types, and lets the message loop run so that posted work gets done. Outcomes are read in up to
 * three places: the control itself, the StudioDriver and the stored settings. Several tests make
 * the driver disobey, to see that a control shows what is in force and not what was asked for.
 */
#include "library/ZTK2PluginSupport.h"
#include "look/ZTKLookAndFeel.h"
#include "meter/panel/CZTKSystemSettings.h"
#include "meter/panel/ZTKConfigurationPanel.h"
#include "meter/panel/ZTKFirewirePanel.h"
#include "meter/panel/ZTKHelpAndSupportPanel.h"
#include "meter/panel/ZTKMeterSettingsDialog.h"
#include "meter/panel/ZTKSysInfoList.h"
#include "meter/panel/ZTKSystemInfoPanel.h"
#include "panel/StudioDriver.h"
#include "support/HiddenDisplay.h"
#include "support/Picture.h"
#include "support/ToolkitLoop.h"

#include <gtest/gtest.h>

namespace
{
constexpr auto pluginSettings = "Software\\Zentara Audio\\Brannic Plugins\\ZTK-2 Settings";
constexpr auto controlsSettings = "Software\\Zentara Audio\\Brannic Plugins\\ZTK QuilletTopo";

unsigned stored (const char* key, const char* name)
{
    // No test expects 12345, so a read that leaves the variable alone fails the comparison instead
    // of passing as 0.
    unsigned value = 12345;
    OsDataGetVal (key, name, &value, 0);
    return value;
}

class Panel : public testing::Test
{
protected:
    Panel() { look.install(); }
    // Runs before the members are destroyed, so JUCE no longer points to look when look goes.
    ~Panel() override { juce::LookAndFeel::setDefaultLookAndFeel (nullptr); }

    // The caller owns the page. Where a test drops the result, the page is gone at the end of that
    // statement, after it has had its 20 ms to misbehave.
    template <class Page>
    std::unique_ptr<Page> open()
    {
        auto page = std::make_unique<Page>();
        page->Initialize();
        page->setSize (522, 532);
        page->setVisible (true);
        runFor (20); // what would be written back comes later
        return page;
    }

    // Throws instead of returning null, so a renamed control fails its own test with the name in
    // the message and does not crash the program. The reference lives no longer than the control.
    template <class Control>
    static Control& find (juce::Component& parent, const juce::String& name)
    {
        auto* found = findOrNull<Control> (parent, name);
        if (found == nullptr)
            throw std::runtime_error ("no control " + name.toStdString());
        return *found;
    }

    // Searches depth first: a child, then all that is inside it, then its next sibling. Type and
    // name must both fit, and an empty name takes the first control of the type. The parent itself
    // is not considered, and hidden controls are found too.
    template <class Control>
    static Control* findOrNull (juce::Component& parent, const juce::String& name)
    {
        for (auto* child : parent.getChildren())
        {
            auto* control = dynamic_cast<Control*> (child);
            if (control != nullptr && (child->getName() == name || name.isEmpty()))
                return control;
            if (auto* inside = findOrNull<Control> (*child, name))
                return inside;
        }
        return nullptr;
    }

    static void click (juce::Button& button)
    {
        // JUCE posts this click as a message, so nothing has happened until the loop runs. The
        // button is not touched after that, which lets a click destroy it.
        button.triggerClick();
        runFor (20);
    }

    ZTKLookAndFeel look;
    StudioDriver driver;
};

//======================================================================================================================
TEST_F (Panel, LookingAtAPageChangesNoSetting)
{
    driver.AddUnit (1, 3, 4);
    driver.loadLimit = 5000;
    driver.latency = 2;
    // A page reads this word as mode 4 with the host's setting, which put together again would be
    // 4096 + 4 = 4100. The odd word thus gives away a page that writes back what it shows.
    OsDataSetVal (controlsSettings, "EditMode", 4103, 0);
    // The pages are opened without a FireWire bus and then with one, as either state could make a
    // page write.
    for (const bool hasFirewire : { false, true })
    {
        driver.buses.assign (hasFirewire ? 1 : 0, StudioDriver::firewireBus (1));
        open<ZTKConfigurationPanel>();
        open<ZTKFirewirePanel>()->UpdateControlsFromDevices (ZTK2InfoRef().get());
        open<ZTKSystemInfoPanel>();
        open<ZTKHelpAndSupportPanel>();
    }
    // The message is only evaluated on failure, so front() is not called on an empty list.
    EXPECT_TRUE (driver.calls.empty()) << driver.calls.front().operation;
    EXPECT_EQ (stored (controlsSettings, "EditMode"), 4103u);
}

TEST_F (Panel, EachDSPCanBeLeftOut)
{
    driver.AddUnit (1, 5, 2);
    driver.AddUnit (2, 5, 3);
    OsDataSetVal (pluginSettings, "ProcessDSPDisableKeys", 1, 0);
    const auto page = open<ZTKConfigurationPanel>();

    EXPECT_EQ (find<ZTKControlGroup> (*page, "ZTK-2 DSP").getHeight(), 125);
    EXPECT_EQ (find<ZTKControlGroup> (*page, "HOST COMPATIBILITY").getY(), 141);
    // The toggles count DSPs across units: unit 0 has numbers 0 and 1, so number 2 is the first
    // DSP of unit 1.
    auto& third = find<juce::ToggleButton> (*page, "EnableDSP2");
    EXPECT_EQ (third.getButtonText(), "Unit1 DSP0");
    EXPECT_TRUE (third.getToggleState());
    click (third);
    // The setting has the opposite sense to the toggle, and its name has the number in two digits:
    // switching DSP 2 off stores 1.
    EXPECT_EQ (stored (pluginSettings, "DisableDSP02"), 1u);
    EXPECT_FALSE (third.getToggleState());
}

TEST_F (Panel, TheLoadLimitTakesWhatIsTyped)
{
    driver.AddUnit (1, 5, 4);
    const auto page = open<ZTKConfigurationPanel>();
    auto& limit = find<ZTKSpinner> (*page, "ZTK-2 DSP Limit combo");

    // The driver counts in hundredths of a percent, so 83% is 8300. Values outside 75 to 100 go to
    // the nearer end, and text without a number ends at the lowest. The order matters: the steps
    // further down start from the 100% that the last case leaves.
    constexpr std::pair<const char*, uint32_t> cases[] = {
        { "90", 9000 }, { "83%", 8300 }, { "20", 7500 }, { "much", 7500 }, { "150", 10000 }
    };
    for (const auto& [typed, applied] : cases)
    {
        // The synchronous notification applies the limit before setText returns, so no loop has to
        // run in between.
        limit.setText (typed, juce::sendNotificationSync);
        EXPECT_EQ (driver.loadLimit, applied) << typed;
        EXPECT_EQ (limit.getText(), juce::String (applied / 100) + "%");
    }

    click (find<juce::Button> (limit, "Spinner Down"));
    EXPECT_EQ (driver.loadLimit, 9900u);

    // The driver now ignores what it is told. The click asks for 98, and the control has to go
    // back to the 99 still in force.
    driver.obeys = false;
    click (find<juce::Button> (limit, "Spinner Down"));
    EXPECT_EQ (limit.getSelectedId(), 99) << "the driver still has it";
}

TEST_F (Panel, ExtraBufferingStaysWhilePluginsMayRun)
{
    auto& unit = driver.AddUnit (1, 5, 4);
    const auto page = open<ZTKConfigurationPanel>();
    auto& toggle = find<juce::ToggleButton> (*page, "ZTK-2 DSP Extra buffering toggle");
    EXPECT_TRUE (toggle.getToggleState());

    // With a host open the click must change nothing.
    driver.openHost();
    click (toggle);
    EXPECT_TRUE (toggle.getToggleState());

    // Only dsps is emptied and nothing here closes the host, so it is the reported DSPs that hold
    // the setting, not the open host alone.
    driver.dsps = {};
    click (toggle);
    EXPECT_FALSE (toggle.getToggleState());
    EXPECT_EQ (stored (pluginSettings, "StrictVSTBlockSize"), 0u);
    juce::ignoreUnused (unit);
}

TEST_F (Panel, APageMayBeMadeAnewWhileAToggleShowsAMessage)
{
    // Declared empty first, so that the callback can capture it by reference before the toggle
    // exists.
    std::unique_ptr<ZTKSettingToggle> toggle;
    // The callback destroys the toggle in the midst of the toggle's own click. The toggle must
    // therefore not touch its members once the callback has returned.
    toggle = std::make_unique<ZTKSettingToggle> (
        "", "", [] { return true; }, [&] (bool) { toggle.reset(); });
    click (*toggle);
    EXPECT_EQ (toggle, nullptr);
}

TEST_F (Panel, TheControlsModeIsStoredWholeAndFollowsOthers)
{
    const auto page = open<ZTKConfigurationPanel>();
    auto& mode = find<juce::ComboBox> (*page, "ControlsModeCombo");
    auto& usesHost = find<juce::ToggleButton> (*page, "UseHostSettingToggle");
    EXPECT_EQ (mode.getText(), "Linear");

    // Entry 2 of the box is stored as mode 1, and the use of the host's setting adds 4096:
    // together 4097. The box is then disabled, since the host decides.
    mode.setSelectedId (2, juce::sendNotificationSync);
    click (usesHost);
    EXPECT_EQ (stored (controlsSettings, "EditMode"), 4097u);
    EXPECT_FALSE (mode.isEnabled());

    // Written behind the page's back, as another program would: 8194 is 8192 for the alternate key
    // plus mode 2, without the host's 4096.
    OsDataSetVal (controlsSettings, "EditMode", 8194, 0);
    OsDataSetVal (controlsSettings, "LightweightAUBypass", 0, 0);
    // The page has to notice by itself, so the test waits up to three seconds. The remaining
    // controls are checked without a further wait and must have been updated together with the
    // mode.
    EXPECT_TRUE (runUntil ([&] { return mode.getText() == "Linear"; }, 3000));
    EXPECT_FALSE (usesHost.getToggleState());
    EXPECT_EQ (find<juce::ComboBox> (*page, "ModiferCombo").getText(), "Option");
    // The toggle shows the reverse of the stored LightweightAUBypass: 0 means on.
    EXPECT_TRUE (find<juce::ToggleButton> (*page, "AU Dealloc Toggle").getToggleState());
}

TEST_F (Panel, ConsentIsStoredAndShownAsItIs)
{
    constexpr auto key = "Software\\Zentara Audio\\SendUserMetrics";
    const auto page = open<ZTKConfigurationPanel>();
    auto& consent = find<juce::ToggleButton> (*page, "SendUserMetricsSettingToggle");
    // Before the click the page must neither show consent nor store it.
    EXPECT_FALSE (consent.getToggleState());
    EXPECT_EQ (stored (key, "SendUserMetrics"), 0u);
    click (consent);
    EXPECT_EQ (stored (key, "SendUserMetrics"), 1u);
    EXPECT_TRUE (consent.getToggleState());
}

TEST (SystemSettings, AWordHoldsModeAndKeys)
{
    struct Case
    {
        unsigned word;
        int mode, usesHost, alternateKey;
    };
    // The low bits hold the mode, 4096 the use of the host's setting and 8192 the alternate key:
    // 12289 is 8192 + 4096 + 1. A low part of 7 is beyond the known modes and reads as 4.
    for (const auto& c :
         { Case{ 2, 2, 0, 0 }, Case{ 12289, 1, 1, 1 }, Case{ 7, 4, 0, 0 }, Case{ 4103, 4, 1, 0 } })
    {
        OsDataSetVal (controlsSettings, "EditMode", c.word, 0);
        EXPECT_EQ (CZTKSystemSettings::ControlsMode(), c.mode) << c.word;
        EXPECT_EQ (CZTKSystemSettings::UseHostControlsModeSetting(), c.usesHost) << c.word;
        EXPECT_EQ (CZTKSystemSettings::UseAlternateResetKey(), c.alternateKey) << c.word;
    }
    // A mode that does not exist is refused with 0 and leaves the stored word alone, here the 4103
    // of the last case above. The default mode is accepted with 1 and stores 0.
    EXPECT_EQ (CZTKSystemSettings::SetControlsMode ((CZTKSystemSettings::ControlsMode_t) 5, 0, 0), 0);
    EXPECT_EQ (stored (controlsSettings, "EditMode"), 4103u);
    EXPECT_EQ (CZTKSystemSettings::SetControlsMode (CZTKSystemSettings::kDefaultMode, 0, 0), 1);
    EXPECT_EQ (stored (controlsSettings, "EditMode"), 0u);
}

//======================================================================================================================
TEST_F (Panel, FirewireTellsWhatFitsAndLeavesARunningHostAlone)
{
    driver.AddUnit (1, 3, 4);
    driver.buses = { StudioDriver::firewireBus (1), StudioDriver::firewireBus (2) };
    const auto page = open<ZTKFirewirePanel>();
    auto& share = find<ZTKSpinner> (*page, "ZTK-2 FireWire Bandwidth Allocation combo");
    auto& count = find<juce::Label> (*page, "Maximum Stereo Plugins");
    auto& rate = find<juce::ComboBox> (*page, "Sample Rate To Calculate Plug-In Count");
    EXPECT_EQ (find<juce::Label> (*page, "Current Link Speed Text").getText(), "800, 800");

    const int at44 = count.getText().getIntValue();
    const auto perPlugin = ZTK2InfoRef()->AssumedBandwidthPerPlugin (44100);
    // Repeats the page's sum for a share of 65 percent of both buses together. These are whole
    // numbers, so the order of the divisions matters: dividing by 100 last could give another
    // count.
    EXPECT_EQ ((uint32_t) at44, 65 * (2 * driver.buses[0].maximumBandwidth / 100) / perPlugin);
    // The ids of this box are the sample rates themselves. A higher rate takes more bandwidth per
    // plug-in, so fewer fit.
    rate.setSelectedId (96000, juce::sendNotificationSync);
    EXPECT_LT (count.getText().getIntValue(), at44);

    // 90 is cut to the highest share, 85, and after an empty text the share is still 85.
    constexpr std::pair<const char*, uint32_t> typed[] = { { "70", 70 }, { "90", 85 }, { "", 85 } };
    for (const auto& [text, applied] : typed)
    {
        share.setText (text, juce::sendNotificationSync);
        EXPECT_EQ (driver.share, applied) << text;
    }

    // With a host running the page shows the share which that host holds, not the 85 set just
    // before, and does not let it be changed.
    driver.openHost();
    page->UpdateControlsFromDevices (ZTK2InfoRef().get());
    EXPECT_FALSE (share.isEnabled());
    EXPECT_EQ (share.getText(), "20%") << "what the host has got";
}

TEST_F (Panel, ASecondFirewireBusThatComesHasItsName)
{
    driver.AddUnit (1, 3, 4);
    driver.buses = { StudioDriver::firewireBus (1) };
    const auto page = open<ZTKFirewirePanel>();
    // The bus arrives after the page was laid out, so the update has to bring up its caption and
    // meter.
    driver.buses.push_back (StudioDriver::firewireBus (2));
    page->UpdateControlsFromDevices (ZTK2InfoRef().get());
    for (const char* name : { "Bus 1 Meter", "Bus 2 Meter" })
    {
        const auto& caption = find<juce::Label> (*page, name + juce::String ("-Label"));
        // Being found is not enough, as the search also returns hidden controls.
        EXPECT_TRUE (caption.isVisible()) << name;
        EXPECT_GE (find<juce::Slider> (*page, name + juce::String ("-Meter")).getY(), caption.getBottom())
            << name;
    }
}

TEST_F (Panel, TheListHasARowForEachFourDSPs)
{
    using Row = SysInfoRowData;
    struct Case
    {
        std::vector<uint32_t> dspsOfUnits;
        int rows, cards;
    };
    // A unit takes a row for each four DSPs or part of four, and the list is filled up to at least
    // eight rows. Five units of six DSPs take two rows each, 10 in all; nine units of four take 9;
    // no unit at all still gives 8. A unit has one card however many rows it takes.
    for (const auto& c : { Case{ {}, 8, 0 }, Case{ { 8 }, 8, 1 }, Case{ { 4, 4, 4, 4, 4, 4, 4, 4, 4 }, 9, 9 },
                           Case{ { 6, 6, 6, 6, 6 }, 10, 5 }, Case{ { 20 }, 8, 1 } })
    {
        // The same driver serves all cases, so the units of the case before have to go first.
        driver.units.clear();
        for (const auto dsps : c.dspsOfUnits)
            driver.AddUnit (driver.units.size() + 1, 5, dsps);
        ZTKSysInfoListModel rows;
        rows.Initialize();
        EXPECT_EQ (rows.getNumRows(), c.rows);
        int cards = 0;
        for (int row = 0; row < rows.getNumRows(); ++row)
        {
            // Given no component to reuse, the model makes a new one, which then belongs to the
            // caller.
            const std::unique_ptr<juce::Component> card (
                rows.refreshComponentForCell (row, 1, false, nullptr));
            // The power button marks a card: the comparison adds 1 for a row that has one.
            cards += findOrNull<juce::ImageButton> (*card, "DeviceEnable") != nullptr;
        }
        EXPECT_EQ (cards, c.cards);
    }
    static_assert (Row::maxDSPs == 8);
}

TEST_F (Panel, AListThatScrollsEndsWithTheLastUnit)
{
    // The first pass has no units and gets eight rows. The second has four units of four DSPs and
    // must get just four, without the empty rows that the bare model adds up to eight.
    for (const int rows : { 8, 4 })
    {
        while (rows == 4 && driver.units.size() < 4)
            driver.AddUnit (driver.units.size() + 1, 5, 4);
        ZTKSysInfoList list ("units");
        list.setSize (470, 280);
        EXPECT_EQ (list.getModel()->getNumRows(), rows);
    }
}

TEST_F (Panel, APowerButtonShowsAndSwitchesTheUnitOfItsRow)
{
    driver.AddUnit (1, 5, 4).info.allocationEnabled = 0;
    driver.AddUnit (2, 5, 4);
    const auto page = open<ZTKSystemInfoPanel>();
    // This reference is used again after the update below, so the page must keep the row's button
    // and not make a new one.
    auto& power = find<juce::ImageButton> (*page, "DeviceEnable");
    EXPECT_FALSE (power.getToggleState());

    // The second unit moves up into the first row.
    driver.RemoveUnit (1);
    page->UpdateControlsFromDevices (ZTK2InfoRef().get());
    // The button was off for unit 1 and must now show unit 2, which is on.
    EXPECT_TRUE (power.getToggleState());
    click (power);
    ASSERT_EQ (driver.CallsTo ("SetAllocationEnabled").size(), 1u);
    EXPECT_EQ (driver.units[0].info.allocationEnabled, 0u);
    EXPECT_FALSE (power.getToggleState());

    // This click asks for the unit to be switched on. As the driver does not obey, the button must
    // not stay on.
    driver.obeys = false;
    click (power);
    EXPECT_FALSE (power.getToggleState()) << "the unit is still off";
}

TEST_F (Panel, TheFirewirePageComesAndGoesWithItsUnits)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display here";

    driver.AddUnit (1, 3, 4);
    driver.buses = { StudioDriver::firewireBus (1) };
    ZTKMeterSettingsDialog dialog;
    dialog.Initialize();
    dialog.SetTabIndexAndShow (kPageFireWire);
    EXPECT_NE (dynamic_cast<ZTKFirewirePanel*> (dialog.GetCurrentContentComponent()), nullptr);
    takePicture (dialog, "dialog-firewire");

    // The open page loses its reason to exist, and the update has to move the dialog to the
    // configuration page.
    driver.buses.clear();
    dialog.Update();
    EXPECT_EQ (dialog.GetTabIndex(), kPageConfiguration);
    // Asking for the absent page must be refused as well, leaving the current page where it is.
    dialog.SetTabIndexAndShow (kPageFireWire);
    EXPECT_EQ (dialog.GetTabIndex(), kPageConfiguration) << "nobody could leave it by a click";
}

//======================================================================================================================
/** With $ZT_PICTURES all pages are kept as pictures to look at. */
TEST_F (Panel, AllPagesPaintWithAnyUnits)
{
    struct Case
    {
        const char* name;
        std::vector<std::pair<int, uint32_t>> units; ///< types and numbers of DSPs
        int buses;
        bool isHostOpen;
    };
    const Case cases[] = {
        { "none", {}, 0, false },
        { "one", { { 5, 4 } }, 0, true },
        { "eight",
          { { 20, 6 }, { 28, 2 }, { 4, 8 }, { 18, 4 }, { 0, 1 }, { 24, 8 }, { 26, 4 }, { 14, 4 } },
          0,
          true },
        { "firewire", { { 3, 4 }, { 2, 4 } }, 2, false },
    };
    for (const auto& c : cases)
    {
        driver.units.clear();
        // Sessions beyond the first are dropped, so that a host opened in one case does not linger
        // into the next.
        driver.sessions.resize (1);
        driver.buses.assign ((size_t) c.buses, StudioDriver::firewireBus (1));
        for (const auto& [type, dsps] : c.units)
            driver.AddUnit (driver.units.size() + 1, (ZTK2DeviceType) type, dsps);
        if (c.isHostOpen)
            driver.openHost();

        // All four pages are open at once on the same driver, made in the order listed.
        const std::pair<const char*, std::unique_ptr<ZTKSettingsPanelBase>> pages[] = {
            { "info", open<ZTKSystemInfoPanel>() },
            { "configuration", open<ZTKConfigurationPanel>() },
            { "firewire", open<ZTKFirewirePanel>() },
            { "help", open<ZTKHelpAndSupportPanel>() },
        };
        for (const auto& [name, page] : pages)
        {
            // The picture's name joins page and case, as in "info-none".
            EXPECT_TRUE (takePicture (*page, juce::String (name) + "-" + c.name).isValid());
        }
    }
}
} // namespace
