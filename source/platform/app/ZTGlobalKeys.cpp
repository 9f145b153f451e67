#include "platform/app/ZTGlobalKeys.h"

#include "platform/app/WindowProperty.h"
#include "platform/app/ZTTermination.h"

#include <X11/extensions/XTest.h>
#include <X11/keysym.h>
#include <X11/XKBlib.h>
#include <X11/Xlib.h>

namespace
{
// The window system's headers define the toolkit's names away.
constexpr int keyPressEvent = KeyPress;
#undef KeyPress

// Num lock and caps lock count as modifiers, so each key is grabbed with every combination of them.
constexpr unsigned lockCombinations[] = { 0, LockMask, Mod2Mask, LockMask | Mod2Mask };

Display* toDisplay (void* display) { return static_cast<Display*> (display); }

/** Null when there is no display. */
Display* openDisplay()
{
    if (juce::SystemStats::getEnvironmentVariable ("DISPLAY", {}).isEmpty())
        return nullptr;
    auto* display = ::XOpenDisplay (nullptr);
    if (display != nullptr)
        ZTTermination::surviveLossOf (display);
    return display;
}

Window windowOfProcess (Display* display, int process)
{
    for (const auto window :
         readWindowProperty (display, DefaultRootWindow (display), "_NET_CLIENT_LIST", XA_WINDOW))
    {
        const auto owner = readWindowProperty (display, window, "_NET_WM_PID", XA_CARDINAL);
        if (! owner.empty() && (int) owner[0] == process)
            return window;
    }
    return 0;
}

bool isDown (Display* display, KeyCode key)
{
    char keys[32];
    ::XQueryKeymap (display, keys);
    return (keys[key / 8] & (1 << key % 8)) != 0;
}

void press (Display* display, KeyCode key) { ::XTestFakeKeyEvent (display, key, True, CurrentTime); }
void release (Display* display, KeyCode key) { ::XTestFakeKeyEvent (display, key, False, CurrentTime); }

/** The modifiers of a key press that the user doesn't hold. */
std::vector<KeyCode> missingModifiers (Display* display, juce::ModifierKeys modifiers)
{
    std::vector<KeyCode> missing;
    for (const auto& [wanted, symbol] :
         { std::pair{ modifiers.isShiftDown(), XK_Shift_L },
           std::pair{ modifiers.isCtrlDown(), XK_Control_L }, std::pair{ modifiers.isAltDown(), XK_Alt_L } })
        if (const auto key = ::XKeysymToKeycode (display, (KeySym) symbol); wanted && ! isDown (display, key))
            missing.push_back (key);
    return missing;
}
} // namespace

ZTGlobalKeys::ZTGlobalKeys (const std::vector<int>& functionKeys, std::function<void (int)> whenPressed)
    : pressed (std::move (whenPressed))
{
    auto* connection = openDisplay();
    if (connection == nullptr)
        return;
    display = connection;

    for (const int number : functionKeys)
    {
        const auto code = ::XKeysymToKeycode (connection, (KeySym) (XK_F1 + number - 1));
        keyCodes.push_back (code);
        if (code == 0)
            continue; // The keyboard has no such key, and 0 would mean all of them.
        for (const auto locks : lockCombinations)
            ::XGrabKey (connection, code, Mod4Mask | locks, DefaultRootWindow (connection), False,
                        GrabModeAsync, GrabModeAsync);
    }
    ::XkbSetDetectableAutoRepeat (connection, True, nullptr);
    ::XFlush (connection);
    listener.start (ConnectionNumber (connection), [this] { process(); });
}

ZTGlobalKeys::~ZTGlobalKeys()
{
    listener.stop();
    if (display != nullptr)
        ::XCloseDisplay (toDisplay (display));
}

void ZTGlobalKeys::process()
{
    while (::XPending (toDisplay (display)) > 0)
    {
        XEvent event;
        ::XNextEvent (toDisplay (display), &event);
        const int now = event.type == keyPressEvent ? (int) event.xkey.keycode : 0;
        const bool repeats = std::exchange (heldKey, now) == now;
        const auto key = std::find (keyCodes.begin(), keyCodes.end(), now);
        if (now != 0 && ! repeats && key != keyCodes.end())
            pressed ((int) (key - keyCodes.begin()));
    }
}

/** The toolkit marks keys without a character with a bit and keeps the low byte of their key symbol, as it
    does for Return, Escape, Tab and Backspace, which come without the bit. */
int ZTKeyForwarding::keyCodeOf (void* display, const juce::KeyPress& key)
{
    constexpr int extendedKey = 0x10000000, firstCharacter = 0x20;
    const int code = key.getKeyCode();
    const auto symbol = (code & extendedKey) != 0 || code < firstCharacter
                            ? (code & 0xFF) | 0xFF00
                            : (int) juce::CharacterFunctions::toLowerCase ((juce::juce_wchar) code);
    return ::XKeysymToKeycode (toDisplay (display), (KeySym) symbol);
}

bool ZTKeyForwarding::send (const juce::KeyPress& key, int process)
{
    auto* display = openDisplay();
    if (display == nullptr)
        return false;

    const auto window = windowOfProcess (display, process);
    const auto code = (KeyCode) keyCodeOf (display, key);
    const bool possible = window != 0 && code != 0;
    if (possible)
    {
        // The user still holds the key, and one that is down doesn't go down again.
        if (isDown (display, code))
        {
            press (display, code);
            release (display, code);
        }

        // Programs ignore events that were sent rather than typed, so the window gets the focus for the
        // stroke.
        Window focus = 0;
        int revertTo = 0;
        ::XGetInputFocus (display, &focus, &revertTo);
        ::XSetInputFocus (display, window, RevertToParent, CurrentTime);

        const auto modifiers = missingModifiers (display, key.getModifiers());
        for (const auto modifier : modifiers)
            press (display, modifier);
        press (display, code);
        release (display, code);
        for (const auto modifier : modifiers)
            release (display, modifier);

        ::XSync (display, False);
        ::XSetInputFocus (display, focus, revertTo, CurrentTime);
    }
    ::XCloseDisplay (display);
    return possible;
}
