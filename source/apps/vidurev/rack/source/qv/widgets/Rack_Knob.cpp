/*
 * Turns mouse, wheel and key input into slider values and draws the knob from the skin's film
 * frames. A press either asks for the default value or starts a turn, whose starting value, angle
 * and pointer way are noted by takeHold(). Each drag computes a new position from that start,
 * linearly or by angle, and passes it to takeDraggedPosition(). Mixer values that arrive meanwhile
 * wait in valueAfterTurn until the gesture ends or is taken up anew.
 */
#include "widgets/Rack_Knob.h"

#include "client/MxClnt_Mixer.h"
#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "widgets/Rack_KeyboardFocus.h"
#include "window/Rack_Window.h"
#include "window/ZTKeys.h"

namespace
{
using Constants = juce::MathConstants<double>;

double smallestAngleBetween (double a, double b)
{
    // Also measures across the top, where angles wrap: 0.1 and 6.2 are 6.1 apart directly, but 0.1
    // + 6.28 - 6.2 gives 0.18.
    return std::min (
        { std::abs (a - b), std::abs (a + Constants::twoPi - b), std::abs (b + Constants::twoPi - a) });
}
} // namespace

Rack_Knob::Rack_Knob (Rack_Window& w)
    : juce::ZTSlider ("Rack_Knob", RotaryHorizontalVerticalDrag, NoTextBox), Rack_Refs (w),
      Rack_DoToAllHelper (w), Rack_MixerListener (w)
{
}

Rack_Knob::~Rack_Knob() = default;

void Rack_Knob::SetKnobInfoID (const juce::String& id)
{
    if (id == infoId)
        return;

    infoId = id;
    // Drops the cached record, so that GetKnobInfo() looks up the new one.
    info = nullptr;
    repaint();
}

Rack_KnobInfo* Rack_Knob::GetKnobInfo() const
{
    // A lookup that finds nothing isn't remembered; the next call tries again.
    if (info == nullptr && infoId.isNotEmpty())
        info = Rack_LookAndFeelMgr::Get()->GetKnobInfo (infoId);
    return info;
}

void Rack_Knob::SetKnobBounds (int x, int y, int width, int height)
{
    juce::Rectangle<int> bounds (x, y, width, height);
    if (const auto* record = GetKnobInfo())
    {
        Rack_Images::PrepareNamedImage (record->imgFilm);
        // Grows on both sides: a width of 40 with an overlap of 3 becomes 46. paint() centres the
        // picture, so it stays where the caller wanted it.
        bounds.expand (record->overlapHorizontal, record->overlapVertical);
    }
    setBounds (bounds);
}

void Rack_Knob::setExtValue (float value)
{
    // Setting it now would pull the knob from under the pointer. Only the latest value is kept.
    if (isTurning)
        valueAfterTurn = value;
    else
        setValue (value, juce::dontSendNotification);
}

bool Rack_Knob::SettingDefault()
{
    return GetSelection()->GetVidurevOperation() == kVidurevOperationDefault || settingDefault;
}

//======================================================================================================================
void Rack_Knob::mouseDown (const juce::MouseEvent& e)
{
    if (ZTKeys::isPopupClick (e))
    {
        if (owner != nullptr)
            owner->HandleKnobPopupMenu (this, e);
        return;
    }
    if (! isEnabled())
        return;

    StartMouseGesture();
    // Must be set before the next line, since SettingDefault() reads it. With isTurning false, the
    // drags of this press do nothing.
    settingDefault = IsSetToDefault();
    isTurning = ! SettingDefault();

    if (SettingDefault())
        triggerChangeMessage (juce::sendNotificationSync);
    else
        beginDrag (e);
}

void Rack_Knob::beginDrag (const juce::MouseEvent& e)
{
    if (getMaximum() <= getMinimum())
        return;

    // Must be cleared before takeHold(), which copies it to wayToStart.
    way = {};
    takeHold (e.position, dragMode == relativeCircular);
    startedDragging();
    if (onDragStart != nullptr)
        onDragStart();
    mouseDrag (e);
}

void Rack_Knob::takeHold (juce::Point<float> place, bool isRelative)
{
    valueOnMouseDown = valueWhenLastDragged = getValue();
    wayToStart = way;
    lastAngle = getCurrentValueAngle();
    angleOnMouseDown = getAngle (place);
    // A relative hold remembers how far the pointer is from the value's angle, so the knob doesn't
    // jump. Without the offset it turns to where the pointer is.
    angleOffset = isRelative ? angleOnMouseDown - lastAngle : 0.0;
}

void Rack_Knob::GoOnFromHere()
{
    Rack_DoToAllHelper::GoOnFromHere();
    // The waiting value goes in first, so that the new hold starts from it. That hold is relative
    // in every mode, or a circular knob would jump to the pointer.
    showValueAfterTurn();
    takeHold (getMouseXYRelative().toFloat(), true);
}

