/*
 * Drives the manager that repaints quickly changing components apart from the rest of their
 * window. A pass over a window asks its meters whether they have changed, and those that have are
 * repainted through the toolkit or drawn straight into a given Graphics. Meter and ground count
 * questions and paints, and the tests compare the counts around a pass. Paints by the toolkit come
 * with the message loop, so it has to run before they are counted.
 */
#include "paint/Rack_FastPaintManager.h"
#include "support/HiddenDisplay.h"

#include <gtest/gtest.h>

namespace
{
struct Meter : Rack_FastPaintComponent
{
    bool CacheFastPaintData() override
    {
        ++questions;
        // Not reset here, so a meter wants a paint at each pass until a test clears the flag.
        return changed;
    }

    void paint (juce::Graphics& g) override
    {
        ++paints;
        place = g.getClipBounds();
    }

    bool changed = true;
    int questions = 0, paints = 0;
    juce::Rectangle<int> place;
};

struct Ground : juce::Component
{
    Ground() { setOpaque (true); }
    void paint (juce::Graphics& g) override
    {
        ++paints;
        g.fillAll (juce::Colours::black);
    }

    int paints = 0;
};

struct Window : juce::DocumentWindow
{
    Window() : juce::DocumentWindow ("Console", juce::Colours::black, 0)
    {
        setContentNonOwned (&ground, false);
        setBounds (10, 10, 300, 200);
        setVisible (true);
    }

    Ground ground;
};

class FastPaint : public testing::Test
{
protected:
    void SetUp() override
    {
        if (! HiddenDisplay::get().isRunning())
            GTEST_SKIP() << "no display here";
    }

    // Runs when the windows and meters of the test body are gone, and after a skipped test too.
    ~FastPaint() override { Rack_FastPaintManager::DeleteInstance(); }

    static void settle() { juce::MessageManager::getInstance()->runDispatchLoopUntil (150); }

    Rack_FastPaintManager& manager = *Rack_FastPaintManager::CreateInstance();
};

TEST_F (FastPaint, AMovingMeterRepaintsNothingButItself)
{
    Window window;
    Meter moving, still, hidden, outside;
    juce::Component invisible;
    // The toolkit leaves out what an opaque child covers; without this the ground would be painted
    // beneath each step.
    moving.setOpaque (true);
    still.changed = false;
    for (juce::Component* child :
         { (juce::Component*) &moving, (juce::Component*) &still, &invisible, (juce::Component*) &outside })
        window.ground.addAndMakeVisible (child);
    // Visible itself, but in a parent that isn't; `outside` ends at x = -40, left of the ground.
    // Neither may be asked.
    invisible.addAndMakeVisible (hidden);
    invisible.setVisible (false);
    moving.setBounds (20, 30, 10, 100);
    still.setBounds (40, 30, 10, 100);
    hidden.setBounds (0, 0, 10, 10);
    outside.setBounds (-50, 0, 10, 10);
    settle();

    // The toolkit paints a whole window, now and then, when it finds it active. That is not what is looked for.
    bool isMeterAlone = false;
    // One attempt in which the moving meter is painted once, and nothing else, is enough. The
    // questions must be right in each.
    for (int attempt = 1; attempt <= 10 && ! isMeterAlone; ++attempt)
    {
        const int paintsOfGround = window.ground.paints, paintsOfStill = still.paints, paints = moving.paints;
        manager.RepaintFastComponents (&window);
        settle();
        EXPECT_EQ (moving.questions, attempt) << "each question moves a meter by one step";
        EXPECT_EQ (still.questions, attempt);
        EXPECT_GT (moving.paints, paints);
        isMeterAlone = moving.paints == paints + 1 && still.paints == paintsOfStill
                       && window.ground.paints == paintsOfGround;
    }
    EXPECT_TRUE (isMeterAlone);
    EXPECT_EQ (hidden.questions, 0);
    EXPECT_EQ (outside.questions, 0);

    const auto asked = moving.questions;
    window.setMinimised (true);
    settle();
    manager.RepaintFastComponents (&window);
    // The display may not minimise the window; then the meter is still asked.
    EXPECT_EQ (moving.questions, window.isMinimised() ? asked : asked + 1);
}

TEST_F (FastPaint, MetersBelongToTheWindowThatShowsThem)
{
    Window first, second;
    Meter meter;
    // Adding the meter takes it out of its former parent, and the manager has to follow it there
    // and back. One question for each turn makes 3.
    for (auto* window : { &first, &second, &first })
    {
        window->ground.addAndMakeVisible (meter);
        meter.setBounds (20, 30, 10, 100);
        const int before = meter.questions;
        manager.RepaintFastComponents (window == &first ? &second : &first);
        EXPECT_EQ (meter.questions, before);
        manager.RepaintFastComponents (window);
        EXPECT_EQ (meter.questions, before + 1);
    }

    meter.EnableFastPaint (false);
    manager.RepaintFastComponents (&first);
    EXPECT_EQ (meter.questions, 3);
}

TEST_F (FastPaint, AShadeStaysOverItsMeters)
{
    struct Shade : juce::Component, Rack_ShadingComponent
    {
        bool HasShade() override { return isOn; }
        bool isOn = true;
    } strip;
    Window window;
    Meter meter;
    window.ground.addAndMakeVisible (strip);
    strip.setBounds (0, 0, 100, 100);
    strip.addAndMakeVisible (meter);
    meter.setBounds (20, 30, 10, 50);
    settle();

    juce::Image frame (juce::Image::ARGB, 300, 200, true);
    juce::Graphics g (frame);
    const int paints = meter.paints;
    // Drawn alone, the meter would lie above the shade. So the manager draws nothing, answers
    // false and leaves the meter to an ordinary repaint.
    EXPECT_FALSE (manager.PrepareFrame (&window));
    EXPECT_FALSE (manager.FastPaintComponents (g, &window));
    EXPECT_EQ (meter.paints, paints);
    settle();
    EXPECT_GT (meter.paints, paints) << "with all that lies over it";

    strip.isOn = false;
    EXPECT_TRUE (manager.FastPaintComponents (g, &window));
}

TEST_F (FastPaint, ChangesAreDrawnAtTheirPlaceInTheContent)
{
    Window window;
    Meter meter;
    window.ground.addAndMakeVisible (meter);
    meter.setBounds (20, -30, 10, 100);

    juce::Image frame (juce::Image::ARGB, 300, 200, true);
    juce::Graphics g (frame);
    EXPECT_TRUE (manager.FastPaintComponents (g, &window));
    // 30 of its 100 rows lie above the content, so 70 are drawn, from row 30 on.
    EXPECT_EQ (meter.place, juce::Rectangle<int> (0, 30, 10, 70));

    meter.changed = false;
    EXPECT_FALSE (manager.FastPaintComponents (g, &window));
    EXPECT_EQ (meter.questions, 2);

    // The window is sized between the question and the picture.
    meter.changed = true;
    meter.place = {};
    // The question is put here. Then the meter moves to y = -200 and ends at -100, out of sight,
    // so nothing may be drawn although it has changed.
    EXPECT_TRUE (manager.PrepareFrame (&window));
    meter.setTopLeftPosition (20, -200);
    manager.FastPaintComponents (g, &window);
    EXPECT_EQ (meter.place, juce::Rectangle<int>()) << "or a piece of it would stay over what is there now";
}
} // namespace
