#pragma once

#include "remote/PipeClient.h"
#include "vocabulary/PipeConnection.h"

#include <deque>
#include <mutex>

/** What a command was answered. */
struct PipeAnswer
{
    int sent = kPipeNotOpen; ///< a PipeStatus: whether the exchange worked
    DMixer::Status status = PipeClient::noAnswer;
    juce::MemoryBlock payload, extra;
};

/** The client's own pipe. The engine's notifications wait in a queue until the message thread takes them. */
class PipeClientConnection : public PipeConnection, private juce::Timer
{
public:
    ~PipeClientConnection() override;

    /** A note with text goes right in front of the command. */
    PipeAnswer ask (PipeMessageCode, const juce::MemoryBlock& payload, const juce::String& extra,
                    const juce::String& note = {});

    /** A note leaves with sendNotes(), or in front of the next command. */
    void addNote (const juce::String&, const juce::String& extra = {});

    /** Never waits: while a command does, it sends none. */
    void sendNotes();

    void startNotifications (PipeClient::PropertyChangeHandler, PipeClient::ObjectChangeHandler,
                             PipeClient::NoteHandler);
    void stopNotifications() { stopTimer(); }
    bool sendsNotifications() const { return isTimerRunning(); }

    /** Set by a thread that is never a window's. It may run while the toolkit, which knows the windows' thread, ends. */
    static thread_local bool isPatientThread;

    /** True once after somebody got no answer in time: what is known of the mixer may be wrong. */
    bool takeGap() { return hasGap.exchange (false); }

    /** Whether an answer is overdue. */
    bool isSilent() const { return waitedMs != 0 && isAwaitingResponse(); }

    /** Whether the notification that is being handed over came while the engine loaded a session from here. */
    bool isFromOwnLoad() const { return deliversOwnLoad; }

private:
    struct MessageNotificationInfo
    {
        juce::uint32 code, object;
        juce::int32 number;      ///< a property, or the reason of an object's change
        DMixer::PropValue value; ///< also a note's text
        bool cameDuringLoad;
    };

    int getPatienceMs (PipeMessageCode) const override;
    void dispatchMessage() override;
    int dispatchResponse() override;
    void timerCallback() override;
    std::unique_lock<std::timed_mutex> awaitTurn (int patience);
    bool awaitLastAnswer (int patience);
    bool takeNotification (MessageNotificationInfo&);
    void sendWaitingNotes();

    std::timed_mutex commandLock; ///< held until the answer has been taken
    PipeAnswer answer;
    std::atomic<int> waitedMs{ 0 }; ///< for the answer that is due, by all together

    std::atomic<bool> hasGap{ false };

    juce::CriticalSection notesLock;
    std::vector<std::pair<juce::String, juce::String>> notes; ///< with what goes behind them

    juce::CriticalSection queueLock;
    std::deque<MessageNotificationInfo> queue;

    std::atomic<bool> isLoading{ false };
    bool deliversOwnLoad = false; ///< the message thread's

    PipeClient::PropertyChangeHandler propertyChanged;
    PipeClient::ObjectChangeHandler objectChanged;
    PipeClient::NoteHandler noteHasCome;

    JUCE_DECLARE_WEAK_REFERENCEABLE (PipeClientConnection)
};
