/*
 * Runs the automation server on the loopback address and lets a client read, change and click real
 * components by text commands. A path counts children from the root, so /0 is the window and /0/0
 * its button. The last check starts a server that has to refuse.
 */
#include "network/TestClient.h"
#include "server/automation/JSrvr_Server.h"

#include <gtest/gtest.h>

TEST (AutomationServer, ShowsComponentsAndPressesButtons)
{
    // a window without a frame of the desktop needs no display
    juce::TopLevelWindow window ("Test", false);
    juce::TextButton button ("Press");
    window.addAndMakeVisible (button);
    button.setBounds (5, 6, 70, 20);

    int presses = 0;
    button.onClick = [&] { ++presses; };

    // Port 0 lets the system choose a free one, which getBoundPort() then tells.
    JSrvr_Server server (0, false);
    server.setBindAddress ("127.0.0.1");
    ASSERT_TRUE (server.initialize());

    {
        TestClient client (server.getBoundPort());
        const auto root = client.ask ("get /?recursive=1")["data"];
        EXPECT_EQ ("Root", text (root["properties"]["id"]["value"]));
        EXPECT_EQ ("click", text (root["commands"][0]["command"]));
        EXPECT_EQ (70,
                   static_cast<int> (root["children"]["0"]["children"]["0"]["properties"]["width"]["value"]));

        // A set is answered with the resulting value. Only x changes: the button keeps y 6 and its
        // size.
        EXPECT_EQ (50, static_cast<int> (client.ask ("set /0/0/x 50")["data"]));
        EXPECT_EQ (juce::Rectangle<int> (50, 6, 70, 20), button.getBounds());
        EXPECT_FALSE (static_cast<bool> (client.ask ("set /0/0/visible false")["data"]));
        EXPECT_EQ ("Unable to set value.  Status = 2000", text (client.ask ("set /0/0/visible 1")["error"]));
        EXPECT_EQ ("Unable to resolve path for get.", text (client.ask ("get /007")["error"]));

        client.ask ("post / {\"command\": \"click\", \"path\": \"/0/0\"}");
        // The click may come after the answer, so the count is waited for.
        EXPECT_TRUE (waitUntil ([&] { return presses == 1; }));
        EXPECT_EQ ("Unable to execute command.  Status = 2002",
                   text (client.ask ("post / {\"command\": \"click\", \"path\": \"/0/9\"}")["error"]));
    }

    server.shutdown();

    JSrvr_Server locked (0, true);
    EXPECT_FALSE (locked.initialize());
}
