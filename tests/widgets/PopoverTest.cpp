// Popovers: where their boxes go, and how they end.

#include "look/ZTPanel.h"
#include "platform/app/ZTDialogs.h"
#include "support/ConsoleOnScreen.h"

#include "widgets/Rack_EditText.h"
#include "widgets/Rack_Popover.h"

#include "platform/app/ToolkitDisplay.h" // its words are macros
#include "support/WindowManager.h"

#include <X11/keysym.h>

namespace
{
using Area = juce::Rectangle<int>;

// The box is 320 by 200. Left of the corner control it begins at 1800 - 320 = 1480, and its y is
// held at 1080 - 200 = 880. To the right it would end at 2220, past 1920, so it changes to the
// left side; below it would end at 1240, so it goes above, to 1000 - 200 = 800. In the small
// display neither side has room: x = 40 centres it on the control's middle, 200 - 160, and y = 100
// is the last that fits. Over the top control there is no room either, so it goes below, to 10 +
// 40 = 50.
TEST (CalloutBox, GoesBesideItsControlAndStaysOnTheDisplay)
{
    const Area fullHD (1920, 1080), small (400, 300);
    const Area corner (1800, 1000, 100, 40), middle (150, 100, 100, 40), top (800, 10, 100, 40);
    struct
    {
        Area control, display;
        EAnchor anchor;
        juce::Point<int> place;
    } const cases[] = {
        { corner, fullHD, kAnchorLeft, { 1480, 880 } },      { corner, fullHD, kAnchorRight, { 1480, 880 } },
        { corner, fullHD, kAnchorTop, { 1600, 800 } },       { corner, fullHD, kAnchorBottom, { 1600, 800 } },
        { corner, fullHD, kAnchorUpperLeft, { 1480, 800 } }, { middle, small, kAnchorLeft, { 40, 100 } },
        { top, fullHD, kAnchorUpperLeft, { 480, 50 } },      { top, fullHD, kAnchorTop, { 800, 50 } },
    };

    for (const auto& c : cases)
        EXPECT_EQ (Rack_CalloutBox::getPlace ({ 320, 200 }, c.control, c.display, c.anchor), c.place)
            << c.control.toString() << " anchor " << c.anchor;
}

// Stands in for the section that opens a popover: it counts what it is told and answers a move
// with the component in next, which a test has to set beforehand.
struct Launcher : Rack_PopoverListener
{
    void PopoverClosed (Rack_Popover*) override { ++closed; }
    bool CanMovePopoverSelection (Rack_Popover*, EPopoverSelDir) override { return true; }
    void MovePopoverSelection (Rack_Popover* popover, EPopoverSelDir) override
    {
        ++moved;
        popover->SetPopoverSelection (next, this);
    }

    int closed = 0, moved = 0;
    juce::Component* next = nullptr;
};

class Popovers : public ConsoleOnScreen
{
protected:
    void prepare() override
    {
        control = std::make_unique<juce::TextButton> ("Control");
        control->setBounds (20, 20, 100, 40);
        control->onClick = [this] { ++clicks; };
        page.addAndMakeVisible (*control);
        show (page, 300, 200);
    }

    // The tests don't delete what they get from here. They learn of its end by launcher.closed and
    // shouldn't use the pointer after that. The popover isn't modal yet on return, so callers wait
    // for isOpen() before they send it keys or clicks.
    Rack_Popover* open()
    {
        auto* popover = new Rack_Popover (*window, &launcher);
        popover->AddCloseButton();
        popover->setSize (300, 200);
        popover->_show (control.get(), kAnchorRight);
        return popover;
    }

    /** Returns when the popover is there. */
    Rack_EditText* addField (Rack_Popover& popover, const juce::String& text)
    {
        auto* field = new Rack_EditText (text);
        popover.addAndMakeVisible (field);
        field->setBounds (10, 60, 120, 40);
        // EXPECT and not ASSERT, as a failing ASSERT returns without a value, which a function
        // with a result can't do.
        EXPECT_TRUE (runUntil (isOpen));
        runFor (200);
        return field;
    }

    // True only while the box is the front modal component. With nothing modal the cast gets null
    // and gives null, and a question in front of the box makes this false too.
    static bool isOpen()
    {
        return dynamic_cast<Rack_CalloutBox*> (juce::Component::getCurrentlyModalComponent());
    }

