#pragma once

#include "ZTToolkit.h"

/** The only place that shows a dialog.

    Without a display, or after setSilent (true), a dialog is a line on standard error and counts as
    cancelled, so nothing ever waits for a person who is not there. Message thread only.
*/
class ZTDialogs
{
public:
    /** The answer of a question that was closed, or that nobody could see. */
    static constexpr int cancelled = -1;

    static void setSilent (bool silent);

    static bool hasDisplay();

    /** True when somebody could see a dialog. */
    static bool canAsk();

    /** True while a question runs its own message loop; the tree must not be rebuilt then. */
    static bool isOpen();

    /** Closes the front window that waits for an answer, if there is one; it counts as cancelled. Menus and popovers
        are none. */
    static void cancelOpenOne();

    /** Shows a message and returns at once. */
    static void tell (const juce::String& title, const juce::String& text);

    /** Asks and waits for the answer: the index of the button pressed, or `cancelled`. Return presses the
        default button, Escape cancels. */
    static int ask (const juce::String& title, const juce::String& text, const juce::StringArray& buttons,
                    int defaultButton = 0);

    /** Runs a dialog that the caller has made: its result, or `cancelled` when it was ended from outside, when the
        program quits, or when nobody could see it. It doesn't count as open: other clients' changes go on. */
    static int run (juce::Component& dialog);

    /** Shows a question and waits; answers as ask() does. */
    using QuestionWindow = std::function<int (const juce::String& title, const juce::String& text,
                                              const juce::StringArray& buttons, int defaultButton)>;

    /** What ask() looks like from now on; null for the toolkit's own window. */
    static void setQuestionWindow (QuestionWindow);

    /** Asks without waiting; `answered` is called on the message thread, at once when nobody can see it. */
    static void askLater (const juce::String& title, const juce::String& text,
                          const juce::StringArray& buttons, std::function<void (int)> answered);

    /** Waits for the hardware, not for a person, until it is ready or the time is up: shows a message with a
        moving bar for as long, when somebody can see it. */
    static void wait (const juce::String& title, int milliseconds, std::function<bool()> isReady);

    /** Has the user choose a file and waits. The pattern is one like "*.txt"; no file means cancelled. */
    static juce::File chooseFileToOpen (const juce::String& title, const juce::File& folder,
                                        const juce::String& pattern);

    /** The same for a file to be written. The user has agreed to replace it when it exists. */
    static juce::File chooseFileToSave (const juce::String& title, const juce::File& proposed,
                                        const juce::String& pattern);
};
