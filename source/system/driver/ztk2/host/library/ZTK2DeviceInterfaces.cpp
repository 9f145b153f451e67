#include "library/ZTK2DeviceInterfaces.h"

#include "library/ZTPrimitives.h"
#include <algorithm>
#include <cstring>
#include <initializer_list>
#include <vector>

namespace
{
/** What selector 144 can ask a unit for. */
enum Operation : uint32_t
{
    kReadRegister = 0,
    kWriteRegister = 1,
    kWriteEEPROMOverFirewire = 2,
    kReadAsync = 3,
    kWriteAsync = 4,
    kWriteEEPROM = 15,
    kResetUSB = 17,
    kReadUSBVersions = 18
};

constexpr uint32_t kRegisterFailed = 0xFFFFFFFF;
constexpr uint32_t kUSBRegisters = 0x10000;
constexpr uint32_t kMaxTransfer = 1u << 20;

/** Requests to one unit. */
class Requests
{
public:
    Requests (ZTK2Handle connection, uint32_t deviceIndex) : handle (connection), device (deviceIndex) {}

    /** Arguments are appended as they lie in memory. */
    class Request
    {
    public:
        Request (uint32_t device, Operation operation) { *this << device << uint32_t (operation); }

        template <class Value>
        Request& operator<< (const Value& value)
        {
            return Add (&value, sizeof (value));
        }

        Request& Add (const void* data, size_t size)
        {
            const auto* const start = static_cast<const uint8_t*> (data);
            bytes.insert (bytes.end(), start, start + size);
            return *this;
        }

        std::vector<uint8_t> bytes;
    };

    Request Make (Operation operation) const { return { device, operation }; }

    /** Answers the status that the reply begins with. When the reply is not exactly `size` bytes more, the
        answer is kZTK2ErrIO and `data` is as it was.
    */
    ZTK2Status Call (const Request& request, void* data = nullptr, uint32_t size = 0) const
    {
        std::vector<uint8_t> reply (sizeof (ZTK2Status) + size);
        uint32_t returned = 0;
        const ZTK2Status called =
            ZTK2Ioctl (handle, kZTK2SelDeviceRequest, request.bytes.data(), uint32_t (request.bytes.size()),
                       reply.data(), uint32_t (reply.size()), &returned);
        if (called != kZTK2OK)
            return called;
        ZTK2Status status = kZTK2ErrIO;
        if (returned >= sizeof (status))
            std::memcpy (&status, reply.data(), sizeof (status));
        if (ZTFAILED (status))
            return status;
        if (returned != reply.size())
            return kZTK2ErrIO;
        if (size > 0)
            std::memcpy (data, reply.data() + sizeof (status), size);
        return status;
    }

    /** For operations that only know one failure. */
    ZTK2Status CallOrIOError (const Request& request) const
    {
        return ZTSUCCEEDED (Call (request)) ? kZTK2OK : kZTK2ErrIO;
    }

    /** Answers the unit's own reason for a failure, 1 to 15, when it gives one. */
    ZTK2Status WriteEEPROM (Operation operation, const void* first, const void* second,
                            int32_t argument) const
    {
        constexpr size_t blockSize = 16;
        if (first == nullptr || second == nullptr)
            return kZTK2ErrInvalidParameter;
        Request request = Make (operation);
        request.Add (first, blockSize).Add (second, blockSize) << argument;

        struct
        {
            ZTK2Status status;
            uint32_t words[3];
        } reply{ kZTK2ErrIO, {} };
        const ZTK2Status called =
            ZTK2Ioctl (handle, kZTK2SelDeviceRequest, request.bytes.data(), uint32_t (request.bytes.size()),
                       &reply, sizeof (reply), nullptr);
        const ZTK2Status status = called != kZTK2OK ? called : reply.status;
        if (ZTSUCCEEDED (status))
            return kZTK2OK;
        const auto reason = ZTK2Status (reply.words[1] & 0xF);
        return reason != 0 ? reason : status;
    }

private:
    const ZTK2Handle handle;
    const uint32_t device;
};

/** Counting, and the answer to QueryInterface, for an interface with these identifiers. */
template <class Interface, ZTK2Interface... ids>
class CZTK2Device : public Interface
{
public:
    CZTK2Device (ZTK2Handle handle, uint32_t device) : unit (handle, device) {}

    ZTK2Status QueryInterface (ZTK2Interface id, void** object) override
    {
        if (object == nullptr)
            return kZTK2ErrInvalidParameter;
        const bool known = ((id == ids) || ...);
        *object = known ? static_cast<Interface*> (this) : nullptr;
        return known ? kZTK2OK : kZTK2ErrInvalidInterface;
    }

