// Rows that are clicked, dragged and walked through with the keyboard.

#include "support/ConsoleOnScreen.h"

#include "widgets/Rack_ListBox.h"

namespace
{
// The fixture is the list's owner itself, so the list's callbacks land in the fields below, where
// the tests read them.
class Lists : public ConsoleOnScreen, public Rack_ListOwner
{
protected:
    void prepare() override
    {
        for (int i = 0; i < 20; ++i)
            rows.push_back ("Row " + juce::String (i));
        list = std::make_unique<Rack_ListBox> (*window, *this, rows);
        list->setBounds (0, 0, 200, 200);
        page.addAndMakeVisible (*list);
        show (page, 200, 200);
    }

    void listBoxItemClickedWhenSelected (Rack_ListBox*, int) override { ++clicksOnSelected; }
    void selectedRowsChanged (Rack_ListBox*, bool byKeyboard) override { lastWasByKeyboard = byKeyboard; }

    juce::Component page;
    // Filled before the list is made, and declared before it so that the rows outlive it.
    std::vector<juce::String> rows;
    std::unique_ptr<Rack_ListBox> list;
    void selectedRowTaken (Rack_ListBox*) override { taken = list->getSelectedString(); }

    int clicksOnSelected = 0;
    juce::String taken;
    bool lastWasByKeyboard = false;
};

TEST_F (Lists, AreMovedByADragAndSelectedByAClick)
{
    // A drag of 70 pixels scrolls by about as much and must not select the row it began on.
    hand->drag (*list, { 50, 100 }, { 0, -70 });
    EXPECT_EQ (list->getSelectedRow(), -1);
    EXPECT_NEAR (list->getViewport()->getViewPositionY(), 70, 15);

    // Without this, y = 100 would still lie about 70 pixels further down the rows and hit another
    // one than "Row 2".
    list->getViewport()->setViewPosition (0, 0);
    hand->drag (*list, { 50, 100 }, { 0, -5 }); // an unsteady click
    EXPECT_EQ (list->getSelectedString(), "Row 2");
    EXPECT_FALSE (lastWasByKeyboard);
    EXPECT_EQ (clicksOnSelected, 0);
    // The click before only made the selection, which doesn't count; this one meets a row that is
    // already selected.
    hand->click (*list, { 50, 100 });
    EXPECT_EQ (clicksOnSelected, 1);
}

TEST_F (Lists, BeginAtTheirEndsWithoutASelection)
{
    list->grabKeyboardFocus();
    list->keyPressed (juce::KeyPress (juce::KeyPress::upKey));
    EXPECT_EQ (list->getSelectedRow(), 19);
    EXPECT_TRUE (lastWasByKeyboard);
    list->deselectAllRows();
    list->keyPressed (juce::KeyPress (juce::KeyPress::downKey));
    EXPECT_EQ (list->getSelectedRow(), 0);
    // False hands the key back, so that somebody else can use the down key with Shift.
    EXPECT_FALSE (
        list->keyPressed (juce::KeyPress (juce::KeyPress::downKey, juce::ModifierKeys::shiftModifier, 0)));
}

TEST_F (Lists, OnlyLookWithTheirKeysUntilReturnTakesARow)
{
    list->selectRow (3);
    for (const int key : { juce::KeyPress::endKey, juce::KeyPress::homeKey, juce::KeyPress::pageDownKey })
    {
        // Cleared in each round, so that true can only come from this key. From row 3, End and
        // Home each lead to another row, and Page Down leaves the first.
        lastWasByKeyboard = false;
        list->keyPressed (juce::KeyPress (key));
        EXPECT_TRUE (lastWasByKeyboard) << key;
        EXPECT_TRUE (taken.isEmpty());
    }
    list->keyPressed (juce::KeyPress (juce::KeyPress::returnKey));
    EXPECT_EQ (taken, list->getSelectedString());
}
} // namespace
