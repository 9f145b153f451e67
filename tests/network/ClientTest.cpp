/*
 * Lets real clients and servers talk over the loopback address within one process and checks what
 * each side keeps. Server records the commands it receives and Client the paths of its updates,
 * while TestClient sends raw text where a test needs control over the bytes. Since messages arrive
 * later than the calls that cause them, the tests wait for a condition before they compare. The
 * last tests cover helpers around the transport: hex floats, the stored network ID and the log
 * view.
 */
#include "network/TestClient.h"
#include "server/transport/Ntwk_Client.h"
#include "server/transport/Ntwk_Debug.h"
#include "server/transport/Ntwk_ID.h"
#include "server/transport/Ntwk_LogText.h"
#include "server/transport/Ntwk_Server.h"
#include "server/transport/Ntwk_ServerListener.h"
#include "server/transport/Ntwk_Socket.h"
#include "server/transport/Ntwk_Socket_SetMgr.h"
#include "server/transport/Ntwk_Utils.h"

#include <gtest/gtest.h>

namespace
{
/** Keeps the commands it gets. */
struct Server : Ntwk_Server
{
    explicit Server (bool mustLink = false) : Ntwk_Server ("Test", true, false, true)
    {
        setBindAddress ("127.0.0.1");
        EXPECT_TRUE (initializeServer ("_test._tcp.", "Test", 0, {}, mustLink));
    }

    // Shuts down here, while commands still exists and commandReceived still leads to this class;
    // the base destructor would be too late for both.
    ~Server() override { shutdownServer(); }

    void commandReceived (Ntwk_Socket*, Ntwk_Command& command) override
    {
        // The text ends in a space and leaves the value out: "set /a 1" is kept as "set /a ".
        commands.push_back (command.StreamOut()->begin());
    }

    std::vector<std::string> commands;
};

struct Client : Ntwk_Client
{
    Client() : Ntwk_Client (true, true, false, true) {}
    ~Client() override { shutdownClient(); }

    Ntwk_ServerInfo GetLocalServerInfo() override { return {}; }
    void ServerInfoChanged() override { ++numChanges; }

    void commandReceived (Ntwk_Socket*, Ntwk_Command& command) override
    {
        paths.push_back (text (command.getURL().toString (false)));
    }

    int numChanges = 0;
    std::vector<std::string> paths;
};

struct Listener : Ntwk_ServerListener
{
    void ConnectionsChanged() override { ++numChanges; }
    int numChanges = 0;
};

// A refused command carries its reason in the values of its data.
std::string status (const juce::var& update) { return text (update["data"]["values"]); }
} // namespace

TEST (Client, FindsOutThatItsServerIsInItsOwnProcess)
{
    Server server;
    Listener listener;
    Client client;
    Ntwk_ServerInfo info;
    info.mHostName = "LOCAL";
    info.mPort = server.getBoundPort();

    client.SetServerInfo (info);
    // The same information again is no change, hence the single count below.
    client.SetServerInfo (info);
    EXPECT_EQ (1, client.numChanges);
    EXPECT_TRUE (client.IsConnected());

    // The peer's IDs arrive as messages after the connection is made, so they may still be empty
    // here.
    ASSERT_TRUE (waitUntil ([&] { return client.getSocket()->getPeerProcessID().isNotEmpty(); }));
    EXPECT_EQ (Ntwk_Utils::getProcessID(), client.getSocket()->getPeerProcessID());
    EXPECT_EQ (Ntwk_ID::get(), client.getSocket()->getPeerNetworkID());
    EXPECT_EQ (1, listener.numChanges);

    client.shutdownClient();
    EXPECT_TRUE (waitUntil ([&] { return server.getSockets().empty(); }));

    // a port that somebody else holds is a failure, not a silent success
    Ntwk_Server second ("Test", true, false, true);
    TestClient other (server.getBoundPort());
    EXPECT_FALSE (second.initializeServer ("_test._tcp.", "Test", server.getBoundPort(), {}, false));
    second.shutdownServer();
}

