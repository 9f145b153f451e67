#pragma once

#include "library/IZTK2Driver.h"
#include "ZTToolkit.h"

#include <set>

class CZTK2Info;

/** The connected units that the engine supports, and the names their users gave them. Bit 63 of a hardware
    id only marks a unit as offline and is ignored everywhere. Message thread only. */
class DeviceList
{
public:
    void Init();
    void Cleanup();

    int NumDeviceHwIds() const;
    juce::uint64 GetDeviceHwId (int index) const; ///< 0 out of range
    int GetIndex (juce::uint64 id) const;         ///< -1 when absent
    juce::uint64 GetGuidFromHwId (juce::uint64 id) const;

    /** The card type of a supported unit, 0 when it is not there. */
    int GetDeviceType (juce::uint64 id) const;

    /** Reads the units from the driver again, after opening it when needed. Where no unit fits the root's
        connection mode but some fits another, the root changes over. When the driver has started anew, it finds none:
        see ForgetUnit(). */
    void UpdateDeviceList (bool& listChanged, bool& modeChanged);

    /** The unit was away, however shortly, and may know nothing: the next look doesn't find it, so that it comes like
        any other. */
    void ForgetUnit (juce::uint64 id);

    /** Whether the last look passed a unit over that is there: the next one is due at once. */
    bool HasPassedOver() const { return passedOver; }

    /** Looks for a driver that is missing, a few times a second. True when it has come or gone: the list is old then. */
    bool SeekDriver();

    /** As the last look found it. */
    bool IsDriverRunning() const { return driverIsRunning; }

    int GetNumSupportedDevices (bool anyMode) const;
    int GetConnectionModeForFirstSupportedDevice() const;
    int ConvertFromSupportedDeviceIndexToAllDevicesIndex (int index) const;
    static bool IsSupportedDevice (const ZTK2DeviceInfo&, bool anyMode);

    juce::String GetNameFromHwId (juce::uint64 id) const;
    void SetNameForHwId (juce::uint64 id, const juce::String& name);
    void AddDeviceToNameAndHwIdCache (juce::uint64 id, const juce::String& name);

private:
    struct SupportedDevice
    {
        juce::uint64 hardwareId;
        juce::uint64 guid;
        int cardType;
    };

    struct DeviceName
    {
        juce::uint64 hardwareId;
        juce::String name;
    };

    void ReadDeviceNameCache();
    void WriteDeviceNameCache() const;

    /** Calls `visit` with the index and record of each supported unit until it answers true. */
    void FindSupported (bool anyMode, const std::function<bool (int, const ZTK2DeviceInfo&)>& visit) const;

    CZTK2Info* info = nullptr;
    std::vector<SupportedDevice> devices;
    std::vector<DeviceName> names;
    std::set<juce::uint64> forgotten;
    bool driverIsRunning = false, passedOver = false;
    juce::uint32 soughtAt = 0;
};
