/*
 * Holds the paths of a mixer's objects in lists and maps, so that other code can address a
 * property by index instead of putting a path together. Parse, ParseRoutes and ParseDeviceRoutes
 * take in what the server sent, and typeStack and getParentChannel tell the private take methods
 * what an object belongs to. The property getters share one pattern: they get the object's path,
 * then let join add the property and, where wanted, an attribute. The counts of units, plug-ins,
 * inputs, outputs and aux buses are the sizes of the same lists, so a count and the paths it
 * covers can't drift apart.
 */
#pragma once

#include "client/MxClnt_Application.h"
#include "client/MxClnt_Places.h"
#include "client/MxClnt_Types.h"
#include "ZTToolkit.h"

#include <map>

/** The paths of the mixer's objects, as its server has named them.

    Indices count in the order in which the server lists the objects; inputs, outputs and aux buses count through
    all units. An object that isn't there has an empty path, and so have its properties. As long as no object of a
    kind is known, their paths are guesses.

    Object paths begin and end with "/". A property's path has none after it, a value's path ends in "/value".
*/
class MxClnt_Paths : public MxClnt_ApplicationRef
{
public:
    using MxClnt_ApplicationRef::MxClnt_ApplicationRef;
    using String = juce::String;

    // Static, so a structure can be tested before it is handed to Parse and anything held here
    // changes.
    static bool IsTree (const juce::var& structure);
    /** The order of the mixers in a tree. */
    static MxClnt_Places ReadPlaces (const juce::var& structure);
    /** Takes over the tree of all objects, and what each of them can do. Of a tree without the units' inputs, these stay
        as they are. */
    void Parse (const juce::var& structure, bool hasInputs = true);
    // Routes come in a structure of their own, apart from the tree that Parse reads, and one area
    // at a time.
    void ParseRoutes (EChannelArea area, const juce::var& structure);
    // Takes the routes of one area of one unit, so unit and area together tell whose they are.
    void ParseDeviceRoutes (int device, EChannelArea area, const juce::var& structure);
    // The flag is the counterpart of hasInputs in Parse: inputs can be spared when the new tree
    // won't bring them again.
    void Clear (bool inputsToo = true);

    //==================================================================================================================
    String GetRootPath() const { return "/"; }
    // The name must come without a leading slash, as it is put straight behind one: "abc" gives
    // "/abc".
    String GetRootCommandPath (const String& name) const { return "/" + name; }
    String GetDevicePath (int device) const;
    // The index has to be the one counted through all units. To get from a unit's own input to it,
    // add GetFirstChannelForDevice.
    String GetInputPath (int input) const;
    String GetOutputPath (int output) const;
    String GetAuxPath (int aux) const;
    // Area and channel tell whose inserts are meant, and the last index picks one of them. The
    // channel, too, counts through all units.
    String GetInsertPath (EChannelArea area, int channel, int insert) const;
    // There is no list of parameter paths among the fields, so this one has to be derived and
    // can't simply be looked up.
    String GetParameterPath (EChannelArea area, int channel, int insert, int parameter) const;
    String GetSendPath (EChannelArea area, int channel, int send) const;
    String GetInputMeterPath (int input, int meter) const;
    String GetAuxMeterPath (int aux, int meter) const;
    String GetOutputMeterPath (int output, int meter) const;
    // Needs no area, unlike GetSendPath, as the first index is that of an input. Input and send
    // together own a list of meters, and the last index picks one of it.
    String GetSendMeterPath (int input, int send, int meter) const;
    // The index is a place in the list of plug-ins, not an insert's place in a channel.
    String GetPlugInPath (int plugIn) const;
    String GetRoutePath (EChannelArea area, int route) const;
    String GetDeviceRoutePath (int device, EChannelArea area, int route) const;
    // Empty for an input without a preamp, which InputHasPreamp relies on.
    String GetPreampPath (int input) const;

