#include "server/mixer/CMxNtwk_Server.h"

#include "engine/buses/CMxIORoutes.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/CMxContainer.h"
#include "engine/model/CMxPathConverter.h"
#include "engine/model/StMixerState.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/session/CommandInTurn.h"
#include "engine/session/SessionAhead.h"
#include "engine/settings/GlobalSettings.h"
#include "platform/ZTFolders.h"
#include "platform/ZTVersion.h"
#include "server/mixer/DisplayStrings.h"
#include "server/mixer/FileProperties.h"
#include "server/mixer/OutsideAccess.h"
#include "server/mixer/StPropertyRead.h"
#include "server/mixer/TreeChanges.h"
#include "server/transport/Ntwk_Utils.h"
#include "vocabulary/Refusals.h"

namespace
{
constexpr DMixer::Property cMeterProperties[] = { kPropMeterLevel,      kPropMeterLevel2, kPropMeterPeakLevel,
                                                  kPropMeterPeakLevel2, kPropMeterClip,   kPropMeterClip2,
                                                  kPropMeterPulse };

/** What is pressed while music plays. */
constexpr DMixer::Property cPlayedSwitches[] = { kPropMute,      kPropSolo,         kPropSoloClear,
                                                 kPropDimOn,     kPropMixToMono,    kPropTalkbackOn,
                                                 kPropHP1Bypass, kPropHP2Bypass,    kPropHP3Bypass,
                                                 kPropHP4Bypass, kPropAux1Bypass,   kPropAux2Bypass,
                                                 kPropBypass,    kPropUndoRecording };

template <size_t size>
bool isIn (const DMixer::Property (&list)[size], DMixer::Property property)
{
    return std::find (std::begin (list), std::end (list), property) != std::end (list);
}

bool isMeter (DMixer::Property property) { return isIn (cMeterProperties, property); }

DMixer::Property toProperty (ZTSrv_Property property) { return static_cast<DMixer::Property> (property); }

PropertyType getType (DMixer::Property property)
{
    return g_PropertyDescriptions[static_cast<size_t> (property)].type;
}

juce::var makeObject() { return new juce::DynamicObject(); }

/** The value as the wire carries it; void when it has no such form. */
juce::var toVar (CMxBase& object, DMixer::Property property, const DMixer::PropValue& value)
{
    if (object.ExportedAsString (property))
        return DisplayStrings::fromValue (object, property, value.GetInt()).toString();

    juce::var result;

    if (getType (property) == kPTObjectType)
        return value.GetInt();

    if (getType (property) != kPTList)
        return CMxNtwk_Maps::getPropertyValueVar (property, value, result) ? result : juce::var();

    if (const auto* texts = static_cast<const juce::StringArray*> (value.GetPointer()))
        return *texts;

    return {};
}

/** The mixers in their order, by their identity. */
juce::Array<juce::var> readPlaces()
{
    juce::Array<juce::var> mixers;
    if (auto* root = DMixer::GetRoot())
        for (auto* mixer : root->MixersByPosition())
            mixers.add (static_cast<int> (mixer->GetObjectID()));
    return mixers;
}

/** The tree, and what a unit says of itself. A console asks for other things in the middle of a drag. */
bool tellsPlaces (const juce::String& path)
{
    const auto names = juce::StringArray::fromTokens (path, "/", {});
    return path == "/"
           || (names[1] == "devices"
               && ! juce::StringArray ("inputs", "auxs", "outputs").contains (names[3]));
}

/** Whether any of a command's arguments is the path of a unit, or of what belongs to one. */
bool namesUnit (const juce::var& arguments)
{
    if (const auto* list = arguments.getArray())
        return std::any_of (list->begin(), list->end(), namesUnit);
    if (auto* object = arguments.getDynamicObject())
        return std::any_of (object->getProperties().begin(), object->getProperties().end(),
                            [] (const auto& entry) { return namesUnit (entry.value); });
    return arguments.isString() && arguments.toString().startsWith ("/devices/");
}

/** Whether it means another unit when units have changed places. */
bool concernsUnit (const Ntwk_Command& command)
{
    const bool isPost = command.GetCommand() == Ntwk_Command::post; // which names objects among its arguments
    return ((command.GetCommand() == Ntwk_Command::set || isPost)
            && Ntwk_Utils::getPath (command.getURL()).startsWith ("/devices/"))
           || (isPost && namesUnit (command.getData()));
}
} // namespace

