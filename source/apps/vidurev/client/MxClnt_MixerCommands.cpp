/*
 * Turns requests to the mixer into root commands for the mixer client, and keeps the lists and
 * flags that follow from the mixer's values. Undo and redo steps wait in stepsToTake and are taken
 * one at a time, the next one when the client has caught up with the last. The cue map, surround
 * list, talkback channel and flex routing flags are derived state: they are worked out afresh from
 * the current values, and the Changed methods at the end set this off. Setting a route name
 * renames other routes of the area that bear it, regardless of case.
 */
#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"

void MxClnt_Mixer::ClearSolos() { GetMixerClient()->PostRootCommand ("ClearSolos", {}); }
void MxClnt_Mixer::ClearAllClips() { GetMixerClient()->PostRootCommand ("ClearClips", {}); }

bool MxClnt_Mixer::EnableClearSolos()
{
    for (int input = 0; input < GetNumInputs(); ++input)
        if (GetSolo (input))
            return true;

    return false;
}

void MxClnt_Mixer::ClearClips (EChannelArea area, int channel, int, bool all)
{
    if (all)
        return ClearAllClips();

    const auto post = [this] (const String& path) {
        GetMixerClient()->PostRootCommand ("ClearClips", { { "path", path } });
    };

    // The input gain area is treated as the input itself; any other goes by its owner area. Areas
    // that end up at none of the three cases post nothing.
    switch (area == kAreaInputGain ? kAreaInput : GetOwnerArea (area))
    {
        case kAreaInput:
            return post (GetMixerPaths()->GetInputPath (channel));
        case kAreaOutput:
            return post (GetMixerPaths()->GetOutputPath (channel));
        case kAreaAux:
            return post (GetMixerPaths()->GetAuxPath (channel));
        default:
            return;
    }
}

void MxClnt_Mixer::CopyToSends (int send)
{
    GetMixerClient()->PostRootCommand ("CopyToSends", { { "send", send } });
}

void MxClnt_Mixer::IdentifyDevice (int device)
{
    if (IsDeviceOnline (device))
        GetMixerClient()->PostRootCommand ("Identify",
                                           { { "path", GetMixerPaths()->GetDevicePath (device) } });
}

void MxClnt_Mixer::DeleteDevice (int device)
{
    if (! IsDeviceOnline (device))
        GetMixerClient()->PostRootCommand ("RemoveDevice",
                                           { { "path", GetMixerPaths()->GetDevicePath (device) } });
}

void MxClnt_Mixer::NewSession() { GetMixerClient()->PostRootCommand ("NewSession", {}); }
void MxClnt_Mixer::OpenSession() { GetMixerClient()->PostRootCommand ("OpenSession", {}); }
void MxClnt_Mixer::SaveSession() { GetMixerClient()->PostRootCommand ("SaveSession", {}); }
void MxClnt_Mixer::SaveSessionAs() { GetMixerClient()->PostRootCommand ("SaveSessionAs", {}); }

void MxClnt_Mixer::SetAllRecordPreEffects (EChannelArea area, bool on)
{
    SetUndoRecording (true);
    MxClnt_ChannelData::SetAllRecordPreEffects (area, on);
    SetUndoRecording (false);
}

void MxClnt_Mixer::goThroughHistory (bool back)
{
    // Steps asked for while another is under way just join the queue; a length of 1 means that
    // nothing was under way. Three quick calls give lengths 1, 2 and 3, so the first starts the
    // chain and takeStep works off the rest.
    stepsToTake.push_back (back);
    if (stepsToTake.size() == 1)
        askForHistory ([this] { takeStep(); });
}