void Rack_Knob::mouseDrag (const juce::MouseEvent& e)
{
    // Updated even when the drag is ignored below, so that GoOnFromHere() can start from where the
    // pointer is by then.
    way = e.position - e.mouseDownPosition;
    if (! isEnabled() || ! isTurning || getMaximum() <= getMinimum() || GetMixer()->IsGoingThroughHistory())
        return;

    if (dragMode == linear)
        dragLinear (e);
    else
        dragCircular (e);
}

void Rack_Knob::dragLinear (const juce::MouseEvent& e)
{
    const auto turn = way - wayToStart;
    // Right and up both raise the value: a turn of (10, -20) is 30 pixels. With a sensitivity of
    // 250 that is 0.12 of the range, or 0.06 with Shift.
    const auto distance = (double) (turn.x - turn.y);
    const auto travel = getMouseDragSensitivity() * (ZTKeys::hasShift (e.mods) ? 2.0 : 1.0);
    const auto position = valueToProportionOfLength (valueOnMouseDown) + distance / travel;
    takeDraggedPosition (position, absoluteDrag);
}

void Rack_Knob::dragCircular (const juce::MouseEvent& e)
{
    constexpr float deadCentre = 5.0f;
    // So near the centre, a single pixel would swing the angle widely.
    if (e.position.getDistanceFrom (getCentre()) <= deadCentre)
        return;

    const auto range = getRotaryParameters();
    const auto start = (double) range.startAngleRadians, end = (double) range.endAngleRadians;
    double angle = getAngle (e.position) - angleOffset;

    if (ZTKeys::hasShift (e.mods))
    {
        // Half the turn since the press, from where the value was then.
        const double from = angleOnMouseDown - angleOffset;
        double turn = (angle - from) * 0.5;
        // A turn across the top comes out a full circle off, which is pi once halved. From 6.0 to
        // 0.2 gives -2.9, and adding pi makes 0.24, half of the real 0.48.
        if (turn > Constants::halfPi)
            turn -= Constants::pi;
        else if (turn < -Constants::halfPi)
            turn += Constants::pi;
        angle = from + turn;
    }

    if (range.stopAtEnd && e.mouseWasDraggedSinceMouseDown())
    {
        // Undoes the jump at the top: after 6.2, a pointer angle of 0.1 is read as 6.38.
        if (std::abs (angle - lastAngle) > Constants::pi)
            angle += angle < lastAngle ? Constants::twoPi : -Constants::twoPi;
        // Limits only the end that the turn is heading for. With a range from 3.77 to 8.80 and the
        // knob at 8.80, a pointer at 3.2 is read as 9.48 and held at 8.80, so it doesn't flip to
        // the start.
        angle = angle >= lastAngle ? std::min (angle, std::max (start, end))
                                   : std::max (angle, std::min (start, end));
    }
    else
    {
        // Lifts the angle to the start or above; one beyond the end lies in the gap and goes to
        // the nearer end. With the range 3.77 to 8.80, 3.2 becomes 9.48, which is 0.57 from the
        // start and 0.69 from the end, so the start is taken.
        while (angle < start)
            angle += Constants::twoPi;
        if (angle > end)
            angle = smallestAngleBetween (angle, start) <= smallestAngleBetween (angle, end) ? start : end;
    }

    lastAngle = angle;
    takeDraggedPosition ((angle - start) / (end - start), notDragging);
}

void Rack_Knob::takeDraggedPosition (double position, DragMode mode)
{
    valueWhenLastDragged = juce::jlimit (getMinimum(), getMaximum(),
                                         proportionOfLengthToValue (juce::jlimit (0.0, 1.0, position)));
    // With changeOnlyOnRelease the drag only shows the value; mouseUp() sends the one message.
    setValue (snapValue (valueWhenLastDragged, mode),
              changeOnlyOnRelease ? juce::dontSendNotification : juce::sendNotificationSync);
}

void Rack_Knob::mouseUp (const juce::MouseEvent&)
{
    // The callbacks below may delete the knob, so this is checked after each of them.
    const SafePointer<Rack_Knob> self (this);
    if (isTurning)
    {
        // Nothing is sent when the knob is back at the value where the hold began.
        if (changeOnlyOnRelease && getValue() != valueOnMouseDown)
            triggerChangeMessage (juce::sendNotificationSync);
        if (self != nullptr)
            stoppedDragging();
        if (self != nullptr && onDragEnd != nullptr)
            onDragEnd();
    }
    if (self != nullptr)
        EndMouseGesture();
}

void Rack_Knob::EndMouseGesture()
{
    // It may end early: when the knob is hidden, or the connection lost.
    isTurning = settingDefault = false;
    showValueAfterTurn();
    Rack_DoToAllHelper::EndMouseGesture();
}

