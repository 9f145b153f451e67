/*
 * Holds a local copy of preamp settings in value families keyed by input number. Getters read that
 * copy and don't ask the mixer. Setters write to the same families, and their last argument
 * decides how far the change goes: true also sends it to the mixer, false changes the copy only.
 * Whether an input has a preamp at all isn't stored here but asked of the mixer's paths.
 */
#pragma once

#include "client/MxClnt_Application.h"
#include "client/MxClnt_Types.h"
#include "client/MxClnt_ValueTable.h"
#include "client/ZTClnt_Values.h"

/** The copy of the inputs' preamps, by input. */
class MxClnt_PreampData
{
public:
    MxClnt_PreampData (ZTClnt_ValueOwner&, MxClnt_Application&);
    virtual ~MxClnt_PreampData();

    bool InputHasPreamp (int input) const;
    EInputConfiguration GetInputConfiguration (int input) const
    {
        return static_cast<EInputConfiguration> (inputConfiguration.Get (input));
    }
    /* Marks the configuration as present before storing it for the input, so
       HasInputConfiguration() is already true when the input's value changes. The mark of the
       former configuration stays. */
    void SetInputConfiguration (int input, EInputConfiguration configuration);
    /** Whether some input has, or had, that configuration. */
    bool HasInputConfiguration (EInputConfiguration configuration) const
    {
        return configurationPresent.Get (configuration);
    }

    /** The position on the preamp's taper, 0 to 1. */
    float GetPreampGain (int input) const { return preampGain.Get (input); }
    /* Writes the position only. The figure in dB is a value of its own and isn't worked out here. */
    bool SetPreampGain (int input, float position) { return preampGain.Set (input, position, true); }
    void SetDefaultPreampGain (int input) { preampGain.SetToRemoteDefault (input); }
    float GetPreampGainInDb (int input) const { return preampGainInDb.Get (input); }
    bool SetPreampGainInDb (int input, float dB) { return preampGainInDb.Set (input, dB, true); }
    /** What a plug-in in the preamp wants shown in place of the gain. */
    juce::String GetPreampGainCustomText (int input) const { return preampGainCustomText.Get (input); }
    /* Shifts the packed number right by 4 and keeps 8 bits, so the result is 0 to 255: 0x325 gives
       0x32, which is 50. */
    int GetPreampKnobUISteps (int input) const;

    bool SupportsHiZ (int input) const { return supportsHiZ.Get (input); }
    void SetSupportsHiZ (int input, bool on) { supportsHiZ.Set (input, on, false); }
    bool GetPreampHiZ (int input) const { return preampHiZ.Get (input); }
    bool SetPreampHiZ (int input, bool on) { return preampHiZ.Set (input, on, true); }
    bool GetPreamp48V (int input) const { return preamp48V.Get (input); }
    bool SetPreamp48V (int input, bool on) { return preamp48V.Set (input, on, true); }
    bool GetPreamp48VEnabled (int input) const { return preamp48VEnabled.Get (input); }
    bool GetPreampLowCut (int input) const { return preampLowCut.Get (input); }
    bool SetPreampLowCut (int input, bool on) { return preampLowCut.Set (input, on, true); }
    bool GetPreampPhase (int input) const { return preampPhase.Get (input); }
    bool SetPreampPhase (int input, bool on) { return preampPhase.Set (input, on, true); }

private:
    /* Has to stand before the value families, whose initialisers use it: members are initialised
       in the order of their declaration. */
    ZTClnt_ValueOwner& owner;
    MxClnt_ApplicationRef refs;

public:
    ZTClnt_Values<int, int> inputConfiguration{ owner, kValueInputConfiguration, 0 };
    /* Keyed by configuration, not by input. */
    ZTClnt_Values<int, bool> configurationPresent{ owner, kValueSilent, false };
    ZTClnt_Values<int, float> preampGain{ owner, kValuePreampGain, 0.0f };
    ZTClnt_Values<int, float> preampGainInDb{ owner, kValuePreampGainInDb, -120.0f };
    ZTClnt_Values<int, juce::String> preampGainCustomText{ owner, kValuePreampGainCustomText, {} };
    /* Shares its kValue with preampHiZ, so that id alone doesn't tell which of the two changed. */
    ZTClnt_Values<int, bool> supportsHiZ{ owner, kValuePreampHiZ, false };
    ZTClnt_Values<int, bool> preampHiZ{ owner, kValuePreampHiZ, false };
    ZTClnt_Values<int, bool> preamp48V{ owner, kValuePreamp48V, false };
    ZTClnt_Values<int, bool> preamp48VEnabled{ owner, kValuePreamp48V, true };
    ZTClnt_Values<int, bool> preampLowCut{ owner, kValuePreampLowCut, false };
    ZTClnt_Values<int, bool> preampPhase{ owner, kValuePreampPhase, false };
    ZTClnt_Values<int, int> preampInputKnobSteps{ owner, kValuePreampInputKnobSteps, 0 };
};
