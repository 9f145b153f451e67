// What a question answers, however it ends. A wrong answer loses somebody's work.

#include "support/ConsoleOnScreen.h"

#include "look/ZTPanel.h"
#include "platform/app/ZTDialogs.h"
#include "support/Questions.h"
#include "widgets/Rack_GetStringDialog.h"
#include "widgets/Rack_Question.h"

namespace
{
class Dialogs : public ConsoleOnScreen
{
protected:
    /** Does something as soon as a dialog is open and takes answers. */
    static void whenOpen (std::function<void()> action)
    {
        juce::Timer::callAfterDelay (250,
                                     [action = std::move (action)]
                                     {
                                         if (juce::Component::getCurrentlyModalComponent() != nullptr
                                             && ScreenHand().doQuestionsListen())
                                             action();
                                         else
                                             whenOpen (action);
                                     });
    }

    int ask()
    {
        const std::vector<juce::String> buttons{ "DON'T SAVE", "CANCEL", "SAVE" };
        return Rack_Question::ask (window.get(), "Open session", "The session has been modified.", &buttons,
                                   1, 2);
    }
};

TEST_F (Dialogs, AQuestionThatNobodyAnswersCountsAsEscape)
{
    struct
    {
        const char* how;
        std::function<void()> act;
        int answer;
    } const cases[] = {
        { "Return", [&] { hand->type (juce::KeyPress (juce::KeyPress::returnKey)); }, 2 },
        { "Escape", [&] { hand->type (juce::KeyPress (juce::KeyPress::escapeKey)); }, 1 },
        { "Ctrl+D", [&] { hand->type (juce::KeyPress ('d', juce::ModifierKeys::ctrlModifier, 0)); }, 0 },
        { "ended from outside", [] { ZTDialogs::cancelOpenOne(); }, 1 },
        { "hidden", [] { juce::Component::getCurrentlyModalComponent()->setVisible (false); }, 1 },
    };

    for (const auto& c : cases)
    {
        whenOpen (c.act);
        EXPECT_EQ (ask(), c.answer) << c.how;
    }
}

TEST_F (Dialogs, OnlyAQuestionOfTheEngineHoldsUpOtherClients)
{
    bool wasOpen = false;
    const auto look = [&]
    {
        wasOpen = ZTDialogs::isOpen();
        hand->type (juce::KeyPress (juce::KeyPress::escapeKey));
    };
    whenOpen (look);
    EXPECT_EQ (ZTDialogs::ask ("Title", "Text", { "DON'T SAVE", "CANCEL" }), ZTDialogs::cancelled);
    EXPECT_TRUE (wasOpen);
    whenOpen (look);
    ask();
    EXPECT_FALSE (wasOpen);
}

TEST_F (Dialogs, AMessageShowsAllOfALongPath)
{
    ZTQuestion question;
    question.title = "Title";
    question.buttons = { "OK" };
    question.text = "No program here opens /home/studio/"
                    + juce::String::repeatedString ("Recordings.of.2026/", 5)
                    + juce::String::repeatedString ("report", 20) + ".txt, which was written.";
    ZTPanel panel (question, {});
    const auto picture = takePicture (panel, "long-path");
    const auto middle = picture.getHeight() / 2;
    for (const int x : { 10, 18, picture.getWidth() - 19, picture.getWidth() - 11 }) // beside the text
        for (int y = middle - 30; y < middle + 30; ++y)
            ASSERT_NEAR (picture.getPixelAt (x, y).getPerceivedBrightness(),
                         picture.getPixelAt (x, middle - 31).getPerceivedBrightness(), 0.1)
                << x << ", " << y;
}

TEST_F (Dialogs, WhoOpensOneClosesThatOneAlone)
{
    std::vector<int> answers;
    const auto ask = [&] (const char* title)
    {
        return ZTDialogs::askLater (title, "Text", { "OK", "CANCEL" },
                                    [&] (int answer) { answers.push_back (answer); });
    };
    auto first = ask ("first"), second = ask ("second");
    runFor (100);
    first.close();
    runFor (100);
    EXPECT_FALSE (first.isOpen());
    ASSERT_TRUE (second.isOpen());
    EXPECT_EQ (juce::Component::getCurrentlyModalComponent()->getTitle(), "second");

    first.close();
    ASSERT_TRUE (haveReadQuestions());
    hand->type (juce::KeyPress (juce::KeyPress::returnKey));
    runFor (100);
    EXPECT_FALSE (second.isOpen());
    EXPECT_EQ (answers, std::vector<int>{ 0 });
}

TEST_F (Dialogs, ReturnEndsTheTextThatSomebodyTypesAndAnswersNothing)
{
    juce::TextEditor field;
    show (field, 100, 30);
    field.grabKeyboardFocus();
    runFor (100);
    hand->type ("9");
    std::optional<int> answer;
    const auto question = ZTDialogs::askLater ("Phantom power", "From elsewhere", { "OK" },
                                               [&] (int button) { answer = button; });
    runFor (100);
    hand->type ("6");
    hand->type (juce::KeyPress (juce::KeyPress::returnKey));
    EXPECT_EQ (field.getText(), "96");
    EXPECT_FALSE (answer);

    runFor (200);
    ASSERT_TRUE (question.isOpen());
    ASSERT_NE (juce::Component::getCurrentlyModalComponent(), nullptr);
    ASSERT_TRUE (haveReadQuestions());
    hand->type (juce::KeyPress (juce::KeyPress::returnKey));
    runFor (100);
    EXPECT_EQ (answer, 0);
}

TEST_F (Dialogs, WhatLiesBehindOneIsDimmedAsLongAsItIsThere)
{
    juce::Component other;
    other.setOpaque (true);
    show (other, 40, 40);
    const auto shades = [&] { return other.getNumChildComponents(); };

    auto first = ZTDialogs::tell ("first", {}), second = ZTDialogs::tell ("second", {});
    runFor (100);
    EXPECT_EQ (shades(), 0) << "a popover dims nothing and is not dimmed";
    other.removeFromDesktop();
    other.addToDesktop (0);
    auto third = ZTDialogs::tell ("third", {});
    runFor (100);
    EXPECT_EQ (shades(), 1);
    third.close();
    first.close();
    runFor (100);
    EXPECT_EQ (shades(), 1);
    second.close();
    runFor (100);
    EXPECT_EQ (shades(), 0);
}

TEST_F (Dialogs, SomebodyElsesQuestionLeavesTheUserAlone)
{
    juce::TextEditor field;
    field.setOpaque (true);
    show (field, 100, 30);
    field.grabKeyboardFocus();
    runFor (100);

    ZTQuestion question;
    question.title = "New session";
    question.buttons = { "SAVE", "CANCEL" };
    question.isOfSomebodyElse = true;
    std::optional<int> answer;
    const auto open = [&] { return ZTDialogs::show (question, [&] (int button) { answer = button; }); };
    auto dialog = open();
    runFor (300);
    ASSERT_TRUE (dialog.isOpen());
    EXPECT_EQ (juce::Component::getCurrentlyModalComponent(), nullptr);
    hand->type ("6");
    hand->type (juce::KeyPress (juce::KeyPress::returnKey));
    EXPECT_EQ (field.getText(), "6");
    EXPECT_FALSE (answer);

    auto* panel =
        juce::Desktop::getInstance().getComponent (juce::Desktop::getInstance().getNumComponents() - 1);
    ASSERT_EQ (panel->getTitle(), question.title);
    const auto middle = panel->getPosition();
    hand->drag (*panel, { 50, 10 }, { -100, -50 });
    runFor (1500); // a window manager that moves it is over by now
    EXPECT_EQ (panel->getPosition(), middle - juce::Point<int> (100, 50)) << "pushed aside by its title";

    ZTDialogs::cancelOpenOne();
    runFor (100);
    EXPECT_EQ (answer, ZTDialogs::cancelled) << "whoever waits for it can give up";
}

TEST_F (Dialogs, ATextIsTakenOnlyWhenItIsConfirmedAndGoodEnough)
{
    juce::String name = "Untitled";
    whenOpen (
        [&]
        {
            hand->type ("x");
            hand->type (juce::KeyPress (juce::KeyPress::escapeKey));
        });
    EXPECT_FALSE (Rack_GetStringDialog::get (window.get(), "New folder", "NAME", name));
    EXPECT_EQ (name, "Untitled");

    whenOpen (
        [&]
        {
            hand->type (juce::KeyPress (juce::KeyPress::backspaceKey)); // everything was selected
            hand->type (juce::KeyPress (juce::KeyPress::returnKey));
            hand->type ("drums");
            hand->type (juce::KeyPress (juce::KeyPress::returnKey));
        });
    EXPECT_TRUE (Rack_GetStringDialog::get (window.get(), "New folder", "NAME", name,
                                            [] (const juce::String& text) { return text.isNotEmpty(); }));
    EXPECT_EQ (name, "drums");
}

TEST_F (Dialogs, ADoubleClickOnAFolderOpensNoFileInIt)
{
    const auto folder =
        juce::File::getSpecialLocation (juce::File::userHomeDirectory).getChildFile ("sessions");
    const auto inner = folder.getChildFile ("Evening/Take 1.mix");
    inner.create();

    std::optional<juce::File> chosen;
    const auto dialog = ZTDialogs::chooseFileToOpenLater ("Open", folder, "*.mix",
                                                          [&] (const juce::File& file) { chosen = file; });
    juce::ListBox* list = nullptr;
    const std::function<void (juce::Component&)> findList = [&] (juce::Component& part)
    {
        if (auto* found = dynamic_cast<juce::ListBox*> (&part))
            list = found;
        for (auto* child : part.getChildren())
            findList (*child);
    };
    const auto hasRows = [&]
    {
        for (int i = 0; i < juce::Desktop::getInstance().getNumComponents(); ++i)
            findList (*juce::Desktop::getInstance().getComponent (i));
        return list != nullptr && list->getRowContainingPosition (10, 10) == 0;
    };
    const auto click = [&] (int numClicks)
    {
        const auto now = juce::Time::getCurrentTime();
        const juce::MouseEvent event (juce::Desktop::getInstance().getMainMouseSource(), {}, {}, 0, 0, 0, 0,
                                      0, list, list, now, {}, now, numClicks, false);
        list->selectRow (0);
        list->getModel()->listBoxItemClicked (0, event);
        if (numClicks > 1)
            list->getModel()->listBoxItemDoubleClicked (0, event);
    };
    // The folder is read before the second half comes.
    for (const int numClicks : { 1, 2 })
    {
        ASSERT_TRUE (runUntil (hasRows) && haveReadQuestions());
        click (numClicks);
    }
    runFor (100);
    EXPECT_FALSE (chosen.has_value());

    click (1);
    click (2);
    EXPECT_TRUE (runUntil ([&] { return chosen.has_value(); }));
    EXPECT_EQ (chosen.value_or (juce::File()).getFileName(), inner.getFileName());
}

TEST_F (Dialogs, AFileIsOpenedByItsNameOrPathOrFromTheList)
{
    const auto folder = juce::File::getSpecialLocation (juce::File::userHomeDirectory);
    const auto take = folder.getChildFile ("songs/Evening/Take 1.mix");
    take.create();
    const juce::KeyPress returnKey (juce::KeyPress::returnKey), down (juce::KeyPress::downKey);
    const auto open = [&] (std::function<void()> doing)
    {
        std::optional<juce::File> chosen;
        const auto dialog = ZTDialogs::chooseFileToOpenLater ("Open", folder.getChildFile ("songs"), "*.mix",
                                                              [&] (const juce::File& f) { chosen = f; });
        runFor (300);
        doing();
        EXPECT_TRUE (runUntil ([&] { return chosen.has_value(); }));
        return chosen.value_or (juce::File()).getFullPathName();
    };
    const auto type = [&] (const juce::String& text)
    {
        hand->type (text);
        hand->type (returnKey);
        runFor (100);
    };

    EXPECT_EQ (open ([&] { type (take.getFullPathName()); }), take.getFullPathName());
    EXPECT_EQ (open (
                   [&]
                   {
                       type ("nobody");
                       ASSERT_TRUE (haveReadQuestions());
                       type (""); // it says so
                       hand->type (juce::KeyPress ('a', juce::ModifierKeys::ctrlModifier, 0));
                       type ("Evening/Take 1");
                   }),
               take.getFullPathName());
    EXPECT_EQ (open (
                   [&]
                   {
                       type (folder.getChildFile ("songs").getFullPathName()); // it shows that already
                       runFor (300);
                       hand->type (down);
                       hand->type (returnKey); // into the folder
                       runFor (300);
                       hand->type (down);
                       hand->type (returnKey);
                   }),
               take.getFullPathName());
}

TEST_F (Dialogs, ANameStaysWhileItsFolderIsLookedFor)
{
    const auto albums =
        juce::File::getSpecialLocation (juce::File::userHomeDirectory).getChildFile ("albums");
    const auto evening = albums.getChildFile ("Evening");
    for (const auto* file : { "Evening/Old.mix", "Other.mix" })
        albums.getChildFile (file).create();

    using Key = juce::KeyPress;
    const auto save = [&] (const juce::String& first, std::initializer_list<int> keys)
    {
        std::optional<juce::File> chosen;
        const auto dialog = ZTDialogs::chooseFileToSaveLater (
            "Save", albums.getChildFile ("Session.mix"), "*.mix", [&] (const juce::File& f) { chosen = f; });
        runFor (300);
        hand->type (first);
        for (const int key : keys)
        {
            hand->type (Key (key));
            runFor (300);
        }
        EXPECT_TRUE (runUntil ([&] { return chosen.has_value(); }));
        return chosen.value_or (juce::File()).getFullPathName();
    };

    // By the arrow keys, past another file.
    EXPECT_EQ (save ("draft", { Key::downKey, Key::downKey, Key::upKey, Key::returnKey, Key::returnKey }),
               evening.getFullPathName() + "/draft.mix");
    EXPECT_EQ (save (evening.getFullPathName(), { Key::returnKey, Key::returnKey }),
               evening.getFullPathName() + "/Session.mix");
}

TEST_F (Dialogs, AFileIsNamedWithTheKeyboardAlone)
{
    const auto folder = juce::File::getSpecialLocation (juce::File::userHomeDirectory);
    const auto ask = [&]
    { return ZTDialogs::chooseFileToSave ("Save", folder.getChildFile ("Session.mix"), "*.mix"); };

    whenOpen (
        [&]
        {
            hand->type ("evening 9.13");
            hand->type (juce::KeyPress (juce::KeyPress::returnKey));
        });
    EXPECT_EQ (ask().getFullPathName(), folder.getChildFile ("evening 9.13.mix").getFullPathName());

    whenOpen ([&] { hand->type (juce::KeyPress (juce::KeyPress::escapeKey)); });
    EXPECT_EQ (ask().getFullPathName(), "");

    // A name is no folder.
    whenOpen (
        [&]
        {
            hand->type ("AC/DC cover");
            hand->type (juce::KeyPress (juce::KeyPress::returnKey));
            whenOpen (
                [&]
                {
                    hand->type (juce::KeyPress (juce::KeyPress::returnKey));
                    whenOpen ([&] { hand->type (juce::KeyPress (juce::KeyPress::escapeKey)); });
                });
        });
    EXPECT_EQ (ask().getFullPathName(), "");
    EXPECT_FALSE (folder.getChildFile ("AC").exists());

    // One that exists is replaced only after a question, and "no" leads back to the dialog.
    const auto existing = folder.getChildFile ("Session.mix");
    existing.create();
    whenOpen (
        [&]
        {
            hand->type ("Session"); // without the ending, and yet it is that file
            hand->type (juce::KeyPress (juce::KeyPress::returnKey));
            whenOpen (
                [&]
                {
                    hand->type (juce::KeyPress (juce::KeyPress::escapeKey));
                    whenOpen (
                        [&]
                        {
                            hand->type ("Another"); // the field has the keyboard again
                            hand->type (juce::KeyPress (juce::KeyPress::returnKey));
                        });
                });
        });
    EXPECT_EQ (ask().getFileName(), "Another.mix");

    // What asks for the name may go at any time, even while that question is open.
    whenOpen (ZTDialogs::cancelOpenOne);
    EXPECT_EQ (ask().getFullPathName(), "");
    whenOpen (
        [&]
        {
            hand->type (juce::KeyPress (juce::KeyPress::returnKey));
            whenOpen (ZTDialogs::cancelOpenOne);
        });
    EXPECT_EQ (ask().getFullPathName(), "");
}
} // namespace
