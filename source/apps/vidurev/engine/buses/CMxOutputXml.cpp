#include "engine/buses/CMxOutput.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/Mixers.h"
#include "engine/model/SessionUpgrade.h"
#include "engine/root/DMixer.h"
#include "engine/topology/MixerTypeBase.h"

using namespace DMixer;

namespace
{
/** What cue 1 and cue 2 are called on the models that have them at sockets of their own. */
juce::String nameOnModel (const juce::String& name, const MixerTypeBase* topology)
{
    const auto sockets = topology != nullptr ? topology->CueSockets() : std::vector<const char*>{};
    const size_t number = name == "CUE 1" ? 0 : name == "CUE 2" ? 1 : sockets.size();
    return number < sockets.size() ? sockets[number] : name;
}

void setText (juce::XmlElement& element, const juce::String& text)
{
    element.deleteAllTextElements();
    element.addTextElement (text);
}
} // namespace

Status CMxOutput::SaveStateToXml (juce::XmlElement* element)
{
    const auto status = CMxChannel::SaveStateToXml (element);
    AddPropertyXmlElement (element, kPropIOType, juce::String (m_ioType));
    AddPropertyXmlElement (element, kPropSynchOut, juce::String (m_synchOut));
    AddPropertyXmlElement (element, kPropSynchOut2, juce::String (m_synchOut2));
    AddPropertyXmlElement (element, kPropStereo, juce::String (m_stereo ? 1 : 0));
    return status;
}

Status CMxOutput::UpdateXml (juce::XmlElement& element)
{
    int synchOut = -1;
    for (auto* child : element.getChildIterator())
        if (IsPropertyElement (*child, kPropSynchOut))
            synchOut = child->getAllSubText().getIntValue();

    if (synchOut >= 2 && synchOut <= 5)
    {
        auto* mixer = GetMixer();
        const int typeId = mixer != nullptr ? mixer->GetInt (kPropMixerTypeId) : kMixerTypeNone;
        const juce::String prefix = typeId == kMixerTypeCorvane && Mixers::useFirewire() ? "HP" : "CUE";
        for (auto* child : element.getChildIterator())
            if (IsPropertyElement (*child, kPropName))
            {
                const auto saved = child->getAllSubText();
                const auto cueName = saved.contains (prefix) ? saved : prefix + (synchOut == 2 ? " 1" : " 2");
                setText (*child, nameOnModel (cueName, GetTopology()));
            }
    }

    // Mute and pad are never restored: nobody wants a silent or a hot monitor after loading a session.
    for (int i = element.getNumChildElements(); --i >= 0;)
        if (auto* child = element.getChildElement (i);
            IsPropertyElement (*child, kPropMute) || IsPropertyElement (*child, kPropPad))
            element.removeChildElement (child, true);
    return kStatusOk;
}

bool CMxOutput::ShouldLoadPropertyOnRestoreState (Property property, juce::String& text)
{
    switch (property)
    {
        case kPropMixToMono:
        case kPropMixInSource:
        case kPropOutputDestination:
        case kPropCRMonitorLevel:
        case kPropCRToSPDIF:
            return false;
        default:
            return CMxChannel::ShouldLoadPropertyOnRestoreState (property, text);
    }
}

Status CMxOutput::RestoreStateFromXml (const juce::XmlElement& element)
{
    const auto status = CMxChannel::RestoreStateFromXml (element);
    if (SupportsSurroundMetering())
        for (auto& meter : m_surroundMeters)
            if (meter == nullptr)
            {
                AddChild (std::make_unique<CMxMeter> ("Surround Meter"));
                meter = static_cast<CMxMeter*> (ChildrenOfType (kMeter).getLast());
            }
    return status;
}
