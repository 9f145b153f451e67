#pragma once

#include "driver/common/macosx/CZTMacOS.h"

/** The interrupts and DMA engines of one card.

    A card raises one interrupt for up to 64 vectors. The filter sorts them in interrupt context; the
    callbacks run later on the card service's work loop, except the two that have to be immediate. The rest of
    the driver names vectors by a logical index (kIntr...), which this class maps to what the card has.
*/
class CPcieIntrManager final : public CZTK2Object
{
public:
    using Callback = void (*) (void* context, uint32_t index);

    static constexpr uint32_t ZTK2_MAX_INTR_VECTOR = 72;
    static constexpr uint32_t ZTK2_MAX_DSPS = 64;

    /** Five for each DSP: kIntrPerDSP * dsp + one of these. */
    enum DSPIndex : uint32_t
    {
        kIntrCommandRing = 0,
        kIntrResponseRing = 1,
        kIntrMessageFIFO = 2,
        kIntrError1 = 3,
        kIntrError2 = 4,
        kIntrPerDSP = 5
    };
    enum Index : uint32_t
    {
        kIntrNotification = 40,
        kIntrPeriodicTimer = 70,
        kIntrEndOfBuffer = 71
    };

    CPcieIntrManager();

    void MapHardware (volatile uint32_t* bar);
    void ProgramRegisters (volatile uint32_t* bar);

    /** An index that this card does not have is logged and ignored. Immediate callbacks run in interrupt
        context. */
    void Register (uint32_t index, Callback callback, void* context, bool immediate);

    /** Afterwards the callback is not running, unless it is the caller. -1 when the card has no such
        vector. */
    ZTK2Status Unregister (uint32_t index, Callback callback);

    ZTK2Status EnableVector (uint32_t index, bool clearPending);
    ZTK2Status DisableVector (uint32_t index);
    void EnableInterrupts();
    void DisableInterrupts();

    void EnableDMA (uint32_t dspIndex);
    void DisableDMA (uint32_t dspIndex);

    /** The engine forgets where it was in the DSP's rings, and is off afterwards. */
    void ResetDMAEngine (uint32_t dspIndex);
    void ResetDMAEngines();

    /** The interrupt filter: true when the interrupt is the card's. */
    bool ServiceInterrupt();

    /** On the work loop, after the filter has claimed an interrupt. */
    void DispatchInterrupt();

    bool IsInterruptPending();
    uint64_t Wallclock();
    void DumpState();

private:
    struct Vector
    {
        Callback callback = nullptr;
        void* context = nullptr;
        uint32_t index = 0;
    };
    static constexpr int8_t kAbsent = -1;

    ~CPcieIntrManager() override = default;
    int vectorFor (uint32_t index) const { return index < ZTK2_MAX_INTR_VECTOR ? m_map[index] : kAbsent; }
    uint64_t readStatus();
    void acknowledge (uint64_t vectors);
    void writeEnableRegisters();
    void runImmediate (uint64_t vectors);
    volatile uint32_t* reg (uint32_t offset) const { return m_bar + offset / 4; }

    std::recursive_mutex m_dispatchLock; // held while callbacks run on the work loop
    std::atomic<bool> m_filterRunning{ false };

    CMacSpinLock m_lock{ true };
    volatile uint32_t* m_bar = nullptr;
    bool m_interruptsEnabled = false;
    uint64_t m_enabled = 0;
    uint64_t m_immediate = 0;
    uint64_t m_pending = 0;
    Vector m_vectors[64];
    uint32_t m_dmaControl = 1;
    uint64_t m_ringVectors = 0;
    uint32_t m_numVectors = 0;
    bool m_secondBank = false;
    bool m_largeCard = false;
    int8_t m_map[ZTK2_MAX_INTR_VECTOR];
};
