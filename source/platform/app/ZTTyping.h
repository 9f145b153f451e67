#pragma once

#include "ZTToolkit.h"

/** Knows whether somebody is in the middle of a text, whose next keys are not meant for a window that opens now. Message
    thread only. */
class ZTTyping : private juce::FocusChangeListener,
                 private juce::KeyListener,
                 private juce::MouseListener,
                 private juce::DeletedAtShutdown
{
public:
    /** From now on. Further calls do nothing. */
    static void watch();

    /** A text is left with Return, Escape, a command, a click, or after a while without a key. */
    static bool isGoingOn();

private:
    ZTTyping();
    ~ZTTyping() override;

    void globalFocusChanged (juce::Component* focused) override;
    using juce::KeyListener::keyPressed;
    bool keyPressed (const juce::KeyPress&, juce::Component*) override;
    void mouseDown (const juce::MouseEvent&) override { lastKey.reset(); }

    juce::Component::SafePointer<juce::TextEditor> field;
    std::optional<juce::uint32> lastKey;

    static inline ZTTyping* instance = nullptr;
};
