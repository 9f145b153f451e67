#pragma once

#include "ZTToolkit.h"

/** Whether what somebody presses now was meant for a question: he could see it for the last half second, and no hand has been
    on an answer since before. Message thread only.

    Looks are counted, not time. While the program is busy it shows nothing, keys wait in line, and the looks do as well.
*/
class AnswerWatch
{
public:
    explicit AnswerWatch (juce::Component& question);

    static constexpr int lookEveryMs = 30;
    void look();

    bool isListening() const;

    /** Whoever types into it or moves through its list has seen it. */
    void hasBeenUsed();

private:
    /** A key that is held goes on in the window that gets the keyboard next. */
    bool hasComeWithKeyHeld() const;
    void setLooks (int);

    juce::Component& question;
    int looks = 0;
    bool hadKeyboard = false;

    JUCE_DECLARE_NON_COPYABLE (AnswerWatch)
};
