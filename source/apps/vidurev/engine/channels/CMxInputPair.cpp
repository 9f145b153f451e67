// Two inputs that are linked: one thing with two microphones. Whose a property is then says Field::whose.

#include "engine/channels/CMxInput.h"
#include "engine/channels/MixOnItsWay.h"
#include "engine/channels/PreampModel.h"
#include "engine/channels/St48VPower.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/CMxUndoableProperty.h"
#include "engine/model/StSuspendHardwareUpdates.h"
#include "engine/plugins/CMxEffect.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/topology/MixerTypeBase.h"

using namespace DMixer;

namespace
{
/** Linking and unlinking reset much of a pair, so one that is as wanted already is left alone. */
bool IsThisInputToBeLinkedOrNot (CMxInput& input, int link)
{
    return (input.GetHardwareChannel() & 1) == 0 && input.IsStereo() != (link != 0);
}
} // namespace

Status CMxInput::SetStereo (const PropValue& value, unsigned flags)
{
    const bool link = value.GetBool();
    bool isRight = false;
    auto* partner = GetStereoPartner (&isRight);
    isRight = isRight && partner != nullptr;
    if (link && (m_ioType == kIOTalkbackMic || (partner != nullptr && partner->m_ioType == kIOTalkbackMic)))
        return kStatusSilentlyRefused;

    // The unit would take the pair apart at once, and the other microphone's settings would be lost. Only what the unit
    // itself says is taken as it is.
    if (link && ! CanBeLinked() && ! IsInTimerCallbackForProperty (kPropStereo))
        return kStatusSilentlyRefused;

    if (isRight && partner->IsStereo() != link)
    {
        partner->Set (kPropStereo, value, flags); // it links both channels or takes them apart
        return kStatusStoredDifferently;
    }
    if (isRight && link)
    {
        if (! IsStereo())
            JoinPair (*partner);
        return kStatusOk;
    }

    if (link != IsStereo() || (flags & kSetOthersToo) == 0)
        ChangeStereo (link, isRight ? nullptr : partner);
    Gang (kPropStereo, value, flags, 0, IsThisInputToBeLinkedOrNot, link);
    return kStatusOk;
}

bool CMxInput::CanBeLinked() { return ! HasPropertyState (kPropStereo) || GetPropertyState (kPropStereo); }

void CMxInput::ChangeStereo (bool link, CMxInput* right)
{
    const MixOnItsWay::StTogether fallFirst;
    const bool bothHavePower = m_48V != 0 && right != nullptr && right->m_48V != 0;
    const bool pairChanges = right != nullptr && right->IsStereo() != link;
    if (pairChanges)
        for (const auto* microphone : { this, right })
            St48VPower::wasChanged (*microphone);

    SwitchStereo (link);
    m_pairedSince = CMxUndoableProperty::GetNumRecords();
    if (pairChanges && link)
        right->BecomeRightChannel();
    if (pairChanges && ! link)
        right->SwitchStereo (false);

    for (const auto& send : kChannelSends)
        SetFloat (send.pan, 0, kSetUnchanged);
    if (! link)
        UpdateHardwareState (kPropStereo);
    SetFloat (kPropCRPanPosition2, link ? 1 : 0, kSetUnchanged);
    SetFloat (kPropCRPanPosition, link ? -1 : 0, kSetUnchanged);
    if (! link)
        SetInt (kPropOutputDestination, m_outputDestination, kSetUnchanged);

    if (pairChanges && link)
        LinkPartner (*right, bothHavePower);
    if (pairChanges && ! link)
        ResetPartner (*right);

    StartPlugins();
    StereoHasChanged();
    if (pairChanges)
    {
        right->DoPropertyChangeCallbacks (kPropStereo);
        right->StereoHasChanged();
    }
    if (auto* root = GetRoot())
        root->RequestLatencyUpdate();
}

void CMxInput::SwitchStereo (bool link)
{
    {
        const StSuppressChainChanged quiet (*this);
        SetBool (kPropLLMDiskEnabled, false);
    }
    m_stereo = link;
    PluginSuspendGraph();
    PluginSetChannels (link ? 2 : 1);
}

void CMxInput::StartPlugins()
{
    AllocateHeaderPlugin (false);
    if (! PluginGraphIsRunning())
        PluginResumeGraph();
}

void CMxInput::StereoHasChanged()
{
    DoPropertyChangeCallbacks (IsStereo() ? kPropStereoName : kPropName);
    UpdateActiveState();
    UpdatePropertyStates();
}

void CMxInput::BecomeRightChannel()
{
    SetBool (kPropSolo, false); // while it still counts
    SetBool (kPropSoloSafe, false);
    ClearMeters(); // its levels are the pair's from now on
    {
        const StSuppressChainChanged quiet (*this);
        DeallocateAllPlugins (true);
    }
    PluginChainChanged();
    SwitchStereo (true);
    m_preampModel->becomesRight();
}

void CMxInput::JoinPair (CMxInput& left)
{
    BecomeRightChannel();
    left.LeadRight (*this);
    if (left.m_48V != 0)
        left.SetBool (kProp48VEnable, true, kSetUnchanged); // looks at both microphones now
    StereoHasChanged();
}

void CMxInput::LinkPartner (CMxInput& right, bool bothHavePower)
{
    auto* mixer = GetMixer();
    if (mixer != nullptr && ! ZTK2Models::IsRackSystem (mixer->GetInt (kPropMixerTypeId)))
    {
        SetInt (kPropOutputDestination, -1);
        SetBool (kPropDirectOutputMonitorMixEnable, true);
    }
    LeadRight (right);

    if (SupportsPreamp())
        SetBool (kProp48VEnable, bothHavePower, kSetUnchanged); // a link must not power a ribbon microphone
    PushPreamp();
    PushMix();
    PushOutputDestination(); // which tells the unit of the pair
    right.AnnouncePair();
}

void CMxInput::LeadRight (CMxInput& right)
{
    ForEachProperty (Field::ofBoth, [&] (Property property, const PropValue&)
                     { right.Set (property, PropValue::FromInt (GetOfRight (property))); });
}

void CMxInput::ResetPartner (CMxInput& right)
{
    right.StartPlugins();
    {
        const StSuspendHardwareUpdates sentTogether (right);
        auto* topology = GetTopology();
        if (right.SupportsPreamp())
        {
            right.SetInt (kPropIOType, kIOMic);
            right.Set (kPropPad, {}, kSetDefault);
        }
        else if (topology != nullptr && topology->InputPadsArePaired (this))
        {
            right.SetBool (kPropPad, GetPad());
        }

        for (int i = 0; i < kPropertyCount; ++i)
        {
            const auto property = static_cast<Property> (i);
            const auto& field = FindField (property);
            PropValue standard;
            if (field.Is (Field::resetAlone) && right.Has (field)
                && right.GetDefault (property, standard) == kStatusOk)
                right.Set (property, standard, kSetDefault);
        }
    }
    right.PushStateToHardware();
    right.AnnouncePair();
}

void CMxInput::AnnouncePair()
{
    ForEachProperty (Field::ofPair, [this] (Property property, const PropValue& value)
                     { CallPropertyChangeCallbacks (property, value); });
    for (auto* insert : TypedChildren<CMxEffect> (*this, kEffect))
        insert->AnnouncePlugIn();
}

template <typename Function>
void CMxInput::ForEachProperty (Field::Whose whose, Function&& function)
{
    for (int i = 0; i < kPropertyCount; ++i)
    {
        const auto property = static_cast<Property> (i);
        PropValue value;
        if (FindField (property).whose == whose && Get (property, value) == kStatusOk)
            function (property, value);
    }
}
