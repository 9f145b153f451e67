/*
 * Moves or copies plug-ins between slots by drag and drop. The start of a drag packs the source's
 * area, channel, slot and plug-in name into a description, and the cell under the mouse reads it
 * back through GetSourceInfo(), so no pointer to the source cell travels along. While the drag
 * hovers, the target cell slides its slot buttons apart to show the result, but the mixer stays
 * unchanged. Only itemDropped() acts: it restores the layout first and then asks the editor for
 * the move. The source slot looks empty during a move, through dragSourceSlot, until
 * EndDragAndDrop() resets it.
 */
#include "client/MxClnt_Mixer.h"
#include "inserts/Rack_InsertsOverview.h"
#include "paint/Rack_LookAndFeel.h"
#include "plugins/InsertRoom.h"
#include "plugins/Rack_EditorPlugIns.h"
#include "widgets/Rack_Button.h"
#include "window/Rack_Selection.h"
#include "window/Rack_WindowManager.h"
#include "window/ZTKeys.h"

bool Rack_InsertsOverview::StartDragAndDrop (Rack_Button* button, const juce::MouseEvent& event,
                                             juce::var& description)
{
    const int slot = findSlot (button);
    // With an operation armed a drag sweeps that operation over the slots, so it can't carry a
    // plug-in as well.
    return slot >= 0 && ! InTouchMode() && GetSelection()->GetVidurevOperation() == kVidurevOperationNone
           && StartDragAndDropForInsert (event, slot, description);
}

/** With the plug-in, although its slot is empty already, and on a ground of its own: the desktop may not show what is
    behind. It is smaller than a slot, whose frame it would hide. */
juce::Image Rack_InsertsOverview::CreateDragAndDropImage (Rack_Button* button, const juce::MouseEvent& event)
{
    // GetEffectName() hides the plug-in of the source slot, so the mark is lifted while the
    // picture is painted and comes back on return.
    const juce::ScopedValueSetter<int> full (dragSourceSlot, -1);
    const auto shown = button->getLocalBounds().reduced (8, 2);
    juce::Image picture (juce::Image::ARGB, shown.getWidth(), shown.getHeight(), true);
    juce::Graphics g (picture);
    g.fillAll (GetRackLookAndFeel()->getColor (RackColor::well));
    // The offset puts the inner part of the slot at the origin: a button of 100 by 50 gives a
    // picture of 84 by 46, shifted by 8 and 2.
    g.drawImageAt (Rack_ButtonOwner::CreateDragAndDropImage (button, event), -shown.getX(), -shown.getY());
    return picture;
}

bool Rack_InsertsOverview::StartDragAndDropForInsert (const juce::MouseEvent& event, int slot,
                                                      juce::var& description)
{
    if (GetEffectName (slot).isEmpty())
        return false;

    // Copy or move is settled by the key held at the start; later changes of the key have no
    // effect.
    const bool copy = ZTKeys::hasOption (event.mods);
    // The object is reference-counted, and the var it is assigned to below keeps it alive.
    auto* object = new juce::DynamicObject();
    object->setProperty ("channelArea", GetChannelArea());
    object->setProperty ("channel", GetChannel());
    object->setProperty ("source", "insert");
    object->setProperty ("insert", slot);
    object->setProperty ("copy", copy);
    object->setProperty ("tree", GetWindowMgr()->GetTreeNumber());
    object->setProperty ("plugIn", GetMixer()->GetEffectName (GetChannelArea(), GetChannel(), slot, false));
    description = object;

    // A copied plug-in stays visible in its slot.
    if (! copy)
        SetDragAndDropSourceInsert (slot);
    return true;
}

void Rack_InsertsOverview::EndDragAndDrop (Rack_Button*)
{
    SetDragAndDropSourceInsert (-1);
    PopoverClosed (nullptr);
}

/** False when the plug-in has gone from its slot meanwhile. */
bool Rack_InsertsOverview::GetSourceInfo (const juce::var& description, DragSource& source)
{
    // The fields are filled in even when the result is false, so callers must test the result
    // before using them. The stored name is compared with the slot's present content, which
    // catches a plug-in that was replaced during the drag.
    source.area = static_cast<EChannelArea> (static_cast<int> (description["channelArea"]));
    source.channel = description["channel"];
    source.slot = description["insert"];
    source.copy = description["copy"];
    return static_cast<int> (description["tree"]) == GetWindowMgr()->GetTreeNumber()
           && GetMixer()->GetEffectName (source.area, source.channel, source.slot, false)
                  == description["plugIn"].toString();
}

/** The answer stays the same as long as the drag, or the toolkit wouldn't say when it leaves. */
bool Rack_InsertsOverview::isInterestedInDragSource (const SourceDetails& details)
{
    const auto& drag = details.description;
    return drag.isObject() && drag["source"] == "insert"
           && (static_cast<int> (drag["channelArea"]) == kAreaPreamp
               || acceptsPlugIn (drag["plugIn"].toString()));
}

