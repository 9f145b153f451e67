#include "look/ZTKTextButton.h"

#include "look/ZTKLookAndFeel.h"

void ZTKTextButton::paint (juce::Graphics& g)
{
    if (auto* look = dynamic_cast<ZTKLookAndFeel*> (&getLookAndFeel()))
        look->setTextButtonFont (look->getBoldFont (1.0f));

    juce::Button::paint (g);
}
