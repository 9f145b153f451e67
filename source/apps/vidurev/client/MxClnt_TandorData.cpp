#include "client/MxClnt_TandorData.h"

#include "client/MxClnt_Paths.h"
#include "client/MxClnt_PropertyName.h"

MxClnt_TandorData::MxClnt_TandorData (ZTClnt_Application& app, MxClnt_Application& mixerApp,
                                      int inputToFollow)
    : ZTClnt_ValueOwner (app), MxClnt_ApplicationRef (mixerApp), input (inputToFollow)
{
}

void MxClnt_TandorData::resetPaths()
{
    values.ClearPaths();

    const auto bind = [this] (auto& value, DMixer::Property property)
    { value.SetPath (GetMixerPaths()->GetInputPropertyValuePath (input, MxClnt_PropertyName (property))); };

    bind (ioType, DMixer::kPropIOType);
    bind (pad, DMixer::kPropPad);
    bind (hiZ, DMixer::kPropHiZ);
    bind (lowCut, DMixer::kPropLowCut);
    bind (phase, DMixer::kPropPhaseInvert);
    bind (gainTapered, DMixer::kPropGainTapered);
    bind (preampOutputLevelTapered, DMixer::kPropPreampOutputLevelTapered);
    bind (preampCleanOutputLevelTapered, DMixer::kPropPreampCleanOutputLevelTapered);
    bind (preampSelectedParam, DMixer::kPropPreampSelectedParam);
    bind (lowNoisePreamps, DMixer::kPropLowNoisePreamps);
    bind (customIntegratedPreampPower, DMixer::kPropCustomIntegratedPreampPower);
}

void MxClnt_TandorData::ValueChanged (int id, const ZTClnt_Key&)
{
    using Listener = MxClnt_TandorDataListener;
    static constexpr void (Listener::*callbacks[])() = {
        nullptr,
        &Listener::IOTypeChanged,
        &Listener::PadChanged,
        &Listener::HiZChanged,
        &Listener::LowCutChanged,
        &Listener::PhaseInvertChanged,
        &Listener::PreampGainTaperedChanged,
        &Listener::PreampOutputLevelTaperedChanged,
        &Listener::PreampCleanOutputLevelTaperedChanged,
        &Listener::PreampSelectedParamChanged,
        &Listener::LowNoisePreampsChanged,
        &Listener::CustomIntegratedPreampPowerChanged,
    };

    notify<Listener> ([callback = callbacks[id]] (Listener& listener) { (listener.*callback)(); });
}
