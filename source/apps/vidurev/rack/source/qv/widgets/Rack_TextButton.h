#pragma once

#include "widgets/Rack_Button.h"

/** A button with a caption, which is translated. */
class Rack_TextButton : public Rack_Button
{
public:
    Rack_TextButton (const juce::String& text, Rack_BlinkManager*);

    void SetButtonText (const juce::String&);
    void SetJustification (juce::Justification);
    juce::Justification GetJustification() const { return justification; }

    /** Off for texts that stay readable when the button is out of use. */
    void SetDimWhenDisabled (bool);

protected:
    void PaintContent (juce::Graphics&, juce::Rectangle<int>, bool isMouseOver, bool isButtonDown) override;
    /** Draws the caption in the colour that is set. */
    virtual void PaintText (juce::Graphics&, int x, int y, int width, int height);

private:
    juce::Colour getTextColour (bool isButtonDown) const;

    bool dimWhenDisabled = true;
    juce::Justification justification = juce::Justification::centred;
};
