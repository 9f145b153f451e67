/*
 * Reads the mixer's JSON tree and keeps the paths of its objects, so that a device, channel,
 * insert or route number can be turned into a path. Parse clears the lists, then parseNode walks
 * the tree depth first and hands typed nodes to takeObject, which files them. Numbers come from
 * the order of the walk: a channel's index is the length of its list when it is reached, and what
 * lies below belongs to the last parent taken. On the way the mixer is told what devices and
 * channels support. Until a tree has been read, several getters return guessed paths; afterwards
 * an unknown index gives an empty string.
 */
#include "client/MxClnt_Paths.h"

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_PropertyName.h"

using namespace DMixer;
using juce::String;

namespace
{
/** What the tree calls the types of objects, at the number of each. */
constexpr const char* cTypeWords[] = { "root",      "device", "input",      "aux",
                                       "output",    "effect", "parameter",  "meter",
                                       "preamp",    "send",   "inputroute", "outputroute",
                                       "container", "plugin", "asioinput",  "asiooutput" };

// Must keep the order of cTypeWords, since findType numbers the words by position: "meter" is the
// eighth word and so 7, which is kTreeMeter. A type added in one place must be added in the other
// at the same position.
enum TreeType
{
    kUnknownType = -1,
    kTreeRoot,
    kTreeDevice,
    kTreeInput,
    kTreeAux,
    kTreeOutput,
    kTreeEffect,
    kTreeParameter,
    kTreeMeter,
    kTreePreamp,
    kTreeSend,
    kTreeInputRoute,
    kTreeOutputRoute,
    kTreeContainer,
    kTreePlugIn,
    kTreeDeviceInput,
    kTreeDeviceOutput
};

constexpr int cMaxShownInserts = 4;

int findType (const juce::var& properties)
{
    // Built once, at the first call. The size is read before the insertion, so the first word gets
    // 0.
    static const auto types = []
    {
        std::unordered_map<String, int> map;

        for (auto* word : cTypeWords)
            map.emplace (word, static_cast<int> (map.size()));

        return map;
    }();

    // A word that is not in the table gives kUnknownType, which takeObject passes over; the
    // children of such a node are still walked.
    const auto found = types.find (properties["Type"]["value"].toString());
    return found != types.end() ? found->second : kUnknownType;
}

/** A guess, for as long as nobody has told the paths of such objects. */
String guess (std::initializer_list<std::pair<const char*, int>> levels)
{
    // The levels { "device", 0 } and { "input", 3 } give "/device/0/input/3/". The slash at the
    // end lets a property be appended directly.
    String path ("/");

    for (auto& [type, index] : levels)
        path << type << '/' << index << '/';

    return path;
}

juce::var getValue (const juce::var& properties, Property property)
{
    // Void stands for a missing property or a missing value. Callers test for it to leave a
    // setting alone that the tree doesn't mention.
    return properties.getProperty (MxClnt_PropertyName (property), {}).getProperty ("value", {});
}

/** Looks up a value of a map, which may not be there. */
template <typename Map, typename Value>
Value find (const Map& map, const typename Map::key_type& key, Value missing)
{
    // The key's type comes from the map and is not deduced, so callers can write it in braces, as
    // in { area, channel }.
    const auto found = map.find (key);
    return found != map.end() ? found->second : missing;
}
} // namespace

String MxClnt_Paths::join (const String& object, const String& property)
{
    // An unknown object has an empty path and must stay empty; with the property appended it would
    // look like a path.
    return object.isEmpty() ? object : object + property;
}

String MxClnt_Paths::join (const String& object, const String& property, const String& attribute)
{
    return object.isEmpty() ? object : object + property + "/" + attribute;
}

String MxClnt_Paths::at (const Strings& list, int index)
{
    // An index out of range, also a negative one, gives an empty string, so the getters need no
    // range checks of their own.
    return juce::isPositiveAndBelow (index, sizeOf (list)) ? list[size_t (index)] : String();
}

