#include "client/MxClnt_Client.h"

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "client/MxClnt_PropertyName.h"
#include "client/MxClnt_Snapshots.h"
#include "client/MxClnt_TreeReading.h"
#include "server/transport/Ntwk_Debug.h"
#include "server/transport/Ntwk_Server.h"
#include "server/transport/Ntwk_Socket.h"
#include "server/transport/Ntwk_Utils.h"
#include "vocabulary/Refusals.h"

using namespace DMixer;

namespace
{
/** Questions carry a number, and the answers bring it back. */
enum Question
{
    kAskTree = 1,
    kAskSnapshots = 2,
    kAskSampleRates = 3,
    kAskClockSources = 4,
    kAskMIDIInputDevices = 5,
    kAskClipHolds = 6,
    kAskPeakHolds = 7,
    kAskDelayComps = 8,
    kAskControlsModes = 9,
    kAskInsertParameters = 10,
    kAskFlexRoutes = 11,
    kAskFlexRoutesAvailable = 12,
    kAskIOTypes = 13,
    kAskInputConfiguration = 14,
    kAskPlugInPresets = 16,
    kAskShortPlugInNames = 17,
    kAskTOSLinks = 18,
    kAskTOSLinkOutputs = 19,
    kAskIORoutes = 20,
    kAskDeviceIORoutes = 21,
    kAskRoutePresets = 22,
    kAskUndoRedo = 23,
    kAskCueBusCounts = 24,
    kAskSessions = 25,
    kAskModifiedSessions = 26,
    kMarkEndOfLoad = 27,
    kAskFuncSwitchModes = 28,
    kAskSurroundModes = 32,
    kAskWhetherCaughtUp = 33
};

constexpr auto cServiceType = "_ztmixer._tcp.";
constexpr auto cServerVariable = "ZT_MIXER_SERVER";
constexpr auto cPlaces = "/Places", cWithoutKey = "without";
constexpr auto cLoadKey = "mixerInfoID", cCatchUpKey = "catchUpID";

/** What the tree has to tell of each object: what it is, and what it can do. */
constexpr Property cTreeProperties[] = { kPropType,
                                         kPropMixerTypeId,
                                         kPropObjectID,
                                         kPropStereo,
                                         kPropActive,
                                         kPropEffectName,
                                         kPropIOType,
                                         kPropVirtualSoundCheck,
                                         kPropOutputDestination,
                                         kPropMixInSource,
                                         kPropMixToMono,
                                         kPropPad,
                                         kPropPan,
                                         kPropTOSLINKType,
                                         kPropTOSLINKOutputType,
                                         kPropDimOn,
                                         kPropAltMonTrim,
                                         kPropRemoteMonitorController,
                                         kPropSelectedOnFrontPanel,
                                         kPropHiZ,
                                         kPropFuncSwitchMode,
                                         kPropCRPGABypass,
                                         kPropPGADisabledInLineMode,
                                         kPropEnable24dBMode,
                                         kPropSurroundMonitorMode,
                                         kPropSurroundTrimLevel,
                                         kPropSurroundStereoFoldDown,
                                         kPropSurroundOutputEnabled,
                                         kPropTalkbackMaster,
                                         kPropDSPSpanning,
                                         kPropMaxSpans,
                                         kPropActiveSpans,
                                         kPropDefaultSpans,
                                         kPropDSPCount };

template <typename Properties>
juce::String makeFilter (const Properties& properties)
{
    juce::StringArray names;

    for (const auto property : properties)
        names.add (MxClnt_PropertyName (property));

    return "propfilter=" + names.joinIntoString (",");
}

juce::String rootPath (Property property) { return "/" + MxClnt_PropertyName (property); }

juce::String makeQuery (std::initializer_list<std::pair<const char*, int>> numbers)
{
    juce::StringArray parts;

    for (auto& [key, number] : numbers)
        parts.add (juce::String (key) + "=" + juce::String (number));

    return parts.joinIntoString ("&");
}

/** A number that an answer has brought back; false when it hasn't. */
bool getNumber (const juce::var& parameters, const char* key, int& number)
{
    number = parameters.getProperty (key, -1);
    return parameters.hasProperty (key);
}

bool getChannel (const juce::var& parameters, EChannelArea& area, int& channel)
{
    int number = 0;
    const auto hasArea = getNumber (parameters, "channelArea", number);
    area = static_cast<EChannelArea> (number);
    return hasArea && getNumber (parameters, "channel", channel);
}
} // namespace

