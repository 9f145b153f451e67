#include "server/tree/ZTSrv_Server.h"

#include "platform/ZTFileOps.h"
#include "server/transport/Ntwk_ID.h"
#include "server/transport/Ntwk_Utils.h"

#include <cstdarg>

namespace
{
constexpr auto cSleepPath = "/Sleep";
constexpr int cSleepingWaitMs = 100, cAwakeWaitMs = 1;
constexpr int cMaxUserMessageBytes = 4096;
constexpr auto cDiskRefused = "The disk did not take the file.";

ZTSrv_Server* gEngine = nullptr;

/** All sockets of such a server. */
struct ClientSocket : Ntwk_Socket
{
    using Ntwk_Socket::Ntwk_Socket;
    const ZTSrv_Client::Ptr client = std::make_shared<ZTSrv_Client>();
};

juce::var makeObject() { return new juce::DynamicObject(); }

juce::String withStatus (const char* text, int status)
{
    return juce::String (text) + "  Status = " + juce::String (status);
}
} // namespace

//==================================================================================================================

bool ZTSrv_Server::StInSet::sValue = false;
juce::WeakReference<Ntwk_Socket> ZTSrv_Server::StInSet::sSocket;
juce::URL ZTSrv_Server::StInSet::sURL;

ZTSrv_Server::StInSet::StInSet (Ntwk_Socket* socket, const juce::URL* url)
    : mValue (sValue), mSocket (sSocket), mURL (sURL)
{
    sValue = true;
    sSocket = socket;
    sURL = url != nullptr ? *url : juce::URL();
}

ZTSrv_Server::StInSet::~StInSet()
{
    sValue = mValue;
    sSocket = mSocket;
    sURL = mURL;
}

//==================================================================================================================

ZTSrv_Server::ZTSrv_Server() : Ntwk_Server ({}, true, false, true)
{
    if (gEngine == nullptr)
        gEngine = this;
}

ZTSrv_Server::~ZTSrv_Server()
{
    if (gEngine == this)
        gEngine = nullptr;
}

ZTSrv_Server* ZTSrv_Server::get() { return gEngine; }

Ntwk_Socket* ZTSrv_Server::createSocket (Ntwk_Client*, const Ntwk_ServerInfo*)
{
    return new ClientSocket (*this, nullptr);
}

void ZTSrv_Server::commandReceived (Ntwk_Socket* socket, Ntwk_Command& command)
{
    if (socket == nullptr)
        return;

    const auto code = command.GetCommand();
    const bool changesSomething = code == Ntwk_Command::set || code == Ntwk_Command::post;

    if (! changesSomething && ! socket->isConnected())
        return; // who only wanted to know something no longer does

    switch (code)
    {
        case Ntwk_Command::get:
            receiveGet (Ntwk_GetCommand (&command), socket);
            break;
        case Ntwk_Command::set:
            receiveSet (Ntwk_SetCommand (&command), socket);
            break;
        case Ntwk_Command::post:
            receivePost (Ntwk_PostCommand (&command), socket);
            break;
        case Ntwk_Command::subscribe:
        case Ntwk_Command::unsubscribe:
            receiveSubscribe (command, socket, code == Ntwk_Command::subscribe);
            break;
        default:
            break;
    }
}

//==================================================================================================================

void ZTSrv_Server::sendCommand (Ntwk_Command& command, Ntwk_Socket* socket, const juce::URL* url)
{
    if (socket != nullptr)
    {
        socket->sendCommand (command, url);
        return;
    }

    const auto& text = *command.StreamOut();

    for (auto* client : getSockets())
        if (client->hasSettledFraming())
            client->sendAsToAll (text);
}

void ZTSrv_Server::sendErrorMessage (const juce::URL& url, const juce::String& text, Ntwk_Socket* socket)
{
    Ntwk_UpdateCommand update (url);
    update.setError (text);
    sendCommand (update, socket);
}

void ZTSrv_Server::sendLogMessage (const juce::URL& url, const juce::String& text, Ntwk_Socket* socket)
{
    Ntwk_UpdateCommand update (url);
    update.setLog (text);
    sendCommand (update, socket);
}

