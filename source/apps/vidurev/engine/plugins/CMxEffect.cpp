#include "engine/plugins/CMxEffect.h"

#include "device-info/CZTK2Info.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/St48VPower.h"
#include "engine/channels/TypedChildren.h"
#include "engine/commands/CMxAssignInsert.h"
#include "engine/commands/CMxAssignPreset.h"
#include "engine/commands/CMxUndoManager.h"
#include "engine/model/CMxPathConverter.h"
#include "engine/model/SessionUpgrade.h"
#include "engine/model/StCollectChildChanges.h"
#include "engine/model/StPellaneXMLMode.h"
#include "engine/plugins/CMxParameter.h"
#include "engine/plugins/CMxPlugIn.h"
#include "engine/plugins/CMxPluginHelper.h"
#include "engine/plugins/KeptPlaces.h"
#include "engine/plugins/StEffectLoader.h"
#include "engine/plugins/VendorRequests.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/services/MixerPluginManager.h"
#include "shared/ZTPlugInFiles.h"

namespace
{
constexpr const char* pluginTag = "insert_effect";
constexpr DMixer::Property shownProperties[] = { kPropEffectName, kPropPower, kPropExists, kPropPreset };

void requestLatencyUpdate()
{
    if (auto* root = DMixer::GetRoot())
        root->RequestLatencyUpdate();
}

void requestDelayCompCheck()
{
    if (auto* root = DMixer::GetRoot())
        root->RequestDelayCompCheck();
}
} // namespace

CMxEffect::CMxEffect (bool writtenToXml) : CMxBase (kEffect, "Effect"), m_writtenToXml (writtenToXml)
{
    requestLatencyUpdate();
}

CMxEffect::~CMxEffect() { ListenTo (nullptr); }

void CMxEffect::ListenTo (ZTPlugInInstance* instance)
{
    if (auto* before = ZTPlugInInstance::FromNumber (m_listeningTo))
        before->removeListener (this);
    m_listeningTo = instance != nullptr ? instance->GetNumber() : 0;
    if (instance != nullptr)
        instance->addListener (this);
}

DMixer::CMxObject* CMxEffect::GetChannel()
{
    auto* input = ParentOfType (kInput);
    return input != nullptr ? input : ParentOfType (kAuxBus);
}

CMxPluginHelper* CMxEffect::getPluginHelper() { return dynamic_cast<CMxPluginHelper*> (GetChannel()); }

//======================================================================================================================
bool CMxEffect::IsShown (DMixer::Property property)
{
    return std::find (std::begin (shownProperties), std::end (shownProperties), property)
           != std::end (shownProperties);
}

void CMxEffect::AnnouncePlugIn()
{
    for (auto property : shownProperties)
        DoPropertyChangeCallbacks (property);
}

CMxEffect* CMxEffect::GetInsertOfPair()
{
    auto* input = isPreamp() ? nullptr : dynamic_cast<CMxInput*> (ParentOfType (kInput));
    return input != nullptr && input->IsLinkedRightChannel() ? static_cast<CMxEffect*> (
               input->GetSpeaker().FindChild (kEffect, (unsigned) GetRelativeIndex()))
                                                             : nullptr;
}

CMxEffect* CMxEffect::GetInsertAtRight()
{
    auto* input = isPreamp() ? nullptr : dynamic_cast<CMxInput*> (ParentOfType (kInput));
    auto* right = input != nullptr ? input->GetLinkedRightChannel() : nullptr;
    return right != nullptr
               ? static_cast<CMxEffect*> (right->FindChild (kEffect, (unsigned) GetRelativeIndex()))
               : nullptr;
}

void CMxEffect::CallPropertyChangeCallbacks (DMixer::Property property, const DMixer::PropValue& value)
{
    CMxBase::CallPropertyChangeCallbacks (property, value);
    if (auto* shown = IsShown (property) ? GetInsertAtRight() : nullptr)
        shown->CallPropertyChangeCallbacks (property, value);
}

