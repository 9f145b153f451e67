/*
 * Lays out, paints and works a column of slot buttons for one channel strip. The cell's height
 * sets the mode: GetHeights() records a small and a large height, and later calls compare the
 * present height with them to choose row size, label and touch behaviour. The slots are child
 * buttons whose painting and mouse events come back here, where findSlot() turns the button into a
 * slot number. With an operation armed in the selection, a press starts a sweep, a drag extends it
 * and the release ends it; otherwise a click opens the plug-in or a popover, or acts through the
 * icons at the slot's lower edge. The mixer holds the state of the plug-ins, and its callbacks
 * mostly lead to a repaint or a new layout.
 */
#include "inserts/Rack_InsertsOverview.h"

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "inserts/Rack_InsertPopover.h"
#include "inserts/SlotPicture.h"
#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "plugins/Rack_EditorPlugIns.h"
#include "plugins/Rack_PlugInImages.h"
#include "strips/StripChannels.h"
#include "widgets/Rack_TextButton.h"
#include "window/AddOwned.h"
#include "window/Rack_DataReporter.h"
#include "window/Rack_Window.h"
#include "window/SectionUnderMouse.h"

namespace
{
constexpr int kSmallSlot = 18, kLargeSlot = 50;
constexpr int kLargeFrom = 40; ///< a slot that high has an icon, and buttons at its lower edge
constexpr int kMouseAreaHeight = 15, kNameHeight = 15;
constexpr int kNameMargin = 7;                       ///< keeps long names off the power light
constexpr int kIconWidth = 16, kMouseAreaWidth = 18; ///< beside a name

void addInvisibleBackground (Rack_Button& button) { button.SetBackgrounds (-1, -1, -1, -1); }

void drawIcon (juce::Graphics& g, const char* resource, juce::Rectangle<float> area, float opacity)
{
    // A drawable that can't be found draws nothing.
    if (auto* icon = Rack_Images::getDrawable (resource))
        icon->drawWithin (g, area, juce::RectanglePlacement::centred, opacity);
}
} // namespace

Rack_InsertsOverview::Rack_InsertsOverview (Rack_Window& window)
    : Rack_ChannelStripSection (window),
      background (AddOwned<Rack_Background> (*this, "Channel-Inserts-Rounded")),
      touchOverlay (AddOwned<Rack_Button> (*this, "", nullptr)),
      label (AddOwned<Rack_TextButton> (*this, "INSERTS", nullptr)),
      recordToggle (AddOwned<Rack_Button> (*this, "", nullptr))
{
    label.SetButtonInfoID ("Small-Inserts-Label");
    recordToggle.SetButtonInfoID ("ZTK-Overview");
    // With this cell as owner, clicks and painting of these buttons arrive in buttonClicked() and
    // PaintContent(), which tell them apart by pointer.
    for (auto* button : std::initializer_list<Rack_Button*>{ &touchOverlay, &label, &recordToggle })
        button->SetOwner (this);
    addInvisibleBackground (touchOverlay);
    addInvisibleBackground (recordToggle);
    // Hidden until resized() knows the channel's area, which decides whether they belong in the
    // cell.
    background.setVisible (false);
    recordToggle.setVisible (false);
}

Rack_InsertsOverview::~Rack_InsertsOverview() = default;

//======================================================================================================================
bool Rack_InsertsOverview::hasLabel() const
{
    return GetChannelArea() == kAreaInput || GetChannelArea() == kAreaAux;
}

int Rack_InsertsOverview::getNumSlots()
{
    // Asked anew each time, so the count can change between two layouts. Code that indexes slots
    // up to this count relies on resized() having made that many buttons.
    return GetMixer()->GetNumInserts (GetChannelArea(), GetChannel(), kShownInserts);
}

