#pragma once

#include "ZTToolkit.h"

/** A line that shows for half a second where something was moved to. */
class Rack_Swiper : private juce::Timer
{
public:
    void setTarget (juce::Component* newTarget) { target = newTarget; }

    void setSwiperPositionX (float x, bool activate);
    void setSwiperPositionY (float y, bool activate);
    void activateSwiper();
    void deactivateSwiper();

    /** For the target's paint(): a vertical and a horizontal line. */
    void paintXSwiper (juce::Graphics&);
    void paintYSwiper (juce::Graphics&);

private:
    void timerCallback() override { deactivateSwiper(); }

    bool active = false;
    juce::Component::SafePointer<juce::Component> target;
    float x = 0.0f, y = 0.0f;
};
