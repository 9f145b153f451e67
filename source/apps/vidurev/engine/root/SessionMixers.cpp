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
int GetMixerType (juce::XmlElement& mixer)
{
    for (const auto id : { kDeviceType, kPropMixerTypeId })
        if (const auto* property = FindPropertyElement (mixer, id))
            return property->getAllSubText().getIntValue();

    return -1;
}

void SetHardwareId (juce::XmlElement& mixer, std::uint64_t id)
{
    if (auto* old = FindPropertyElement (mixer, kPropDeviceHwID))
        mixer.removeChildElement (old, true);
    mixer.prependChildElement (CreatePropertyElement (DMixer::GetPropertyName (kPropDeviceHwID), "kPTInt64",
                                                      HardwareIds::toDecimal (id))
                                   .release());
}

bool HasUnit (std::uint64_t id) { return DMixer::TypeOfDeviceHwID (id) == 2; }

void Adopt (juce::XmlElement& mixerTree, CMxRoot& root, bool softwareOnly)
{
    auto saved = SessionMixers::list (mixerTree);
    auto mixers = root.MixersInStorageOrder();

    // A pair leaves both lists, so that nobody is taken twice.
    const auto pairUp = [&] (auto&& belongTogether)
    {
        for (auto info = saved.begin(); info != saved.end();)
        {
            const auto mixer = std::find_if (mixers.begin(), mixers.end(),
                                             [&] (CMxMixer* m) { return belongTogether (*info, *m); });
            if (mixer == mixers.end())
            {
                ++info;
                continue;
            }

            SetHardwareId (*info->element, (*mixer)->GetStoredDeviceHwID());
            info = saved.erase (info);
            mixers.erase (mixer);
        }
    };

    if (! softwareOnly)
        pairUp (
            [] (const SessionMixers::Info& info, CMxMixer& mixer)
            {
                return info.hardwareId != 0
                       && info.hardwareId == HardwareIds::withoutOfflineBit (mixer.GetStoredDeviceHwID());
            });

    pairUp (
        [=] (const SessionMixers::Info& info, CMxMixer& mixer)
        {
            return info.type == mixer.GetInt (kPropMixerTypeId)
                   && ! (softwareOnly
                         && (HasUnit (info.hardwareId) || HasUnit (mixer.GetStoredDeviceHwID())));
        });
}
} // namespace

std::vector<SessionMixers::Info> SessionMixers::list (juce::XmlElement& mixerTree)
{
    std::vector<Info> mixers;
    if (auto* root = mixerTree.getChildByName ("mixer_object"))
        for (auto* object : root->getChildWithTagNameIterator ("mixer_object"))
            if (object->getStringAttribute ("type") == DMixer::ObjectTypeToCStr (kMixer))
            {
                auto* id = FindPropertyElement (*object, kPropDeviceHwID);
                const auto hardwareId = id != nullptr ? HardwareIds::fromDecimal (id->getAllSubText()) : 0;
                mixers.push_back (
                    { object, HardwareIds::withoutOfflineBit (hardwareId), GetMixerType (*object) });
            }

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

bool SessionMixers::matchTree (juce::XmlElement& mixerTree, CMxRoot& root)
{
    const auto saved = list (mixerTree);
    const auto mixers = root.MixersInStorageOrder();
    return ! saved.empty()
           && std::equal (saved.begin(), saved.end(), mixers.begin(), mixers.end(),
                          [] (const Info& info, CMxMixer* mixer)
                          { return info.type != -1 && info.type == mixer->GetInt (kPropMixerTypeId); });
}

void SessionMixers::adoptHardwareIds (juce::XmlElement& mixerTree, CMxRoot& root)
{
    Adopt (mixerTree, root, false);
}
void SessionMixers::adoptSoftwareIds (juce::XmlElement& mixerTree, CMxRoot& root)
{
    Adopt (mixerTree, root, true);
}