void Rack_InsertsOverview::GetHeights (std::vector<int>& heights)
{
    // The extra pixels hold the label and the space around it. Five slots with a label give 5 * 18
    // + 32 = 122 and 5 * 50 + 46 = 296; without a label they give 106 and 256. Both results are
    // kept because isAtSmallHeight() and isAtLargeHeight() compare the cell's height with them
    // exactly, so they must be up to date before the cell is laid out.
    smallHeight = getNumSlots() * kSmallSlot + (hasLabel() ? 32 : 16);
    largeHeight = getNumSlots() * kLargeSlot + (hasLabel() ? 46 : 6);
    heights.push_back (smallHeight);
    heights.push_back (largeHeight);
}

bool Rack_InsertsOverview::ShowInsertOperations()
{
    // A cell at neither recorded height gives all its height to one slot, so 40 pixels are enough
    // there. The small height has to be excluded by name: five small slots make a cell 122 high,
    // yet each slot is only 18.
    return isAtLargeHeight() || (getHeight() >= kLargeFrom && ! isAtSmallHeight());
}

bool Rack_InsertsOverview::InTouchMode()
{
    // Apart from the global touch setting this is the exact opposite of ShowInsertOperations(), so
    // a change to one condition has to be made in the other too.
    return Rack_Button::TouchMode() && ! isAtLargeHeight() && (getHeight() < kLargeFrom || isAtSmallHeight());
}

int Rack_InsertsOverview::GetLabelHeight()
{
    // Also switches the label's look to match the height, so calling this is more than a query. At
    // any other height the label gets no height at all.
    if (isAtLargeHeight())
    {
        label.SetButtonInfoID ("Large-Inserts-Label");
        return 33;
    }
    if (isAtSmallHeight())
    {
        label.SetButtonInfoID ("Small-Inserts-Label");
        return 16;
    }
    return 0;
}

int Rack_InsertsOverview::GetInsertHeight()
{
    // At neither recorded height a slot is as high as the whole cell, so only the first row can be
    // seen.
    return isAtLargeHeight() ? kLargeSlot : isAtSmallHeight() ? kSmallSlot : getHeight();
}

juce::String Rack_InsertsOverview::GetEffectName (int slot, juce::Font* font, int width)
{
    // The slot a plug-in is being moved from reports no name, and so everything here that tests
    // the name for emptiness treats it as empty, although the mixer still holds the plug-in. Code
    // that needs the real content during a drag must ask the mixer.
    if (slot == dragSourceSlot)
        return {};
    if (font != nullptr && width > 0)
        return GetMixer()->GetEffectNameForFont (GetChannelArea(), GetChannel(), slot, font, width);
    return GetMixer()->GetEffectName (GetChannelArea(), GetChannel(), slot, true);
}

juce::Rectangle<int> Rack_InsertsOverview::getRow (int slot)
{
    // With small slots below a label, labelHeight is 16 + 5 = 21, so slot 2 starts at 21 + 2 * 18
    // = 57. The value of labelHeight comes from the last resized().
    return { 0, labelHeight + slot * GetInsertHeight(), getWidth(), GetInsertHeight() };
}

Rack_Button& Rack_InsertsOverview::getSlotButton (int slot)
{
    // Buttons are made on demand and stay in the vector for good, so a button's index is its slot
    // number and pointers to it stay usable when the number of slots shrinks.
    while (static_cast<int> (slots.size()) <= slot)
    {
        slots.push_back (&AddOwned<Rack_Button> (*this, "", nullptr));
        slots.back()->SetButtonInfoID ("Insert-Button");
        slots.back()->SetOwner (this);
    }
    return *slots[(size_t) slot];
}

/** -1 for a component that is no slot. */
int Rack_InsertsOverview::findSlot (juce::Component* component) const
{
    const auto found = std::find (slots.begin(), slots.end(), component);
    return found != slots.end() ? static_cast<int> (found - slots.begin()) : -1;
}

