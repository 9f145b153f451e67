/*
 * Keeps a table from each path to its followers and turns their coming and going into requests to
 * the server. Answers enter through commandReceived(); a derived class takes them in
 * handleUpdate(), and updatePath() leads them through updatePathInt() to the followers. A timer
 * looks for a lost connection; a thread then tries the hosts and posts its result back to the
 * message thread, where useConnection() starts the socket. ClientConnected() has to come after
 * that, since it clears the table and lets each registered listener add its paths again.
 */
#include "client/ZTClnt_Client.h"

#include "platform/app/ZTConnectionStream.h"
#include "server/transport/Ntwk_ID.h"
#include "server/transport/Ntwk_Socket.h"
#include "server/transport/Ntwk_Utils.h"

namespace
{
constexpr int cOfflineCheckMs = 1000;
constexpr int cSlowLineMs = 3000; ///< for a name server, and for the host: nobody waits for either
constexpr int cAwakeWaitMs = 1, cAsleepWaitMs = 100;

template <typename Command, typename... Arguments>
void send (Ntwk_Socket* socket, const Arguments&... arguments)
{
    if (socket != nullptr)
    {
        Command command (arguments...);
        socket->sendCommand (command);
    }
}
} // namespace

ZTClnt_Client::ZTClnt_Client (ZTClnt_Application& app)
    : Ntwk_Client (true, true, false, true), application (app)
{
    startTimer (cOfflineCheckMs);
}

ZTClnt_Client::~ZTClnt_Client()
{
    // Set before the join, because the connection attempts are handed this flag. The thread refers
    // to the member itself, so it must have ended before the member goes.
    isGivenUp = true;

    if (connector.joinable())
        connector.join();
}

//======================================================================================================================

void ZTClnt_Client::registerPathListener (ZTClnt_PathListener* listener)
{
    registeredListeners.insert (listener);
}

void ZTClnt_Client::unregisterPathListener (ZTClnt_PathListener* listener)
{
    registeredListeners.erase (listener);
}

void ZTClnt_Client::addPathListener (const juce::String& path, ZTClnt_PathListener* listener,
                                     ZTClnt_ESubscribe how)
{
    auto& entry = paths[path];
    const auto isNew = ! pathListenerExists (path, listener);

    if (isNew)
        entry.listeners.push_back (listener);

    // Without a socket the follower is only entered in the table. isSubscribed is left as it is,
    // so that a later call with a socket can still subscribe.
    if (getSocket() == nullptr)
        return;

    // The first follower with kSubscribe sends the subscription. A second one finds the flag set
    // and only needs the present value: by a get, or through the batch if one is open. A new
    // follower with kDontSubscribe sends nothing, but adding it once more asks for the value.
    if (how == kSubscribe && ! std::exchange (entry.isSubscribed, true))
        subscribe (path);
    else if (how == kSubscribe && isNew && subscribeCache.isOpen)
        subscribe (path); // asks for the present value, as a get does, but together with the others
    else if (how == kSubscribe || ! isNew)
        getValue (path);
}

void ZTClnt_Client::removePathListener (const juce::String& path, ZTClnt_PathListener* listener)
{
    const auto found = paths.find (path);

    if (found == paths.end())
        return;

    auto& listeners = found->second.listeners;
    listeners.erase (std::remove (listeners.begin(), listeners.end(), listener), listeners.end());

    if (! listeners.empty())
        return;

    // The last follower has gone. A path that only had followers with kDontSubscribe was never
    // subscribed, so there is nothing to take back.
    if (found->second.isSubscribed && getSocket() != nullptr)
        unsubscribe (path);

    paths.erase (found);
}

bool ZTClnt_Client::pathListenerExists (const juce::String& path, ZTClnt_PathListener* listener) const
{
    const auto found = paths.find (path);
    return found != paths.end()
           && std::count (found->second.listeners.begin(), found->second.listeners.end(), listener) != 0;
}

//======================================================================================================================

void ZTClnt_Client::Batch::add (const juce::String& path)
{
    // The index is the place that push_back is about to fill. A path that is already waiting keeps
    // its first place and isn't entered twice.
    if (places.emplace (path, order.size()).second)
        order.push_back (path);
}

