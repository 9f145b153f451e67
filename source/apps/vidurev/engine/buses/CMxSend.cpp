#include "engine/buses/CMxSend.h"

CMxSend::CMxSend (const juce::String& sendName, const juce::String& identifier, CMxBase& channel,
                  const Properties& properties)
    : CMxBase (kSend, sendName)
{
    idText = identifier;
    m_owner.AddOwnerMapEntry (&channel, kPropBypass, properties.bypass);
    m_owner.AddOwnerMapEntry (&channel, kPropGain, properties.gain);
    m_owner.AddOwnerMapEntry (&channel, kPropGainTapered, properties.gainTapered);
    m_owner.AddOwnerMapEntry (&channel, kPropPan, properties.pan);
    m_owner.AddOwnerMapEntry (&channel, kPropPostFaderOverride, properties.postFaderOverride);
}

void CMxSend::AnnounceChange (CMxBase& channel, DMixer::Property property, const DMixer::PropValue& value)
{
    for (auto* child : channel.ChildrenOfType (kSend))
        if (auto* send = dynamic_cast<CMxSend*> (child);
            send != nullptr && send->m_owner.IsTranslatedProperty (property))
        {
            send->CallPropertyChangeCallbacks (send->m_owner.TranslateProperty (property), value);
            return;
        }
}

void CMxSend::GetExportedProperties (std::set<DMixer::Property>& properties)
{
    CMxBase::GetExportedProperties (properties);
    m_owner.GetOwnerExportedProperties (properties);
}

DMixer::Status CMxSend::GetProperty (DMixer::Property property, DMixer::PropValue& value)
{
    auto* channel = m_owner.GetPropertyOwner (property);
    return channel != nullptr ? channel->Get (m_owner.GetTranslatedProperty (property), value)
                              : CMxBase::GetProperty (property, value);
}

DMixer::Status CMxSend::GetPropertyDefault (DMixer::Property property, DMixer::PropValue& value)
{
    auto* channel = m_owner.GetPropertyOwner (property);
    return channel != nullptr ? channel->GetDefault (m_owner.GetTranslatedProperty (property), value)
                              : CMxBase::GetPropertyDefault (property, value);
}

DMixer::Status CMxSend::GetPropertyInfo (DMixer::Property property, DMixer::PropValue& value)
{
    auto* channel = m_owner.GetPropertyOwner (property);
    return channel != nullptr ? channel->GetInfo (m_owner.GetTranslatedProperty (property), value)
                              : CMxBase::GetPropertyInfo (property, value);
}

DMixer::Status CMxSend::SetProperty (DMixer::Property property, const DMixer::PropValue& value,
                                     unsigned flags)
{
    return m_owner.GetPropertyOwner (property) != nullptr ? m_owner.SetOnOwner (property, value, flags)
                                                          : CMxBase::SetProperty (property, value, flags);
}
