#include "remote/EngineLink.h"

#include "platform/ZTPrograms.h"
#include "vocabulary/PipeRecord.h"

#include <algorithm>
#include <thread>

using namespace std::chrono_literals;

namespace
{
constexpr auto pauseWhileNeeded = 100ms, pauseOtherwise = 1000ms;

/** Who needs the link this long after the last one did, has it tried from the start. */
constexpr auto oneNeed = 15s;

/** An engine that there is answers in that time, and one that was frozen in the short one. */
constexpr std::chrono::milliseconds answerTime = 10s, wakingTime = 100ms;

constexpr int monitorType = 6; ///< kPropIOType of the output that the monitor section controls

bool canAsk (const PipeClient& engine) { return engine.isConnected() && ! engine.isSilent(); }

bool LaunchMixerServer()
{
    const char* chosen = std::getenv ("ZT_MIXER_ENGINE");
    const std::string file = chosen != nullptr ? chosen : ZTPrograms::find (ZTPrograms::mixerEngine);
    return ! file.empty() && ZTPrograms::start (file, { "-silent" });
}

/** The message thread may be calling back from it just now. */
void deleteClient (PipeClient* client)
{
    client->disconnect();
    if (! client->sendsNotifications() || juce::MessageManager::existsAndIsLockedByCurrentThread())
    {
        delete client;
        return;
    }
    juce::MessageManager::callAsync ([owned = std::shared_ptr<PipeClient> (client)] {});
}
} // namespace

const EngineLink::Step EngineLink::steps[] = {
    { State::watching, Event::need, State::asked },
    { State::watching, Event::found, State::up },
    { State::asked, Event::found, State::up },
    { State::asked, Event::nobodyThere, State::starting },
    { State::asked, Event::noAnswer, State::silent },
    { State::asked, Event::needIsOver, State::watching },
    { State::starting, Event::need, State::asked },
    { State::starting, Event::found, State::up },
    { State::starting, Event::cannotStart, State::absent },
    { State::starting, Event::needIsOver, State::watching },
    { State::absent, Event::need, State::asked },
    { State::absent, Event::found, State::up },
    { State::silent, Event::found, State::up },
    { State::silent, Event::nobodyThere, State::watching },
    { State::up, Event::lost, State::watching },
    { State::up, Event::need, State::asked },
};

/** With the lock held. */
void EngineLink::on (Event event)
{
    for (const auto& step : steps)
        if (step.from == state && step.event == event)
        {
            state = step.to;
            return changed.notify_all();
        }
}

EngineLink& EngineLink::get()
{
    // Never deleted: its thread may still be about to end when the program does.
    static auto& link = *new EngineLink;
    return link;
}

void EngineLink::addReference()
{
    const std::lock_guard<std::mutex> guard (lock);
    ++references;
    if (! std::exchange (isRunning, true))
        std::thread ([this] { run(); }).detach();
}

bool EngineLink::removeReference()
{
    Client last;
    const std::lock_guard<std::mutex> guard (lock);
    if (references == 0 || --references > 0)
        return false;
    last = std::move (client);
    if (last != nullptr)
    {
        last->sendNotes();
        last->disconnect();
    }
    tree = nullptr;
    lastNeed = {};
    state = State::watching;
    changed.notify_all();
    return true;
}

void EngineLink::ExcludeObjectType (DMixer::ObjectType type) { isExcluded[(size_t) type] = true; }

//======================================================================================================================
EngineLink::Client EngineLink::getClient() const
{
    const std::lock_guard<std::mutex> guard (lock);
    return isUp() ? client : nullptr;
}

