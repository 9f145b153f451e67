#include "messages/AsyncMessageDisplay.h"

#include "gui/ZTGuiSupport.h"
#include "platform/app/ZTDialogs.h"

namespace
{
/** The second answer is also that of a window that was closed, and of one that nobody sees. */
struct Buttons
{
    unsigned flag;
    juce::StringArray names;
    unsigned answers[2];
};

const Buttons& ButtonsOf (unsigned flags)
{
    static const Buttons pairs[] = { { kMessageOKCancel, { "OK", "Cancel" }, { kAnswerOK, kAnswerCancel } },
                                     { kMessageYesNo, { "Yes", "No" }, { kAnswerYes, kAnswerNo } },
                                     { kMessageSendDismiss, { "Send", "Dismiss" }, { kAnswerSend, kAnswerDismiss } } };
    static const Buttons single{ kMessageOK, { "OK" }, { kAnswerOK, kAnswerOK } };

    for (const auto& pair : pairs)
        if ((flags & pair.flag) != 0)
            return pair;
    return single;
}

/** Whether work that was given to the message thread may still be done. */
bool DoesToolkitRun()
{
    const auto* messages = juce::MessageManager::getInstanceWithoutCreating();
    return messages != nullptr && ! messages->hasStopMessageBeenSent();
}
} // namespace

unsigned MessageBox (void*, const char* text, const char* title, unsigned flags)
{
    const auto& buttons = ButtonsOf (flags);
    const bool secondIsDefault = (flags & kMessageSecondIsDefault) != 0 && buttons.flag != kMessageSendDismiss;

    const auto ask = [&buttons, secondIsDefault, heading = juce::String::fromUTF8 (title),
                      lines = juce::String::fromUTF8 (text).replaceCharacter ('\r', '\n')]
    { return buttons.answers[ZTDialogs::ask (heading, lines, buttons.names, secondIsDefault ? 1 : 0) == 0 ? 0 : 1]; };

    const ZTGuiSupport::User toolkit;
    if (juce::MessageManager::existsAndIsCurrentThread())
        return ask();

    struct Answer
    {
        std::atomic<unsigned> code;
        juce::WaitableEvent isThere;
    };
    const auto answer = std::make_shared<Answer>();
    answer->code = buttons.answers[1];
    ZTGuiSupport::call (
        [ask, answer]
        {
            answer->code = ask();
            answer->isThere.signal();
        });

    constexpr int lookEveryMs = 200;
    while (! answer->isThere.wait (lookEveryMs) && DoesToolkitRun())
        ;
    return answer->code;
}