template <typename Key>
String MxClnt_Paths::at (const std::map<Key, Strings>& lists, const Key& key, int index)
{
    const auto found = lists.find (key);
    return found != lists.end() ? at (found->second, index) : String();
}

//======================================================================================================================

void MxClnt_Paths::Clear (bool inputsToo)
{
    // by the area of their channel
    const auto clear = [inputsToo] (auto& map)
    {
        // erase returns the next entry, so the loop moves on without a stale iterator. With
        // inputsToo false, what is filed under inputs and preamps stays.
        for (auto entry = map.begin(); entry != map.end();)
            entry = inputsToo || (entry->first.first != kAreaInput && entry->first.first != kAreaPreamp)
                        ? map.erase (entry)
                        : std::next (entry);
    };

    for (auto* lists : { &insertPaths, &sendPaths })
        clear (*lists);

    for (auto* numbers : { &channelDevices, &firstChannels })
        clear (*numbers);

    for (auto* list : { &devicePaths, &plugInPaths, &outputPaths, &auxPaths })
        list->clear();

    for (auto* lists : { &outputMeterPaths, &auxMeterPaths, &routePaths })
        lists->clear();

    if (inputsToo)
    {
        // All four are numbered by input, so they must go or stay together with the input entries
        // of the maps above.
        inputPaths.clear();
        preampPaths.clear();
        inputMeterPaths.clear();
        sendMeterPaths.clear();
    }

    deviceRoutePaths.clear();
    deviceTypes.clear();
    deviceObjects.clear();
    typeStack.clear();
    hasMonitorSection = hasSoundCheck = false;
    GetMixer()->SetMonitorOutputChannel (-1);
}

bool MxClnt_Paths::IsTree (const juce::var& structure)
{
    return structure["properties"].isObject() || structure["children"].isObject();
}

MxClnt_Places MxClnt_Paths::ReadPlaces (const juce::var& structure)
{
    std::vector<int> mixers;

    // A subscript on a missing level gives a void var, so a structure without devices ends in a
    // null pointer here and an empty list. The stored paths are not touched.
    if (auto* devices = structure["children"]["devices"]["children"].getDynamicObject())
        for (auto& device : devices->getProperties())
            mixers.push_back (getValue (device.value["properties"], kPropObjectID));

    return MxClnt_Places (std::move (mixers));
}

void MxClnt_Paths::Parse (const juce::var& structure, bool hasInputs)
{
    // With hasInputs false the inputs already known are kept, for a tree that comes without them.
    Clear (hasInputs);
    parseNode ("/", structure);
    GetMixer()->SetHasMonitorSection (hasMonitorSection);
    GetMixer()->SetHasSoundCheck (hasSoundCheck);
}

void MxClnt_Paths::ParseRoutes (EChannelArea area, const juce::var& structure)
{
    // Replaces the routes of this area alone; without the erase the new ones would be appended to
    // the old. The path passed on is the prefix of all nodes below.
    routePaths.erase (area);
    parseNode (area == kAreaOutput ? "/outputroutes/" : "/inputroutes/", structure);
}

void MxClnt_Paths::ParseDeviceRoutes (int device, EChannelArea area, const juce::var& structure)
{
    deviceRoutePaths.erase ({ device, area });
    // The number of the device must be in this path, since takeDeviceRoute reads it back from
    // there.
    parseNode (GetDevicePath (device) + (area == kAreaOutput ? "asiooutputs/" : "asioinputs/"), structure);
}

void MxClnt_Paths::parseNode (const String& path, const juce::var& node)
{
    const auto properties = node["properties"];
    // Nodes without a type are mere levels of the path: they stay off the stack, so a child sees
    // the nearest typed object above it as its parent.
    const auto isTyped = properties["Type"].hasProperty ("value");

    if (isTyped)
    {
        const auto type = findType (properties);
        // Taken before its own type goes on the stack, so that the top is still its parent's, and
        // before its children, so that they find it as the last of its list.
        takeObject (type, path, properties);
        typeStack.push_back (type);
    }

    if (auto* children = node["children"].getDynamicObject())
        for (auto& child : children->getProperties())
            parseNode (path + child.name.toString() + "/", child.value);

    if (isTyped)
        typeStack.pop_back();
}