MxClnt_Client::MxClnt_Client (ZTClnt_Application& app, MxClnt_Application& mixerApp)
    : ZTClnt_Client (app), appRef (mixerApp), reading (std::make_unique<MxClnt_TreeReading> (mixerApp))
{
}

MxClnt_Client::~MxClnt_Client() = default;

void MxClnt_Client::initialize()
{
    initializeClient (cServiceType);

    if (getServerInfo() == Ntwk_ServerInfo())
        SetServerInfo (GetLocalServerInfo());
}

Ntwk_ServerInfo MxClnt_Client::GetLocalServerInfo()
{
    if (const auto chosen = juce::SystemStats::getEnvironmentVariable (cServerVariable, {});
        chosen.isNotEmpty())
    {
        const auto host = chosen.upToLastOccurrenceOf (":", false, false);
        const auto portText = chosen.fromLastOccurrenceOf (":", false, false);
        const auto port =
            portText.containsOnly ("0123456789") && portText.length() <= 5 ? portText.getIntValue() : 0;

        if (host.isNotEmpty() && port > 0 && port < 0x10000)
        {
            const auto isAddress = host.containsOnly ("0123456789.");
            return { {}, cServiceType, host, isAddress ? String() : host, isAddress ? host : String(), port };
        }

        std::fprintf (stderr, "%s is \"%s\", which is no host:port; the console uses its own mixer.\n",
                      cServerVariable, chosen.toRawUTF8());
    }

    return { {}, cServiceType, "LOCAL",
             {}, "127.0.0.1",  Ntwk_Server::getPortWithinProgram (Ntwk_Utils::getMixerPort()) };
}

void MxClnt_Client::PostRootCommand (const char* command,
                                     std::initializer_list<juce::NamedValueSet::NamedValue> arguments)
{
    const juce::var object (new juce::DynamicObject());

    for (auto& argument : arguments)
        object.getDynamicObject()->setProperty (argument.name, argument.value);

    postCommand (appRef.GetMixerPaths()->GetRootCommandPath (command), object);
}

//======================================================================================================================

void MxClnt_Client::request (int cmdID, const String& path, const String& query)
{
    sendGet (path + "?" + (query.isEmpty() ? query : query + "&") + "cmdID=" + String (cmdID));
}

bool MxClnt_Client::callWhenCaughtUp (std::function<void()> callback)
{
    if (! IsConnected())
        return false;

    // requests are answered in their order
    caughtUpCallbacks[++lastCatchUp] = std::move (callback);
    request (kAskWhetherCaughtUp, rootPath (kPropType) + "/value/",
             makeQuery ({ { cCatchUpKey, lastCatchUp } }));
    return true;
}

void MxClnt_Client::GetMixerInfo()
{
    sendSubscribe ("mode=multi");

    request (kAskTree, "/",
             makeFilter (cTreeProperties) + "&propinfo=0&recursive=1&commands=0"
                 + (reading->canInputsStay() ? String ("&") + cWithoutKey + "=inputs" : String()));
    if (getSocket() != nullptr)
        reading->hasBeenAsked();
    request (kAskClipHolds, rootPath (kPropClipHold) + "/values/");
    request (kAskPeakHolds, rootPath (kPropPeakHold) + "/values/");
    request (kAskDelayComps, rootPath (kPropMaxDelayComp) + "/values/");
    request (kAskControlsModes, rootPath (kPropControlsMode) + "/values/");
    GetClockSources();
    GetSampleRates();
    GetMIDIInputDevices();
    RequestSnapshots();
    RequestSessions();
    RequestModifiedSessions();
}

void MxClnt_Client::RequestSnapshots() { request (kAskSnapshots, rootPath (kPropSnapshot) + "/values/"); }
void MxClnt_Client::RequestSessions()
{
    appRef.GetMixerSnapshots()->awaitSessions();
    request (kAskSessions, rootPath (kPropSessionFile) + "/values/");
}
void MxClnt_Client::RequestModifiedSessions()
{
    request (kAskModifiedSessions, rootPath (kPropModifiedSessions) + "/values/");
}
void MxClnt_Client::GetClockSources()
{
    request (kAskClockSources, rootPath (kPropClockSource) + "/values/");
}
void MxClnt_Client::GetSampleRates() { request (kAskSampleRates, rootPath (kPropSampleRate) + "/values/"); }
void MxClnt_Client::GetMIDIInputDevices()
{
    request (kAskMIDIInputDevices, rootPath (kPropMidiInputDevice) + "/values/");
}
void MxClnt_Client::GetRoutePresets() { request (kAskRoutePresets, rootPath (kPropIOMapPreset) + "/values"); }
void MxClnt_Client::GetCueBusCountValues()
{
    request (kAskCueBusCounts, rootPath (kPropCueBusCount) + "/values");
}
void MxClnt_Client::GetUndoRedoEnable() { request (kAskUndoRedo, rootPath (kPropUndoRedo) + "/values"); }