void Rack_Knob::showValueAfterTurn()
{
    // Taking the value out empties the store, so a second call does nothing. Nobody is notified,
    // as the value came from outside.
    if (const auto value = std::exchange (valueAfterTurn, std::nullopt))
        setValue (*value, juce::dontSendNotification);
}

void Rack_Knob::mouseWheelMove (const juce::MouseEvent& e, const juce::MouseWheelDetails& wheel)
{
    // The wheel would otherwise change the value under a running drag.
    if (isTurning || ! isEnabled() || GetMixer()->IsGoingThroughHistory())
        return;

    MouseWheelGesture (false);
    if (onWheel != nullptr)
        onWheel (ZTKeys::getNotches (e, wheel));
    else
        juce::ZTSlider::mouseWheelMove (e, wheel);
}

bool Rack_Knob::keyPressed (const juce::KeyPress& key)
{
    const auto isTaken = juce::ZTSlider::keyPressed (key);
    // The first key that the slider takes brings up the outline; later ones need no repaint for
    // it.
    if (isTaken && ! std::exchange (isTurnedByKeys, true))
        repaint();
    return isTaken;
}

void Rack_Knob::stepByKey (int direction, bool isCoarse)
{
    if (onFineStep != nullptr && ! isCoarse)
        onFineStep ((float) direction);
    else
        juce::ZTSlider::stepByKey (direction, isCoarse);
}

void Rack_Knob::focusGained (FocusChangeType cause)
{
    // Coming by Tab shows the outline at once. After a click it stays away until a key turns the
    // knob.
    isTurnedByKeys = cause == focusChangedByTabKey;
    repaint();
}

void Rack_Knob::TurnLikeFader()
{
    onWheel = [this] (float notches)
    {
        setValue ((double) Rack_FaderTaperConverter::turn ((float) getValue(), notches),
                  juce::sendNotificationSync);
    };
}

//======================================================================================================================
juce::Point<float> Rack_Knob::getCentre() const
{
    // Whole pixels, halved as in paint(), so that the angles are measured around the centre of the
    // picture.
    return juce::Point<int> (getWidth() / 2, getHeight() / 2).toFloat();
}

double Rack_Knob::getAngle (juce::Point<float> point) const
{
    const auto fromCentre = point - getCentre();
    // Swapping the axes puts zero at the top and runs clockwise: (10, 0) gives a quarter turn, and
    // (-10, 0) gives minus a quarter, which becomes three quarters.
    const auto angle = std::atan2 ((double) fromCentre.x, (double) -fromCentre.y);
    return angle < 0 ? angle + Constants::twoPi : angle;
}

double Rack_Knob::getCurrentValueAngle()
{
    const auto range = getRotaryParameters();
    const auto start = (double) range.startAngleRadians, end = (double) range.endAngleRadians;
    // Halfway through a range from 3.77 to 8.80 this is 6.28, the top.
    return start + valueToProportionOfLength (getValue()) * (end - start);
}

void Rack_Knob::paint (juce::Graphics& g)
{
    const auto* record = GetKnobInfo();
    if (record == nullptr)
    {
        juce::ZTSlider::paint (g);
        return;
    }

    const int x = getWidth() / 2 - record->width / 2, y = getHeight() / 2 - record->height / 2;
    const auto range = getMaximum() - getMinimum();
    // An empty range shows the first frame, since the division would have no meaning.
    const int frame = range > 0 ? record->GetFrameIndex ((float) ((getValue() - getMinimum()) / range)) : 0;

    if (const auto* image = record->GetBackgroundImage())
        Rack_Images::DrawImage (g, *image, x, y, record->width, record->height, 0, 0, image->getWidth(),
                                image->getHeight());
    Rack_Images::DrawFilmImage (g, record->imgFilm, record->GetFilmImage(), false, frame, record->frameHeight,
                                x, y, record->width, record->height, 0);
    if (isTurnedByKeys)
        Rack_KeyboardFocus::PaintFocus (g, this,
                                        { x, y + record->textAbove, record->width,
                                          record->height - record->textAbove - record->textBelow });
}

//======================================================================================================================
void Rack_Knob::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kControlsModeChanged);
    // Reads the present setting at once, without waiting for the first change.
    ControlsModeChanged();
}

void Rack_Knob::ControlsModeChanged()
{
    const std::pair<const char*, TurnMode> modes[] = { { "LINEAR", linear },
                                                       { "CIRCULAR", circular },
                                                       { "RELATIVE CIRCULAR", relativeCircular } };
    // A name that isn't in the list leaves the mode as it was.
    for (const auto& [name, mode] : modes)
        if (GetMixer()->controlsMode.Get().equalsIgnoreCase (name))
            dragMode = mode;
}
