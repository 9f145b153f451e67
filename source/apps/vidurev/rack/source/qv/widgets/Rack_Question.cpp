/*
 * Puts a question with buttons by way of ZTDialogs and answers with an index, never with the
 * dialog's own value for a cancelled one.
 */
#include "widgets/Rack_Question.h"

#include "platform/app/ZTDialogs.h"

int Rack_Question::ask (juce::Component* source, const juce::String& title, const juce::String& message,
                        const std::vector<juce::String>* buttons, int escapeResult, int returnResult)
{
    ZTQuestion question;
    question.title = title;
    question.text = message;
    question.buttons = { "Cancel", "OK" };
    if (buttons != nullptr)
        question.buttons = juce::StringArray (buttons->data(), (int) buttons->size());
    // With "Cancel" and "OK", -1 makes Return mean 1, the last button.
    question.defaultButton = returnResult >= 0 ? returnResult : question.buttons.size() - 1;
    // -1 becomes 0, which is also the answer when the dialog is cancelled.
    question.escapeButton = std::max (0, escapeResult);
    question.source = source;

    const int answer = ZTDialogs::run (question);
    return answer != ZTDialogs::cancelled ? answer : question.escapeButton;
}
