#include "widgets/Rack_Button.h"

#include "paint/Rack_ContextLookAndFeel.h"
#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "paint/Rack_Painter.h"
#include "widgets/Rack_BlinkManager.h"
#include "widgets/Rack_ComboBox.h"
#include "window/ZTKeys.h"

namespace
{
bool touchMode = false;

std::set<Rack_Button*>& trackedButtons()
{
    static std::set<Rack_Button*> buttons;
    return buttons;
}

bool hasArea (const juce::Rectangle<int>& r) { return r.getWidth() > 0 && r.getHeight() > 0; }

/** The place of something in the middle of the component; halves go towards zero. */
juce::Rectangle<int> centredIn (const juce::Component& c, int width, int height)
{
    return { c.getWidth() / 2 - width / 2, c.getHeight() / 2 - height / 2, width, height };
}

const juce::String& getImageName (const Rack_ButtonInfo& info, bool on, bool down)
{
    return on ? (down ? info.imgOnDown : info.imgOn) : (down ? info.imgOffDown : info.imgOff);
}
} // namespace

Rack_Button::Rack_Button (const juce::String& name, Rack_BlinkManager* blinkManager)
    : juce::TextButton (name), Rack_BlinkListener (blinkManager)
{
    setWantsKeyboardFocus (false);
    setMouseClickGrabsKeyboardFocus (false);
}

Rack_Button::~Rack_Button() { trackedButtons().erase (this); }

//======================================================================================================================
void Rack_Button::SetButtonInfoID (const juce::String& id)
{
    if (id == infoId)
        return;

    infoId = id;
    info = nullptr;
    repaint();
}

Rack_ButtonInfo* Rack_Button::GetButtonInfo() const
{
    if (info == nullptr && infoId.isNotEmpty())
        info = Rack_LookAndFeelMgr::Get()->GetButtonInfo (infoId);
    return info;
}

int Rack_Button::GetInfoWidth() const
{
    const auto* record = GetButtonInfo();
    return record != nullptr ? record->background.width : 0;
}

int Rack_Button::GetInfoHeight() const
{
    const auto* record = GetButtonInfo();
    return record != nullptr ? record->background.height : 0;
}

void Rack_Button::SetOwner (Rack_ButtonOwner* newOwner)
{
    if (owner != nullptr)
        removeListener (owner);
    owner = newOwner;
    if (owner != nullptr)
        addListener (owner);
}

void Rack_Button::setAndRepaint (bool& flag, bool value)
{
    if (std::exchange (flag, value) != value)
        repaint();
}

void Rack_Button::SetShowOutline (bool show) { setAndRepaint (showOutline, show); }
void Rack_Button::SetBlinking (bool shouldBlink) { setAndRepaint (blinking, shouldBlink); }
void Rack_Button::SetHighlighted (bool isHighlighted) { setAndRepaint (highlighted, isHighlighted); }

void Rack_Button::SetDrawables (juce::Drawable* whenOn, juce::Drawable* whenOff, int inset)
{
    if (drawables[1] == whenOn && drawables[0] == whenOff && drawableInset == inset)
        return;

    drawables[1] = whenOn;
    drawables[0] = whenOff;
    drawableInset = inset;
    repaint();
}

void Rack_Button::SetMargin (int newMargin, int newEdgePosition)
{
    margin = newMargin;
    edgePosition = newEdgePosition;
    repaint();
}

void Rack_Button::SetBackgrounds (int off, int on, int offPressed, int onPressed)
{
    backgrounds[0][0] = off;
    backgrounds[0][1] = offPressed;
    backgrounds[1][0] = on;
    backgrounds[1][1] = onPressed;
    repaint();
}

//======================================================================================================================
void Rack_Button::GetButtonBounds (juce::Rectangle<int>& bounds) const
{
    const int m = margin, half = margin / 2, w = getWidth(), h = getHeight();

    switch (edgePosition)
    {
        case 1:
            bounds = { m, m, w - 2 * m, h - m };
            break;
        case 2:
            bounds = { m, 0, w - 2 * m, h - m };
            break;
        case 3:
            bounds = { m, m, w - 2 * m + half, h - 2 * m + half };
            break;
        case 4:
            bounds = { half, m, w - 2 * m + half, h - 2 * m + half };
            break;
        case 5:
            bounds = { m, half, w - 2 * m + half, h - 2 * m + half };
            break;
        case 6:
            bounds = { half, half, w - 2 * m + half, h - 2 * m + half };
            break;
        default:
            bounds = { m, m, w - 2 * m, h - 2 * m };
            break;
    }
}

void Rack_Button::PaintOutline (juce::Graphics& g, juce::Rectangle<int>)
{
    if (const auto* record = GetButtonInfo())
        record->background.PaintOutline (g, getLocalBounds());
}