void ZTSrv_Server::sendUserMessage (Ntwk_Socket* socket, const char* format, ...)
{
    char text[cMaxUserMessageBytes];
    va_list arguments;
    va_start (arguments, format);
    vsnprintf (text, sizeof (text), format, arguments);
    va_end (arguments);

    Ntwk_SetCommand message ("message",
                             juce::String::createStringFromData (text, static_cast<int> (strlen (text))));
    sendCommand (message, socket);
}

//==================================================================================================================

void ZTSrv_Server::getCommandParameters (const Ntwk_Command& command, ZTSrv_Parameters& parameters) const
{
    const std::pair<const char*, bool*> flags[] = {
        { "properties", &parameters.properties }, { "children", &parameters.children },
        { "commands", &parameters.commands },     { "propinfo", &parameters.propinfo },
        { "propvalue", &parameters.propvalue },   { "flatvalue", &parameters.flatvalue },
        { "cmdparams", &parameters.cmdparams },   { "recursive", &parameters.recursive }
    };

    for (auto& [name, flag] : flags)
        if (const auto value = command.GetParameter (name); value.isNotEmpty())
            *flag = value.getIntValue() != 0;

    if (const auto levels = command.GetParameter ("levels"); levels.isNotEmpty())
        parameters.levels = levels.getIntValue();

    if (const auto names = command.GetParameter ("propfilter"); names.isNotEmpty())
        parameters.setPropertyFilter (names);

    if (const auto types = command.GetParameter ("without"); types.isNotEmpty())
        parameters.leaveOut (types);
}

void ZTSrv_Server::receiveGet (const Ntwk_GetCommand& command, Ntwk_Socket* socket)
{
    const auto& url = command.getURL();
    const auto text = url.toString (false);

    if (text == "ping")
        return receiveGetPing (socket);

    if (text == "pong")
        return;

    if (text == cSleepPath)
        return receiveGetSleepMode (socket);

    ZTSrv_Parameters parameters (url);
    getCommandParameters (command, parameters);
    parameters.asker = getClient (socket);

    const auto path = Ntwk_Utils::getPath (url);
    auto& maps = *getMaps();
    ZTSrv_Property property = -1;
    juce::String name;

    // Who reads what goes with a value reads it again when he hears of another value. So he must have heard of all that
    // the answer knows.
    if (! path.endsWith ("/value"))
        SendUpdateQueue (mUpdateQueue, true);

    if (maps.getObject (path) != nullptr)
        sendObjectInfo (url, path, parameters, socket);
    else if (auto* owner = maps.getObjectAndProperty (path, property))
        sendPropertyInfo (url, owner, property, parameters, socket);
    else if (auto* target = maps.getObjectAndCommand (path, name))
        sendCommandInfo (url, target, name, parameters, socket);
    else
        sendPropertyAttr (url, path, socket);
}

void ZTSrv_Server::receiveGetPing (Ntwk_Socket* socket)
{
    Ntwk_UpdateCommand pong (juce::URL ("pong"), true);
    sendCommand (pong, socket);
}

struct ZTSrv_Server::Description
{
    struct Part
    {
        juce::String path;
        juce::var description;
        int level;
    };

    const juce::URL url;
    ZTSrv_Parameters parameters;
    juce::var whole = makeObject();
    std::deque<Part> missing;
    bool isLong = false;
};

/** Whoever wants a whole object lets those pass who have a short question. */
void ZTSrv_Server::sendObjectInfo (const juce::URL& url, const juce::String& path,
                                   const ZTSrv_Parameters& parameters, Ntwk_Socket* socket)
{
    const auto description = std::make_shared<Description> (Description{ url, parameters });
    description->missing.push_back ({ path, description->whole, parameters.getLevel() });
    socket->continueWith ([this, description, socket] { goOnDescribing (description, socket); });
}

