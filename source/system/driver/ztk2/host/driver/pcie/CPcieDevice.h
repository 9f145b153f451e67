#pragma once

#include "driver/common/CZTK2Device.h"
#include "driver/pcie/CPcieAudioExtension.h"
#include "driver/pcie/CPcieDeviceMixer.h"
#include "driver/pcie/CPcieDSP.h"
#include "driver/pcie/PcieModels.h"
#include <map>

/** One PCIe or Thunderbolt card: its registers and identity, its DSPs, and for interfaces the mixer and audio
    side.

    Life: Initialize, MapHardware, ProgramRegisters, Connect; Shutdown and again ProgramRegisters and Connect
    around sleep; Shutdown, HardResetDSPs and UnmapHardware at the end.
*/
class CPcieDevice final : public CZTK2Device
{
public:
    CPcieDevice (std::shared_ptr<IOPCIDevice> provider, bool diagnosticMode);

    ZTK2Status Initialize (CPcieIntrManager* interrupts);
    ZTK2Status MapHardware (volatile uint32_t* base, uint32_t length, uint64_t barValue);

    /** After the card got another bus address while it slept. */
    void SetBarValue (uint64_t barValue);
    ZTK2Status ProgramRegisters();
    ZTK2Status Connect (bool argument);
    void Shutdown();
    void HardResetDSPs();

    /** Ends all access to the registers; whatever waits for a DSP completes with -91. */
    void UnmapHardware();

    void SetOutputMute (bool mute);
    std::string Name();

    /** Reads what the card says about itself; false when it is offline. */
    bool GetCapabilities (PcieCardInfo& card);

    ZTK2Status QueryInterface (ZTK2DeviceInterface id, CZTK2Object** result) override;
    IZTK2DSP* DSP (uint32_t index) override;
    ZTK2Status GetDeviceInfo (void* info, uint32_t size) override;
    ZTK2Status StartTransport (uint32_t bandwidth, uint32_t flags) override;
    void StopTransport (uint32_t) override {}
    ZTK2Status ChangeTransportBandwidth (uint32_t bandwidth) override;
    void SetMaxBusSpeed (uint32_t) override {}
    uint64_t Hwid() override;
    uint64_t BusID() const override { return 0; }
    uint32_t BusFlags() const override { return 0; }
    void GetBandwidthMetrics (ZTK2BandwidthMetrics& metrics) override;
    void AddPluginBandwidth (uint32_t, uint32_t) override {}
    void RemovePluginBandwidth (uint32_t, uint32_t) override {}
    bool ClockSourceIsAvailable (const ZTK2ClockSourceInfo& source) override;
    void SetAudioAdditionalLatency (uint32_t, uint32_t) override {}
    ZTK2Status DeviceRequest (uint32_t request, const void* input, uint32_t inputSize, void* output,
                              uint32_t& outputSize) override;
    void DumpStateToLog() override;
    uint32_t DumpWatchdogTimersToLog() override;

private:
    static constexpr uint32_t kMaxDSPs = 8;

    struct Request;
    struct RequestRow;

    ~CPcieDevice() override;
    ZTK2Status _allocateDSPs (const PcieCardInfo& card);
    ZTK2Status _checkDSPs();
    ZTK2Status fillDeviceInfo (ZTK2DeviceInfo& info);
    uint32_t read (uint32_t offset) const;
    void write (uint32_t offset, uint32_t value);

    // The raw requests, by number.
    static const RequestRow* findRequest (uint32_t number);
    ZTK2Status readRegister (Request& request);
    ZTK2Status writeRegister (Request& request);
    ZTK2Status createBuffer (Request& request);
    ZTK2Status writeBuffer (Request& request);
    ZTK2Status readBuffer (Request& request);
    ZTK2Status destroyBuffer (Request& request);
    ZTK2Status queueCommand (Request& request);
    ZTK2Status queueCommandBuffer (Request& request);
    ZTK2Status queueResponseBuffer (Request& request);
    ZTK2Status busAddress (Request& request);
    ZTK2Status bufferSize (Request& request);
    ZTK2Status resetDSP (Request& request);
    ZTK2Status refuseRequest (Request& request);
    ZTK2Status deviceInfo (Request& request);
    ZTK2Status writeEEPROM (Request& request);
    ZTK2Status barValue (Request& request);
    bool isReadableRegister (uint32_t offset) const;
    CZTRef<CMacDMABuffer> findBuffer (uint32_t id);
    CDMADescriptor* describeBuffer (const Request& request);

    CZTRef<CPcieIntrManager> m_interrupts;
    mutable CMacMutex m_registerLock; // held over registers that belong together
    std::atomic<volatile uint32_t*> m_base{ nullptr };
    uint32_t m_registerSpaceSize = 0;
    std::atomic<uint64_t> m_barValue{ 0 };
    uint32_t m_fpgaRevision = 0;
    std::atomic<uint64_t> m_hwid{ 0 };
    std::atomic<bool> m_reduced{ false };
    CZTRef<CPcieDSP> m_dsps[kMaxDSPs];
    CZTRef<CPcieDeviceMixer> m_pDeviceMixer;
    CZTRef<CPcieAudioExtension> m_audioExtension;

    CMacMutex m_bufferLock;
    std::map<uint32_t, CZTRef<CMacDMABuffer>> m_buffers; // also the DSPs' rings: 2 * dsp and 2 * dsp + 1
    uint32_t m_lastBufferID = 256;
};
