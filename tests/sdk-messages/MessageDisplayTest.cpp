#include "look/ZTPanel.h"
#include "messages/AsyncMessageDisplay.h"
#include "sdk-messages/UsageFixture.h"
#include "support/HiddenDisplay.h"
#include "support/Questions.h"

namespace
{
/** A user who reads each message and answers with one of its buttons. */
class Reader : private juce::Timer
{
public:
    Reader()
    {
        HiddenDisplay::get();
        ZTPanel::install();
        startTimer (5);
    }

    juce::StringArray texts;
    juce::String answer = "OK";
    std::function<void()> whileOpen;

private:
    void timerCallback() override
    {
        auto* window = juce::Component::getCurrentlyModalComponent();
        if (window == nullptr || window->getProperties().contains ("answered")
            || ! ScreenHand().doQuestionsListen())
            return;
        window->getProperties().set ("answered", true);
        texts.add (window->getDescription());
        if (whileOpen)
            whileOpen();
        for (auto* part : window->getChildren())
            if (auto* key = dynamic_cast<juce::Button*> (part);
                key != nullptr && key->getButtonText() == answer)
                key->triggerClick();
    }
};

juce::Array<juce::File> Reports()
{
    return juce::File (juce::String (ZTFolders::logs()))
        .findChildFiles (juce::File::findFiles, false, "ZTK-Driver-Log-*");
}
} // namespace

TEST_F (UsageTest, MessagesComeOneByOneTheLowestNumberFirst)
{
    setConsent (false);
    Reader user;
    auto& display = AsyncMessageDisplay::getInstance();
    user.whileOpen = [&]
    {
        if (user.texts.size() > 1)
            return;
        display.DisplayMessage ("Comp", nullptr, 8); // the one that the user is reading
        display.DisplayMessage ("Comp", nullptr, 31);
        display.DisplayMessage ("Comp", nullptr, 30, 1);
        display.DisplayMessage ("Comp", nullptr, 30, -91);
    };
    EXPECT_EQ (display.DisplayMessage ("100%d %s", nullptr, 8), 0);
    EXPECT_EQ (display.DisplayMessage ("", nullptr, 0), 2);
    EXPECT_EQ (display.DisplayMessage ("", nullptr, -1), 2);
    EXPECT_EQ (display.DisplayMessage ("", nullptr, 46), 2);

    ASSERT_TRUE (runUntil ([&] { return user.texts.size() == 3; }));
    runFor (100);
    ASSERT_EQ (user.texts.size(), 3);
    EXPECT_TRUE (user.texts[0].startsWith ("100%d %s: The new values"));
    EXPECT_TRUE (user.texts[1].endsWith ("\n\nA ZTK device has been removed from the system. (-91)"));
    EXPECT_TRUE (user.texts[2].startsWith ("No more than four"));

    display.StopMessenger();
    EXPECT_EQ (display.DisplayMessage ("", nullptr, 8), 1);
}

TEST_F (UsageTest, AMessageWritesOneReportAndOnlySendTakesItAway)
{
    setText ("IssueReportHost", server.getAddress());
    Reader user;
    auto& display = AsyncMessageDisplay::getInstance();

    user.answer = "Dismiss";
    for (int plug = 0; plug < 2; ++plug) // two plug-ins find out at the same time
        display.DisplayMessage ("Comp", nullptr, 2, 512, 256);
    ASSERT_TRUE (runUntil ([&] { return user.texts.size() == 1; }));
    runFor (300);
    EXPECT_EQ (user.texts.size(), 1);
    ASSERT_EQ (Reports().size(), 1);
    EXPECT_TRUE (server.getRequests().empty());

    const auto report = Reports()[0].loadFileAsString();
    for (const auto* part :
         { "(Message ID 2)",
           "The requested buffer size 512 did not match the other ZTK plug-ins. The "
           "expected buffer size is 256.\r#    \r#    The buffer size",
           "#    Number of ZTK devices: 1\n", "#      Failed to get DSP information.\n", "Kernel: Linux" })
        EXPECT_TRUE (report.contains (part)) << part;

    user.answer = "Send";
    display.DisplayMessage ("Comp", nullptr, 24);
    ASSERT_TRUE (runUntil ([&] { return server.getBodies ("/upload").size() == 1; }));
    const auto upload = server.getBodies ("/upload")[0];
    EXPECT_NE (upload.find ("name=\"report\"; filename=\"ZTK-Driver-Log-1.log\""), std::string::npos);
    EXPECT_NE (upload.find ("Out of host memory."), std::string::npos);

    setText ("IssueReportHost", "");
    user.whileOpen = [&]
    { user.answer = user.texts.strings.getLast().contains ("not sent") ? "OK" : "Send"; };
    display.DisplayMessage ("Comp", nullptr, 24);
    ASSERT_TRUE (runUntil ([&] { return user.answer == "OK"; }));
    EXPECT_TRUE (user.texts.strings.getLast().contains ("ZTK-Driver-Log-2.log"));
}

TEST_F (UsageTest, ReportsTakeTurnsInTenFiles)
{
    std::string path;
    for (int i = 0; i < 11; ++i)
        path = AsyncMessageDisplay::WriteLogFile (24, "message " + std::to_string (i));
    EXPECT_EQ (path, ZTFolders::logs() + "/ZTK-Driver-Log-0.log");
    EXPECT_EQ (Reports().size(), 10);
    EXPECT_TRUE (juce::File (juce::String (path)).loadFileAsString().contains ("#    message 10\n"));
    EXPECT_EQ (ZTK2Settings::Get ("DriverLogFileIndex", 99), 1u);
}

TEST (MessageBox, AnswersWithCautionWhereNobodyIsThere)
{
    ::unsetenv ("DISPLAY");
    const std::pair<unsigned, unsigned> cases[] = { { kMessageOK, kAnswerOK },
                                                    { kMessageOKCancel, kAnswerCancel },
                                                    { kMessageYesNo, kAnswerNo },
                                                    { kMessageSendDismiss, kAnswerDismiss } };
    for (const auto& [flags, answer] : cases)
        EXPECT_EQ (MessageBox (nullptr, "text", "title", flags), answer);
}

TEST_F (UsageTest, AHostMayEndInTheMiddleOfAReport)
{
    isHanging = true;
    ChildProgram host;
    host.start ("test-message-host", { "60000" });
    ASSERT_TRUE (eventually ([&] { return ! server.getRequests().empty(); }));
    EXPECT_TRUE (host.stop());
    hung.signal();
}

/** Whether the toolkit starts, shows a first message or has one open. */
TEST (MessageBox, KeepsNoHostFromEnding)
{
    HiddenDisplay::get();
    ::setenv ("ZTK2_SOCKET", "/nowhere", 1);
    const int moments[] = { 0, 50, 100, 150, 200, 250, 300, 400, 600, 3000 };
    ChildProgram hosts[std::size (moments)];
    for (size_t i = 0; i < std::size (moments); ++i)
        hosts[i].start ("test-message-host", { std::to_string (moments[i]) });
    for (size_t i = 0; i < std::size (moments); ++i)
        EXPECT_TRUE (hosts[i].endsWell()) << "after " << moments[i] << " ms";
}