//======================================================================================================================
void Rack_InsertsOverview::resized()
{
    background.setBounds (getLocalBounds().withTrimmedBottom (4));
    touchOverlay.setBounds (getLocalBounds());
    background.setVisible (hasLabel());
    label.setVisible (hasLabel());
    recordToggle.setVisible (GetChannelArea() == kAreaInput);

    // Reset first, so that the rows of a cell without a label start at the top.
    labelHeight = 0;
    if (hasLabel())
    {
        label.setBounds (0, 5, getWidth(), GetLabelHeight());
        recordToggle.setBounds (getWidth() - 24, 4, 16, 16);
        // The toggle is lit when recording comes after the effects, hence the negation. No
        // notification is sent, since showing the mixer's state must not count as a click.
        recordToggle.setToggleState (! GetMixer()->GetRecordPreEffects (GetChannelArea(), GetChannel()),
                                     juce::dontSendNotification);
        labelHeight = label.getHeight() + 5;
    }

    const int numSlots = getNumSlots();
    for (int slot = 0; slot < numSlots; ++slot)
    {
        getSlotButton (slot).setVisible (true);
        getSlotButton (slot).setBounds (getRow (slot));
    }
    // Buttons left over from a channel with more slots are hidden, not deleted.
    for (size_t slot = static_cast<size_t> (numSlots); slot < slots.size(); ++slot)
        slots[slot]->setVisible (false);

    // Comes after the slots are made and placed, because it has to bring the touch overlay in
    // front of them.
    UpdateButtonBackgrounds();
}

void Rack_InsertsOverview::UpdateButtonBackgrounds()
{
    // A single slot needs no overlay: a click on it reaches buttonClicked(), which opens the list
    // for the cell in touch mode anyway.
    touchOverlay.setVisible (InTouchMode() && getNumSlots() > 1);
    if (touchOverlay.isVisible())
        touchOverlay.toFront (false);
}

void Rack_InsertsOverview::updateChannel() { UpdateGUI(); }

void Rack_InsertsOverview::UpdateGUI()
{
    UpdateButtonBackgrounds();
    // Called directly because the channel can change while the cell keeps its size, and then
    // setBounds() alone would cause no new layout.
    resized();
    repaint();
}

void Rack_InsertsOverview::SetDragAndDropSourceInsert (int slot)
{
    // From here on GetEffectName() returns nothing for this slot, until -1 is set at the end of
    // the drag.
    dragSourceSlot = slot;
    UpdateButtonBackgrounds();
    repaint();
}

//======================================================================================================================
void Rack_InsertsOverview::PaintContent (Rack_Button* button, juce::Graphics& g, juce::Rectangle<int> area,
                                         bool isMouseOver, bool isButtonDown)
{
    // The label, the overlay and the toggle are no slots and get no content from here.
    const int slot = findSlot (button);
    if (slot < 0)
        return;

    const auto* operationIcon = getOperationIcon (slot);
    // An empty slot can only have the paste icon, which then takes the place of the plus.
    if (GetEffectName (slot).isEmpty())
        paintEmptySlot (g, *button, area, isMouseOver && ! isButtonDown, operationIcon == nullptr);
    else
    {
        const bool isIdle = GetSelection()->GetVidurevOperation() == kVidurevOperationNone;
        const bool isLarge = button->getHeight() >= kLargeFrom;
        // The icons at the lower edge appear only while no operation is armed, since an armed
        // operation takes the press for itself. In a slot 50 high they show while the mouse is in
        // the lowest 15 pixels.
        const bool showsMouseAreas =
            isIdle && isMouseOver && ! isButtonDown
            && button->getMouseXYRelative().y > button->getHeight() - kMouseAreaHeight;
        // Icons stand beside the name of a small slot; in a large one the name makes room for them.
        const int besideName = isLarge                    ? 0
                               : showsMouseAreas          ? kMouseAreaWidth
                               : operationIcon != nullptr ? kIconWidth
                                                          : 0;
        // The space is taken from both sides to keep the name centred: an area 100 wide with the
        // mouse icons leaves 64 for the name. In a large slot the name keeps its width and moves
        // up instead.
        paintPlugIn (g, *button, slot, area.reduced (besideName, 0), isLarge && showsMouseAreas);
        if (showsMouseAreas)
            PaintInsertMouseAreas (g, *button, slot, area);
        // The operation icon goes over the picture in a large slot, above the name, and into the
        // rightmost 16 pixels of a small one.
        area = isLarge ? area.withTrimmedBottom (kNameHeight) : area.removeFromRight (kIconWidth);
    }
    if (operationIcon != nullptr)
        PaintOperationIcon (g, operationIcon, area);
}