/** A connection that has gone has taken the steps with it, and answers may still come. */
void MxClnt_Mixer::takeStep()
{
    if (stepsToTake.empty())
        return;
    // The step stays at the front until its answer has come. Taking it off now could empty the
    // queue, and goThroughHistory would start a second chain beside this one.
    stepsToTake.front() ? MxClnt_Presets::Undo() : MxClnt_Presets::Redo();
    askForHistory (
        [this]
        {
            if (stepsToTake.empty())
                return;
            // Only now is the step done. onHistoryMoved waits for the last one, so a run of steps
            // ends in one call.
            stepsToTake.pop_front();
            if (! stepsToTake.empty())
                takeStep();
            else if (onHistoryMoved != nullptr)
                onHistoryMoved();
        });
}

void MxClnt_Mixer::ParseUndoRedoEnable (const juce::var& list)
{
    // The base class goes first, so that the two flags tested below hold the new state. While
    // steps are being taken, takeStep makes the call itself once they are done.
    MxClnt_SystemData::ParseUndoRedoEnable (list);
    // What a hand has done can always be undone, except when the mixer has just forgotten it.
    if (! undoAvailable.Get() && ! redoAvailable.Get() && ! IsGoingThroughHistory() && onHistoryMoved != nullptr)
        onHistoryMoved();
}

/** With the answer comes all that has changed before it. */
void MxClnt_Mixer::askForHistory (std::function<void()> thenCall)
{
    // The request must go out before the callback is handed over, so that catching up covers its
    // answer.
    GetMixerClient()->GetUndoRedoEnable();
    // If the client doesn't take the callback, nothing would remove the front step, and with a
    // queue that is never empty later calls could not start. Clearing it lets the next step begin
    // at length 1.
    if (! GetMixerClient()->callWhenCaughtUp (std::move (thenCall)))
        stepsToTake.clear();
}

//======================================================================================================================

void MxClnt_Mixer::SaveRoutesAsPreset (const String& name)
{
    if (name.isNotEmpty())
        GetMixerClient()->PostRootCommand ("SaveIOMapPreset", { { "ioPresetName", name } });
}

void MxClnt_Mixer::DeleteRoutePreset (const String& name)
{
    if (name.isEmpty())
        return;

    GetMixerClient()->PostRootCommand ("DeleteIOMapPreset", { { "ioPresetName", name } });
    GetMixerClient()->GetRoutePresets();
}

void MxClnt_Mixer::RenameRoutePreset (const String& from, const String& to)
{
    if (from.isEmpty() || to.isEmpty())
        return;

    GetMixerClient()->PostRootCommand ("RenameIOMapPreset", { { "origPreset", from }, { "newPreset", to } });
    GetMixerClient()->GetRoutePresets();
}

void MxClnt_Mixer::ImportRoutePreset()
{
    GetMixerClient()->PostRootCommand ("Import", { { "type", "IOMapPreset" } });
}

void MxClnt_Mixer::ExportRoutePreset()
{
    GetMixerClient()->PostRootCommand ("Export", { { "type", "IOMapPreset" } });
}

//======================================================================================================================

void MxClnt_Mixer::SetRouteName (EChannelArea area, int route, const String& name)
{
    // An empty name falls back to the default. The other routes give way first, and the base class
    // is then called directly, so the name is stored without a second round of adjusting.
    const auto newName = name.isNotEmpty() ? name : GetDefaultRouteName (area, route);
    AdjustOtherRouteNames (area, route, newName);
    MxClnt_SystemData::SetRouteName (area, route, newName);
}

juce::String MxClnt_Mixer::GetDefaultRouteName (EChannelArea area, int route)
{
    // Looks for the device's own route with the same index and type and borrows its name. Without
    // a known device or a match the name is "None".
    const auto device = GetDeviceIndexFromHwID (GetRouteHwID (area, route));

    if (device >= 0)
        for (int i = 0; i < GetMixerPaths()->GetNumDeviceRoutes (device, area); ++i)
            if (GetDeviceRouteIndex (device, area, i) == GetRouteIndex (area, route)
                && GetDeviceRouteType (device, area, i) == GetRouteType (area, route))
                return GetDeviceRouteName (device, area, i);

    return "None";
}

