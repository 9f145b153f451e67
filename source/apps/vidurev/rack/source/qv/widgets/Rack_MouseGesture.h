#pragma once

#include "window/Rack_PreferencesListener.h"

/** Makes one gesture of a run of the wheel: it starts with the first movement, and ends when the wheel has rested. */
class Rack_MouseGesture : public Rack_PreferencesListener
{
public:
    explicit Rack_MouseGesture (Rack_Window&);
    ~Rack_MouseGesture() override;

    /** Overriding functions call these. */
    virtual void StartMouseGesture();
    virtual void EndMouseGesture() {}

    /** Call it for each movement of the wheel. With restart a new gesture starts within the same run. */
    virtual void MouseWheelGesture (bool restart);

    bool IsInWheelGesture() const { return inWheelGesture; }

    void preferenceChanged (ERackPreference) override;
    void UpdateMouseWheelTimeout();

private:
    struct WheelTimer : juce::Timer
    {
        explicit WheelTimer (Rack_MouseGesture& g) : gesture (g) {}
        void timerCallback() override { gesture.MouseWheelTimerCallback(); }
        Rack_MouseGesture& gesture;
    };

    void MouseWheelTimerCallback();

    Rack_Window& window;
    bool inWheelGesture = false;
    int timeoutMs = 750;
    WheelTimer wheelTimer{ *this };
};
