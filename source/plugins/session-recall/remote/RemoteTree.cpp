#include "remote/RemoteTree.h"

using namespace DMixer;

namespace DMixerRemote
{
RemoteTree& RemoteTree::get()
{
    static auto& tree = *new RemoteTree;
    return tree;
}

CMxRemote* RemoteTree::find (juce::uint32 objectID) const
{
    if (objectID == 0)
        return root.get();
    const auto found = objects.find (objectID);
    return found != objects.end() ? found->second.get() : nullptr;
}

//======================================================================================================================
void RemoteTree::update()
{
    auto current = EngineLink::get().getClient();
    if (current == nullptr && client != nullptr)
        listeners.call ([] (TreeListener& listener) { listener.mixerTreeWillGo(); });
    if (current != nullptr && current != client)
        takeClient (std::move (current));
    if (const auto news = EngineLink::get().takeTree(); news != nullptr && news->client == client)
        CreateMixerTree (*news);
}

/** The root stays when the engine was restarted, and so do the callbacks on it. */
void RemoteTree::takeClient (EngineLink::Client next)
{
    engineWasRestarted = client != nullptr;
    if (engineWasRestarted)
        listeners.call ([] (TreeListener& listener) { listener.mixerTreeWillGo(); });
    DeleteMixerTree (true);

    if (client != nullptr)
        client->stopNotifications();
    client = std::move (next);
    mixerState = 1;
    client->startNotifications (
        [this] (auto object, auto property, const auto& value)
        { DispatchRemotePropertyChangeCallback (object, property, value); },
        [this] (auto object, auto reason) { DispatchRemoteObjectChangeCallback (object, reason); },
        [this] (const auto& note) { listeners.call ([&] (TreeListener& l) { l.noteHasCome (note); }); });

    if (root == nullptr)
        root = std::make_unique<CMxRemote> (0);
    root->ForgetRegistrations();
    root->EnableCallbacks();
}

void RemoteTree::CreateMixerTree (const EngineLink::Tree& news)
{
    listeners.call ([] (TreeListener& listener) { listener.mixerTreeWillGo(); });
    DeleteMixerTree (true);
    for (const auto& [parent, child] : news.parentsAndChildren)
    {
        objects[child] = std::make_unique<CMxRemote> (child);
        children.emplace (parent, child);
    }
    monitorOutput = news.monitorOutput;
    const bool restarted = std::exchange (engineWasRestarted, false);
    listeners.call ([restarted] (TreeListener& listener) { listener.mixerTreeHasCome (restarted); });
}

void RemoteTree::DeleteMixerTree (bool keepRoot)
{
    objects.clear();
    children.clear();
    monitorOutput = PipeClient::noObject;
    if (keepRoot)
        return;
    if (client != nullptr)
        client->stopNotifications();
    client = nullptr;
    root = nullptr;
}

//======================================================================================================================
void RemoteTree::DispatchRemotePropertyChangeCallback (juce::uint32 object, Property property,
                                                       const PropValue& value)
{
    if (object == 0 && property == kPropMixerState && mixerState != value.GetInt())
    {
        mixerState = value.GetInt();
        if (isEngineReady())
            RebuildMixerTree();
        else
            listeners.call ([] (TreeListener& listener) { listener.mixerTreeWillGo(); });
    }
    if (auto* proxy = find (object))
    {
        proxy->EndUnheardNotifications();
        proxy->CallPropertyChangeCallbacks (property, value);
    }
}

void RemoteTree::DispatchRemoteObjectChangeCallback (juce::uint32 object, ObjectChangeCallbackReason reason)
{
    if (! isEngineReady())
        return;
    if (reason == kChildrenChanged && find (object) != nullptr)
        RebuildObjectList (object);
    if (auto* proxy = find (object))
    {
        proxy->EndUnheardNotifications();
        proxy->CallObjectChangeCallbacks (reason);
    }
}

/** What stood before keeps its proxies. */
void RemoteTree::RebuildObjectList (juce::uint32 top)
{
    const auto found = EngineLink::get().BuildObjectList (client, top).parentsAndChildren;
    std::map<juce::uint32, std::unique_ptr<CMxRemote>> known;
    std::vector<juce::uint32> below{ top };
    for (size_t next = 0; next < below.size(); ++next)
    {
        const auto range = children.equal_range (below[next]);
        for (auto child = range.first; child != range.second; ++child)
        {
            known[child->second] = std::move (objects[child->second]);
            objects.erase (child->second);
            below.push_back (child->second);
        }
        children.erase (below[next]);
    }
    for (const auto& [parent, child] : found)
    {
        auto& old = known[child];
        objects[child] = old != nullptr ? std::move (old) : std::make_unique<CMxRemote> (child);
        children.emplace (parent, child);
    }
}
} // namespace DMixerRemote
