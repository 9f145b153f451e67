/*
 * Takes the mixer's description of its objects and commands once, when it is constructed, and
 * makes the texts of requests from it. The constructor fills two lists, paths with their
 * descriptions and commands with ready arguments, from which plain() and with() build requests
 * without sending anything. carryOut() sends one of them, waits for its answer and then undoes a
 * changed property. The values it goes back to are those at construction, so an object made later
 * goes back to other ones if the mixer has changed meanwhile.
 */
#pragma once

#include "support/MixerClient.h"
#include "ZTToolkit.h"

#include <regex>
#include <set>
#include <vector>

/** One request for each command, and for each property that may be set, of each kind of object. The mixer itself says what
    there is, so a new one is among them from its first day. */
class EveryRequest
{
public:
    // Requests for commands leave back empty, so carryOut() undoes properties only; what a command
    // has changed stays.
    struct Request
    {
        std::string name; ///< of the command or property, and of the argument in question
        std::string text;
        std::string back{}; ///< leads back to the present value
    };

    // Blocks until both answers are there. The mixer client is kept by reference and has to
    // outlive this object.
    explicit EveryRequest (MixerClient& mixer) : client (mixer)
    {
        // The root has an empty path, so its children's paths begin with a single slash, as in
        // "/devices/0".
        takeProperties ({}, juce::JSON::parse (client.ask ("get /?recursive=1&commands=0")));
        takeCommands (juce::JSON::parse (client.ask ("get /Commands?cmdparams=1"))["commands"]);
    }

    /** With values that anybody may send. */
    std::vector<Request> plain() const
    {
        std::vector<Request> requests;
        for (const auto& [path, information] : properties)
            requests.push_back ({ path, set (path, otherValue (information)), back (path, information) });
        // Commands keep the order of the list, in which one that saves something comes before
        // those that rename or delete it.
        for (const auto& [name, arguments] : commands)
            requests.push_back ({ name, post (name, arguments) });
        return requests;
    }

    /** With this text in the place of each text in turn. */
    std::vector<Request> with (const juce::String& text) const
    {
        std::vector<Request> requests;
        for (const auto& [path, information] : properties)
            if (information["type"] == "string")
                requests.push_back ({ path, set (path, text), back (path, information) });
        // Each argument is replaced whatever its type, so the text also stands where a number, a
        // truth value or a list belongs. A command with three arguments gives three requests, and
        // one without arguments gives none.
        for (const auto& [name, arguments] : commands)
            for (const auto& argument : arguments.getDynamicObject()->getProperties())
            {
                // A copied var still shares its object. Without the clone the text would stay in
                // the stored arguments, and the next request would have it in two places.
                const auto changed = arguments.clone();
                changed.getDynamicObject()->setProperty (argument.name, text);
                requests.push_back (
                    { name + " " + argument.name.toString().toStdString(), post (name, changed) });
            }
        return requests;
    }

    /** Waits for the answer, returns it whole, and goes back. */
    std::string carryOut (const Request& request)
    {
        // The answer is kept before going back, because going back reads on from the same
        // connection and drops what doesn't belong to it.
        const auto answer = ask (request.text);
        if (! request.back.empty())
            ask (request.back);
        client.ask ("get /devices?recursive=0"); // units may have changed places
        return answer;
    }

    // Unlike the client's own ask(), this returns the whole message with its path. It is empty
    // when the connection ends or no message comes in time.
    std::string ask (const std::string& request)
    {
        client.send (request);
        const auto path = request.find ('/');
        // The path runs from the first slash to the next space or question mark: "get
        // /Commands?cmdparams=1" waits for a message that begins with {"path": "/Commands". The
        // closing quote keeps out longer paths with the same beginning.
        const auto start =
            "{\"path\": \"" + request.substr (path, request.find_first_of (" ?", path) - path) + "\"";
        std::string answer;
        do
            answer = client.next();
        while (! answer.empty() && answer.compare (0, start.size(), start) != 0);
        return answer;
    }

private:
    using Named = std::pair<std::string, juce::var>;