void MxClnt_Paths::takeObject (int type, const String& path, const juce::var& properties)
{
    switch (type)
    {
        case kTreeRoot:
            hasSoundCheck = SupportsProperty (properties, MxClnt_PropertyName (kPropVirtualSoundCheck));
            return;
        case kTreeDevice:
            return takeDevice (path, properties);
        case kTreeInput:
            return takeInput (path, properties);
        case kTreeOutput:
            return takeOutput (path, properties);
        case kTreeAux:
            return takeAux (path, properties);
        case kTreeEffect:
            return takeEffect (path, properties);
        case kTreeMeter:
            return takeMeter (path);
        case kTreeSend:
            return sendPaths[getParentChannel()].push_back (path);
        case kTreeInputRoute:
            return routePaths[kAreaInput].push_back (path);
        case kTreeOutputRoute:
            return routePaths[kAreaOutput].push_back (path);
        case kTreePlugIn:
            return plugInPaths.push_back (path);
        case kTreeDeviceInput:
            return takeDeviceRoute (path, kAreaInput);
        case kTreeDeviceOutput:
            return takeDeviceRoute (path, kAreaOutput);

        case kTreePreamp:
            // Only a preamp whose parent is an input is kept, one path for each input; its owner
            // is the last input taken.
            if (GetParentObjectType() == kTreeInput)
            {
                preampPaths[GetNumInputs() - 1] = path;
                GetMixer()->SetSupportsHiZ (GetNumInputs() - 1,
                                            SupportsProperty (properties, MxClnt_PropertyName (kPropHiZ)));
            }

            return;

        default:
            return;
    }
}

void MxClnt_Paths::takeDevice (const String& path, const juce::var& properties)
{
    const auto device = GetNumDevices();
    devicePaths.push_back (path);

    // Filed by path and not by number, which is how GetDeviceType looks it up.
    if (const auto type = getValue (properties, kPropMixerTypeId); ! type.isVoid())
        deviceTypes[path] = type.toString();

    deviceObjects[device] = getValue (properties, kPropObjectID);

    auto& mixer = *GetMixer();
    const auto has = [&properties] (Property property)
    { return SupportsProperty (properties, MxClnt_PropertyName (property)); };

    mixer.SetSupportsTOSLink (device, has (kPropTOSLINKType));
    mixer.SetSupportsTOSLinkOutput (device, has (kPropTOSLINKOutputType));
    mixer.SetSupportsRemoteMonController (device, has (kPropRemoteMonitorController));
    mixer.SetSupportsFuncSwitchMode (device, has (kPropFuncSwitchMode));
    mixer.SetSupports24dBMode (device, has (kPropEnable24dBMode));
    mixer.SetSupportsSurroundMonitorMode (device, has (kPropSurroundMonitorMode));
    mixer.SetSupportsTalkback (device, has (kPropTalkbackMaster));
    mixer.SetSupportsDSPSpanning (device, has (kPropDSPSpanning));
}