CMxNtwk_Server::CMxNtwk_Server() : mObjectCallbacks (_propertyChangeCallback, this) {}

CMxNtwk_Server::~CMxNtwk_Server() = default;

void CMxNtwk_Server::TellAll (const juce::String& path, const juce::var& data)
{
    Ntwk_UpdateCommand update (juce::URL (path), data);
    sendCommand (update, nullptr);
}

void CMxNtwk_Server::Tell (const ZTSrv_Client& client, const juce::String& path, const juce::var& data)
{
    Ntwk_UpdateCommand update (juce::URL (path), data);

    for (auto* socket : getSockets())
        if (getClient (socket).get() == &client)
            sendCommand (update, socket);
}

bool CMxNtwk_Server::initialize()
{
    auto* root = CMxPathConverter::PathToObject ("/");

    if (root == nullptr)
        return false;

    mObjectCallbacks.addPropertyCallback (root, kPropMixerState);
    // sends the meters, whoever asked for the pulse
    mObjectCallbacks.addPropertyCallback (root, kPropMeterPulse);
    return startNetworking();
}

bool CMxNtwk_Server::startNetworking()
{
    Ntwk_Connection::setRequiresOwnHostName (DMixer::GetGlobalSettings()->GetRequireOwnHostName());

    const auto isListening = initializeServer ("_ztmixer._tcp.", "ZT Mixer", Ntwk_Utils::getMixerPort(),
                                               "This is a Zentara Audio mixing server.", false);
    return ZTSrv_Server::startNetworking() && isListening;
}

void CMxNtwk_Server::shutdown()
{
    stopNetworking();
    ZTSrv_Server::shutdown();
}

//==================================================================================================================

void CMxNtwk_Server::httpGetReceived (Ntwk_Socket* socket, const juce::String&)
{
    const juce::String port (getBoundPort());
    const auto page = "<!DOCTYPE html>\r\n<html>\r\n<head><title>ZT Mixer Engine</title></head>\r\n<body>\r\n"
                      "<h1>ZT Mixer Engine "
                      + juce::String (ZTVersion::text)
                      + "</h1>\r\n<p>The mixer runs. Programs control it on this port, " + port
                      + ", with texts that end in a NUL byte or as WebSocket messages:</p>\r\n"
                        "<pre>printf 'get /\\0' | nc -q1 127.0.0.1 "
                      + port
                      + "</pre>\r\n<p>The console opens when zt-mixer-engine is started "
                        "again.</p>\r\n</body>\r\n</html>\r\n";
    socket->sendHTTPMessage ({ page.toRawUTF8(), page.getNumBytesAsUTF8() });
}

/** Levels, and some switches. They leave the tree as it is, so nobody has to answer a question first. */
bool CMxNtwk_Server::isPlayed (const juce::URL& url)
{
    ZTSrv_Property number = -1;
    if (mMaps.getObjectAndProperty (withoutEnding (Ntwk_Utils::getPath (url), { "/value" }), number)
        == nullptr)
        return false;

    const auto property = toProperty (number);
    return getType (property) == kPTFloat || isIn (cPlayedSwitches, property);
}

/** Each route would ask the driver for each of its properties. */
std::shared_ptr<void> CMxNtwk_Server::readTogether()
{
    return std::make_shared<CMxIORoutes::StReadTogether>();
}

/** Were the end of an undo step refused, all later changes would belong to it; a fader would jump back under the hand. */
bool CMxNtwk_Server::mayInterrupt (const juce::URL& url) { return isPlayed (url); }