float Rack_Button::GetDrawableAlpha (bool isMouseOver, bool isButtonDown)
{
    return isButtonDown ? 0.5f : isMouseOver ? 0.75f : 1.0f;
}

void Rack_Button::SetTracking (Rack_Button* button, bool isTracked)
{
    if (button == nullptr)
        return;

    if (isTracked)
        trackedButtons().insert (button);
    else
        trackedButtons().erase (button);
    button->repaint();
}

bool Rack_Button::IsTracking (Rack_Button* button) { return trackedButtons().count (button) != 0; }
void Rack_Button::RemoveTracking (Rack_Button* button) { trackedButtons().erase (button); }

void Rack_Button::SetTouchMode (bool isTouched) { touchMode = isTouched; }
bool Rack_Button::TouchMode() { return touchMode; }

//======================================================================================================================
void Rack_Button::blink()
{
    if (blinking && getToggleState())
        repaint();
}

void Rack_Button::mouseMove (const juce::MouseEvent& e)
{
    juce::TextButton::mouseMove (e);
    repaint();
}

void Rack_Button::mouseDown (const juce::MouseEvent& e)
{
    if (! isEnabled())
        return;

    press.begin();
    popupPending = dragStarted = false;
    ignoreNextDrag = true;

    if (owner != nullptr)
    {
        const juce::WeakReference<Rack_Button> self (this);
        popup.clear();
        isPopupClick = ZTKeys::isPopupClick (e);

        const bool opensMenu = owner->SetupButtonPopup (this, e, isPopupClick, popup);
        if (self == nullptr)
            return;
        popupPending = opensMenu;
        if (opensMenu)
        {
            StartDelayedMouseDown();
            return;
        }
        if (owner != nullptr && (owner->HandleMouseDown (this, e) || self == nullptr))
            return;
    }

    press.waitForRelease();
    juce::TextButton::mouseDown (e);
}

void Rack_Button::mouseDrag (const juce::MouseEvent& e)
{
    if (! isEnabled() || popupPending || dragStarted)
        return;
    if (press.isOver())
        return setState (buttonNormal);

    if (std::exchange (ignoreNextDrag, false))
        return;

    if (owner != nullptr)
    {
        const juce::WeakReference<Rack_Button> self (this);
        juce::var description;
        if (owner->StartDragAndDrop (this, e, description))
        {
            if (self == nullptr)
                return;
            dragStarted = true;
            startDragging (description, this, juce::ScaledImage (owner->CreateDragAndDropImage (this, e)),
                           true);
            return;
        }
        if (self == nullptr || owner->HandleMouseDrag (this, e) || self == nullptr)
            return;
    }

    juce::TextButton::mouseDrag (e);
}

void Rack_Button::mouseUp (const juce::MouseEvent& e)
{
    press.wasReleased();
    if (! isEnabled())
        return;

    ignoreNextDrag = false;
    if (popupPending)
        return;

    if (std::exchange (dragStarted, false) && owner != nullptr)
        return owner->EndDragAndDrop (this);
    if (press.isOver())
        return setState (buttonNormal);

    if (owner != nullptr)
    {
        const juce::WeakReference<Rack_Button> self (this);
        if (owner->HandleMouseUp (this, e) || self == nullptr)
            return;
    }

    juce::TextButton::mouseUp (e);
}

void Rack_Button::DoDelayedMouseDown()
{
    constexpr int minWidth = 200;

    popup.setLookAndFeel (isPopupClick ? GetRackContextLookAndFeel() : &getLookAndFeel());

    const auto options =
        juce::PopupMenu::Options()
            .withTargetComponent (this)
            .withTargetScreenArea (localAreaToGlobal (juce::Rectangle<int> (minWidth, getHeight())))
            .withMinimumWidth (minWidth);

    const juce::WeakReference<Rack_Button> self (this);
    popup.showMenuAsync (options,
                         [self, wasPopupClick = isPopupClick] (int itemId)
                         {
                             if (self != nullptr && self->owner != nullptr)
                                 self->owner->HandleButtonPopup (self.get(), wasPopupClick, itemId);
                         });
}

//======================================================================================================================
void Rack_Button::paintOverChildren (juce::Graphics& g)
{
    if (showOutline)
        PaintOutline (g, getLocalBounds());
}

void Rack_Button::paintButton (juce::Graphics& g, bool isMouseOver, bool isButtonDown)
{
    const bool isOver = ! touchMode && (isMouseOver || IsTracking (this));

    juce::Rectangle<int> bounds;
    GetButtonBounds (bounds);
    PaintBackground (g, bounds, isOver, isButtonDown);
    PaintRevealIcon (g, bounds, isOver, isButtonDown);
    PaintDrawable (g, bounds, isOver, isButtonDown);

    const auto* record = GetButtonInfo();
    const bool hasOwnArea = record != nullptr && hasArea (record->boundsContent);
    PaintContent (g, hasOwnArea ? record->boundsContent : bounds.reduced (4), isOver, isButtonDown);
}

