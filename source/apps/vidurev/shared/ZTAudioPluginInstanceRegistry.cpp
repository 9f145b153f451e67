#include "shared/ZTAudioPluginInstanceRegistry.h"

ZTAudioPluginInstanceRegistry& ZTAudioPluginInstanceRegistry::get()
{
    static auto& registry = *new ZTAudioPluginInstanceRegistry(); // plug-ins may outlive all globals
    return registry;
}

template <typename Function>
void ZTAudioPluginInstanceRegistry::callListeners (Function&& function)
{
    for (auto* listener : std::set<Listener*> (listeners))
        if (listeners.count (listener) != 0)
            function (*listener);
}

void ZTAudioPluginInstanceRegistry::registerInstance (juce::AudioPluginInstance* instance)
{
    if (instance != nullptr && instances.insert (instance).second)
        callListeners ([instance] (Listener& listener) { listener.registerInstance (instance); });
}

void ZTAudioPluginInstanceRegistry::unregisterInstance (juce::AudioPluginInstance* instance)
{
    if (instances.erase (instance) != 0)
        callListeners ([instance] (Listener& listener) { listener.unregisterInstance (instance); });
}

bool ZTAudioPluginInstanceRegistry::isRegisteredInstance (const juce::AudioPluginInstance* instance) const
{
    return instances.count (instance) != 0;
}

void ZTAudioPluginInstanceRegistry::addListener (Listener* listener) { listeners.insert (listener); }
void ZTAudioPluginInstanceRegistry::removeListener (Listener* listener) { listeners.erase (listener); }