void ZTSrv_Server::goOnDescribing (const std::shared_ptr<Description>& description, Ntwk_Socket* socket)
{
    if (! socket->isConnected())
        return;

    const auto start = juce::Time::getMillisecondCounter();
    auto& [url, parameters, whole, missing, isLong] = *description;

    {
        const juce::ScopedValueSetter<Description*> present (mDescription, description.get());
        const auto readings = readTogether();

        for (; ! missing.empty(); missing.pop_front())
        {
            if (juce::Time::getMillisecondCounter() - start >= cSliceMs)
            {
                isLong = true;
                return socket->continueWith ([this, description, socket]
                                             { goOnDescribing (description, socket); });
            }

            auto& part = missing.front();
            parameters.setLevel (part.level);

            if (auto* object = getMaps()->getObject (part.path)) // else gone meanwhile
                getObjectInfoVar (object, parameters, part.description);
        }
    }

    if (! isLong)
    {
        Ntwk_UpdateCommand update (url, whole);
        return sendCommand (update, socket);
    }

    // to write the text of a large mixer takes as long as to describe it
    const auto text = std::make_shared<juce::MemoryBlock>();
    socket->continueAfter (
        [url = url, tree = std::exchange (whole, {}), text]() mutable
        {
            Ntwk_UpdateCommand update (url, std::exchange (tree, {}));
            *text = *update.StreamOut();
        },
        [socket, text] { socket->sendMessage (*text); });
}

void ZTSrv_Server::describeChild (ZTSrv_Object* child, ZTSrv_Parameters& parameters, juce::var& description)
{
    if (mDescription != nullptr)
        mDescription->missing.push_back (
            { getMaps()->getObjectPath (child), description, parameters.getLevel() });
    else
        getObjectInfoVar (child, parameters, description);
}

void ZTSrv_Server::sendPropertyInfo (const juce::URL& url, ZTSrv_Object* object, ZTSrv_Property property,
                                     ZTSrv_Parameters& parameters, Ntwk_Socket* socket)
{
    auto description = makeObject();
    getPropertyVar (object, property, parameters, description);
    Ntwk_UpdateCommand update (url, description);
    sendCommand (update, socket);
}

void ZTSrv_Server::sendCommandInfo (const juce::URL& url, ZTSrv_Object* object, const juce::String& name,
                                    ZTSrv_Parameters& parameters, Ntwk_Socket* socket)
{
    auto description = makeObject();
    getCommandVar (object, name, parameters, description);
    Ntwk_UpdateCommand update (url, description);
    sendCommand (update, socket);
}

void ZTSrv_Server::sendPropertyAttr (const juce::URL& url, const juce::String& path, Ntwk_Socket* socket)
{
    const auto slash = path.lastIndexOfChar ('/');
    ZTSrv_Property property = -1;

    const auto attribute = path.substring (slash + 1);

    if (auto* object =
            slash >= 2 ? getMaps()->getObjectAndProperty (path.substring (0, slash), property) : nullptr)
    {
        ZTSrv_Parameters parameters (url);
        (attribute == "value" ? parameters.propinfo : parameters.propvalue) = false;

        auto description = makeObject();
        getPropertyVar (object, property, parameters, description);

        if (attribute.isNotEmpty() && description.hasProperty (attribute))
        {
            Ntwk_UpdateCommand update (url, description[juce::Identifier (attribute)]);
            sendCommand (update, socket);
            return;
        }
    }

    sendErrorMessage (url, "Unable to resolve path for get.", socket);
}

void ZTSrv_Server::getObjectPropertyVar (ZTSrv_Object* object, ZTSrv_Parameters& parameters,
                                         juce::var& description)
{
    if (! parameters.properties)
        return;

    std::vector<ZTSrv_Property> properties;
    getMaps()->getObjectProperties (object, properties);

    if (properties.empty())
        return;

    auto collection = makeObject();

    for (const auto property : properties)
    {
        const auto name = getMaps()->propertyToString (property);

        if (property == -1 || ! parameters.showProperty (name))
            continue;

        auto entry = makeObject();

        if (getPropertyVar (object, property, parameters, entry))
            collection.getDynamicObject()->setProperty (name, entry);
    }

    description.getDynamicObject()->setProperty ("properties", collection);
}

//==================================================================================================================