DMixer::Status CMxEffect::GetProperty (DMixer::Property property, DMixer::PropValue& value)
{
    if (auto* own = IsShown (property) ? GetInsertOfPair() : nullptr)
        return own->GetProperty (property, value);

    switch (property)
    {
        case kPropDirty:
            value.SetBool (false);
            return DMixer::kStatusOk;
        case kPropEffectInstance:
            value.SetPointer (m_insert.instance);
            return DMixer::kStatusOk;
        case kPropEffectName:
            value.SetString (ZTPlugInFiles::RemoveDebugFromPluginName (m_insert.name));
            return DMixer::kStatusOk;
        case kPropExists:
            value.SetBool (m_insert.exists != 0);
            return DMixer::kStatusOk;
        case kPropPower:
            value.SetBool (m_insert.power != 0);
            return DMixer::kStatusOk;
        case kPropPreset:
            value.SetString (m_presetName);
            return DMixer::kStatusOk;
        case kPropLatency:
            value.SetInt (getLatency());
            return DMixer::kStatusOk;
        case kPropEffectCanPastePluginBarSettings:
            value.SetBool (m_canPastePluginBarSettings);
            return DMixer::kStatusOk;
        case kPropEffectStatus:
            value.SetString (m_status);
            return DMixer::kStatusOk;
        default:
            return CMxBase::GetProperty (property, value);
    }
}

DMixer::Status CMxEffect::SetProperty (DMixer::Property property, const DMixer::PropValue& value,
                                       unsigned flags)
{
    if (auto* own = IsShown (property) ? GetInsertOfPair() : nullptr)
    {
        const auto status = own->Set (property, value, flags);
        return status == DMixer::kStatusOk ? DMixer::kStatusStoredDifferently : status;
    }

    const juce::ScopeGuard finally{ [] { requestLatencyUpdate(); } };
    switch (property)
    {
        case kPropEffectInstance:
            return SetInstanceFrom (value.GetPointer());
        case kPropEffectName:
            return SetByName (value.GetString());
        case kPropPower:
            return SetPower (value.GetBool());
        case kPropPreset:
            return LoadPreset (value.GetString());
        case kPropEffectCanPastePluginBarSettings:
            m_canPastePluginBarSettings = value.GetBool();
            return DMixer::kStatusOk;
        default:
            return CMxBase::SetProperty (property, value, flags);
    }
}

ZTPlugInInstance* CMxEffect::GetInstance()
{
    DMixer::PropValue instance;
    Get (kPropEffectInstance, instance);
    return static_cast<ZTPlugInInstance*> (instance.GetPointer());
}

DMixer::Status CMxEffect::SetInstanceFrom (const void* pointer)
{
    auto* instance = ZTPlugInInstance::FromPointer (pointer);
    auto* helper = getPluginHelper();
    if ((pointer != nullptr && instance == nullptr) || (instance != nullptr && helper == nullptr))
        return DMixer::kStatusMissingArgument;

    ListenTo (nullptr);
    m_missingPlugIn.reset();
    m_insert = {};
    m_presetName.clear();
    if (instance != nullptr)
        m_insert = { instance, instance->getName(), 0, 1 };
    if (helper != nullptr)
        helper->PluginInsert (instance, getUserInsertFXIndexBase(), true, false);

    if (instance != nullptr)
    {
        AddPluginControls();
        ListenTo (instance);
    }
    else
    {
        requestDelayCompCheck();
        RemoveAllChildren();
    }
    updatePluginBarCanPasteSettings();
    AnnouncePlugIn();
    return DMixer::kStatusOk;
}

DMixer::Status CMxEffect::SetByName (const juce::String& text)
{
    const auto plugInName = ZTPlugInFiles::TruncatePluginName (text);
    const auto answer = [this, &text]
    { return GetString (kPropEffectName) == text ? DMixer::kStatusOk : DMixer::kStatusStoredDifferently; };
    if (m_insert.instance != nullptr && plugInName == ZTPlugInFiles::TruncatePluginName (m_insert.name))
    {
        SetBool (kPropPower, true); // its settings stay
        return answer();
    }

    auto* instance = plugInName.isNotEmpty()
                         ? MixerPluginManager::getInstance().CreatePluginFromName (plugInName)
                         : nullptr;
    if (instance == nullptr && plugInName.isNotEmpty())
        return DMixer::kStatusRefused;
    m_missingPlugIn.reset();

    const auto status = Set (kPropEffectInstance, DMixer::PropValue::FromPointer (instance));
    if (status != DMixer::kStatusOk)
    {
        CMxPluginHelper::PluginDestroy (instance);
        return status;
    }
    if (instance != nullptr)
        SetBool (kPropPower, true);
    return answer();
}

