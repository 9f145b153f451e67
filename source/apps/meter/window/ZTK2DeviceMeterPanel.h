#pragma once

#include "meter/window/ZTKDeviceMeterPanel.h"
#include "meter/window/ZTKGauge.h"

/** Shows a load of all units together: each counts as much as it has DSPs. */
class ZTK2LoadMeter : public ZTKGaugeMeter, public ZTK2DeviceUpdateCallback
{
public:
    /** The load of one unit, in percent. */
    using Load = float (CZTK2Info::*) (int unit);

    ZTK2LoadMeter (const juce::String& name, Load loadOfUnit) : ZTKGaugeMeter (name), load (loadOfUnit) {}

    bool Update (CZTK2Info*) override;

private:
    const Load load;
};

/** The panel with the loads of all units, and with the bandwidth of FireWire while there is such a unit. */
class ZTK2DeviceMeterPanel : public ZTKDeviceMeterPanel, public ZTK2DeviceUpdateCallback
{
public:
    /** Without driver information it has neither gauges nor a button. */
    ZTK2DeviceMeterPanel (CZTK2Info*, int width, int height);

    bool Update (CZTK2Info*) override;
};
