// What a program that records is spared: changes that would tear a hole into its sound.

#include "engine/root/CMxRoot.h"

#include "engine/commands/CMxSaveIOMapPreset.h"
#include "engine/model/StDisableUndo.h"
#include "engine/root/ComputerRoutes.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"

#include <set>

using DMixer::Property, DMixer::PropValue;

juce::String CMxRoot::WhyNotWhileRecording (Property property)
{
    static const std::set<Property> interrupting{ kPropSampleRate,
                                                  kPropDriverRouteTotInputRoutes,
                                                  kPropDriverRouteTotOutputRoutes,
                                                  kPropIOMapUsingDefault,
                                                  kPropIOMapPreset,
                                                  kPropPTMode,
                                                  kPropUndoRedo };
    return interrupting.count (property) != 0 && IsRecording()
               ? "A program is recording, and this would interrupt it. Stop the recording first."
               : "";
}

/** Setting what holds already is no change. */
bool CMxRoot::HoldsWhileRecording (Property property, const PropValue& value)
{
    PropValue current;
    if (property == kPropIOMapPreset)
        return value.GetString() == CMxSaveIOMapPreset::s_currentIOPreset
               && ! CMxSaveIOMapPreset::s_IOPresetDirty;
    return GetProperty (property, current) == DMixer::kStatusOk && current.GetInt() == value.GetInt();
}

void CMxRoot::TakeOverFromUnits()
{
    const int rate = ClockTables::rateFromName (GetSampleRateNameFromId ((int) GetClock()));
    if (ClockTables::IsValidLumbrelSampleRate (rate))
    {
        sampleRate = rate;
        DMixer::GetGlobalSettings()->SetSampleRate (rate);
    }
    routes->TakeOverRoutes();
}

/** What came, went or changed places meanwhile has its clock and its routes now. */
void CMxRoot::RecordingHasEnded()
{
    if (clockMasterPending)
        SetClockMasterInDevice();
    if (! routes->HaveWaited())
        return;
    const StDisableUndo noUndo;
    updateSampleRateForDeviceChange();
    routes->UpdateIORoutesObjects();
}
