#include "mixer/TestEngine.h"
#include "network/PipeClient.h"
#include "server/mixer/CMxNtwk_Server.h"
#include "server/pipe/PipeServer.h"

namespace
{
class RealTree : public TestEngine
{
protected:
    RealTree()
    {
        AddMixer (kMixerTypeCorvane);
        server.setBindAddress ("127.0.0.1");
        server.initializeServer ("_test._tcp.", "Test", 0, {}, false);
        server.ZTSrv_Server::startNetworking();
    }

    ~RealTree() override { server.shutdown(); }

    CMxInput& input() { return Input (*Root().MixersInStorageOrder().front(), 0); }

    CMxNtwk_Server server;
};
} // namespace

TEST_F (RealTree, AFaderMovesInItsTaperAndShowsInDecibels)
{
    TestClient client (server.getBoundPort());
    client.ask ("subscribe /devices/0/inputs/0/FaderLevel");
    client.sendText ("set /devices/0/inputs/0/FaderLevelTapered/value 0.5");

    const auto tapered = client.takeUpdate(), level = client.takeUpdate();
    EXPECT_EQ (0.5, static_cast<double> (tapered["data"]));
    EXPECT_EQ (input().GetFloat (kPropFaderLevel), static_cast<float> (level["data"]));
    EXPECT_LT (static_cast<float> (level["data"]), 0.0f);

    EXPECT_EQ ("Line", text (client.ask ("set /devices/0/inputs/0/IOType \"line\"")["data"]));
}

TEST_F (RealTree, ASessionGoesOutOverAPipeAndComesBack)
{
    PipeServer pipes;
    ASSERT_EQ (0, pipes.Init());
    ASSERT_EQ (0, requestPipe ("ZTPipeClient-1"));
    PipeClient client;
    ASSERT_EQ (0, client.open ("ZTPipeClient-1"));

    // the root is the object 0
    EXPECT_EQ (0, client.ask (kPipeNumChildrenOfType, pack (kMixer, 0)));
    EXPECT_EQ (1, unpack<int> (client.answer));

    const auto name = juce::String::fromUTF8 ("Gro\xc3\x9f 1");
    input().SetString (kPropName, name);
    input().SetFloat (kPropFaderLevel, -20);
    EXPECT_EQ (0, client.ask (kPipeSaveToSessionXml, {}));
    const auto session = client.answer.toString();
    EXPECT_TRUE (session.startsWith ("<?xml version=\"1.0\" encoding=\"UTF-8\"?>"));

    input().SetString (kPropName, "changed");
    input().SetFloat (kPropFaderLevel, 0);
    EXPECT_EQ (0, client.ask (kPipeLoadFromSessionXml, {}, session));
    EXPECT_EQ (name, input().GetString (kPropName));
    EXPECT_FLOAT_EQ (-20, input().GetFloat (kPropFaderLevel));
    EXPECT_FALSE (DMixer::HasMixerTreeBeenModified());
}
