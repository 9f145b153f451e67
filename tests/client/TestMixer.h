/*
 * Provides what the client tests are built on: a mixer model that can be filled without a network,
 * a short notation for the mixer's tree, and a server that notes requests. A test usually passes
 * the result of makeTree to TestMixer::load, which sets up the paths, and then sends values along
 * them with receive. For real traffic it starts a ScriptedServer, passes the bound port to
 * connectTo and looks at what the server has heard.
 */
#pragma once

#include "network/TestClient.h"
#include "server/transport/Ntwk_Server.h"
#include "server/transport/Ntwk_Socket.h"
#include "server/transport/Ntwk_Utils.h"
#include "support/ClientModel.h"

#include <gtest/gtest.h>

/** A model that tests connect, or fill by hand. */
struct TestMixer : ClientModel<MxClnt_Client>
{
    void connectTo (int port)
    {
        client.SetServerInfo ({ {}, "_ztmixer._tcp.", {}, {}, "127.0.0.1", port });
        /* A failed ASSERT_TRUE leaves only this function, so the calling test goes on without a
           connection. */
        ASSERT_TRUE (waitUntil ([this] { return client.IsConnected(); }));
    }

    /** Takes over a tree, and follows it. */
    void load (const juce::var& tree)
    {
        /* The tree has to be parsed first, since the number of inputs is read from it, and
           resetPaths comes last, when the paths and the channels are known. */
        paths.Parse (tree);
        mixer.SetNumInputs (paths.GetNumInputs());
        mixer.SetConnected (true);
        mixer.resetPaths();
    }

    /** As if the server had sent a value. */
    void receive (const juce::String& path, const juce::var& value) { client.emulateSetValue (path, value); }
};

/** One line for each object of a mixer's tree: "inputs/0 input Stereo=true Pad". */
inline juce::var makeTree (std::initializer_list<const char*> lines)
{
    const juce::var root (new juce::DynamicObject());

    /* Gives back the member, creating it if it is missing. A var shares its DynamicObject instead
       of copying it, so what is added to the result is added to the tree under root. */
    const auto getMember = [] (const juce::var& object, const juce::String& name)
    {
        if (! object.hasProperty (name))
            object.getDynamicObject()->setProperty (name, new juce::DynamicObject());

        return object[juce::Identifier (name)];
    };

    for (const juce::String line : lines)
    {
        /* The quote character keeps "ZTK Vintage Tube" together as one word. A line that starts
           with a space has an empty first word, which means the root itself. */
        const auto words = juce::StringArray::fromTokens (line, " ", "\"");
        auto node = root;

        /* Each level goes through "children": "devices/0" becomes children, devices, children, 0.
           Levels that don't exist yet are created on the way, so parents need no line of their
           own. */
        for (auto& level : juce::StringArray::fromTokens (words[0], "/", {}))
            if (level.isNotEmpty())
                node = getMember (getMember (node, "children"), level);

        const auto properties = getMember (node, "properties");
        getMember (properties, "Type").getDynamicObject()->setProperty ("value", words[1]);

        for (int i = 2; i < words.size(); ++i)
        {
            const auto property = getMember (properties, words[i].upToFirstOccurrenceOf ("=", false, false));
            const auto value = words[i].fromFirstOccurrenceOf ("=", false, false).unquoted();

            /* Without "=" the value is empty and the property stays without one. Only true and
               false become booleans; a number such as ObjectID=7 stays text. */
            if (value.isNotEmpty())
                property.getDynamicObject()->setProperty ("value", value == "true" || value == "false"
                                                                       ? juce::var (value == "true")
                                                                       : juce::var (value));
        }
    }

    return root;
}

/** Notes what it is asked, as "get /a/value", and answers what it has been told to. */
struct ScriptedServer : Ntwk_Server
{
    ScriptedServer() : Ntwk_Server ("Test", true, false, true)
    {
        setBindAddress ("127.0.0.1");
        /* GoogleTest's ASSERT macros can't be used in a constructor, so a failure is noted and the
           construction goes on. */
        EXPECT_TRUE (initializeServer ("_test._tcp.", "Test", 0, {}, false));
    }
    /* The server must stop here, while the members still exist: commandReceived uses them, and
       they are gone by the time the base class is destroyed. */
    ~ScriptedServer() override { shutdownServer(); }

    void commandReceived (Ntwk_Socket* socket, Ntwk_Command& command) override
    {
        const auto path = Ntwk_Utils::getPath (command.getURL());
        auto request = command.getVerb() + " " + path;

        if (const auto* list = command.getData().getProperty ("paths", {}).getArray())
            for (auto& each : *list)
                request << each.toString() << " ";

        /* Noted before the answer is sent, so whoever has received the answer finds the request
           here already. */
        requests.push_back (request.trim().toStdString());

        /* Looking with count first keeps answers[path] from adding an empty entry for a path
           nobody has prepared. Such a request is noted but gets no answer from here. */
        if (command.GetCommand() == Ntwk_Command::get && answers.count (path) != 0)
        {
            Ntwk_UpdateCommand answer (command.getURL(), answers[path]);
            socket->sendCommand (answer);
        }
    }

    void send (const juce::String& url, const juce::var& value)
    {
        Ntwk_UpdateCommand update ((juce::URL (url)), value);

        for (auto* socket : getSockets())
            socket->sendCommand (update);
    }

    int count (const std::string& request) const
    {
        return static_cast<int> (std::count (requests.begin(), requests.end(), request));
    }
    bool hears (const std::string& request)
    {
        /* An earlier request of the same text satisfies this at once. To wait for a repetition,
           compare count before and after. */
        return waitUntil ([&] { return count (request) > 0; });
    }

    std::map<juce::String, juce::var> answers;
    std::vector<std::string> requests;
};
