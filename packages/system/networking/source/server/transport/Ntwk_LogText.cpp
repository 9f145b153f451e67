#include "server/transport/Ntwk_LogText.h"

#include "server/transport/Ntwk_Debug.h"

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
    const auto caret = getCaretPosition();

    setCaretPosition (getTotalNumChars());
    insertTextAtCaret ("\n" + line);
    setCaretPosition (getTotalNumChars());

    // moving back must not scroll the new line away
    setScrollToShowCursor (false);
    setCaretPosition (caret);
    setScrollToShowCursor (true);
}
