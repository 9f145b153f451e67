#include "engine/root/SessionMixers.h"

#include "engine/mixer/CMxMixer.h"
#include "engine/model/SessionUpgrade.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/root/MixerFactory.h"
#include "engine/topology/MixerTypeBase.h"
#include "vocabulary/HardwareIds.h"

namespace
{
constexpr DMixer::Property kTypeProperties[] = { kDeviceType, kPropMixerTypeId };

int GetMixerType (const juce::XmlElement& mixer)
{
    for (const auto id : kTypeProperties)
        if (const auto* property = FindPropertyElement (mixer, id))
            return property->getAllSubText().getIntValue();

    return -1;
}

bool HasUnit (std::uint64_t id) { return DMixer::TypeOfDeviceHwID (id) == 2; }

/** Which mixer of the tree each of a session's is, null where there is none. */
class Pairs
{
public:
    Pairs (juce::XmlElement& mixerTree, CMxRoot& root)
        : saved (SessionMixers::list (mixerTree)), mixers (root.MixersInStorageOrder()),
          partners (saved.size())
    {
    }

    /** Only those that are still alone. */
    template <typename Predicate>
    void match (Predicate&& belongTogether)
    {
        for (size_t i = 0; i < saved.size(); ++i)
        {
            if (partners[i] != nullptr)
                continue;
            const auto mixer = std::find_if (mixers.begin(), mixers.end(),
                                             [&] (CMxMixer* m) {
                                                 return saved[i].type == m->GetMixerTypeId()
                                                        && belongTogether (saved[i], *m);
                                             });
            if (mixer != mixers.end())
            {
                partners[i] = *mixer;
                mixers.erase (mixer);
            }
        }
    }

    void matchWithoutUnit()
    {
        match ([] (const SessionMixers::Info& info, CMxMixer& mixer)
               { return ! HasUnit (info.hardwareId) && ! HasUnit (mixer.GetStoredDeviceHwID()); });
    }

    const std::vector<SessionMixers::Info> saved;
    std::vector<CMxMixer*> mixers; ///< that are alone
    std::vector<CMxMixer*> partners;
};
} // namespace

SessionMixers::Info SessionMixers::describe (juce::XmlElement& mixer)
{
    const auto* id = FindPropertyElement (mixer, kPropDeviceHwID);
    const auto hardwareId = id != nullptr ? HardwareIds::fromDecimal (id->getAllSubText()) : 0;
    return { &mixer, HardwareIds::withoutOfflineBit (hardwareId), GetMixerType (mixer) };
}

std::vector<SessionMixers::Info> SessionMixers::list (juce::XmlElement& mixerTree)
{
    std::vector<Info> mixers;
    if (auto* root = mixerTree.getChildByName ("mixer_object"))
        for (auto* object : root->getChildWithTagNameIterator ("mixer_object"))
            if (object->getStringAttribute ("type") == DMixer::ObjectTypeToCStr (kMixer))
                mixers.push_back (describe (*object));
    return mixers;
}

juce::XmlElement* SessionMixers::findInput (const juce::XmlElement& mixer, int index)
{
    for (auto* object : mixer.getChildWithTagNameIterator ("mixer_object"))
        if (object->getStringAttribute ("type") == DMixer::ObjectTypeToCStr (kInput)
            && object->getIntAttribute ("relative_index", -1) == index)
            return object;

    return nullptr;
}

bool SessionMixers::canBeLoaded (const Info& mixer)
{
    constexpr int kAnyVersion = -1, kMoreChannelsThanAnyHas = 256;

    for (const auto* object : mixer.element->getChildWithTagNameIterator ("mixer_object"))
        if (! juce::isPositiveAndBelow (object->getIntAttribute ("relative_index"), kMoreChannelsThanAnyHas))
            return false;

    if (mixer.type == -1)
        return true;

    const auto* model = MixerFactory::get().GetMixerType (mixer.type);
    if (model == nullptr || model->GetXmlDeviceVersion() == 0)
        return model != nullptr;

    const auto* version = FindPropertyElement (*mixer.element, kPropMixerXmlDevVersion);
    const int saved = version != nullptr ? version->getAllSubText().getIntValue() : 0;
    return saved == kAnyVersion || saved == model->GetXmlDeviceVersion();
}

void SessionMixers::setText (juce::XmlElement& property, const juce::String& text)
{
    property.deleteAllTextElements();
    property.addTextElement (text);
}

void SessionMixers::setUnit (juce::XmlElement& mixer, std::uint64_t id)
{
    if (auto* old = FindPropertyElement (mixer, kPropDeviceHwID))
        return setText (*old, HardwareIds::toDecimal (id));
    mixer.prependChildElement (CreatePropertyElement (DMixer::GetPropertyName (kPropDeviceHwID), "kPTInt64",
                                                      HardwareIds::toDecimal (id))
                                   .release());
}

void SessionMixers::setType (juce::XmlElement& mixer, int type)
{
    for (const auto id : kTypeProperties)
        if (auto* property = FindPropertyElement (mixer, id))
            setText (*property, juce::String (type));
}

