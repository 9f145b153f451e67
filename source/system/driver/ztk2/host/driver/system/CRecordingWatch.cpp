/*
 * Merges two causes of recording, a polled sound card and a flag for low-latency clients, into one
 * started or stopped event for the sessions. A ring starts the polling on the doorbell's thread,
 * which goes on until the sound card has been idle for the whole grace time.
 */
#include "driver/system/CRecordingWatch.h"

#include "driver/system/CAllocator.h"
#include "interface/ZTK2Selectors.h"

namespace
{
constexpr uint64_t kShortestEnd = 300000000; // nanoseconds
constexpr uint32_t kLookMs = 50;
} // namespace

CRecordingWatch::CRecordingWatch (const CAllocator& allocator)
    : m_allocator (allocator), m_doorbell (std::make_unique<CMacDoorbell> ([this] { followSoundCard(); }))
{
}

// Wakes followSoundCard() from its wait, so that polling ends even while a program still records.
CRecordingWatch::~CRecordingWatch() { m_ending.Signal(); }

void CRecordingWatch::SetSoundCard (SoundCard soundCard)
{
    const CZTLock held (m_soundCardLock);
    m_soundCard = std::move (soundCard);
}

bool CRecordingWatch::IsSoundCardPlaying() const
{
    const CZTLock held (m_soundCardLock);
    return m_soundCard && m_soundCard (kZTK2Output);
}

bool CRecordingWatch::IsSoundCardRecording() const
{
    const CZTLock held (m_soundCardLock);
    const uint64_t now = CZTOS::Uptime();
    if (m_soundCard && m_soundCard (kZTK2Input))
        m_lastSeen = now;
    // Last seen at 1000 ms, a recording still counts at 1250 ms but no longer at 1300 ms. Zero
    // means never seen.
    return m_lastSeen != 0 && now - m_lastSeen < kShortestEnd;
}

/** On the doorbell's thread. Only while somebody records does it look again and again: a program that is killed rings no
    more. */
void CRecordingWatch::followSoundCard()
{
    while (IsSoundCardRecording())
    {
        update (m_programsRecord, true);
        if (m_ending.Wait (kLookMs) == 0)
            return;
    }
    update (m_programsRecord, false);
}

void CRecordingWatch::SetLowLatencyClients (bool present) { update (m_clientsRecord, present); }

void CRecordingWatch::update (bool& cause, bool isRecording)
{
    const CZTLock held (m_lock);
    const uint32_t before = currentEvent();
    cause = isRecording;
    // If clients begin while a program already records, the event stays the same and nobody is
    // told.
    if (currentEvent() != before)
        m_allocator.NotifySessions (currentEvent(), 0);
}

/** With the lock held. */
uint32_t CRecordingWatch::currentEvent() const
{
    return m_programsRecord || m_clientsRecord ? kZTK2EventStreamingStarted : kZTK2EventStreamingStopped;
}

void CRecordingWatch::TellState (const CSession& session) const
{
    const CZTLock held (m_lock);
    session.SendNotification (currentEvent(), 0);
}