    juce::Component page;
    // A pointer, so that a test can delete the control while its popover is on its way.
    std::unique_ptr<juce::TextButton> control;
    Launcher launcher;
    int clicks = 0;
};

TEST_F (Popovers, CloseByEscapeByAClickOutsideAndByTheirOwnControl)
{
    const std::function<void()> ways[] = {
        [&] { hand->type (juce::KeyPress (juce::KeyPress::escapeKey)); },
        [&] { hand->click (*control); }, // and doesn't press it
        [&] {
            // Bare page, below the control, which ends at y = 60.
            hand->click (page, { 20, 180 });
        },
    };

    for (int i = 0; i < 3; ++i)
    {
        open();
        ASSERT_TRUE (runUntil (isOpen));
        runFor (200);
        ways[i]();
        // The launcher counts on through the rounds, so way 0 has to bring it to 1 and way 2 to 3.
        EXPECT_TRUE (runUntil ([&] { return launcher.closed == i + 1; })) << "way " << i;
        EXPECT_FALSE (isOpen());
        EXPECT_EQ (clicks, 0) << "way " << i;
    }
}

// Takes the focus and collects what is typed. It returns true for each key, so none goes on to its
// parents.
struct KeyReader : juce::Component
{
    KeyReader() { setWantsKeyboardFocus (true); }
    bool keyPressed (const juce::KeyPress& key) override
    {
        read += key.getTextCharacter();
        return true;
    }

    juce::String read;
};

// While the field is typed in, Escape goes to its editor first, so the popover closes only because
// this listener passes it on.
struct Closer : Rack_EditTextListener
{
    explicit Closer (Rack_Popover& p) : popover (p) {}
    void EscapeKeyPressed (Rack_EditText*) override { popover.ClosePopover(); }

