#pragma once

#include "ZTToolkit.h"

#include <set>

/** Knows which plug-ins live in this process, and tells when one comes or goes. Message thread only. */
class ZTAudioPluginInstanceRegistry
{
public:
    /** Hears of plug-ins from its construction to its destruction. */
    class Listener
    {
    public:
        Listener() { ZTAudioPluginInstanceRegistry::get().addListener (this); }
        virtual ~Listener() { ZTAudioPluginInstanceRegistry::get().removeListener (this); }

        virtual void registerInstance (juce::AudioPluginInstance*) = 0;
        /** The instance is going, and may not be used any more. */
        virtual void unregisterInstance (juce::AudioPluginInstance*) = 0;

    private:
        JUCE_DECLARE_NON_COPYABLE (Listener)
    };

    static ZTAudioPluginInstanceRegistry& get();

    void registerInstance (juce::AudioPluginInstance*);
    void unregisterInstance (juce::AudioPluginInstance*);
    bool isRegisteredInstance (const juce::AudioPluginInstance*) const;

    void addListener (Listener*);
    void removeListener (Listener*);

private:
    template <typename Function>
    void callListeners (Function&&);

    std::set<const juce::AudioPluginInstance*> instances;
    std::set<Listener*> listeners;
};