void CMxNtwk_Server::placesHaveChanged()
{
    mUninformed.clear();
    for (const auto& socket : getSockets())
        mUninformed.insert (getClient (socket));
    mPlacesChangedAt = juce::Time::getMillisecondCounter();
    ++mNumPlaceChanges;
}

bool CMxNtwk_Server::isOutdated (Ntwk_Socket* socket, const Ntwk_Command& command)
{
    constexpr juce::uint32 untilTheyKnowMs = 1000; // for those who never ask

    if (mUninformed.count (getClient (socket)) == 0)
        return false;
    if (! alwaysAsks (socket) && juce::Time::getMillisecondCounter() - mPlacesChangedAt > untilTheyKnowMs)
    {
        mUninformed.erase (getClient (socket));
        return false;
    }

    const auto verb = command.GetCommand();
    const auto path = Ntwk_Utils::getPath (command.getURL());
    if ((verb == Ntwk_Command::get || verb == Ntwk_Command::subscribe) && tellsPlaces (path))
    {
        mUninformed.erase (getClient (socket));
        return false;
    }
    return concernsUnit (command);
}

void CMxNtwk_Server::commandReceived (Ntwk_Socket* socket, Ntwk_Command& command)
{
    if (isOutdated (socket, command))
        return sendErrorMessage (command.getURL(), Refusals::placesHaveChanged, socket);

    const auto property = findFileProperty (command);
    if (property && command.GetCommand() == Ntwk_Command::get)
        return joinDiskLine (socket, { [self = juce::WeakReference<CMxNtwk_Server> (this),
                                        socket = juce::WeakReference<Ntwk_Socket> (socket), command]() mutable
                                       {
                                           if (self != nullptr && socket != nullptr)
                                               self->ZTSrv_Server::commandReceived (socket, command);
                                       } });

    // A set inside a set is refused below. What is played never waits, or the next question would let a newer value
    // overtake it.
    if (command.GetCommand() != Ntwk_Command::set || StInSet::sValue || setsSleepMode (command.getURL())
        || (TreeChanges::arePutOff() && isPlayed (command.getURL())))
        return ZTSrv_Server::commandReceived (socket, command);

    const auto set = [self = juce::WeakReference<CMxNtwk_Server> (this),
                      socket = juce::WeakReference<Ntwk_Socket> (socket), client = getClient (socket),
                      command, places = mNumPlaceChanges]() mutable
    {
        if (self == nullptr)
            return;
        const bool isOutdated = places != self->mNumPlaceChanges && concernsUnit (command);
        if (socket == nullptr && ! isOutdated)
            self->receiveSetOfGoneClient (Ntwk_SetCommand (&command), client);
        else if (socket != nullptr && isOutdated)
            self->sendErrorMessage (command.getURL(), Refusals::placesHaveChanged, socket);
        else if (socket != nullptr)
            self->ZTSrv_Server::commandReceived (socket, command);
    };
    if (! property)
        return TreeChanges::run (set);
    joinDiskLine (socket, SessionAhead::open (*property, command.getData().toString(),
                                              [set] { TreeChanges::run (set); }));
}

void CMxNtwk_Server::beginPost (Ntwk_Socket* socket, ZTSrv_Object* object, const juce::String& name,
                                const juce::var& arguments, const Run& run)
{
    auto* const command = CMxNtwk_Maps::toMixerObject (object)->FindCommand (name);
    const auto disk = command != nullptr ? command->getDisk (arguments) : ObjectCommand::Disk::none;
    if (disk == ObjectCommand::Disk::none)
        return ZTSrv_Server::beginPost (socket, object, name, arguments, run);
    joinDiskLine (socket, CommandInTurn::make ([=] { return command->begin (arguments); }, run,
                                               disk == ObjectCommand::Disk::changesMix));
}

