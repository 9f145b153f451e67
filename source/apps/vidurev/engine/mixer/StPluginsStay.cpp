#include "engine/mixer/StPluginsStay.h"

#include "engine/channels/MixOnItsWay.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/Mixers.h"
#include "interface/ZTK2Models.h"

StPluginsStay::StPluginsStay()
{
    for (auto* mixer : Mixers::all())
        // Rack units share their plug-ins among each other.
        if (mixer->IsOnline() && ! ZTK2Models::IsRackSystem (mixer->GetInt (DMixer::kPropMixerTypeId))
            && ! std::exchange (mixer->m_keepsPlugins, true))
            units.push_back ({ mixer, mixer->GetPluginConditions() });
}

StPluginsStay::~StPluginsStay()
{
    for (const auto& unit : units)
        if (auto* mixer = static_cast<CMxMixer*> (unit.mixer.get()))
        {
            mixer->m_keepsPlugins = false;
            if (mixer->GetPluginConditions() == unit.conditions)
                continue;
            const MixOnItsWay::StTogether untilPluginsPlay;
            mixer->PluginSuspendAll();
            mixer->_disableInactiveChannels (false);
            mixer->PluginResumeAll();
        }
}
