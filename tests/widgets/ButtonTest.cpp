// What a press, a drag and a menu of a button come to, for its owner and for the button itself.

#include "support/ConsoleOnScreen.h"

#include "widgets/Rack_Button.h"

namespace
{
struct Section : juce::Component, Rack_ButtonOwner
{
    Section() : button (std::make_unique<Rack_Button> ("Key", nullptr))
    {
        button->SetOwner (this);
        button->setBounds (20, 20, 80, 40);
        addAndMakeVisible (*button);
    }

    void buttonClicked (juce::Button*) override { ++clicks; }

    bool SetupButtonPopup (Rack_Button*, const juce::MouseEvent&, bool isPopupClick,
                           juce::PopupMenu& menu) override
    {
        if (isPopupClick)
            menu.addItem (7, "Seven");
        return isPopupClick;
    }

    void HandleButtonPopup (Rack_Button*, bool, int id) override { chosen = id; }

    bool HandleMouseDown (Rack_Button*, const juce::MouseEvent&) override
    {
        if (deletesItself)
            button = nullptr;
        return false;
    }

    bool HandleMouseDrag (Rack_Button*, const juce::MouseEvent&) override
    {
        ++drags;
        return false;
    }

    std::unique_ptr<Rack_Button> button;
    bool deletesItself = false;
    int clicks = 0, drags = 0, chosen = -1;
};

using Buttons = ConsoleOnScreen;

TEST_F (Buttons, ClicksReachTheOwnerUnlessItFillsAMenu)
{
    Section section;
    show (section, 200, 100);
    Hand hand;

    hand.click (*section.button);
    EXPECT_EQ (section.clicks, 1);

    // The menu opens a moment later, and the release that belongs to the press clicks nothing.
    hand.click (*section.button, 3);
    ASSERT_TRUE (runUntil ([] { return juce::Component::getCurrentlyModalComponent() != nullptr; }));
    EXPECT_EQ (section.clicks, 1);
    hand.type (juce::KeyPress (juce::KeyPress::downKey));
    hand.type (juce::KeyPress (juce::KeyPress::returnKey));
    EXPECT_TRUE (runUntil ([&] { return section.chosen == 7; }));

    section.button->setEnabled (false);
    hand.click (*section.button);
    EXPECT_EQ (section.clicks, 1);
}

TEST_F (Buttons, MayGoInTheMiddleOfAPressAndWhileTheirMenuIsOpen)
{
    Section section;
    show (section, 200, 100);
    Hand hand;

    hand.click (*section.button, 3);
    ASSERT_TRUE (runUntil ([] { return juce::Component::getCurrentlyModalComponent() != nullptr; }));
    section.button = nullptr;
    hand.type (juce::KeyPress (juce::KeyPress::downKey));
    hand.type (juce::KeyPress (juce::KeyPress::returnKey));
    runFor (100);
    EXPECT_EQ (section.chosen, -1);

    Section second;
    second.deletesItself = true;
    show (second, 200, 100);
    hand.click (*second.button);
    EXPECT_EQ (second.clicks, 0);
}
} // namespace