DMixer::Status CMxEffect::SetPower (bool on)
{
    auto status = DMixer::kStatusOk;
    if (on && (StEffectLoader::isActive() || m_insert.instance == nullptr))
    {
        StEffectLoader::loadPowerLater (*this, true);
        on = false;
        status = DMixer::kStatusStoredDifferently;
    }
    if (on == (m_insert.power != 0))
        return status;

    m_insert.power = on ? 1 : 0;
    if (auto* helper = getPluginHelper(); helper != nullptr && m_insert.instance != nullptr)
    {
        const int slot = getUserInsertFXIndexBase();
        if (on)
        {
            helper->PluginResume (slot);
            KeptPlaces::get().switchedOn (*m_insert.instance);
        }
        else
            KeptPlaces::get().switchOff (*helper, *m_insert.instance, [=] { helper->PluginSuspend (slot); });
    }
    requestDelayCompCheck();
    return status;
}

DMixer::Status CMxEffect::LoadPreset (const juce::String& preset)
{
    auto* plugIn = getAudioPluginInstance();
    std::string data;
    if (plugIn == nullptr || ! CMxPlugIn::ReadPreset (plugIn->getName(), preset, data)
        || ! plugIn->LoadPreset (data.data(), data.size()))
        return DMixer::kStatusStoredDifferently;
    m_presetName = preset;
    ParametersChanged();
    return DMixer::kStatusOk;
}

/** Whoever names the plug-in that is there, and on, changes nothing. */
bool CMxEffect::CheckStringsForValueChange (DMixer::Property property)
{
    return (property == kPropEffectName && m_insert.power != 0)
           || CMxBase::CheckStringsForValueChange (property);
}

bool CMxEffect::TrackChanges (DMixer::Property property)
{
    switch (property)
    {
        case kPropEffectInstance:
        case kPropEffectName:
        case kPropPower:
        case kPropPreset:
            return true;
        case kPropExists:
            return false;
        default:
            return CMxBase::TrackChanges (property);
    }
}

std::unique_ptr<juce::UndoableAction> CMxEffect::CreateUndoableAction (DMixer::Property property,
                                                                       const DMixer::PropValue& newValue)
{
    if (auto* own = IsShown (property) ? GetInsertOfPair() : nullptr)
        return own->CreateUndoableAction (property, newValue);

    const auto path = CMxPathConverter::ObjectToPath (this);
    if (property == kPropEffectName)
        return std::make_unique<CMxAssignInsert> (path, newValue.GetString());
    if (property == kPropPreset)
        return std::make_unique<CMxAssignPreset> (path, newValue.GetString());
    return CMxBase::CreateUndoableAction (property, newValue);
}

//======================================================================================================================
CMxEffect::EContext CMxEffect::getEffectContext()
{
    auto* channel = GetChannel();
    if (channel == nullptr || ! GetBool (kPropPower))
        return kInactive;

    const int firstFollowing = isPreamp() ? 0 : GetRelativeIndex() + 1;
    for (int i = firstFollowing; i < channel->NumChildrenOfType (kEffect); ++i)
        if (channel->FindChild (kEffect, (unsigned) i)->GetBool (kPropPower))
            return kFollowed;
    return kLastActive;
}

int CMxEffect::getLatency()
{
    auto* plugIn = getAudioPluginInstance();
    const auto context = plugIn != nullptr ? getEffectContext() : kInactive;
    if (context == kInactive)
        return 0;

    const int delay = plugIn->GetInitialDelay();
    if (context == kFollowed)
        return delay;
    auto* info = DMixer::GetZTK2Info();
    if (info == nullptr)
        return 0;
    const int driverLatency =
        info->GetDriverLatency (plugIn->getBlockSize(), 0, (int) plugIn->getSampleRate());
    return delay >= driverLatency ? delay - driverLatency : delay;
}

void CMxEffect::updateLatency()
{
    const int latency = getLatency();
    if (std::exchange (m_toldLatency, latency) != latency)
        DoPropertyChangeCallbacks (kPropLatency);
}