bool MxClnt_Mixer::RouteNameExists (EChannelArea area, int skip, const String& name)
{
    for (int route = 0; route < GetMixerPaths()->GetNumRoutes (area); ++route)
        if (route != skip && GetRouteName (area, route).toUpperCase() == name.toUpperCase())
            return true;

    return false;
}

void MxClnt_Mixer::AdjustOtherRouteNames (EChannelArea area, int route, const String& name)
{
    for (int other = 0; other < GetMixerPaths()->GetNumRoutes (area); ++other)
    {
        const auto otherName = GetRouteName (area, other);

        if (other == route || otherName.toUpperCase() != name.toUpperCase())
            continue;

        String numbered;

        // The first pass builds the name with (2), and the number rises while that one is taken:
        // with "Line (2)" already there, another "Line" becomes "Line (3)". The route that is
        // getting the name is left out of the test, since its present name is about to go.
        for (int number = 2; numbered.isEmpty() || RouteNameExists (area, route, numbered); ++number)
            numbered = otherName + " (" + String (number) + ")";

        ValueChanged (kValueRouteNameIndirectly, ZTClnt_Channel (area, other));
        MxClnt_SystemData::SetRouteName (area, other, numbered);
    }
}

void MxClnt_Mixer::ClearRoute (EChannelArea area, int route)
{
    const MxClnt_StRecordUndo oneStep (*this);
    SetRouteHwID (area, route, 0);
    SetRouteType (area, route, "None");
    SetRouteIndex (area, route, 0);
    SetRouteName (area, route, "None");
}

void MxClnt_Mixer::ClearMatchingRoutes (EChannelArea area, int skip, long long hwID, const String& type,
                                        int index)
{
    for (int route = 0; route < GetMixerPaths()->GetNumRoutes (area); ++route)
        if (route != skip && GetRouteHwID (area, route) == hwID && GetRouteIndex (area, route) == index
            && GetRouteType (area, route) == type)
            ClearRoute (area, route);
}

//======================================================================================================================

namespace
{
EChannelArea getSendArea (EChannelArea area, int send)
{
    if (area == kAreaInput)
        return GetInputSendArea (send);

    return area == kAreaAux ? GetAuxSendArea (send) : area;
}
} // namespace

bool MxClnt_Mixer::IsSendActive (EChannelArea area, int, int send)
{
    // The send is looked up at channel 0 of its own area, so the answer is the same for each
    // channel.
    const auto bus = GetChannelID (getSendArea (area, send), 0);
    // IDs count from 1, indices from 0: "cue2" gives cue 1. An ID without a number gives -1, which
    // IsCueActive answers with false.
    const auto index = bus.getTrailingIntValue() - 1;

    if (bus.startsWith ("cue"))
        return IsCueActive (index);

    return ! bus.startsWith ("aux") || IsActive (kAreaAux, index);
}

bool MxClnt_Mixer::IsSendAux (EChannelArea area, int, int send)
{
    return GetChannelID (area == kAreaAux ? GetAuxSendArea (send) : GetInputSendArea (send), 0)
        .startsWith ("aux");
}

int MxClnt_Mixer::GetNumActiveSends (EChannelArea area, int channel)
{
    return GetNumActiveAuxSends (area, channel) + GetNumActiveCueSends (area, channel);
}

int MxClnt_Mixer::GetNumActiveAuxSends (EChannelArea area, int channel)
{
    int count = 0;

    for (int send = 0; send < GetNumSends (area, channel); ++send)
        count += IsSendActive (area, channel, send) && IsSendAux (area, channel, send) ? 1 : 0;

    return count;
}

int MxClnt_Mixer::GetNumActiveCueSends (EChannelArea area, int channel)
{
    int count = 0;

    // Whatever is not an aux counts as a cue here, so the two counts add up to all active sends.
    for (int send = 0; send < GetNumSends (area, channel); ++send)
        count += IsSendActive (area, channel, send) && ! IsSendAux (area, channel, send) ? 1 : 0;

    return count;
}

