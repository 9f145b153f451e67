#include "engine/settings/SurroundSettings.h"

#include <algorithm>
#include <numeric>

namespace
{
constexpr auto perDeviceTag = "SurroundSettings";
constexpr auto trimsOnlyTag = "SurroundTrimLevels";
constexpr auto deviceTag = "SurroundMonitorMode";
constexpr auto trimTag = "TrimLevel";

std::uint64_t idOf (const juce::XmlElement& element)
{
    return HardwareIds::fromDecimal (element.getStringAttribute ("hwID"));
}
} // namespace

SurroundSettings::SurroundParamsByDevice* SurroundSettings::findDevice (std::uint64_t id)
{
    const auto found =
        std::find_if (devices.begin(), devices.end(), [id] (const auto& d) { return d.id == id; });
    return found != devices.end() ? &*found : nullptr;
}

SurroundSettings::SurroundParamsByMode* SurroundSettings::findTrims (std::uint64_t id, int mode)
{
    for (auto& device : devices)
        if (device.id == id)
            for (auto& set : device.trimSets)
                if (set.mode == mode)
                    return &set;
    return nullptr;
}

int SurroundSettings::getDeviceMode (std::uint64_t id) const
{
    for (const auto& device : devices)
        if (device.id == id)
            return device.mode;
    return kSurroundStereo;
}

void SurroundSettings::setDeviceMode (std::uint64_t id, int mode)
{
    if (auto* device = findDevice (id))
        device->mode = mode;
    else
        devices.push_back ({ id, mode, {} });
    changed = true;
}

//======================================================================================================================
void SurroundSettings::loadTrims (std::uint64_t id, int mode)
{
    resetTrims();
    if (const auto* set = findTrims (id, mode))
        std::copy (set->trims.begin(), set->trims.end(), trims.begin());
}

void SurroundSettings::storeTrims (std::uint64_t id, int mode)
{
    changed = true;
    if ((id & HardwareIds::offlineBit) != 0)
        return;

    auto* set = findTrims (id, mode);
    if (set == nullptr)
    {
        if (findDevice (id) == nullptr)
            devices.push_back ({ id, kSurroundStereo, {} });
        auto& sets = findDevice (id)->trimSets;
        set = &sets.emplace_back (
            SurroundParamsByMode{ mode, std::vector<float> (SurroundChannelCount (mode)) });
    }
    std::copy_n (trims.begin(), set->trims.size(), set->trims.begin());
}

void SurroundSettings::setTrim (unsigned channel, float dB)
{
    if (channel < trims.size())
        trims[channel] = dB;
}

float SurroundSettings::getLargestTrim (int mode) const
{
    return std::accumulate (trims.begin(), trims.begin() + SurroundChannelCount (mode), -10.0f,
                            [] (float a, float b) { return std::max (a, b); });
}

void SurroundSettings::copyUnit (const SurroundSettings& source, std::uint64_t from, std::uint64_t to,
                                 UnitCopy copy)
{
    const auto found = std::find_if (source.devices.begin(), source.devices.end(),
                                     [from] (const auto& d) { return d.id == from; });
    if (found == source.devices.end() || (found->mode == kSurroundStereo && found->trimSets.empty()))
        return;

    const auto* own = findDevice (to);
    if (own != nullptr && copy == UnitCopy::keepsOwn)
        return;

    auto device = *found;
    device.id = to;
    forgetUnits ([to] (std::uint64_t id) { return id == to; });
    devices.push_back (std::move (device));
    changed = true;
}

void SurroundSettings::forgetUnits (const UnitFilter& filter)
{
    const auto kept =
        std::remove_if (devices.begin(), devices.end(), [&] (const auto& d) { return filter (d.id); });
    changed = changed || kept != devices.end();
    devices.erase (kept, devices.end());
}

