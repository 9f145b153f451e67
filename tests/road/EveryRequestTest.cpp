// What holds for every command and every property of the mixer, also for those that are still to come.

#include "support/EveryRequest.h"
#include "road/RunningSystem.h"
#include "support/SlowDisk.h"

class EveryRequestTest : public RunningSystem
{
protected:
    /** Carries out a request, returns its whole answer, and goes back. */
    std::string carryOut (const EveryRequest::Request& request)
    {
        const auto answer = ask (request.text);
        if (! request.back.empty())
            ask (request.back);
        client->ask ("get /devices?recursive=0"); // units may have changed places
        return answer;
    }

    std::string ask (const std::string& request)
    {
        client->send (request);
        const auto path = request.find ('/');
        const auto start = "{\"path\": \"" + request.substr (path, request.find (' ', path) - path) + "\"";
        std::string answer;
        do
            answer = client->next();
        while (! answer.empty() && answer.compare (0, start.size(), start) != 0);
        return answer;
    }

    std::unique_ptr<MixerClient> client;
};

TEST_F (EveryRequestTest, NobodyWaitsForTheDisk)
{
    ASSERT_TRUE (engine.stop());
    const SlowDisk disk (50);
    ASSERT_TRUE (engine.start());
    client = std::make_unique<MixerClient> (engine.getPort());
    const auto requests = EveryRequest (*client).plain();
    std::this_thread::sleep_for (std::chrono::seconds (3)); // until the state is kept
    disk.takeWaits();
    for (const auto& request : requests)
    {
        const auto answer = carryOut (request);
        EXPECT_NE ("", answer) << request.text;
        EXPECT_EQ ("", disk.takeWaits()) << request.text;
    }
}