void MxClnt_Client::GetIORoutes (EChannelArea area)
{
    if (area != kNoArea && ! reading->isComing()) // the next tree leads here again
        request (kAskIORoutes, area == kAreaOutput ? "/outputroutes" : "/inputroutes",
                 makeQuery ({ { "channelArea", area } }) + "&recursive=1");
}

void MxClnt_Client::GetDeviceIORoutes (int device, EChannelArea area)
{
    if (area != kNoArea)
        request (kAskDeviceIORoutes,
                 appRef.GetMixerPaths()->GetDevicePath (device)
                     + (area == kAreaOutput ? "asiooutputs" : "asioinputs"),
                 makeQuery ({ { "device", device }, { "channelArea", area } }) + "&recursive=1");
}

void MxClnt_Client::GetInsertParameters (EChannelArea area, int channel, int insert)
{
    const auto path = appRef.GetMixerPaths()->GetInsertPath (area, channel, insert);

    if (path.isNotEmpty())
        request (kAskInsertParameters, path + (path.contains ("/effects/") ? "parameters" : "parameter"),
                 makeFilter (std::initializer_list<Property>{ kPropName, kPropStepValue }) + "&recursive=1&"
                     + makeQuery ({ { "channelArea", area }, { "channel", channel }, { "insert", insert } }));
}

juce::String MxClnt_Client::getFlexRoutePath (EChannelArea area, int channel) const
{
    if (! appRef.GetMixer()->SupportsFlexRouting (area, channel))
        return {};

    auto* paths = appRef.GetMixerPaths();
    const auto property = MxClnt_PropertyName (kPropOutputDestination);

    switch (area)
    {
        case kAreaInput:
            return paths->GetInputPropertyPath (channel, property);
        case kAreaOutput:
            return paths->GetOutputPropertyPath (channel, property);
        case kAreaAux:
            return paths->GetAuxPropertyPath (channel, property);
        default:
            return {};
    }
}

void MxClnt_Client::GetFlexRouteValues (EChannelArea area, int channel)
{
    if (const auto path = getFlexRoutePath (area, channel); path.isNotEmpty())
        request (kAskFlexRoutes, path + "/values",
                 makeQuery ({ { "channelArea", area }, { "channel", channel } }));
}

void MxClnt_Client::GetAvailableFlexRoutes (EChannelArea area, int channel)
{
    if (const auto path = getFlexRoutePath (area, channel); path.isNotEmpty())
        request (kAskFlexRoutesAvailable, path + "/routes_available",
                 makeQuery ({ { "channelArea", area }, { "channel", channel } }));
}

void MxClnt_Client::GetTOSLinkValues (int device)
{
    if (appRef.GetMixer()->SupportsTOSLink (device))
        request (
            kAskTOSLinks,
            appRef.GetMixerPaths()->GetDevicePropertyPath (device, MxClnt_PropertyName (kPropTOSLINKType))
                + "/values",
            makeQuery ({ { "device", device } }));
}

void MxClnt_Client::GetTOSLinkOutputValues (int device)
{
    if (appRef.GetMixer()->SupportsTOSLinkOutput (device))
        request (kAskTOSLinkOutputs,
                 appRef.GetMixerPaths()->GetDevicePropertyPath (device,
                                                                MxClnt_PropertyName (kPropTOSLINKOutputType))
                     + "/values",
                 makeQuery ({ { "device", device } }));
}

void MxClnt_Client::GetAllTOSLinkValues()
{
    for (int device = 0; device < appRef.GetMixerPaths()->GetNumDevices(); ++device)
    {
        GetTOSLinkValues (device);
        GetTOSLinkOutputValues (device);
    }
}

void MxClnt_Client::GetFuncSwitchModeValues()
{
    if (appRef.GetMixer()->SupportsFuncSwitchMode (0))
        request (kAskFuncSwitchModes,
                 appRef.GetMixerPaths()->GetDevicePropertyPath (0, MxClnt_PropertyName (kPropFuncSwitchMode))
                     + "/values",
                 makeQuery ({ { "device", 0 } }));
}