bool ZTClnt_Client::Batch::remove (const juce::String& path)
{
    const auto found = places.find (path);

    if (found == places.end())
        return false;

    // Blanked and not erased, since erasing would shift the places behind it. When b leaves a, b,
    // c, then c keeps index 2, and take() skips the blank.
    order[found->second].clear();
    places.erase (found);
    return true;
}

juce::String ZTClnt_Client::Batch::take()
{
    juce::Array<juce::var> list;

    for (auto& path : order)
        if (path.isNotEmpty())
            list.add (path);

    order.clear();
    places.clear();

    if (list.isEmpty())
        return {};

    const juce::var request (new juce::DynamicObject());
    request.getDynamicObject()->setProperty ("paths", list);
    return juce::JSON::toString (request);
}

void ZTClnt_Client::subscribe (const juce::String& path)
{
    if (subscribeCache.isOpen)
        subscribeCache.add (path);
    else
        sendSubscribe (path);
}

void ZTClnt_Client::unsubscribe (const juce::String& path)
{
    if (subscribeCache.remove (path))
        return;

    if (unsubscribeCache.isOpen)
        unsubscribeCache.add (path);
    else
        send<Ntwk_UnsubscribeCommand> (getSocket(), path);
}

void ZTClnt_Client::closeBatch (Batch& batch, bool wasOpen)
{
    // With two nested caches the inner one has saved true and the outer one false. So the inner
    // end leaves the batch open and returns, and the outer end closes it and sends.
    batch.isOpen = wasOpen;

    if (wasOpen)
        return;

    if (const auto request = batch.take(); request.isNotEmpty())
    {
        if (&batch == &subscribeCache)
            sendSubscribe (request);
        else
            send<Ntwk_UnsubscribeCommand> (getSocket(), request);
    }
}

//======================================================================================================================

void ZTClnt_Client::sendGet (const juce::String& text) { send<Ntwk_GetCommand> (getSocket(), text); }
void ZTClnt_Client::sendSubscribe (const juce::String& text)
{
    send<Ntwk_SubscribeCommand> (getSocket(), text);
}

void ZTClnt_Client::getValue (const juce::String& path) { sendGet (path); }

void ZTClnt_Client::setValue (const juce::String& path, const juce::var& value, bool echo)
{
    if (putsOff (path, value))
        return;

    // setManager gets a copy of its own, so that the echo below still finds its followers by the
    // path as the caller gave it.
    auto numberedPath = path;
    setManager.setValue (getSocket(), value, numberedPath);

    // On another thread the value is sent but not echoed, because an echo calls the followers
    // directly.
    if (echo && juce::MessageManager::existsAndIsCurrentThread())
        emulateSetValue (path, value);
}

void ZTClnt_Client::emulateSetValue (const juce::String& path, const juce::var& value)
{
    updatePathInt (path, value, {});
}

void ZTClnt_Client::postCommand (const juce::String& path, const juce::var& arguments)
{
    send<Ntwk_PostCommand> (getSocket(), path, arguments);
}

//======================================================================================================================

void ZTClnt_Client::SetSleepMode (bool asleep)
{
    sleepMode = asleep;
    UpdateSleepMode();
}

// Also called from connectionMade(): the mode may have been set while there was no socket, and a
// new connection has to be told of it.
void ZTClnt_Client::UpdateSleepMode()
{
    if (getSocket() == nullptr)
        return;

    send<Ntwk_SetCommand> (getSocket(), juce::String ("/Sleep"), juce::var (sleepMode));
    getSocket()->setWaitTime (sleepMode ? cAsleepWaitMs : cAwakeWaitMs);
}

bool ZTClnt_Client::SetPower (bool on) { return std::exchange (power, on); }

juce::String ZTClnt_Client::getNetworkID() const
{
    if (! power)
        return "Offline";

    const auto own = application.GetZTNetworkID();
    return own.isNotEmpty() ? own : Ntwk_ID::get();
}

bool ZTClnt_Client::isSameProcessAsSocket() const
{
    return getSocket() == nullptr || getSocket()->getPeerProcessID() == Ntwk_Utils::getProcessID();
}