void MxClnt_Paths::takeInput (const String& path, const juce::var& properties)
{
    const auto input = GetNumInputs();
    // Must come before the push: takeChannel uses the present number of inputs as the index of the
    // new one.
    takeChannel (kAreaInput);
    inputPaths.push_back (path);

    auto& mixer = *GetMixer();
    const auto has = [&properties] (Property property)
    { return SupportsProperty (properties, MxClnt_PropertyName (property)); };

    if (const auto stereo = getValue (properties, kPropStereo); ! stereo.isVoid())
        mixer.SetStereo (kAreaInput, input, stereo, false);

    if (const auto active = getValue (properties, kPropActive); ! active.isVoid())
        mixer.SetActive (kAreaInput, input, active);

    mixer.SetSupportsFlexRouting (kAreaInput, input, has (kPropOutputDestination));
    mixer.SetSupportsPad (kAreaInput, input, has (kPropPad));
    mixer.SetSupportsPan (kAreaInput, input, has (kPropPan));
    mixer.SetSupportsSelectedOnFront (kAreaInput, input, has (kPropSelectedOnFrontPanel));
    mixer.SetSupportsPGADisabledInLineMode (input, has (kPropPGADisabledInLineMode));
}

void MxClnt_Paths::takeOutput (const String& path, const juce::var& properties)
{
    const auto output = GetNumOutputs();
    takeChannel (kAreaOutput);
    outputPaths.push_back (path);

    auto& mixer = *GetMixer();
    const auto has = [&properties] (Property property)
    { return SupportsProperty (properties, MxClnt_PropertyName (property)); };

    // std::exchange sets hasMonitorSection and returns its old value, and it runs for monitors
    // only. With monitors at outputs 0 and 4, the channel is set to 0, and output 4 leaves it so.
    const auto isMonitor = getValue (properties, kPropIOType).toString() == "Monitor";

    // the first one is the console's
    if (isMonitor && ! std::exchange (hasMonitorSection, true))
        mixer.SetMonitorOutputChannel (output);

    mixer.SetIsMonitorOutputChannel (output, isMonitor);
    mixer.SetSupportsMixInSource (output, has (kPropMixInSource));
    mixer.SetSupportsMixToMono (kAreaOutput, output, has (kPropMixToMono));
    mixer.SetSupportsFlexRouting (kAreaOutput, output, has (kPropOutputDestination));
    mixer.SetSupportsPad (kAreaOutput, output, has (kPropPad));
    mixer.SetSupportsDim (output, has (kPropDimOn));
    mixer.SetSupportsAltMon (output, has (kPropAltMonTrim));
    mixer.SetSupportsSelectedOnFront (kAreaOutput, output, has (kPropSelectedOnFrontPanel));
    mixer.SetSupportsControlRoomPGABypass (output, has (kPropCRPGABypass));
    mixer.SetSupportsSurroundOutput (output, has (kPropSurroundOutputEnabled));
    mixer.SetSupportsSurroundStereoFoldDown (kAreaOutput, output, has (kPropSurroundStereoFoldDown));
}

void MxClnt_Paths::takeAux (const String& path, const juce::var& properties)
{
    const auto aux = GetNumAuxes();
    takeChannel (kAreaAux);
    auxPaths.push_back (path);
    GetMixer()->SetSupportsMixToMono (kAreaAux, aux,
                                      SupportsProperty (properties, MxClnt_PropertyName (kPropMixToMono)));
    GetMixer()->SetSupportsFlexRouting (
        kAreaAux, aux, SupportsProperty (properties, MxClnt_PropertyName (kPropOutputDestination)));
}

void MxClnt_Paths::takeChannel (EChannelArea area)
{
    // Channels are numbered across all devices, and the last device taken owns the new one.
    const auto device = GetNumDevices() - 1, channel = GetNumChannels (area);
    channelDevices[{ area, channel }] = device;
    // emplace leaves an existing entry alone, so the first channel stays. If device 0 has inputs 0
    // to 7, input 8 becomes the first of device 1, and input 9 changes nothing.
    firstChannels.emplace (Channel{ area, device }, channel);
}

MxClnt_Paths::Channel MxClnt_Paths::getParentChannel() const
{
    // Effects of a preamp are kept apart from those of its input, under the same number. A parent
    // other than an aux or a preamp leads to the last input.
    switch (GetParentObjectType())
    {
        case kTreeAux:
            return { kAreaAux, GetNumAuxes() - 1 };
        case kTreePreamp:
            return { kAreaPreamp, GetNumInputs() - 1 };
        default:
            return { kAreaInput, GetNumInputs() - 1 };
    }
}

