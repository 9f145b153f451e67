#pragma once

#include "editor/ImageKnob.h"
#include "look/Filmstrip.h"
#include "look/ZTSlider.h"

namespace juce
{
/** A slider that shows the picture of its value. */
class FilmStripSlider : public ZTSlider
{
public:
    explicit FilmStripSlider (const String& name, Filmstrip::Ptr = nullptr);

    int valueToFrameNumber (double value);

    void resized() override;
    void paint (Graphics&) override;

private:
    Filmstrip::Ptr filmstrip;
};

/** A film-strip slider that is turned in circles or dragged in a line; shift makes it finer. */
class FilmStripKnob : public FilmStripSlider
{
public:
    explicit FilmStripKnob (const String& name, Filmstrip::Ptr = nullptr);

    void setControlMode (int mode) { controlMode = mode; }

    void mouseDown (const MouseEvent&) override;
    void mouseDrag (const MouseEvent&) override;
    void mouseUp (const MouseEvent&) override;

private:
    Point<float> getCentre() const { return getLocalBounds().toFloat().getCentre(); }
    double getCurrentMouseAngle (const MouseEvent& e) const;
    double getInitialMouseAngle (const MouseEvent& e) const;
    double getCurrentValueAngle();
    bool isTurnedHere() const;
    double getLinearProportion (const MouseEvent&);
    double getCircularProportion (const MouseEvent&);

    int controlMode;
    double angleOffset = 0, lastAngle = 0;
    std::unique_ptr<ScopedDragNotification> drag;
};
} // namespace juce
