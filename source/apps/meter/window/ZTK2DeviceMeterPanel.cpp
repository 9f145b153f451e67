/*
 * Shows the DSP, program memory and memory loads of all units, and the FireWire bandwidth if there
 * is such a unit when the panel is built. The constructor makes the gauges and hands them to the
 * base class, which owns them. Update() passes the driver's information on to them, and each load
 * gauge then asks the units for its own figure.
 */
#include "meter/window/ZTK2DeviceMeterPanel.h"

#include "meter/window/ZTK2BusBandwidthMeter.h"

bool ZTK2LoadMeter::Update (CZTK2Info* info)
{
    int numDSPs = 0;
    float sum = 0;
    // Without driver information there are no units to go through, and the gauge falls to 0.
    for (int unit = 0, end = info != nullptr ? info->NumUnits() : 0; unit < end; ++unit)
    {
        const int own = info->NumDSPs (unit);
        numDSPs += own;
        sum += (float) own * (info->*load) (unit);
    }
    // The mean is weighted by DSPs: one unit with 1 DSP at 80 percent and one with 4 at 30 give
    // (80 + 120) / 5 = 40. The test keeps a sum without DSPs from being divided by zero.
    setValue (numDSPs != 0 ? sum / (float) numDSPs : 0, juce::sendNotificationAsync);
    return true;
}

ZTK2DeviceMeterPanel::ZTK2DeviceMeterPanel (CZTK2Info* info, int width, int height)
    : ZTKDeviceMeterPanel ("ZTK-2 Load Information", width, height)
{
    if (info == nullptr)
        return;

    const struct
    {
        const char* name;
        const char* labelName;
        const char* label;
        ZTK2LoadMeter::Load load;
    } gauges[] = {
        { "ZTK2CPUSLIDER", "DSP2", "DSP", &CZTK2Info::AllocatedDSPLoad },
        { "ZTK2PGMSLIDER", "PGM2", "PGM", &CZTK2Info::ProgramMemLoad },
        { "ZTK2MEMSLIDER", "MEM2", "MEM", &CZTK2Info::MemLoad },
    };
    for (const auto& gauge : gauges)
        AddMeter (std::make_unique<ZTK2LoadMeter> (gauge.name, gauge.load),
                  std::make_unique<juce::Label> (gauge.labelName, gauge.label));
    // This is asked only once, while the panel is built; Update() neither adds nor removes the
    // row.
    if (info->FirewireDevicePresent())
        AddMeter (std::make_unique<ZTK2BusBandwidthMeterComp> ("ZTK2FBWSLIDER", juce::String(),
                                                               kZTK2BusFirewire, -1),
                  std::make_unique<juce::Label> ("FBW2", "FBW"));
    CreatePowerButton ("ZTK-2", 0);
}

bool ZTK2DeviceMeterPanel::Update (CZTK2Info* info)
{
    CallZTK2Updates (info);
    return true;
}
