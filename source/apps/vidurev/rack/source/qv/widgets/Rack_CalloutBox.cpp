#include "widgets/Rack_CalloutBox.h"

#include "look/ZTFrame.h"
#include "platform/app/ZTWindowLayer.h"
#include "widgets/Rack_Popover.h"
#include "window/Rack_Window.h"

namespace juce
{
bool juce_areThereAnyAlwaysOnTopWindows();
}

namespace
{
constexpr int placementMs = 120;

bool allowModalContent = false;

using Range = juce::Range<int>;

Range xRange (const juce::Rectangle<int>& r) { return { r.getX(), r.getRight() }; }
Range yRange (const juce::Rectangle<int>& r) { return { r.getY(), r.getBottom() }; }

/** Beside the source in one direction: before or behind it, on the other side when there is no room, and in the middle
    of the display when there is none either. */
int putBeside (int size, Range source, Range display, bool before)
{
    const int places[] = { source.getStart() - size, source.getEnd() };
    const auto fits = [&] (int place)
    { return place >= display.getStart() && place + size <= display.getEnd(); };

    if (fits (places[! before]))
        return places[! before];
    if (fits (places[before]))
        return places[before];
    return display.getStart() + display.getLength() / 2 - size / 2;
}

/** Inside the display; with too large a size its beginning shows. */
int keepInside (int place, int size, Range display)
{
    return std::max (display.getStart(), std::min (place, display.getEnd() - size));
}
} // namespace

/** Deletes the box when its modal state has ended, and watches that the program stays in front and its window open. */
class Rack_CalloutBox::ModalCallback : public juce::ModalComponentManager::Callback, private juce::Timer
{
public:
    explicit ModalCallback (Rack_CalloutBox& b) : box (&b), windowWasShowing (b.GetWindow()->isShowing())
    {
        constexpr int lookEveryMs = 200;
        startTimer (lookEveryMs);
    }

    ~ModalCallback() override { delete box.getComponent(); }

    void modalStateFinished (int) override {}

private:
    void timerCallback() override
    {
        if (box != nullptr
            && (! ZTWindowLayer::isProgramInFront() || (windowWasShowing && ! box->GetWindow()->isShowing())))
            box->Dismiss();
    }

    const juce::Component::SafePointer<Rack_CalloutBox> box;
    const bool windowWasShowing;
};

//======================================================================================================================
Rack_CalloutBox* Rack_CalloutBox::LaunchAsynchronously (Rack_Window& window,
                                                        std::unique_ptr<Rack_Popover> popover,
                                                        const juce::Rectangle<int>& area, EAnchor anchor)
{
    if (popover->getName() == "modal")
        allowModalContent = true;

    auto* box = new Rack_CalloutBox (window, std::move (popover), area, anchor);
    box->setVisible (true);
    box->enterModalState (true, new ModalCallback (*box));
    ZTWindowLayer::takeKeyboard (*box);
    return box;
}

Rack_CalloutBox::Rack_CalloutBox (Rack_Window& window, std::unique_ptr<Rack_Popover> content,
                                  const juce::Rectangle<int>& area, EAnchor side)
    : Rack_Refs (window), popover (std::move (content)), focusBefore (getCurrentlyFocusedComponent()),
      anchor (side)
{
    addAndMakeVisible (*popover);
    popover->setWantsKeyboardFocus (true);
    addComponentListener (popover.get());

    const auto& displays = juce::Desktop::getInstance().getDisplays();
    const juce::Point<int> centre (area.getX() + area.getWidth() / 2, area.getY() + area.getHeight() / 2);
    const auto* display = displays.getDisplayForPoint (centre);

    setBounds (area);
    setOpaque (true);
    setAlwaysOnTop (juce::juce_areThereAnyAlwaysOnTopWindows());
    addToDesktop (juce::ComponentPeer::windowIsTemporary);
    ZTFrame::cutCorners (*this);
    UpdatePosition (area, display != nullptr ? display->userArea : area);
    animateNextPlacement = false;
}

Rack_CalloutBox::~Rack_CalloutBox()
{
    GetAnimator()->cancelAnimation (this, false);
    removeComponentListener (popover.get());
    removeChildComponent (popover.get());
}

std::vector<juce::Component::SafePointer<Rack_CalloutBox>>
Rack_CalloutBox::FindAll (const Rack_Window* window)
{
    auto& manager = *juce::ModalComponentManager::getInstance();
    std::vector<SafePointer<Rack_CalloutBox>> boxes;
    for (int i = 0; i < manager.getNumModalComponents(); ++i)
        if (auto* box = dynamic_cast<Rack_CalloutBox*> (manager.getModalComponent (i)))
            if (window == nullptr || box->GetWindow() == window)
                boxes.emplace_back (box);
    return boxes;
}

void Rack_CalloutBox::AllowModalContent (bool isAllowed) { allowModalContent = isAllowed; }