    static std::string set (const std::string& path, const juce::var& value)
    {
        // JSON on a single line, so a text gets its quotes and escapes: Walk is sent as "Walk".
        return "set " + path + "/value " + juce::JSON::toString (value, true).toStdString();
    }

    // Empty when the description has no value, which carryOut() takes as nothing to undo.
    static std::string back (const std::string& path, const juce::var& information)
    {
        const auto& present = information["value"];
        return present.isVoid() ? std::string() : set (path, present);
    }

    static std::string post (const std::string& name, const juce::var& arguments)
    {
        return "post /" + name + " " + juce::JSON::toString (arguments, true).toStdString();
    }

    // Goes through the tree depth first: the object's own properties, then its children, which lie
    // two levels down, by kind and then by number. An object that lacks either part is simply
    // passed over there.
    void takeProperties (const std::string& path, const juce::var& object)
    {
        static const std::regex index ("[0-9]+");
        if (auto* const all = object["properties"].getDynamicObject())
            for (const auto& [name, information] : all->getProperties())
            {
                const auto property = path + "/" + name.toString().toStdString();
                // Numbers become "#", so "/devices/0/inputs/0" and "/devices/0/inputs/1" count as
                // the same kind, and only the first one's property is taken. Read-only is asked
                // first: a property that can't be set on one object doesn't enter the set, and may
                // still be taken from a later object where it can.
                if (! information["readonly"]
                    && known.insert (std::regex_replace (property, index, "#")).second)
                    properties.emplace_back (property, information);
            }
        if (auto* const kinds = object["children"].getDynamicObject())
            for (const auto& [kind, folder] : kinds->getProperties())
                if (auto* const children = folder["children"].getDynamicObject())
                    for (const auto& [number, child] : children->getProperties())
                        takeProperties (path + "/" + kind.toString().toStdString() + "/"
                                            + number.toString().toStdString(),
                                        child);
    }

    // Commands from the table come first and in its order. Each is then removed from the
    // description, so that the second loop doesn't add it again with made-up arguments. Entries
    // that the mixer doesn't know are left out.
    void takeCommands (const juce::var& described)
    {
        auto* const all = described.getDynamicObject();
        for (const auto& [name, arguments] : cArguments)
            if (all->hasProperty (name))
            {
                commands.emplace_back (name, juce::JSON::parse (arguments));
                all->removeProperty (name);
            }
        for (const auto& [name, arguments] : all->getProperties())
        {
            // Only the names of the arguments are used here; each one gets the path of the same
            // channel, whatever type the mixer gives for it.
            const juce::var plain (new juce::DynamicObject);
            for (const auto& argument : arguments.getDynamicObject()->getProperties())
                plain.getDynamicObject()->setProperty (argument.name, cChannel);
            commands.emplace_back (name.toString().toStdString(), plain);
        }
    }

    /** Another one than now, if there is any. */
    static juce::var otherValue (const juce::var& information)
    {
        // Cases go from narrow to wide: a truth value is turned round, a list of choices gives its
        // first entry that differs, and only then do text and numbers count. A list without a
        // differing entry falls through to them.
        const auto& present = information["value"];
        const auto type = information["type"].toString();
        if (type == "bool")
            return ! present;
        // Choices are either bare values or objects that hold theirs in "value".
        if (auto* const values = information["values"].getArray())
            for (const auto& entry : *values)
                if (const auto value = entry.isObject() ? entry["value"] : entry; value != present)
                    return value;
        if (type == "string")
            return "Walk";
        const double lowest = information["min"], highest = information["max"];
        // Half of the range above the lowest value, but at most 50 above it, rounded down: 0 to 10
        // gives 5, and -144 to 12 gives -144 + 50 = -94. Without limits both are 0, and so is the
        // result.
        const double middle = std::floor (lowest + juce::jmin (100.0, highest - lowest) / 2);
        return type == "float" ? juce::var (middle) : juce::var (static_cast<int> (middle));
    }