//======================================================================================================================

void MxClnt_Mixer::CreateCueToOutputMap()
{
    // The position in cueOutputs is the cue number. If outputs 4 and 6 of device 0 qualify, cue 1
    // is output 6, and OutputToCue (6) gives 1.
    cueOutputs.clear();

    for (int output = 0; output < GetNumOutputs(); ++output)
        if (SupportsMixInSource (output) && GetIOType (kAreaOutput, output).equalsIgnoreCase ("CUE")
            && GetMixerPaths()->GetDeviceForOutput (output) == 0)
            cueOutputs.push_back (output);
}

int MxClnt_Mixer::CueToOutput (int cue) const
{
    return juce::isPositiveAndBelow (cue, GetNumCueOutputs()) ? cueOutputs[size_t (cue)] : -1;
}

int MxClnt_Mixer::OutputToCue (int output) const
{
    const auto found = std::find (cueOutputs.begin(), cueOutputs.end(), output);
    return found != cueOutputs.end() ? static_cast<int> (found - cueOutputs.begin()) : -1;
}

bool MxClnt_Mixer::IsCueActive (int cue)
{
    const auto output = CueToOutput (cue);
    return output >= 0 && IsActive (kAreaOutput, output);
}

bool MxClnt_Mixer::IsCueSetToMonitor (int cue)
{
    const auto output = CueToOutput (cue);
    return output >= 0 && GetMixInSource (output) == "mon";
}

//======================================================================================================================

std::vector<int> MxClnt_Mixer::getAltOutputs()
{
    // The order matters: the methods below take entries 2 * pair and 2 * pair + 1 as one pair.
    std::vector<int> outputs;

    for (int output = 0; output < GetNumOutputs(); ++output)
        if (SupportsAltMon (output) && GetMixerPaths()->GetDeviceForOutput (output) == 0)
            outputs.push_back (output);

    return outputs;
}

int MxClnt_Mixer::GetNumAltMons()
{
    if (ControlRoomPGABypass (monitorOutputChannel.Get()))
        return 0;

    int channels = 0;

    // A stereo output counts as two channels, and the division drops an odd one: one stereo and
    // one mono output make 3 channels and 1 pair.
    for (const auto output : getAltOutputs())
        channels += IsStereo (kAreaOutput, output) ? 2 : 1;

    return channels / 2;
}

void MxClnt_Mixer::SetNumAltMons (int count)
{
    const auto outputs = getAltOutputs();
    // The count is in pairs, the list in single outputs. With six outputs and a count of 2,
    // entries 5 and 4 go off, then 0 to 3 go on. A negative count switches all off.
    const auto numOn = juce::jlimit (0, static_cast<int> (outputs.size()), 2 * count);

    // switched off from the top, so that at no time a pair is missing in the middle
    for (auto i = static_cast<int> (outputs.size()); --i >= numOn;)
        SetAltMonEnabled (outputs[size_t (i)], false);

    for (int i = 0; i < numOn; ++i)
        SetAltMonEnabled (outputs[size_t (i)], true);
}

bool MxClnt_Mixer::IsAltEnabled (int pair)
{
    const auto outputs = getAltOutputs();
    return juce::isPositiveAndBelow (2 * pair, static_cast<int> (outputs.size()))
           && GetAltMonEnabled (outputs[size_t (2 * pair)]);
}

float MxClnt_Mixer::GetAltTrim (int pair)
{
    const auto outputs = getAltOutputs();
    return juce::isPositiveAndBelow (2 * pair, static_cast<int> (outputs.size()))
               ? GetAltMonTrim (outputs[size_t (2 * pair)])
               : 0.0f;
}

