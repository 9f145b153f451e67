#include "driver/pcie/CPcieIntrManager.h"

#include "driver/common/CZTLogger.h"
#include "driver/pcie/PcieRegisters.h"
#include <algorithm>
#include <thread>

#define ZTLOG_FILE 0x10
#define ZTLOG_FACILITY kZTK2FacPcieInterrupts

namespace
{
constexpr uint64_t bit (int vector) { return uint64_t (1) << vector; }
constexpr uint64_t kLowBank = 0xFFFFFFFF;
} // namespace

CPcieIntrManager::CPcieIntrManager() { std::fill (std::begin (m_map), std::end (m_map), kAbsent); }

void CPcieIntrManager::MapHardware (volatile uint32_t* bar)
{
    m_bar = bar;
    const uint32_t revision = CZTOS::ReadReg (reg (kRegFPGARevision));
    const bool newFormat = PcieCard::isNewFormat (revision);
    const uint32_t card = newFormat ? CZTOS::ReadReg (reg (kRegCardDescriptor)) : 0;

    std::fill (std::begin (m_map), std::end (m_map), kAbsent);
    m_largeCard = newFormat && PcieCard::numDSPs (card) > 4;
    if (m_largeCard)
    {
        // Four vectors for each DSP: there is no room for the second error vector.
        for (int8_t dsp = 0; dsp < 8; ++dsp)
            for (int8_t i = 0; i < 4; ++i)
                m_map[kIntrPerDSP * dsp + i] = int8_t (4 * dsp + i);
        m_ringVectors = 0x33333333;
        m_numVectors = 32;
    }
    else
    {
        for (int8_t i = 0; i < int8_t (kIntrNotification); ++i)
            m_map[i] = i;
        m_ringVectors = 0x00018C63;
        m_numVectors = 25;
    }
    m_map[kIntrNotification] = 32;
    m_map[kIntrPeriodicTimer] = 62;
    m_map[kIntrEndOfBuffer] = 63;

    m_secondBank = newFormat && PcieCard::family (card) != PcieCard::kFamilyWithoutAudio;
    if (m_secondBank)
        m_numVectors = 64;

    CZTOS::WriteReg (reg (kRegInterruptEnable), 0);
    if (m_secondBank)
        CZTOS::WriteReg (reg (kRegInterruptEnable2), 0);
}

void CPcieIntrManager::ProgramRegisters (volatile uint32_t* bar)
{
    const CZTSpinLock held (m_lock);
    m_bar = bar;
    CZTOS::WriteReg (reg (kRegInterruptEnable), 0);
    CZTOS::WriteReg (reg (kRegInterruptStatus), 0);
    if (m_secondBank)
    {
        CZTOS::WriteReg (reg (kRegInterruptStatus2), 0);
        CZTOS::WriteReg (reg (kRegInterruptEnable2), 0);
    }
}

void CPcieIntrManager::Register (uint32_t index, Callback callback, void* context, bool immediate)
{
    const int vector = vectorFor (index);
    if (vector == kAbsent)
    {
        ZTLOG (3, index);
        return;
    }
    if (! ZTASSERT (callback) || ! ZTASSERT (uint32_t (vector) < ZTK2_MAX_INTR_VECTOR))
        return;

    const CZTSpinLock held (m_lock);
    Vector& entry = m_vectors[vector];
    ZTASSERT (entry.callback == nullptr || entry.callback == callback);
    entry = { callback, context, index };
    if (immediate)
        m_immediate |= bit (vector);
    else
        m_immediate &= ~bit (vector);
}

ZTK2Status CPcieIntrManager::Unregister (uint32_t index, Callback callback)
{
    const int vector = vectorFor (index);
    if (vector == kAbsent)
        return kZTK2ErrNotEnoughMem;
    {
        const CZTSpinLock held (m_lock);
        Vector& entry = m_vectors[vector];
        if (entry.callback == nullptr)
            return kZTK2OK;
        ZTASSERT (entry.callback == callback);
        entry = {};
        m_immediate &= ~bit (vector);
        m_enabled &= ~bit (vector);
        writeEnableRegisters();
    }
    if (! IOPCIDevice::inInterruptContext())
    {
        while (m_filterRunning)
            std::this_thread::yield();
        const std::lock_guard<std::recursive_mutex> dispatchEnded (m_dispatchLock);
    }
    return kZTK2OK;
}