    static constexpr auto cChannel = "/devices/0/inputs/0";

    /** For commands that need more than the path of a channel. First those that make what others take. */
    static constexpr std::pair<const char*, const char*> cArguments[] = {
        { "SaveAsSnapshot", R"({"snapshotName": "001 - Walk/001 - Walk"})" },
        { "SaveAsPreset",
          R"({"pluginName": "Channel Strip", "path": "/devices/0/inputs/0", "presetName": "Walk"})" },
        { "SaveIOMapPreset", R"({"ioPresetName": "Walk"})" },
        { "SaveSessionAs", R"({"name": "Walk"})" },
        { "ExportSnapshots", R"({"volume": "Computer", "folder": "Walk"})" },
        { "ImportSnapshots", R"({"volume": "Computer", "folder": "Walk", "append": true})" },
        { "MoveSnapshot",
          R"({"origName": "001 - Walk/001 - Walk", "newName": "001 - Walk/002 - Walk", "shuffle": true})" },
        { "MovePreset",
          R"({"pluginName": "Channel Strip", "origPresetName": "Walk", "newPresetName": "Walked"})" },
        { "RenameIOMapPreset", R"({"origPreset": "Walk", "newPreset": "Walked"})" },
        { "NewFolder", R"({"path": "/devices/0/inputs/0/Preset", "folder": "Walk"})" },
        { "DeleteFolder", R"({"path": "/devices/0/inputs/0/Preset", "folder": "Walk"})" },
        { "DeletePreset", R"({"pluginName": "Channel Strip", "presetName": "Walked"})" },
        { "DeleteIOMapPreset", R"({"ioPresetName": "Walked"})" },
        { "DeleteSnapshot", R"({"snapshotName": "001 - Walk"})" },
        { "CopyChannel", R"({"channelPath": "/devices/0/inputs/0"})" },
        { "PasteChannel", R"({"channelPaths": ["/devices/0/inputs/1", "/devices/0/inputs/2"]})" },
        { "CopyInsert", R"({"effectPath": "/devices/0/inputs/0/effects/0"})" },
        { "PasteInsert", R"({"effectPaths": ["/devices/0/inputs/1/effects/0"]})" },
        { "PluginBarCopySettings", R"({"effectPath": "/devices/0/inputs/0/effects/0"})" },
        { "PluginBarPasteSettings", R"({"effectPath": "/devices/0/inputs/0/effects/0"})" },
        { "MoveChannel", R"({"srcPath": "/devices/0/inputs/0", "dstPath": "/devices/0/inputs/1"})" },
        { "MoveInsert",
          R"({"srcPath": "/devices/0/inputs/0/effects/0", "dstPath": "/devices/0/inputs/1/effects/0"})" },
        { "ShuffleInserts", R"({"channelPath": "/devices/0/inputs/0", "srcIndex": 0, "dstIndex": 1})" },
        { "CopyToSends", R"({"send": 0})" },
        { "OpenWindow", R"({"type": "Plug-In", "path": "/devices/0/inputs/0/effects/0"})" },
        { "CloseWindow", R"({"type": "Plug-In", "all": true})" },
        { "FromXML",
          R"({"path": "/devices/0/inputs/0", "xml": "<mixer_object type=\"kInput\" version=\"3\"/>"})" },
        { "NewSession", R"({"type": "Corvane"})" },
        { "AddDevice", R"({"type": "Corvane"})" },
        { "RemoveDevice", R"({"path": "/devices/1"})" },
    };

    MixerClient& client;
    // Paths with "#" for their numbers; needed only while the tree is read.
    std::set<std::string> known;
    // Properties pair a path with the mixer's description of it, commands pair a name with the
    // arguments to send.
    std::vector<Named> properties, commands;
};
