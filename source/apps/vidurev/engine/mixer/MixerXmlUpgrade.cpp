#include "engine/mixer/MixerXmlUpgrade.h"

#include "engine/channels/IOTypes.h"
#include "engine/model/CMxBase.h"
#include "engine/model/SessionUpgrade.h"
#include "engine/root/MixerFactory.h"
#include "engine/topology/FactorySession.h"
#include "engine/topology/MixerTypeBase.h"

using namespace DMixer;

namespace
{
constexpr int kVersionWithCueOutputs = 2;

/** Outputs that version 2 introduced. Each is a stereo pair. */
struct NewOutput
{
    const char* name;
    const char* desktopName; ///< on the first desktop interface
    int synchOut;
    IOType type;
    int mixInSource; ///< -1: none
};

constexpr NewOutput newOutputs[] = { { "CUE 3", "CUE 3", 24, kIOCue, -1 },
                                     { "CUE 4", "CUE 4", 26, kIOCue, -1 },
                                     { "MONITOR", "MONITOR", 0, kIOMonitor, 0 },
                                     { "HP 1", "HP", 28, kIOHeadphone, 1 },
                                     { "HP 2", "Line 3/4", 30, kIOHeadphone, 2 } };

constexpr int kFirstNewVirtual = 5;
constexpr int kFirstNewVirtualChannel = 28;

int getInt (const juce::XmlElement& object, Property property, int fallback)
{
    auto* found = FindPropertyElement (object, property);
    return found != nullptr ? found->getAllSubText().getIntValue() : fallback;
}

void replace (juce::XmlElement& object, Property property, const juce::String& text)
{
    if (auto* found = FindPropertyElement (object, property))
    {
        found->deleteAllTextElements();
        found->addTextElement (text);
    }
}

std::vector<juce::XmlElement*> objectsOfType (const juce::XmlElement& mixer, ObjectType type)
{
    std::vector<juce::XmlElement*> objects;
    for (auto* child : mixer.getChildWithTagNameIterator ("mixer_object"))
        if (child->getStringAttribute ("type") == ObjectTypeToCStr (type))
            objects.push_back (child);
    return objects;
}

juce::XmlElement& addObject (juce::XmlElement& mixer, ObjectType type, int index, int version)
{
    auto* object = mixer.createNewChildElement ("mixer_object");
    object->setAttribute ("type", ObjectTypeToCStr (type));
    object->setAttribute ("relative_index", index);
    object->setAttribute ("version", version);
    return *object;
}

void add (juce::XmlElement& object, Property property, const juce::String& text)
{
    CMxBase::AddPropertyXmlElement (&object, property, text);
}

MixerTypeBase* topologyOf (const juce::XmlElement& mixer)
{
    return MixerFactory::get().GetMixerType (getInt (mixer, kPropMixerTypeId, kMixerTypeNone));
}

//======================================================================================================================
void removeOutdated (juce::XmlElement& mixer, int typeId)
{
    std::vector<juce::XmlElement*> outdated;
    for (auto* child : mixer.getChildIterator())
        if (IsPropertyElement (*child, kPropCueBusCount) || IsPropertyElement (*child, kPropMultiUnitOrder))
            outdated.push_back (child);

    const auto outputs = objectsOfType (mixer, kOutput);
    if (ZTK2Models::IsRackSystem (typeId))
        outdated.insert (outdated.end(), outputs.begin(), outputs.end());
    else if ((typeId == kMixerTypeCorvane || typeId == kMixerTypeBrevlin) && ! outputs.empty())
        outdated.push_back (outputs.back());
    for (auto* element : outdated)
        mixer.removeChildElement (element, true);
}

void addVirtualInput (juce::XmlElement& mixer, int index, int number)
{
    auto& input = addObject (mixer, kInput, index, 3);
    add (input, kPropName, "VIRTUAL " + juce::String (kFirstNewVirtual + number));
    add (input, kPropIOType, juce::String (kIOVirtual));
    add (input, kPropFWSynchIn, juce::String (kFirstNewVirtualChannel + number));
    for (auto property : { kPropStereo, kPropPhaseInvert, kPropMute, kPropSolo, kPropCRPanPosition,
                           kPropCRPanPosition2, kPropHP1PanPosition, kPropHP2PanPosition, kPropHP3PanPosition,
                           kPropHP4PanPosition, kPropAux1PanPosition, kPropAux2PanPosition, kPropFaderLevel })
        add (input, property, "0");
    for (auto property : { kPropAux1SendLevel, kPropAux2SendLevel, kPropHP1SendLevel, kPropHP2SendLevel,
                           kPropHP3SendLevel, kPropHP4SendLevel })
        add (input, property, "-144");
    for (auto property :
         { kPropHP1Bypass, kPropHP2Bypass, kPropHP3Bypass, kPropHP4Bypass, kPropAux1Bypass, kPropAux2Bypass })
        add (input, property, "0");
}

void upgradeVersion1ToVersion2 (juce::XmlElement& mixer, int typeId)
{
    const auto* topology = MixerFactory::get().GetMixerType (typeId);
    if (topology == nullptr || topology->DefaultCueBusCount() != 2)
        return;

    const bool isDesktop = typeId == kMixerTypeBrevlin;
    int index = isDesktop ? 2 : 20;
    for (const auto& added : newOutputs)
    {
        auto& output = addObject (mixer, kOutput, index++, 1);
        add (output, kPropName, isDesktop ? added.desktopName : added.name);
        add (output, kPropSynchOut, juce::String (added.synchOut));
        add (output, kPropSynchOut2, juce::String (added.synchOut + 1));
        add (output, kPropIOType, juce::String (added.type));
        add (output, kPropStereo, "1");
        if (added.mixInSource >= 0)
            add (output, kPropMixInSource, juce::String (added.mixInSource));
    }
    for (int number = 0; number < 4; ++number)
        addVirtualInput (mixer, (isDesktop ? 16 : 22) + number, number);
}

//======================================================================================================================
juce::XmlElement* findTalkbackMic (const juce::XmlElement& mixer)
{
    for (auto* child : mixer.getChildWithTagNameIterator ("mixer_object"))
        if (getInt (*child, kPropIOType, kIOUnassigned) == kIOTalkbackMic)
            return child;
    return nullptr;
}

void UpdateXMLForSurround (juce::XmlElement& mixer)
{
    const auto* topology = topologyOf (mixer);
    if (topology == nullptr || ! topology->SupportsSurroundMonitorMode (0))
        return;

    const auto outputs = objectsOfType (mixer, kOutput);
    std::vector<juce::XmlElement*> monitors;
    for (auto* output : outputs)
        if (const int type = getInt (*output, kPropIOType, 0); type == kIOMonitor || type == kIOMonitorRight)
            monitors.push_back (output);

    if (monitors.size() < 2)
    {
        const int last = outputs.empty() ? 0 : outputs.back()->getIntAttribute ("relative_index");
        auto& right = addObject (mixer, kOutput, last + 1, 1);
        add (right, kPropName, "MONITOR R FOR SURROUND");
        add (right, kPropSynchOut, "1");
        add (right, kPropSynchOut2, "-1");
        add (right, kPropIOType, juce::String (kIOMonitorRight));
        add (right, kPropStereo, "0");
        return;
    }

    replace (*monitors.back(), kPropIOType, juce::String (kIOMonitorRight));
    auto& first = *monitors[monitors.size() - 2];
    if (getInt (first, kPropSynchOut, 0) != 1)
        return;
    const bool isRack16 = topology->GetMixerType() == kMixerTypeTalvik16;
    replace (first, kPropName, isRack16 ? "MONITOR" : "HP 2");
    replace (first, kPropIOType, juce::String (isRack16 ? kIOMonitor : kIOHeadphone));
    replace (first, kPropSynchOut, isRack16 ? "0" : "30");
    replace (first, kPropSynchOut2, isRack16 ? "1" : "31");
    replace (first, kPropStereo, "1");
}

void UpdateXMLForDSPSpanning (juce::XmlElement& mixer)
{
    const auto* topology = topologyOf (mixer);
    if (topology != nullptr && topology->DefaultDSPSpans() != 0
        && FindPropertyElement (mixer, kPropMaxSpans) == nullptr)
        add (mixer, kPropMaxSpans, juce::String (topology->DefaultDSPSpans()));
}

void UpdateXMLForTalkback (juce::XmlElement& mixer)
{
    const auto* topology = topologyOf (mixer);
    auto* talkback = findTalkbackMic (mixer);
    if (topology != nullptr && talkback != nullptr && topology->SupportsTalkback())
        replace (*talkback, kPropFWSynchIn, juce::String (topology->GetTalkbackSynchInChannel()));
}
} // namespace

void UpgradeMixerXml (juce::XmlElement& mixer)
{
    const int version = mixer.getIntAttribute ("version");
    const int typeId = getInt (mixer, kPropMixerTypeId, kMixerTypeNone);
    if (version < kVersionWithCueOutputs)
    {
        removeOutdated (mixer, typeId);
        upgradeVersion1ToVersion2 (mixer, typeId);
    }
    if (version <= kVersionWithCueOutputs && typeId == kMixerTypeBrevlin
        && findTalkbackMic (mixer) == nullptr)
        if (auto talkback = juce::parseXML (DefaultMixerResources::kelmoor_talkback_channels_xml()))
            mixer.addChildElement (talkback.release());

    UpdateXMLForSurround (mixer);
    UpdateXMLForDSPSpanning (mixer);
    UpdateXMLForTalkback (mixer);
}