ZTK2Status CPcieIntrManager::EnableVector (uint32_t index, bool clearPending)
{
    const int vector = vectorFor (index);
    if (vector == kAbsent)
        return kZTK2ErrNotEnoughMem;
    const CZTSpinLock held (m_lock);
    if (! ZTASSERT (m_vectors[vector].callback))
        return kZTK2ErrNotEnoughMem;
    m_enabled |= bit (vector);
    if (m_interruptsEnabled && clearPending)
        acknowledge (bit (vector));
    writeEnableRegisters();
    return kZTK2OK;
}

ZTK2Status CPcieIntrManager::DisableVector (uint32_t index)
{
    const int vector = vectorFor (index);
    if (vector == kAbsent)
        return kZTK2ErrNotEnoughMem;
    const CZTSpinLock held (m_lock);
    m_enabled &= ~bit (vector);
    writeEnableRegisters();
    return kZTK2OK;
}

void CPcieIntrManager::EnableInterrupts()
{
    const CZTSpinLock held (m_lock);
    m_interruptsEnabled = true;
    writeEnableRegisters();
}

void CPcieIntrManager::DisableInterrupts()
{
    const CZTSpinLock held (m_lock);
    m_interruptsEnabled = false;
    if (m_bar == nullptr)
        return;
    CZTOS::WriteReg (reg (kRegInterruptEnable), 0);
    if (m_secondBank)
        CZTOS::WriteReg (reg (kRegInterruptEnable2), 0);
}

/** With the lock held. */
void CPcieIntrManager::writeEnableRegisters()
{
    if (! m_interruptsEnabled || m_bar == nullptr)
        return;
    CZTOS::WriteReg (reg (kRegInterruptEnable), uint32_t (m_enabled));
    if (m_secondBank)
        CZTOS::WriteReg (reg (kRegInterruptEnable2), uint32_t (m_enabled >> 32));
}

void CPcieIntrManager::EnableDMA (uint32_t dspIndex)
{
    if (! ZTASSERT (dspIndex < ZTK2_MAX_DSPS) || m_bar == nullptr)
        return;
    const CZTSpinLock held (m_lock);
    m_dmaControl |= 2u << dspIndex;
    CZTOS::WriteReg (reg (kRegDMAControl), m_dmaControl);
}

void CPcieIntrManager::DisableDMA (uint32_t dspIndex)
{
    if (! ZTASSERT (dspIndex < ZTK2_MAX_DSPS) || m_bar == nullptr)
        return;
    const CZTSpinLock held (m_lock);
    m_dmaControl &= ~(2u << dspIndex);
    CZTOS::WriteReg (reg (kRegDMAControl), m_dmaControl);
}

void CPcieIntrManager::ResetDMAEngine (uint32_t dspIndex)
{
    if (! ZTASSERT (dspIndex < ZTK2_MAX_DSPS) || m_bar == nullptr)
        return;
    const CZTSpinLock held (m_lock);
    m_dmaControl &= ~(2u << dspIndex);
    CZTOS::WriteReg (reg (kRegDMAControl), m_dmaControl | 0x200u << dspIndex);
    CZTOS::WriteReg (reg (kRegDMAControl), m_dmaControl);
    CZTOS::ReadReg (reg (kRegDMAControl));
}

void CPcieIntrManager::ResetDMAEngines()
{
    if (m_bar == nullptr)
        return;
    const CZTSpinLock held (m_lock);
    const uint32_t allDSPs = m_largeCard ? 0xFF : 0x0F;
    m_dmaControl &= ~(allDSPs << 1);
    CZTOS::WriteReg (reg (kRegDMAControl), m_dmaControl | allDSPs << 9);
    CZTOS::WriteReg (reg (kRegDMAControl), m_dmaControl);
    CZTOS::ReadReg (reg (kRegDMAControl));
}

