/*
 * Declares one interface per bus for direct access to a unit.
 * IZTK2Driver::GetDeviceInterfaceByIndex() takes an interface number and hands the object out as
 * void*, so the type it is cast to must fit that number. Virtual calls go by position, so
 * reordering operations breaks callers that are already built.
 */
#pragma once

#include "library/IZTK2Unknown.h"

enum : ZTK2Interface
{
    kIZTK2FirewireDevice = 1001,
    kIZTK2FirewireDevice2 = 1003,
    kIZTK2PcieDevice = 1004,
    kIZTK2UsbDevice = 1005
};

/** Low-level access to one unit by the bus it hangs on. Comes without a reference: AddRef before use, Release
    after.
*/
class IZTK2DeviceInterface : public IZTK2Unknown
{
protected:
    /* Protected, so that nobody deletes a unit through this base; AddRef and Release govern its
       life. */
    ~IZTK2DeviceInterface() = default;
};

class IZTK2UsbDeviceInterface : public IZTK2DeviceInterface
{
public:
    /** Both blocks are 16 bytes. */
    virtual ZTK2Status WriteEEPROM (const void* first, const void* second, int32_t argument) = 0;
    /* Answers the register's value itself, whereas ReadBuffer() answers a status and writes the
       values to memory. */
    virtual uint32_t ReadReg (uint16_t reg) = 0;
    virtual ZTK2Status WriteReg (uint16_t reg, uint32_t value) = 0;
    virtual ZTK2Status ResetDevice() = 0;
    virtual ZTK2Status ReadBuffer (uint16_t reg, uint32_t* values, uint32_t count) = 0;

    /** Three version words. */
    virtual ZTK2Status GetCyfx3Versions (uint32_t* words) = 0;
    virtual ~IZTK2UsbDeviceInterface() = default;
};

class IZTK2FirewireDeviceInterface : public IZTK2DeviceInterface
{
public:
    virtual ZTK2Status AsyncRead (uint64_t address, void* data, uint32_t length) = 0;
    virtual ZTK2Status AsyncWrite (uint64_t address, const void* data, uint32_t length) = 0;
    /* Third here but first in the USB and PCIe interfaces, so a wrong cast would call another
       operation. */
    virtual ZTK2Status WriteEEPROM (const void* first, const void* second, int32_t argument) = 0;
    virtual ~IZTK2FirewireDeviceInterface() = default;
};

class IZTK2PcieDeviceInterface : public IZTK2DeviceInterface
{
public:
    virtual ZTK2Status WriteEEPROM (const void* first, const void* second, int32_t argument) = 0;
    virtual uint32_t ReadReg (uint16_t reg) = 0;
    virtual ZTK2Status WriteReg (uint16_t reg, uint32_t value) = 0;
    virtual ~IZTK2PcieDeviceInterface() = default;
};
