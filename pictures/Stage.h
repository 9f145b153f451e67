#pragma once

#include "support/Hand.h"

struct Deed;
class Studio;

/** The display on which everything is shown, with a hand that opens things there. */
class Stage
{
public:
    Stage (juce::File folder, Studio&);

    /** Does what is asked and writes a picture of all windows once the hand has rested; then everything that has
        opened is closed. Dialogs wait for their answer meanwhile. False when a part isn't there. */
    bool take (const juce::String& name, const std::vector<Deed>&);

private:
    class Shutter;

    /** All parts that can be seen, with the names that a deed may give them. */
    static void printParts();
    static juce::Component* find (const juce::String& what, int index);
    bool perform (const Deed&);
    static void show (const juce::String& kindOfQuestion);
    void closeWhatOpened();
    juce::Image capture (juce::Rectangle<int>) const;
    bool write (const juce::String& name) const;

    const juce::File folder;
    Studio& studio;
    Hand hand;
    double lastDeed = 0;
};
