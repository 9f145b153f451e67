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

    PipeAnswer ask (PipeMessageCode, const juce::MemoryBlock& payload, const juce::String& extra);

    void startNotifications (PipeClient::PropertyChangeHandler, PipeClient::ObjectChangeHandler);
    void stopNotifications() { stopTimer(); }
    bool sendsNotifications() const { return isTimerRunning(); }

    /** Set by a thread that is never a window's. It may run while the toolkit, which knows the windows' thread, ends. */
    static thread_local bool isPatientThread;

    /** True once after the message thread got no answer in its short time: what is shown may be wrong. */
    bool takeGap() { return hasGap.exchange (false); }

    /** Whether the notification that is being handed over came while the engine loaded a session from here. */
    bool isFromOwnLoad() const { return deliversOwnLoad; }

private:
    struct MessageNotificationInfo
    {
        juce::uint32 code, object;
        juce::int32 number; ///< a property, or the reason of an object's change
        DMixer::PropValue value;
        bool cameDuringLoad;
    };

    int getPatienceMs (PipeMessageCode) const override;
    void dispatchMessage() override;
    int dispatchResponse() override;
    void timerCallback() override;
    bool awaitLastAnswer (int patience);
    bool takeNotification (MessageNotificationInfo&);

    std::timed_mutex commandLock; ///< held until the answer has been taken
    PipeAnswer answer;
    int waitedMs = 0; ///< for the answer that is due, by all together

    std::atomic<bool> hasGap{ false };

    juce::CriticalSection queueLock;
    std::deque<MessageNotificationInfo> queue;

    std::atomic<bool> isLoading{ false };
    bool deliversOwnLoad = false; ///< the message thread's

    PipeClient::PropertyChangeHandler propertyChanged;
    PipeClient::ObjectChangeHandler objectChanged;

    JUCE_DECLARE_WEAK_REFERENCEABLE (PipeClientConnection)
};
