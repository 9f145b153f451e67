#pragma once

#include "driver/card/CardAudio.h"
#include "driver/card/CardClock.h"
#include "driver/card/CardDSP.h"
#include "driver/card/CardMixer.h"
#include "driver/card/CardModel.h"
#include "driver/kernel/IOPCIDevice.h"
#include <chrono>
#include <deque>

/** A card that exists in software only, at the level of its registers: what a driver can see of the real one,
    it sees here, with the same timing rules. Nothing happens inside a register access; the card's DMA engines
    and its firmware run on threads of their own and reach the computer's memory only through bus
    addresses. */
class VirtualCard final : public IPciCard
{
public:
    /** No two cards on a clock may be in the same slot: it is where the others find them. */
    VirtualCard (const CardModel& cardModel, uint64_t hardwareID, std::shared_ptr<CardClock> cardClock,
                 uint32_t slot = 0);
    ~VirtualCard() override;

    // ---- the computer's side ----

    void attach (IPciHost* newHost) override;
    uint32_t readConfig (uint32_t offset) override;
    uint32_t registerSpaceSize() const override { return kRegisterSpaceSize; }
    uint32_t readRegister (uint32_t offset) override;
    void writeRegister (uint32_t offset, uint32_t value) override;
    bool interruptLine() override;

    // ---- the side of whoever tests ----

    const CardModel& model() const { return cardModel; }
    uint64_t hardwareID() const { return id; }

    /** Pulls the card out of the running computer: it answers nothing any more. */
    void pullOut();

    /** A register as the driver would read it, without side effects on the driver. */
    uint32_t peek (uint32_t offset) { return readRegister (offset); }
    void poke (uint32_t offset, uint32_t value) { set (offset, value); }

    struct TraceEntry
    {
        uint32_t dsp;
        std::vector<uint32_t> words;
    };

    /** What the card took from its command rings since the last call, oldest first. */
    std::vector<TraceEntry> takeTrace();

    void setTestTone (uint32_t input, double decibels) { mixer.setTestTone (input, decibels); }
    void clearTestTone (uint32_t input) { mixer.clearTestTone (input); }

    /** Somebody turns a control on the unit itself: the masked bits of a setting word change. */
    void turnPanel (uint32_t setting, uint32_t mask, uint32_t value)
    {
        mixer.turnPanel (setting, mask, value);
    }

    /** The programs that it runs, by the input in whose strip they are. */
    const CZTPublished<CardStrips>& strips() const { return mixer.strips(); }

    /** A frozen DSP takes nothing from its rings. */
    void freeze (uint32_t dsp, bool frozen);

    /** A message that the DSP sends on its own account. */
    void sendMessage (uint32_t dsp, uint32_t code, uint32_t value);

    /** How long the mixer needs to take over new settings. */
    void setSettingsDelay (std::chrono::milliseconds delay) { mixer.setSettingsDelay (delay); }

    CardAudio& audioSide() { return audio; }

    // ---- for the card's parts ----

    uint32_t get (uint32_t offset) const;
    void set (uint32_t offset, uint32_t value);
    bool readMemory (uint64_t busAddress, void* data, size_t size);
    bool writeMemory (uint64_t busAddress, const void* data, size_t size);
    uint8_t* pinPage (uint64_t busAddress, std::shared_ptr<const void>& memory);

    /** Sets an interrupt vector's status bit. */
    void raise (uint32_t vector);
    uint32_t vectorFor (uint32_t dsp, uint32_t kind) const
    {
        return (cardModel.numDSPs() > 4 ? 4 : 5) * dsp + kind;
    }

    /** Moves a ring's consumer on; false when the driver has reset the ring meanwhile. */
    bool advanceConsumer (uint32_t ring, uint32_t from, uint32_t to, uint32_t vector);
    void trace (uint32_t dsp, const uint32_t* words, uint32_t count);

private:
    using Clock = std::chrono::steady_clock;
    static constexpr uint32_t kRegisterSpaceSize = 0x10000;

    uint32_t busAddress() const;
    void followLink();
    void fillIdentification();
    void fillDSPBlock (uint32_t dsp);
    void restartDSPs();
    void waitForTransfers() { const std::lock_guard<std::mutex> ended (transferLock); }
    void runDMA();
    void runFirmware();
    bool setStatus (uint32_t vector);
    bool lineIsHigh() const;
    void notifyHost();
    static bool isRing (uint32_t offset, uint32_t& ring, uint32_t& dsp, bool& response);

    const CardModel cardModel;
    const uint64_t id;
    const uint32_t slot;
    const std::shared_ptr<CardClock> clock;
    CardMixer mixer;
    CardAudio audio;
    std::vector<std::unique_ptr<CardDSP>> dsps;

    mutable std::mutex lock; // guards everything down to the threads
    std::vector<uint32_t> registers;
    std::atomic<bool> present{ true };
    Clock::time_point started = Clock::now();
    std::deque<TraceEntry> traceEntries;
    size_t traceWords = 0;

    std::shared_mutex hostLock; // shared by whoever talks to the computer
    IPciHost* host = nullptr;

    std::mutex transferLock; // held by the DMA thread for each step: whoever stops an engine waits for it
    std::condition_variable dmaWork, firmwareWork;
    bool dmaPending = false, firmwarePending = false, ending = false;
    std::thread dmaThread, firmwareThread;
};