void CMxEffect::updateStatus (CMxPluginHelper& row)
{
    const auto status = row.PluginStatus (getUserInsertFXIndexBase());
    if (std::exchange (m_status, status) != status)
        DoPropertyChangeCallbacks (kPropEffectStatus);
}

//======================================================================================================================
void CMxEffect::AddPluginControls()
{
    const StCollectChildChanges collect;
    RemoveAllChildren();
    auto* plugIn = getAudioPluginInstance();
    if (plugIn == nullptr)
        return;

    auto steps = MixerPluginManager::getInstance().GetParameterSteps (plugIn->getName());
    const auto& parameters = plugIn->getParameters();
    for (int i = 0; i < parameters.size(); ++i)
        AddChild (std::make_unique<CMxParameter> (*this, parameters[i]->getName (1024), i, steps[i]));
}

void CMxEffect::ParametersChanged()
{
    for (int i = 0; i < NumChildrenOfType (kParameter); ++i)
        static_cast<CMxParameter*> (FindChild (kParameter, (unsigned) i))->ParameterChanged();
}

CMxParameter* CMxEffect::FindParameter (juce::AudioProcessor* processor, int index)
{
    return processor == getAudioPluginInstance()
               ? static_cast<CMxParameter*> (FindChild (kParameter, (unsigned) index))
               : nullptr;
}

void CMxEffect::audioProcessorParameterChanged (juce::AudioProcessor* processor, int index, float)
{
    if (auto* parameter = FindParameter (processor, index))
        parameter->ParameterChanged();
}

void CMxEffect::audioProcessorChanged (juce::AudioProcessor* processor, const ChangeDetails& changed)
{
    if (processor != getAudioPluginInstance())
        return;
    if (changed.latencyChanged)
    {
        requestLatencyUpdate();
        requestDelayCompCheck();
    }
    if (changed.programChanged)
        ParametersChanged();
}

void CMxEffect::audioProcessorParameterChangeGestureBegin (juce::AudioProcessor* processor, int index)
{
    if (auto* parameter = FindParameter (processor, index))
        parameter->IncTouchCount();
}

void CMxEffect::audioProcessorParameterChangeGestureEnd (juce::AudioProcessor* processor, int index)
{
    if (auto* parameter = FindParameter (processor, index))
        parameter->DecTouchCount();
}

//======================================================================================================================
DMixer::Status CMxEffect::GetAsVar (DMixer::Property property, ZTSrv_Parameters& parameters,
                                    juce::var& result)
{
    if (property != kPropVendorSpecific)
        return DMixer::kStatusUnknownProperty;
    result = VendorRequests::Answer (getAudioPluginInstance(), parameters, result);
    return DMixer::kStatusOk;
}

void CMxEffect::PluginBarCopySettings()
{
    if (auto* plugIn = getAudioPluginInstance())
        VendorRequests::CopySettings (*plugIn);
}

namespace
{
/** Another plug-in's settings pasted over those of an insert. Made before that. */
class PasteSettingsAction : public CMxUndoableObject
{
public:
    using CMxUndoableObject::CMxUndoableObject;

    bool undo() override
    {
        pasted.emplace (path);
        return CMxUndoableObject::undo();
    }

    bool redo() override
    {
        pasted->restore();
        return true;
    }

private:
    std::optional<ObjectState> pasted;
};
} // namespace

void CMxEffect::PluginBarPasteSettings()
{
    auto* plugIn = getAudioPluginInstance();
    if (plugIn == nullptr)
        return;

    auto step = std::make_unique<PasteSettingsAction> (CMxPathConverter::ObjectToPath (this));
    {
        const St48VPower noPress; // a preamp model can switch it
        VendorRequests::PasteSettings (*plugIn);
    }
    if (auto* undo = DMixer::GetUndoManager())
        undo->AddUndoableAction (std::move (step));
}

bool CMxEffect::PluginBarCanPasteSettings()
{
    auto* plugIn = getAudioPluginInstance();
    return plugIn != nullptr && VendorRequests::CanPasteSettings (*plugIn);
}

void CMxEffect::updatePluginBarCanPasteSettings()
{
    SetBool (kPropEffectCanPastePluginBarSettings, PluginBarCanPasteSettings());
}