Rack_InsertInfo* Rack_InsertsOverview::getInsertInfo (const Rack_Button& button)
{
    // The result may be null, and the painting code then falls back to plain colours and fonts.
    return Rack_LookAndFeelMgr::Get()->GetInsertInfo (button.getHeight() >= kLargeFrom ? "Medium-Normal"
                                                                                       : "Small-Normal");
}

void Rack_InsertsOverview::paintPlugIn (juce::Graphics& g, Rack_Button& button, int slot,
                                        juce::Rectangle<int> area, bool nameOnTop)
{
    auto* mixer = GetMixer();
    const auto* info = getInsertInfo (button);
    const bool isOn = mixer->GetEffectPower (GetChannelArea(), GetChannel(), slot);
    const bool cannotRun = mixer->GetEffectFailure (GetChannelArea(), GetChannel(), slot).isNotEmpty();

    if (info != nullptr)
    {
        // Failure goes before power: a plug-in that can't run looks disabled even when it is also
        // switched off. One that runs gets no image on top.
        if (auto* image = cannotRun ? info->GetDisabledImg() : ! isOn ? info->GetBypassedImg() : nullptr)
            g.drawImage (*image, button.getLocalBounds().toFloat());
    }
    else if (cannotRun)
        button.SetBackgrounds (9, 1, 9, 1);
    else if (! isOn)
        button.SetBackgrounds (1, 7, 1, 7);

    // The plug-in's picture gives way to whatever else needs the middle of the slot, be it the
    // raised name or an operation icon.
    if (button.getHeight() >= kLargeFrom && ! nameOnTop && getOperationIcon (slot) == nullptr)
    {
        const float opacity =
            SlotPicture::getIconOpacity (*GetWindow(), GetChannelArea(), GetChannel(), slot);
        if (auto* icon = Rack_PlugInImages::GetImage (GetEffectName (slot), opacity))
            Rack_Images::DrawImageWithin (g, *icon, area.getX() + 4, area.getY(), area.getWidth() - 8,
                                          area.getHeight() - kNameHeight, juce::RectanglePlacement::centred);
    }

    auto* look = GetRackLookAndFeel();
    auto font = info != nullptr ? info->GetFont() : look->getFont (2, juce::Font::plain);
    g.setFont (font);
    g.setColour (info != nullptr ? info->colorOn : look->getColor (RackColor::value));
    // In an area 50 high starting at 0, the raised name sits at (50 - 30) / 2 = 10 and ends at 25,
    // clear of the icons that start at 35. Otherwise it starts 12 pixels above the lower edge.
    const int y = nameOnTop ? area.getY() + (area.getHeight() - 2 * kNameHeight) / 2 : area.getBottom() - 12;
    const int width = area.getWidth() - 2 * kNameMargin;
    // The font has to be chosen before this, because the mixer picks the form of the name by
    // measuring it against the width.
    look->drawText (g, GetEffectName (slot, &font, width), area.getX() + kNameMargin, y, width, kNameHeight,
                    juce::Justification::centred, 1);
}

