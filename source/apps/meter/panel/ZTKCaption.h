#pragma once

#include "look/ZTKLookAndFeel.h"

/** What stands to the left of a control. */
class ZTKCaption : public juce::Label
{
public:
    ZTKCaption (const juce::String& name, const juce::String& text, juce::Component& control)
        : juce::Label (name, text)
    {
        if (const auto* look = ZTKLookAndFeel::getDefaultLookAndFeel())
            setFont (look->getDefaultFont (0));
        attachToComponent (&control, true);
    }
};
