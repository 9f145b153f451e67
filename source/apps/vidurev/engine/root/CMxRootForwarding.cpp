// Settings that several units share, and the application that takes the mixer over.

#include "engine/root/CMxOverridingApp.h"
#include "engine/root/CMxRoot.h"

#include "engine/buses/CMxOutput.h"
#include "engine/channels/IOTypes.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/root/ComputerRoutes.h"
#include "engine/root/DMixer.h"
#include "engine/root/OverriddenSession.h"
#include "engine/root/StValidateFlexRoutes.h"
#include "engine/settings/GlobalSettings.h"
#include "shared/ZTPlugInInstance.h"

using DMixer::Property, DMixer::PropValue, DMixer::Status;

namespace
{
constexpr unsigned kForward = DMixer::kSetUnchanged;
constexpr unsigned kForwardUntracked = DMixer::kSetUnchanged | DMixer::kSetUntracked;

template <typename Matches>
CMxOutput* FindOutput (CMxMixer& mixer, Matches&& matches)
{
    for (auto* output : TypedChildren<CMxOutput> (mixer, kOutput))
        if (matches (*output))
            return output;

    return nullptr;
}

bool IsMonitor (CMxOutput& output) { return output.GetInt (kPropIOType) == DMixer::kIOMonitor; }
} // namespace

void CMxRoot::NotifyMasterMixer (Property property, const PropValue& value, unsigned flags, CMxMixer* source)
{
    auto* master = MixerAt (0);
    if (master == nullptr)
        return;

    if (property == kPropAltMonSelection)
        master->Set (property, value, kForward);
    else if (auto* monitor = FindOutput (*master, IsMonitor))
        monitor->Set (property, value, flags | kForward);

    NotifyRemoteMonitorMixers (property, value, flags, 0, source);
}

void CMxRoot::NotifyRemoteMonitorMixers (Property property, const PropValue& value, unsigned flags,
                                         int altMonitor, CMxMixer* source)
{
    for (auto* mixer : MixersInStorageOrder())
    {
        if (mixer == source || mixer->GetBool (kPropRemoteMonitorController) == 0)
            continue;

        if (property == kPropAltMonSelection)
        {
            mixer->Set (property, value, flags | kForward);
        }
        else if (property == kPropAltMonEnabled)
        {
            const auto isThatAltMonitor = [=] (CMxOutput& output)
            { return output.SupportsAltMonEnabled() == altMonitor; };
            if (auto* output = FindOutput (*mixer, isThatAltMonitor))
                output->Set (property, value, flags | kForwardUntracked);
        }
        else if (property == kPropCRPGABypass)
        {
            for (auto* output : TypedChildren<CMxOutput> (*mixer, kOutput))
                if (IsMonitor (*output))
                    output->Set (property, value, flags | kForward);
        }
        else if (auto* monitor = FindOutput (*mixer, IsMonitor))
        {
            monitor->Set (property, value, flags | kForwardUntracked);
        }
    }

    if (property == kPropAltMonEnabled)
        for (auto* mixer : MixersInStorageOrder())
            mixer->UpdateActiveStates();
}

void CMxRoot::NotifyExpanderMixers (Property property, const PropValue& value, unsigned flags, int synchOut)
{
    if (property != kPropMixInSource)
        return;

    const auto isThatOutput = [=] (CMxOutput& output) { return output.GetInt (kPropSynchOut) == synchOut; };
    const auto* master = MixerAt (0);
    for (auto* mixer : MixersByPosition())
        if (mixer != master)
            if (auto* output = FindOutput (*mixer, isThatOutput))
                output->Set (property, value, flags | kForward);
}

//======================================================================================================================
Status CMxRoot::SetOverridingApp (const juce::String& appName)
{
    // Without a copy of the user's session nobody takes the mixer over.
    if (appName.isNotEmpty() && ! overriddenSession->Save())
        return DMixer::kStatusRefused;

    if (! overridingApp->Set (appName))
        return DMixer::kStatusStoredDifferently;

    if (appName.isEmpty())
    {
        overriddenSession->Restore();
        SetBool (kPropRemoteSolo, false);
    }
    TellHeaderPluginOfOverride (appName.isNotEmpty());

    routes->OverridingAppHasChanged();
    return DMixer::kStatusOk;
}

bool CMxRoot::IsOverridden() const { return overridingApp->IsActive(); }

void CMxRoot::EndOverridingApp()
{
    if (overridingApp->IsActive())
        SetString (kPropOverridingApp, {});
}

void CMxRoot::TellHeaderPluginOfOverride (bool active)
{
    constexpr int kOverridden = 527;
    if (auto* plugIn = DMixer::GetDummyPlugin())
        plugIn->vendorSpecific (kOverridden, active ? 1 : 0, nullptr, 0.0f);
}

//======================================================================================================================
void CMxRoot::DisableAltMons()
{
    const StValidateFlexRoutes validateOnce;
    if (auto* master = MixerAt (0); master != nullptr && disabledAltMons == 0)
        master->DisableAltMons (disabledAltMons);
}

void CMxRoot::RestoreDisabledAltMons()
{
    if (DMixer::GetGlobalSettings()->GetSurroundMonitorMode() != kSurroundStereo)
        return; // it uses their outputs

    if (auto* master = MixerAt (0); master != nullptr && disabledAltMons != 0)
        master->RestoreDisabledAltMons (disabledAltMons);
}