void CMxNtwk_Server::joinDiskLine (Ntwk_Socket* sender, DiskLine::Request request)
{
    const juce::WeakReference<Ntwk_Socket> socket (sender);
    const ZTSrv_Client::StRequest client (getClient (sender));
    if (! DiskLine::join (std::move (request)) && socket != nullptr)
        DiskLine::whenClientMayGoOn (socket->hold());
}

/** Nothing when the command reads and writes none. */
std::optional<DMixer::Property> CMxNtwk_Server::findFileProperty (const Ntwk_Command& command)
{
    const bool isSet = command.GetCommand() == Ntwk_Command::set;
    if (! isSet && command.GetCommand() != Ntwk_Command::get)
        return {};

    ZTSrv_Property number = -1;
    const auto path =
        withoutEnding (Ntwk_Utils::getPath (command.getURL()), { isSet ? "/value" : "/values" });
    const bool isThere = mMaps.getObjectAndProperty (path, number) != nullptr;
    const auto property = toProperty (number);
    return isThere && (isSet ? FileProperties::needDisk (property) : FileProperties::isList (property))
               ? std::make_optional (property)
               : std::nullopt;
}

void CMxNtwk_Server::startTellingPlaces (Ntwk_Socket* socket)
{
    checkPlaces (kMixerStateReady);
    tellPlaces ({ socket });
}

void CMxNtwk_Server::tellPlaces (const std::set<Ntwk_Socket*>& sockets)
{
    const auto tell = [this] (Ntwk_Socket* socket, const juce::Array<juce::var>& places)
    {
        Ntwk_UpdateCommand update (juce::URL ("/Places"), places);
        sendCommand (update, socket);
    };

    for (auto* socket : sockets)
    {
        if (GetSleepMode (socket))
            tell (socket, {}); // what changed while it slept waits under the old paths
        tell (socket, mPlaces);
    }
}

void CMxNtwk_Server::checkPlaces (int state)
{
    auto places = readPlaces();
    if (places == mPlaces)
        return;

    if (state == kMixerStateOrderChanged)
        sendAllThatWaits();
    else
    {
        mPlaces.clear(); // nobody knows since when they are others
        tellPlaces (getPlacesSockets());
    }
    mPlaces = std::move (places);
    tellPlaces (getPlacesSockets());
}

void CMxNtwk_Server::addPropertyCallback (ZTSrv_Object* object, ZTSrv_Property property)
{
    mObjectCallbacks.addPropertyCallback (CMxNtwk_Maps::toMixerObject (object), toProperty (property));
}

DMixer::Status CMxNtwk_Server::_propertyChangeCallback (DMixer::Property property,
                                                        const DMixer::PropValue& value, void* context,
                                                        DMixer::CMxObject* object)
{
    if (context != nullptr && object != nullptr)
        static_cast<CMxNtwk_Server*> (context)->propertyChangeCallback (property, value,
                                                                        static_cast<CMxBase*> (object));

    return DMixer::kStatusOk;
}

void CMxNtwk_Server::propertyChangeCallback (DMixer::Property property, const DMixer::PropValue& value,
                                             CMxBase* object)
{
    if (property == kPropMixerState)
    {
        // Later it would speak for the meters that have taken the old ones' places.
        SendUpdateQueue (mMeterQueue, false);
        const int state = value.GetInt();
        checkPlaces (state);
        if (state == kMixerStateOrderChanged
            || (state == kMixerStateReady && mLastState == kMixerStateBuilding))
            placesHaveChanged();
        mLastState = state;
        handleMixerState (state);
    }

    const auto propertyPath = mMaps.getPropertyPath (CMxNtwk_Maps::toServerObject (object), property);
    const auto updatePath = propertyPath + "/value";
    auto command = createPropertyValueCmd (object, property, value, updatePath);

    if (command == nullptr)
        return;

    if (isMeter (property))
    {
        AddUpdateCommandToQueue (mMeterQueue, updatePath, std::move (command));

        if (property == kPropMeterPulse)
            SendUpdateQueue (mMeterQueue, false);
    }
    else
        AddUpdateCommandToQueue (mUpdateQueue, updatePath, std::move (command));

    if (object->HasPropertyState (property))
    {
        Ntwk_UpdateCommand state (juce::URL (propertyPath + "/enabled"), object->GetPropertyState (property));
        sendCommand (state, nullptr);
    }
}

