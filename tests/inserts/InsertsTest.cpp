/*
 * Drives the inserts of the console page with a simulated mouse and keyboard, and reads the
 * outcome from the mixer. Every test starts from four filled or empty channels and finds its slots
 * by channel and number. An armed operation turns a drag into a sweep over the slots; with none
 * armed, the drag moves a plug-in. Some results are waited for rather than read at once.
 */
#include "inserts/Rack_InsertsOverview.h"
#include "inserts/Rack_VidurevPage.h"
#include "support/ConsoleOnScreen.h"
#include "widgets/Rack_Button.h"

namespace
{
/** Inserts in the strips of a console that a hand reaches. */
class InsertsTest : public ConsoleOnScreen
{
protected:
    void prepare() override
    {
        makeMixer (4);
        insert (kAreaInput, 0, { "A", "B" });
        insert (kAreaInput, 1, { "C" });
        insert (kAreaInput, 2, { "D", "E", "F", "G" });
        insert (kAreaInput, 3, {}); // the console may remember some
        page = std::make_unique<Rack_VidurevPage> (*window);
        show (*page, { 50, 50, 1000, 800 });
    }

    void TearDown() override
    {
        // The page was built on the window, so it goes before the base class cleans up.
        page = nullptr;
        ConsoleOnScreen::TearDown();
    }

    // Looks for the button in a cell that shows and belongs to the channel. The countdown is the
    // last condition, so only insert buttons lower it: for number 2 it passes two of them and
    // takes the third.
    juce::Component& slot (int channel, int number)
    {
        juce::Component* found = nullptr;
        const std::function<void (juce::Component&)> look = [&] (juce::Component& component)
        {
            auto* cell = dynamic_cast<Rack_InsertsOverview*> (&component);
            int left = number;
            for (auto* child : component.getChildren())
                if (auto* button = dynamic_cast<Rack_Button*> (child);
                    cell != nullptr && cell->IsOwnChannel (kAreaInput, channel) && cell->isShowing()
                    && button != nullptr && button->GetButtonInfoID() == "Insert-Button" && left-- == 0)
                    found = button;
                else
                    look (*child);
        };
        look (*page);
        return *found;
    }

    /** From one slot to another, in steps as a hand makes them. */
    void drag (juce::Component& from, juce::Component& to)
    {
        // Both centres are in screen coordinates, since the slots may have different parents.
        hand->drag (from, to.getScreenBounds().getCentre() - from.getScreenBounds().getCentre());
        runFor (300);
    }

    void arm (EVidurevOperation operation) { window->GetObjects().selection.SetVidurevOperation (operation); }

    // One row across the first three channels, such as "on off on".
    juce::String powersOf (int number)
    {
        juce::String powers;
        for (int channel = 0; channel < 3; ++channel)
            powers << (mixer.GetEffectPower (kAreaInput, channel, number) ? "on " : "off ");
        return powers.trim();
    }

    std::unique_ptr<Rack_VidurevPage> page;
};

TEST_F (InsertsTest, ASweepSwitchesAllPlugInsAsTheFirstOne)
{
    // The second plug-in is off before the sweep. The first one goes from on to off and the others
    // follow it; if each were toggled, the result would be "off on off".
    mixer.SetEffectPower (kAreaInput, 1, 0, false, false);
    arm (kVidurevOperationPower);
    drag (slot (0, 0), slot (2, 0));
    EXPECT_EQ (powersOf (0), "off off off");
    EXPECT_FALSE (mixer.GetUndoRecording()) << "the gesture has ended";
}

TEST_F (InsertsTest, ASweepLeavesAloneWhatHasNoStripOnItsWay)
{
    // The sweep from channel 0 to channel 2 crosses the place of channel 1, whose C must survive.
    mixer.talkbackEnabled.Set (1, true, false); // its strip stands elsewhere
    arm (kVidurevOperationRemove);
    drag (slot (0, 0), slot (2, 0));
    EXPECT_EQ (plugInsOf (kAreaInput, 0), "- B - -");
    EXPECT_EQ (plugInsOf (kAreaInput, 1), "C - - -");
    EXPECT_EQ (plugInsOf (kAreaInput, 2), "- E F G");
}

TEST_F (InsertsTest, APressCopiesOnlyAndTheNextOnePastes)
{
    arm (kVidurevOperationCopy);
    // B is copied where the press began. Dragging on over the other channels must not paste it
    // yet.
    drag (slot (0, 1), slot (2, 1));
    EXPECT_EQ (plugInsOf (kAreaInput, 1), "C - - -");
    EXPECT_EQ (window->GetObjects().selection.GetVidurevOperation(), kVidurevOperationPaste);

    hand->click (slot (1, 2));
    EXPECT_TRUE (runUntil ([this] { return plugInsOf (kAreaInput, 1) == "C - B -"; }));
}

TEST_F (InsertsTest, ADraggedPlugInMovesAndWithAltItIsCopied)
{
    drag (slot (0, 0), slot (1, 0));
    // C makes room and steps from slot 0 to slot 1.
    EXPECT_TRUE (runUntil ([this] { return plugInsOf (kAreaInput, 1) == "A C - -"; }))
        << plugInsOf (kAreaInput, 1).toStdString();
    EXPECT_EQ (plugInsOf (kAreaInput, 0), "- B - -");

    // The key is held for the whole drag, and let go before the checks.
    hand->hold ("Alt_L", true);
    drag (slot (0, 1), slot (3, 2));
    hand->hold ("Alt_L", false);
    EXPECT_TRUE (runUntil ([this] { return plugInsOf (kAreaInput, 3) == "- - B -"; }))
        << plugInsOf (kAreaInput, 3).toStdString();
    EXPECT_EQ (plugInsOf (kAreaInput, 0), "- B - -");
}

TEST_F (InsertsTest, APlugInThatIsRemovedDuringItsDragLeavesNoGap)
{
    auto& target = slot (1, 0);
    const auto place = target.getBounds();
    // The gesture is done in single steps, because drag() would also release the button.
    hand->moveTo (slot (0, 0));
    hand->press();
    hand->moveTo (target, { 10, 5 });
    hand->moveTo (target);
    // Only a slot that has left its place can show that it returns, hence the ASSERT.
    ASSERT_TRUE (runUntil ([&] { return target.getBounds() != place; })) << "it makes room";

    insert (kAreaInput, 0, {}); // by somebody else
    hand->moveTo (slot (3, 0));
    hand->release();
    EXPECT_TRUE (runUntil ([&] { return target.getBounds() == place; }, 5000));
}
} // namespace
