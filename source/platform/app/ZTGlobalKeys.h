#pragma once

#include "platform/app/ZTFdListener.h"

/** Keys that reach this program whatever window has the focus, pressed with the Super key. Without a
    display there are none, and a key that another program holds already is passed over. Message thread
    only. */
class ZTGlobalKeys
{
public:
    /** Function keys by number; `pressed` gets the position in this list. */
    ZTGlobalKeys (const std::vector<int>& functionKeys, std::function<void (int)> pressed);
    ~ZTGlobalKeys();

private:
    void process();

    void* display = nullptr;
    std::vector<int> keyCodes;
    int heldKey = 0; ///< it repeats itself, but was pressed once
    std::function<void (int)> pressed;
    ZTFdListener listener;

    JUCE_DECLARE_NON_COPYABLE (ZTGlobalKeys)
};

/** Hands a key press to another program, in whose window it arrives like a typed one. */
namespace ZTKeyForwarding
{
/** False when the process has no window or the keyboard has no such key. */
bool send (const juce::KeyPress&, int process);

/** The key of a keyboard that makes this key press, 0 when there is none. Takes the window system's connection. */
int keyCodeOf (void* display, const juce::KeyPress&);
} // namespace ZTKeyForwarding