/** A session that is taken down takes the subscriptions with it; clients subscribe again when the next one is
    ready. */
void CMxNtwk_Server::handleMixerState (int state)
{
    if (state == mMixerState || (state != kMixerStateReady && state != kMixerStateUnloaded))
        return;

    mMixerState = state;

    if (state == kMixerStateUnloaded)
        unloadSession();
    else
        reloadSession();
}

std::unique_ptr<Ntwk_UpdateCommand> CMxNtwk_Server::createPropertyValueCmd (CMxBase* object,
                                                                            DMixer::Property property,
                                                                            const DMixer::PropValue& value,
                                                                            const juce::String& url)
{
    const auto data = toVar (*object, property, value);
    return data.isVoid() ? nullptr : std::make_unique<Ntwk_UpdateCommand> (juce::URL (url), data);
}

void CMxNtwk_Server::AddUpdateCommandToQueue (UpdateQueue& queue, const juce::String& path,
                                              std::unique_ptr<Ntwk_UpdateCommand> command)
{
    auto& info = queue[path];
    info.mCommand = std::move (command);

    // A later change that nobody asked for takes the place of the setter's answer, and still is that answer.
    if (Ntwk_Utils::getPath (StInSet::sURL) == path)
    {
        info.mSocket = StInSet::sSocket;
        info.mURL = StInSet::sURL;
    }
}

//==================================================================================================================

int CMxNtwk_Server::setObjectValue (ZTSrv_Object* target, ZTSrv_Property number,
                                    const Ntwk_SetCommand& command, int flags)
{
    auto& object = *CMxNtwk_Maps::toMixerObject (target);
    const auto property = toProperty (number);
    const auto setFlags = static_cast<unsigned> (flags);

    const auto access = OutsideAccess::checkSet (object, property);

    if (access == DMixer::kStatusRefused
        || (property == kPropAppCommand
            && (StInSet::sSocket == nullptr || ! StInSet::sSocket->isPeerOfThisUser())))
        return DMixer::kStatusRefused;

    if (command.getData().isVoid())
        return DMixer::kStatusNotFound;

    juce::String text;
    const auto isText = command.GetStringValue (text);

    if (DMixer::PropValue value; isText && access == DMixer::kStatusOk && text.trim() == "default"
                                 && object.GetDefault (property, value) == 0)
        return object.Set (property, value);

    if (object.ExportedAsString (property))
        return isText ? DisplayStrings::set (object, property, text.trim()) : DMixer::kStatusNotFound;

    bool flag = false;
    float real = 0;
    int whole = 0;
    long long large = 0;
    const auto type = getType (property);

    if (type == kPTBoolean && command.GetBoolValue (flag))
        return object.SetBool (property, flag, setFlags);

    if (type == kPTFloat && command.GetFloatValue (real))
        return object.SetFloat (property, real, setFlags);

    if (type == kPTInt && command.GetIntValue (whole))
        return object.SetInt (property, whole, setFlags);

    if (type == kPTString && isText)
        return object.Set (property, DMixer::PropValue::FromString (text), setFlags);

    if (type == kPTInt64 && command.GetInt64Value (large))
        return object.SetInt64 (property, static_cast<std::uint64_t> (large), setFlags);

    // The answer is the present value, so there has to be one.
    return StPropertyRead (object, property).succeeded() ? DMixer::kStatusOk : DMixer::kStatusUnknownProperty;
}

juce::String CMxNtwk_Server::whyRefused (ZTSrv_Object* object, ZTSrv_Property property)
{
    auto* const root = DMixer::GetRoot();
    if (root == nullptr || CMxNtwk_Maps::toMixerObject (object) != root)
        return {};
    const auto reason = root->WhyNotWhileRecording (toProperty (property));
    return reason.isNotEmpty() ? "  " + reason : reason;
}

