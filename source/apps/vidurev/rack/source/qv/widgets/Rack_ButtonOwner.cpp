#include "widgets/Rack_ButtonOwner.h"

#include "widgets/Rack_Button.h"

juce::Image Rack_ButtonOwner::CreateDragAndDropImage (Rack_Button* button, const juce::MouseEvent&)
{
    return button == nullptr ? juce::Image()
                             : button->createComponentSnapshot (button->getLocalBounds())
                                   .convertedToFormat (juce::Image::ARGB);
}
