#pragma once

#include "ZTToolkit.h"

class MeterJob;

/** The messages and questions of this program. */
namespace MessageWindow
{
/** Shows a message above all windows and waits: the index of the button. Return is the first, Escape the last. Only
    while somebody can see it. */
int Ask (const juce::String& title, const juce::String& text, const juce::StringArray& buttons);

enum class Return
{
    agrees,
    cancels
};

/** Whether the user agrees to what a job is about to do, with this button beside "Cancel". A job without questions has his word
    already. Where nobody can be asked the answer is no, and whoever has given the job hears of it. For `isAnswerKept` see
    ZTQuestion. */
bool Agrees (const MeterJob&, const juce::String& title, const juce::String& text, const juce::String& button,
             Return = Return::agrees, bool isAnswerKept = false);

/** Shows a warning beside the windows, which go on meanwhile. While it is there, the same isn't shown again. */
void Warn (const juce::String& title, const juce::String& text);
} // namespace MessageWindow
