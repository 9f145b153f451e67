/*
 * Gathers log lines and puts them into the editor together, 100 ms after the first of them,
 * keeping the last 1000 lines.
 */
#include "server/transport/Ntwk_LogText.h"

#include "server/transport/Ntwk_Debug.h"

namespace
{
constexpr int cGatherMs = 100;
constexpr int cMaxLines = 1000;
} // namespace

Ntwk_LogText::Ntwk_LogText()
{
    setMultiLine (true, false);
    setReturnKeyStartsNewLine (true);
    setTabKeyUsedAsCharacter (true);
    Ntwk_Debug::addLogText (this);
}

Ntwk_LogText::~Ntwk_LogText() { Ntwk_Debug::removeLogText (this); }

void Ntwk_LogText::addLog (juce::String& line)
{
    waiting.add (line);

    if (! isTimerRunning())
        startTimer (cGatherMs);
}

void Ntwk_LogText::timerCallback()
{
    // The timer would repeat; the next addLog() starts it again.
    stopTimer();

    const auto former = getText();
    auto lines = former.isEmpty() ? juce::StringArray ("") : juce::StringArray::fromTokens (former, "\n", {});
    lines.addArray (std::exchange (waiting, {}));

    auto caret = getCaretPosition();
    const auto numForgotten = juce::jmax (0, lines.size() - cMaxLines);
    // Each forgotten line takes its length and its line break off the caret: without "abc", 10
    // becomes 6.
    for (int i = 0; i < numForgotten; ++i)
        caret = juce::jmax (0, caret - lines[i].length() - 1);
    lines.removeRange (0, numForgotten);

    setText (lines.joinIntoString ("\n"), false);
    // Going to the end scrolls the newest line into view.
    setCaretPosition (getTotalNumChars());

    // moving back must not scroll the new line away
    setScrollToShowCursor (false);
    setCaretPosition (caret);
    setScrollToShowCursor (true);
}