void MxClnt_Client::GetSurroundModeValues()
{
    if (appRef.GetMixer()->SupportsSurroundMonitorMode (0))
        request (
            kAskSurroundModes,
            appRef.GetMixerPaths()->GetDevicePropertyPath (0, MxClnt_PropertyName (kPropSurroundMonitorMode))
                + "/values",
            makeQuery ({ { "device", 0 } }));
}

void MxClnt_Client::GetPlugInPresets (int plugIn)
{
    auto* paths = appRef.GetMixerPaths();
    const auto property = MxClnt_PropertyName (kPropPreset);
    const auto path = plugIn < 0 ? paths->GetInputPropertyPath (0, property)
                                 : paths->GetPlugInPropertyPath (plugIn, property);

    if (path.isNotEmpty())
        request (kAskPlugInPresets, path, makeQuery ({ { "plugin", plugIn } }));
}

void MxClnt_Client::GetShortPlugInNames (int plugIn)
{
    const auto path = appRef.GetMixerPaths()->GetPlugInPropertyPath (plugIn, MxClnt_PropertyName (kPropName));

    if (path.isNotEmpty())
        request (kAskShortPlugInNames, path, makeQuery ({ { "plugin", plugIn } }));
}

void MxClnt_Client::GetInputConfigurations()
{
    auto* mixer = appRef.GetMixer();
    auto* paths = appRef.GetMixerPaths();
    bool asksForTypes = true;

    for (int input = 0; input < mixer->GetNumInputs(); ++input)
    {
        const auto path = paths->GetInputPath (input);

        if (path.isEmpty())
            continue;

        if (! mixer->InputHasPreamp (input))
        {
            request (kAskInputConfiguration, path,
                     "propinfo=0&propvalue=0&"
                         + makeFilter (std::initializer_list<Property>{ kPropPad, kPropGain, kPropSRCActive })
                         + "&" + makeQuery ({ { "channel", input } }));
            continue;
        }

        mixer->SetInputConfiguration (input, kInputHasPreamp);

        // all inputs with a preamp have the same choices
        if (std::exchange (asksForTypes, false))
            request (kAskIOTypes, path + MxClnt_PropertyName (kPropIOType) + "/values/");
    }
}

//======================================================================================================================

void MxClnt_Client::ServerInfoChanged() { appRef.GetMixer()->ValueChanged (kValueServerConnection); }

void MxClnt_Client::connectionMade (Ntwk_Socket* socket)
{
    ZTClnt_Client::connectionMade (socket);
    appRef.GetMixer()->ValueChanged (kValueServerConnection);
}

void MxClnt_Client::connectionLost (Ntwk_Socket* socket)
{
    ZTClnt_Client::connectionLost (socket);

    caughtUpCallbacks.clear();
    reading->connectionIsLost();
    appRef.GetMixer()->ForgetMixers();
    appRef.GetMixer()->SetConnected (false);
    endLoading();
    appRef.GetMixer()->ValueChanged (kValueServerConnection);
}

void MxClnt_Client::onlineSocketChanged()
{
    reading->connectionHasChanged (getSocket() != nullptr);
    appRef.GetMixer()->SetConnected (getSocket() != nullptr);

    if (getSocket() == nullptr)
        return;

    sendSubscribe (rootPath (kPropMixerState) + "/value");
    sendSubscribe ("mode=places");
    sendSubscribe ("mode=asks");
    GetMixerInfo();
}

void MxClnt_Client::updatePathInt (const String& path, const juce::var& data, const juce::var& parameters)
{
    static const auto statePath = rootPath (kPropMixerState) + "/value";

    if (path == statePath)
        takeState (data);
    else if (path == cPlaces)
        reading->takePlaces (data);
    else
        ZTClnt_Client::updatePathInt (path, data, parameters);
}

void MxClnt_Client::takeState (int state)
{
    using Answer = MxClnt_TreeReading::Answer;
    const auto answer = reading->takeState (state);

    if (answer != Answer::nothing)
        appRef.GetMixer()->SetConnected (answer != Answer::showNoMixer);

    if (answer == Answer::showMixerAndRead)
        GetMixerInfo();
}

bool MxClnt_Client::areInputsStaying() const { return reading->areInputsStaying(); }
void MxClnt_Client::awaitInputs() { reading->awaitInputs(); }
juce::String MxClnt_Client::getPathHere (const String& path) const { return reading->getPathHere (path); }

