#include "meter/MessageWindow.h"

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

int MessageWindow::Ask (const juce::String& title, const juce::String& text, const juce::StringArray& buttons)
{
    ZTQuestion question;
    question.title = title;
    question.text = text;
    question.buttons = buttons;
    question.escapeButton = buttons.size() - 1;
    const int answer = ZTDialogs::run (question);
    return answer != ZTDialogs::cancelled ? answer : question.escapeButton;
}
