#pragma once

#include "client/ZTListener.h"

/** Hears when a meter's scale has moved. */
class Rack_MeterListener : public ZTListener
{
public:
    virtual void TaperUpdated() = 0;
};