juce::String ZTClnt_Client::getCurrentHostStr() const
{
    if (getSocket() == nullptr)
        return {};

    const auto& info = getServerInfo();
    // "LOCAL" counts as having no name, so the address is returned for it.
    return info.mHostName.isEmpty() || info.mHostName == "LOCAL" ? info.mIPAddress : info.mHostName;
}

//======================================================================================================================

void ZTClnt_Client::startOfflineCheck (bool stop)
{
    // A running timer is left alone, since starting it again would begin its period anew and put
    // off the next check.
    if (stop)
        stopTimer();
    else if (! isTimerRunning())
        startTimer (cOfflineCheckMs);
}

void ZTClnt_Client::timerCallback()
{
    if (getSocket() != nullptr && ! IsConnected())
        openConnection();
}

void ZTClnt_Client::openConnection()
{
    // Only one attempt runs at a time. If the server info has changed since it began, the attempt
    // is told to give up; useConnection() then sees the same difference and opens again with the
    // new info.
    if (std::exchange (isConnecting, true))
    {
        if (tried != getServerInfo())
            isGivenUp = true; // which leads here again
        return;
    }

    // A finished thread stays joinable until it is joined, and assigning a new one to a joinable
    // std::thread would end the program.
    if (connector.joinable())
        connector.join(); // it has told its result, which was its last act

    // Remembered so that a later change can be noticed. The thread works with its own copies of
    // port and hosts; of this object's members it reads only isGivenUp.
    tried = getServerInfo();
    isGivenUp = false;
    connector = std::thread (
        [self = juce::WeakReference<ZTClnt_Client> (this), port = tried.mPort, hosts = getHostsToTry(),
         &isGivenUp = std::as_const (isGivenUp)]
        {
            // Shared, because callAsync takes a std::function, which must be copyable, and a
            // lambda that holds a unique_ptr isn't. The first host that gives a stream ends the
            // search.
            auto stream = std::make_shared<std::unique_ptr<ZTConnectionStream>>();

            for (auto& host : hosts)
                if (*stream == nullptr)
                    *stream = ZTSocketStream::connect (host, port, cSlowLineMs, isGivenUp);

            juce::MessageManager::callAsync (
                [self, stream]
                {
                    // The client may have been deleted before this message is handled. Then the
                    // stream goes together with the lambda.
                    if (self != nullptr)
                        self->useConnection (std::move (*stream));
                });
        });
}

void ZTClnt_Client::useConnection (std::unique_ptr<ZTConnectionStream> stream)
{
    // Cleared before anything else, or openConnection() below would take this attempt for one that
    // is still running and start no other.
    isConnecting = false;

    if (getSocket() == nullptr || IsConnected())
        return;

    // The info has changed during the attempt, so even a stream that was made may lead to the
    // wrong server; it is dropped and the search begins again. Without a stream nothing happens
    // here, and a running timer tries again.
    if (tried != getServerInfo())
        openConnection();
    else if (stream != nullptr)
    {
        getSocket()->setBigEndian (swapsBytes());
        getSocket()->start (std::move (stream));
    }
}

void ZTClnt_Client::shutdown()
{
    // The listeners leave first, while there may still be a socket to carry their unsubscriptions.
    shutdownPathListeners();
    shutdownClient();
    stopTimer(); // losing the connection has started it
}

void ZTClnt_Client::connectionMade (Ntwk_Socket* socket)
{
    Ntwk_Client::connectionMade (socket);
    onlineSocketChanged();
    UpdateSleepMode();
}

void ZTClnt_Client::connectionLost (Ntwk_Socket* socket)
{
    Ntwk_Client::connectionLost (socket);
    startOfflineCheck (false);
}

void ZTClnt_Client::ClientConnected()
{
    resetPathListeners();
    application.ClientConnected (this);
}

void ZTClnt_Client::ClientLoaded() { application.ClientLoaded (this); }

void ZTClnt_Client::forEachPathListener (const std::function<void (ZTClnt_PathListener&)>& function)
{
    // Walks through a copy, because the function may register or unregister listeners. Looking
    // each one up again keeps those that have gone meanwhile from being called; those that have
    // joined aren't visited.
    for (auto* listener : std::set<ZTClnt_PathListener*> (registeredListeners))
        if (registeredListeners.count (listener) != 0)
            function (*listener);
}

