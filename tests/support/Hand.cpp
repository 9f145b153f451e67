#include "support/Hand.h"

#include "support/ToolkitLoop.h"

#include <X11/extensions/XTest.h>
#include <X11/keysym.h>
#include <X11/Xlib.h>

#undef KeyPress // the toolkit has one too

namespace
{
Display* toDisplay (void* display) { return static_cast<Display*> (display); }

constexpr std::pair<int, const char*> modifierKeys[] = { { juce::ModifierKeys::ctrlModifier, "Control_L" },
                                                         { juce::ModifierKeys::shiftModifier, "Shift_L" },
                                                         { juce::ModifierKeys::altModifier, "Alt_L" } };

int countBelow (::Display* display, ::Window window)
{
    ::Window root, parent, *children = nullptr;
    unsigned count = 0;
    if (::XQueryTree (display, window, &root, &parent, &children, &count) == 0)
        return 0;

    int all = (int) count;
    for (unsigned i = 0; i < count; ++i)
        all += countBelow (display, children[i]);
    ::XFree (children);
    return all;
}
} // namespace

int Hand::countWindows() const
{
    return countBelow (toDisplay (display), DefaultRootWindow (toDisplay (display)));
}

Hand::Hand() : display (::XOpenDisplay (nullptr)) { jassert (display != nullptr); }
Hand::~Hand() { ::XCloseDisplay (toDisplay (display)); }

void Hand::work()
{
    ::XSync (toDisplay (display), False);
    runFor (15);
}

void Hand::moveTo (const juce::Component& component, juce::Point<int> place)
{
    const auto on = component.localPointToGlobal (place);
    ::XTestFakeMotionEvent (toDisplay (display), -1, on.x, on.y, 0);
    work();
}

void Hand::press (int button)
{
    ::XTestFakeButtonEvent (toDisplay (display), (unsigned) button, True, 0);
    work();
}

void Hand::release (int button)
{
    ::XTestFakeButtonEvent (toDisplay (display), (unsigned) button, False, 0);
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
        const auto on = start + by * i / steps;
        ::XTestFakeMotionEvent (toDisplay (display), -1, on.x, on.y, 0);
        work();
    }
    release();
}

void Hand::turnWheel (const juce::Component& component, int notches)
{
    moveTo (component);
    for (int i = 0; i < std::abs (notches); ++i)
    {
        press (notches > 0 ? 4 : 5);
        release (notches > 0 ? 4 : 5);
    }
}

void Hand::sendKey (unsigned long symbol, bool isDown)
{
    ::XTestFakeKeyEvent (toDisplay (display), ::XKeysymToKeycode (toDisplay (display), symbol), isDown, 0);
    work();
}

void Hand::hold (const char* key, bool isDown) { sendKey (::XStringToKeysym (key), isDown); }

void Hand::type (const juce::String& text)
{
    for (auto letter = text.getCharPointer(); ! letter.isEmpty(); ++letter)
    {
        const auto isShifted = juce::CharacterFunctions::isUpperCase (*letter);
        if (isShifted)
            hold ("Shift_L", true);
        sendKey ((unsigned long) *letter, true);
        sendKey ((unsigned long) *letter, false);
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
    const auto isCharacter = code >= 0x20 && code < 0x10000000;
    const auto symbol = isCharacter
                            ? (unsigned long) juce::CharacterFunctions::toLowerCase ((juce::juce_wchar) code)
                            : (unsigned long) (code & 0xff) | 0xff00;
    hold (true);
    sendKey (symbol, true);
    sendKey (symbol, false);
    hold (false);
}
