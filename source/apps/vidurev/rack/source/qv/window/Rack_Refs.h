#pragma once

#include "window/Rack_ApplicationRef.h"
#include "window/Rack_WindowRef.h"

/** Both references, for components that are no sections. */
class Rack_Refs : public Rack_ApplicationRef, public Rack_WindowRef
{
public:
    explicit Rack_Refs (Rack_Window& w) : Rack_ApplicationRef (w), Rack_WindowRef (w) {}
};