void ZTSrv_Server::receiveSet (const Ntwk_SetCommand& command, Ntwk_Socket* sender)
{
    const auto& url = command.getURL();

    if (setsSleepMode (url))
        return SetSleepMode (command, sender);

    if (mIsInSet && ! mayInterrupt (url))
    {
        sendErrorMessage (url, "Set was being re-entered most likely due to a dialog being posted.", sender);
        receiveGet (Ntwk_GetCommand (url.toString (true)), sender);
        return;
    }

    const juce::ScopedValueSetter<bool> inSet (mIsInSet, true);
    const StInSet setter (sender, &url);
    const ZTSrv_Client::StRequest request (getClient (sender));

    // setting may show a dialog, and the client may be gone when it closes
    const juce::WeakReference<Ntwk_Socket> socket (sender);
    const ZTFileOps::StDiskLater written ([&] (auto work) { tellOfFailure (url, std::move (work), socket); });
    ZTSrv_Property property = -1;

    if (auto* object = getMaps()->getObjectAndProperty (
            withoutEnding (Ntwk_Utils::getPath (url), { "/value" }), property))
    {
        const auto propertyPath = getMaps()->getPropertyPath (object, property);
        const auto status =
            setObjectValue (object, property, command, command.GetParameter ("flags").getIntValue());

        if (socket == nullptr)
            return;

        if (status != 0)
            sendErrorMessage (
                url, withStatus ("Unable to set value.", status) + whyRefused (object, property), socket);
        else if (! mPathCallbacks.exists (propertyPath, socket) || ! isUpdateWaiting (propertyPath))
            sendUpdateValue (url, socket);
    }
    else
        sendErrorMessage (url, "Unable to resolve path for set.", sender);
}

/** What a set has changed counts at once, and the same hand may already turn the next knob. */
void ZTSrv_Server::tellOfFailure (const juce::URL& url, std::function<bool()> waitForDisk,
                                  const juce::WeakReference<Ntwk_Socket>& socket)
{
    const auto isWritten = std::make_shared<bool> (false);
    ZTBackground::wait ([isWritten, wait = std::move (waitForDisk)] { *isWritten = wait(); },
                        [this, url, isWritten, socket]
                        {
                            if (! *isWritten && socket != nullptr)
                                sendErrorMessage (url, cDiskRefused, socket);
                        });
}

ZTSrv_Client::Ptr ZTSrv_Server::getClient (Ntwk_Socket* socket)
{
    const auto& client = static_cast<ClientSocket*> (socket)->client;
    client->isThisUser = socket->getPeerNetworkID() == Ntwk_ID::get();
    return client;
}

void ZTSrv_Server::receiveSetOfGoneClient (const Ntwk_SetCommand& command, const ZTSrv_Client::Ptr& client)
{
    const juce::ScopedValueSetter<bool> inSet (mIsInSet, true);
    const StInSet setter (nullptr, &command.getURL());
    const ZTSrv_Client::StRequest request (client);
    ZTSrv_Property property = -1;

    if (auto* object = getMaps()->getObjectAndProperty (
            withoutEnding (Ntwk_Utils::getPath (command.getURL()), { "/value" }), property))
        setObjectValue (object, property, command, command.GetParameter ("flags").getIntValue());
}

void ZTSrv_Server::receivePost (const Ntwk_PostCommand& command, Ntwk_Socket* sender)
{
    const auto& url = command.getURL();
    const auto path = Ntwk_Utils::getPath (url);
    auto arguments = command.getData();

    auto* object = getMaps()->getObject (path);
    auto name = arguments.getProperty ("command", {}).toString();

    if (object == nullptr)
    {
        const auto slash = path.lastIndexOfChar ('/');
        auto parent = path.substring (0, slash + 1);
        Ntwk_Utils::fixPath (parent);

        name = slash >= 0 ? path.substring (slash + 1) : juce::String();
        object = name.isNotEmpty() && parent.isNotEmpty() ? getMaps()->getObject (parent) : nullptr;
    }

    if (name.isEmpty())
        return sendErrorMessage (url, "Unable to resolve the command for the post.", sender);

    if (object == nullptr)
        return sendErrorMessage (url, "Unable to resolve path for set.", sender);

    beginPost (sender, object, name, arguments,
               [this, url, socket = juce::WeakReference<Ntwk_Socket> (sender),
                client = getClient (sender)] (const auto& command)
               {
                   // What a client has asked for who has gone is carried out, too.
                   const ZTSrv_Client::StRequest request (client);
                   auto result = makeObject();
                   ZTFileOps::StDiskLater written;
                   const auto status = command (result);
                   auto onDisk = written.takeRest();
                   if (socket != nullptr) // then its server is there as well
                       answerPost (url, status, result, std::move (onDisk), socket);
                   else if (onDisk != nullptr)
                       ZTBackground::wait (std::move (onDisk));
               });
}

