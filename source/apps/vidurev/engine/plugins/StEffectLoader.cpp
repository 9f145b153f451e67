/*
 * Collects requests for settings, plug-ins and power while a scope is active, and carries them out
 * when it ends. The static functions write to the loader that is current; its destructor makes the
 * previous one current again and then runs loadPlugIns.
 */
#include "engine/plugins/StEffectLoader.h"

#include "engine/channels/CMxInput.h"
#include "engine/model/StDisableUndo.h"
#include "engine/plugins/CMxEffect.h"
#include "engine/root/DMixer.h"

namespace
{
/** Replaces the request for a node, or adds one at the end. Returns what was asked before. */
template <typename Requests, typename Value>
Value record (Requests& requests, const CMxBase& node, Value value)
{
    // A repeated request keeps its place and only changes its value: on, then off, leaves off.
    for (auto& [id, requested] : requests)
        if (id == node.GetObjectID())
            return std::exchange (requested, value);
    requests.emplace_back (node.GetObjectID(), value);
    return {};
}
} // namespace

StEffectLoader* StEffectLoader::sEffectLoader = nullptr;

StEffectLoader::StEffectLoader (bool activate) : m_previous (sEffectLoader)
{
    if (activate)
        sEffectLoader = this;
}

StEffectLoader::~StEffectLoader()
{
    // Comes before loadPlugIns, so that requests made by the calls there go to the enclosing scope
    // and don't grow the lists that are being walked.
    sEffectLoader = m_previous;
    loadPlugIns();
}

void StEffectLoader::loadLater (CMxEffect& effect, ZTPlugInInstance* instance)
{
    // A second instance for the same effect pushes out the first, which the loader owned and so
    // has to destroy. For a first request record returns null.
    if (isActive())
        CMxPluginHelper::PluginDestroy (record (sEffectLoader->m_instances, effect, instance));
}

void StEffectLoader::loadPowerLater (CMxEffect& effect, bool on)
{
    if (isActive())
        record (sEffectLoader->m_power, effect, on);
}

void StEffectLoader::loadTandorPowerLater (CMxInput& input, bool on)
{
    if (isActive())
        record (sEffectLoader->m_preampPower, input, on);
}

bool StEffectLoader::loadSettingsLater (CMxEffect& effect, const juce::XmlElement& saved)
{
    // Keeps a copy of the element. Settings aren't replaced as the other requests are: with two
    // for one effect both are restored, the later one last.
    if (isActive())
        sEffectLoader->m_settings.emplace_back (effect.GetObjectID(), saved);
    return isActive();
}

void StEffectLoader::loadPlugIns()
{
    const StDisableUndo noUndo; // as for the rest of what is loaded
    for (const auto& [id, saved] : m_settings)
        if (auto* effect = dynamic_cast<CMxEffect*> (DMixer::FindObject (id)))
            effect->RestorePlugInSettings (saved);
    for (const auto& [id, instance] : m_instances)
    {
        auto* effect = DMixer::FindObject (id);
        // Only an answer of 0 means that the effect has taken the instance over. Otherwise the
        // loader still owns it.
        if (effect == nullptr
            || effect->Set (kPropEffectInstance, DMixer::PropValue::FromPointer (instance)) != 0)
            CMxPluginHelper::PluginDestroy (instance);
    }
    for (const auto& [id, on] : m_power)
        if (auto* effect = DMixer::FindObject (id))
            effect->SetBool (kPropPower, on);
    for (const auto& [id, on] : m_preampPower)
        if (auto* input = DMixer::FindObject (id))
            input->SetBool (kPropCustomIntegratedPreampPower, on);
}
