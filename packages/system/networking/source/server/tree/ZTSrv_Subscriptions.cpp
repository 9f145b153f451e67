// The half of the object-tree server that keeps clients informed.

#include "server/transport/Ntwk_Utils.h"
#include "server/tree/ZTSrv_Server.h"

namespace
{
constexpr int cFlushTimer = 1000, cFlushMs = 66;
}

bool ZTSrv_Server::startNetworking()
{
    startTimer (cFlushTimer, cFlushMs);
    return true;
}

void ZTSrv_Server::stopNetworking()
{
    // No flush may run once the server goes down, so the timer stops first.
    stopTimer (cFlushTimer);
    shutdownServer();
}

void ZTSrv_Server::shutdown()
{
    mPathCallbacks.shutdown();
    mMultiModeSockets.clear();
    mPlacesSockets.clear();
    mAskingSockets.clear();
    mSleepModes.clear();
    mMissedUpdates.clear();
    mFirstValues.clear();
}

void ZTSrv_Server::unloadSession() { mPathCallbacks.unloadSession (mPlacesSockets); }

void ZTSrv_Server::connectionLost (Ntwk_Socket* socket)
{
    // These containers use the bare pointer as key. An entry left behind would dangle, and a later
    // socket at the same address would inherit its modes. Whatever else is kept by socket must be
    // erased here as well.
    mMultiModeSockets.erase (socket);
    mPlacesSockets.erase (socket);
    mAskingSockets.erase (socket);
    mSleepModes.erase (socket);
    mMissedUpdates.erase (socket);
    mFirstValues.erase (socket);
    mPathCallbacks.removeSocket (socket);
    Ntwk_Server::connectionLost (socket);
}

void ZTSrv_Server::timerCallback (int timerID)
{
    if (timerID == cFlushTimer)
        SendUpdateQueue (mUpdateQueue, true);
    else
        Ntwk_Server::timerCallback (timerID);
}

//==================================================================================================================

struct ZTSrv_Server::SubscribeRequest
{
    std::deque<juce::String> paths;   ///< as they were asked for
    // Worked off before the next of the paths is taken.
    std::deque<juce::String> objects; ///< what the last path stands for: all properties of these
    ZTSrv_Parameters parameters;
    const bool subscribe, isList;

    /** Lists name the properties of one object after the other. */
    struct
    {
        // askedPath has no slash at its end, path has one, so a property's name can be appended to
        // it directly.
        juce::String askedPath, path;
        ZTSrv_Object* object = nullptr;
    } lastOwner;
};

void ZTSrv_Server::receiveSubscribe (const Ntwk_Command& command, Ntwk_Socket* socket, bool subscribe)
{
    const auto path = Ntwk_Utils::getPath (command.getURL());

    if (path.startsWith ("mode"))
        return setSubscribeMode (path, socket);

    // An empty path means that the command's data lists the paths under "paths".
    const auto request = std::make_shared<SubscribeRequest> (
        SubscribeRequest{ {}, {}, ZTSrv_Parameters (command.getURL()), subscribe, path.isEmpty() });
    getCommandParameters (command, request->parameters);

    if (path.isNotEmpty())
        request->paths.push_back (path);
    else if (const auto* paths = command.getData().getProperty ("paths", {}).getArray())
        for (auto& entry : *paths)
            if (! entry.isObject()) // whose text is its address
                if (const auto text = entry.toString(); Ntwk_Command::canBeURL (text))
                    request->paths.push_back (text);

    // A single property is quick and is answered at once. An object may stand for a whole tree, so
    // it takes the same sliced way as a list.
    if (! request->isList && getMaps()->getObject (path) == nullptr)
        return goOnSubscribing (request, socket);

    socket->continueWith ([this, request, socket] { goOnSubscribing (request, socket); });
}

/** Others are served in between: a whole tree has thousands of properties, and a list may name more. A client that takes
    many values at once gets those of a list together in any case, or it would show half a mixer. */
