#pragma once

#include "engine/model/CMxBase.h"

/** Drives the tree's periodic work at two rates, whose periods are settings. */
class MixerServerUpdateTimer : public juce::MultiTimer
{
public:
    MixerServerUpdateTimer();
    ~MixerServerUpdateTimer() override;

    /** The engine's one timer, null while the engine does not run. */
    static std::unique_ptr<MixerServerUpdateTimer> sInstance;

    void startAllTimers();
    void stopAllTimers();
    bool areTimersRunning() const;
    void callAllTimersNow();

    void timerCallback (int priority) override;

    /** Stops the timers for its lifetime, when asked to act. Only the guard that stopped them starts them
        again. */
    class StDisable
    {
    public:
        explicit StDisable (bool act);
        ~StDisable();

    private:
        bool stoppedTimers = false;
        JUCE_DECLARE_NON_COPYABLE (StDisable)
    };
};
