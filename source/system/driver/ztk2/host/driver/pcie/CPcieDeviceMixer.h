#pragma once

#include "driver/common/CZTK2DeviceMixer.h"

/** The mixer of a PCIe interface: writes the setting words into the card's mixer window, and reads levels and
    front panel from it.

    The card takes the settings over as a whole, when it sees a new sequence number. Until it has done so,
    further settings wait here; they go out with the next setting or readback after that. So do those that are to
    arrive together, in case whoever gathers them is gone.
*/
class CPcieDeviceMixer final : public CZTK2DeviceMixer
{
public:
    ZTK2Status Initialize (IZTK2Device* device, volatile uint32_t* registerBase, ZTK2DeviceType deviceType);

    ZTK2Status GetReadback (uint32_t count, uint32_t first, uint32_t* words) override;
    void UnmapHardware() override;
    bool HasTakenAll (uint32_t mark) override;
    void GatherSettings (bool gather) override;

protected:
    void WriteSetting (uint32_t word, Setting setting) override;

private:
    // All with the lock held.
    bool settingsConsumed() const;
    void _writeSetting (uint32_t word);
    void publishSettings();
    void _flushCachedSettings();
    uint32_t read (uint32_t offset) const;
    void write (uint32_t offset, uint32_t value);

    std::atomic<uint32_t> m_mark{ 0 }; // the newest

    CMacSpinLock m_lock{ false };
    volatile uint32_t* m_window = nullptr;
    uint32_t m_readback[kZTK2NumReadbackWords] = {};
    uint32_t m_sequence = 0;
    uint32_t m_awaitedSequence = 0; // has everything from before the mark
    uint32_t m_values[kNumSettings] = {};
    uint32_t m_pendingMasks[kNumSettings] = {};
    bool m_registersCleared[kNumSettings] = {};
    bool m_flushPending = false;
    bool m_isGathering = false;
};
