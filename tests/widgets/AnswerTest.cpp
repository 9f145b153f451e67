// What nobody could have read, nobody has answered.

#include "support/ConsoleOnScreen.h"

#include "platform/app/ZTDialogs.h"

namespace
{
const juce::KeyPress returnKey (juce::KeyPress::returnKey), escapeKey (juce::KeyPress::escapeKey);

juce::KeyPress withCtrl (char letter) { return { letter, juce::ModifierKeys::ctrlModifier, 0 }; }

class Answers : public ConsoleOnScreen
{
protected:
    void prepare() override
    {
        question.title = "Session";
        question.text = "It has been changed.";
        question.buttons = { "OK", "CANCEL" };
    }

    void ask()
    {
        answer.reset();
        dialog = ZTDialogs::show (question, [this] (int button) { answer = button; });
    }

    void TearDown() override
    {
        dialog.close();
        runFor (50); // its window goes later
        ConsoleOnScreen::TearDown();
    }

    static bool isListening() { return ScreenHand().doQuestionsListen(); }

    ZTQuestion question;
    ZTOpenDialog dialog;
    std::optional<int> answer;
};

TEST_F (Answers, CountOnceTheQuestionCouldBeRead)
{
    constexpr int none = -2;
    const struct
    {
        const char* what;
        juce::KeyPress key;
        int atOnce, atOnceWhenKept, later;
    } cases[] = {
        { "Return", returnKey, none, none, 0 },
        { "Escape", escapeKey, ZTDialogs::cancelled, none, ZTDialogs::cancelled },
        { "Ctrl C", withCtrl ('c'), 1, none, 1 },
    };
    for (const auto& [what, key, atOnce, atOnceWhenKept, later] : cases)
        for (const bool isKept : { false, true })
        {
            question.isAnswerKept = isKept;
            ask();
            hand->type (key);
            runFor (50);
            EXPECT_EQ (answer.value_or (none), isKept ? atOnceWhenKept : atOnce) << what << isKept;
            if (answer)
                continue;
            ASSERT_TRUE (runUntil (isListening));
            hand->type (key);
            runFor (50);
            EXPECT_EQ (answer.value_or (none), later) << what << isKept;
        }

    ask();
    ASSERT_TRUE (runUntil (isListening));
    hand->type (withCtrl ('o'));
    runFor (50);
    EXPECT_FALSE (answer) << "it opens a session everywhere else";
}

TEST_F (Answers, AreNoneWhenTheHandWasThereBefore)
{
    hand->hold ("Return", true);
    ask();
    runFor (1000);
    EXPECT_FALSE (answer);
    hand->hold ("Return", false);

    const juce::Point<int> bright = [&]
    {
        const auto& desktop = juce::Desktop::getInstance();
        const auto bounds = desktop.getComponent (desktop.getNumComponents() - 1)->getScreenBounds();
        return bounds.getBottomRight() - juce::Point<int> (20, 20);
    }();
    ASSERT_TRUE (runUntil (isListening));
    hand->type (returnKey);
    runFor (50);
    ASSERT_EQ (answer, 0);

    // Where the next one comes, the mouse may be at work.
    ScreenHand mouse;
    mouse.moveTo (bright.x, bright.y);
    ask();
    runFor (200);
    mouse.press();
    runFor (800);
    mouse.release();
    runFor (50);
    EXPECT_FALSE (answer);
    ASSERT_TRUE (runUntil (isListening));
    mouse.press();
    mouse.release();
    EXPECT_TRUE (runUntil ([&] { return answer == 0; }));
}

/** As while a session loads. What is pressed meanwhile waits in line. */
TEST_F (Answers, AreNoneWhileTheProgramIsBusy)
{
    ask();
    juce::Thread::sleep (800);
    ScreenHand().strike ({ (ScreenHand::Key) 0xff0d });
    runFor (100);
    EXPECT_FALSE (answer);
    EXPECT_TRUE (dialog.isOpen());
}

TEST_F (Answers, CountAtOnceAfterAName)
{
    question.field = "Untitled";
    ask();
    hand->type ("drums");
    hand->type (returnKey);
    runFor (50);
    EXPECT_EQ (answer, 0);
    EXPECT_EQ (question.field.toString(), "drums");
}

TEST_F (Answers, CountInAListOfFilesOnceSomebodyMovesThroughIt)
{
    const auto folder = juce::File::getSpecialLocation (juce::File::userHomeDirectory).getChildFile ("songs");
    const auto first = folder.getChildFile ("1.mix"), second = folder.getChildFile ("2.mix");
    first.create();
    second.create();
    std::optional<juce::File> chosen;
    dialog = ZTDialogs::chooseFileToOpenLater ("Open", first, "*.mix",
                                               [&] (const juce::File& file) { chosen = file; });
    runFor (200);
    hand->type (withCtrl ('z')); // as in the middle of a mix
    hand->type (returnKey);
    runFor (50);
    EXPECT_FALSE (chosen);

    hand->type (juce::KeyPress (juce::KeyPress::downKey));
    hand->type (returnKey);
    runFor (50);
    ASSERT_TRUE (chosen);
    EXPECT_EQ (chosen->getFileName(), "2.mix");
}
} // namespace
