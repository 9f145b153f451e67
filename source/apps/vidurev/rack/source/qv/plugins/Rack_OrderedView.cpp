/*
 * Lets the rows of a vertical list be dragged to another place or pushed sideways to uncover a
 * delete button. mouseDown records the starting layout, mouseDrag settles on one direction and
 * follows it, and mouseUp completes the move, keeps or removes the button, or treats the press as
 * a click. A press that is over before the mouse is released goes to moveBack instead. Rows find
 * each other as children of the same parent, and all of them share one delete button.
 */
#include "plugins/Rack_OrderedView.h"

#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeel.h"
#include "widgets/Rack_BlinkManager.h"
#include "widgets/Rack_TextButton.h"
#include "window/Rack_Window.h"

// Shared by all rows, so at most one of them is open. It doesn't own the button; resetRemoval
// deletes it.
juce::Component::SafePointer<Rack_TextButton> Rack_OrderedView::deleteButton;

Rack_OrderedView::Rack_OrderedView (Rack_Window& window, int index)
    : Rack_WindowRef (window), orderIndex (index)
{
}

Rack_OrderedView::~Rack_OrderedView()
{
    // The button can outlive the row that listens to it, and would then call a destroyed listener.
    if (deleteButton != nullptr)
        deleteButton->removeListener (this);
}

void Rack_OrderedView::moveOnTop() { toFront (false); }

void Rack_OrderedView::resetRemoval()
{
    if (deleteButton == nullptr)
        return;

    auto* parent = deleteButton->getParentComponent();
    // The shared pointer is emptied at once though the button is deleted later, so another drag
    // can already create its own.
    auto* button = std::exchange (deleteButton, nullptr).getComponent();
    if (parent != nullptr)
        parent->removeChildComponent (button);

    // Its own click may still be on the way through it.
    juce::MessageManager::callAsync ([button] { delete button; });

    // Back to full width at the left edge, with heights and tops kept. The button has to be out of
    // the parent by now, or it would be stretched as well.
    if (parent != nullptr)
        for (auto* child : parent->getChildren())
            child->setBounds (0, child->getY(), parent->getWidth(), child->getHeight());
}

void Rack_OrderedView::buttonClicked (juce::Button* button)
{
    if (button != deleteButton.getComponent())
        return;
    // Has to follow the comparison above, as it empties deleteButton.
    resetRemoval();
    removeFromOrder();
}

void Rack_OrderedView::visibilityChanged() { resetRemoval(); }

// How far a row can be pushed aside: with a height of 40 and an inset of 2 that is 36 pixels.
int Rack_OrderedView::removalWidth() { return getHeight() - (getInsetAmount() + 2); }

//======================================================================================================================
void Rack_OrderedView::mouseDown (const juce::MouseEvent& event)
{
    press.begin();
    resetRemoval();
    if (event.getNumberOfClicks() == 2)
        return doubleClickOrder();

    const juce::Component::SafePointer<juce::Component> alive (this);
    select();
    auto* parent = getParentComponent();
    if (alive == nullptr || parent == nullptr)
        return;

    // Kept in screen coordinates, because the row itself moves during the drag and positions
    // relative to it would shift along.
    mouseDownPosition = event.getScreenPosition();
    startPosition = getPosition();
    reorderables.clear();
    reorderLimit = parent->getHeight();

    for (auto* child : parent->getChildren())
    {
        auto* row = dynamic_cast<Rack_OrderedView*> (child);
        if (row == nullptr || row == this)
            continue;
        // The key is the row's top at the start. It sorts the rows from top to bottom and is also
        // the place to which moveBack returns them.
        if (row->canReorder())
            reorderables[row->getY()] = row;
        else
            reorderLimit = juce::jmin (reorderLimit, row->getY());
    }
}

void Rack_OrderedView::mouseDrag (const juce::MouseEvent& event)
{
    if (press.isOver())
        return moveBack();
    // Once chosen, the direction holds until the drag ends.
    if (drag == Drag::undecided)
        decideDrag (event);

    if (drag == Drag::upDown)
        moveUpDown (event);
    else if (drag == Drag::off)
        moveOff (event);
    repaint();
}

void Rack_OrderedView::decideDrag (const juce::MouseEvent& event)
{
    constexpr int threshold = 5;
    const auto moved = event.getScreenPosition() - mouseDownPosition;
    // Positive towards the side to which the row may be pushed. If that is the right, a movement
    // of (8, 3) starts pushing it off, whereas (-8, 3) leaves the drag undecided.
    const int sideways = moveOffToRight() ? moved.x : -moved.x;
    const int vertical = std::abs (moved.y);

    if (sideways > vertical)
    {
        if (sideways > threshold && canMoveOff())
            drag = Drag::off;
    }
    else if (vertical > threshold && canReorder() && ! reorderables.empty())
    {
        drag = Drag::upDown;
        moveOnTop();
    }
}