int CMxNtwk_Server::postCommand (ZTSrv_Object* object, juce::String& name, juce::var& arguments,
                                 juce::var& result)
{
    return CMxNtwk_Maps::toMixerObject (object)->ExecuteCommand (name, arguments, result);
}

void CMxNtwk_Server::sendUpdateCommand (const juce::String& url, Ntwk_Socket* socket, ZTSrv_Object* target,
                                        ZTSrv_Property number)
{
    auto* object = CMxNtwk_Maps::toMixerObject (target);
    const auto property = toProperty (number);
    const StPropertyRead read (*object, property);

    if (! read.succeeded())
        return;

    const auto command = createPropertyValueCmd (object, property, read.getValue(), url);

    if (command == nullptr)
        return;

    if (auto* together = ZTSrv_StMultiUpdates::GetMultiUpdates())
        together->add (socket, std::make_shared<const std::string> (command->StreamOut()->begin()));
    else
        sendCommand (*command, socket);
}

void CMxNtwk_Server::subscribeToObjectChildren (ZTSrv_Object* target, ZTSrv_Parameters& parameters,
                                                Ntwk_Socket* socket, bool subscribe)
{
    auto* object = CMxNtwk_Maps::toMixerObject (target);
    const auto* container = dynamic_cast<const CMxContainer*> (object); // answers all of its owner's children

    for (int number = 0; number < DMixer::kObjectTypeCount; ++number)
    {
        const auto type = static_cast<DMixer::ObjectType> (number);

        if (container != nullptr && container->GetChildType() != type)
            continue;

        for (int index = 0; index < object->NumChildrenOfType (type); ++index)
            if (auto* child = object->FindChild (type, static_cast<unsigned> (index)))
                subscribeToObject (CMxNtwk_Maps::toServerObject (child), parameters, socket, subscribe);
    }
}

void CMxNtwk_Server::addPropertyArrayEntry (ZTSrv_Object* object, ZTSrv_Property property,
                                            Ntwk_UpdateCommand& update)
{
    const StPropertyRead read (*CMxNtwk_Maps::toMixerObject (object), toProperty (property));

    if (! read.succeeded())
        return;

    juce::var value;
    const auto type = getType (toProperty (property));

    if (type != kPTPointer)
        CMxNtwk_Maps::getPropertyValueVar (property, read.getValue(), value);

    update.AddArrayEntry ("values", mMaps.propertyToString (property),
                          value.isBool() ? juce::String (value ? "true" : "false") : value.toString());
}

//==================================================================================================================

bool CMxNtwk_Server::getPropertyVar (ZTSrv_Object* target, ZTSrv_Property number,
                                     ZTSrv_Parameters& parameters, juce::var& description)
{
    auto& object = *CMxNtwk_Maps::toMixerObject (target);
    const auto property = toProperty (number);
    bool canBeRead = true;

    if (property == kPropCommands || parameters.propinfo)
    {
        const bool isList = FileProperties::isList (property), isAway = isList && ! ZTFolders::answer();
        juce::var information = isAway ? mLastLists[mMaps.getPropertyPath (target, number)] : juce::var();
        DMixer::PropValue slot (information);
        const ZTSrv_Client::StRequest question (parameters.asker); // what can be undone depends on who asks

        if (! isAway && object.GetInfo (property, slot) != DMixer::kStatusOk)
            return false;
        if (isList && ! isAway)
            mLastLists[mMaps.getPropertyPath (target, number)] = information;

        if (information.isObject())
        {
            // the value is added below, and the engine may keep the record it gave
            description = object.ExportedAsString (property)
                              ? DisplayStrings::describe (information)
                              : juce::var (information.getDynamicObject()->clone().get());
            canBeRead = ! description.getProperty ("writeonly", false);
        }
    }

    if (! parameters.propvalue || ! canBeRead)
        return true;

    juce::var value;
    auto hasValue = object.GetAsVar (property, parameters, value) == DMixer::kStatusOk;

    if (! hasValue)
    {
        const StPropertyRead read (object, property, parameters);

        if (! read.succeeded())
            return true;

        if (object.ExportedAsString (property))
        {
            value = DisplayStrings::fromValue (object, property, read.getValue().GetInt());
            hasValue = ! value.isVoid();
        }
        else
            hasValue = CMxNtwk_Maps::getPropertyValueVar (property, read.getValue(), value);
    }

    if (hasValue)
        description.getDynamicObject()->setProperty ("value", value);

    if (property != kPropCommands && parameters.flatvalue)
        description = juce::var (description["value"]); // a copy first: the value dies with its record

    return true;
}