void Rack_CalloutBox::Dismiss()
{
    // The press that closes it belongs to the box until it ends, or its release would click the control.
    if (! juce::ModifierKeys::currentModifiers.isAnyMouseButtonDown())
        return End();

    constexpr int lookEveryMs = 10;
    juce::Timer::callAfterDelay (lookEveryMs,
                                 [box = SafePointer<Rack_CalloutBox> (this)]
                                 {
                                     if (box != nullptr)
                                         box->Dismiss();
                                 });
}

void Rack_CalloutBox::End()
{
    if (allowModalContent || ! isCurrentlyModal (false))
        return;

    exitModalState (0);
    // Keys that were struck right after the one that closes it are meant for the window below. One that was opened from
    // here has the keyboard now.
    auto* const below = focusBefore != nullptr ? focusBefore.getComponent() : GetWindow();
    if (ZTWindowLayer::tookKeyboardLast (*this) && ! below->isCurrentlyBlockedByAnotherModalComponent())
        ZTWindowLayer::returnKeyboard (*below);
}

void Rack_CalloutBox::SetSourceArea (const juce::Rectangle<int>& area) { UpdatePosition (area, displayArea); }

void Rack_CalloutBox::SetPositionFromUser (juce::Point<int> position)
{
    placedByUser = true;
    GetAnimator()->cancelAnimation (this, false);
    setTopLeftPosition (position);
}

int Rack_CalloutBox::GetCalloutBoxBorder() const { return popover->GetCalloutBoxBorder(); }

//======================================================================================================================
juce::Point<int> Rack_CalloutBox::getPlace (juce::Point<int> size, const juce::Rectangle<int>& source,
                                            const juce::Rectangle<int>& display, EAnchor anchor)
{
    const bool isAside = anchor == kAnchorLeft || anchor == kAnchorRight || anchor == kAnchorUpperLeft;
    const bool isAboveOrBelow = anchor == kAnchorTop || anchor == kAnchorBottom || anchor == kAnchorUpperLeft;

    const int x = isAside ? putBeside (size.x, xRange (source), xRange (display), anchor != kAnchorRight)
                          : source.getX();
    const int y = isAboveOrBelow
                      ? putBeside (size.y, yRange (source), yRange (display), anchor != kAnchorBottom)
                      : source.getY();

    return { keepInside (x, size.x, xRange (display)), keepInside (y, size.y, yRange (display)) };
}

void Rack_CalloutBox::UpdatePosition (const juce::Rectangle<int>& source, const juce::Rectangle<int>& display)
{
    sourceArea = source;
    displayArea = display;

    const int border = 2 * GetCalloutBoxBorder();
    const juce::Point<int> size (popover->getWidth() + border, popover->getHeight() + border);
    const auto position = placedByUser ? getPosition() : getPlace (size, source, display, anchor);
    const juce::Rectangle<int> place (position.x, position.y, size.x, size.y);

    auto& animator = *GetAnimator();
    if (animateNextPlacement || animator.isAnimating (this))
        animator.animateComponent (this, place, 1.0f, placementMs, false, 0.0, 0.0);
    else
        setBounds (place);
}

void Rack_CalloutBox::paint (juce::Graphics& g) { popover->PaintCalloutBoxBackground (g, this); }

void Rack_CalloutBox::paintOverChildren (juce::Graphics& g) { ZTFrame::paint (g, getLocalBounds()); }

bool Rack_CalloutBox::hitTest (int, int) { return isGrown; }

void Rack_CalloutBox::resized()
{
    const int border = GetCalloutBoxBorder();
    isGrown = isGrown || (getWidth() >= popover->getWidth() && getHeight() >= popover->getHeight());
    popover->setTopLeftPosition (border, border);
}

void Rack_CalloutBox::childBoundsChanged (juce::Component*)
{
    if (! displayArea.isEmpty())
        UpdatePosition (sourceArea, displayArea);
}

//======================================================================================================================
bool Rack_CalloutBox::IsHandAtMouse()
{
    return juce::Desktop::getInstance().getDraggingMouseSource (0) != nullptr
           || juce::ModifierKeys::getCurrentModifiersRealtime().isAnyMouseButtonDown();
}

void Rack_CalloutBox::inputAttemptWhenModal()
{
    if (! IsHandAtMouse())
        return;

    // A click on the control that it belongs to only closes it. At once, that control would open it again.
    if (sourceArea.contains (getPosition() + getMouseXYRelative()))
        Dismiss();
    else
        End();
}

bool Rack_CalloutBox::keyPressed (const juce::KeyPress& key)
{
    // The popover has no focus once the part that had it is gone, such as a field's editor.
    if (! key.isKeyCode (juce::KeyPress::escapeKey))
        return ! popover->hasKeyboardFocus (true) && popover->keyPressed (key);

    End();
    return true;
}
