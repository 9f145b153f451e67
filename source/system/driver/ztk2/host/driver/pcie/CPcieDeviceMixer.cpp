#include "driver/pcie/CPcieDeviceMixer.h"

#include "driver/pcie/PcieMixerRegisters.h"
#include "driver/pcie/PcieRegisters.h"
#include <algorithm>

ZTK2Status CPcieDeviceMixer::Initialize (IZTK2Device* device, volatile uint32_t* registerBase,
                                         ZTK2DeviceType deviceType)
{
    {
        const CZTSpinLock held (m_lock);
        m_window = registerBase + kRegMixerWindow / 4;
        m_sequence = read (kMixerConsumedSequence);
        std::fill (std::begin (m_registersCleared), std::end (m_registersCleared), true);
    }
    return CZTK2DeviceMixer::Initialize (device, deviceType);
}

void CPcieDeviceMixer::UnmapHardware()
{
    const CZTSpinLock held (m_lock);
    m_window = nullptr;
}

uint32_t CPcieDeviceMixer::read (uint32_t offset) const
{
    return m_window != nullptr ? CZTOS::ReadReg (m_window + offset / 4) : 0;
}

void CPcieDeviceMixer::write (uint32_t offset, uint32_t value)
{
    if (m_window != nullptr)
        CZTOS::WriteReg (m_window + offset / 4, value);
}

bool CPcieDeviceMixer::settingsConsumed() const { return read (kMixerConsumedSequence) == m_sequence; }

void CPcieDeviceMixer::_writeSetting (uint32_t word)
{
    const uint32_t mask = std::exchange (m_pendingMasks[word], 0);
    if (mask == 0 && m_registersCleared[word])
        return;
    const uint32_t value = m_values[word];
    const uint32_t low = mask != 0 ? mask << 16 | (value & 0xFFFF) : 0;
    const uint32_t high = mask != 0 ? (mask & 0xFFFF0000) | value >> 16 : 0;
    write (PcieMixerSetting (word), low);
    write (PcieMixerSetting (word) + 4, high);
    m_registersCleared[word] = mask == 0;
}

void CPcieDeviceMixer::publishSettings()
{
    write (kMixerHostSequence, ++m_sequence);
    m_flushPending = false;
}

void CPcieDeviceMixer::WriteSetting (uint32_t word, Setting setting)
{
    const CZTSpinLock held (m_lock);
    const bool leaves = ! m_isGathering && settingsConsumed();
    if (leaves)
        for (uint32_t other = 0; other < kNumSettings; ++other)
            if (other != word)
                _writeSetting (other);

    m_pendingMasks[word] |= setting.mask;
    m_values[word] = setting.value | (m_values[word] & ~setting.mask);

    if (leaves)
    {
        _writeSetting (word);
        publishSettings();
    }
    else
    {
        write (kMixerHostSequence, m_sequence);
        m_flushPending = true;
    }
}

void CPcieDeviceMixer::_flushCachedSettings()
{
    if (! m_flushPending || ! settingsConsumed())
        return;
    for (uint32_t word = 0; word < kNumSettings; ++word)
        _writeSetting (word);
    publishSettings();
}

void CPcieDeviceMixer::GatherSettings (bool gather)
{
    const CZTSpinLock held (m_lock);
    m_isGathering = gather;
    if (! gather)
        _flushCachedSettings();
}

/** A DSP has taken a message before it is heard. But the card takes a new sequence number only when all that it had before is
    heard, so a round without settings tells. */
bool CPcieDeviceMixer::HasTakenAll (uint32_t mark)
{
    const bool isNewMark = m_mark.exchange (mark) != mark || mark == 0;
    const auto messages = followMessages (isNewMark);
    const CZTSpinLock held (m_lock);
    if (m_window == nullptr)
        return true;
    m_flushPending |= messages == Messages::taken;
    if (isNewMark || messages == Messages::taken)
        m_awaitedSequence = m_sequence + m_flushPending;
    _flushCachedSettings();
    return messages != Messages::underWay
           && static_cast<int32_t> (read (kMixerConsumedSequence) - m_awaitedSequence) >= 0;
}

ZTK2Status CPcieDeviceMixer::GetReadback (uint32_t count, uint32_t first, uint32_t* words)
{
    if (count > kZTK2NumReadbackWords || first > kZTK2NumReadbackWords - count)
        return kZTK2ErrInvalidArgument;

    const CZTSpinLock held (m_lock);
    if (read (kMixerReadbackReady) == 1)
    {
        for (uint32_t i = 0; i < kZTK2NumReadbackWords; ++i)
            m_readback[i] = read (kMixerReadback + 4 * i);
        write (kMixerReadbackReady, 0);
    }
    std::copy_n (m_readback + first, count, words);
    _flushCachedSettings();
    return kZTK2OK;
}