bool MxClnt_Client::staysFollowed (const String& path) const
{
    return areInputsStaying() && MxClnt_Places::isInput (path);
}

bool MxClnt_Client::putsOff (const String& path, const juce::var& value)
{
    return reading->putsOff (path, value);
}

void MxClnt_Client::handleError (const Ntwk_Command& command, Ntwk_Socket* socket)
{
    // before the tree is known, paths are guesses
    if (socket != getSocket() || appRef.GetMixerPaths()->GetNumDevices() == 0)
        return;

    const auto path = Ntwk_Utils::getPath (command.getURL());

    // its news of the change are on their way
    if (command.getError() == Refusals::placesHaveChanged)
        if (const auto copy = appRef.GetMixer()->getValueList().getCopy (path); ! copy.isVoid())
            return reading->sendLater (path, copy);

    Ntwk_Debug::release_printf ("The mixer refused %s: %s\n", path.toRawUTF8(),
                                command.getError().toRawUTF8());

    if (onRefusal != nullptr)
        onRefusal (path, command.getError());
}

//======================================================================================================================

void MxClnt_Client::MarkLastMixerInfo (int load)
{
    request (kMarkEndOfLoad, rootPath (kPropType) + "/value/", makeQuery ({ { cLoadKey, load } }));
}

void MxClnt_Client::EndLoadingMixerInfo (const juce::var& parameters)
{
    int load = 0;

    if (! getNumber (parameters, cLoadKey, load) || ! reading->endLoad (load))
        return;

    endLoading();
    appRef.GetMixer()->CheckPlugInList();
    appRef.GetMixer()->TakeUnits(); // after the changes: those who hear of them still have the old numbers
    ClientLoaded();
}

/** Tells everybody of all that has changed since the load began. */
void MxClnt_Client::endLoading()
{
    // what follows from the changes leaves in a few large requests
    const ZTClnt_SubscribeCache subscribing (*this);
    const ZTClnt_UnsubscribeCache unsubscribing (*this);
    const auto ended = reading->takeChanges();
}

void MxClnt_Client::MixerConneted()
{
    appRef.GetMixer()->SetNumInputs (appRef.GetMixerPaths()->GetNumInputs());
    appRef.GetMixer()->SetConnected (true);
    ClientConnected();
}

void MxClnt_Client::ParseObjectHeirarchy (const juce::var& data, bool hasInputs)
{
    if (! MxClnt_Paths::IsTree (data))
        return;

    if (! reading->canTake (data, hasInputs))
        return GetMixerInfo();

    const auto load = reading->beginLoad();
    appRef.GetMixer()->ForgetUnits();
    appRef.GetMixerPaths()->Parse (data, hasInputs);
    reading->pathsAreKnown (hasInputs);

    // in front of thousands of subscriptions: a monitor may be waiting to be dimmed no longer
    for (auto& [path, value] : reading->takeLateSets())
        setValue (path, value, false);
    {
        const ZTClnt_SubscribeCache afterwards (*this);
        const MxClnt_TreeReading::StTaking taking (*reading, hasInputs);
        MixerConneted();
    }

    if (hasInputs)
        GetInputConfigurations();

    GetAllTOSLinkValues();
    GetFuncSwitchModeValues();
    GetRoutePresets();
    GetIORoutes (kAreaInput);
    GetIORoutes (kAreaOutput);
    GetUndoRedoEnable();
    GetCueBusCountValues();
    GetSurroundModeValues();
    MarkLastMixerInfo (load);
}

//======================================================================================================================

void MxClnt_Client::handleUpdate (const Ntwk_UpdateCommand& update, Ntwk_Socket* socket)
{
    if (getSocket() == nullptr || socket != getSocket())
        return;

    const auto cmdID = getCmdID (update);

    if (cmdID == 0)
        return updatePath (update, socket);

    // the marker at the end of its questions has to follow what it subscribes to
    if (cmdID == kAskTree)
    {
        reading->hasCome();
        return ParseObjectHeirarchy (update.getData(), ! update.getParameters().hasProperty (cWithoutKey));
    }

    const ZTClnt_SubscribeCache subscribing (*this);
    const ZTClnt_UnsubscribeCache unsubscribing (*this);
    handleAnswer (cmdID, update.getData(), update.getParameters());
}

