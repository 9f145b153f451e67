#include "engine/buses/CMxSend.h"

CMxSend::CMxSend (const juce::String& sendName, const juce::String& identifier, CMxBase& channel,
                  const Properties& properties)
    : CMxBorrowing (kSend, sendName)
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
            send != nullptr && send->AnnounceOwnerChange (property, value))
            return;
}

void CMxSend::GetExportedProperties (std::set<DMixer::Property>& properties)
{
    CMxBase::GetExportedProperties (properties);
    m_owner.GetOwnerExportedProperties (properties);
}
