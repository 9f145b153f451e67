/*
 * Opens the popovers for inserts, presets and tempo on a hidden display and works their lists and
 * fields by calling the components directly. The fixture loads three plug-in names into the mixer
 * and makes a window; each test then builds its own popover on it. What was chosen is read back
 * from the slots of the mixer, from its tempo, or from the level the popover is at.
 */
#include "inserts/Rack_InsertPopover.h"
#include "inserts/Rack_TempoPopover.h"
#include "plugins/Rack_PlugInListBox.h"
#include "settings/Rack_PresetListBox.h"
#include "settings/Rack_PresetOperationsView.h"
#include "support/ConsoleFixture.h"
#include "widgets/Rack_NumberField.h"

namespace
{
class PopoverTest : public ConsoleFixture
{
protected:
    void SetUp() override
    {
        if (! HiddenDisplay::get().isRunning())
            GTEST_SKIP() << "no display here";
        // makeMixer() puts these names into the tree and the mixer, so they come first. One has
        // the prefix twice, to show whether it is cut off once too often.
        plugIns = { "ZTK Gate", "ZTK ZTK Two", "ZTK Room" };
        makeMixer (2);
        window = std::make_unique<Rack_Window> (console);
    }

    // For a slot of input 0. The popover refers to the window, so a test keeps it as a local,
    // which goes before the fixture's window does.
    std::unique_ptr<Rack_InsertPopover> open (Rack_InsertPopover::EMode mode, int slot)
    {
        return std::make_unique<Rack_InsertPopover> (*window, mode, kAreaInput, 0, slot, nullptr);
    }

    std::unique_ptr<Rack_Window> window;
};

TEST_F (PopoverTest, TheChosenPlugInGoesOntoTheSlotAndChosenAgainShowsItsPresets)
{
    const auto popover = open (Rack_InsertPopover::kBrowsePlugIns, 1);
    auto& list = find<Rack_PlugInListBox> (*popover);

    list.selectRow (1);
    EXPECT_EQ (plugInsOf (kAreaInput, 0), "- ZTK ZTK Two - -") << "the name holds the prefix twice";
    EXPECT_EQ (popover->GetLevel(), 1);

    // A click on the row that is already selected goes from level 1 to 3, and one step back leads
    // to 1 again, not to 2.
    list.listBoxItemClickedWhenSelected (1);
    EXPECT_EQ (popover->GetLevel(), 3);
    popover->GoBack();
    EXPECT_EQ (popover->GetLevel(), 1);
}

TEST_F (PopoverTest, KeysLookAtThePlugInsAndReturnLoadsOne)
{
    const auto popover = open (Rack_InsertPopover::kBrowsePlugIns, 0);
    auto& list = find<Rack_PlugInListBox> (*popover);
    // These keys move the selection and must load nothing.
    for (const int key : { juce::KeyPress::endKey, juce::KeyPress::upKey })
        list.keyPressed (juce::KeyPress (key));
    EXPECT_EQ (plugInsOf (kAreaInput, 0), "- - - -");

    const auto chosen = list.getSelectedString();
    list.keyPressed (juce::KeyPress (juce::KeyPress::returnKey));
    // The list may show a shorter name than the slot holds, so the one only has to contain the
    // other.
    EXPECT_TRUE (plugInsOf (kAreaInput, 0).contains (chosen));
}

TEST_F (PopoverTest, ItsColumnsFillItAtEverySize)
{
    const auto popover = open (Rack_InsertPopover::kChannelPresets, 0);
    popover->setSize (489, 600);

    auto& presets = find<Rack_PresetListBox> (*popover);
    auto& subPresets = find<Rack_SubPresetListBox> (*popover);
    auto& strip = *presets.getParentComponent();
    EXPECT_EQ (presets.getWidth(), 239);
    // Three times 239: the strip with the columns is shifted by three whole ones, and the right
    // edge of the last column meets that of its parent.
    EXPECT_EQ (strip.getX(), -717);
    EXPECT_EQ (strip.getX() + subPresets.getRight(), strip.getParentWidth());
}

/** Somebody at another console may link the channels meanwhile. */
TEST_F (PopoverTest, ItClosesWhenItsChannelIsNoStripAnyMore)
{
    const auto popover = open (Rack_InsertPopover::kBrowsePlugIns, 0);
    // Being modal is the sign here that the popover is open. News of channel 1 leaves it so, news
    // of its own channel 0 ends it.
    popover->enterModalState (false);
    popover->ActiveChannelChanged (kAreaInput, 1);
    EXPECT_TRUE (popover->isCurrentlyModal (false));
    popover->ActiveChannelChanged (kAreaInput, 0);
    EXPECT_FALSE (popover->isCurrentlyModal (false));
}

/** Or DELETE would take the whole folder in its place. */
TEST_F (PopoverTest, ThePresetThatIsLitInAFolderIsTheOneToMoveOrDelete)
{
    mixer.ParsePlugInPresets (
        "Channel Strip", juce::JSON::parse (R"({"values": [{"value": "Drums", "type": "folder", "children":
                                  [{"value": "Room", "type": "file"}]}]})"));
    const auto popover = open (Rack_InsertPopover::kChannelPresets, 0);
    auto& operations = find<Rack_PresetOperationsView> (*popover);
    find<Rack_PresetListBox> (*popover).selectRow (0);
    // Row 0 is the folder "Drums", which can be deleted but not moved.
    EXPECT_TRUE (operations.ShowDelete() && ! operations.ShowMove()) << "the folder";

    mixer.SetChannelPreset (kAreaInput, 0, "Drums/Room");
    // This opens the folder. "Room" is lit there as the preset of the channel, so the operations
    // turn to the file.
    find<Rack_PresetListBox> (*popover).listBoxItemClickedWhenSelected (0);
    EXPECT_TRUE (operations.ShowMove());
}

TEST_F (PopoverTest, ASlipOfTheHandLeavesTheTempoAlone)
{
    mixer.SetTempo (96.0f);
    // Each call has a popover of its own, and reads the tempo before that closes. Text that is no
    // number, nothing at all and a negative value leave 96; a comma counts as a decimal point.
    const auto enter = [this] (const char* text)
    {
        Rack_TempoPopover popover (*window, nullptr);
        auto& field = find<Rack_NumberField> (popover);
        field.SetText (text);
        field.textWasEdited(); // with Return, and with a click elsewhere
        return mixer.tempo.Get();
    };
    EXPECT_EQ (enter ("abc"), 96.0f);
    EXPECT_EQ (enter (""), 96.0f);
    EXPECT_EQ (enter ("-3"), 96.0f);
    EXPECT_EQ (enter ("95,5"), 95.5f);

    // It opens at 95.5, and Escape brings that back, over the 140 set in between.
    Rack_TempoPopover popover (*window, nullptr);
    mixer.SetTempo (140.0f); // tapped meanwhile
    popover.EscapeKeyPressed (nullptr);
    EXPECT_EQ (mixer.tempo.Get(), 95.5f);
}
} // namespace
