#pragma once

#include "widgets/Rack_EditText.h"

/** A field for a number. Whatever way it is left by takes what was typed, but for Escape, and then it shows the number that
    is in force. */
class Rack_NumberField : public Rack_EditText
{
public:
    Rack_NumberField() : Rack_EditText ({}) {}

    /** The number with which a text begins. A comma is a point. */
    static std::optional<double> parse (const juce::String&);

    /** Gets what was typed, if it is a number. */
    std::function<void (double)> onNumber;
    /** What is in force, as it is shown. */
    std::function<juce::String()> getShown;

    /** Shows it, unless somebody types here. */
    void Update();

    void textWasEdited() override;
    bool textEditorTabKeyPressed (bool shift) override;

private:
    void take();
};