void MxClnt_Client::handleAnswer (int cmdID, const juce::var& data, const juce::var& parameters)
{
    auto& mixer = *appRef.GetMixer();
    EChannelArea area = kNoArea;
    int channel = 0, device = 0, plugIn = 0;

    switch (cmdID)
    {
        case kAskSnapshots:
            return appRef.GetMixerSnapshots()->ParseSnapshotInfo (data);
        case kAskSessions:
            return appRef.GetMixerSnapshots()->ParseSessionInfo (data);
        case kAskSampleRates:
            return mixer.ParseSampleRates (data);
        case kAskClockSources:
            return mixer.ParseClockSources (data);
        case kAskMIDIInputDevices:
            return mixer.ParseMIDIInputDevices (data);
        case kAskClipHolds:
            return mixer.ParseClipHolds (data);
        case kAskPeakHolds:
            return mixer.ParsePeakHolds (data);
        case kAskDelayComps:
            return mixer.ParseDelayComps (data);
        case kAskControlsModes:
            return mixer.ParseControlsMode (data);
        case kAskRoutePresets:
            return mixer.ParseRoutePresets (data);
        case kAskUndoRedo:
            return mixer.ParseUndoRedoEnable (data);
        case kAskCueBusCounts:
            return mixer.ParseCueBusCount (data);
        case kAskModifiedSessions:
            return mixer.ParseModifiedSessions (data);
        case kMarkEndOfLoad:
            return EndLoadingMixerInfo (parameters);
        case kAskWhetherCaughtUp:
            if (int id = 0; getNumber (parameters, cCatchUpKey, id))
                if (const auto entry = caughtUpCallbacks.extract (id); ! entry.empty())
                    entry.mapped()();
            return;

        case kAskInsertParameters:
            if (int insert = 0;
                getChannel (parameters, area, channel) && getNumber (parameters, "insert", insert))
                mixer.ParseInsertParameters (area, channel, insert, data);

            return;

        case kAskFlexRoutes:
            if (getChannel (parameters, area, channel))
                mixer.ParseFlexRoutes (area, channel, data);

            return;

        case kAskFlexRoutesAvailable:
            if (getChannel (parameters, area, channel) && data.isString())
                mixer.SetFlexRoutesAvailable (area, channel, data.toString());

            return;

        case kAskIOTypes:
            return mixer.ParseIOTypes (data);

        case kAskInputConfiguration:
            if (getNumber (parameters, "channel", channel))
                ParseInputConfiguration (channel, data["properties"]);

            return;

        case kAskPlugInPresets:
            if (getNumber (parameters, "plugin", plugIn))
                mixer.ParsePlugInPresets (
                    plugIn < 0 ? MxClnt_PlugInData::cChannelStrip : mixer.GetPlugInName (plugIn), data);

            return;

        case kAskShortPlugInNames:
            if (getNumber (parameters, "plugin", plugIn) && data.hasProperty ("values"))
                mixer.ParseShortPlugInNames (plugIn, data["values"]);

            return;

        case kAskIORoutes:
            if (int number = 0; getNumber (parameters, "channelArea", number))
            {
                area = static_cast<EChannelArea> (number);
                appRef.GetMixerPaths()->ParseRoutes (area, data);
                mixer.AddIORoutePaths (area);
            }

            return;

        case kAskDeviceIORoutes:
            if (int number = 0;
                getNumber (parameters, "device", device) && getNumber (parameters, "channelArea", number))
            {
                area = static_cast<EChannelArea> (number);
                appRef.GetMixerPaths()->ParseDeviceRoutes (device, area, data);
                mixer.AddDeviceIORoutePaths (device, area);
            }

            return;

        default:
            break;
    }

    if (! getNumber (parameters, "device", device))
        return;

    if (cmdID == kAskTOSLinks)
        mixer.ParseTOSLinkValues (device, data);
    else if (cmdID == kAskTOSLinkOutputs)
        mixer.ParseTOSLinkOutputValues (device, data);
    else if (cmdID == kAskFuncSwitchModes)
        mixer.ParseFuncSwitchModeValues (device, data);
    else if (cmdID == kAskSurroundModes)
        mixer.ParseSurroundModeNames (device, data);
}

void MxClnt_Client::ParseInputConfiguration (int input, const juce::var& properties)
{
    const std::pair<Property, EInputConfiguration> configurations[] = {
        { kPropPad, kInputHasPad }, { kPropSRCActive, kInputHasSRConvert }, { kPropGain, kInputHasGain }
    };

    for (auto& [property, configuration] : configurations)
        if (properties.hasProperty (MxClnt_PropertyName (property)))
            return appRef.GetMixer()->SetInputConfiguration (input, configuration);
}