void Rack_InsertsOverview::paintEmptySlot (juce::Graphics& g, Rack_Button& button, juce::Rectangle<int> area,
                                           bool isMouseOver, bool showsPlus)
{
    auto* look = GetRackLookAndFeel();
    const auto* info = getInsertInfo (button);
    if (info == nullptr)
    {
        g.setFont (look->getFont (2, juce::Font::plain));
        g.setColour (look->getColor (RackColor::value));
        return look->drawText (g, "+", area.getX(), area.getY(), area.getWidth(), area.getHeight(),
                               juce::Justification::centred, 1);
    }

    if (auto* image = info->GetEmtpyImg())
        g.drawImage (*image, button.getLocalBounds().toFloat());
    if (isMouseOver)
    {
        g.setColour (juce::Colours::white.withAlpha (0.06f));
        g.fillRoundedRectangle (button.getLocalBounds().reduced (5, 1).toFloat(), 2);
        // Images are drawn with the opacity of the current colour, so without this the plus would
        // come out at 0.06 after the hover tint.
        g.setOpacity (1.0f);
    }

    if (! showsPlus)
        return;

    if (GetChannelArea() != kAreaPreamp)
    {
        // The plus is drawn at half its pixel size, centred on the whole button and not on the
        // area.
        if (auto* plus = info->GetPlusImg())
            g.drawImage (*plus, juce::Rectangle<int> (plus->getWidth() / 2, plus->getHeight() / 2)
                                    .withCentre (button.getLocalBounds().getCentre())
                                    .toFloat());
    }
    else if (const auto* text = Rack_LookAndFeelMgr::Get()->GetFontInfo ("Silk-Screen"))
    {
        g.setFont (text->GetFont());
        g.setColour (text->colorOff);
        look->drawText (g, "TANDOR +", area.getX(), area.getY() + 1, area.getWidth(), area.getHeight(),
                        juce::Justification::centred, 1);
    }
}

/** What a click at the lower edge does: remove, choose another, switch. */
void Rack_InsertsOverview::PaintInsertMouseAreas (juce::Graphics& g, Rack_Button& button, int slot,
                                                  juce::Rectangle<int> area)
{
    const bool isOn = GetMixer()->GetEffectPower (GetChannelArea(), GetChannel(), slot);
    const bool isLarge = button.getHeight() >= kLargeFrom;
    const float third = static_cast<float> (area.getWidth()) / 3.0f;
    // Finds which third of the slot the mouse is in. With a width of 90 a third is 30, so x = 65
    // gives 2; the limits catch positions outside the area.
    const int under =
        juce::jlimit (0, 2, static_cast<int> (static_cast<float> (button.getMouseXYRelative().x) / third));

    const auto draw = [&] (const char* icon, int place, int litPlace)
    {
        const juce::Rectangle<float> where (
            static_cast<float> (area.getX()) + third * static_cast<float> (place),
            static_cast<float> (button.getHeight() - kMouseAreaHeight), third, 11.0f);
        drawIcon (g, icon, where, under == litPlace ? 1.0f : 0.7f);
    };

    // A small slot has no icon for its middle third, because clickedMouseArea() leaves that part
    // to the slot itself.
    if (isLarge)
    {
        draw (Rack_Resources::delete_icon_svg, 0, 0);
        draw (Rack_Resources::move_icon_svg, 1, 1);
    }
    else
        draw (Rack_Resources::move_icon_svg, 0, 1);
    draw (isOn ? Rack_Resources::on_icon_svg : Rack_Resources::off_icon_svg, 2, 2);
}

/** What the armed modifier would do to the slot; null for nothing. */
const char* Rack_InsertsOverview::getOperationIcon (int slot)
{
    const auto operation = GetSelection()->GetVidurevOperation();
    // Paste is answered before the test for an empty slot, because it is the one operation that
    // also makes sense there.
    if (operation == kVidurevOperationPaste)
        return canPaste() ? Rack_Resources::paste_icon_svg : nullptr;
    if (GetEffectName (slot).isEmpty())
        return nullptr;

    switch (operation)
    {
        case kVidurevOperationPower:
            // The icon tells the present state of the power, not the one a press would set.
            return GetMixer()->GetEffectPower (GetChannelArea(), GetChannel(), slot)
                       ? Rack_Resources::on_icon_svg
                       : Rack_Resources::off_icon_svg;
        case kVidurevOperationRemove:
            return Rack_Resources::delete_icon_svg;
        case kVidurevOperationCopy:
            return Rack_Resources::move_icon_svg;
        default:
            return nullptr;
    }
}

void Rack_InsertsOverview::PaintOperationIcon (juce::Graphics& g, const char* icon, juce::Rectangle<int> area)
{
    constexpr int maxHeight = 16;
    // An area 35 high, as a large slot leaves above its name, is cut to 16 around its centre.
    if (area.getHeight() > maxHeight)
        area = area.withSizeKeepingCentre (area.getWidth(), maxHeight);
    drawIcon (g, icon, area.toFloat(), 1.0f);
}

