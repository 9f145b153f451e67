#pragma once

#include "ZTToolkit.h"

/** A log view: shows the lines that the network layer writes while it exists. */
class Ntwk_LogText : public juce::TextEditor
{
public:
    Ntwk_LogText();
    ~Ntwk_LogText() override;

    /** Appends a line and shows it; the user's caret stays where it was. */
    void addLog (juce::String& line);
};
