#pragma once

#include "ZTToolkit.h"

/** A log view: shows the last lines that the network layer has written while it exists. */
class Ntwk_LogText : public juce::TextEditor, private juce::Timer
{
public:
    Ntwk_LogText();
    ~Ntwk_LogText() override;

    /** Appends a line and shows it soon; the user's caret stays where it was. */
    void addLog (juce::String& line);

private:
    void timerCallback() override;

    /** An editor looks through all its text for each change: lines that come by the thousand are put in together. */
    juce::StringArray waiting;
};
