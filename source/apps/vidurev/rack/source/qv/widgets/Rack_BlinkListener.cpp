#include "widgets/Rack_BlinkListener.h"

#include "widgets/Rack_BlinkManager.h"
#include "window/Rack_ApplicationRef.h"

Rack_BlinkListener::Rack_BlinkListener (Rack_Application& application)
    : Rack_BlinkListener (Rack_ApplicationRef (application).GetBlinkManager())
{
}

Rack_BlinkListener::Rack_BlinkListener (Rack_Window& window)
    : Rack_BlinkListener (Rack_ApplicationRef (window).GetBlinkManager())
{
}

Rack_BlinkListener::Rack_BlinkListener (Rack_BlinkManager* manager) { AddBroadcaster (manager); }
