/*
 * Works out which share of a bus is allocated, consumed and reserved, and shows the three on one
 * gauge. On an update the component first lets its data object read the bus through ZTK2BusStats,
 * then turns the percentages into the gauge's value and its two marks. The percentages go back to
 * 0 at the start of each update, so a bus that has gone leaves no old figures behind.
 */
#include "meter/window/ZTK2BusBandwidthMeter.h"

#include "device-info/ZTK2BusStats.h"
#include "look/ZTKLookAndFeel.h"
#include "meter/HostSession.h"

bool ZTK2BusBandwidthMeterData::Update (CZTK2Info* info)
{
    allocatedPercent = consumedPercent = reservedPercent = 0;
    if (info == nullptr)
        return false;

    const ZTK2BusStats stats (busType, info);
    // An index of -1 passes this test and goes on to GetBusInfo(). Having no such bus is no
    // failure: the percentages stay 0 and the answer is true.
    if (stats.NumBusses() <= 0 || busIndex >= stats.NumBusses())
        return true;

    const auto bus = stats.GetBusInfo (busIndex);
    const auto percentOf = [&] (uint32_t part)
    { return (double) part / (double) bus.maximumBandwidth * 100; };
    // A bus that reports no bandwidth would otherwise lead to a division by zero.
    if (bus.maximumBandwidth != 0)
    {
        // Only this share is rounded; the other two are cut off. A share of 49.6 percent becomes
        // 50 here but 49 below.
        allocatedPercent = (int) (percentOf (bus.allocatedBandwidth) + 0.5);
        consumedPercent = (int) percentOf (bus.consumedBandwidth);
        reservedPercent = (int) percentOf (ZTK2BusStats::GetBandwidthReserved (&bus));
    }
    bool hasHost = false;
    FindHostSession (*info, hasHost);
    if (! hasHost)
        allocatedPercent = (int) info->GetMaximumUsableBusBandwidth (kZTK2BusFirewire, 0);
    return true;
}

//======================================================================================================================
ZTK2BusBandwidthMeterComp::ZTK2BusBandwidthMeterComp (const juce::String& name,
                                                      const juce::String& captionText, ZTK2BusType type,
                                                      int busIndex)
    : caption (name + "-Label", captionText), gauge (name + "-Meter"), data (type, busIndex)
{
    addChildComponent (caption);
    addAndMakeVisible (gauge);
    if (const auto* const look = ZTKLookAndFeel::getDefaultLookAndFeel())
        caption.setFont (look->getDefaultFont (0));
}

void ZTK2BusBandwidthMeterComp::setMark (double& mark, int percent)
{
    // A mark is a plain field whose change paints nothing, hence the repaint, which is saved when
    // the whole percent is the same.
    if ((int) mark == percent)
        return;
    mark = percent;
    gauge.repaint();
}

bool ZTK2BusBandwidthMeterComp::Update (CZTK2Info* info)
{
    data.Update (info);

    // Plug-ins that use all they have would leave no green to be seen.
    const bool isFull = data.consumedPercent != 0 && data.consumedPercent == data.allocatedPercent;
    setMark (gauge.markB, data.reservedPercent);
    // The gauge's parts are stacked, so each end includes what lies below it. With 10 reserved, 20
    // allocated and 20 consumed, orange ends at 10, blue at 29 instead of 30, and green at 30.
    setMark (gauge.markA, data.reservedPercent + data.consumedPercent - (isFull ? 1 : 0));
    gauge.setValue (data.reservedPercent + data.allocatedPercent, juce::sendNotificationAsync);
    return true;
}

void ZTK2BusBandwidthMeterComp::showCaption (bool shown)
{
    caption.setVisible (shown);
    resized(); // also when its size stays the same
}

void ZTK2BusBandwidthMeterComp::resized()
{
    caption.setBounds (0, 0, 50, 9);
    gauge.setBounds (0, caption.isVisible() ? 12 : 0, ZTKGaugeMeter::width, ZTKGaugeMeter::height);
}