void CMxNtwk_Server::getObjectCommandVar (ZTSrv_Object* object, ZTSrv_Parameters& parameters,
                                          juce::var& description)
{
    if (! parameters.commands || mMaps.getObjectPath (object).isEmpty())
        return;

    auto record = makeObject();
    auto commands = makeObject();

    if (getPropertyVar (object, kPropCommands, parameters, record) && record.hasProperty ("commands"))
    {
        const auto all = record["commands"];

        if (parameters.cmdparams)
            commands = all;
        else if (auto* named = all.getDynamicObject())
            for (auto& command : named->getProperties())
                commands.getDynamicObject()->setProperty (command.name, makeObject());
    }

    description.getDynamicObject()->setProperty ("commands", commands);
}

void CMxNtwk_Server::getCommandVar (ZTSrv_Object* object, const juce::String& name,
                                    ZTSrv_Parameters& parameters, juce::var& description)
{
    auto record = makeObject();

    if (parameters.commands && getPropertyVar (object, kPropCommands, parameters, record)
        && record["commands"].hasProperty (name))
        description = record["commands"][juce::Identifier (name)];
}

void CMxNtwk_Server::getObjectInfoVar (ZTSrv_Object* target, ZTSrv_Parameters& parameters,
                                       juce::var& description)
{
    auto* object = CMxNtwk_Maps::toMixerObject (target);

    getObjectPropertyVar (target, parameters, description);
    getObjectCommandVar (target, parameters, description);

    if (auto* container = dynamic_cast<CMxContainer*> (object))
    {
        getFolderInfoVar (object, container->GetChildType(), parameters, description);
        return;
    }

    if (! parameters.children)
        return;

    auto children = makeObject();

    for (int i = 0; i < DMixer::kObjectTypeCount; ++i)
    {
        const auto type = static_cast<DMixer::ObjectType> (i);

        if (object->NumChildrenOfType (type) == 0)
            continue;

        const auto name = CMxPathConverter::TypeToPluralString (type);

        if (! parameters.showChildren (name))
            continue;

        auto folder = makeObject();
        const ZTSrv_Parameters::StLevel level (&parameters);

        if (parameters.recursive || level.isActive())
            getFolderInfoVar (object, type, parameters, folder);

        children.getDynamicObject()->setProperty (name, folder);
    }

    if (children.getDynamicObject()->getProperties().size() > 0)
        description.getDynamicObject()->setProperty ("children", children);
}

void CMxNtwk_Server::getFolderInfoVar (CMxBase* object, DMixer::ObjectType type, ZTSrv_Parameters& parameters,
                                       juce::var& out)
{
    const auto count = object->NumChildrenOfType (type);

    if (! parameters.children || count == 0)
        return;

    auto children = makeObject();

    for (int index = 0; index < count; ++index)
    {
        auto entry = makeObject();
        auto* child = object->FindChild (type, static_cast<unsigned> (index));
        const ZTSrv_Parameters::StLevel level (&parameters);

        if (child != nullptr && (parameters.recursive || level.isActive()))
            describeChild (CMxNtwk_Maps::toServerObject (child), parameters, entry);

        children.getDynamicObject()->setProperty (juce::String (index), entry);
    }

    out.getDynamicObject()->setProperty ("children", children);
}
