/*
 * A slider with fine and coarse steps for the keys, slower dragging and turning with Shift, and
 * change messages on demand. Setting a range works out both steps anew, so steps of one's own must
 * be set after it. Presses, drags and wheel turns go on to the toolkit's slider, except for a drag
 * with Shift, which is worked out here from the value at the press. Keys are handled here as well,
 * and end in setValueDueToKeyStep().
 */
#include "look/ZTSlider.h"

namespace juce
{
namespace
{
bool isStep (double step) { return step > std::numeric_limits<double>::epsilon(); }

double stepOf (const Slider& slider, double step, int stepsInRange)
{
    // A step of 0 means a share of the range, and none is smaller than the interval. A range of 0
    // to 100 with interval 1 gives 100 / 256, raised to 1, as the fine step and 100 / 32 = 3.125
    // as the coarse one.
    return jmax (slider.getInterval(), isStep (step) ? step : slider.getRange().getLength() / stepsInRange);
}
} // namespace

ZTSlider::ZTSlider (const String& name, SliderStyle style, TextEntryBoxPosition textBox)
    : Slider (style, textBox)
{
    setName (name);
    setWantsKeyboardFocus (true);
}

void ZTSlider::setFineStepSize (double step) { fineStep = stepOf (*this, step, 256); }
void ZTSlider::setCoarseStepSize (double step) { coarseStep = stepOf (*this, step, 32); }

void ZTSlider::setFineAndCoarseStepSizes (double fine, double coarse)
{
    setFineStepSize (fine);
    setCoarseStepSize (coarse);
}

void ZTSlider::setRange (double newMinimum, double newMaximum, double newInterval)
{
    Slider::setRange (newMinimum, newMaximum, newInterval);
    setFineAndCoarseStepSizes (0, 0);
}

void ZTSlider::setChangeNotificationOnlyOnRelease (bool onlyOnRelease)
{
    // Kept here too, because mouseDrag() needs it when Shift is held.
    changeOnlyOnRelease = onlyOnRelease;
    Slider::setChangeNotificationOnlyOnRelease (onlyOnRelease);
}

void ZTSlider::setValueDueToKeyStep (double value)
{
    setValue (snapValue (value, notDragging), sendNotificationAsync);
}

void ZTSlider::checkMouseDownTriggerChange()
{
    if (changeOnMouseDown)
        triggerChangeMessage (sendNotificationAsync);
}

void ZTSlider::triggerChangeMessage (NotificationType notification)
{
    // The toolkit tells only of values that differ, so this one leaves for a moment, unheard.
    const auto value = getValue();
    // Goes to the maximum, or to the minimum if it is at the maximum already, so the value differs
    // whenever the range isn't empty.
    setValue (value < getMaximum() ? getMaximum() : getMinimum(), dontSendNotification);
    setValue (value, notification);
}

void ZTSlider::mouseDown (const MouseEvent& e)
{
    checkMouseDownTriggerChange();
    // Read before the toolkit handles the press, which may move the value at once.
    valueOnMouseDown = valueWhenLastDragged = getValue();
    Slider::mouseDown (e);
}

void ZTSlider::mouseDrag (const MouseEvent& e)
{
    if (! e.mods.isShiftDown())
    {
        Slider::mouseDrag (e);
        return;
    }

    if (! isEnabled() || getRange().isEmpty())
        return;

    // To the right and upwards both count as more, since y grows downwards.
    const auto distance = e.getDistanceFromDragStartX() - e.getDistanceFromDragStartY();
    const auto proportion =
        valueToProportionOfLength (valueOnMouseDown) + distance / (2.0 * getMouseDragSensitivity());
    // Twice the distance is needed for the same change. With a sensitivity of 250, 50 pixels right
    // and 50 up add 100 / 500, so 0.5 becomes 0.7. Beyond the ends it stays at the end.
    valueWhenLastDragged = getRange().clipValue (proportionOfLengthToValue (jlimit (0.0, 1.0, proportion)));
    setValue (snapValue (valueWhenLastDragged, absoluteDrag),
              changeOnlyOnRelease ? dontSendNotification : sendNotificationAsync);
}

void ZTSlider::mouseWheelMove (const MouseEvent& e, const MouseWheelDetails& wheel)
{
    // The arrow keys then go to the slider that was turned last.
    grabKeyboardFocus();

    auto turned = wheel;
    if (e.mods.isShiftDown())
    {
        // With Shift held some systems report the wheel as sideways movement, so that is taken if
        // there is any.
        turned.deltaY = 0.5f * (wheel.deltaX != 0 ? wheel.deltaX : wheel.deltaY);
        turned.deltaX = 0;
    }
    Slider::mouseWheelMove (e, turned);
}

bool ZTSlider::keyPressed (const KeyPress& key)
{
    // With any other key held they are the window's commands.
    if (key.getModifiers().isCommandDown() || key.getModifiers().isAltDown())
        return false;

    const struct
    {
        int code, direction;
        bool isPage;
    } steps[] = {
        { KeyPress::upKey, 1, false },    { KeyPress::rightKey, 1, false },
        { KeyPress::downKey, -1, false }, { KeyPress::leftKey, -1, false },
        { KeyPress::pageUpKey, 1, true }, { KeyPress::pageDownKey, -1, true },
    };

    for (const auto& [code, direction, isPage] : steps)
    {
        if (key.isKeyCode (code))
        {
            // Shift swaps the two: arrows take fine steps and page keys coarse ones, with Shift
            // the other way round.
            stepByKey (direction, isPage != key.getModifiers().isShiftDown());
            return true;
        }
    }
    // Other keys are left to the components around it.
    return false;
}

void ZTSlider::stepByKey (int direction, bool isCoarse)
{
    setValueDueToKeyStep (getValue() + direction * (isCoarse ? coarseStep : fineStep));
}
} // namespace juce
