/*
 * Each overload first asks whether the user is busy with the control, and if so drops the new
 * value instead of storing it for later.
 */
#include "window/SetShown.h"

#include "widgets/Rack_EditText.h"
#include "widgets/Rack_Knob.h"
#include "window/StGesture.h"

void SetShown (juce::Slider& slider, double value)
{
    // Tested first, as a knob is a slider too: it gets the value even during a gesture.
    if (auto* knob = dynamic_cast<Rack_Knob*> (&slider))
        knob->setExtValue ((float) value);
    else if (! StGesture::holds (slider) && slider.getThumbBeingDragged() < 0)
        slider.setValue (value, juce::dontSendNotification);
}

void SetShown (juce::Button& button, bool on)
{
    if (! StGesture::holds (button))
        button.setToggleState (on, juce::dontSendNotification);
}

void SetShown (juce::ComboBox& box, int id)
{
    if (! box.isPopupActive())
        box.setSelectedId (id, juce::dontSendNotification);
}

void SetShown (Rack_EditText& field, const juce::String& text)
{
    if (! field.IsBeingEdited())
        field.SetText (text);
}
