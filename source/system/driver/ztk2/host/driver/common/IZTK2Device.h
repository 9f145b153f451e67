#pragma once

#include "driver/common/CZTLogger.h"
#include "driver/common/IZTK2DSP.h"
#include "interface/ZTK2Records.h"

/** Bytes per second. */
struct ZTK2BandwidthMetrics
{
    uint32_t capacity = 0;
    uint32_t available = 0; // that nobody has taken on the bus
    uint32_t usable = 0;
    uint32_t usedCommand = 0;
    uint32_t usedResponse = 0;
};

enum ZTK2DeviceInterface : uint32_t
{
    kZTK2InterfaceMixer = 0, // CZTK2DeviceMixer
    kZTK2InterfaceAudio = 1  // IZTK2AudioExtension
};

/** A unit with DSPs, whatever the bus. */
class IZTK2Device : public CZTK2Object
{
public:
    /** A part of the unit, with a reference for the caller; -10 and null when the unit has none. See
        Query(). */
    virtual ZTK2Status QueryInterface (ZTK2DeviceInterface id, CZTK2Object** result) = 0;

    virtual uint32_t NumDSPs() const = 0;
    virtual IZTK2DSP* DSP (uint32_t index) = 0;

    /** Sends firmware to the unit and waits for its verdict: up to 150 seconds. */
    virtual ZTK2Status LoadFirmware (CMacDMABuffer* buffer, uint32_t offset, uint32_t length) = 0;

    /** Fills the first `size` bytes of the record. -92 offline, -91 unplugged. */
    virtual ZTK2Status GetDeviceInfo (void* info, uint32_t size) = 0;

    virtual void SetAllocationEnabled (bool enabled) = 0;
    virtual bool AllocationEnabled() const = 0;
    virtual void SetAllocationErrorDisabled (bool disabled) = 0;

    virtual ZTK2Status StartTransport (uint32_t bandwidth, uint32_t flags) = 0;
    virtual void StopTransport (uint32_t reason) = 0;
    virtual ZTK2Status ChangeTransportBandwidth (uint32_t bandwidth) = 0;
    virtual void SetMaxBusSpeed (uint32_t speed) = 0;

    virtual uint64_t Hwid() = 0;
    virtual uint64_t BusID() const = 0;
    virtual uint32_t BusFlags() const = 0;
    virtual ZTK2DeviceType Type() const = 0;

    virtual void GetBandwidthMetrics (ZTK2BandwidthMetrics& metrics) = 0;
    virtual void AddPluginBandwidth (uint32_t command, uint32_t response) = 0;
    virtual void RemovePluginBandwidth (uint32_t command, uint32_t response) = 0;

    /** A raw request: 32-bit words in and out. `outputSize` holds the room and receives the reply's
        length. */
    virtual ZTK2Status DeviceRequest (uint32_t request, const void* input, uint32_t inputSize, void* output,
                                      uint32_t& outputSize) = 0;

    virtual bool ClockSourceIsAvailable (const ZTK2ClockSourceInfo& source) = 0;
    virtual void SetAudioAdditionalLatency (uint32_t input, uint32_t output) = 0;

    virtual void ChangeLogger (CZTLogger* logger) = 0;
    virtual void DeleteOldLoggerData() = 0;
    virtual void DumpStateToLog() = 0;
    virtual uint32_t DumpWatchdogTimersToLog() = 0;

    virtual bool Connected() const = 0;
    virtual void SetConnected (bool connected) = 0;

    /** What buffers are mapped for. */
    virtual IOPCIDevice* DMAContext() const = 0;

    /** QueryInterface for one of the classes that name their interface:
        `device->Query<CZTK2DeviceMixer>()`. */
    template <class Interface>
    CZTRef<Interface> Query()
    {
        CZTK2Object* object = nullptr;
        if (ZTFAILED (QueryInterface (Interface::kInterface, &object)))
            return nullptr;
        return CZTRef<Interface>::adopt (static_cast<Interface*> (object));
    }
};
