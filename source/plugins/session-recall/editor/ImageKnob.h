#pragma once

#include "ZTToolkit.h"

namespace juce
{
/** How knobs that are pictures follow the mouse. */
class ImageKnob
{
public:
    enum ImageKnobControlMode
    {
        circular = 1,
        circularRelative = 2,
        linear = 3
    };

    /** Takes the choice as the mixer keeps it: 2 linear, 1 relative circular, else circular. New knobs follow it. */
    static void setDefaultVSTControlMode (int choice)
    {
        defaultMode = choice == 2 ? linear : choice == 1 ? circularRelative : circular;
    }
    static ImageKnobControlMode getDefaultControlMode() { return defaultMode; }

    /** 0 straight up, increasing clockwise to 2 pi. */
    static double getTopBasedRadianAngle (Point<float> centre, Point<float> position)
    {
        const double angle = std::atan2 (position.x - centre.x, centre.y - position.y);
        return angle < 0 ? angle + MathConstants<double>::twoPi : angle;
    }

    static double smallestAngleBetween (double a, double b)
    {
        constexpr auto turn = MathConstants<double>::twoPi;
        const double difference = std::fmod (std::abs (a - b), turn);
        return jmin (difference, turn - difference);
    }

private:
    static inline ImageKnobControlMode defaultMode = linear;
};
} // namespace juce
