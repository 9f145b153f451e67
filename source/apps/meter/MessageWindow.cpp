#include "meter/MessageWindow.h"

#include "meter/MeterJob.h"
#include "platform/app/ZTDialogs.h"

void MessageWindow::Warn (const juce::String& title, const juce::String& text)
{
    static std::map<juce::String, ZTOpenDialog> open;
    auto& window = open[title + text];
    if (window.isOpen())
        return;

    ZTQuestion warning;
    warning.title = title;
    warning.text = text;
    warning.isWarning = true;
    warning.holdsUpNobody = true;
    window = ZTDialogs::show (warning, [] (int) {});
}

namespace
{
int ask (const juce::String& title, const juce::String& text, const juce::StringArray& buttons,
         int defaultButton, bool isAnswerKept = false)
{
    ZTQuestion question;
    question.isAnswerKept = isAnswerKept;
    question.title = title;
    question.text = text;
    question.buttons = buttons;
    question.defaultButton = defaultButton;
    question.escapeButton = buttons.size() - 1;
    const int answer = ZTDialogs::run (question);
    return answer != ZTDialogs::cancelled ? answer : question.escapeButton;
}
} // namespace

int MessageWindow::Ask (const juce::String& title, const juce::String& text, const juce::StringArray& buttons)
{
    return ask (title, text, buttons, 0);
}

bool MessageWindow::Agrees (const MeterJob& job, const juce::String& title, const juce::String& text,
                            const juce::String& button, Return whatReturnDoes, bool isAnswerKept)
{
    if (! job.asks)
        return true;
    if (ZTDialogs::canAsk())
        return ask (title, text, { button, "Cancel" }, whatReturnDoes == Return::agrees ? 0 : 1, isAnswerKept)
               == 0;

    job.complain (title + ": nobody can be asked, so it isn't done. With -q it is.");
    return false;
}
