#include "engine/plugins/CMxPreamp.h"

#include "engine/channels/CMxInput.h"

namespace
{
constexpr const char* gainWithoutPlugIn = "gain";
}

CMxPreamp::CMxPreamp (CMxInput& input) : CMxBorrowing (kPreamp, "Preamp"), m_input (input)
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
    if (preamp->AnnounceOwnerChange (property, value))
        return true;
    auto* effect = dynamic_cast<CMxPreampEffect*> (preamp->FindChild (kEffect, 0));
    return effect != nullptr && effect->AnnounceOwnerChange (property, value);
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

std::unique_ptr<juce::UndoableAction> CMxPreamp::CreateUndoableAction (DMixer::Property property,
                                                                       const DMixer::PropValue& newValue)
{
    return m_owner.GetPropertyOwner (property) != nullptr
               ? m_input.CreateUndoableAction (m_owner.GetTranslatedProperty (property), newValue)
               : CMxBase::CreateUndoableAction (property, newValue);
}

//======================================================================================================================
CMxPreampEffect::CMxPreampEffect (CMxInput& input) : CMxBorrowing (true), m_input (input)
{
    m_owner.AddOwnerMapEntry (&input, kPropEffectInstance, kPropCustomIntegratedPreamp);
    m_owner.AddOwnerMapEntry (&input, kPropEffectName, kPropCustomIntegratedPreampName);
    m_owner.AddOwnerMapEntry (&input, kPropExists, kPropCustomIntegratedPreampExists);
    m_owner.AddOwnerMapEntry (&input, kPropPower, kPropCustomIntegratedPreampPower);
    m_owner.AddOwnerMapEntry (&input, kPropPreset, kPropCustomIntegratedPreampPreset);
}

ZTPlugInInstance* CMxPreampEffect::getAudioPluginInstance() { return m_input.GetPreampPlugIn(); }

bool CMxPreampEffect::IsWanted() { return CMxEffect::IsWanted() || m_input.HasPreampGivenUp(); }

void CMxPreampEffect::NamePreset (const juce::String& name) { m_input.NamePreampPreset (name); }

void CMxPreampEffect::AddedToParent() { PreampEffectChanged(); }

DMixer::Status CMxPreampEffect::SaveStateToXml (juce::XmlElement* element)
{
    if (! m_input.HasCustomPreamp (true))
        element->setAttribute (gainWithoutPlugIn, m_input.GetFloat (kPropGain));
    return CMxBorrowing::SaveStateToXml (element);
}

/** On its way back to here an undo has turned the knob of a plug-in that had found no room: it was the unit's own then. */
DMixer::Status CMxPreampEffect::RestoreStateFromXml (const juce::XmlElement& element)
{
    const bool hadGivenUp = m_input.HasPreampGivenUp();
    const auto status = CMxBorrowing::RestoreStateFromXml (element);
    if (hadGivenUp && element.hasAttribute (gainWithoutPlugIn))
        m_input.SetFloat (kPropGain, static_cast<float> (element.getDoubleAttribute (gainWithoutPlugIn)));
    return status;
}

void CMxPreampEffect::PreampEffectChanged()
{
    AddPluginControls();
    ListenTo (getAudioPluginInstance());
}

DMixer::Status CMxPreampEffect::SetProperty (DMixer::Property property, const DMixer::PropValue& value,
                                             unsigned flags)
{
    const auto status = CMxBorrowing::SetProperty (property, value, flags);
    if (property != kPropEffectInstance)
        ParametersChanged();
    return status;
}