void MxClnt_Paths::takeEffect (const String& path, const juce::var& properties)
{
    const auto channel = getParentChannel();
    auto& inserts = insertPaths[channel];
    // Pushed first, so that the size less one is the index of this insert below.
    inserts.push_back (path);

    if (const auto name = getValue (properties, kPropEffectName); ! name.isVoid())
        GetMixer()->SetEffectName (static_cast<EChannelArea> (channel.first), channel.second,
                                   sizeOf (inserts) - 1, name.toString(), false);
}

void MxClnt_Paths::takeMeter (const String& path)
{
    const auto input = GetNumInputs() - 1;

    switch (GetParentObjectType())
    {
        case kTreeInput:
            return inputMeterPaths[input].push_back (path);
        case kTreeAux:
            return auxMeterPaths[GetNumAuxes() - 1].push_back (path);
        case kTreeOutput:
            return outputMeterPaths[GetNumOutputs() - 1].push_back (path);
        case kTreeSend:
            // The meter of a send is filed by input and send: below the third send of input 5 it
            // goes to { 5, 2 }.
            return sendMeterPaths[{ input, GetNumSends (kAreaInput, input) - 1 }].push_back (path);
        default:
            return;
    }
}

void MxClnt_Paths::takeDeviceRoute (const String& path, EChannelArea area)
{
    // The device comes from the path, because ParseDeviceRoutes can run for a device other than
    // the last: "/devices/1/asioinputs/4/" gives 1, as reading the number stops at the slash.
    const auto device = path.fromFirstOccurrenceOf ("devices/", false, false).getIntValue();
    deviceRoutePaths[{ device, area }].push_back (path);
}

//======================================================================================================================

String MxClnt_Paths::GetDevicePath (int device) const
{
    // Guesses only while no device is known; once there is a list, an index outside it gives an
    // empty path. Input, output and aux paths work the same way.
    return devicePaths.empty() ? guess ({ { "device", device } }) : at (devicePaths, device);
}

String MxClnt_Paths::GetInputPath (int input) const
{
    return inputPaths.empty() ? guess ({ { "device", 0 }, { "input", input } }) : at (inputPaths, input);
}

String MxClnt_Paths::GetOutputPath (int output) const
{
    return outputPaths.empty() ? guess ({ { "device", 0 }, { "output", output } }) : at (outputPaths, output);
}

String MxClnt_Paths::GetAuxPath (int aux) const
{
    return auxPaths.empty() ? guess ({ { "device", 0 }, { "aux", aux } }) : at (auxPaths, aux);
}

String MxClnt_Paths::GetInsertPath (EChannelArea area, int channel, int insert) const
{
    // Guesses only if no input is known and nothing is filed for the inserts of this channel
    // either.
    if (inputPaths.empty() && insertPaths.count ({ area, channel }) == 0)
        return guess ({ { "device", 0 }, { "input", channel }, { "effect", insert } });

    return at<Channel> (insertPaths, { area, channel }, insert);
}

String MxClnt_Paths::GetParameterPath (EChannelArea area, int channel, int insert, int parameter) const
{
    const auto path = GetInsertPath (area, channel, insert);

    if (path.isEmpty())
        return path;

    // The parameter level follows the form of the path before it, plural after "/effects/" and
    // singular otherwise. The guess for input 3, insert 1 and parameter 7 ends in
    // "effect/1/parameter/7/".
    return path + (path.contains ("/effects/") ? "parameters/" : "parameter/") + String (parameter) + "/";
}

String MxClnt_Paths::GetSendPath (EChannelArea area, int channel, int send) const
{
    if (! inputPaths.empty() || sendPaths.count ({ area, channel }) != 0)
        return at<Channel> (sendPaths, { area, channel }, send);

    if (area == kAreaInput || area == kAreaAux)
        return guess ({ { "device", 0 }, { area == kAreaAux ? "aux" : "input", channel }, { "send", send } });

    // For the other areas the guessed send hangs directly from the device, as in
    // "/device/0/send/2/".
    return guess ({ { "device", 0 }, { "send", send } });
}