bool SessionMixers::haveNames (const juce::XmlElement& mixerTree)
{
    const auto* root = mixerTree.getChildByName ("mixer_object");
    const auto* names = root != nullptr ? FindPropertyElement (*root, kPropChannelNamesInSession) : nullptr;
    return names != nullptr && names->getAllSubText().getIntValue() != 0;
}

void SessionMixers::removeNames (juce::XmlElement& mixer)
{
    for (auto* object : mixer.getChildWithTagNameIterator ("mixer_object"))
        if (object->getStringAttribute ("type") == DMixer::ObjectTypeToCStr (kInput))
            for (const auto id : { kPropName, kPropStereoName })
                if (auto* name = FindPropertyElement (*object, id))
                    object->removeChildElement (name, true);
}

namespace
{
/** By which an element is found among its neighbours. */
constexpr const char* keyAttributes[] = { "id", "type", "relative_index" };

bool isOfUnit (const juce::XmlElement& property)
{
    constexpr DMixer::Property ofUnit[] = {
        kPropDeviceHwID,     kPropMixerTypeId, kDeviceType,    kPropMixerXmlDevVersion,
        kPropMultiUnitOrder, kPropMaxSpans,    kPropName,      kPropStereoName,
        kPropChannelHidden,  kPropFWSynchIn,   kProp48VEnable, kPropPad,
        kPropSolo,           kPropIsolate
    };
    return std::any_of (std::begin (ofUnit), std::end (ofUnit),
                        [&property] (auto own) { return IsPropertyElement (property, own); });
}

const juce::XmlElement* findCounterpart (const juce::XmlElement& element, const juce::XmlElement& otherParent)
{
    for (const auto* other : otherParent.getChildWithTagNameIterator (element.getTagName()))
        if (std::all_of (std::begin (keyAttributes), std::end (keyAttributes),
                         [&] (const char* key)
                         { return other->getStringAttribute (key) == element.getStringAttribute (key); }))
            return other;
    return nullptr;
}

/** Models differ in what they have, and what only one of the two has is no difference, unless it is a plug-in. */
bool agrees (const juce::XmlElement& object, const juce::XmlElement& other)
{
    return std::all_of (object.getChildIterator().begin(), object.getChildIterator().end(),
                        [&other] (const juce::XmlElement* child)
                        {
                            const auto* same = findCounterpart (*child, other);
                            if (child->hasTagName ("mixer_object"))
                                return same == nullptr || agrees (*child, *same);
                            if (child->hasTagName ("property"))
                                return same == nullptr || isOfUnit (*child)
                                       || child->getAllSubText() == same->getAllSubText();
                            return ! child->getTagName().endsWith ("_effect")
                                   || (same != nullptr && child->getAllSubText() == same->getAllSubText());
                        });
}
} // namespace

bool SessionMixers::haveSameMix (const juce::XmlElement& mixer, const juce::XmlElement& other)
{
    return agrees (mixer, other) && agrees (other, mixer);
}

//======================================================================================================================
bool SessionMixers::fitTree (juce::XmlElement& mixerTree, CMxRoot& root)
{
    Pairs pairs (mixerTree, root);
    if (pairs.saved.empty() || pairs.saved.size() != pairs.mixers.size())
        return false;

    pairs.match ([] (const Info& info, CMxMixer& mixer)
                 { return info.hardwareId == HardwareIds::withoutOfflineBit (mixer.GetStoredDeviceHwID()); });
    pairs.matchWithoutUnit();
    pairs.match (
        [] (const Info& info, CMxMixer& mixer)
        { return HasUnit (info.hardwareId) && HasUnit (mixer.GetStoredDeviceHwID()) && ! mixer.IsOnline(); });
    if (! pairs.mixers.empty())
        return false;

    for (size_t i = 0; i < pairs.saved.size(); ++i)
    {
        auto& mixer = *pairs.partners[i];
        const auto& info = pairs.saved[i];
        const auto id = mixer.GetStoredDeviceHwID();
        if (! HasUnit (info.hardwareId))
            setUnit (*info.element, id);
        else if (info.hardwareId != HardwareIds::withoutOfflineBit (id))
            mixer.SetInt64 (kPropDeviceHwID, info.hardwareId | HardwareIds::offlineBit);
    }
    return true;
}

void SessionMixers::adoptSoftwareIds (juce::XmlElement& mixerTree, CMxRoot& root)
{
    Pairs pairs (mixerTree, root);
    pairs.matchWithoutUnit();
    for (size_t i = 0; i < pairs.saved.size(); ++i)
        if (auto* mixer = pairs.partners[i])
            setUnit (*pairs.saved[i].element, mixer->GetStoredDeviceHwID());
}

std::vector<CMxMixer*> SessionMixers::loaded (juce::XmlElement& mixerTree, CMxRoot& root)
{
    const auto saved = list (mixerTree);
    const auto mixers = root.MixersInStorageOrder();
    std::vector<CMxMixer*> found;
    for (size_t i = 0; i < saved.size(); ++i)
    {
        const auto own =
            std::find_if (mixers.begin(), mixers.end(),
                          [id = saved[i].hardwareId] (CMxMixer* m)
                          { return HardwareIds::withoutOfflineBit (m->GetStoredDeviceHwID()) == id; });
        found.push_back (own != mixers.end() ? *own : i < mixers.size() ? mixers[i] : nullptr);
    }
    return found;
}
