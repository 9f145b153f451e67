// A knob in the user's hand: how far it turns, what it tells, and what it leaves behind.

#include "support/ConsoleOnScreen.h"

#include "client/MxClnt_Mixer.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "widgets/Rack_Knob.h"

namespace
{
class Knobs : public ConsoleOnScreen
{
protected:
    void prepare() override
    {
        knob = std::make_unique<Rack_Knob> (*window);
        knob->setRange (0, 1);
        knob->setBounds (100, 100, 80, 80);
        knob->onValueChange = [this] { ++changes; };
        page.addAndMakeVisible (*knob);
        show (page, 400, 300);
    }

    bool isRecordingUndo() { return mixer.GetUndoRecording(); }

    // Leaves the button down, so the caller can check the turn under way and has to release it.
    // Multiplying before dividing gives { 25, -25 } whole steps of (5, -5).
    void dragAndHold (juce::Point<int> by)
    {
        hand->moveTo (*knob);
        hand->press();
        for (int i = 1; i <= 5; ++i)
            hand->moveTo (*knob, knob->getLocalBounds().getCentre() + by * i / 5);
    }

    juce::Component page;
    std::unique_ptr<Rack_Knob> knob;
    int changes = 0;
};

TEST_F (Knobs, TurnToTheRightAndUpInOneUndoStepAndFinelyWithShift)
{
    knob->setExtValue (0.5f);
    dragAndHold ({ 25, -25 });
    EXPECT_NEAR (knob->getValue(), 0.7, 0.001);
    EXPECT_TRUE (isRecordingUndo());

    knob->setExtValue (0.1f); // the mixer's echo has to wait
    EXPECT_NEAR (knob->getValue(), 0.7, 0.001);
    hand->release();
    EXPECT_FALSE (isRecordingUndo());
    // Accepted again once the button is up. The first drag made 0.2, from 0.5 to 0.7; with Shift
    // the same path makes half of that, hence 0.6.
    knob->setExtValue (0.5f);

    hand->hold ("Shift_L", true);
    dragAndHold ({ 25, -25 });
    hand->release();
    hand->hold ("Shift_L", false);
    EXPECT_NEAR (knob->getValue(), 0.6, 0.001);
}

TEST_F (Knobs, LeaveNoRecordingBehindWhenTheyGoInTheMiddleOfATurn)
{
    dragAndHold ({ 20, 0 });
    ASSERT_TRUE (isRecordingUndo());
    // Deleting the knob while the button is down must end the recording, as no release can reach
    // it any more.
    knob = nullptr;
    EXPECT_FALSE (isRecordingUndo());
    hand->release();
}

// The value is 0 after both rounds, so the count of callbacks tells them apart: one for the whole
// five-step drag, or none.
TEST_F (Knobs, AreSetToTheirDefaultByCtrlUnlessTheyAreDisabled)
{
    for (const bool enabled : { true, false })
    {
        changes = 0;
        knob->setEnabled (enabled);
        hand->hold ("Control_L", true);
        dragAndHold ({ 30, 0 });
        hand->release();
        hand->hold ("Control_L", false);
        EXPECT_EQ (changes, enabled ? 1 : 0); // its section sets the value
        EXPECT_EQ (knob->getValue(), 0);
    }
}

TEST_F (Knobs, ShowThatTheKeysTurnThem)
{
    knob->SetKnobInfoID ("Pan");
    // Sets 0.5 first, so that the pictures differ by the mark and not by the turn. The pixel is at
    // the top middle of the knob's image: 80 high with an image of 46 gives y = 40 - 23 = 17.
    const auto isMarked = [&]
    {
        knob->setExtValue (0.5f);
        const auto picture = takePicture (*knob, "knob");
        return picture
                   .getPixelAt (knob->getWidth() / 2, knob->getHeight() / 2 - knob->GetKnobInfo()->height / 2)
                   .getBlue()
               > 128;
    };
    hand->click (*knob);
    EXPECT_FALSE (isMarked());

    // isMarked() has just set 0.5, so a step up by the key ends above it.
    hand->type (juce::KeyPress (juce::KeyPress::upKey));
    EXPECT_GT (knob->getValue(), 0.5);
    EXPECT_TRUE (isMarked());

    juce::Component::unfocusAllComponents();
    EXPECT_FALSE (isMarked());
}
} // namespace
