#pragma once

#include "ZTToolkit.h"

namespace juce
{
/** A slider with keys that step finely and coarsely, and with a fine mode of wheel and drags while shift is held. */
class ZTSlider : public Slider
{
public:
    explicit ZTSlider (const String& name = {}, SliderStyle = LinearHorizontal,
                       TextEntryBoxPosition = TextBoxLeft);

    /** Steps of 0 become a 256th and a 32nd of the range, as setRange() has them. None is smaller than the interval. */
    void setFineStepSize (double);
    void setCoarseStepSize (double);
    void setFineAndCoarseStepSizes (double fine, double coarse);
    void setRange (double newMinimum, double newMaximum, double newInterval = 0);

    /** Whether listeners hear of a press that doesn't change the value. */
    void setChangeOnMouseDown (bool shouldTell) { changeOnMouseDown = shouldTell; }
    void checkMouseDownTriggerChange();

    void setChangeNotificationOnlyOnRelease (bool);

    virtual void setValueDueToKeyStep (double);

    void mouseDown (const MouseEvent&) override;
    void mouseDrag (const MouseEvent&) override;
    void mouseWheelMove (const MouseEvent&, const MouseWheelDetails&) override;
    bool keyPressed (const KeyPress&) override;

protected:
    /** Of the arrow and page keys, up or down. */
    virtual void stepByKey (int direction, bool isCoarse);

    /** Tells listeners, whether or not the value has changed. Not for a range without length. */
    void triggerChangeMessage (NotificationType);

    double valueOnMouseDown = 0, valueWhenLastDragged = 0;
    bool changeOnlyOnRelease = false;

private:
    double fineStep = 0, coarseStep = 0;
    bool changeOnMouseDown = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ZTSlider)
};
} // namespace juce