    Rack_Popover& popover;
};

/** All keys are on their way before the program sees the first one. */
TEST_F (Popovers, LeaveTheNextKeysToTheWindowBelow)
{
    KeyReader reader;
    page.addAndMakeVisible (reader);
    reader.setBounds (0, 100, 100, 100);
    reader.grabKeyboardFocus();
    // The reader must have the focus before the popover opens, or there would be nothing for the
    // focus to come back to.
    ASSERT_TRUE (runUntil ([&] { return reader.hasKeyboardFocus (false); }));

    // Hides the fixture's hand in this test. It strikes X11 key symbols one after the other,
    // without waiting for the program in between.
    ScreenHand hand;
    for (const bool isTypedIn : { false, true })
    {
        auto* popover = open();
        auto* field = addField (*popover, "Text");
        Closer closer (*popover);
        field->AddListener (&closer);
        if (isTypedIn)
            field->StartEditing (0);
        // Both rounds wait for the state they need: first the popover alone has the keys, then the
        // field's editor.
        ASSERT_TRUE (runUntil ([&] { return field->IsBeingEdited() == isTypedIn; }));

        reader.read = {};
        for (const ScreenHand::Key key : { XK_Escape, XK_a, XK_b })
            hand.strike ({ key });
        EXPECT_TRUE (runUntil ([&] { return reader.read == "ab"; })) << reader.read << ", " << isTypedIn;
        // The bool counts as 0 or 1, so 1 is expected after the first round and 2 after the
        // second. The wait also keeps closer, which lives for one round, until the popover has
        // closed.
        EXPECT_TRUE (runUntil ([&] { return launcher.closed == 1 + isTypedIn; }));
    }
}

TEST_F (Popovers, OpenOnceByADoubleClick)
{
    open();
    open();
    // Checked without running the event loop: the second popover has to close the first while it
    // is being opened.
    EXPECT_EQ (launcher.closed, 1);
    ASSERT_TRUE (runUntil (isOpen));
    runFor (200);
    EXPECT_EQ (juce::ModalComponentManager::getInstance()->getNumModalComponents(), 1);
    Rack_Popover::CloseAll (window.get());
    EXPECT_EQ (launcher.closed, 2);
}

TEST_F (Popovers, CloseByOneClickWhileTheirFieldIsTypedIn)
{
    auto* popover = open();
    auto* field = addField (*popover, "Text");
    field->StartEditing (0);
    ASSERT_TRUE (runUntil ([&] { return field->IsBeingEdited(); }));

    // Inside the popover but clear of the field, which spans 10 to 130 across and 60 to 100 down.
    // It ends the typing, so the field is started again for the click that matters.
    hand->click (*popover, { 200, 150 }); // leaves the field alone
    EXPECT_TRUE (isOpen());
    field->StartEditing (0);
    ASSERT_TRUE (runUntil ([&] { return field->IsBeingEdited(); }));
    hand->click (*control);
    EXPECT_TRUE (runUntil ([&] { return launcher.closed == 1; }));
    EXPECT_EQ (clicks, 0);
}

TEST_F (Popovers, StayWithTheirFieldWhenSomebodyElsesQuestionComes)
{
    WindowManager manager;
    if (! manager.start())
        GTEST_SKIP() << "no window manager here";
    ZTPanel::install();
    auto* popover = open();
    // Begins empty, so that the text at the end is exactly what was typed.
    auto* field = addField (*popover, {});
    field->StartEditing (0);
    ASSERT_TRUE (runUntil ([&] { return field->IsBeingEdited(); }));

    ZTQuestion question;
    question.title = "Session";
    question.buttons = { "SAVE", "CANCEL" };
    // Such a question must neither close the popover nor take the keys from its field.
    question.isOfSomebodyElse = true;
    auto dialog = ZTDialogs::show (question, [] (int) {});
    runFor (1000); // the window manager puts its frame round it
    hand->type ("bass");
    runFor (200);
    EXPECT_TRUE (dialog.isOpen());
    // Ends the test on failure, because the next line reads a field that belongs to the popover.
    ASSERT_EQ (launcher.closed, 0);
    EXPECT_EQ (field->GetText(), "bass");
    dialog.close();
    runFor (100);
}

/** As the list of files does that a popover's button opens. */
TEST_F (Popovers, CoverNoQuestion)
{
    ZTPanel::install();
    auto* popover = open();
    ASSERT_TRUE (runUntil (isOpen));
    runFor (200);
    auto& box = *dynamic_cast<Rack_CalloutBox*> (popover->getParentComponent());
    // The box's upper left corner goes to the middle of the display, so a question put in the
    // middle would overlap it.
    box.SetPositionFromUser (
        juce::Desktop::getInstance().getDisplays().getPrimaryDisplay()->userArea.getCentre());

    ZTQuestion question;
    question.title = "Session";
    question.buttons = { "SAVE", "CANCEL" };
    auto dialog = ZTDialogs::show (question, [] (int) {});
    const auto* const panel = juce::Component::getCurrentlyModalComponent();
    // If no panel had come, the modal component would still be the box, and the check below would
    // compare it with itself.
    ASSERT_NE (panel, &box);
    EXPECT_FALSE (panel->getScreenBounds().intersects (box.getScreenBounds()));
    dialog.close();
    runFor (100);
}

TEST_F (Popovers, GoOnByTheirKeysAndStayWhereTheUserHasPutThem)
{
    auto* popover = open();
    ASSERT_TRUE (runUntil (isOpen));
    runFor (200);

    auto* box = dynamic_cast<Rack_CalloutBox*> (popover->getParentComponent());
    box->SetPositionFromUser ({ 60, 70 });
    // Set before the key, as MovePopoverSelection() hands it straight to the popover.
    launcher.next = &page;
    juce::Component::unfocusAllComponents(); // as when a field's editor has gone
    EXPECT_TRUE (
        box->keyPressed (juce::KeyPress (juce::KeyPress::rightKey, juce::ModifierKeys::commandModifier, 0)));
    EXPECT_EQ (launcher.moved, 1);
    runFor (200);
    // The selection now belongs to another component, but a box the user has moved must not jump
    // to it.
    EXPECT_EQ (box->getPosition(), juce::Point<int> (60, 70));
    Rack_Popover::CloseAll (window.get());
}

TEST_F (Popovers, GoWithTheControlThatWasToShowThemAndWithTheirWindow)
{
    open();
    // Deleted before the event loop has run, so the popover loses its control while it is still to
    // be shown, and must report its end all the same.
    control = nullptr;
    EXPECT_TRUE (runUntil ([&] { return launcher.closed == 1; }));

    control = std::make_unique<juce::TextButton> ("Control");
    control->setBounds (20, 20, 100, 40);
    page.addAndMakeVisible (*control);
    open();
    ASSERT_TRUE (runUntil (isOpen));
    Rack_Popover::CloseAll (window.get());
    EXPECT_EQ (launcher.closed, 2);
    runFor (50);
}
} // namespace