EngineLink::Client EngineLink::request (int limitMs)
{
    std::unique_lock<std::mutex> guard (lock);
    if (isUp())
        return client;

    const auto now = Clock::now();
    if (now - std::exchange (lastNeed, now) > oneNeed)
    {
        firstNeed = now;
        on (Event::need);
    }
    const auto isDecided = [this]
    { return isUp() || state == State::absent || state == State::silent || references == 0; };
    const std::chrono::milliseconds limit (limitMs);
    if (state == State::silent)
        changed.wait_for (guard, std::min<Clock::duration> (limit, wakingTime), [this] { return isUp(); });
    else if (! changed.wait_until (guard, firstNeed + std::min<Clock::duration> (limit, answerTime),
                                   isDecided))
    {
        if (state == State::starting)
            changed.wait_until (guard, firstNeed + limit, isDecided);
        else if (limit >= answerTime)
            on (Event::noAnswer);
    }
    if (isUp())
        return client;
    if (references > 0)
        lastNeed = Clock::now(); // whoever comes next needn't wait in vain as well
    return nullptr;
}

//======================================================================================================================
void EngineLink::run()
{
    PipeClient::setPatientThread();
    std::unique_lock<std::mutex> guard (lock);
    while (references > 0)
    {
        if (! isUp())
            connect (guard);
        else if (mustReadTree)
            read (guard);
        else
            changed.wait_for (guard, pauseOtherwise);
        if (client != nullptr)
        {
            client->sendNotes();
            mustReadTree = mustReadTree || client->takeGap();
        }
    }
    isRunning = false;
}

void EngineLink::connect (std::unique_lock<std::mutex>& guard)
{
    const auto old = std::move (client);
    client = nullptr;
    if (old != nullptr)
    {
        on (Event::lost);
        tellMessageThread();
    }
    guard.unlock();

    Client next (new PipeClient, deleteClient);
    const int status = next->Init ((int) std::chrono::milliseconds (oneNeed).count());
    const bool isReady = next->isConnected() && waitForMixer (*next);

    guard.lock();
    if (isReady && references > 0)
    {
        client = next;
        for (auto& note : plugIns)
            tell (note);
        mustReadTree = true;
        lastNeed = {};
        on (Event::found);
        return;
    }

    const bool isNobodyThere = status == kPipeFailedToConnect;
    if (isNobodyThere && state == State::silent)
    {
        lastNeed = {}; // who asks next has one started
        on (Event::nobodyThere);
    }
    else if (Clock::now() - lastNeed > oneNeed)
        on (Event::needIsOver);
    else if (isNobodyThere && state == State::asked)
    {
        on (Event::nobodyThere);
        if (! LaunchMixerServer())
            on (Event::cannotStart);
    }
    const auto before = state;
    const bool isNeeded = state == State::asked || state == State::starting || state == State::silent;
    changed.wait_for (guard, isNeeded ? pauseWhileNeeded : pauseOtherwise,
                      [this, before] { return references == 0 || state != before; });
}

/** The engine serves the pipe while it still builds its mixer. */
bool EngineLink::waitForMixer (PipeClient& engine) const
{
    while (references > 0 && engine.isConnected())
    {
        if (isMixerReady (engine))
            return true;
        std::this_thread::sleep_for (pauseWhileNeeded);
    }
    return false;
}

bool EngineLink::isMixerReady (PipeClient& engine)
{
    DMixer::PropValue state;
    return engine.GetProperty (0, kPropMixerState, state) == 0 && state.GetInt() == 1;
}

//======================================================================================================================
std::vector<PlugInNote>::iterator EngineLink::findPlugIn (const juce::String& name)
{
    return std::find_if (plugIns.begin(), plugIns.end(),
                         [&] (const auto& note) { return note.plugIn == name; });
}

void EngineLink::introduce (const PlugInNote& note, bool isNews)
{
    const std::lock_guard<std::mutex> guard (lock);
    const auto found = findPlugIn (note.plugIn);
    auto& known = found != plugIns.end() ? *found : plugIns.emplace_back();
    const auto untold = // a session that no engine has heard
        note.words.save == known.words.save ? known.session : juce::String();
    known = note;
    if (known.session.isEmpty())
        known.session = untold;
    if (isNews && isUp())
        tell (known);
}