void ZTSrv_Server::beginPost (Ntwk_Socket*, ZTSrv_Object* object, const juce::String& name,
                              const juce::var& arguments, const Run& run)
{
    run (
        [&] (juce::var& result)
        {
            auto command = name;
            auto in = arguments;
            return postCommand (object, command, in, result);
        });
}

void ZTSrv_Server::answerPost (const juce::URL& url, int status, const juce::var& result,
                               std::function<bool()> waitForDisk, Ntwk_Socket* socket)
{
    if (status == 0)
        return sendResult (url, result, std::move (waitForDisk), socket);
    if (waitForDisk != nullptr)
        ZTBackground::wait (std::move (waitForDisk));
    sendErrorMessage (url,
                      result.hasProperty ("error") ? result["error"].toString()
                                                   : withStatus ("Unable to execute command.", status),
                      socket);
}

/** Whoever hears that something is saved may pull the plug. */
void ZTSrv_Server::sendResult (const juce::URL& url, const juce::var& result,
                               std::function<bool()> waitForDisk, Ntwk_Socket* socket)
{
    if (waitForDisk == nullptr)
    {
        Ntwk_UpdateCommand update (url, result);
        return sendCommand (update, socket);
    }

    // Mostly his next answer comes behind this one. But he may be at a fader, and the disk be away.
    constexpr int momentMs = 50;
    const auto letGoOn = socket->hold();
    juce::Timer::callAfterDelay (momentMs, letGoOn);
    const auto isWritten = std::make_shared<bool> (false);
    ZTBackground::wait (
        [isWritten, wait = std::move (waitForDisk)] { *isWritten = wait(); },
        [this, url, result, isWritten, letGoOn, client = juce::WeakReference<Ntwk_Socket> (socket)]
        {
            letGoOn();
            if (client != nullptr && *isWritten)
                sendResult (url, result, {}, client);
            else if (client != nullptr)
                sendErrorMessage (url, cDiskRefused, client);
        });
}

//==================================================================================================================

bool ZTSrv_Server::GetSleepMode (Ntwk_Socket* socket) const
{
    const auto found = mSleepModes.find (socket);
    return found != mSleepModes.end() && found->second;
}

bool ZTSrv_Server::setsSleepMode (const juce::URL& url)
{
    return withoutEnding (Ntwk_Utils::getPath (url), { "/value" }) == cSleepPath;
}

void ZTSrv_Server::SetSleepMode (const Ntwk_SetCommand& command, Ntwk_Socket* socket)
{
    bool sleeps = false;

    if (socket == nullptr || ! command.GetBoolValue (sleeps))
        return;

    const bool slept = std::exchange (mSleepModes[socket], sleeps);
    socket->setWaitTime (sleeps ? cSleepingWaitMs : cAwakeWaitMs);

    if (slept && ! sleeps)
        sendMissedUpdates (socket);
}

void ZTSrv_Server::receiveGetSleepMode (Ntwk_Socket* socket)
{
    const auto describe = [this] (Ntwk_Socket* client)
    {
        auto entry = makeObject();
        entry.getDynamicObject()->setProperty ("socketID", client->getSocketID());
        entry.getDynamicObject()->setProperty ("value", GetSleepMode (client));
        return entry;
    };

    juce::Array<juce::var> sockets;

    for (auto* client : getSockets())
        sockets.add (describe (client));

    auto report = describe (socket);
    report.getDynamicObject()->setProperty ("sockets", sockets);

    Ntwk_UpdateCommand update (juce::URL (cSleepPath), report);
    sendCommand (update, socket);
}

bool ZTSrv_Server::ClientsRequireMeters() const
{
    const auto sockets = getSockets();
    return std::any_of (sockets.begin(), sockets.end(),
                        [this] (auto* socket) { return ! GetSleepMode (socket); });
}
