#pragma once

#include "driver/common/macosx/CZTMacOS.h"
#include "interface/ZTK2Records.h"

class CAllocator;
class CSession;

/** Knows who records: programs that have the interfaces as a sound card, and clients of the low-latency mixer. The
    sessions are told when the first recording begins, and when the last one has ended.

    After each interruption a program stops and starts again within milliseconds. That is no end, so a recording counts
    for a moment longer than it runs.
*/
class CRecordingWatch
{
public:
    /** Whether a program plays or records (ZTK2AudioDirection) right now. Asked on any thread; must not wait. */
    using SoundCard = std::function<bool (uint32_t direction)>;

    explicit CRecordingWatch (const CAllocator& allocator);
    ~CRecordingWatch();

    /** Null: there is none. Afterwards the former one is not asked any more. */
    void SetSoundCard (SoundCard soundCard);

    /** A program may have begun. For a thread that must not wait. */
    void LookAtSoundCard() { m_doorbell->Ring(); }

    void SetLowLatencyClients (bool present);

    bool IsSoundCardRecording() const;
    bool IsSoundCardPlaying() const;

    /** For who has just begun to listen. */
    void TellState (const CSession& session) const;

private:
    void followSoundCard();
    void update (bool& cause, bool isRecording);
    uint32_t currentEvent() const;

    const CAllocator& m_allocator;
    mutable CMacMutex m_soundCardLock; // held while it is asked
    SoundCard m_soundCard;
    mutable uint64_t m_lastSeen = 0;

    mutable CMacMutex m_lock; // held while sessions are told, so that the last word is the true one
    bool m_programsRecord = false, m_clientsRecord = false;

    CMacEvent m_ending;
    std::unique_ptr<CMacDoorbell> m_doorbell;
};
