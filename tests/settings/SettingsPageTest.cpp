// The settings page without a mixer: which tabs there are, and what its lists show and send.

#include "support/ConsoleOnScreen.h"

#include "client/MxClnt_Mixer.h"
#include "settings/Rack_CoreAudioSettings.h"
#include "settings/Rack_DisplaySettings.h"
#include "settings/Rack_HardwareSettings.h"
#include "settings/Rack_SettingsPage.h"
#include "settings/Rack_SnapshotInfo.h"
#include "settings/RemoveDevice.h"
#include "settings/ShowChoices.h"
#include "widgets/Rack_NumberField.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_Selection.h"

namespace
{
/** All lists below a component, in the order in which they were made. */
std::vector<juce::ComboBox*> findLists (juce::Component& parent)
{
    // Only direct children are looked at. The tests below pick lists by their place in this order.
    std::vector<juce::ComboBox*> lists;
    for (auto* child : parent.getChildren())
        if (auto* list = dynamic_cast<juce::ComboBox*> (child))
            lists.push_back (list);
    return lists;
}

using SettingsPage = ConsoleOnScreen;

TEST_F (SettingsPage, FallsBackToTheHardwareWhenAViewLosesItsPlace)
{
    auto& selection = *window->GetSelection();
    Rack_SettingsPage page (*window);
    show (page, 680, 820);

    // Each pair holds the view that is open and the one expected after the change from TB to FW.
    // The last two views are there in both modes and must stay.
    for (const auto& [display, afterwards] : { std::pair{ kSettingsIOMatrix, kSettingsHardware },
                                               { kSettingsNetwork, kSettingsHardware },
                                               { kSettingsLog, kSettingsHardware },
                                               { kSettingsTest, kSettingsTest },
                                               { kSettingsMIDI, kSettingsMIDI } })
    {
        // Every round starts from TB again, and the loop runs before the view is chosen, so that
        // the page already offers it.
        mixer.deviceConnectionMode.Set ("TB", false);
        runFor (20);
        selection.SetSettingsDisplay (display);
        mixer.deviceConnectionMode.Set ("FW", false);
        runFor (20);
        EXPECT_EQ (selection.GetSettingsDisplay(), afterwards) << "from display " << display;
    }
}

TEST_F (SettingsPage, AsksNoLongerWhetherToRemoveAUnitThatIsBack)
{
    makeMixer (2);
    mixer.deviceHwID.Set (0, 0xa1b2c3, false);
    mixer.deviceOnline.Set (0, false, false);
    // The number from before is taken once, when the lambda is made, so only panels opened since
    // then are counted. The loop runs first, to let panels open and close.
    const auto countPanels = [before = juce::Desktop::getInstance().getNumComponents()]
    {
        runFor (100);
        return juce::Desktop::getInstance().getNumComponents() - before;
    };
    const auto newest = []
    {
        const auto& desktop = juce::Desktop::getInstance();
        return desktop.getComponent (desktop.getNumComponents() - 1);
    };

    RemoveDevice (*window, 0);
    EXPECT_EQ (countPanels(), 1);
    // The question was about the former unit. Left open, it could remove the wrong one.
    mixer.deviceHwID.Set (0, 0xa1b2c4, false); // another one has taken its place
    EXPECT_EQ (countPanels(), 0);

    RemoveDevice (*window, 0);
    EXPECT_EQ (countPanels(), 1);
    // This pointer becomes null when its panel is deleted. The count alone would not show that one
    // panel has taken the place of another, as it stays at 1.
    juce::Component::SafePointer<juce::Component> asked = newest();
    mixer.deviceName.Set (0, "Corvane - 2", false); // units are called after their places
    EXPECT_EQ (countPanels(), 1);
    EXPECT_EQ (asked, nullptr) << "it is asked anew";
    mixer.deviceOnline.Set (0, true, false);
    EXPECT_EQ (countPanels(), 0);
}

TEST_F (SettingsPage, ShowsCountsThatAreInNoList)
{
    mixer.numRoutes.Set (kAreaInput, 64, false);
    mixer.numRoutes.Set (kAreaOutput, 24, false);
    Rack_CoreAudioSettings matrix (*window);
    show (matrix, 680, 600);

    const auto lists = findLists (matrix);
    ASSERT_EQ (lists.size(), 3u);
    EXPECT_EQ (lists[1]->getText(), "64");
    // An id of 0 means that no entry is selected. 24 is not among the choices, so it appears as
    // the text for an empty selection.
    EXPECT_EQ (lists[2]->getSelectedId(), 0);
    EXPECT_EQ (lists[2]->getTextWhenNothingSelected(), "24");
}

TEST_F (SettingsPage, OffersTheLargestCueCountThatCanBeHad)
{
    // 8 is the only value that is not enabled, and the mixer is set to just that one. The largest
    // that can be had is therefore 4.
    mixer.ParseCueBusCount (juce::JSON::parse (R"([{"value": 1}, {"value": 2}, {"value": 4},
                                                   {"value": 8, "enabled": false}])"));
    mixer.cueBusCount.Set (8, false);
    juce::Component header;
    Rack_HardwareSettings hardware (*window, header);
    show (hardware, 680, 700);

    const auto lists = findLists (hardware);
    // The list is recognised by its contents, three entries of which the first reads "2", as it
    // has no fixed place here.
    const auto cues =
        std::find_if (lists.begin(), lists.end(),
                      [] (auto* list) { return list->getNumItems() == 3 && list->getItemText (0) == "2"; });
    ASSERT_NE (cues, lists.end());
    EXPECT_EQ ((*cues)->getSelectedId(), 4);
}

TEST_F (SettingsPage, HasAllOptionsOfAUnitInALowWindowToo)
{
    juce::Component header;
    Rack_HardwareSettings hardware (*window, header);
    show (hardware, 680, 280);

    juce::Viewport* view = nullptr;
    for (auto* child : hardware.getChildren())
        view = view == nullptr ? dynamic_cast<juce::Viewport*> (child) : view;
    // The first viewport among the children is taken; without one the rest has nothing to look at.
    ASSERT_NE (view, nullptr);
    EXPECT_TRUE (view->canScrollVertically());
    const auto& options = *view->getViewedComponent();
    // A viewport scrolls no further than its content reaches, so an option outside the content's
    // bounds could never be seen.
    for (const auto* option : options.getChildren())
        if (option->isVisible())
            EXPECT_TRUE (options.getLocalBounds().contains (option->getBounds())) << option->getName();

    // With enough height for everything the scrolling has to end again.
    hardware.setSize (680, 800);
    EXPECT_FALSE (view->canScrollVertically());
}

TEST_F (SettingsPage, StoresWhatIsTypedUnlessEscapeIsPressed)
{
    Rack_DisplaySettings display (*window);
    show (display, 680, 600);
    auto& field = dynamic_cast<Rack_EditText&> (*display.findChildWithID ("Settings Display Timeout"));
    auto& preferences = *console.GetPreferences();
    Hand hand;

    // Selects the old text with Ctrl+A so that the new one replaces it, ends with the given key,
    // and gives what the field shows afterwards. The loop runs after the click, so that the field
    // has the focus before the keys come.
    const auto type = [&] (const char* text, int key)
    {
        hand.click (field);
        runFor (50);
        hand.type (juce::KeyPress ('a', juce::ModifierKeys::ctrlModifier, 0));
        hand.type (text);
        hand.type (juce::KeyPress (key));
        runFor (50);
        return field.GetText();
    };
    // Each line builds on the value stored before. "12abc" gives 12, Escape brings 12 back, Tab
    // stores 8, a text without a number leaves 8, and -3 is raised to 1.
    EXPECT_EQ (type ("12abc", juce::KeyPress::returnKey), "12");
    EXPECT_EQ (preferences.GetTimeoutSeconds(), 12);
    EXPECT_EQ (type ("7", juce::KeyPress::escapeKey), "12");
    EXPECT_EQ (type ("8", juce::KeyPress::tabKey), "8");
    EXPECT_EQ (type ("abc", juce::KeyPress::returnKey), "8");
    EXPECT_EQ (type ("-3", juce::KeyPress::returnKey), "1");
    EXPECT_EQ (preferences.GetTimeoutSeconds(), 1);
}

TEST (ListOfChoices, StaysAsItIsWhenNothingHasChanged)
{
    juce::ComboBox box;
    const std::vector<Choice> choices{ { "OFF", 1 }, { "ON", 2, false } };
    ShowChoices (box, choices, 1);
    box.setItemEnabled (2, false);
    box.getRootMenu()->addSeparator(); // gone when it is filled again

    // Counts the menu's entries including separators, which the box's own count of items leaves
    // out.
    const auto numEntries = [&box]
    {
        int count = 0;
        for (juce::PopupMenu::MenuItemIterator entry (*box.getRootMenu()); entry.next();)
            ++count;
        return count;
    };
    const auto before = numEntries();
    // Only the selection differs, so the separator must survive. The shorter list below does force
    // a refill, and one entry remains.
    ShowChoices (box, choices, 2);
    EXPECT_EQ (numEntries(), before);
    EXPECT_EQ (box.getSelectedId(), 2);
    ShowChoices (box, { { "OFF", 1 } }, 1);
    EXPECT_EQ (numEntries(), 1);
}

TEST_F (SettingsPage, TakesAChoiceAlsoWhenTheMixerChangesMeanwhile)
{
    struct Listener : juce::ComboBox::Listener
    {
        void comboBoxChanged (juce::ComboBox* box) override { chosen = box->getSelectedId(); }
        int chosen = 0;
    } listener;
    juce::ComboBox box;
    box.addListener (&listener);
    const std::vector<Choice> choices{ { "INTERNAL", 1 }, { "ADAT", 2 }, { "S/PDIF", 3 } };
    ShowChoices (box, choices, 1);

    // The listener is not told yet: its message still waits when the next line shows the mixer's
    // old value. That must not turn the choice of 2 into 1.
    box.setSelectedId (2); // as the menu does, which tells by a message
    ShowChoices (box, choices, 1);
    runFor (20);
    EXPECT_EQ (listener.chosen, 2);
    // Since nothing takes the choice over, the box goes back to 1 after a while.
    runFor (200);
    EXPECT_EQ (box.getSelectedId(), 1) << "what the mixer has";
}

TEST (SnapshotName, IsWhatStandsBehindItsPosition)
{
    // A name counts only behind exactly one slash, and loses a position such as "012 - ". With no
    // slash or with two a dash is shown. The text in brackets has no slash either but is shown as
    // it is.
    for (const auto& [path, shown] : { std::pair{ "Set/012 - Bridge", "Bridge" },
                                       { "Set/Bridge", "Bridge" },
                                       { "Set/", "" },
                                       { "Bridge", "-" },
                                       { "a/b/c", "-" },
                                       { "", "-" },
                                       { "[ VEZIDEVEVU CUE ]", "[ VEZIDEVEVU CUE ]" } })
        EXPECT_EQ (Rack_SnapshotInfo::GetDisplayedName (path), shown) << path;
}

TEST (NumberField, TakesWhatATextBeginsWith)
{
    // Leading blanks are skipped, a comma serves as a decimal point, and too large a number is cut
    // to 1.0e9. An empty result means that there is no number, which keeps "abc" apart from "0".
    const std::pair<const char*, std::optional<double>> cases[] = {
        { "12abc", 12 }, { " -3,5 dB", -3.5 },        { "96.25", 96.25 }, { "0", 0 },    { "abc", {} },
        { "", {} },      { "99999999999999", 1.0e9 }, { "-", {} },        { ",5", 0.5 },
    };
    for (const auto& [text, number] : cases)
        EXPECT_EQ (Rack_NumberField::parse (text), number) << text;
}
} // namespace
