/*
 * Turns places and keys of the toolkit into events of the window system. Clicks, drags and turns
 * of the wheel are made of moveTo(), press() and release(), and typing is made of single keys.
 * After each event work() lets the toolkit's loop run, so that it can react before the next one
 * follows.
 */
#include "support/Hand.h"

#include "support/ToolkitLoop.h"

#include <X11/keysym.h>
#include <X11/Xlib.h>

#undef KeyPress // the toolkit has one too

namespace
{
// Other modifiers of a key press are ignored by type().
constexpr std::pair<int, const char*> modifierKeys[] = { { juce::ModifierKeys::ctrlModifier, "Control_L" },
                                                         { juce::ModifierKeys::shiftModifier, "Shift_L" },
                                                         { juce::ModifierKeys::altModifier, "Alt_L" } };

/** Where the hand of the window system finds a place of ours. */
juce::Point<int> toPixels (juce::Point<int> onScreen)
{
    // A place at 100, 50 on a display with scale 1.5 becomes 150, 75.
    const auto* monitor = juce::Desktop::getInstance().getDisplays().getPrimaryDisplay();
    return monitor != nullptr ? (onScreen.toDouble() * monitor->scale).roundToInt() : onScreen;
}
} // namespace

void Hand::work() { runFor (15); }

void Hand::moveTo (const juce::Component& component, juce::Point<int> place)
{
    const auto on = toPixels (component.localPointToGlobal (place));
    screen.moveTo (on.x, on.y);
    work();
}

void Hand::press (int button)
{
    screen.press ((unsigned) button);
    work();
}

void Hand::release (int button)
{
    screen.release ((unsigned) button);
    work();
}

void Hand::click (const juce::Component& component, juce::Point<int> place, int button)
{
    moveTo (component, place);
    press (button);
    release (button);
}

void Hand::drag (const juce::Component& component, juce::Point<int> from, juce::Point<int> by)
{
    constexpr int steps = 8;

    // The component may move with the hand.
    const auto start = component.localPointToGlobal (from);
    moveTo (component, from);
    press();
    for (int i = 1; i <= steps; ++i)
    {
        // Multiplied before the whole-number division, so the last step ends exactly at the
        // target: 20 goes 2, 5, 7, 10 and on to 20, where steps of 20 / 8 = 2 would end at 16.
        const auto on = toPixels (start + by * i / steps);
        screen.moveTo (on.x, on.y);
        work();
    }
    release();
}

void Hand::turnWheel (const juce::Component& component, int notches)
{
    moveTo (component);
    for (int i = 0; i < std::abs (notches); ++i)
    {
        // X11 has the wheel as buttons, 4 for away from the user and 5 for towards him.
        press (notches > 0 ? 4 : 5);
        release (notches > 0 ? 4 : 5);
    }
}

void Hand::sendKey (ScreenHand::Key symbol, bool isDown)
{
    screen.hold (symbol, isDown);
    work();
}

void Hand::hold (const char* key, bool isDown) { sendKey (::XStringToKeysym (key), isDown); }

void Hand::type (const juce::String& text)
{
    for (auto letter = text.getCharPointer(); ! letter.isEmpty(); ++letter)
    {
        // Only capital letters hold Shift here; other characters go by their symbol alone.
        const auto isShifted = juce::CharacterFunctions::isUpperCase (*letter);
        if (isShifted)
            hold ("Shift_L", true);
        screen.strike ({ (unsigned long) *letter }); // it would repeat while the program is busy
        work();
        if (isShifted)
            hold ("Shift_L", false);
    }
}

void Hand::type (const juce::KeyPress& key)
{
    const auto hold = [&] (bool isDown)
    {
        for (const auto& [modifier, name] : modifierKeys)
            if (key.getModifiers().testFlags (modifier))
                this->hold (name, isDown);
    };

    // The toolkit keeps the low byte of symbols that are no characters.
    const auto code = key.getKeyCode();
    // Letters are sent in lower case, as Shift comes from the modifiers. Codes outside this range
    // get the high byte of X11's function keys back: Return, 0x0d, becomes 0xff0d.
    const auto isCharacter = code >= 0x20 && code < 0x10000000;
    const auto symbol = isCharacter
                            ? (unsigned long) juce::CharacterFunctions::toLowerCase ((juce::juce_wchar) code)
                            : (unsigned long) (code & 0xff) | 0xff00;
    // Modifiers go down before the key and up after it, or the toolkit would see the key without
    // them.
    hold (true);
    sendKey (symbol, true);
    sendKey (symbol, false);
    hold (false);
}