//======================================================================================================================
void Rack_InsertsOverview::showPopover (int slot, Rack_Button* outlined)
{
    // A slot of -1 stands for the whole cell, and then the background is outlined instead of a
    // button. PopoverClosed() takes either outline away again.
    Rack_InsertPopover::show (*GetWindow(), this, kAnchorRight, Rack_InsertPopover::kAssignPlugIn,
                              GetChannelArea(), GetChannel(), slot, this);
    if (outlined != nullptr)
        outlined->SetShowOutline (true);
    else
        background.SetShowOutline (true);
}

void Rack_InsertsOverview::PopoverClosed (Rack_Popover*)
{
    // Clears outlines, highlight and drop mark together, whichever was set. The drag code calls it
    // with null for the same purpose, so the argument must stay unused.
    background.SetShowOutline (false);
    label.SetShowOutline (false);
    setHighlighted (nullptr);
    setDropSlot (-1);
    for (auto* slot : slots)
        slot->SetShowOutline (false);
    repaint();
}

/** Marks where a drag would drop; null for nowhere. */
void Rack_InsertsOverview::setHighlighted (const Rack_Button* target)
{
    // Since each button is compared with the target, marking one also unmarks the one before.
    touchOverlay.SetHighlighted (target == &touchOverlay);
    for (auto* slot : slots)
        slot->SetHighlighted (target == slot);
}

void Rack_InsertsOverview::buttonClicked (juce::Button* button)
{
    // The press has already applied the operation in HandleMouseDown(), so the click that follows
    // must not open anything.
    if (GetSelection()->GetVidurevOperation() != kVidurevOperationNone)
        return;
    if (InTouchMode())
        return showPopover (-1, nullptr);
    if (button == &recordToggle)
    {
        const bool pre = GetMixer()->GetRecordPreEffects (GetChannelArea(), GetChannel());
        // Only the mixer is changed here. The toggle's look follows in resized(), which
        // RecordPreEffectsChanged() calls.
        GetMixer()->SetRecordPreEffects (GetChannelArea(), GetChannel(), ! pre);
        return;
    }

    const int slot = findSlot (button);
    if (slot < 0)
        return;
    // A full slot opens its plug-in; an empty one opens the list, with the slot outlined.
    if (GetEffectName (slot).isNotEmpty())
        GetWindow()->DisplayInsert (GetChannelArea(), GetChannel(), slot);
    else
        showPopover (slot, slots[(size_t) slot]);
}

bool Rack_InsertsOverview::HandleMouseDown (Rack_Button* button, const juce::MouseEvent&)
{
    if (InTouchMode() || button == &touchOverlay || button == &recordToggle)
        return false;

    if (button == &label)
    {
        // The label acts on the press and opens the presets for the channel, so it passes no slot.
        Rack_InsertPopover::show (*GetWindow(), &label, kAnchorRight, Rack_InsertPopover::kChannelPresets,
                                  GetChannelArea(), GetChannel(), -1, this);
        background.SetShowOutline (true);
        return true;
    }

    const int slot = findSlot (button);
    if (slot < 0 || GetSelection()->GetVidurevOperation() == kVidurevOperationNone)
        return false;

    // Every press starts with an empty record, so slots handled in an earlier sweep can be changed
    // again.
    sweep = {};
    sweep.startSlot = slot;
    // The gesture lives in the sweep, so it spans all changes from this press to the release. Its
    // callback turns the display count back on, which is switched off just below, and captures the
    // selection instead of this cell.
    sweep.undoStep = std::make_unique<StGesture> (
        *GetWindow(), *this, [selection = GetSelection()] { selection->EnableVidurevDisplayCount (true); });
    GetSelection()->EnableVidurevDisplayCount (false);
    // The slot under the press is handled at once; the drag only adds others.
    HandleVidurevOpertion (GetChannel(), slot);
    return true;
}

