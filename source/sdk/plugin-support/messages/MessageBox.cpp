/*
 * Shows a message with one or two buttons and returns the code of the chosen answer, blocking the
 * caller until there is one or waiting has lost its point. The flags select a row of button names
 * and answers, which also supplies the cautious answer for when nobody chose. On the message
 * thread the question runs directly; other threads hand it over and wait on an event that they
 * share with the queued work.
 */
#include "messages/AsyncMessageDisplay.h"

#include "gui/ZTGuiSupport.h"
#include "platform/app/ZTDialogs.h"

namespace
{
struct Buttons
{
    unsigned flag;
    const char* names[2];
    MessageBoxAnswer answers[2];

    /** Also the answer when the window was closed, and when nobody could see it. */
    MessageBoxAnswer getCautiousAnswer() const { return names[1] != nullptr ? answers[1] : answers[0]; }
};

constexpr Buttons allButtons[] = {
    { kMessageOKCancel, { "OK", "Cancel" }, { kAnswerOK, kAnswerCancel } },
    { kMessageYesNo, { "Yes", "No" }, { kAnswerYes, kAnswerNo } },
    { kMessageSendDismiss, { "Send", "Dismiss" }, { kAnswerSend, kAnswerDismiss } },
    { 0, { "OK", nullptr }, { kAnswerOK, kAnswerOK } },
};

// The last row has flag 0 and stops the search, so flags that name no pair, such as kMessageOK,
// get a single OK. The first match wins: 12, kMessageYesNo with kMessageSecondIsDefault, passes
// row one and stops at Yes and No.
const Buttons& ButtonsOf (unsigned flags)
{
    const auto* buttons = allButtons;
    while (buttons->flag != 0 && (flags & buttons->flag) == 0)
        ++buttons;
    return *buttons;
}

/** Message thread only. */
unsigned Ask (const juce::String& title, const juce::String& text, unsigned flags)
{
    const auto& buttons = ButtonsOf (flags);
    // Send and Dismiss ignore the flag, so Send stays the default there.
    const bool isSecondDefault =
        (flags & kMessageSecondIsDefault) != 0 && (buttons.flag & (kMessageOKCancel | kMessageYesNo)) != 0;

    ZTQuestion question;
    question.title = title;
    question.text = text;
    question.buttons = { buttons.names[0] };
    if (buttons.names[1] != nullptr)
        question.buttons.add (buttons.names[1]);
    question.defaultButton = isSecondDefault ? 1 : 0;
    question.isWarning = (flags & kMessageWarning) != 0 || (flags & kMessageInfo) == 0;

    const int answer = ZTDialogs::run (question);
    return answer != ZTDialogs::cancelled ? buttons.answers[answer] : buttons.getCautiousAnswer();
}

/** Whether work that was given to the message thread may still be done. */
bool DoesToolkitRun()
{
    const auto* messages = juce::MessageManager::getInstanceWithoutCreating();
    return messages != nullptr && ! messages->hasStopMessageBeenSent();
}
} // namespace

unsigned AsyncMessageDisplay::ask (const char* text, const char* title, unsigned flags,
                                   const std::function<bool()>& mustStop)
{
    if (mustStop())
        return ButtonsOf (flags).getCautiousAnswer();
    const ZTGuiSupport::User toolkit;
    const auto ask = [flags, heading = juce::String::fromUTF8 (title),
                      lines = juce::String::fromUTF8 (text).replaceCharacter ('\r', '\n').trimEnd()]
    { return Ask (heading, lines, flags); };
    // Queueing from the message thread and then waiting would block the very thread that has to
    // run the question.
    if (juce::MessageManager::existsAndIsCurrentThread())
        return ask();

    struct Answer
    {
        std::atomic<unsigned> code;
        juce::WaitableEvent isThere;
    };
    // Shared, because the queued work may still run after the caller has stopped waiting and
    // returned.
    const auto answer = std::make_shared<Answer>();
    // Set before the hand-over, so that a wait that is given up returns the cautious answer.
    answer->code = ButtonsOf (flags).getCautiousAnswer();
    ZTGuiSupport::call (
        [ask, answer]
        {
            answer->code = ask();
            answer->isThere.signal();
        });

    constexpr int lookEveryMs = 200;
    while (! answer->isThere.wait (lookEveryMs) && DoesToolkitRun() && ! mustStop())
        ;
    return answer->code;
}

unsigned MessageBox (void*, const char* text, const char* title, unsigned flags)
{
    return AsyncMessageDisplay::ask (text, title, flags, [] { return false; });
}

void ZTK_SetSilent (bool isSilent) { ZTDialogs::setSilent (isSilent); }
