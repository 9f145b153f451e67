#pragma once

#include "driver/common/IZTK2Device.h"

/** What every unit has in common: the allocation switches, the connection state, and the transfer of large
    blocks to its first DSP. */
class CZTK2Device : public IZTK2Device
{
public:
    explicit CZTK2Device (std::shared_ptr<IOPCIDevice> dmaContext, bool diagnosticMode);

    ZTK2Status Initialize();

    ZTK2Status QueryInterface (ZTK2DeviceInterface id, CZTK2Object** result) override;
    uint32_t NumDSPs() const override { return m_numDSPs; }
    ZTK2Status LoadFirmware (CMacDMABuffer* buffer, uint32_t offset, uint32_t length) override;

    void SetAllocationEnabled (bool enabled) override { m_allocationEnabled = enabled; }
    bool AllocationEnabled() const override { return m_allocationEnabled && ! m_allocationErrorDisabled; }
    void SetAllocationErrorDisabled (bool disabled) override { m_allocationErrorDisabled = disabled; }

    ZTK2DeviceType Type() const override { return m_type; }
    bool ClockSourceIsAvailable (const ZTK2ClockSourceInfo&) override { return true; }
    void ChangeLogger (CZTLogger* logger) override;
    void DeleteOldLoggerData() override;

    bool Connected() const override { return m_connected; }
    void SetConnected (bool connected) override { m_connected = connected; }
    IOPCIDevice* DMAContext() const override { return m_dmaContext.get(); }

    /** Days since 2007-01-01 in the upper 20 bits, the minute of the day in the lower 12. */
    static uint32_t dayAndTime (uint32_t secondsSince2007);

    // How firmware files number the cards they are for.
    static uint32_t _deviceTypeFromFPGAVersion (uint32_t version);
    static bool _isFPGAVersionNewFormat (uint32_t version) { return (version & 0x60) == 0x20; }

protected:
    ~CZTK2Device() override;

    /** Sends a block to DSP 0 and waits until the DSP has judged it, for at most `budgetMs`. */
    ZTK2Status _sendBlock (uint32_t command, uint32_t responseCode, CMacDMABuffer* buffer, uint32_t offset,
                           uint32_t length, uint32_t budgetMs);

    /** Tells the DSPs that the computer is there, and the first one what time it is. */
    void _connectToDsps (bool sendConnect, bool argument);

    const std::shared_ptr<IOPCIDevice> m_dmaContext;
    const bool m_diagMode;
    std::atomic<bool> m_firmwareLoaded{ false };
    std::atomic<bool> m_connected{ false };
    std::atomic<bool> m_online{ false };
    std::atomic<uint32_t> m_numDSPs{ 0 };
    std::atomic<ZTK2DeviceType> m_type{ 0 };

private:
    std::atomic<bool> m_allocationEnabled{ true };
    std::atomic<bool> m_allocationErrorDisabled{ false };

    CMacMutex m_mutex;
    CZTRef<CZTLogger> m_pOldLogger;
};
