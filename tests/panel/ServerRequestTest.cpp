/*
 * Sends version requests to an HTTPS server run by the test and checks what the asking side
 * learns. The fixture stores that server's address in the settings and registers itself as command
 * target, so a finished request comes in as a command and raises numAnswers. A test sets answer,
 * starts a request, runs the message loop until the count is reached and then reads the result.
 * The answer function is called when the server is asked, so it has to be in place before the
 * request starts.
 */
#include "meter/requests/ServerRequest.h"
#include "library/ZTK2Settings.h"
#include "meter/requests/SoftwareUpdate.h"
#include "meter/ZTKCloud.h"
#include "meter/ZTKMeter.h"
#include "panel/StudioDriver.h"
#include "sdk-messages/HttpsServer.h"
#include "support/ToolkitLoop.h"

#include <gtest/gtest.h>

namespace
{
/** A program that counts how often it is told of an answer, and the maker's server. */
class VersionRequest : public testing::Test, private juce::ApplicationCommandTarget
{
protected:
    VersionRequest()
    {
        setText ("WebDomain", server.getAddress());
        setText ("VersionService", "versions");
        gCommandManager = std::make_unique<juce::ApplicationCommandManager>();
        gCommandManager->registerAllCommandsForTarget (this);
        gCommandManager->setFirstCommandTarget (this);
    }
    // The manager holds a plain pointer to this fixture, so it goes before the fixture does.
    ~VersionRequest() override { gCommandManager.reset(); }

    static void setText (const char* name, const std::string& text)
    {
        // The length includes the terminating zero.
        OsDataSetBuf (ZTK2Settings::kPath, name, kXRegString, text.c_str(), int (text.size() + 1), 0);
    }

    bool waitForAnswer (int count)
    {
        // Waits for exactly this count: an answer too many makes the wait fail just as a missing
        // one does.
        return runUntil ([&] { return numAnswers == count; });
    }

    // Declared before the server, whose handler reads it, and so destroyed after it. The handler
    // looks it up at each request, which lets a test replace it while the server runs.
    std::function<HttpsServer::Answer()> answer = [] { return HttpsServer::Answer(); };
    HttpsServer server{ [this] (const auto&) { return answer(); } };
    StudioDriver driver;
    int numAnswers = 0;

private:
    juce::ApplicationCommandTarget* getNextCommandTarget() override { return nullptr; }
    void getAllCommands (juce::Array<juce::CommandID>& all) override
    {
        all.add (kCommandVersionInfoAvailable);
    }
    void getCommandInfo (juce::CommandID, juce::ApplicationCommandInfo& info) override
    {
        info.setInfo ("Answer", {}, {}, 0);
    }
    // Counts the answer and returns true, which tells the manager that the command was handled.
    bool perform (const InvocationInfo&) override { return ++numAnswers > 0; }
};

TEST_F (VersionRequest, OnlyAWholeAnswerTellsAVersion)
{
    struct Case
    {
        const char* what;
        HttpsServer::Answer answer;
        bool isRead;
        juce::uint32 newest;
    };
    // A hundred thousand tags that are never closed have to be turned down without the parser
    // running out of stack.
    std::string nested;
    for (int i = 0; i < 100000; ++i)
        nested += "<a>";
    // The first swvernewest is 0 and the second is not; the expected result is the second, so
    // reading must not stop at the first.
    const std::string good =
        "<ztkparams><other/><verinfo><swvernewest val=\"0\"/><swvernewest val=\"151847680\"/>"
        "</verinfo></ztkparams>";
    // A sound document with no version in it counts as read and gives 0. The long one is the good
    // text followed by 2 MiB of spaces, so its length alone rules it out, and with 404 the good
    // body must be ignored.
    const Case cases[] = {
        { "good", { 200, good }, true, 151847680 },
        { "nothing newer", { 200, "<ztkparams/>" }, true, 0 },
        { "another document", { 200, "<html/>" }, false, 0 },
        { "no document", { 200, "Please log in" }, false, 0 },
        { "no text", { 200, "" }, false, 0 },
        { "nested without end", { 200, "<ztkparams>" + nested }, false, 0 },
        { "too long", { 200, good + std::string (2 << 20, ' ') }, false, 0 },
        { "not found", { 404, good }, false, 0 },
    };

    const ZTKCloud cloud;
    ServerRequestVerInfo request;
    for (const auto& c : cases)
    {
        answer = [&] { return c.answer; };
        numAnswers = 0;
        request.StartRequest (true, false, kCommandVersionInfoAvailable);
        ASSERT_TRUE (waitForAnswer (1)) << c.what;

        juce::String text;
        // Starts at 1, so that the expected 0 shows that the value was written even when reading
        // failed.
        juce::uint32 newest = 1;
        request.GetDataStr (text);
        EXPECT_EQ (SoftwareUpdate::readNewestVersion (text, newest), c.isRead) << c.what;
        EXPECT_EQ (newest, c.newest) << c.what;
    }
}

TEST_F (VersionRequest, TheServerHearsOfTheUnitsOnlyWhereThereIsOne)
{
    driver.AddUnit (0x1234, 7, 4);
    const ZTKCloud cloud;
    ServerRequestVerInfo request;
    request.StartRequest (true, false, kCommandVersionInfoAvailable);
    ASSERT_TRUE (waitForAnswer (1));
    ASSERT_EQ (server.getRequests().size(), 1u);
    // The brackets may be escaped in the request line, so it is unescaped before comparing.
    const auto line = juce::URL::removeEscapeChars (server.getRequests()[0].line);
    EXPECT_TRUE (line.startsWith ("GET /systems/verinfo.html?m=1&hwID[0]=")) << line;
    EXPECT_TRUE (line.contains ("&tbopt[0]=yes")) << line;

    // Without a service name the request still reports an answer, but a failed one, and the
    // server's count stays at 1.
    setText ("VersionService", "");
    request.StartRequest (true, false, kCommandVersionInfoAvailable);
    ASSERT_TRUE (waitForAnswer (2));
    EXPECT_FALSE (request.HasSucceeded());
    EXPECT_EQ (server.getRequests().size(), 1u);
}

TEST_F (VersionRequest, ASilentServerHoldsNobodyUp)
{
    juce::WaitableEvent goOn;
    // Keeps the server's handler waiting for up to 20 seconds, far beyond the 10 that the test
    // allows itself.
    answer = [&]
    {
        goOn.wait (20000);
        return HttpsServer::Answer();
    };
    const ZTKCloud cloud;
    const auto start = juce::Time::getMillisecondCounter();
    {
        ServerRequestVerInfo request;
        request.StartRequest (false, true, kCommandVersionInfoAvailable);
        // Started again while the first request may still be waiting; IsManual must then tell of
        // the second.
        request.StartRequest (true, false, kCommandVersionInfoAvailable);
        EXPECT_TRUE (request.IsManual());
        EXPECT_TRUE (runUntil ([&] { return ! server.getRequests().empty(); }));
    }
    // The request was destroyed at the end of the block with the server still silent, so its
    // destructor must not wait for the answer. The unsigned difference stays right when the
    // counter wraps.
    EXPECT_LT (juce::Time::getMillisecondCounter() - start, 10000u);
    // Lets the handler finish while goOn still exists, then gives a late answer time to turn up
    // wrongly.
    goOn.signal();
    runFor (50);
    EXPECT_EQ (numAnswers, 0) << "whoever asked is gone";
}
} // namespace