    //==================================================================================================================
    String GetRootPropertyPath (const String& property) const { return join (GetRootPath(), property); }
    // The attribute may be freely named, while the value path has its name fixed. Property "Abc"
    // with attribute "def" leads to "/Abc/def".
    String GetRootPropertyAttributePath (const String& property, const String& attribute) const
    {
        return join (GetRootPath(), property, attribute);
    }
    // As the root's path is "/" alone, property "Abc" gives "/Abc/value".
    String GetRootPropertyValuePath (const String& property) const
    {
        return join (GetRootPath(), property, "value");
    }

    String GetDevicePropertyPath (int device, const String& property) const
    {
        return join (GetDevicePath (device), property);
    }
    // The index is looked up anew in each call, so a path fetched before a new tree is parsed may
    // lead to another unit afterwards.
    String GetDevicePropertyValuePath (int device, const String& property) const
    {
        return join (GetDevicePath (device), property, "value");
    }

    String GetInputPropertyPath (int input, const String& property) const
    {
        return join (GetInputPath (input), property);
    }
    String GetInputPropertyAttributePath (int input, const String& property, const String& attribute) const
    {
        return join (GetInputPath (input), property, attribute);
    }
    String GetInputPropertyValuePath (int input, const String& property) const
    {
        return join (GetInputPath (input), property, "value");
    }
    // Leads to the "default" attribute, which stands beside "value" under the same property.
    String GetInputPropertyDefaultPath (int input, const String& property) const
    {
        return join (GetInputPath (input), property, "default");
    }
    // Leads to the "enabled" attribute of the property, not to a property of that name.
    String GetInputPropertyEnabledPath (int input, const String& property) const
    {
        return join (GetInputPath (input), property, "enabled");
    }

    String GetOutputPropertyPath (int output, const String& property) const
    {
        return join (GetOutputPath (output), property);
    }
    String GetOutputPropertyAttributePath (int output, const String& property, const String& attribute) const
    {
        return join (GetOutputPath (output), property, attribute);
    }
    String GetOutputPropertyValuePath (int output, const String& property) const
    {
        return join (GetOutputPath (output), property, "value");
    }

    String GetAuxPropertyPath (int aux, const String& property) const
    {
        return join (GetAuxPath (aux), property);
    }
    String GetAuxPropertyAttributePath (int aux, const String& property, const String& attribute) const
    {
        return join (GetAuxPath (aux), property, attribute);
    }
    String GetAuxPropertyValuePath (int aux, const String& property) const
    {
        return join (GetAuxPath (aux), property, "value");
    }

    String GetInsertPropertyPath (EChannelArea area, int channel, int insert, const String& property) const
    {
        return join (GetInsertPath (area, channel, insert), property);
    }
    String GetInsertPropertyValuePath (EChannelArea area, int channel, int insert,
                                       const String& property) const
    {
        return join (GetInsertPath (area, channel, insert), property, "value");
    }
    // Mind the plural: this ends in "/values" and is a different path from the "/value" of
    // GetInsertPropertyValuePath.
    String GetInsertPropertyValuesPath (EChannelArea area, int channel, int insert,
                                        const String& property) const
    {
        return join (GetInsertPath (area, channel, insert), property, "values");
    }

    String GetParameterPropertyPath (EChannelArea area, int channel, int insert, int parameter,
                                     const String& property) const
    {
        return join (GetParameterPath (area, channel, insert, parameter), property);
    }
    // The indices go from the outermost object to the innermost: channel, insert, parameter. All
    // are plain int, so the compiler won't notice a swap.
    String GetParameterPropertyValuePath (EChannelArea area, int channel, int insert, int parameter,
                                          const String& property) const
    {
        return join (GetParameterPath (area, channel, insert, parameter), property, "value");
    }

    String GetSendPropertyPath (EChannelArea area, int channel, int send, const String& property) const
    {
        return join (GetSendPath (area, channel, send), property);
    }
    String GetSendPropertyValuePath (EChannelArea area, int channel, int send, const String& property) const
    {
        return join (GetSendPath (area, channel, send), property, "value");
    }

