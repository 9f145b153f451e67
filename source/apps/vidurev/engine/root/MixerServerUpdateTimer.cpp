/*
 * Runs the engine's periodic work from two timers that share one callback, told apart by the
 * priority used as timer id. Both passes call the tree's callbacks first; the slow one then does
 * the saving and the 48V requests, the fast one the plug-in settings and the meter pulse.
 * StDisable pauses both timers through sInstance.
 */
#include "engine/root/MixerServerUpdateTimer.h"

#include "engine/channels/MixOnItsWay.h"
#include "engine/channels/St48VPower.h"
#include "engine/model/EngineServers.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/session/SessionFileManager.h"
#include "engine/settings/GlobalSettings.h"

std::unique_ptr<MixerServerUpdateTimer> MixerServerUpdateTimer::sInstance;

namespace
{
constexpr int kHigh = (int) MixerTimerPriority::high;
constexpr int kLow = (int) MixerTimerPriority::low;
} // namespace

MixerServerUpdateTimer::MixerServerUpdateTimer() { startAllTimers(); }
MixerServerUpdateTimer::~MixerServerUpdateTimer() = default;

// Reads the periods afresh at each start, and starting a running timer gives it the new period, so
// a changed setting takes effect through this call.
void MixerServerUpdateTimer::startAllTimers()
{
    const auto& settings = *DMixer::GetGlobalSettings();
    startTimer (kHigh, settings.GetUpdateRateHighMsec());
    startTimer (kLow, settings.GetUpdateRateLowMsec());
}

void MixerServerUpdateTimer::stopAllTimers()
{
    stopTimer (kHigh);
    stopTimer (kLow);
}

bool MixerServerUpdateTimer::areTimersRunning() const
{
    return isTimerRunning (kHigh) && isTimerRunning (kLow);
}

void MixerServerUpdateTimer::callAllTimersNow()
{
    timerCallback (kHigh);
    timerCallback (kLow);
}

void MixerServerUpdateTimer::timerCallback (int priority)
{
    auto* root = DMixer::GetRoot();
    if (root != nullptr)
        root->CallTimerCallbacks ((MixerTimerPriority) priority);

    // The slow pass does its saving even without a root, and returns before the work that belongs
    // to the fast pass.
    if (priority == kLow)
    {
        DMixer::GetGlobalSettings()->WriteInBackground();
        if (auto* sessions = getSessionFileManager())
            sessions->KeepChangedState();
        St48VPower::askWhatWaits();
        return;
    }
    if (root != nullptr)
        root->GetMixOnItsWay().plugInsHavePassedSettings();

    // The meters' values wait in a queue of their own, which the server sends when the pulse advances.
    if (auto* server = EngineServers::Get();
        root != nullptr && server != nullptr && server->AreMetersWanted())
        root->SetInt64 (kPropMeterPulse, root->GetInt64 (kPropMeterPulse) + 1);
}

//======================================================================================================================
MixerServerUpdateTimer::StDisable::StDisable (bool act)
{
    // Guards can nest: an inner one finds the timers stopped, does nothing, and leaves the restart
    // to the outer one.
    if (act && sInstance != nullptr && sInstance->areTimersRunning())
    {
        sInstance->stopAllTimers();
        stoppedTimers = true;
    }
}

MixerServerUpdateTimer::StDisable::~StDisable()
{
    // The instance is looked up again because the timer may have been destroyed during the guard's
    // life.
    if (stoppedTimers && sInstance != nullptr)
        sInstance->startAllTimers();
}