bool Rack_Button::isShownOn() const
{
    const auto* clock = Rack_BlinkManager::get();
    return getToggleState() && (! blinking || clock == nullptr || clock->isOn());
}

void Rack_Button::PaintBackground (juce::Graphics& g, juce::Rectangle<int> bounds, bool isMouseOver,
                                   bool isButtonDown)
{
    if (const auto* record = GetButtonInfo())
        paintSkinBackground (g, *record, isButtonDown);
    else
        GetRackLookAndFeel()->drawBackground (g, backgrounds[isShownOn()][isButtonDown], bounds.getX(),
                                              bounds.getY(), bounds.getWidth(), bounds.getHeight());

    PaintMouseOverState (g, bounds, isMouseOver, isButtonDown);
}

void Rack_Button::paintSkinBackground (juce::Graphics& g, const Rack_ButtonInfo& record, bool isButtonDown)
{
    const auto& plate = record.background;
    const bool hasSize = plate.width != 0 && plate.height != 0;
    const float opacity = isEnabled() ? 1.0f : record.disabledOpacity;
    const auto& name = getImageName (record, isShownOn(), isButtonDown);

    auto place = centredIn (*this, plate.width, plate.height)
                     .translated (record.insetBackground.getLeft(), record.insetBackground.getTop());

    if (auto* image = name.isEmpty() ? nullptr : Rack_Images::GetNamedImage (name, opacity))
    {
        if (hasSize && ! plate.stretch)
        {
            Rack_Images::DrawImage (g, *image, place.getX(), place.getY(), place.getWidth(),
                                    place.getHeight(), 0, 0, image->getWidth(), image->getHeight());
        }
        else
        {
            const auto area =
                hasSize ? place
                        : record.insetBackground.subtractedFrom (
                            hasArea (record.boundsBackground) ? record.boundsBackground : getLocalBounds());
            if (hasArea (area))
                Rack_Painter::Get().Draw9SliceImage (g, Rack_Images::GetPaintedName (name, opacity), *image,
                                                     area.getX(), area.getY(), area.getWidth(),
                                                     area.getHeight(), plate.retna);
        }
    }

    if (record.name.startsWith ("Combo-Box"))
    {
        Rack_ComboBox::PaintArrowIcon (g, &record, getWidth(), getHeight(), opacity);
        return;
    }

    const auto* overlay =
        record.imgOverlay.isEmpty() ? nullptr : Rack_Images::GetNamedImage (record.imgOverlay, opacity);
    if (overlay == nullptr)
        return;

    if (! hasSize)
        place.setPosition (0, 0);
    if (hasArea (record.boundsOverlay))
        place = record.boundsOverlay;
    if (hasArea (place))
        Rack_Images::DrawImage (g, *overlay, place.getX(), place.getY(), place.getWidth(), place.getHeight(),
                                0, 0, overlay->getWidth(), overlay->getHeight());
}

void Rack_Button::PaintMouseOverState (juce::Graphics& g, juce::Rectangle<int>, bool isMouseOver,
                                       bool isButtonDown)
{
    const juce::Graphics::ScopedSaveState state (g); // pictures that follow are drawn as they are
    const auto* record = GetButtonInfo();
    if (record != nullptr && isEnabled() && (highlighted || (isMouseOver && ! isButtonDown)))
        record->background.FillOutline (g, getLocalBounds(), juce::Colours::black.withAlpha (0.2f));
}

void Rack_Button::PaintRevealIcon (juce::Graphics& g, juce::Rectangle<int> bounds, bool isMouseOver,
                                   bool isButtonDown)
{
    if (! showRevealIcon)
        return;

    if (const auto* icon = Rack_Images::getDrawable (Rack_Resources::reveal_white_down_svg))
        icon->drawWithin (g, bounds.withX (bounds.getX() + 4).withWidth (12).toFloat(),
                          juce::RectanglePlacement::centred, GetDrawableAlpha (isMouseOver, isButtonDown));
}

void Rack_Button::PaintDrawable (juce::Graphics& g, juce::Rectangle<int> bounds, bool isMouseOver,
                                 bool isButtonDown)
{
    const auto area = bounds.reduced (drawableInset);
    if (const auto* drawable = drawables[getToggleState()]; drawable != nullptr && hasArea (area))
        drawable->drawWithin (g, area.toFloat(), juce::RectanglePlacement::centred,
                              GetDrawableAlpha (isMouseOver, isButtonDown));
}

void Rack_Button::PaintContent (juce::Graphics& g, juce::Rectangle<int> area, bool isMouseOver,
                                bool isButtonDown)
{
    if (owner != nullptr)
        owner->PaintContent (this, g, area, isMouseOver, isButtonDown);
}