//======================================================================================================================
void SurroundSettings::read (const juce::XmlElement& settings, int currentMode, bool perDevice)
{
    const auto* section = perDevice ? settings.getChildByName (perDeviceTag) : nullptr;
    if (section == nullptr)
        section = settings.getChildByName (trimsOnlyTag);
    if (section == nullptr)
        return;

    // Elements of one unit stand together, in per-device form behind an element with its mode. Older files have
    // trims alone: a unit then starts in the mode of its first ones.
    for (const auto* element : section->getChildIterator())
    {
        const auto id = idOf (*element);
        const bool isDevice = perDevice && element->getTagName().equalsIgnoreCase (deviceTag);
        const bool isTrim = ! perDevice || element->getTagName().equalsIgnoreCase (trimTag);

        if (isDevice || (isTrim && (devices.empty() || devices.back().id != id)))
            devices.push_back (
                { id, perDevice ? element->getIntAttribute ("SurroundMode") : (int) kSurroundStereo, {} });
        if (isTrim)
            readTrim (*element, devices.back());
    }

    const auto master = idOf (*section);
    for (const auto& device : devices)
        if (! perDevice || device.id == master)
            for (const auto& set : device.trimSets)
                if (set.mode == currentMode)
                    std::copy (set.trims.begin(), set.trims.end(), trims.begin());
}

void SurroundSettings::readTrim (const juce::XmlElement& element, SurroundParamsByDevice& device)
{
    const int mode = element.getIntAttribute ("SurroundMode");
    const auto channel = (unsigned) element.getIntAttribute ("TrimChannel");
    if (channel >= SurroundChannelCount (mode))
        return;

    if (device.trimSets.empty() || device.trimSets.back().mode != mode)
        device.trimSets.push_back ({ mode, std::vector<float> (SurroundChannelCount (mode)) });
    device.trimSets.back().trims[channel] = element.getStringAttribute ("TrimLevel").getFloatValue();
}

void SurroundSettings::write (juce::XmlElement& settings, std::uint64_t masterId, bool perDevice)
{
    removeRepeatedDevices();
    if (devices.empty())
        return;

    auto* section = settings.createNewChildElement (perDevice ? perDeviceTag : trimsOnlyTag);
    if (perDevice)
    {
        section->setAttribute ("hwID", HardwareIds::toDecimal (HardwareIds::withoutOfflineBit (masterId)));
        section->setAttribute ("SurroundSettingsVersion", 1);
    }

    for (const auto& device : devices)
    {
        const auto id = HardwareIds::toDecimal (device.id);
        if (perDevice)
        {
            auto* element = section->createNewChildElement (deviceTag);
            element->setAttribute ("SurroundMode", device.mode);
            element->setAttribute ("hwID", id);
        }

        for (const auto& set : device.trimSets)
        {
            if (std::all_of (set.trims.begin(), set.trims.end(), [] (float dB) { return dB == 0.0f; }))
                continue;

            for (size_t channel = 0; channel < set.trims.size(); ++channel)
            {
                auto* element = section->createNewChildElement (trimTag);
                element->setAttribute ("hwID", id);
                element->setAttribute ("SurroundMode", set.mode);
                element->setAttribute ("TrimChannel", (int) channel);
                element->setAttribute ("TrimLevel", juce::String (set.trims[channel], 1));
            }
        }
    }
}

void SurroundSettings::removeRepeatedDevices()
{
    HardwareIds::Set seen;
    devices.erase (std::remove_if (devices.begin(), devices.end(),
                                   [&seen] (const auto& device) { return ! seen.insert (device.id).second; }),
                   devices.end());
}

//======================================================================================================================
bool SurroundSettings::hasTooManyDevices (int max) const
{
    HardwareIds::Set seen;
    for (const auto& device : devices)
        seen.insert (device.id);
    return (int) seen.size() > max;
}

void SurroundSettings::prune (int max, const HardwareIds::Set& keep)
{
    if (! hasTooManyDevices (max))
        return;

    devices.erase (std::remove_if (devices.begin(), devices.end(),
                                   [&keep] (const auto& device)
                                   { return keep.count (HardwareIds::withoutOfflineBit (device.id)) == 0; }),
                   devices.end());
    changed = true;
}
