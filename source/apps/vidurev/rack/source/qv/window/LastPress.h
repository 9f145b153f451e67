#pragma once

#include "ZTToolkit.h"

/** Remembers which window took the last press of the mouse. The second press of a double click is for that one, too, and not
    for what has come to light since: a list that closes once something is chosen lies over MUTE. */
class LastPress : private juce::MouseListener
{
public:
    LastPress() { juce::Desktop::getInstance().addGlobalMouseListener (this); }
    ~LastPress() override { juce::Desktop::getInstance().removeGlobalMouseListener (this); }

    /** Whether a press here and now would be the second half of a double click in another window. */
    bool goesOnElsewhere (const juce::Component& part) const
    {
        constexpr float tolerance = 8;
        const auto mouse = juce::Desktop::getInstance().getMainMouseSource();
        const auto elapsed = juce::Time::getMillisecondCounter() - time;
        return window != nullptr && window != part.getTopLevelComponent() && ! mouse.isDragging()
               && elapsed < static_cast<juce::uint32> (juce::MouseEvent::getDoubleClickTimeout())
               && mouse.getScreenPosition().getDistanceFrom (place) < tolerance;
    }

private:
    void mouseDown (const juce::MouseEvent& e) override
    {
        window = e.originalComponent->getTopLevelComponent();
        place = e.getScreenPosition().toFloat();
        time = juce::Time::getMillisecondCounter();
    }

    const void* window = nullptr;
    juce::Point<float> place;
    juce::uint32 time = 0;

    JUCE_DECLARE_NON_COPYABLE (LastPress)
};