bool Rack_InsertsOverview::HandleMouseDrag (Rack_Button* button, const juce::MouseEvent& event)
{
    if (InTouchMode() || button == &touchOverlay || button == &recordToggle
        || GetSelection()->GetVidurevOperation() == kVidurevOperationNone)
        return false;

    // The drag stays with the button that was pressed, so the cell now under the mouse has to be
    // looked up and may belong to another strip.
    auto* cell = SectionUnderMouse<Rack_InsertsOverview> (*button, event);
    if (sweep.undoStep == nullptr || cell == nullptr || cell->GetChannelArea() != GetChannelArea())
        return true;

    if (cell != this)
    {
        // Across strips the sweep keeps to the slot where it began and applies that one slot in
        // each channel of the range.
        for (const int channel :
             StripChannels::between (*GetWindow(), GetChannelArea(), GetChannel(), cell->GetChannel()))
            HandleVidurevOpertion (channel, sweep.startSlot);
    }
    else if (const int slot = findSlot (GetComponentUnderMouse (button, event)); slot >= 0)
    {
        // The whole range is walked on each move, so a fast drag leaves no gaps: from slot 1
        // straight to slot 4 handles 1, 2, 3 and 4. Slots that were done before are skipped in
        // HandleVidurevOpertion().
        const auto [first, last] = std::minmax ({ sweep.startSlot, slot });
        for (int swept = first; swept <= last; ++swept)
            HandleVidurevOpertion (GetChannel(), swept);
    }
    return true;
}

bool Rack_InsertsOverview::HandleMouseUp (Rack_Button* button, const juce::MouseEvent& event)
{
    if (InTouchMode() || button == &touchOverlay || button == &recordToggle)
        return false;

    repaint();
    // Taking the sweep out by exchange resets it on every path, and its gesture ends with this
    // condition. A release that ends a sweep must not count as a click on the icons as well.
    if (std::exchange (sweep, {}).undoStep != nullptr
        || GetSelection()->GetVidurevOperation() != kVidurevOperationNone)
        return true;

    const int slot = findSlot (button);
    // The lowest 15 pixels of a slot 18 high are nearly all of it, which is why a small slot keeps
    // its middle third for opening the plug-in.
    return slot >= 0 && event.y >= button->getHeight() - kMouseAreaHeight
           && clickedMouseArea (*button, slot, event);
}

/** A click at the lower edge of a slot; false where it means the slot itself. */
bool Rack_InsertsOverview::clickedMouseArea (Rack_Button& button, int slot, const juce::MouseEvent& event)
{
    // Letting go outside the button does nothing here.
    if (! button.getLocalBounds().contains (event.getPosition()))
        return false;

    const int third = button.getWidth() / 3;
    const bool isLarge = button.getHeight() >= kLargeFrom;
    const bool hasPlugIn = GetEffectName (slot).isNotEmpty();

    // For a width of 100 the middle runs from 33 to 66. There, and in an empty small slot, false
    // leaves the click to its usual meaning.
    if (! isLarge && (! hasPlugIn || (event.x >= third && event.x <= 2 * third)))
        return false;

    // The right third switches the power and the left third of a large slot removes the plug-in.
    // What remains opens the list: the middle of a large slot, the left of a small one, and the
    // whole lower edge of an empty large one.
    if (hasPlugIn && event.x > 2 * third)
        togglePower (slot);
    else if (isLarge && hasPlugIn && event.x < third)
        GetMixer()->ClearEffect (GetChannelArea(), GetChannel(), slot, true);
    else
        showPopover (slot, &button);
    return true;
}

void Rack_InsertsOverview::togglePower (int slot)
{
    const bool isOn = GetMixer()->GetEffectPower (GetChannelArea(), GetChannel(), slot);
    GetMixer()->SetEffectPower (GetChannelArea(), GetChannel(), slot, ! isOn, true);
}