void ZTSrv_Server::goOnSubscribing (const std::shared_ptr<SubscribeRequest>& request, Ntwk_Socket* socket)
{
    const auto start = juce::Time::getMillisecondCounter();
    // subscribeToPath() and subscribeToObject() reach the request through this member, so they may
    // only run inside a slice. The setter restores the old value on every way out.
    const juce::ScopedValueSetter<SubscribeRequest*> present (mSubscribeRequest, request.get());
    const Ntwk_Socket::StTogether inOnePiece (*socket);
    const auto readings = readTogether();
    auto& [paths, objects, parameters, subscribe, isList, lastOwner] = *request;
    lastOwner = {}; // others may have changed the tree in between
    // Null for a single path or a client in single mode. The scope below then does nothing, and
    // each value leaves as a message of its own.
    auto* const values = isList && isMultiModeSubscribe (socket) ? &mFirstValues[socket] : nullptr;
    std::optional<ZTSrv_StMultiUpdates> collecting (std::in_place, values);

    while (socket->isConnected() && ! (objects.empty() && paths.empty()))
    {
        // The unsigned difference stays right when the counter wraps: from 4294967290 to 4 it is
        // 10, which ends the slice. Values collected so far stay in mFirstValues, and the next
        // slice adds to them.
        if (juce::Time::getMillisecondCounter() - start >= cSliceMs)
            return socket->continueWith ([this, request, socket] { goOnSubscribing (request, socket); });

        // Objects found by the last path go first, so the request is carried out in the order of
        // its paths.
        auto& next = objects.empty() ? paths : objects;
        auto path = std::move (next.front());
        next.pop_front();

        if (&next == &objects)
            subscribeToProperties (path, socket, subscribe);
        else if (Ntwk_Utils::fixPath (path);
                 path.isNotEmpty() && (! path.containsChar ('?') || Ntwk_Command::parseURL (path)))
            subscribeToPath (path, parameters, socket, subscribe);

        // a list may name the same things over and over
        if (values != nullptr && values->getSize() > Ntwk_Socket::cMaxTextBytes / 2)
            sendMultiUpdates (*values, true);
    }

    // The scope must end before the rest is sent, or values produced meanwhile would join the
    // collection being sent.
    collecting.reset();

    if (values != nullptr)
        sendMultiUpdates (*values, true);

    // Without the entry, sendCommandToConnections() stops putting this socket's changes behind its
    // first values.
    mFirstValues.erase (socket);
}

juce::String ZTSrv_Server::withoutEnding (const juce::String& path,
                                          std::initializer_list<const char*> endings)
{
    // Removes one ending at most: with "/value" and "/enabled", "a/b/enabled/value" becomes
    // "a/b/enabled".
    for (const auto* ending : endings)
        if (path.endsWith (ending))
            return path.dropLastCharacters (static_cast<int> (strlen (ending)));

    return path;
}

void ZTSrv_Server::setSubscribeMode (const juce::String& text, Ntwk_Socket* socket)
{
    // "mode=multi" gives the two tokens "mode" and "multi". Text with no "=" or with several of
    // them is ignored.
    const auto tokens = juce::StringArray::fromTokens (text, "=", {});

    if (tokens.size() != 2)
        return;

    // The modes are independent of each other: "single" takes back "multi" alone, while "places"
    // and "asks" last until the connection is lost or the server shuts down.
    if (tokens[1] == "multi")
        mMultiModeSockets.insert (socket);
    else if (tokens[1] == "single")
        mMultiModeSockets.erase (socket);
    else if (tokens[1] == "places" && mPlacesSockets.count (socket) == 0)
    {
        startTellingPlaces (socket);
        mPlacesSockets.insert (socket);
    }
    else if (tokens[1] == "asks")
        mAskingSockets.insert (socket);
}

void ZTSrv_Server::subscribeToPath (const juce::String& path, ZTSrv_Parameters& parameters,
                                    Ntwk_Socket* socket, bool subscribe)
{
    const auto propertyPath = withoutEnding (path, { "/value", "/enabled" });
    const auto ownerLength = propertyPath.lastIndexOfChar ('/');
    auto& last = mSubscribeRequest->lastOwner;
    ZTSrv_Property property = -1;

    // Saves the search through the tree for neighbours in a list. After "devices/0/Name", the path
    // "devices/0/Color/value" has the same owner "devices/0", so only "Color" is looked up. A name
    // that is no property gives -1 and takes the full way below.
    if (last.object != nullptr && propertyPath.substring (0, ownerLength) == last.askedPath)
        if (property = getMaps()->stringToPropertyType (propertyPath.substring (ownerLength + 1));
            property != -1)
            return subscribeToProperty (last.object, property,
                                        last.path + getMaps()->propertyToString (property), propertyPath,
                                        socket, subscribe);

    if (auto* object = getMaps()->getObject (path))
        return subscribeToObject (object, parameters, socket, subscribe);

    if (auto* owner = getMaps()->getObjectAndProperty (propertyPath, property))
    {
        // "devices/0/Name" is the same property, and its changes come under its own path
        const auto ownPath = getMaps()->getPropertyPath (owner, property);
        last = { propertyPath.substring (0, ownerLength), ownPath.upToLastOccurrenceOf ("/", true, false),
                 owner };
        subscribeToProperty (owner, property, ownPath, propertyPath, socket, subscribe);
    }
    else if (! subscribe)
        mPathCallbacks.remove (propertyPath, socket);
    else if (getMaps()->getObject (propertyPath) == nullptr)
        sendErrorMessage (juce::URL (propertyPath), "Unable to resolve path for subscribe.", socket);
}