    String GetInputMeterPropertyPath (int input, int meter, const String& property) const
    {
        return join (GetInputMeterPath (input, meter), property);
    }
    String GetInputMeterPropertyValuePath (int input, int meter, const String& property) const
    {
        return join (GetInputMeterPath (input, meter), property, "value");
    }
    String GetAuxMeterPropertyPath (int aux, int meter, const String& property) const
    {
        return join (GetAuxMeterPath (aux, meter), property);
    }
    String GetAuxMeterPropertyValuePath (int aux, int meter, const String& property) const
    {
        return join (GetAuxMeterPath (aux, meter), property, "value");
    }
    String GetOutputMeterPropertyPath (int output, int meter, const String& property) const
    {
        return join (GetOutputMeterPath (output, meter), property);
    }
    String GetOutputMeterPropertyValuePath (int output, int meter, const String& property) const
    {
        return join (GetOutputMeterPath (output, meter), property, "value");
    }
    String GetSendMeterPropertyPath (int input, int send, int meter, const String& property) const
    {
        return join (GetSendMeterPath (input, send, meter), property);
    }
    // Input, send and meter are all int, so only their order tells them apart.
    String GetSendMeterPropertyValuePath (int input, int send, int meter, const String& property) const
    {
        return join (GetSendMeterPath (input, send, meter), property, "value");
    }

    String GetPlugInPropertyPath (int plugIn, const String& property) const
    {
        return join (GetPlugInPath (plugIn), property);
    }
    String GetPlugInPropertyValuePath (int plugIn, const String& property) const
    {
        return join (GetPlugInPath (plugIn), property, "value");
    }

    String GetRoutePropertyPath (EChannelArea area, int route, const String& property) const
    {
        return join (GetRoutePath (area, route), property);
    }
    String GetRoutePropertyValuePath (EChannelArea area, int route, const String& property) const
    {
        return join (GetRoutePath (area, route), property, "value");
    }
    // The unit comes before the area here; GetRoutePropertyPath has no unit and begins with the
    // area.
    String GetDeviceRoutePropertyPath (int device, EChannelArea area, int route, const String& property) const
    {
        return join (GetDeviceRoutePath (device, area, route), property);
    }
    String GetDeviceRoutePropertyValuePath (int device, EChannelArea area, int route,
                                            const String& property) const
    {
        return join (GetDeviceRoutePath (device, area, route), property, "value");
    }

    String GetPreampPropertyPath (int input, const String& property) const
    {
        return join (GetPreampPath (input), property);
    }
    String GetPreampPropertyValuePath (int input, const String& property) const
    {
        return join (GetPreampPath (input), property, "value");
    }
    // Without a preamp the object path is empty, and by the class's rule this one is too.
    String GetPreampPropertyEnabledPath (int input, const String& property) const
    {
        return join (GetPreampPath (input), property, "enabled");
    }

    //==================================================================================================================
    int GetNumDevices() const { return sizeOf (devicePaths); }
    int GetNumPlugIns() const { return sizeOf (plugInPaths); }
    // Counts the inputs of all units together: units with 8 and 16 inputs give 24.
    int GetNumInputs() const { return sizeOf (inputPaths); }
    int GetNumOutputs() const { return sizeOf (outputPaths); }
    int GetNumAuxes() const { return sizeOf (auxPaths); }
    int GetNumSends (EChannelArea area, int channel) const;
    // The last argument chooses which inserts count, so results for different choices must not be
    // mixed when looping over indices.
    int GetNumInserts (EChannelArea area, int channel, ENumInserts which) const;
    int GetNumRoutes (EChannelArea area) const;
    int GetNumDeviceRoutes (int device, EChannelArea area) const;

