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

    /** Call it before the program closes fields by itself, as when the mixer's units change. Whoever is in the middle of a text
        goes on for a while before he sees it. */
    static void closesFields();
    /** Whether a key that nobody wants belongs to such a text. So do those that follow, until he ends it, or pauses. */
    static bool isOfClosedField (const juce::KeyPress&);

private:
    ZTTyping();
    ~ZTTyping() override;

    void globalFocusChanged (juce::Component* focused) override;
    using juce::KeyListener::keyPressed;
    bool keyPressed (const juce::KeyPress&, juce::Component*) override;
    void mouseDown (const juce::MouseEvent&) override;

    juce::Component::SafePointer<juce::TextEditor> field;
    std::optional<juce::uint32> lastKey;
    std::optional<juce::uint32> lastOfClosed; ///< key, or the end of the field itself

    static inline ZTTyping* instance = nullptr;
};