String MxClnt_Paths::GetInputMeterPath (int input, int meter) const
{
    // Meters are not guessed: an unknown one gives an empty string, and so do the getters that
    // follow.
    return at (inputMeterPaths, input, meter);
}
String MxClnt_Paths::GetAuxMeterPath (int aux, int meter) const { return at (auxMeterPaths, aux, meter); }
String MxClnt_Paths::GetOutputMeterPath (int output, int meter) const
{
    return at (outputMeterPaths, output, meter);
}
String MxClnt_Paths::GetSendMeterPath (int input, int send, int meter) const
{
    return at<Channel> (sendMeterPaths, { input, send }, meter);
}
String MxClnt_Paths::GetPlugInPath (int plugIn) const { return at (plugInPaths, plugIn); }
String MxClnt_Paths::GetRoutePath (EChannelArea area, int route) const
{
    return at<int> (routePaths, area, route);
}
String MxClnt_Paths::GetDeviceRoutePath (int device, EChannelArea area, int route) const
{
    return at<Channel> (deviceRoutePaths, { device, area }, route);
}
String MxClnt_Paths::GetPreampPath (int input) const { return find (preampPaths, input, String()); }

//======================================================================================================================

int MxClnt_Paths::GetNumSends (EChannelArea area, int channel) const
{
    const auto found = sendPaths.find ({ area, channel });
    return found != sendPaths.end() ? sizeOf (found->second) : 0;
}

int MxClnt_Paths::GetNumInserts (EChannelArea area, int channel, ENumInserts which) const
{
    const auto found = insertPaths.find ({ area, channel });
    const auto count = found != insertPaths.end() ? sizeOf (found->second) : 0;
    // Of ten inserts four are counted, unless all are asked for or an overriding app is set.
    const auto showsAll = which == kAllInserts || GetMixer()->overridingApp.Get().isNotEmpty();
    return showsAll ? count : juce::jmin (count, cMaxShownInserts);
}

int MxClnt_Paths::GetNumRoutes (EChannelArea area) const
{
    const auto found = routePaths.find (area);
    return found != routePaths.end() ? sizeOf (found->second) : 0;
}

int MxClnt_Paths::GetNumDeviceRoutes (int device, EChannelArea area) const
{
    const auto found = deviceRoutePaths.find ({ device, area });
    return found != deviceRoutePaths.end() ? sizeOf (found->second) : 0;
}

String MxClnt_Paths::GetDeviceType (int device) const
{
    return find (deviceTypes, at (devicePaths, device), String());
}

int MxClnt_Paths::GetDeviceObject (int device) const { return find (deviceObjects, device, 0); }

MxClnt_Places MxClnt_Paths::GetPlaces() const
{
    // One entry for each device, in the order of their numbers; a device without a known object
    // counts as 0.
    std::vector<int> mixers;

    for (int device = 0; device < GetNumDevices(); ++device)
        mixers.push_back (GetDeviceObject (device));

    return MxClnt_Places (std::move (mixers));
}

int MxClnt_Paths::GetDeviceForChannel (EChannelArea area, int channel) const
{
    // An unknown channel also gives 0, so the answer doesn't tell whether the channel exists.
    return find (channelDevices, { area, channel }, 0);
}

int MxClnt_Paths::GetFirstChannelForDevice (EChannelArea area, int device) const
{
    return find (firstChannels, { area, device }, 0);
}

int MxClnt_Paths::GetNumChannels (EChannelArea area) const
{
    // An area other than input and output gives the number of auxes.
    return area == kAreaInput ? GetNumInputs() : area == kAreaOutput ? GetNumOutputs() : GetNumAuxes();
}
