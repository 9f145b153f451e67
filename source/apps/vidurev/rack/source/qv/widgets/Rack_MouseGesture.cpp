/*
 * Turns a run of wheel movements into one gesture: each movement sets the same timer going again,
 * and the gesture ends when it fires. A changed time-out counts from the next movement on, since
 * the timer that is running keeps its interval.
 */
#include "widgets/Rack_MouseGesture.h"

#include "window/Rack_ApplicationRef.h"
#include "window/Rack_Preferences.h"

Rack_MouseGesture::Rack_MouseGesture (Rack_Window& w) : Rack_PreferencesListener (w), window (w)
{
    UpdateMouseWheelTimeout();
}

Rack_MouseGesture::~Rack_MouseGesture() = default;

void Rack_MouseGesture::StartMouseGesture()
{
    // A press takes over from the wheel, whose time-out must not end it.
    inWheelGesture = false;
    wheelTimer.stopTimer();
}

void Rack_MouseGesture::MouseWheelGesture (bool restart)
{
    if (restart || ! inWheelGesture)
        StartMouseGesture();

    inWheelGesture = true;
    wheelTimer.startTimer (timeoutMs);
}

void Rack_MouseGesture::MouseWheelTimerCallback()
{
    // A juce::Timer repeats until it is stopped, so without this the gesture would end again after
    // each interval.
    wheelTimer.stopTimer();
    inWheelGesture = false;
    EndMouseGesture();
}

void Rack_MouseGesture::preferenceChanged (ERackPreference preference)
{
    if (preference == kRackPrefMouseWheelGestureTimeout)
        UpdateMouseWheelTimeout();
}

void Rack_MouseGesture::UpdateMouseWheelTimeout()
{
    timeoutMs = Rack_ApplicationRef (window).GetPreferences()->GetMouseWheelGestureTimeoutMsec();
}
