#pragma once

#include "meter/window/ZTKGauge.h"
#include "meter/ZTKMeter.h"

/** How a bus is used, in percent of what it can carry. Index -1 stands for all buses of the type together. */
struct ZTK2BusBandwidthMeterData : ZTK2DeviceUpdateCallback
{
    ZTK2BusBandwidthMeterData (ZTK2BusType type, int index) : busType (type), busIndex (index) {}

    /** False without driver information. */
    bool Update (CZTK2Info*) override;

    const ZTK2BusType busType;
    const int busIndex;

    int allocatedPercent = 0; ///< for DSP plug-ins' streams; without a host program, the most they may have
    int consumedPercent = 0;  ///< by the plug-ins that are loaded
    int reservedPercent = 0;  ///< by audio devices
};

/** Shows that on one gauge: orange for audio devices, then blue for what plug-ins use of the green. The caption above
    it is hidden until its owner shows it. */
class ZTK2BusBandwidthMeterComp : public juce::Component, public ZTK2DeviceUpdateCallback
{
public:
    ZTK2BusBandwidthMeterComp (const juce::String& name, const juce::String& captionText, ZTK2BusType type,
                               int busIndex);

    bool Update (CZTK2Info*) override;
    void resized() override;
    void showCaption (bool);

    juce::Label caption;
    ZTKGaugeMeter gauge;

private:
    void setMark (double& mark, int percent);

    ZTK2BusBandwidthMeterData data;
};