/** A click is told once, and so is a session. With the lock held, and a client that is there. */
void EngineLink::tell (PlugInNote& note)
{
    client->tell (note);
    note.session = {};
    if (note.verb == PlugInNote::Verb::takes)
        note.verb = PlugInNote::Verb::lives;
}

void EngineLink::dismiss (const juce::String& plugIn, bool isNews)
{
    const std::lock_guard<std::mutex> guard (lock);
    if (const auto known = findPlugIn (plugIn); known != plugIns.end())
        plugIns.erase (known);
    PlugInNote last{ PlugInNote::Verb::goes, plugIn };
    if (isNews && isUp())
        tell (last);
}

void EngineLink::readTree()
{
    const std::lock_guard<std::mutex> guard (lock);
    mustReadTree = true;
    changed.notify_all();
}

void EngineLink::setListener (std::function<void()> listener)
{
    const std::lock_guard<std::mutex> guard (lock);
    linkHasChanged = std::move (listener);
}

std::unique_ptr<EngineLink::Tree> EngineLink::takeTree()
{
    const std::lock_guard<std::mutex> guard (lock);
    return std::move (tree);
}

void EngineLink::read (std::unique_lock<std::mutex>& guard)
{
    mustReadTree = false;
    const auto source = client;
    guard.unlock();
    const bool wasReady = waitForMixer (*source);
    source->takeGap(); // all is read now
    auto found = std::make_unique<Tree> (BuildObjectList (source, 0));
    found->monitorOutput = findMonitorOutput (*source);
    const bool isWhole = wasReady && isMixerReady (*source) && ! source->takeGap();
    guard.lock();

    mustReadTree = mustReadTree || ! isWhole;
    if (references == 0 || client != source || mustReadTree)
        return;
    tree = std::move (found);
    tellMessageThread();
}

/** While a reference is held there is a message thread, and under the lock none can go. */
void EngineLink::tellMessageThread()
{
    if (linkHasChanged != nullptr && references > 0)
        juce::MessageManager::callAsync (linkHasChanged);
}

EngineLink::Tree EngineLink::BuildObjectList (const Client& source, juce::uint32 top) const
{
    Tree found{ source, {} };
    if (source != nullptr)
        addObjectsBelow (found, top);
    return found;
}

juce::uint32 EngineLink::findMonitorOutput (PipeClient& engine)
{
    const auto mixer = engine.FindChild (0, 0, kMixer);
    const int count = mixer != PipeClient::noObject ? engine.NumChildrenOfType (mixer, kOutput) : 0;
    for (int index = 0; index < count && canAsk (engine); ++index)
    {
        const auto output = engine.FindChild (mixer, (juce::uint32) index, kOutput);
        DMixer::PropValue type;
        if (output != PipeClient::noObject && engine.GetProperty (output, kPropIOType, type) == 0
            && type.GetInt() == monitorType)
            return output;
    }
    return PipeClient::noObject;
}

void EngineLink::addObjectsBelow (Tree& found, juce::uint32 parent) const
{
    for (int type = 0; type < DMixer::kObjectTypeCount && canAsk (*found.client); ++type)
    {
        if (isExcluded[(size_t) type])
            continue;
        const int count = found.client->NumChildrenOfType (parent, (DMixer::ObjectType) type);
        for (int index = 0; index < count && canAsk (*found.client); ++index)
        {
            const auto child =
                found.client->FindChild (parent, (juce::uint32) index, (DMixer::ObjectType) type);
            const auto isKnown = [child] (const auto& entry) { return entry.second == child; };
            if (child == PipeClient::noObject
                || std::any_of (found.parentsAndChildren.begin(), found.parentsAndChildren.end(), isKnown))
                continue;
            found.parentsAndChildren.emplace_back (parent, child);
            addObjectsBelow (found, child);
        }
    }
}
