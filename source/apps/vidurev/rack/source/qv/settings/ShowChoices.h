#pragma once

#include "ZTToolkit.h"

/** One line of a list to choose from. */
struct Choice
{
    juce::String text;
    int id;
    bool isEnabled = true;

    bool operator== (const Choice& other) const
    {
        return text == other.text && id == other.id && isEnabled == other.isEnabled;
    }
};

/** Shows what can be chosen, and what is chosen now; 0 for nothing. Notifies nobody, and leaves an open menu alone, whose
    numbers the user is about to take: it is brought up to date once that has closed. */
void ShowChoices (juce::ComboBox&, const std::vector<Choice>&, int selectedId);

/** The texts in capitals, numbered from 1. */
std::vector<Choice> MakeChoices (const std::vector<juce::String>& texts);

/** The number of a text among others, whatever its case; 0 when it isn't there. */
int FindChoice (const std::vector<juce::String>& texts, const juce::String& wanted);
