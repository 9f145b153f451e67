#include "window/Rack_Swiper.h"

#include "paint/Rack_LookAndFeel.h"

namespace
{
constexpr int shownForMs = 500;
constexpr float thickness = 4.0f;
} // namespace

void Rack_Swiper::setSwiperPositionX (float newX, bool activate)
{
    x = newX;
    if (activate)
        activateSwiper();
}

void Rack_Swiper::setSwiperPositionY (float newY, bool activate)
{
    y = newY;
    if (activate)
        activateSwiper();
}

void Rack_Swiper::activateSwiper()
{
    startTimer (shownForMs);
    active = true;
    if (target != nullptr)
        target->repaint();
}

void Rack_Swiper::deactivateSwiper()
{
    stopTimer();
    active = false;
    if (target != nullptr)
        target->repaint();
}

void Rack_Swiper::paintXSwiper (juce::Graphics& g)
{
    if (! active || target == nullptr)
        return;

    const auto bottom = (float) target->getHeight();
    g.setColour (GetRackLookAndFeel()->getColor (0));
    g.drawLine (x, 0.0f, x, bottom, thickness);
    g.setColour (juce::Colours::black.withAlpha (0.5f));
    g.drawLine (x - 1.0f, 0.0f, x - 1.0f, bottom, 1.0f);
    g.drawLine (x + 1.0f, 0.0f, x + 1.0f, bottom, 1.0f);
}

void Rack_Swiper::paintYSwiper (juce::Graphics& g)
{
    if (! active || target == nullptr)
        return;

    g.setColour (GetRackLookAndFeel()->getColor (0).withAlpha (0.5f));
    g.drawLine (0.0f, y, (float) target->getWidth(), y, thickness);
}