    /** The text of the unit's "DeviceTypeID". */
    String GetDeviceType (int device) const;
    /** The "ObjectID" of the unit's mixer, which stays when another unit comes in its place; 0 for none. */
    int GetDeviceObject (int device) const;
    /** The mixers of all units in their order. */
    MxClnt_Places GetPlaces() const;
    // An input that isn't there gives 0, just like one of the first unit, so compare the index
    // with GetNumInputs first where that matters.
    int GetDeviceForInput (int input) const { return GetDeviceForChannel (kAreaInput, input); }
    int GetDeviceForOutput (int output) const { return GetDeviceForChannel (kAreaOutput, output); }
    /** The area is that of inputs, outputs or aux buses. 0 for a channel that isn't there. */
    int GetDeviceForChannel (EChannelArea area, int channel) const;
    /** Where the unit's channels begin. 0 when it has none. */
    int GetFirstChannelForDevice (EChannelArea area, int device) const;
    int GetNumChannels (EChannelArea area) const;
    // Asks for the path instead of keeping a flag, so the answer can't contradict GetPreampPath.
    bool InputHasPreamp (int input) const { return GetPreampPath (input).isNotEmpty(); }

    static bool SupportsProperty (const juce::var& properties, const String& name)
    {
        // Only the name counts: a property that is there with the value false or null is supported
        // too. A var that holds no object supports nothing.
        return properties.hasProperty (name);
    }

private:
    using Strings = std::vector<String>;
    using Channel = std::pair<int, int>;

    // Indices and counts are int throughout this class, so the size is converted in this one
    // place.
    static int sizeOf (const Strings& list) { return static_cast<int> (list.size()); }
    // The object's path brings its own slash at the end, so none goes between: "/devices/0/" and
    // "Abc" make "/devices/0/Abc". An empty object path has to stay empty, or a bare property name
    // would pass for a path.
    static String join (const String& object, const String& property);
    // Here a slash is needed between property and attribute, as a property's path ends without
    // one: "/devices/0/Abc/value".
    static String join (const String& object, const String& property, const String& attribute);
    // An index outside the list means an object that isn't there, for which the class promises an
    // empty path.
    static String at (const Strings& list, int index);
    // Both steps can miss, the key as well as the index in its list, and either must end in an
    // empty path.
    template <typename Key>
    static String at (const std::map<Key, Strings>& lists, const Key& key, int index);

    void parseNode (const String& path, const juce::var& node);
    void takeObject (int type, const String& path, const juce::var& properties);
    void takeDevice (const String& path, const juce::var& properties);
    // takeChannel has to run before the path is appended: with 8 inputs in the list, its size is
    // then still the new input's index.
    void takeInput (const String& path, const juce::var& properties);
    void takeOutput (const String& path, const juce::var& properties);
    void takeAux (const String& path, const juce::var& properties);
    void takeEffect (const String& path, const juce::var& properties);
    // Gets no properties and no owner, so whose meter it is must come from the state of the
    // parsing.
    void takeMeter (const String& path);
    void takeDeviceRoute (const String& path, EChannelArea area);
    /** Notes whose a channel is. Its path comes after this. */
    void takeChannel (EChannelArea area);
    // The last entry is the innermost type on the stack; -1 means that there is no parent.
    int GetParentObjectType() const { return typeStack.empty() ? -1 : typeStack.back(); }
    /** The channel that an effect or send belongs to. */
    Channel getParentChannel() const;

    // A path's position is the index that callers use, so paths must be appended in the server's
    // order.
    Strings devicePaths, plugInPaths, inputPaths, outputPaths, auxPaths;
    std::map<String, String> deviceTypes;
    // MxClnt_Places::areKnown rejects an order with a 0 in it, so 0 must remain the mark of a
    // missing mixer.
    std::map<int, int> deviceObjects;
    // Each key is a pair of numbers, as one alone wouldn't tell apart, say, input 3 and output 3.
    std::map<Channel, Strings> insertPaths, sendPaths, sendMeterPaths, deviceRoutePaths;
    std::map<int, Strings> inputMeterPaths, outputMeterPaths, auxMeterPaths, routePaths;
    std::map<Channel, int> channelDevices;
    std::map<Channel, int> firstChannels; ///< by area and unit
    // A map and not a list, since inputs without a preamp would leave gaps.
    std::map<int, String> preampPaths;
    bool hasMonitorSection = false, hasSoundCheck = false;
    // Must shrink again when an object's children are done, or GetParentObjectType would name the
    // wrong parent for the next one.
    std::vector<int> typeStack;
};
