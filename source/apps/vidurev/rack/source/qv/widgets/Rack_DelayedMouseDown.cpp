#include "widgets/Rack_DelayedMouseDown.h"

void Rack_DelayedMouseDown::StartDelayedMouseDown()
{
    constexpr int settlingMs = 50;
    startTimer (settlingMs);
}

void Rack_DelayedMouseDown::timerCallback()
{
    stopTimer();
    DoDelayedMouseDown();
}