//======================================================================================================================
std::unique_ptr<juce::XmlElement> CMxEffect::ToXml()
{
    return m_writtenToXml || StPellaneXMLMode::Active() || IsSecondBankInUse() ? CMxBase::ToXml() : nullptr;
}

/** The inserts that older inputs lack are left out while they are empty; files number the others by their
    places, so all of them are written or none. */
bool CMxEffect::IsSecondBankInUse()
{
    auto* channel = dynamic_cast<CMxBase*> (GetChannel());
    if (channel == nullptr)
        return false;

    for (const auto* insert : TypedChildren<CMxEffect> (*channel, kEffect))
        if (! insert->m_writtenToXml && (insert->m_listeningTo != 0 || insert->m_missingPlugIn != nullptr))
            return true;
    return false;
}

DMixer::Status CMxEffect::SaveStateToXml (juce::XmlElement* element)
{
    const auto status = CMxBase::SaveStateToXml (element);
    if (GetInsertOfPair() != nullptr)
    {
        element->createNewChildElement (pluginTag)->setAttribute ("version", 1);
        return status;
    }
    if (m_missingPlugIn != nullptr)
    {
        element->addChildElement (new juce::XmlElement (*m_missingPlugIn));
        AddPropertyXmlElement (element, kPropPower, juce::String (m_missingPlugInPower ? 1 : 0));
        return status;
    }

    auto* saved = element->createNewChildElement (pluginTag);
    saved->setAttribute ("version", 1);
    CMxPluginHelper::PluginSaveStateToXml (GetInstance(), saved);
    AddPropertyXmlElement (element, kPropPower, juce::String (IsWanted() ? 1 : 0));
    return status;
}

DMixer::Status CMxEffect::RestoreStateFromXml (const juce::XmlElement& element)
{
    if (GetInsertOfPair() != nullptr)
        return DMixer::kStatusOk; // the left channel's state is the pair's
    if (auto* saved = element.getChildByName (pluginTag); saved != nullptr && getPluginHelper() != nullptr)
        RestorePlugIn (*saved, element);
    return CMxBase::RestoreStateFromXml (element);
}

void CMxEffect::RestorePlugInSettings (const juce::XmlElement& saved)
{
    if (auto* helper = getPluginHelper())
        helper->PlugInsMove();
    CMxPluginHelper::LoadStateInformation (GetInstance(), saved);
    ParametersChanged();
}

void CMxEffect::RestorePlugIn (const juce::XmlElement& saved, const juce::XmlElement& element)
{
    auto* current = GetInstance();
    const bool canStay = current != nullptr && CMxPluginHelper::CanTakeSettings (*current, saved);
    const auto savedID = saved.getChildElementAllSubText ("plugin_unique_id", {});
    if (canStay && savedID == juce::String::toHexString (current->getEffect()->uniqueID))
    {
        if (! StEffectLoader::loadSettingsLater (*this, saved))
            RestorePlugInSettings (saved);
        return;
    }

    m_missingPlugIn.reset();
    auto* restored = CMxPluginHelper::PluginRestoreStateFromXml (saved);
    if (restored != nullptr && canStay && restored->getName() == current->getName())
    {
        CMxPluginHelper::PluginDestroy (restored);
        if (! StEffectLoader::loadSettingsLater (*this, saved))
            RestorePlugInSettings (saved);
        return;
    }

    if (StEffectLoader::isActive())
    {
        if (current != nullptr)
            Set (kPropEffectInstance, DMixer::PropValue::FromPointer (nullptr));
        if (restored != nullptr)
            StEffectLoader::loadLater (*this, restored);
    }
    else
    {
        Set (kPropEffectInstance, DMixer::PropValue::FromPointer (restored));
    }

    if (restored == nullptr && saved.getNumChildElements() > 0)
    {
        auto* power = FindPropertyElement (element, kPropPower);
        m_missingPlugIn = std::make_unique<juce::XmlElement> (saved);
        m_missingPlugInPower = power != nullptr && power->getAllSubText().getIntValue() != 0;
    }
}

DMixer::Status CMxEffect::UpdateXml (juce::XmlElement& element)
{
    if (element.getIntAttribute ("version") == 1)
        while (auto* preset = FindPropertyElement (element, kPropPreset))
            element.removeChildElement (preset, true);
    return DMixer::kStatusOk;
}
