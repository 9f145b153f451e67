#pragma once

#include "client/MxClnt_TandorData.h"
#include "vocabulary/PreampCallbacks.h"

#include <array>
#include <atomic>

class Rack_ProxyInstance;

/** Shows a plug-in that models a preamp the input of the same plug-in elsewhere. It can read and follow that input, and
    never changes it.

    The plug-in may call on any thread; it hears of changes on the message thread. Delete it first.
*/
class Rack_TandorProxy : private MxClnt_TandorDataListener, private juce::AsyncUpdater
{
public:
    explicit Rack_TandorProxy (Rack_ProxyInstance&);
    ~Rack_TandorProxy() override;

    /** Follows the input, if the plug-in is in its preamp, and connects the plug-in to it. */
    void Initialize();

private:
    static constexpr size_t numProperties = 11;

    struct Registration
    {
        DMixer::Property property;
        std::uint64_t id;
        PreampCallbacks::Changed changed;
        void* refcon;
    };

    static int SetProperty (void* context, DMixer::Property, DMixer::PropValue&);
    static int GetProperty (void* context, DMixer::Property, DMixer::PropValue&);
    static int AddCallback (void* context, DMixer::Property, PreampCallbacks::Changed, void* refcon,
                            std::uint64_t& id);
    static int RemoveCallback (void* context, DMixer::Property, std::uint64_t id);

    std::vector<Registration> GetRegistrations (DMixer::Property) const;
    void Report (DMixer::Property);
    void handleAsyncUpdate() override;

    void IOTypeChanged() override { Report (DMixer::kPropIOType); }
    void PadChanged() override { Report (DMixer::kPropPad); }
    void HiZChanged() override { Report (DMixer::kPropHiZ); }
    void LowCutChanged() override { Report (DMixer::kPropLowCut); }
    void PhaseInvertChanged() override { Report (DMixer::kPropPhaseInvert); }
    void PreampGainTaperedChanged() override { Report (DMixer::kPropGainTapered); }
    void PreampOutputLevelTaperedChanged() override { Report (DMixer::kPropPreampOutputLevelTapered); }
    void PreampCleanOutputLevelTaperedChanged() override
    {
        Report (DMixer::kPropPreampCleanOutputLevelTapered);
    }
    void PreampSelectedParamChanged() override { Report (DMixer::kPropPreampSelectedParam); }
    void LowNoisePreampsChanged() override { Report (DMixer::kPropLowNoisePreamps); }
    void CustomIntegratedPreampPowerChanged() override { Report (DMixer::kPropCustomIntegratedPreampPower); }

    Rack_ProxyInstance& instance;
    std::unique_ptr<MxClnt_TandorData> data; ///< null outside a preamp

    std::array<std::atomic<std::int32_t>, numProperties> values{}; ///< the bits of what the input has
    std::array<std::atomic<bool>, numProperties> toReport{};
    juce::CriticalSection lock; ///< for the registrations; never held while the plug-in is called
    std::vector<Registration> registrations;
};
