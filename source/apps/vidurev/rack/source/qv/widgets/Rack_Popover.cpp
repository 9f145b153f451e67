/*
 * Carries a panel from its launch to its end. _show() gives it to the launcher, which keeps it in
 * launchingPopovers() until the delayed mouse-down hands it over to a Rack_CalloutBox, so whoever
 * closes popovers has to look in both places. The arrow buttons and the command-arrow keys both
 * lead to MoveSelection(), which has the listener move the open panel on to a neighbour. The
 * listener may go first, which is why it is fetched through GetListener() and tested for null.
 */
#include "widgets/Rack_Popover.h"

#include "client/MxClnt_Mixer.h"
#include "paint/Rack_LookAndFeel.h"
#include "widgets/Rack_Button.h"
#include "widgets/Rack_KeyboardFocus.h"
#include "window/Rack_Window.h"
#include "window/ZTKeys.h"

namespace
{
constexpr int buttonSize = 40, headerHeight = 40;

/** Those that wait for their box. */
std::set<Rack_Popover*>& launchingPopovers()
{
    static std::set<Rack_Popover*> popovers;
    return popovers;
}

/** Null stands for all windows. */
void closeWaiting (const Rack_Window* window)
{
    // Goes through a copy, because each destructor erases its popover from the set itself. The
    // count is asked first, since one deletion may have taken another popover along, and its
    // pointer must not be used then.
    for (auto* popover : std::set<Rack_Popover*> (launchingPopovers()))
        if (launchingPopovers().count (popover) != 0 && (window == nullptr || popover->GetWindow() == window))
            delete popover;
}

/** In the order of EPopoverSelDir. */
const int directionKeys[] = { juce::KeyPress::leftKey, juce::KeyPress::rightKey, juce::KeyPress::upKey,
                              juce::KeyPress::downKey };

bool isUndoKey (const juce::KeyPress& key)
{
    return juce::CharacterFunctions::toUpperCase (key.getKeyCode()) == 'Z';
}
} // namespace

Rack_Popover::Rack_Popover (Rack_Window& window, Rack_PopoverListener* l)
    : Rack_Refs (window), listener (l != nullptr ? l->GetRef() : nullptr)
{
    setWantsKeyboardFocus (true);
}

Rack_Popover::~Rack_Popover()
{
    // Comes first, so that nothing that the listener does in PopoverClosed() can find this popover
    // in the set and delete it a second time.
    launchingPopovers().erase (this);
    if (auto* l = GetListener())
        l->PopoverClosed (this);
    // The buttons were made with new in addButton(), and this is what frees them.
    deleteAllChildren();
}

Rack_PopoverListener* Rack_Popover::GetListener() const
{
    return listener != nullptr ? listener->Get<Rack_PopoverListener>() : nullptr;
}

Rack_CalloutBox* Rack_Popover::getBox() const { return findParentComponentOfClass<Rack_CalloutBox>(); }

//======================================================================================================================
void Rack_Popover::_show (juce::Component* source, EAnchor anchor) { launcher.Launch (source, anchor); }

void Rack_Popover::Launcher::Launch (juce::Component* control, EAnchor side)
{
    // The second press of a double click comes before the first one's popover.
    closeWaiting (popover.GetWindow());
    source = control;
    anchor = side;
    // From here until the delayed mouse-down the popover has no box, and the set is the only way
    // for CloseAll() and CloseForReading() to find it.
    launchingPopovers().insert (&popover);
    StartDelayedMouseDown();
}

void Rack_Popover::Launcher::DoDelayedMouseDown()
{
    launchingPopovers().erase (&popover);
    // Takes ownership before the test, so that a popover whose source has gone or is hidden is
    // deleted on return. The launcher is a member of that popover and goes with it: nothing may
    // use its members after that.
    std::unique_ptr<Rack_Popover> owned (&popover);
    if (source != nullptr && source->isShowing())
        Rack_CalloutBox::LaunchAsynchronously (*popover.GetWindow(), std::move (owned),
                                               source->getScreenBounds(), anchor);
}

void Rack_Popover::CloseAll (Rack_Window* window)
{
    closeWaiting (window);
    // The entries are safe pointers. If one box has taken another along, the later entry is null,
    // and deleting null does nothing.
    for (auto& box : Rack_CalloutBox::FindAll (window))
        delete box.getComponent();
}

void Rack_Popover::CloseForReading()
{
    closeWaiting (nullptr);
    for (auto& box : Rack_CalloutBox::FindAll (nullptr))
        if (box != nullptr && ! box->GetPopover().StaysWhileReading())
            delete box.getComponent();
}

void Rack_Popover::ReadingHasEnded()
{
    for (auto& box : Rack_CalloutBox::FindAll (nullptr))
        if (box != nullptr)
            box->GetPopover().TreeWasRead();
}

void Rack_Popover::ClosePopover()
{
    // Without a box the panel may sit in a modal window of its own, which is then ended with 0.
    if (auto* box = getBox())
        box->Dismiss();
    else if (auto* top = getTopLevelComponent(); top->isCurrentlyModal (false))
        top->exitModalState (0);
}

//======================================================================================================================
void Rack_Popover::addButton (Rack_Button*& button, const juce::String& infoId)
{
    button = new Rack_Button ({}, nullptr);
    button->SetButtonInfoID (infoId);
    button->SetOwner (this);
    addAndMakeVisible (button);
}

