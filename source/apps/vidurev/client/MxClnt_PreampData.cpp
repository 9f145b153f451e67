#include "client/MxClnt_PreampData.h"

#include "client/MxClnt_Paths.h"

MxClnt_PreampData::MxClnt_PreampData (ZTClnt_ValueOwner& o, MxClnt_Application& app) : owner (o), refs (app)
{
}

bool MxClnt_PreampData::InputHasPreamp (int input) const
{
    return refs.GetMixerPaths()->InputHasPreamp (input);
}

void MxClnt_PreampData::SetInputConfiguration (int input, EInputConfiguration configuration)
{
    configurationPresent.Set (configuration, true, false);
    inputConfiguration.Set (input, configuration, false);
}

/** Bits 4 to 11; around them are other things that the unit's own knob wants to know. */
int MxClnt_PreampData::GetPreampKnobUISteps (int input) const
{
    return preampInputKnobSteps.Get (input) >> 4 & 0xff;
}
