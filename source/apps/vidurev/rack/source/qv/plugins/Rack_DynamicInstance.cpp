/*
 * Keeps the plug-in registered while it lives, and makes its view for one area, channel and
 * insert.
 */
#include "plugins/Rack_DynamicInstance.h"

#include "plugins/Rack_DynamicView.h"
#include "shared/ZTAudioPluginInstanceRegistry.h"

Rack_DynamicInstance::Rack_DynamicInstance (Rack_Window& window, const juce::String& plugIn, EChannelArea a,
                                            int c, int i)
    : Rack_RemoteInstance (window, plugIn), area (a), channel (c), insert (i)
{
    ZTAudioPluginInstanceRegistry::get().registerInstance (this);
}

Rack_DynamicInstance::~Rack_DynamicInstance()
{
    // Done while the instance is still whole: a PlugInsViewport that closes its editor on this
    // news calls the plug-in again.
    ZTAudioPluginInstanceRegistry::get().unregisterInstance (this);
}

void Rack_DynamicInstance::fillInPluginDescription (juce::PluginDescription& description) const
{
    description.name = getName();
    description.descriptiveName = "Dynamic remote interface for " + getName();
}

juce::AudioProcessorEditor* Rack_DynamicInstance::createEditor()
{
    // The view takes the insert from here.
    return new Rack_DynamicView (*this, area, channel, insert);
}
