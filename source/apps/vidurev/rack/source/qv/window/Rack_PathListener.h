#pragma once

#include "client/ZTClnt_PathListener.h"
#include "window/Rack_ApplicationRef.h"

/** Follows single paths of the mixer's tree. */
class Rack_PathListener : public Rack_ApplicationRef, public ZTClnt_PathListener
{
public:
    explicit Rack_PathListener (Rack_Application&);
    explicit Rack_PathListener (Rack_Window&);
};