void ZTClnt_Client::resetPathListeners()
{
    // Entries are dropped without unsubscribing. When a listener then removes its paths in
    // forgetPaths(), removePathListener() finds no entry for these and sends nothing.
    for (auto path = paths.begin(); path != paths.end();)
        path = staysFollowed (path->first) ? std::next (path) : paths.erase (path);

    forEachPathListener (
        [this] (ZTClnt_PathListener& listener)
        {
            listener.forgetPaths();

            // Unless an outer cache is open, the paths of each listener leave in a request of
            // their own when this call ends.
            const ZTClnt_SubscribeCache together (*this);
            listener.resetPaths();
        });
}

void ZTClnt_Client::shutdownPathListeners()
{
    forEachPathListener (
        [this] (ZTClnt_PathListener& listener)
        {
            const ZTClnt_UnsubscribeCache together (*this);
            listener.removePaths();
        });
}

//======================================================================================================================

int ZTClnt_Client::getCmdID (const Ntwk_UpdateCommand& update)
{
    return update.getParameters().getProperty ("cmdID", 0);
}

void ZTClnt_Client::commandReceived (Ntwk_Socket* socket, Ntwk_Command& command)
{
    // The order decides: a command with an error text reaches handleError() only, even if it
    // carries a log or data as well.
    if (command.getError().isNotEmpty())
        handleError (command, socket);
    else if (command.getLog().isNotEmpty())
        handleLog (command, socket);
    else if (command.GetCommand() == Ntwk_Command::data)
        handleUpdate (Ntwk_UpdateCommand (&command), socket);
}

void ZTClnt_Client::updatePath (const Ntwk_UpdateCommand& update, Ntwk_Socket* socket)
{
    const auto path = Ntwk_Utils::getPath (update.getURL());

    // The second condition drops what still arrives from a socket that is no longer the current
    // one.
    if (path == "processID" || socket != getSocket())
        return;

    if (path == "multi")
        updateMultiplePaths (update.getData());
    else
        updatePathInt (getPathHere (path), update.getData(), update.getParameters());
}

// Each object in the array has a path, data and parameters of its own and takes the same way as a
// single update. Other entries are skipped, and data that is no array does nothing.
void ZTClnt_Client::updateMultiplePaths (const juce::var& data)
{
    // made once: the toolkit looks each up among all names
    static const juce::Identifier path ("path"), value ("data"), parameters ("parameters");

    if (const auto* updates = data.getArray())
        for (auto& update : *updates)
            if (update.isObject())
                updatePathInt (getPathHere (update[path].toString()), update[value], update[parameters]);
}

// For updates with parameters, setManager, through which setValue() sends, decides whether the
// followers hear of them.
void ZTClnt_Client::updatePathInt (const juce::String& path, const juce::var& data,
                                   const juce::var& parameters)
{
    // without parameters it echoes nothing
    if (! parameters.isObject() || setManager.shouldUpdate (getSocket(), path, parameters))
        sendUpdateToListeners (path, data, parameters);
}

void ZTClnt_Client::sendUpdateToListeners (const juce::String& path, const juce::var& data,
                                           const juce::var& parameters)
{
    const auto found = paths.find (path);

    if (found == paths.end())
        return;

    // A single follower needs no copy and no sorting. The entry isn't touched after the call,
    // which may have removed it.
    if (found->second.listeners.size() == 1)
        return found->second.listeners.front()->handleUpdatePath (path, data, parameters);

    // A copy, since those who are called may add or remove followers. The partition keeps the
    // order within both groups: a, B, c, D with priority for B and D becomes B, D, a, c.
    auto listeners = found->second.listeners;
    std::stable_partition (listeners.begin(), listeners.end(),
                           [] (ZTClnt_PathListener* listener) { return listener->isPriority(); });

    // Asked again before each call, because an earlier one may have removed or deleted this
    // listener.
    for (auto* listener : listeners)
        if (pathListenerExists (path, listener))
            listener->handleUpdatePath (path, data, parameters);
}