TEST (Client, HalfAMessageOfTheLastConnectionIsForgotten)
{
    Server server;
    Client client;
    client.SetServerInfo ({ {}, {}, {}, {}, "127.0.0.1", server.getBoundPort() });
    ASSERT_TRUE (waitUntil ([&] { return client.paths.size() == 2; }));

    // The NUL that ends a message is left out when this is sent, so the client has to hold the
    // text and wait for more.
    constexpr char half[] = "{\"path\": \"/half";
    (*server.getSockets().begin())->sendMessage ({ half, sizeof (half) - 1 });
    runFor (50);

    client.connectToSocket (client.getSocket());
    ASSERT_TRUE (waitUntil ([&] { return client.paths.size() == 4; }));
    // A new connection brings two updates, as the first did. Were the old half still held, it
    // would run into the first of them and "networkID" would not come out whole.
    EXPECT_EQ ("networkID", client.paths[2]);
}

TEST (Client, OnlyTheLinkedPeerSetsAndPosts)
{
    Server server (true);
    TestClient owner (server.getBoundPort()), stranger (server.getBoundPort());

    EXPECT_EQ ("requires_link", status (owner.ask ("set /a 1")));
    EXPECT_EQ ("requires_link", status (stranger.ask ("set /a 1")));
    // The owner gives its own ID first; the link set further down names that same ID. Each client
    // then takes one update, so that the next one read is the answer to the link.
    owner.sendText ("{\"path\": \"networkID\", \"data\": \"mine\"}");
    owner.takeUpdate();
    stranger.takeUpdate();

    owner.sendText ("set linked_networkID \"mine\"");
    EXPECT_EQ ("mine", text (owner.takeUpdate()["data"]));
    // The stranger hears that the link has changed, but with an empty name in place of the
    // owner's.
    EXPECT_EQ ("", text (stranger.takeUpdate()["data"]));

    owner.sendText ("set /a 1");
    EXPECT_TRUE (
        waitUntil ([&] { return ! server.commands.empty() && server.commands.back() == "set /a "; }));

    // neither asking for the link nor claiming to have it helps
    stranger.sendText ("{\"path\": \"linked_networkID\", \"data\": \"" + Ntwk_ID::get().toStdString()
                       + "\"}");

    for (const auto* attempt : { "set linked_networkID \"other\"", "set /a 2", "post /a/Go {}" })
        EXPECT_EQ ("requires_link", status (stranger.ask (attempt))) << attempt;

    EXPECT_EQ ("mine", server.getLinkedNetworkID().toStdString());

    // the name is kept in a file, where text that looks like a deep document is still text
    const auto deep = juce::String::repeatedString ("<a>", 300000);
    // These are 300000 opening tags without an end. Read as a document they would nest 300000
    // levels deep, so they must come through as plain characters.
    owner.sendText ("set linked_networkID \"" + deep.toStdString() + "\"");
    EXPECT_TRUE (waitUntil ([&] { return server.getLinkedNetworkID() == deep; }));
}

TEST (Client, LateEchoesOfAnOlderSetAreDropped)
{
    Server server;
    Client client;
    Ntwk_Socket_SetMgr sets (client);
    client.SetServerInfo ({ {}, {}, {}, {}, "127.0.0.1", server.getBoundPort() });
    auto* socket = client.getSocket();

    const auto parameters = [] (int transaction)
    {
        juce::var result (new juce::DynamicObject());
        result.getDynamicObject()->setProperty ("trnsID", transaction);
        return result;
    };

    juce::String first ("/a/value"), second ("/a/value"), other ("/b/?x=1");
    // setValue writes a transaction number into the path it is given. The numbers start at 2 here,
    // so first gets 2, second 3 and other 4. A path without a query gets "/?" before the number,
    // one with a query gets "&".
    sets.setValue (socket, 1, first);
    sets.setValue (socket, 2, second);
    sets.setValue (socket, 3, other);
    EXPECT_EQ ("/a/value/?trnsID=2", first.toStdString());
    EXPECT_EQ ("/b/?x=1&trnsID=4", other.toStdString());

    // Number 2 is older than the pending 3 and is dropped. An update without a number passes, and
    // 3 confirms the latest set. After that nothing is pending for the path, so even 2 passes.
    EXPECT_FALSE (sets.shouldUpdate (socket, "/a/value", parameters (2)));
    EXPECT_TRUE (sets.shouldUpdate (socket, "/a/value/", {}));
    EXPECT_TRUE (sets.shouldUpdate (socket, "/a/value", parameters (3)));
    EXPECT_TRUE (sets.shouldUpdate (socket, "/a/value", parameters (2)));

    // the one that nobody confirmed is read again, once
    const auto countReads = [&]
    { return std::count (server.commands.begin(), server.commands.end(), std::string ("get /b/?x=1 ")); };
    EXPECT_TRUE (waitUntil ([&] { return countReads() == 1; }, 2000));
    // Time enough for a second read to show up, if there were one.
    runFor (600);
    EXPECT_EQ (1, countReads());
}

