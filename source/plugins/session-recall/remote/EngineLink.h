#pragma once

#include "remote/PipeClient.h"

#include <condition_variable>
#include <mutex>
#include <vector>

/** The one link of this process to the mixer engine, as long as somebody holds a reference.

    A thread of its own starts the engine, connects, waits until the mixer stands, and connects anew when the engine was
    restarted. Others wait for it no longer than they say, so every function may be called on any thread.
*/
class EngineLink
{
public:
    using Client = std::shared_ptr<PipeClient>;

    /** The objects of the engine's tree that were found below another one, parents first. */
    struct Tree
    {
        Client client;
        std::vector<std::pair<juce::uint32, juce::uint32>> parentsAndChildren;
        juce::uint32 monitorOutput = PipeClient::noObject; ///< the first mixer's
    };

    static EngineLink& get();

    void addReference();

    /** True for the last one: the link ends at once, and everybody who waits for it gives up. */
    bool removeReference();

    /** The client of an engine whose mixer stands, or null when there is none in time. The first who needs it also has
        the engine started. Whoever asks while others have waited in vain is told sooner, and at once where no engine
        can be started. */
    Client request (int limitMs);

    /** The same without waiting or starting anything. */
    Client getClient() const;

    /** Children of that type are not looked for. Call it before the first reference. */
    void ExcludeObjectType (DMixer::ObjectType);

    /** Each new link begins with these notes. News are told to the present engine as well. Nobody waits for it. */
    void introduce (const PlugInNote&, bool isNews);

    void dismiss (const juce::String& plugIn, bool isNews);

    /** Has the tree read, on the link's thread. Every new connection does the same by itself. */
    void readTree();

    /** Called on the message thread when a tree has been read, and when the link is lost. */
    void setListener (std::function<void()> linkHasChanged);

    /** What was read last, once. */
    std::unique_ptr<Tree> takeTree();

    /** Whether the engine's tree is whole: kPropMixerState reads 1. */
    static bool isMixerReady (PipeClient&);

    /** The objects below one, as they are now. It takes a few calls for every object. */
    Tree BuildObjectList (const Client&, juce::uint32 top) const;

private:
    using Clock = std::chrono::steady_clock;

    EngineLink() = default;
    void run();
    void connect (std::unique_lock<std::mutex>&);
    void read (std::unique_lock<std::mutex>&);
    std::vector<PlugInNote>::iterator findPlugIn (const juce::String& name);
    void tell (PlugInNote&);
    void tellMessageThread();
    bool waitForMixer (PipeClient&) const;
    void addObjectsBelow (Tree&, juce::uint32 parent) const;
    static juce::uint32 findMonitorOutput (PipeClient&);
    bool isUp() const { return client != nullptr && client->isConnected(); }

    mutable std::mutex lock; ///< guards everything below
    std::condition_variable changed;
    std::atomic<int> references{ 0 };
    bool isRunning = false;
    Client client;

    /** Where the link is. The engine is started for who asks for it, never because it has gone. */
    enum class State
    {
        watching, ///< nobody asks: looks now and then whether there is an engine
        asked,    ///< looks at once, and starts one if there is none
        starting, ///< it was started and doesn't answer yet
        absent,   ///< there is none to start: who asks is told so at once
        silent,   ///< there is one that doesn't answer: the same, until it does
        up        ///< its mixer stands
    };
    enum class Event
    {
        need, ///< the first in a while
        found,
        nobodyThere,
        cannotStart,
        noAnswer,
        lost,
        needIsOver
    };
    struct Step
    {
        State from;
        Event event;
        State to;
    };
    static const Step steps[]; ///< whatever isn't here changes nothing
    void on (Event);

    State state = State::watching;
    Clock::time_point firstNeed{}, lastNeed{}; ///< since the link is down

    /** Who lives, as the next engine will hear it: who came last may be a track of those before. */
    std::vector<PlugInNote> plugIns;

    bool mustReadTree = false;
    std::unique_ptr<Tree> tree;
    std::function<void()> linkHasChanged;
    std::array<bool, DMixer::kObjectTypeCount> isExcluded{};

    JUCE_DECLARE_NON_COPYABLE (EngineLink)
};
