#pragma once

#include "remote/CMxRemote.h"
#include "remote/DMixerRemote.h"
#include "remote/EngineLink.h"

namespace DMixerRemote
{
/** The copy of the engine's tree: a proxy for the root, and one for every object that was found below it. */
class RemoteTree
{
public:
    static RemoteTree& get();

    /** The link that the proxies speak over, or null. */
    PipeClient* getClient() const { return client.get(); }
    bool isEngineReady() const { return mixerState == 1; }

    CMxRemote* getRoot() const { return root.get(); }
    CMxRemote* find (juce::uint32 objectID) const;
    CMxRemote* getMonitorOutput() const { return find (monitorOutput); }

    /** Follows the process's link. */
    void update();
    void DeleteMixerTree (bool keepRoot);

    juce::ListenerList<TreeListener> listeners;

private:
    void takeClient (EngineLink::Client);
    void CreateMixerTree (const EngineLink::Tree&);
    void DispatchRemotePropertyChangeCallback (juce::uint32 object, DMixer::Property,
                                               const DMixer::PropValue&);
    void DispatchRemoteObjectChangeCallback (juce::uint32 object, DMixer::ObjectChangeCallbackReason);
    void RebuildObjectList (juce::uint32 top);

    EngineLink::Client client;
    std::unique_ptr<CMxRemote> root;
    std::map<juce::uint32, std::unique_ptr<CMxRemote>> objects;
    std::multimap<juce::uint32, juce::uint32> children;
    juce::uint32 monitorOutput = PipeClient::noObject;
    int mixerState = 1;
    bool engineWasRestarted = false;
};
} // namespace DMixerRemote