void ZTSrv_Server::subscribeToObject (ZTSrv_Object* object, ZTSrv_Parameters& parameters, Ntwk_Socket* socket,
                                      bool subscribe)
{
    // Only noted here; goOnSubscribing() carries it out, perhaps in a later slice. The path is
    // kept instead of the pointer because the object may have gone by then.
    mSubscribeRequest->objects.push_back (getMaps()->getObjectPath (object));
    const ZTSrv_Parameters::StLevel level (&parameters);

    if (level.isActive() || parameters.recursive)
        subscribeToObjectChildren (object, parameters, socket, subscribe);
}

void ZTSrv_Server::subscribeToProperties (const juce::String& objectPath, Ntwk_Socket* socket, bool subscribe)
{
    auto* object = getMaps()->getObject (objectPath);

    if (object == nullptr) // gone meanwhile
        return;

    std::vector<ZTSrv_Property> properties;
    getMaps()->getObjectProperties (object, properties);
    // Avoids a double slash: "a/b" becomes "a/b/", while "a/" stays as it is.
    const auto prefix = objectPath.endsWithChar ('/') ? objectPath : objectPath + "/";

    for (const auto property : properties)
    {
        const auto path = prefix + getMaps()->propertyToString (property);
        subscribeToProperty (object, property, path, path, socket, subscribe);
    }
}

/** The subscriber gets the present value at once, under the path it asked for. */
void ZTSrv_Server::subscribeToProperty (ZTSrv_Object* object, ZTSrv_Property property,
                                        const juce::String& path, const juce::String& askedPath,
                                        Ntwk_Socket* socket, bool subscribe)
{
    // Only this socket's entry goes; the callback that the tree was asked for is not taken back
    // here.
    if (! subscribe)
        return mPathCallbacks.remove (path, socket);

    // Changes are registered under the property's own path, whatever path was asked for. The root
    // flag matters in unloadSession(), which keeps the root object's subscriptions.
    mPathCallbacks.add (path, socket, getMaps()->isRootObject (object));
    addPropertyCallback (object, property);
    sendUpdateCommand (askedPath + "/value", socket, object, property);
}

bool ZTSrv_Server::isPathConnected (const juce::String& path, Ntwk_Socket* socket) const
{
    return mPathCallbacks.exists (path, socket);
}

/** Whether subscribers will hear of the property with the next turn. */
bool ZTSrv_Server::isUpdateWaiting (const juce::String& propertyPath) const
{
    // The queues use the path with its ending as key: "devices/0/Name" waits as
    // "devices/0/Name/value".
    const auto path = propertyPath + "/value";
    return mUpdateQueue.count (path) != 0 || mMeterQueue.count (path) != 0;
}

void ZTSrv_Server::sendUpdateValue (const juce::URL& url, Ntwk_Socket* socket)
{
    const auto path = Ntwk_Utils::getPath (url);
    ZTSrv_Property property = -1;

    // The answer carries the request's URL with its query. A property is tried first, and an
    // object answers with all of its properties in one update.
    if (auto* owner = getMaps()->getObjectAndProperty (withoutEnding (path, { "/value" }), property))
        sendUpdateCommand (url.toString (true), socket, owner, property);
    else if (auto* object = getMaps()->getObject (path))
        sendObjectValue (url, object, socket);
    else
        sendErrorMessage (url, "Unable to resolve path for update.", socket);
}

