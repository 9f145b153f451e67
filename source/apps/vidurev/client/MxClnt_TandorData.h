#pragma once

#include "client/MxClnt_Application.h"
#include "client/ZTClnt_Value.h"

/** Who shows the preamp of an input that a plug-in models. */
class MxClnt_TandorDataListener : public ZTListener
{
public:
    virtual void IOTypeChanged() {}
    virtual void PadChanged() {}
    virtual void HiZChanged() {}
    virtual void LowCutChanged() {}
    virtual void PhaseInvertChanged() {}
    virtual void PreampGainTaperedChanged() {}
    virtual void PreampOutputLevelTaperedChanged() {}
    virtual void PreampCleanOutputLevelTaperedChanged() {}
    virtual void PreampSelectedParamChanged() {}
    virtual void LowNoisePreampsChanged() {}
    virtual void CustomIntegratedPreampPowerChanged() {}
};

/** Follows the preamp of one input for a plug-in's view. The values are read and set directly. */
class MxClnt_TandorData : public ZTClnt_ValueOwner, public MxClnt_ApplicationRef
{
public:
    MxClnt_TandorData (ZTClnt_Application&, MxClnt_Application&, int inputToFollow);

    /** Starts to follow. */
    void Initialize() { resetPaths(); }
    void resetPaths() override;

    /** 1 for a line input, else 0. */
    int GetIOType() const { return ioType.Get() == "Line" ? 1 : 0; }

    void ValueChanged (int id, const ZTClnt_Key& key) override;

private:
    const int input;

public:
    ZTClnt_Value<juce::String> ioType{ *this, 1, {} };
    ZTClnt_Value<bool> pad{ *this, 2, false };
    ZTClnt_Value<bool> hiZ{ *this, 3, false };
    ZTClnt_Value<bool> lowCut{ *this, 4, false };
    ZTClnt_Value<bool> phase{ *this, 5, false };
    ZTClnt_Value<float> gainTapered{ *this, 6, 0.0f };
    ZTClnt_Value<float> preampOutputLevelTapered{ *this, 7, 0.0f };
    ZTClnt_Value<float> preampCleanOutputLevelTapered{ *this, 8, 0.0f };
    ZTClnt_Value<int> preampSelectedParam{ *this, 9, 0 };
    ZTClnt_Value<bool> lowNoisePreamps{ *this, 10, false };
    ZTClnt_Value<bool> customIntegratedPreampPower{ *this, 11, false };
};
