#pragma once

#include "ZTToolkit.h"

/** What a dialog says, and which buttons it has. */
struct ZTQuestion
{
    juce::String title, text;

    /** An answer is the index of its button. Without buttons the dialog stays until whoever opened it closes it. */
    juce::StringArray buttons = { "OK" };
    int defaultButton = 0; ///< the bright one, which Return presses; it stands at the right
    int escapeButton = -1; ///< what Escape means; -1 is ZTDialogs::cancelled

    /** What it decides can't be taken back with a key, so neither Escape nor a shortcut counts before somebody can have read
        it. Ctrl O, which opens a session, never means "OK". */
    bool isAnswerKept = false;

    bool isWarning = false;

    /** Where it holds a text, there is a field for it, and what was typed is here with the answer. */
    juce::Value field;

    /** Shows a bar: how far something is, from 0 to 1, or below 0 when nobody knows. */
    std::function<double()> progress;

    /** A message beside the other windows, which go on meanwhile. */
    bool holdsUpNobody = false;

    /** Who sits here hasn't caused it: he works on, has the keyboard where it was, and can push the question aside. */
    bool isOfSomebodyElse = false;

    /** On whose monitor it opens; else where the user is. */
    juce::Component::SafePointer<juce::Component> source;
};

/** A file that the user is to choose. */
struct ZTFileQuestion
{
    juce::String title;
    juce::File start;     ///< the folder, or the file that is proposed
    juce::String pattern; ///< such as "*.txt"
    bool isSaving = false;
    bool isOfSomebodyElse = false; ///< as in ZTQuestion
};
