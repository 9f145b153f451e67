#include "widgets/Rack_CalloutBoxHeader.h"

#include "widgets/Rack_CalloutBox.h"

Rack_CalloutBoxHeader::Rack_CalloutBoxHeader (const juce::String& text) : Rack_StaticText (text) {}

void Rack_CalloutBoxHeader::mouseDown (const juce::MouseEvent&)
{
    if (const auto* box = findParentComponentOfClass<Rack_CalloutBox>())
        boxAtPress = box->getPosition();
}

void Rack_CalloutBoxHeader::mouseDrag (const juce::MouseEvent& e)
{
    // On the screen: the header moves along with the box.
    if (auto* box = findParentComponentOfClass<Rack_CalloutBox>())
        box->SetPositionFromUser (boxAtPress + e.getScreenPosition() - e.getMouseDownScreenPosition());
}
