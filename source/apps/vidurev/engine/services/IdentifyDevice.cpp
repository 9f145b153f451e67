/*
 * Plays a fixed light pattern on one unit without blocking. Identify only arms it, and each call
 * of Do sends at most one table entry, once the time of the entry before it is over. Stop and Test
 * can break in between two entries, because the whole state is the step, the unit and the time and
 * duration of the last entry.
 */
#include "engine/services/IdentifyDevice.h"

#include "device-info/CZTK2Info.h"
#include "engine/root/DMixer.h"
#include "interface/ZTK2MixerWords.h"

namespace
{
constexpr int kindHardware = 2;

constexpr struct
{
    int mode;
    int duration; // ms; 0 ends the sequence
} sequence[] = { { 3, 250 }, { 1, 125 }, { 2, 250 }, { 1, 125 }, { 3, 250 },
                 { 1, 125 }, { 2, 250 }, { 1, 1 },   { 0, 1 },   { 0, 0 } };
} // namespace

void IdentifyDevice::SetZTK2Info (CZTK2Info* service)
{
    // Comes before the exchange, so that the lights are given back through the service that
    // changed them.
    Stop();
    info = service;
}

void IdentifyDevice::Identify (juce::uint64 hardwareId)
{
    if (DMixer::TypeOfDeviceHwID (hardwareId) != kindHardware)
        return;
    Stop();
    device = hardwareId;
    step = 0;
    duration = 1;
    lastStep = juce::Time::getMillisecondCounter();
}

void IdentifyDevice::Stop()
{
    // At step 0 the sequence is armed but nothing has been sent, so there is nothing to give back.
    if (step > 0 && info != nullptr)
        info->SetMixerOtherParam (device, kZTK2UnitLights, std::end (sequence)[-1].mode);
    step = idle;
    device = 0;
}

void IdentifyDevice::Do()
{
    const auto now = juce::Time::getMillisecondCounter();
    // The unsigned difference stays right when the millisecond counter wraps round to 0.
    if (step == idle || now - lastStep <= (juce::uint32) duration)
        return;

    duration = sequence[step].duration;
    if (duration == 0 || info == nullptr)
    {
        step = idle;
        return;
    }
    info->SetMixerOtherParam (device, kZTK2UnitLights, sequence[step].mode);
    lastStep = now;
    ++step;
}

ZTK2Status IdentifyDevice::Test (juce::uint64 hardwareId, int mode)
{
    Stop();
    if (info == nullptr)
        return kZTK2ErrNoDriver;
    info->SetMixerOtherParam (hardwareId, kZTK2UnitLights, mode);

    // The driver's answer to a setting comes too late; only a question tells whether the unit is there.
    ZTK2DeviceInfo unit{};
    return info->GetDeviceInfoForHwID (hardwareId, &unit, sizeof (unit));
}