void MxClnt_Mixer::SetAltTrim (int pair, float trim)
{
    const auto outputs = getAltOutputs();

    // Each output is tested on its own, since an odd number of them leaves a pair with one: of
    // three, pair 1 is entry 2 alone.
    for (const auto i : { 2 * pair, 2 * pair + 1 })
        if (juce::isPositiveAndBelow (i, static_cast<int> (outputs.size())))
            SetAltMonTrim (outputs[size_t (i)], trim);
}

void MxClnt_Mixer::SetDefaultAltTrim (int pair)
{
    const auto outputs = getAltOutputs();

    for (const auto i : { 2 * pair, 2 * pair + 1 })
        if (juce::isPositiveAndBelow (i, static_cast<int> (outputs.size())))
            SetDefaultAltMonTrim (outputs[size_t (i)]);
}

//======================================================================================================================

void MxClnt_Mixer::UpdateSurroundChannelsList()
{
    // Emptied first, so it stays empty when device 0 lacks the surround mode. Two passes follow,
    // with the order kept inside each: enabled outputs 0, 2 and 3, of which 2 is a monitor, give
    // 2, 0, 3.
    surroundChannels.clear();

    if (! SupportsSurroundMonitorMode (0))
        return;

    // the monitor outputs come first
    for (const auto wantsMonitors : { true, false })
        for (int output = 0; output < GetNumOutputs(); ++output)
            if (GetSurroundOutputEnabled (output)
                && GetIOType (kAreaOutput, output).startsWithIgnoreCase ("MONITOR") == wantsMonitors)
                surroundChannels.push_back (output);
}

void MxClnt_Mixer::UpdateTalkback()
{
    // The lowest input that has talkback on and belongs to the master device wins, and the loop
    // ends there. With none, the channel stays -1 and the mixer has no talkback.
    int channel = -1;

    for (int input = 0; channel < 0 && input < GetNumInputs(); ++input)
        if (GetTalkbackEnabled (input) && GetMixerPaths()->GetDeviceForInput (input) == talkbackMaster.Get())
            channel = input;

    SetTalkbackChannel (channel);
    SetHasTalkback (channel >= 0);
}

void MxClnt_Mixer::UpdateInputsHaveFlexRouting()
{
    const auto someHave = [this] (EChannelArea area, int count)
    {
        for (int channel = 0; channel < count; ++channel)
            if (SupportsFlexRouting (area, channel) && IsFlexRouteEnabled (area, channel))
                return true;

        return false;
    };

    inputsHaveFlexRouting.Set (someHave (kAreaInput, GetNumInputs()), true);
    auxesHaveFlexRouting.Set (someHave (kAreaAux, GetNumAuxes()), true);
}

//======================================================================================================================

void MxClnt_Mixer::FlexRouteChanged (EChannelArea area, int channel)
{
    if (arePossibleValuesChanging())
        return;

    GetMixerClient()->GetFlexRouteValues (area, channel);

    if (area == kAreaInput || area == kAreaAux)
        UpdateInputsHaveFlexRouting();
}

void MxClnt_Mixer::IOTypeChanged (EChannelArea area, int channel)
{
    if (area == kAreaOutput && GetIOType (area, channel).equalsIgnoreCase ("CUE"))
        CreateCueToOutputMap();
}

void MxClnt_Mixer::StereoChannelChanged (EChannelArea area, int channel)
{
    if (area == kAreaOutput && SupportsAltMon (channel))
        ValueChanged (kValueAltMonTrim, channel);
}

// The map holds outputs of device 0 alone, so it depends on which device an output belongs to.
void MxClnt_Mixer::DeviceListChanged() { CreateCueToOutputMap(); }
// UpdateTalkback looks at both the enabled inputs and the master device, so a change in either
// runs it again.
void MxClnt_Mixer::TalkbackEnabledChanged() { UpdateTalkback(); }
void MxClnt_Mixer::TalkbackMasterDeviceChanged() { UpdateTalkback(); }
void MxClnt_Mixer::SurroundOutputEnabledChanged() { UpdateSurroundChannelsList(); }