    uint32_t AddRef() override { return uint32_t (ZT::AtomicIncrement (&references)); }

    uint32_t Release() override
    {
        const int left = ZT::AtomicDecrement (&references);
        if (left == 0)
            delete this;
        return uint32_t (left);
    }

protected:
    const Requests unit;

private:
    int references = 0;
};

class CZTK2UsbDevice final : public CZTK2Device<IZTK2UsbDeviceInterface, kIZTK2UsbDevice>
{
public:
    using CZTK2Device::CZTK2Device;

    ZTK2Status WriteEEPROM (const void* first, const void* second, int32_t argument) override
    {
        return unit.WriteEEPROM (kWriteEEPROM, first, second, argument);
    }

    uint32_t ReadReg (uint16_t reg) override
    {
        uint32_t value = 0;
        return ZTSUCCEEDED (ReadBuffer (reg, &value, 1)) ? value : kRegisterFailed;
    }

    ZTK2Status WriteReg (uint16_t reg, uint32_t value) override
    {
        return unit.CallOrIOError (unit.Make (kWriteRegister) << kUSBRegisters + reg << value);
    }

    ZTK2Status ResetDevice() override { return unit.CallOrIOError (unit.Make (kResetUSB)); }

    ZTK2Status ReadBuffer (uint16_t reg, uint32_t* values, uint32_t count) override
    {
        if (count > kMaxTransfer / sizeof (uint32_t) || (values == nullptr && count > 0))
            return kZTK2ErrInvalidParameter;
        return unit.Call (unit.Make (kReadRegister) << kUSBRegisters + reg << count, values,
                          count * uint32_t (sizeof (uint32_t)));
    }

    ZTK2Status GetCyfx3Versions (uint32_t* words) override
    {
        return words != nullptr ? unit.Call (unit.Make (kReadUSBVersions), words, 3 * sizeof (uint32_t))
                                : kZTK2ErrInvalidParameter;
    }
};

class CZTK2PcieDevice final : public CZTK2Device<IZTK2PcieDeviceInterface, kIZTK2PcieDevice>
{
public:
    using CZTK2Device::CZTK2Device;

    ZTK2Status WriteEEPROM (const void* first, const void* second, int32_t argument) override
    {
        return unit.WriteEEPROM (kWriteEEPROM, first, second, argument);
    }

    uint32_t ReadReg (uint16_t reg) override
    {
        uint32_t value = kRegisterFailed;
        unit.Call (unit.Make (kReadRegister) << uint32_t (reg), &value, sizeof (value));
        return value;
    }

    ZTK2Status WriteReg (uint16_t reg, uint32_t value) override
    {
        return unit.CallOrIOError (unit.Make (kWriteRegister) << uint32_t (reg) << value);
    }
};

class CZTK2FirewireDevice final
    : public CZTK2Device<IZTK2FirewireDeviceInterface, kIZTK2FirewireDevice, kIZTK2FirewireDevice2>
{
public:
    using CZTK2Device::CZTK2Device;

    ZTK2Status AsyncRead (uint64_t address, void* data, uint32_t length) override
    {
        if (length > kMaxTransfer || (data == nullptr && length > 0))
            return kZTK2ErrInvalidParameter;
        return unit.Call (unit.Make (kReadAsync) << address << length, data, length);
    }

    ZTK2Status AsyncWrite (uint64_t address, const void* data, uint32_t length) override
    {
        constexpr uint32_t reserved = 0;
        if (length > kMaxTransfer || (data == nullptr && length > 0))
            return kZTK2ErrInvalidParameter;
        Requests::Request request = unit.Make (kWriteAsync);
        request << address << length << reserved;
        return unit.Call (request.Add (data, length));
    }

    ZTK2Status WriteEEPROM (const void* first, const void* second, int32_t argument) override
    {
        return unit.WriteEEPROM (kWriteEEPROMOverFirewire, first, second, argument);
    }
};
} // namespace

IZTK2DeviceInterface* CreateZTK2DeviceInterface (ZTK2Interface id, bool isOnFirewire, ZTK2Handle handle,
                                                 uint32_t device)
{
    switch (id)
    {
        case kIZTK2PcieDevice:
            return new CZTK2PcieDevice (handle, device);
        case kIZTK2UsbDevice:
            return new CZTK2UsbDevice (handle, device);
        case kIZTK2FirewireDevice:
        case kIZTK2FirewireDevice2:
            return isOnFirewire ? new CZTK2FirewireDevice (handle, device) : nullptr;
        default:
            return nullptr;
    }
}
