#pragma once

#include "client/ZTListener.h"

class Rack_Application;
class Rack_BlinkManager;
class Rack_Window;

/** Hears the blink clock for as long as it lives. */
class Rack_BlinkListener : public ZTListener
{
public:
    explicit Rack_BlinkListener (Rack_Application&);
    explicit Rack_BlinkListener (Rack_Window&);
    /** Null is allowed: then it never blinks. */
    explicit Rack_BlinkListener (Rack_BlinkManager*);

    /** Called just before the clock turns to its other half. */
    virtual void blink() {}
};
