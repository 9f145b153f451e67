/*
 * Drives the slider without a window, by calling its key and mouse handlers directly with events
 * made here, and reads back the value. Covered are the size of key steps, dragging with shift, and
 * whether a mere press is told to listeners, which Changes counts.
 */
#include "look/ZTSlider.h"

#include <gtest/gtest.h>

namespace
{
struct Changes : juce::Slider::Listener
{
    void sliderValueChanged (juce::Slider*) override { ++count; }
    int count = 0;
};

// The left button is always held, and the press is always said to have been at 50, 50, whatever
// the current position, so drags are measured from there.
juce::MouseEvent mouse (juce::Component& component, juce::Point<float> position, int modifiers)
{
    const auto now = juce::Time::getCurrentTime();
    return { juce::Desktop::getInstance().getMainMouseSource(),
             position,
             juce::ModifierKeys (modifiers | juce::ModifierKeys::leftButtonModifier),
             0,
             0,
             0,
             0,
             0,
             &component,
             &component,
             now,
             { 50, 50 },
             now,
             1,
             true };
}

TEST (Slider, KeysStepFinelyAndCoarsely)
{
    using juce::KeyPress;
    constexpr auto shift = juce::ModifierKeys::shiftModifier;
    // A fine step is 1/256 of the range (0.00390625) and a coarse one 1/32 (0.03125). Arrows are
    // fine and page keys coarse; shift swaps the two.
    const struct
    {
        int key, modifiers;
        double value;
    } cases[] = { { KeyPress::upKey, 0, 0.50390625 },   { KeyPress::rightKey, shift, 0.53125 },
                  { KeyPress::pageUpKey, 0, 0.53125 },  { KeyPress::pageUpKey, shift, 0.50390625 },
                  { KeyPress::downKey, 0, 0.49609375 }, { KeyPress::leftKey, shift, 0.46875 },
                  { KeyPress::pageDownKey, 0, 0.46875 } };
    for (const auto& c : cases)
    {
        juce::ZTSlider slider;
        slider.setRange (0, 1);
        slider.setValue (0.5);
        EXPECT_TRUE (slider.keyPressed (KeyPress (c.key, juce::ModifierKeys (c.modifiers), 0)));
        EXPECT_DOUBLE_EQ (slider.getValue(), c.value);
        // Keys that are not used must return false, so that they can go on to someone else; with
        // command held, that goes for the stepping keys too.
        EXPECT_FALSE (slider.keyPressed (KeyPress (KeyPress::returnKey)));
        EXPECT_FALSE (slider.keyPressed (KeyPress (c.key, juce::ModifierKeys::commandModifier, 0)));
        EXPECT_DOUBLE_EQ (slider.getValue(), c.value);
    }
}

TEST (Slider, NoKeyStepsLessThanTheValueCanTake)
{
    using juce::KeyPress;
    juce::ZTSlider slider;
    // 1/256 of 60 is about 0.23, which would snap back to the old whole number, so a step is at
    // least the interval of 1.
    slider.setRange (0, 60, 1);
    slider.setValue (20);
    for (const auto& [key, value] :
         { std::pair (KeyPress::upKey, 21), { KeyPress::upKey, 22 }, { KeyPress::downKey, 21 } })
    {
        slider.keyPressed (KeyPress (key));
        EXPECT_EQ (slider.getValue(), value);
    }
}

TEST (Slider, ShiftMakesDragsFine)
{
    juce::ZTSlider slider;
    slider.setSliderStyle (juce::Slider::RotaryHorizontalVerticalDrag);
    slider.setBounds (0, 0, 100, 100);
    slider.setRange (0, 1);
    slider.setMouseDragSensitivity (250);
    slider.setValue (0.5);

    slider.mouseDown (mouse (slider, { 50, 50 }, 0));
    // 40 to the right and 10 up make 50 pixels, or 0.2 of the range at 250 pixels for all of it;
    // shift halves that to 0.1.
    slider.mouseDrag (mouse (slider, { 90, 40 }, juce::ModifierKeys::shiftModifier));
    EXPECT_NEAR (slider.getValue(), 0.6, 1e-9);
    // The pointer is far beyond the end of the range, where the value has to stop at 1.
    slider.mouseDrag (mouse (slider, { 5000, 40 }, juce::ModifierKeys::shiftModifier));
    EXPECT_DOUBLE_EQ (slider.getValue(), 1.0);
}

TEST (Slider, APressIsToldOnlyIfAsked)
{
    for (const bool asked : { false, true })
    {
        juce::ZTSlider slider;
        slider.setSliderStyle (juce::Slider::RotaryHorizontalVerticalDrag);
        slider.setBounds (0, 0, 100, 100);
        slider.setRange (0, 1);
        // Set silently and before the listener is added, so that only the press can be counted.
        slider.setValue (0.5, juce::dontSendNotification);
        slider.setChangeOnMouseDown (asked);
        Changes changes;
        slider.addListener (&changes);

        slider.mouseDown (mouse (slider, { 50, 50 }, 0));
        // Changes may be told through the message queue, which is emptied only while this loop
        // runs.
        juce::MessageManager::getInstance()->runDispatchLoopUntil (50);
        EXPECT_EQ (changes.count, asked ? 1 : 0);
        // The press leaves the value as it was, even when it is told as a change.
        EXPECT_DOUBLE_EQ (slider.getValue(), 0.5);
    }
}
} // namespace