/** Applies the navigator's modifier, once for each slot of a sweep. */
void Rack_InsertsOverview::HandleVidurevOpertion (int channel, int slot)
{
    const auto area = GetChannelArea();
    auto* mixer = GetMixer();
    // Inserting into the set fails for a pair that is already there, so going back over a slot
    // doesn't change it twice. After a copy the rest of the sweep is ignored.
    if (sweep.hasCopied || ! sweep.handled.emplace (channel, slot).second)
        return;

    // Asks the mixer, since the channel may be another strip's and GetEffectName() knows only this
    // one.
    const bool hasPlugIn = mixer->HasEffect (area, channel, slot);
    switch (GetSelection()->GetVidurevOperation())
    {
        case kVidurevOperationPower:
            if (! hasPlugIn)
                return;
            // An empty var means undecided. If the first plug-in was on, the sweep stores false
            // and switches off all the others it meets, even those that differ from the first.
            if (sweep.power.isVoid())
                sweep.power = ! mixer->GetEffectPower (area, channel, slot);
            mixer->SetEffectPower (area, channel, slot, sweep.power, true);
            return;

        case kVidurevOperationRemove:
            mixer->ClearEffect (area, channel, slot, true);
            return;

        case kVidurevOperationCopy:
            if (! hasPlugIn)
                return;
            GetEditor()->CopyPlugIn (area, channel, slot);
            // Else the same press would paste what it has just copied.
            sweep.hasCopied = true;
            GetSelection()->SetVidurevOperation (kVidurevOperationPaste);
            GetWindow()->repaint();
            return;

        case kVidurevOperationPaste:
            if (canPaste())
                GetEditor()->PastePlugIn (area, channel, slot, channel, slot);
            return;

        default:
            return;
    }
}

//======================================================================================================================
void Rack_InsertsOverview::VidurevOperationChanged() { repaint(); }

void Rack_InsertsOverview::preferenceChanged (ERackPreference preference)
{
    // Touch mode decides whether the overlay covers the slots.
    if (preference == kRackPrefTouchMode)
        UpdateGUI();
}

void Rack_InsertsOverview::RegisterMixerCallbackMethods()
{
    // Each selector here has a handler of the same name below; a new handler needs its selector
    // added.
    for (auto selector :
         { kDeviceOnlineChanged, kInsertChanged, kPowerChanged, kStatusChanged, kInstanceChanged,
           kStereoChannelChanged, kActiveChannelChanged, kRecordPreEffectsChanged })
        RegisterMixerCallback (selector);
}

void Rack_InsertsOverview::VerifyMixerCallbacks()
{
    // A static local is initialised once, so the test runs a single time for all cells.
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_InsertsOverview::DeviceOnlineChanged (int device)
{
    UpdateButtonBackgrounds();
    repaint();
    if (auto* reporter = Rack_DataReporter::getInstance())
        reporter->UpdateLastSpans (device);
}

void Rack_InsertsOverview::InsertChanged (EChannelArea, int channel, int)
{
    // Only the channel number is compared, not the area, so an equal number in another area causes
    // a repaint too.
    if (channel != GetChannel())
        return;
    UpdateButtonBackgrounds();
    repaint();
}

void Rack_InsertsOverview::PowerChanged (EChannelArea area, int channel, int slot)
{
    InsertChanged (area, channel, slot);
}

void Rack_InsertsOverview::StatusChanged (EChannelArea area, int channel, int slot)
{
    InsertChanged (area, channel, slot);
}

void Rack_InsertsOverview::InstanceChanged (EChannelArea, int channel, int)
{
    const int device = GetMixerPaths()->GetDeviceForInput (channel);
    auto* reporter = Rack_DataReporter::getInstance();
    // Only a cell with the changed channel's number reports, and only for a device that supports
    // spanning.
    if (channel == GetChannel() && reporter != nullptr && GetMixer()->SupportsDSPSpanning (device))
        reporter->reportActiveSpans (device);
}

void Rack_InsertsOverview::StereoChannelChanged (EChannelArea, int channel)
{
    // A new layout is needed and not just a repaint, because the number of slots may differ now.
    if (channel == GetChannel())
        resized();
}

void Rack_InsertsOverview::ActiveChannelChanged (EChannelArea area, int channel)
{
    StereoChannelChanged (area, channel);
}

void Rack_InsertsOverview::RecordPreEffectsChanged (EChannelArea area, int channel)
{
    // The layout also copies the mixer's setting into the toggle.
    if (IsOwnChannel (area, channel))
        resized();
}
