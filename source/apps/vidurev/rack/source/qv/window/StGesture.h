#pragma once

#include "ZTToolkit.h"

class Rack_Window;

/** One press, drag or run of the wheel on one control; one undo step.

    Undo recording goes on at its start and off at its end. The end comes exactly once: with end(), with its own
    destruction, when the control is hidden or deleted, when the mixer's tree is read anew or its connection lost, or when
    another gesture starts. What `ended` still changes belongs to the step.

    Undo takes back what the hand on the control has done up to then. `moved` is called when the console knows where that has
    put everything; the hand goes on from there, in a step of its own.
*/
class StGesture
{
public:
    StGesture (Rack_Window&, juce::Component& control, std::function<void()> ended,
               std::function<void()> moved = nullptr);
    ~StGesture();

    void end();
    bool hasEnded() const;

    /** Whether the user's hand is on the control. */
    static bool holds (const juce::Component& control);
    /** Whether it is on a control in there. */
    static bool isWithin (const juce::Component& parent);
    /** Ends the gesture that is under way, if there is one. */
    static void endCurrent();

private:
    class Watch;
    std::unique_ptr<Watch> watch;

    JUCE_DECLARE_NON_COPYABLE (StGesture)
};