TEST (Client, SmallThingsThatOthersRelyOn)
{
    // The text is the bit pattern of the float without leading zeros, so 0.0f is "0" while the
    // sign bit alone makes -0.0f "80000000". The two zeros compare equal as floats, so the hex
    // text is what tells them apart.
    const std::pair<float, const char*> floats[] = { { 1.0f, "3f800000" },
                                                     { 0.0f, "0" },
                                                     { -0.0f, "80000000" } };

    for (auto& [value, hex] : floats)
    {
        EXPECT_EQ (hex, Ntwk_Utils::FloatToHex (value));
        EXPECT_EQ (value, Ntwk_Utils::HexToFloat (hex));
    }

    EXPECT_EQ (0.0f, Ntwk_Utils::HexToFloat ("xyz"));

    // the identity is the user's: kept in a file, made anew when that holds none
    const auto file = Ntwk_Utils::getPropertiesFile ("ZT Network ID");
    Ntwk_ID::intialize();
    const auto id = Ntwk_ID::get();
    Ntwk_ID::intialize();
    EXPECT_EQ (id, Ntwk_ID::get());
    // Without a file the process keeps the ID it already holds. A file whose value is empty, as
    // written further down, makes it take a new one and save it.
    file.deleteFile();
    Ntwk_ID::intialize();
    EXPECT_EQ (id, Ntwk_ID::get());

    file.replaceWithText ("<PROPERTIES><VALUE name=\"networkID\" val=\"\"/></PROPERTIES>");
    Ntwk_ID::intialize();
    EXPECT_NE (id, Ntwk_ID::get());
    EXPECT_TRUE (file.loadFileAsString().contains (Ntwk_ID::get()));
}

TEST (Client, LogLinesReachEveryOpenView)
{
    // Printed before a view is open, so neither text below contains it.
    Ntwk_Debug::release_printf ("lost %d\n", 1);
    Ntwk_LogText view, other;
    view.insertTextAtCaret ("head");
    view.setCaretPosition (2);

    const juce::String hostile ("%s%n%d");
    // The percent signs arrive as an argument and must come out unchanged, not be read as a format
    // once more.
    Ntwk_Debug::release_printf ("%s\n", hostile.toRawUTF8());
    std::thread ([] { Ntwk_Debug::release_printf ("from elsewhere\n\n"); }).join();
    runFor (200);

    // A line is put in with a break before it and loses one break at its end: "from elsewhere" had
    // two and keeps one. The caret stays at 2, where the user left it.
    EXPECT_EQ ("head\n%s%n%d\nfrom elsewhere\n", view.getText().toStdString());
    EXPECT_EQ ("\n%s%n%d\nfrom elsewhere\n", other.getText().toStdString());
    EXPECT_EQ (2, view.getCaretPosition());
}

/** A mixer whose unit goes refuses thousands of subscriptions at once. */
TEST (Client, AFloodOfLogLinesHoldsNobodyUp)
{
    constexpr int numLines = 10000;
    Ntwk_LogText view;
    const auto start = getThreadTime();

    for (int i = 1; i <= numLines; ++i)
        Ntwk_Debug::release_printf ("The mixer refused line %d", i);

    runFor (200);
    EXPECT_LT (getThreadTime() - start, 5000);
    EXPECT_TRUE (view.getText().endsWith ("line " + juce::String (numLines)));
    EXPECT_FALSE (view.getText().contains ("line 1\n")) << "or it would take all memory in the end";
}
