// What becomes of a text that is being typed: by Return, by Escape, by a click elsewhere.

#include "support/ConsoleOnScreen.h"

#include "platform/app/ZTTyping.h"
#include "widgets/Rack_EditText.h"

namespace
{
// Writes down each callback as a word followed by a blank, so one comparison of the string checks
// which callbacks came, in which order and with which text.
struct Listener : Rack_EditTextListener
{
    void ReturnKeyPressed (Rack_EditText* field) override { heard << "return:" << field->GetText() << " "; }
    void EscapeKeyPressed (Rack_EditText*) override { heard << "escape "; }
    void TextWasEdited (Rack_EditText* field) override { heard << "edited:" << field->GetText() << " "; }
    bool TabKeyPressed (Rack_EditText*, bool shift) override
    {
        heard << (shift ? "back " : "tab ");
        return true;
    }

    juce::String heard;
};

class Texts : public ConsoleOnScreen
{
protected:
    void prepare() override
    {
        field = std::make_unique<Rack_EditText> ("old");
        field->AddListener (&listener);
        field->setBounds (20, 20, 200, 40);
        page.addAndMakeVisible (*field);
        show (page, 300, 200);
    }

    juce::Component page;
    Listener listener;
    // Held by pointer so that a test can delete it halfway. It is declared after the page and the
    // listener and so goes before them.
    std::unique_ptr<Rack_EditText> field;
};

TEST_F (Texts, OnlyAPressedReturnKeyConfirms)
{
    hand->click (*field);
    ASSERT_TRUE (field->IsBeingEdited());
    hand->type ("new");
    hand->type (juce::KeyPress (juce::KeyPress::returnKey));
    EXPECT_TRUE (runUntil ([&] { return ! field->IsBeingEdited(); }));
    // Three letters give one "edited", which comes when the typing ends and ahead of the Return.
    EXPECT_EQ (listener.heard, "edited:new return:new ");

    listener.heard.clear();
    hand->click (*field);
    hand->type ("lost");
    hand->type (juce::KeyPress (juce::KeyPress::escapeKey));
    EXPECT_TRUE (runUntil ([&] { return ! field->IsBeingEdited(); }));
    // Escape reports no edit, and the text goes back to the "new" of the round before.
    EXPECT_EQ (listener.heard, "escape ");
    EXPECT_EQ (field->GetText(), "new");

    // A click elsewhere keeps the text, and confirms nothing.
    listener.heard.clear();
    hand->click (*field);
    hand->type ("half");
    hand->click (page, { 280, 180 });
    EXPECT_TRUE (runUntil ([&] { return ! field->IsBeingEdited(); }));
    EXPECT_EQ (listener.heard, "edited:half ");

    hand->click (*field, 3);
    EXPECT_FALSE (field->IsBeingEdited());
}

TEST_F (Texts, OpenForTypingFromAnyHandlerWithALimitAndTab)
{
    field->StartEditing (4);
    ASSERT_TRUE (runUntil ([&] { return field->IsBeingEdited(); }));
    hand->type ("toolong");
    // With a limit of 4, the seven letters of "toolong" end after the fourth.
    EXPECT_EQ (field->GetText(), "tool");
    hand->type (juce::KeyPress (juce::KeyPress::tabKey));
    hand->type (juce::KeyPress (juce::KeyPress::tabKey, juce::ModifierKeys::shiftModifier, 0));
    // The listener answers true to Tab, and the field goes on taking keys: the second Tab arrives
    // as well, and no "edited" is heard.
    EXPECT_EQ (listener.heard, "tab back ");

    field->StartEditing (0);
    // The field goes right after the request to open it. The loop then runs on, so that whatever
    // is still pending would meet a deleted field.
    field = nullptr;
    runFor (50);
}

TEST_F (Texts, TabGoesRoundThemAndKeepsWhatWasTyped)
{
    Rack_EditText first ("1"), second ("2");
    juce::ComboBox between;
    int x = 0;
    for (auto* part : std::initializer_list<juce::Component*>{ &first, &between, &second })
    {
        part->setBounds (x += 60, 100, 50, 40);
        page.addAndMakeVisible (part);
    }
    // Hidden, so that it takes no part in the round of Tab.
    field->setVisible (false);

    hand->click (first);
    hand->type ("5");
    hand->type (juce::KeyPress (juce::KeyPress::tabKey));
    EXPECT_FALSE (first.IsBeingEdited());
    // Tab has passed over the box between the two, as it goes from text to text.
    EXPECT_TRUE (second.IsBeingEdited());
    hand->type ("33");
    hand->type (juce::KeyPress (juce::KeyPress::tabKey));
    hand->type ("6");
    hand->type (juce::KeyPress (juce::KeyPress::returnKey));
    // The round has come back to the first one. What is typed after a Tab replaces the text: "6",
    // not "56".
    EXPECT_EQ (first.GetText(), "6");
    EXPECT_EQ (second.GetText(), "33");
}

/** The window hands what it doesn't know to the recording program, where a blank starts the tape. */
TEST_F (Texts, TheRestOfOneThatTheProgramClosesGoesNowhere)
{
    ZTTyping::watch();
    hand->click (*field);
    hand->type ("kick");
    // Has to come before the field is deleted: it announces that the program, not the user, ends
    // the typing.
    ZTTyping::closesFields();
    field = nullptr;
    for (const int key : { (int) ' ', (int) 'i', juce::KeyPress::returnKey })
        EXPECT_TRUE (window->keyPressed (juce::KeyPress (key)));
    // The Return before it has ended what was being typed, so this blank is no longer swallowed.
    EXPECT_FALSE (window->keyPressed (juce::KeyPress (' '))) << "this one is meant for it";
}
} // namespace