uint64_t CPcieIntrManager::readStatus()
{
    // A card that was pulled out reads as all ones.
    const auto readBank = [this] (uint32_t offset)
    {
        const uint32_t status = CZTOS::ReadReg (reg (offset));
        return status != 0xFFFFFFFF ? status : 0;
    };
    uint64_t status = readBank (kRegInterruptStatus);
    if (m_secondBank)
        status |= uint64_t (readBank (kRegInterruptStatus2)) << 32;
    return status;
}

void CPcieIntrManager::acknowledge (uint64_t vectors)
{
    if (m_bar == nullptr)
        return;
    if ((vectors & kLowBank) != 0)
        CZTOS::WriteReg (reg (kRegInterruptStatus), uint32_t (vectors));
    if (m_secondBank && (vectors >> 32) != 0)
        CZTOS::WriteReg (reg (kRegInterruptStatus2), uint32_t (vectors >> 32));
}

void CPcieIntrManager::runImmediate (uint64_t vectors)
{
    for (const uint32_t index : { uint32_t (kIntrEndOfBuffer), uint32_t (kIntrPeriodicTimer) })
    {
        const int vector = vectorFor (index);
        Vector entry;
        {
            const CZTSpinLock held (m_lock);
            if (vector != kAbsent && (vectors & bit (vector)) != 0)
                entry = m_vectors[vector];
        }
        if (entry.callback != nullptr)
            entry.callback (entry.context, entry.index);
    }
}

bool CPcieIntrManager::ServiceInterrupt()
{
    m_filterRunning = true;
    uint64_t fired, immediate;
    {
        const CZTSpinLock held (m_lock);
        fired = m_bar != nullptr ? readStatus() & m_enabled : 0;
        immediate = m_interruptsEnabled ? fired & m_immediate : 0;
    }
    if (immediate != 0)
        runImmediate (immediate);
    {
        const CZTSpinLock held (m_lock);
        m_pending |= fired & ~immediate;

        // A ring enables its vector again when it has work outstanding, the timer's owner when it has run.
        m_enabled &= ~(fired & (m_ringVectors | bit (m_map[kIntrPeriodicTimer])));
        writeEnableRegisters();
        acknowledge (fired);
        if (fired == 0 && m_secondBank)
            CZTOS::WriteReg (reg (kRegInterruptStatus2), 0);
    }
    m_filterRunning = false;
    return fired != 0;
}

void CPcieIntrManager::DispatchInterrupt()
{
    const std::lock_guard<std::recursive_mutex> dispatching (m_dispatchLock);
    uint64_t pending;
    {
        const CZTSpinLock held (m_lock);
        pending = std::exchange (m_pending, 0);
    }
    for (uint32_t vector = 0; vector < m_numVectors; ++vector)
    {
        if ((pending & bit (int (vector))) == 0)
            continue;
        Vector entry;
        {
            const CZTSpinLock held (m_lock);
            entry = m_vectors[vector];
        }
        if (entry.callback != nullptr)
            entry.callback (entry.context, entry.index);
    }
}

bool CPcieIntrManager::IsInterruptPending()
{
    const CZTSpinLock held (m_lock);
    return m_bar != nullptr && (readStatus() & m_enabled) != 0;
}

uint64_t CPcieIntrManager::Wallclock()
{
    return m_bar != nullptr ? CZTOS::ReadReg64 (reg (kRegWallClock)) : 0;
}

void CPcieIntrManager::DumpState()
{
    if (m_bar == nullptr)
        return;
    ZTLOG (3, CZTOS::ReadReg (reg (kRegInterruptStatus)), CZTOS::ReadReg (reg (kRegInterruptEnable)),
           CZTOS::ReadReg (reg (kRegInterruptStatus2)), CZTOS::ReadReg (reg (kRegInterruptEnable2)));
}
