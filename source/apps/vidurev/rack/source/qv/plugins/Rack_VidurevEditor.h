#pragma once

#include "window/Rack_Refs.h"

/** Where a press across the channel strips of a window began, and where it is now. */
class Rack_VidurevEditor : public Rack_Refs
{
public:
    explicit Rack_VidurevEditor (Rack_Window& window) : Rack_Refs (window) {}

    int startChannel = 0, startInsert = 0;
    int endChannel = 0, endInsert = 0;
};
