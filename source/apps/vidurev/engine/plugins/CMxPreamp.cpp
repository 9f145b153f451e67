#include "engine/plugins/CMxPreamp.h"

#include "engine/channels/CMxInput.h"

CMxPreamp::CMxPreamp (CMxInput& input) : CMxBase (kPreamp, "Preamp"), m_input (input)
{
    if (input.SupportsHiZ())
        m_owner.AddOwnerMapEntry (&input, kPropHiZ, kPropHiZ);
    for (auto property : { kPropPhaseInvert, kProp48VEnable, kPropPad, kPropLowCut, kPropGain,
                           kPropGainTapered, kPropPreampGainCustomDisplayText, kPropPreampInputKnobSteps })
        m_owner.AddOwnerMapEntry (&input, property, property);
}

bool CMxPreamp::AnnounceChange (CMxBase& channel, DMixer::Property property, const DMixer::PropValue& value)
{
    auto* preamp = dynamic_cast<CMxPreamp*> (channel.FindChild (kPreamp, 0));
    if (preamp == nullptr)
        return false;
    if (preamp->m_owner.IsTranslatedProperty (property))
    {
        preamp->CallPropertyChangeCallbacks (preamp->m_owner.TranslateProperty (property), value);
        return true;
    }
    auto* effect = dynamic_cast<CMxPreampEffect*> (preamp->FindChild (kEffect, 0));
    return effect != nullptr && effect->AnnounceInputChange (property, value);
}

void CMxPreamp::AddedToParent() { AddChild (std::make_unique<CMxPreampEffect> (m_input)); }

bool CMxPreamp::GetPropertyState (DMixer::Property property)
{
    return m_owner.IsLocalTranslatedProperty (property)
               ? m_input.GetPropertyState (m_owner.GetTranslatedProperty (property))
               : CMxBase::GetPropertyState (property);
}

bool CMxPreamp::HasPropertyState (DMixer::Property property)
{
    return m_owner.IsLocalTranslatedProperty (property)
               ? m_input.HasPropertyState (m_owner.GetTranslatedProperty (property))
               : CMxBase::HasPropertyState (property);
}

void CMxPreamp::GetExportedProperties (std::set<DMixer::Property>& properties)
{
    CMxBase::GetExportedProperties (properties);
    m_owner.GetOwnerExportedProperties (properties);
}

DMixer::Status CMxPreamp::GetProperty (DMixer::Property property, DMixer::PropValue& value)
{
    auto* input = m_owner.GetPropertyOwner (property);
    return input != nullptr ? input->Get (m_owner.GetTranslatedProperty (property), value)
                            : CMxBase::GetProperty (property, value);
}

DMixer::Status CMxPreamp::GetPropertyInfo (DMixer::Property property, DMixer::PropValue& value)
{
    auto* input = m_owner.GetPropertyOwner (property);
    return input != nullptr ? input->GetInfo (m_owner.GetTranslatedProperty (property), value)
                            : CMxBase::GetPropertyInfo (property, value);
}

DMixer::Status CMxPreamp::GetPropertyDefault (DMixer::Property property, DMixer::PropValue& value)
{
    auto* input = m_owner.GetPropertyOwner (property);
    return input != nullptr ? input->GetDefault (m_owner.GetTranslatedProperty (property), value)
                            : CMxBase::GetPropertyDefault (property, value);
}

DMixer::Status CMxPreamp::SetProperty (DMixer::Property property, const DMixer::PropValue& value,
                                       unsigned flags)
{
    return m_owner.GetPropertyOwner (property) != nullptr ? m_owner.SetOnOwner (property, value, flags)
                                                          : CMxBase::SetProperty (property, value, flags);
}

std::unique_ptr<juce::UndoableAction> CMxPreamp::CreateUndoableAction (DMixer::Property property,
                                                                       const DMixer::PropValue& newValue)
{
    return m_owner.GetPropertyOwner (property) != nullptr
               ? m_input.CreateUndoableAction (m_owner.GetTranslatedProperty (property), newValue)
               : CMxBase::CreateUndoableAction (property, newValue);
}

//======================================================================================================================
CMxPreampEffect::CMxPreampEffect (CMxInput& input) : CMxEffect (true), m_input (input)
{
    m_owner.AddOwnerMapEntry (&input, kPropEffectInstance, kPropCustomIntegratedPreamp);
    m_owner.AddOwnerMapEntry (&input, kPropEffectName, kPropCustomIntegratedPreampName);
    m_owner.AddOwnerMapEntry (&input, kPropExists, kPropCustomIntegratedPreampExists);
    m_owner.AddOwnerMapEntry (&input, kPropPower, kPropCustomIntegratedPreampPower);
    m_owner.AddOwnerMapEntry (&input, kPropPreset, kPropCustomIntegratedPreampPreset);
}

ZTPlugInInstance* CMxPreampEffect::getAudioPluginInstance() { return m_input.GetHeaderPluginInfo().instance; }

bool CMxPreampEffect::AnnounceInputChange (DMixer::Property property, const DMixer::PropValue& value)
{
    if (! m_owner.IsTranslatedProperty (property))
        return false;
    CallPropertyChangeCallbacks (m_owner.TranslateProperty (property), value);
    return true;
}

void CMxPreampEffect::AddedToParent() { PreampEffectChanged(); }

void CMxPreampEffect::PreampEffectChanged()
{
    AddPluginControls();
    ListenTo (getAudioPluginInstance());
}

DMixer::Status CMxPreampEffect::GetProperty (DMixer::Property property, DMixer::PropValue& value)
{
    auto* input = m_owner.GetPropertyOwner (property);
    return input != nullptr ? input->Get (m_owner.GetTranslatedProperty (property), value)
                            : CMxEffect::GetProperty (property, value);
}

DMixer::Status CMxPreampEffect::GetPropertyInfo (DMixer::Property property, DMixer::PropValue& value)
{
    auto* input = m_owner.GetPropertyOwner (property);
    return input != nullptr ? input->GetInfo (m_owner.GetTranslatedProperty (property), value)
                            : CMxEffect::GetPropertyInfo (property, value);
}

DMixer::Status CMxPreampEffect::SetProperty (DMixer::Property property, const DMixer::PropValue& value,
                                             unsigned flags)
{
    const auto status = m_owner.GetPropertyOwner (property) != nullptr
                            ? m_owner.SetOnOwner (property, value, flags)
                            : CMxEffect::SetProperty (property, value, flags);
    if (property != kPropEffectInstance)
        ParametersChanged();
    return status;
}