void Rack_Popover::AddCloseButton() { addButton (closeButton, "Popover-Close"); }
void Rack_Popover::AddLeftButton() { addButton (directionButtons[kPopoverSelectLeft], "Popover-Left"); }
void Rack_Popover::AddRightButton() { addButton (directionButtons[kPopoverSelectRight], "Popover-Right"); }
void Rack_Popover::AddUpButton() { addButton (directionButtons[kPopoverSelectUp], "Popover-Up"); }
void Rack_Popover::AddDownButton() { addButton (directionButtons[kPopoverSelectDown], "Popover-Down"); }

void Rack_Popover::SetPopupSize (int width, int height)
{
    constexpr int resizingMs = 180;
    const auto bounds = getBounds().withSize (width, height);

    // Compared with the place that the animation is heading for, which is the present bounds when
    // none is running. Asking for the same size again on the way doesn't start the animation anew,
    // while asking for another size turns it round at once.
    if (! isVisible())
        setBounds (bounds);
    else if (bounds != GetAnimator()->getComponentDestination (this)) // not where it is on the way
        GetAnimator()->animateComponent (this, bounds, 1.0f, resizingMs, false, 0.0, 0.0);
}

void Rack_Popover::SetPopoverSelection (juce::Component* source, Rack_PopoverListener* newListener)
{
    // The listener is exchanged even when there is no source to point the box at. The former one
    // hears nothing from here.
    listener = newListener != nullptr ? newListener->GetRef() : nullptr;
    if (auto* box = getBox(); box != nullptr && source != nullptr)
        box->SetSourceArea (source->getScreenBounds());
}

//======================================================================================================================
void Rack_Popover::UpdateGUI()
{
    // The index in the array is the direction itself, so the order of directionButtons must stay
    // that of the enum.
    for (int i = 0; i < juce::numElementsInArray (directionButtons); ++i)
        if (auto* button = directionButtons[i])
            button->setEnabled (CanMoveSelection (EPopoverSelDir (i)));
}

bool Rack_Popover::CanMoveSelection (EPopoverSelDir direction)
{
    auto* l = GetListener();
    return l != nullptr && l->CanMovePopoverSelection (this, direction);
}

void Rack_Popover::MoveSelection (EPopoverSelDir direction)
{
    if (GetListener() == nullptr || ! CanMoveSelection (direction))
        return;

    // The listener that moves on is the one of now: it may name another one meanwhile.
    const auto mover = listener;
    // The listener is told of the end although the panel stays open, so that it lets go of its
    // pointer before the panel belongs to a neighbour. It may vanish in that call, hence the
    // second look through mover.
    GetListener()->PopoverClosed (this);
    if (auto* l = mover->Get<Rack_PopoverListener>())
        l->MovePopoverSelection (this, direction);
}

void Rack_Popover::buttonClicked (juce::Button* clicked)
{
    if (clicked == closeButton)
    {
        ClosePopover();
        return;
    }

    for (int i = 0; i < juce::numElementsInArray (directionButtons); ++i)
        if (clicked == directionButtons[i])
        {
            MoveSelection (EPopoverSelDir (i));
            return;
        }
}

bool Rack_Popover::keyPressed (const juce::KeyPress& key)
{
    if (listener == nullptr)
        return false;

    const auto modifiers = key.getModifiers();
    if (ZTKeys::isOnlyCommand (modifiers))
    {
        for (int i = 0; i < juce::numElementsInArray (directionKeys); ++i)
            if (key.isKeyCode (directionKeys[i]) && GetListener() != nullptr
                && GetListener()->CanMovePopoverSelection (this, EPopoverSelDir (i)))
            {
                MoveSelection (EPopoverSelDir (i));
                return true;
            }

        // A press that still waits for its release is taken back instead, and the mixer then
        // undoes nothing: one key takes back one thing.
        if (isUndoKey (key) && ! Rack_Press::takeBack())
            GetMixer()->Undo();
    }
    else if (ZTKeys::isCommandAndShift (modifiers) && isUndoKey (key))
    {
        GetMixer()->Redo();
    }
    return false;
}

//======================================================================================================================
void Rack_Popover::visibilityChanged()
{
    // Focus can only go to something that is showing, so it waits until the panel does.
    if (isVisible() && focusTarget != nullptr)
        Rack_KeyboardFocus::GrabFocus (focusTarget);
}

void Rack_Popover::parentHierarchyChanged()
{
    if (auto* box = getBox())
        box->setLookAndFeel (GetRackLookAndFeel());
}

void Rack_Popover::componentMovedOrResized (juce::Component& box, bool, bool wasResized)
{
    // The box is resized in steps while it opens, and only the size that holds the whole panel
    // counts. Later resizes that are large enough call this again, so overriding functions must
    // bear being called more than once.
    if (wasResized && box.getWidth() >= getWidth() && box.getHeight() >= getHeight())
        PopoverNowVisible();
}

void Rack_Popover::paint (juce::Graphics& g)
{
    auto area = getLocalBounds();
    Rack_Background ("Popover-Header").PaintBackground (g, area.removeFromTop (headerHeight), 1.0f);
    Rack_Background ("Popover-Content").PaintBackground (g, area, 1.0f);
}

void Rack_Popover::resized()
{
    int x = 0;
    // Buttons that were not added leave no gap: with only up and down they stand at 0 and 40, just
    // as left and right would.
    for (auto* button : directionButtons)
        if (button != nullptr)
        {
            button->setBounds (x, 0, buttonSize, buttonSize);
            x += buttonSize;
        }

    if (closeButton != nullptr)
        closeButton->setBounds (getWidth() - buttonSize, 0, buttonSize, buttonSize);
}