/** The slot under the mouse; the label counts as the first one, and there may be none below the last. */
int Rack_InsertsOverview::getSlotAt (juce::Point<int> position)
{
    const int height = GetInsertHeight();
    // With a label height of 21 and small slots, y = 10 gives 0 and y = 57 gives 2. Callers must
    // compare the result with the number of slots; a cell without height returns that number,
    // which means no slot.
    return height > 0 ? juce::jmax (0, (position.y - labelHeight) / height) : getNumSlots();
}

void Rack_InsertsOverview::itemDragEnter (const SourceDetails& details)
{
    itemDragMove (details);
    repaint();
}

void Rack_InsertsOverview::itemDragMove (const SourceDetails& details)
{
    if (InTouchMode())
        return setHighlighted (&touchOverlay);

    const int slot = getSlotAt (details.localPosition);
    DragSource source;
    // The slot is tested first, so source is filled only when there is a slot to drop on.
    const bool canDrop = slot < getNumSlots() && GetSourceInfo (details.description, source);
    setDropSlot (canDrop ? slot : -1);
    if (! canDrop)
    {
        NotGoingToDropOnInsert();
        return setHighlighted (nullptr);
    }

    GoingToDropOnInsert (source, slot);
    setHighlighted (slots[(size_t) slot]);
}

void Rack_InsertsOverview::setDropSlot (int slot)
{
    // Drag moves come in quick succession, so only a real change repaints.
    if (std::exchange (dropSlot, slot) != slot)
        repaint();
}

/** Frames where the plug-in comes from, faintly, and where it would go. */
void Rack_InsertsOverview::paintOverChildren (juce::Graphics& g)
{
    for (const auto& [slot, opacity] : { std::pair (dragSourceSlot, 0.4f), std::pair (dropSlot, 1.0f) })
        if (juce::isPositiveAndBelow (slot, getNumSlots()))
        {
            const juce::Graphics::ScopedSaveState state (g);
            // The frame is placed by the row and not by the button, which may be sliding just now.
            g.setOrigin (getRow (slot).getPosition());
            // The layer fades the finished outline as a whole.
            g.beginTransparencyLayer (opacity);
            slots[(size_t) slot]->PaintOutline (g, {});
            g.endTransparencyLayer();
        }
}

void Rack_InsertsOverview::itemDragExit (const SourceDetails&)
{
    PopoverClosed (nullptr);
    NotGoingToDropOnInsert();
}

void Rack_InsertsOverview::itemDropped (const SourceDetails& details)
{
    DragSource source;
    const int target = getSlotAt (details.localPosition);
    const bool isValid = GetSourceInfo (details.description, source) && target < getNumSlots();

    // Running animations have to stop before resized(), or they would carry the buttons away from
    // their rows again.
    for (auto* slot : slots)
        GetAnimator()->cancelAnimation (slot, false);
    PopoverClosed (nullptr);
    resized();

    // Dropping a plug-in on its own slot does nothing, not even as a copy.
    if (isValid && ! (IsOwnChannel (source.area, source.channel) && source.slot == target))
        GetEditor()->MoveInsert (source.area, source.channel, source.slot, GetChannelArea(), GetChannel(),
                                 target, source.copy);
}

//======================================================================================================================
/** Slides the slots apart, as the plug-ins will be after the drop. */
void Rack_InsertsOverview::GoingToDropOnInsert (const DragSource& source, int target)
{
    const bool isWithinChannel = IsOwnChannel (source.area, source.channel);
    // A move within the channel frees its source slot, so that slot counts as empty when room is
    // sought. Moving from slot 3 to slot 1 can thus use slot 3; a copy leaves it occupied.
    const int emptied = isWithinChannel && ! source.copy ? source.slot : -1;
    if (isWithinChannel && target == source.slot)
        return NotGoingToDropOnInsert();

    const int numSlots = getNumSlots();
    const auto room = InsertRoom::find (
        target, numSlots,
        [&] (int slot)
        { return slot == emptied || ! GetMixer()->HasEffect (GetChannelArea(), GetChannel(), slot); });
    if (! room.isNeeded())
        return NotGoingToDropOnInsert();

    for (int slot = 0; slot < numSlots; ++slot)
        if (slot != emptied)
            SetAnimatedBounds (*slots[(size_t) slot], getRow (room.movedTo (slot)),
                               room.movedTo (slot) != slot);
}

void Rack_InsertsOverview::NotGoingToDropOnInsert()
{
    for (int slot = 0; slot < getNumSlots(); ++slot)
        SetAnimatedBounds (*slots[(size_t) slot], getRow (slot), true);
}

void Rack_InsertsOverview::SetAnimatedBounds (Rack_Button& button, juce::Rectangle<int> bounds, bool toFront)
{
    auto* animator = GetAnimator();
    // The destination is compared, not the present position, so repeated drag moves don't restart
    // a slide that is already on its way there.
    if (animator->getComponentDestination (&button) == bounds)
        return;

    // Stopped without jumping to its end, so the next slide of 100 milliseconds starts from where
    // the button is now.
    animator->cancelAnimation (&button, false);
    if (toFront)
        button.toFront (false);
    animator->animateComponent (&button, bounds, 1.0f, 100, false, 0.0, 0.0);
}