void ZTSrv_Server::sendObjectValue (const juce::URL& url, ZTSrv_Object* object, Ntwk_Socket* socket)
{
    std::vector<ZTSrv_Property> properties;
    getMaps()->getObjectProperties (object, properties);
    Ntwk_UpdateCommand update (url);

    for (const auto property : properties)
        addPropertyArrayEntry (object, property, update);

    sendCommand (update, socket);
}

//==================================================================================================================

void ZTSrv_Server::SendUpdateQueue (UpdateQueue& queue, bool ignoreSleep)
{
    // sending may lead to further changes, which belong to the next turn
    UpdateQueue updates;
    updates.swap (queue);
    ZTSrv_MultiUpdates together;
    // Held until the end of the method, after the collected updates have left, so that a socket
    // gets the whole turn in one piece. A deque builds its elements in place and does not move
    // them when it grows.
    std::deque<Ntwk_Socket::StTogether> onePieceForEach;

    if (! updates.empty())
        for (auto* socket : getSockets())
            onePieceForEach.emplace_back (*socket);

    for (auto& [path, info] : updates)
        if (info.mCommand != nullptr)
            sendCommandToConnections (path, info, together, ignoreSleep);

    sendMultiUpdates (together, ignoreSleep);
}

void ZTSrv_Server::sendAllThatWaits()
{
    SendUpdateQueue (mUpdateQueue, true);

    // The collections are emptied but their entries stay, so a list that is still being subscribed
    // to goes on collecting.
    for (auto& first : mFirstValues)
        sendMultiUpdates (first.second, true);
}

/** Most meters would soon be right again, but a clip that is held comes only once. */
void ZTSrv_Server::sendMissedUpdates (Ntwk_Socket* socket)
{
    // Only paths were noted, so a property that changed a hundred times is sent once, with its
    // present value. The set is emptied before anything is sent.
    const auto missed = std::exchange (mMissedUpdates[socket], {});
    const ZTSrv_StMultiUpdates together (this, true);

    for (auto& path : missed)
    {
        const auto propertyPath = withoutEnding (path, { "/value" });
        ZTSrv_Property property = -1;

        // The object may have gone, or the client may have unsubscribed, while it slept.
        if (auto* object = getMaps()->getObjectAndProperty (propertyPath, property);
            object != nullptr && isPathConnected (propertyPath, socket))
            sendUpdateCommand (path, socket, object, property);
    }
}

void ZTSrv_Server::sendCommandToConnections (const juce::String& path, const ZTSrv_UpdateInfo& info,
                                             ZTSrv_MultiUpdates& updates, bool ignoreSleep)
{
    const auto* sockets = mPathCallbacks.findSockets (withoutEnding (path, { "/value" }));

    if (sockets == nullptr)
        return;

    const auto write = [&info] (const juce::URL* url)
    { return std::make_shared<const std::string> (info.mCommand->StreamOut (url)->begin()); };

    // Written when first needed and then shared: a setter and three watchers need two texts, not
    // four. Sharing also lets ZTSrv_MultiUpdates::send() see that clients have the same list.
    std::shared_ptr<const std::string> textForAll;

    for (auto* socket : *sockets)
    {
        // Only clients in multi mode are spared while they sleep; the others get every update.
        if (! ignoreSleep && isMultiModeSubscribe (socket) && GetSleepMode (socket))
        {
            mMissedUpdates[socket].insert (path);
            continue;
        }

        // only the setter sees its own query, and in it the number of its set
        const auto isSetter = socket == info.mSocket.get();

        if (! isSetter && textForAll == nullptr)
            textForAll = write (nullptr);

        const auto text = isSetter ? write (&info.mURL) : textForAll;

        // a change must not arrive before the value that it follows
        const auto first = mFirstValues.find (socket);

        if (first != mFirstValues.end())
            first->second.add (socket, text);
        else if (isMultiModeSubscribe (socket))
            updates.add (socket, text);
        else if (socket->isConnected())
            socket->sendMessage ({ text->c_str(), text->size() + 1 });
    }
}

void ZTSrv_Server::sendMultiUpdates (ZTSrv_MultiUpdates& updates, bool ignoreSleep)
{
    // send() forgets what this filter refuses, so a sleeping client's paths must be noted in
    // mMissedUpdates beforehand, as sendCommandToConnections() does.
    updates.send ([this, ignoreSleep] (Ntwk_Socket* socket)
                  { return ignoreSleep || ! GetSleepMode (socket); });
}
