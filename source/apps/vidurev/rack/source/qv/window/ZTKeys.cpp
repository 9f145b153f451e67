/*
 * Answers questions about modifier keys, mouse buttons and the wheel from the state carried by an
 * event. The exact tests fail when a further modifier is down, while the has... tests ignore the
 * others: with command and shift held, isOnlyCommand() is false and hasCommand() true.
 */
#include "window/ZTKeys.h"

namespace
{
constexpr int command = juce::ModifierKeys::commandModifier;
constexpr int option = juce::ModifierKeys::altModifier;
constexpr int shift = juce::ModifierKeys::shiftModifier;

bool isExactly (const juce::ModifierKeys& keys, int wanted)
{
    // Mouse buttons share the flags with the keys, so during a click the comparison would fail if
    // they stayed in.
    return keys.withoutMouseButtons().getRawFlags() == wanted;
}
} // namespace

namespace ZTKeys
{
bool isNone (const juce::ModifierKeys& keys) { return isExactly (keys, 0); }
bool isOnlyCommand (const juce::ModifierKeys& keys) { return isExactly (keys, command); }
bool isOnlyOption (const juce::ModifierKeys& keys) { return isExactly (keys, option); }
bool isCommandAndShift (const juce::ModifierKeys& keys) { return isExactly (keys, command | shift); }
bool isCommandAndOption (const juce::ModifierKeys& keys) { return isExactly (keys, command | option); }

bool hasCommand (const juce::ModifierKeys& keys) { return keys.testFlags (command); }
bool hasOption (const juce::ModifierKeys& keys) { return keys.testFlags (option); }
bool hasShift (const juce::ModifierKeys& keys) { return keys.testFlags (shift); }

bool isPopupClick (const juce::MouseEvent& event)
{
    // False while both buttons are down.
    return event.mods.isRightButtonDown() && ! event.mods.isLeftButtonDown();
}

float getNotches (const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    // A delta of 50/256, about 0.195, counts as one notch; with shift it gives 0.2.
    constexpr float toolkitsNotch = 50.0f / 256.0f, fine = 0.2f;

    // Shift makes a horizontal wheel of a vertical one on some desktops.
    const bool isFine = hasShift (event.mods);
    // Falls back to the vertical delta where shift has left the axis alone.
    const float turned = isFine && wheel.deltaX != 0 ? wheel.deltaX : wheel.deltaY;
    // A reversed wheel has its sign turned back, so the same delta gives -1 instead of 1.
    return turned / toolkitsNotch * (isFine ? fine : 1.0f) * (wheel.isReversed ? -1.0f : 1.0f);
}
} // namespace ZTKeys
