// Audio format, bandwidth and firmware questions of CZTK2Info.

#include "device-info/CZTK2Info.h"

#include "device-info/DeviceTypes.h"
#include "device-info/SharedSettings.h"
#include "device-info/ZTK2BusStats.h"
#include "library/IZTK2DeviceInterface.h"
#include "ZTToolkit.h"

namespace
{
constexpr uint32_t allOnes = 0xFFFFFFFF;
constexpr uint32_t firmwareMagics[] = { 0x54554246, 0x54554247, 0x54554248 };
constexpr int fileTypeFirmware = 3;

bool IsFirmwareImage (const void* data, uint32_t length)
{
    uint32_t magic = 0;
    if (data == nullptr || length < sizeof (magic))
        return false;
    std::memcpy (&magic, data, sizeof (magic));
    return std::find (std::begin (firmwareMagics), std::end (firmwareMagics), magic)
           != std::end (firmwareMagics);
}
} // namespace

bool CZTK2Info::HostSession (ZTK2SessionInfo& found,
                             const std::function<bool (const ZTK2SessionInfo&)>& accept)
{
    ZTK2SystemInfo system{};
    if (GetSystemInfo (&system, 28) != kZTK2OK || system.numSessions < 2)
        return false; // one session is the engine's own

    for (uint32_t session = 0; session < system.numSessions; ++session)
        if (found = {}; GetSessionInfo ((int) session, &found, sizeof (found)) == kZTK2OK
                        && found.type == kZTK2SessionHost && accept (found))
            return true;
    return false;
}

uint32_t CZTK2Info::BufferSize()
{
    uint32_t latency = 0;
    ZTK2SessionInfo session;
    const bool found = HostSession (session,
                                    [&] (const ZTK2SessionInfo& host)
                                    {
                                        latency = GetDriverLatency (host.blockSize, 0, host.sampleRate);
                                        return latency != 0;
                                    });
    return found ? latency : 512;
}

uint32_t CZTK2Info::SampleRate()
{
    ZTK2SessionInfo session;
    return HostSession (session, [] (const ZTK2SessionInfo&) { return true; }) ? session.sampleRate : 44100;
}

double CZTK2Info::BufferPeriod()
{
    const auto rate = SampleRate();
    return rate == 0 ? 0.0 : BufferSize() * 1000.0 / rate;
}

uint32_t CZTK2Info::AssumedBandwidthPerPlugin (uint32_t sampleRate)
{
    const uint32_t rate = sampleRate != 0 ? sampleRate : SampleRate();
    const uint32_t size = BufferSize();
    const uint32_t blocks = size != 0 ? rate / size : 0;
    const uint32_t messages = blocks != 0 ? 4 * blocks : 1;
    const uint32_t ticks = rate / 64;
    const uint32_t toCard = 544 * ticks + 8 * messages;
    const uint32_t fromCard = 544 * ticks + 6 * messages;
    const uint32_t headroom = SharedSettings::Get ("BandwidthPercentHeadroom", 526);

    return toCard + fromCard + (headroom * fromCard + 500) / 1000 + (headroom * toCard + 500) / 1000;
}

//======================================================================================================================
int CZTK2Info::CompareFirmwareVersion (int unit, const FWFirmwareUpdatePlainHeader& image)
{
    // A unit that has just restarted needs a moment before it knows its version.
    uint32_t firmware = GetFirmwareVersion (unit);
    for (int attempt = 0; attempt < 4 && (firmware == 0 || firmware == allOnes); ++attempt)
    {
        juce::Thread::sleep (200);
        firmware = GetFirmwareVersion (unit);
    }

    if (image.firmwareVersion != allOnes && image.firmwareVersion >> 24 != firmware >> 24)
        return image.firmwareVersion >> 24 > firmware >> 24 ? 2 : -2;

    const auto arm = GetArmVersion (unit);
    const auto imageFPGA =
        image.fpgaVersion == allOnes ? allOnes : DeviceTypes::FPGAVersionNumber (image.fpgaVersion);
    const std::pair<uint32_t, uint32_t> versions[] = { { imageFPGA, GetFPGAVersion (unit) },
                                                       { image.firmwareVersion, firmware },
                                                       { image.bootLoaderVersion,
                                                         GetBootLoaderVersion (unit) },
                                                       { image.armVersion, arm != 0 ? arm : allOnes } };
    int result = 0;
    for (const auto& [inImage, inUnit] : versions)
    {
        if (inImage == allOnes || inImage == inUnit)
            continue;
        if (inImage > inUnit)
            return 1;
        result = -1;
    }
    return result;
}

int CZTK2Info::GetFileType (const void* data, uint32_t length)
{
    return NumUnits() > 0 && IsFirmwareImage (data, length) ? fileTypeFirmware : 0;
}

ZTK2Status CZTK2Info::LoadBinFile (int unit, const void* data, uint32_t length)
{
    if (NumUnits() == 0)
        return kZTK2ErrNoDSPs;
    if (! IsFirmwareImage (data, length))
        return kZTK2ErrUnknownFileType;

    void* buffer = driver->AllocateDMABuffer (length);
    if (buffer == nullptr)
        return kZTK2ErrNotEnoughMem;

    std::memcpy (buffer, data, length);
    const auto status = driver->LoadFirmware ((uint32_t) unit, buffer, length);
    driver->FreeDMABuffer (buffer);
    return status;
}

ZTK2Status CZTK2Info::GetCyfx3Versions (int unit, char* first, char* second, char* third)
{
    for (auto* text : { first, second, third })
        std::strcpy (text, "N/A");
    if (driver == nullptr)
        return kZTK2ErrNoDriver;

    void* object = nullptr;
    driver->GetDeviceInterfaceByIndex ((uint32_t) unit, kIZTK2UsbDevice, &object);
    if (object == nullptr)
        return kZTK2ErrInvalidDevice;

    auto* device = static_cast<IZTK2UsbDeviceInterface*> (object);
    device->AddRef();
    uint32_t versions[3] = {};
    const auto status = device->GetCyfx3Versions (versions);
    device->Release();
    if (status != kZTK2OK)
        return status;

    constexpr size_t size = 40;
    const auto byte = [] (uint32_t word, int index) { return (word >> (8 * index)) & 0xFF; };
    const auto [a, b, c] = versions;
    if (a != 0)
        std::snprintf (first, size, "%u.%02u.%03u", byte (a, 3), byte (a, 2), a & 0xFFFF);
    if (b != 0)
        std::snprintf (second, size, "%u.%03u", b >> 16, b & 0xFFFF);
    if (c != 0)
        std::snprintf (third, size, "%u.%02u.%02u.%03u", byte (c, 3), byte (c, 2), byte (c, 1), byte (c, 0));
    return status;
}

bool CZTK2Info::IsUsbSlowerThanSuperSpeed()
{
    constexpr uint32_t slowLink = 2;
    const ZTK2BusStats stats (kZTK2BusUSB, this);
    for (int bus = 0; bus < stats.NumBusses(); ++bus)
        if ((stats.GetBusInfo (bus).flags & slowLink) != 0)
            return true;
    return false;
}
