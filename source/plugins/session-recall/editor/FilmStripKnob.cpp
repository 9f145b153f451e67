/*
 * Draws a slider as one frame of a film strip and turns mouse movement into its value. mouseDown()
 * notes the starting value and angle, opens the drag and runs mouseDrag() once, so a click alone
 * can already move the knob. mouseDrag() gets a proportion of the range from either the linear or
 * the circular calculation, then limits, snaps and sets it. Modes not handled here go to the base
 * slider.
 */
#include "editor/FilmStripKnob.h"

namespace juce
{
namespace
{
constexpr int dragPixels = 200;
constexpr float deadRadius = 5;
constexpr auto pi = MathConstants<double>::pi;
} // namespace

FilmStripSlider::FilmStripSlider (const String& name, Filmstrip::Ptr strip)
    : ZTSlider (name), filmstrip (std::move (strip))
{
    setTextBoxStyle (NoTextBox, true, 55, 15);
}

int FilmStripSlider::valueToFrameNumber (double value)
{
    // The last frame stands for the maximum: with 101 frames, a proportion of 0.256 gives frame
    // 26. Without a strip the result is 0.
    const int last = filmstrip != nullptr ? filmstrip->getNumFrames() - 1 : 0;
    return roundToInt (valueToProportionOfLength (value) * last);
}

void FilmStripSlider::resized()
{
    ZTSlider::resized();
    if (filmstrip != nullptr)
        filmstrip->setSize (getWidth(), getHeight());
}

void FilmStripSlider::paint (Graphics& g)
{
    g.setOpacity (isEnabled() ? 1.0f : 0.6f);
    if (filmstrip != nullptr)
        filmstrip->drawFrameAt (g, valueToFrameNumber (getValue()), -1, -1, getWidth(), getHeight());
}

//======================================================================================================================
FilmStripKnob::FilmStripKnob (const String& name, Filmstrip::Ptr strip)
    : FilmStripSlider (name, std::move (strip)), controlMode (ImageKnob::getDefaultControlMode())
{
    setSliderStyle (Rotary);
    setMouseDragSensitivity (dragPixels);
}

double FilmStripKnob::getCurrentMouseAngle (const MouseEvent& e) const
{
    return ImageKnob::getTopBasedRadianAngle (getCentre(), e.position);
}

double FilmStripKnob::getInitialMouseAngle (const MouseEvent& e) const
{
    return ImageKnob::getTopBasedRadianAngle (getCentre(), e.mouseDownPosition);
}

double FilmStripKnob::getCurrentValueAngle()
{
    const auto turn = getRotaryParameters();
    return turn.startAngleRadians
           + valueToProportionOfLength (getValue()) * (turn.endAngleRadians - turn.startAngleRadians);
}

bool FilmStripKnob::isTurnedHere() const
{
    // Relies on the order of the ImageKnob modes: those handled here must lie between circular and
    // linear.
    return controlMode >= ImageKnob::circular && controlMode <= ImageKnob::linear;
}

void FilmStripKnob::mouseDown (const MouseEvent& e)
{
    if (! isTurnedHere())
    {
        FilmStripSlider::mouseDown (e);
        return;
    }

    checkMouseDownTriggerChange();
    // Leaves drag null, so the mouseDrag() calls that follow do nothing.
    if (! isEnabled() || getMaximum() <= getMinimum())
        return;
    hideTextBox (true);
    lastAngle = getCurrentValueAngle();
    valueWhenLastDragged = valueOnMouseDown = getValue();
    // Keeps the knob from jumping to the mouse in relative mode. Pressed at 1.0 with the knob at
    // 3.0, the offset is -2.0, and moving the mouse to 1.1 turns the knob to 3.1.
    angleOffset = controlMode == ImageKnob::circularRelative ? getCurrentMouseAngle (e) - lastAngle : 0;
    // Must exist before mouseDrag() is called, which returns at once without it.
    drag = std::make_unique<ScopedDragNotification> (*this);
    mouseDrag (e);
}

void FilmStripKnob::mouseDrag (const MouseEvent& e)
{
    if (! isTurnedHere())
    {
        FilmStripSlider::mouseDrag (e);
        return;
    }
    if (drag == nullptr)
        return;
    // Near the centre a tiny movement swings the angle widely. Linear mode uses no angle and needs
    // no such zone.
    if (controlMode != ImageKnob::linear && e.position.getDistanceFrom (getCentre()) <= deadRadius)
        return;

    const double proportion =
        controlMode == ImageKnob::linear ? getLinearProportion (e) : getCircularProportion (e);
    valueWhenLastDragged =
        jlimit (getMinimum(), getMaximum(), proportionOfLengthToValue (jlimit (0.0, 1.0, proportion)));
    setValue (snapValue (valueWhenLastDragged, notDragging),
              changeOnlyOnRelease ? dontSendNotification : sendNotificationSync);
}

void FilmStripKnob::mouseUp (const MouseEvent& e)
{
    // The base class goes first, so whatever it does on release still falls within the drag, which
    // ends with the reset below.
    FilmStripSlider::mouseUp (e);
    drag = nullptr;
}

double FilmStripKnob::getLinearProportion (const MouseEvent& e)
{
    // Right and up both raise the value, as y grows downwards. At 200 pixels, 30 right and 20 up
    // add 0.25, or 0.125 with shift.
    const double pixels = getMouseDragSensitivity() * (e.mods.isShiftDown() ? 2.0 : 1.0);
    return valueToProportionOfLength (valueOnMouseDown)
           + (e.getDistanceFromDragStartX() - e.getDistanceFromDragStartY()) / pixels;
}

double FilmStripKnob::getCircularProportion (const MouseEvent& e)
{
    const auto turn = getRotaryParameters();
    const double start = turn.startAngleRadians, end = turn.endAngleRadians;
    double angle = getCurrentMouseAngle (e) - angleOffset;

    if (e.mods.isShiftDown())
    {
        const double initial = getInitialMouseAngle (e);
        double half = (angle - initial) / 2;
        // Takes the short way round when the top was crossed: from 0.2 to 6.2, half is 3.0, which
        // becomes -0.14 and gives an angle of 0.06.
        half += half > pi / 2 ? -pi : half < -pi / 2 ? pi : 0;
        angle = initial + half;
    }

    if (turn.stopAtEnd && e.mouseWasDraggedSinceMouseDown())
    {
        // Picks the full turn nearest to the last angle: after 6.2, a mouse angle of 0.1 counts as
        // 6.38. The next line can then stop at the end instead of leaping to the other one.
        if (std::abs (angle - lastAngle) > pi)
            angle += angle >= lastAngle ? -2 * pi : 2 * pi;
        angle = angle >= lastAngle ? jmin (angle, jmax (start, end)) : jmax (angle, jmin (start, end));
    }
    else
    {
        // Lifts the angle into the turn; one that lands in the gap goes to the nearer end. With a
        // turn from 1.2 pi to 2.8 pi, 0.5 pi becomes 2.5 pi, while 0.9 pi becomes 2.9 pi and then
        // 2.8 pi.
        while (angle < start)
            angle += 2 * pi;
        if (angle > end)
            angle =
                ImageKnob::smallestAngleBetween (angle, start) <= ImageKnob::smallestAngleBetween (angle, end)
                    ? start
                    : end;
    }
    // Stores the limited angle, against which the next movement is measured.
    lastAngle = angle;
    return (angle - start) / (end - start);
}
} // namespace juce
