/*
 * Shows the parameter grid of one insert and checks its layout, its choice buttons and its undo
 * steps. The fixture makes a window, a plug-in instance and the instance's editor. A test then
 * hands the mixer a parameter description built as JSON, and the grid rebuilds its cells from
 * that. Clicks from a simulated hand come back as values on a parameter path, where a listener
 * keeps the latest one.
 */
#include "plugins/Rack_DynamicInstance.h"
#include "plugins/Rack_DynamicView.h"
#include "support/ConsoleFixture.h"
#include "support/Hand.h"

namespace
{
/** The grid of the first insert of the first input, described by the test in the engine's place. */
class ParameterGridTest : public ConsoleFixture
{
protected:
    void SetUp() override
    {
        if (! HiddenDisplay::get().isRunning())
            GTEST_SKIP() << "no display here";
        makeMixer (2);
        window = std::make_unique<Rack_Window> (console);
        plugIn = std::make_unique<Rack_DynamicInstance> (*window, "ZTK Plate", kAreaInput, 0, 0);
        grid.reset (plugIn->createEditorIfNeeded());
    }

    void TearDown() override
    {
        // The processor must forget its active editor before the editor is destroyed. The grid is
        // null when SetUp skipped, because TearDown runs even then.
        if (grid != nullptr)
            plugIn->editorBeingDeleted (grid.get());
    }

    // Children are keyed "0" to count - 1, and the key is the parameter's index. The default "[]"
    // gives parameters without choices.
    static juce::var parameters (int count, const char* steps = "[]")
    {
        juce::StringArray children;
        for (int i = 0; i < count; ++i)
            children.add ("\"" + juce::String (i) + R"(": {"properties": {"Name": {"value": "Gain"}, )"
                          + R"("StepValue": {"values": )" + steps + "}}}");
        return juce::JSON::parse ("{\"children\": {" + children.joinIntoString (", ") + "}}");
    }

    void describe (const juce::var& description)
    {
        mixer.ParseInsertParameters (kAreaInput, 0, 0, description);
    }

    juce::String choicePath (int parameter)
    {
        return console.GetMixerPaths()->GetParameterPropertyValuePath (kAreaInput, 0, 0, parameter,
                                                                       "StepValue");
    }

    // Members are destroyed from the last to the first, so the grid goes before its plug-in and
    // the plug-in before the window it refers to.
    std::unique_ptr<Rack_Window> window;
    std::unique_ptr<Rack_DynamicInstance> plugIn;
    std::unique_ptr<juce::AudioProcessorEditor> grid;
};

/** Hears which choice the grid sets. */
struct ChoiceListener : Rack_PathListener
{
    using Rack_PathListener::Rack_PathListener;
    void updatePath (const juce::String&, const juce::var& value, const juce::var&) override
    {
        choice = value.toString();
    }
    juce::String choice;
};

TEST_F (ParameterGridTest, TakesTheRoomOfItsParameters)
{
    // Cells are 100 wide and 135 high, six to a row, below a strip of 40. The seventh parameter
    // therefore starts a second row at y = 40 + 135 = 175, and the height becomes 40 + 2 * 135 =
    // 310.
    const struct
    {
        int count;
        juce::Rectangle<int> size;
        juce::Point<int> last;
    } cases[] = { { 4, { 400, 175 }, { 300, 40 } },
                  { 7, { 600, 310 }, { 0, 175 } },
                  { 13, { 600, 445 }, { 0, 310 } } };
    for (const auto& test : cases)
    {
        describe (parameters (test.count));
        EXPECT_EQ (grid->getLocalBounds(), test.size);
        ASSERT_EQ (grid->getNumChildComponents(), test.count);
        EXPECT_EQ (grid->getChildComponent (test.count - 1)->getPosition(), test.last);
    }

    mixer.ParseInsertParameters (kAreaAux, 0, 0, parameters (2));
    EXPECT_EQ (grid->getNumChildComponents(), 13) << "another channel's plug-in";
    // An empty description takes away all cells and the width with them, and only the strip's
    // height of 40 is left.
    describe ({});
    EXPECT_EQ (grid->getLocalBounds(), juce::Rectangle<int> (0, 40));
}

TEST_F (ParameterGridTest, ChoicesAreMadeWhereTheyAreShown)
{
    Hand hand;
    ChoiceListener engine (console);
    grid->addToDesktop (0);
    grid->setVisible (true);
    const struct
    {
        const char *steps, *present;
        int y;
        const char* chosen;
    } cases[] = {
        { R"(["A", "B", "C"])", "A", 15, "A" },  { R"(["A", "B", "C"])", "B", 16, "A" },
        { R"(["A", "B", "C"])", "A", 55, "B" },  { R"(["A", "B", "C"])", "A", 134, "C" },
        { R"(["A", "B", "C"])", "A", 135, "A" }, { R"(["Out", "In"])", "Out", 90, "In" },
        { R"(["Out", "In"])", "In", 90, "Out" }, { R"(["Out", "In"])", "?", 90, "Out" },
        { R"(["Only"])", "?", 30, "?" },
    };
    for (const auto& test : cases)
    {
        // what is no object still counts
        auto description = parameters (2, test.steps);
        // Child "0" is no object and gets no cell, yet the remaining cell must still set parameter
        // 1, not parameter 0.
        description["children"].getDynamicObject()->setProperty ("0", false);
        describe (description);
        ASSERT_EQ (grid->getNumChildComponents(), 1);
        engine.setPath (choicePath (1));
        // The listener hears the present value first, so a click that changes nothing leaves that
        // value in engine.choice.
        engine.emulateSetValue (choicePath (1), test.present);

        hand.click (*grid->getChildComponent (0), { 50, test.y });
        EXPECT_EQ (engine.choice, test.chosen) << test.steps << " at " << test.y;
    }
}

TEST_F (ParameterGridTest, SlidingOverThreeButtonsIsOneStep)
{
    Hand hand;
    ChoiceListener engine (console);
    grid->addToDesktop (0);
    grid->setVisible (true);
    describe (parameters (1, R"(["A", "B", "C"])"));
    engine.setPath (choicePath (0));

    auto& cell = *grid->getChildComponent (0);
    hand.moveTo (cell, { 50, 30 });
    hand.press();
    // The button stays down for all three moves. At 200 the hand is below the 135 pixels of the
    // cell and the last choice, C, holds.
    for (const auto& [y, choice] : { std::pair (70, "B"), { 110, "C" }, { 200, "C" } })
    {
        hand.moveTo (cell, { 50, y });
        EXPECT_EQ (engine.choice, choice);
        EXPECT_TRUE (mixer.GetUndoRecording());
    }
    hand.release();
    EXPECT_FALSE (mixer.GetUndoRecording());
}
} // namespace