void Rack_OrderedView::moveUpDown (const juce::MouseEvent& event)
{
    const int height = getHeight();
    int top = juce::jmax (0, event.getScreenY() - mouseDownPosition.y + startPosition.y);
    // With a limit of 320 and a height of 40, a top of 300 is pulled back to 280.
    if (top + height > reorderLimit)
        top = reorderLimit - height;
    setTopLeftPosition (getX(), top);

    // The row below this one slides out of its way; those after it leave the gap open.
    int y = 0;
    // Lays the other rows out afresh from their heights. If all are 40 high and the dragged top is
    // 50, the first stays at 0, the second is entered by 10 and goes to 40 + 40 - 10 = 70, and the
    // third lands at 120.
    for (const auto& entry : reorderables)
    {
        auto* row = entry.second.getComponent();
        // A row deleted during the drag takes up no space.
        if (row == nullptr)
            continue;

        const bool isEntered = top >= y && top < y + row->getHeight();
        row->setTopLeftPosition (getX(), isEntered ? y + height - (top - y) : y);
        y += row->getHeight() + (isEntered ? height : 0);
    }
}

void Rack_OrderedView::moveOff (const juce::MouseEvent& event)
{
    auto* parent = getParentComponent();
    if (parent == nullptr)
        return;

    if (deleteButton == nullptr)
    {
        auto* button = new Rack_TextButton ({}, Rack_BlinkManager::get());
        auto* icon = Rack_Images::getDrawable (Rack_Resources::delete_icon_svg);
        button->SetDrawables (icon, icon, 8);
        button->addListener (this);
        parent->addAndMakeVisible (button);
        deleteButton = button;
        // The new button was added in front, so the row has to be raised again to cover it until
        // it is pushed aside.
        moveOnTop();
    }

    const int inset = getInsetAmount(), side = getHeight() - inset, width = parent->getWidth();
    int offset = event.getScreenX() - mouseDownPosition.x + startPosition.x;
    if (moveOffToRight())
    {
        deleteButton->setBounds (inset, getY(), side, side);
        offset = juce::jmax (offset, 0);
    }
    else
    {
        deleteButton->setBounds (width - side - inset, getY(), side, side);
        offset = juce::jmin (offset, width - getWidth());
    }

    // The row is narrowed rather than moved out of the parent. In a width of 200 with a removal
    // width of 36, an offset of 50 gives x = 36 and width 164, while -20 gives x = 0 and width
    // 180.
    if (offset > 0)
    {
        const int x = juce::jmin (offset, removalWidth());
        setBounds (x, getY(), width - x, getHeight());
    }
    else
        setBounds (0, getY(), width + juce::jmax (offset, -removalWidth()), getHeight());
}

/** As if the row had not been touched. */
void Rack_OrderedView::moveBack()
{
    // Resetting the state here makes further calls for the same press do nothing.
    switch (std::exchange (drag, Drag::undecided))
    {
        case Drag::upDown:
            setTopLeftPosition (startPosition);
            for (const auto& [y, row] : reorderables)
                if (row != nullptr)
                    row->setTopLeftPosition (row->getX(), y);
            return;

        case Drag::off:
            return resetRemoval();

        case Drag::undecided:
            return;
    }
}

void Rack_OrderedView::mouseUp (const juce::MouseEvent& event)
{
    if (press.isOver())
        return moveBack();
    switch (std::exchange (drag, Drag::undecided))
    {
        case Drag::upDown:
            return mouseMoveOrder();

        case Drag::off:
            // The button stays if the row was pushed the whole way. With a parent 200 wide and a
            // removal width of 36, a row of 164 stays open and one of 165 closes.
            if (auto* parent = getParentComponent();
                parent != nullptr && getWidth() > parent->getWidth() - removalWidth())
                resetRemoval();
            return;

        case Drag::undecided:
            return mouseUpOnOrder (event);
    }
}

void Rack_OrderedView::mouseMoveOrder()
{
    auto* parent = getParentComponent();
    if (parent == nullptr)
        return;

    // Sorted by their tops, the children show where the row was dropped: at 50 among rows at 0, 70
    // and 120 it has index 1.
    std::map<int, juce::Component*> rows;
    for (auto* child : parent->getChildren())
        rows.emplace (child->getY(), child);

    const auto own =
        std::find_if (rows.begin(), rows.end(), [this] (const auto& row) { return row.second == this; });
    if (own == rows.end())
        return;

    const int newIndex = static_cast<int> (std::distance (rows.begin(), own));
    if (newIndex != orderIndex)
        return moveOrder (newIndex);

    // Dropped at its old index, so the rows are just stacked again without gaps.
    int y = 0;
    for (const auto& row : rows)
    {
        row.second->setTopLeftPosition (0, y);
        y += row.second->getHeight();
    }
}

//======================================================================================================================
void Rack_OrderedView::paint (juce::Graphics& g)
{
    auto* look = GetRackLookAndFeel();
    const int inset = getInsetAmount();
    auto content = juce::Rectangle<int> (inset, 0, getWidth() - 2 * inset, getHeight() - inset);
    look->drawBackground (g, getBackgroundColor(), content.getX(), content.getY(), content.getWidth(),
                          content.getHeight());

    if (auto* image = getImage())
    {
        // The image is a square within the insets: a height of 40 and an inset of 2 give a side of
        // 34.
        const int side = getHeight() - inset - 2 * inset;
        Rack_Images::DrawImageWithin (g, *image, 2 * inset, inset, side, side,
                                      juce::RectanglePlacement::centred);
        // Keeps the text clear of the image; without one it starts near the left edge.
        content.removeFromLeft (getHeight() - inset);
    }

    g.setFont (look->getFont (6, shouldUseItalics() ? juce::Font::italic : juce::Font::bold));
    g.setColour (look->getColor (37));
    content.reduce (4, 0);
    look->drawText (g, getText(), content.getX(), content.getY(), content.getWidth(), content.getHeight(),
                    getJustification(), 1);
}
