/*
 * Puts a plug-in on an insert, or presets on an insert or a whole channel, from lists that slide
 * sideways in one popover. The fields level and slot steer it: SetInsert hands the slot to the
 * parts, SetLevel picks the pair of columns, and UpdateGUI renews header and layout from both.
 * Choices in the lists come in through selectedRowsChanged, the choice of a slot through
 * InsertSelectionChanged, and keys through keyPressed and listKeyPressed. Mixer callbacks either
 * refresh the popover or close it, when its channel may no longer be the one it was opened for.
 */
#include "inserts/Rack_InsertPopover.h"

#include "client/MxClnt_Mixer.h"
#include "inserts/Rack_InsertSelection.h"
#include "inserts/Rack_PreampSection.h"
#include "look/ZTReadingOrder.h"
#include "plugins/Rack_CategoryListBox.h"
#include "plugins/Rack_PlugInListBox.h"
#include "plugins/Rack_PlugInOperationsView.h"
#include "settings/Rack_PresetListBox.h"
#include "settings/Rack_PresetOperationsView.h"
#include "widgets/Rack_CalloutBoxHeader.h"
#include "window/AddOwned.h"
#include "window/Rack_Window.h"
#include "window/ZTKeys.h"

namespace
{
// A level is also the number of columns by which the strip is moved to the left, so these values
// depend on the order of the columns in layOutColumns.
constexpr int kPlugInLevel = 1, kPresetLevel = 3;
// The header's height is also the footer's, and the width of the square kept free at either end of
// the header.
constexpr int kHeaderHeight = 40, kTitleHeight = 25;
constexpr int kSlideMs = 180;
} // namespace

/** The right and lower edge, by which the user can make the popover larger. */
class Rack_InsertPopover::Border : private juce::ComponentBoundsConstrainer,
                                   public juce::ResizableBorderComponent,
                                   public juce::ChangeBroadcaster
{
public:
    // The border is its own constrainer. That base comes first in the list, so it is constructed
    // before the resizer gets the pointer to it.
    explicit Border (Rack_InsertPopover& popover) : ResizableBorderComponent (&popover, this)
    {
        // Top and left have no thickness, so only the right and lower edge can be dragged.
        setBorderThickness ({ 0, 0, 5, 5 });
    }

    void setLeastSize (juce::Point<int> size) { setMinimumSize (size.x, size.y); }

    void mouseUp (const juce::MouseEvent& event) override
    {
        // The base ends the drag first; the change message is asynchronous, so the popover hears
        // of it after this handler has returned.
        ResizableBorderComponent::mouseUp (event);
        sendChangeMessage();
    }
};

Rack_InsertPopover* Rack_InsertPopover::show (Rack_Window& window, juce::Component* anchor, EAnchor side,
                                              EMode mode, EChannelArea area, int channel, int slot,
                                              Rack_PopoverListener* listener)
{
    // Looks for the first empty slot: with slots 0 and 1 taken, the loop stops at 2. When all are
    // taken it ends at numSlots, which is no slot, and 0 is used instead. A preamp gets slot 0 in
    // any case.
    if (mode == kAssignPlugIn && slot < 0)
    {
        auto* mixer = window.GetMixer();
        const int numSlots = mixer->GetNumInserts (area, channel, kShownInserts);
        for (slot = 0; slot < numSlots && mixer->HasEffect (area, channel, slot);)
            ++slot;
        if (slot == numSlots || area == kAreaPreamp)
            slot = 0;
    }

    auto* popover = new Rack_InsertPopover (window, mode, area, channel, slot, listener);
    popover->_show (anchor, side);
    return popover;
}

// The members are built in the order of their declaration: viewport before strip, and strip before
// the columns that are added to it. Area, channel and slot come earlier still, as the lists are
// given them.
Rack_InsertPopover::Rack_InsertPopover (Rack_Window& window, EMode mode, EChannelArea a, int c, int s,
                                        Rack_PopoverListener* listener)
    : Rack_Popover (window, listener), Rack_MixerListener (window), area (a), channel (c), slot (s),
      header (AddOwned<Rack_CalloutBoxHeader> (*this, "")),
      horizontalDivider (AddOwned<Rack_Background> (*this, "Horizontal-Divider")),
      footer (AddOwned<Rack_CalloutBoxHeader> (*this, "")), back (AddOwned<Rack_Button> (*this, "", nullptr)),
      viewport (AddOwned<juce::Component> (*this)), strip (AddOwned<juce::Component> (viewport)),
      categories (AddOwned<Rack_CategoryListBox> (strip, window, *this, area)),
      plugIns (AddOwned<Rack_PlugInListBox> (strip, window, *this, area, channel, slot)),
      presets (AddOwned<Rack_PresetListBox> (strip, window, *this, area, channel, slot)),
      subPresets (AddOwned<Rack_SubPresetListBox> (strip, window, *this, area, channel, slot)),
      titles{ &AddOwned<Rack_StaticText> (strip, "CATEGORY"), &AddOwned<Rack_StaticText> (strip, "PLUG-INS"),
              &AddOwned<Rack_StaticText> (strip, "PRESET"),
              &AddOwned<Rack_StaticText> (strip, "SUB-FOLDER") },
      verticalDividers{ &AddOwned<Rack_Background> (strip, "Vertical-Divider"),
                        &AddOwned<Rack_Background> (strip, "Vertical-Divider") },
      plugInOperations (AddOwned<Rack_PlugInOperationsView> (*this, window, area, channel, slot)),
      presetOperations (AddOwned<Rack_PresetOperationsView> (*this, window, area, channel, slot)),
      border (std::make_unique<Border> (*this))
{
    // Just one of the two sections is made, and the other pointer stays null. Code that finds no
    // preampSection may therefore use insertSelection.
    if (area == kAreaPreamp)
        preampSection = &AddOwned<Rack_PreampSection> (strip, window, *this, channel, slot);
    else
        insertSelection = &AddOwned<Rack_InsertSelection> (strip, window, *this, area, channel, slot);

    header.SetButtonInfoID ("Blank");
    footer.SetButtonInfoID ("Blank");
    back.SetButtonInfoID ("Popover-Left");
    back.SetOwner (this);
    AddCloseButton();
    for (auto* title : titles)
        title->SetFontInfoID ("Popover-List-Header");
    addAndMakeVisible (*border);
    border->addChangeListener (this);

    // After a preset was moved, both lists have to follow it: the preset list lights its new
    // place, and the folder list shows what that folder holds.
    presetOperations.onMoved = [this] (const juce::String& folder, const juce::String& preset)
    {
        presets.Select (folder, preset);
        subPresets.SetFolder (folder);
    };

    // The category comes from the plug-in list and goes back to it by way of the category list, so
    // that both start with the same one.
    categories.SetCategory (plugIns.GetValidatePlugInCategory());
    plugIns.SetCategory (categories.GetCategory());
    lastPlugIn = GetMixer()->GetEffectName (area, channel, slot, false);

    InitializeLevel (mode);
    UpdateGUI();
}

Rack_InsertPopover::~Rack_InsertPopover()
{
    // Their owner has them still; the columns go before what they tell.
    strip.deleteAllChildren();
    // The strip is a child of the viewport, so its columns have to be deleted before this line
    // deletes the strip itself.
    viewport.deleteAllChildren();
}

//======================================================================================================================
juce::Point<int> Rack_InsertPopover::getStandardSize() const
{
    // This is also the least size the border allows, so the user can only make the popover larger
    // than it.
    return { 488, area == kAreaPreamp ? 425 : 585 };
}

void Rack_InsertPopover::InitializeLevel (EMode mode)
{
    opensOnAssign = mode == kAssignPlugIn;
    // Presets of the whole channel belong to no slot, which -1 stands for in all parts.
    if (mode == kChannelPresets)
        SetInsert (-1);
    level = mode == kChannelPresets || mode == kPlugInPresets ? kPresetLevel : kPlugInLevel;

    setSize (getStandardSize().x, getStandardSize().y);
    // Level and slot must be settled by now, because getFocusedList chooses by both.
    rememberedList = &getFocusedList();
    focusTarget = rememberedList.getComponent();
}

void Rack_InsertPopover::SetLevel (int newLevel)
{
    // Has to be read before the level changes: coming from the presets the focus returns to the
    // plug-ins, otherwise it goes to the categories.
    const bool comesFromPresets = level >= kPresetLevel;
    // Level 0 would move the strip to its start and bring the first column into view, so SetLevel
    // (0) ends at level 1.
    level = juce::jmax (kPlugInLevel, newLevel);
    // A change of level ends editing; otherwise the switches would go on removing plug-ins.
    if (insertSelection != nullptr)
        insertSelection->SetEditing (false);
    if (preampSection != nullptr)
        preampSection->SetEditing (false);

    UpdateGUI();
    // The standard size comes back only as long as the user hasn't used the border.
    if (! wasResizedByUser)
        SetPopupSize (getStandardSize().x, getStandardSize().y);

    if (level >= kPresetLevel)
        giveFocus (presets);
    else if (comesFromPresets)
        giveFocus (plugIns);
    else
        giveFocus (categories);
}

// With slot -1 there is no insert whose plug-ins could be shown, so the channel's presets have no
// way back. The back button, its visibility and the left key all ask here.
bool Rack_InsertPopover::CanGoBack() const { return slot >= 0 && level > kPlugInLevel; }

void Rack_InsertPopover::GoBack()
{
    // An operation begun in the preset footer is cancelled as well, since level 1 hides that
    // footer.
    SetLevel (kPlugInLevel);
    presetOperations.CancelOperation();
}

void Rack_InsertPopover::SetInsert (int newSlot)
{
    slot = newSlot;
    if (insertSelection != nullptr)
        insertSelection->SetInsert (slot);
    if (preampSection != nullptr)
        preampSection->SetInsert (slot);
    plugIns.SetInsert (slot);
    presets.SetInsert (slot);
    subPresets.SetInsert (slot);
    plugInOperations.SetInsert (slot);
    presetOperations.SetInsert (slot);
    // Without this, plugInChosen would compare the next choice with the plug-in of the slot
    // before.
    lastPlugIn = GetMixer()->GetEffectName (area, channel, slot, false);
}

bool Rack_InsertPopover::Editing() const
{
    return preampSection != nullptr ? preampSection->IsEditing() : insertSelection->IsEditing();
}

//======================================================================================================================
void Rack_InsertPopover::UpdateGUI()
{
    Rack_Popover::UpdateGUI();
    UpdateHeader();
    ResizedPopover (true);
}

void Rack_InsertPopover::UpdateHeader()
{
    // A preamp shows the name of its input channel. For a channel "Vox" the title becomes "Vox,
    // Insert 3" for slot 2, "Vox, Insert 3: Presets" on the preset level, and "Vox: Channel
    // Presets" for slot -1.
    auto text = ZTReadingOrder::isolate (
        GetMixer()->GetChannelName (area == kAreaPreamp ? kAreaInput : area, channel));
    if (area == kAreaPreamp)
        text << " TANDOR";
    else if (slot >= 0)
        text << ", Insert " << slot + 1;
    if (level >= kPresetLevel)
        text << ":" << (slot < 0 ? " Channel" : "") << " Presets";
    header.SetButtonText (text);
}

void Rack_InsertPopover::resized()
{
    Rack_Popover::resized();
    ResizedPopover (false);
}

void Rack_InsertPopover::ResizedPopover (bool animate)
{
    // An odd width is rounded up, so that both columns in view are equally wide: 489 counts as 490
    // and gives columns of 239.
    const int width = getWidth() + getWidth() % 2, height = getHeight();
    border->setLeastSize (getStandardSize());
    border->setBounds (getLocalBounds());

    header.setBounds (kHeaderHeight, 0, width - 2 * kHeaderHeight, kHeaderHeight);
    horizontalDivider.setBounds (0, kHeaderHeight - 1, width, 2);
    back.setBounds (0, 0, kHeaderHeight, kHeaderHeight);
    back.setVisible (CanGoBack());
    footer.setBounds (0, height - kHeaderHeight, width, kHeaderHeight);
    // Both views lie on the footer in the same place, and the level decides which one is visible.
    plugInOperations.setBounds (footer.getBounds());
    plugInOperations.setVisible (level < kPresetLevel);
    presetOperations.setBounds (footer.getBounds());
    presetOperations.setVisible (level >= kPresetLevel);
    viewport.setBounds (4, kHeaderHeight, width - 8, height - 2 * kHeaderHeight);

    // At the standard width of 488 the viewport is 480 wide and a column 238. Level 1 puts the
    // strip at -238, which shows the categories from 2 to 240 and the plug-ins from 242 to 480.
    // Level 3 puts it at -714, with the presets from 6 to 244 and the folder from 246 to 480.
    const int column = width / 2 - 6;
    const juce::Rectangle<int> shown (-level * column, 0, 5 * column + 4, viewport.getHeight());
    layOutColumns (column, viewport.getHeight());

    // The strip slides only when it can be seen. While the border is dragged it has to follow the
    // mouse at once.
    if (animate && isVisible() && isShowing() && ! border->isMouseButtonDown())
        GetAnimator()->animateComponent (&strip, shown, 1.0f, kSlideMs, false, 0.0, 0.0);
    else
    {
        // A slide still under way would overwrite the new bounds, so it is stopped where it is.
        GetAnimator()->cancelAnimation (&strip, false);
        strip.setBounds (shown);
    }
}

void Rack_InsertPopover::layOutColumns (int width, int height)
{
    const int listHeight = height - kTitleHeight;
    for (auto* first : std::initializer_list<juce::Component*>{ insertSelection, preampSection })
        if (first != nullptr)
            first->setBounds (0, 0, width, listHeight);

    const Lists lists{ &categories, &plugIns, &presets, &subPresets };
    for (size_t i = 0; i < lists.size(); ++i)
    {
        // Column 0 belongs to the slots, so the lists begin at 1. The 2 added to the width leaves
        // room for a divider.
        const int number = static_cast<int> (i) + 1, x = number * (width + 2);
        const bool isBesidePresets = lists[i] == &plugIns && level >= kPresetLevel; // its edge would peep in
        // With columns of 238, level 3 has the plug-ins begin at -234 in the viewport: at full
        // width their last 4 pixels would show. The last column loses 4 to end at the viewport's
        // edge.
        const int itsWidth = lists[i] == &subPresets || isBesidePresets ? width - 4 : width;
        titles[i]->setBounds (x, 0, itsWidth, kTitleHeight);
        lists[i]->setBounds (x, kTitleHeight, itsWidth, listHeight);
    }
    verticalDividers[0]->setBounds (categories.getRight(), 0, 2, height);
    verticalDividers[1]->setBounds (presets.getRight(), 0, 2, height);
}

//======================================================================================================================
Rack_ListBox& Rack_InsertPopover::getFocusedList()
{
    if (level >= kPresetLevel)
        return presets;
    // A slot that has a plug-in starts in the plug-in list, an empty one with the categories. Slot
    // -1 is ruled out before the mixer is asked.
    if (slot >= 0 && GetMixer()->HasEffect (area, channel, slot))
        return plugIns;
    return categories;
}

void Rack_InsertPopover::giveFocus (Rack_ListBox& list)
{
    // The list is remembered even while the popover isn't on screen; only a component that is
    // showing can take the focus.
    rememberedList = &list;
    if (isShowing())
        Rack_KeyboardFocus::GrabFocus (&list);
}

void Rack_InsertPopover::changeListenerCallback (juce::ChangeBroadcaster*)
{
    wasResizedByUser = true;
    // Dragging the border may have taken the focus from the list, so it is given back.
    if (rememberedList != nullptr)
        giveFocus (*rememberedList);
}

void Rack_InsertPopover::InsertSelectionChanged()
{
    const bool wantsChannel = insertSelection != nullptr && insertSelection->IsShowingChannelPresets();
    // Slot before level: SetLevel renews the header and the back button, and both depend on the
    // slot.
    SetInsert (wantsChannel               ? -1
               : preampSection != nullptr ? preampSection->GetInsert()
                                          : insertSelection->GetInsert());
    SetLevel (wantsChannel ? kPresetLevel : kPlugInLevel);
    // SetLevel knows nothing of the slot's content; this moves the focus to the plug-ins when the
    // slot has one.
    giveFocus (getFocusedList());
}

void Rack_InsertPopover::selectedRowsChanged (Rack_ListBox* list, bool)
{
    // plugInChosen may close the popover, so nothing of it may be touched afterwards until this
    // pointer has been asked.
    const SafePointer<Rack_InsertPopover> alive (this);
    if (list == &categories)
        plugIns.SetCategory (categories.GetCategory());
    else if (list == &plugIns)
        plugInChosen();
    else if (list == &presets)
    {
        // The folder list must have the new folder first, because tellPresetOperations reads the
        // preset lit in it.
        subPresets.SetFolder (presets.GetSelectedFolder());
        tellPresetOperations();
    }
    else
        tellPresetOperations();

    if (alive != nullptr)
        UpdateGUI();
}

/** They mean the preset that is lit; a folder only when none is lit in it. */
void Rack_InsertPopover::tellPresetOperations()
{
    const auto& folder = presets.GetSelectedFolder();
    presetOperations.SetPresetInfo (folder, folder.isEmpty() ? presets.GetSelectedPreset()
                                                             : subPresets.GetSubPreset());
}

/** The list has put it on the insert already. */
void Rack_InsertPopover::plugInChosen()
{
    const auto plugIn = GetMixer()->GetEffectName (area, channel, slot, false);
    // With an EQ on the insert, choosing that EQ again changes nothing in the mixer and opens its
    // presets. Another plug-in gets past this point and becomes the new lastPlugIn.
    if (plugIn == lastPlugIn)
    {
        if (plugIn.isNotEmpty())
            SetLevel (kPresetLevel);
        return;
    }
    lastPlugIn = plugIn;
    if (opensOnAssign && plugIn.isNotEmpty())
    {
        ClosePopover();
        GetWindow()->DisplayInsert (area, channel, slot);
    }
}

void Rack_InsertPopover::buttonClicked (juce::Button* button)
{
    if (button != &back)
        Rack_Popover::buttonClicked (button);
    else if (CanGoBack())
        GoBack();
}

//======================================================================================================================
bool Rack_InsertPopover::keyPressed (const juce::KeyPress& key)
{
    if (! ZTKeys::isNone (key.getModifiers()))
        return Rack_Popover::keyPressed (key);

    const bool isUp = key.isKeyCode (juce::KeyPress::upKey), isDown = key.isKeyCode (juce::KeyPress::downKey);
    // The right key is reported as handled though nothing happens; other keys are left to the
    // caller.
    if (! isUp && ! isDown)
        return key.isKeyCode (juce::KeyPress::rightKey);

    // The channel as a whole comes after its last slot, and before its first.
    const int numSlots = GetMixer()->GetNumInserts (area, channel, kShownInserts);
    const int last = juce::jmax (0, numSlots - 1);
    // With 8 slots, up from 0 gives -1 and up again gives 7, while down from 7 gives -1. Without
    // slots, last is 0 and next stays within -1 and 0.
    int next = slot + (isUp ? -1 : 1);
    if (next < -1)
        next = numSlots - 1;
    else if (next > last)
        next = -1;

    if (next < 0 && insertSelection != nullptr)
        insertSelection->SetShowingChannelPresets (true);
    SetInsert (next);
    UpdateGUI();
    return true;
}

bool Rack_InsertPopover::listKeyPressed (Rack_ListBox* list, const juce::KeyPress& key)
{
    if (! ZTKeys::isNone (key.getModifiers()))
        return false;

    if (key.isKeyCode (juce::KeyPress::returnKey) || key.isKeyCode (juce::KeyPress::escapeKey))
    {
        // A change message from the border that is still under way then finds no list to give the
        // focus to.
        rememberedList = nullptr;
        ClosePopover();
        return false;
    }

    const bool isLeft = key.isKeyCode (juce::KeyPress::leftKey),
               isRight = key.isKeyCode (juce::KeyPress::rightKey);
    if (! isLeft && ! isRight)
        return false;

    if (list == &categories)
    {
        // Left has nowhere to go from the first list in view, but still counts as handled.
        if (isRight)
            giveFocus (plugIns);
    }
    else if (list == &plugIns)
    {
        if (isLeft)
            giveFocus (categories);
        else if (GetMixer()->HasEffect (area, channel, slot))
            SetLevel (kPresetLevel);
    }
    else if (list == &presets)
    {
        // The focus goes over without giveFocus, so the preset list stays the remembered one.
        if (isRight)
            Rack_KeyboardFocus::GrabFocus (&subPresets);
        else if (CanGoBack())
            GoBack();
    }
    else
    {
        if (isRight)
            return false;
        giveFocus (presets);
    }
    return true;
}

void Rack_InsertPopover::RegisterMixerCallbackMethods()
{
    // Each selector belongs to one of the callbacks overridden here, so a new callback needs its
    // entry too.
    for (const auto selector : { kInsertChanged, kActiveChannelChanged, kDeviceListChanged,
                                 kEffectPresetChanged, kPlugInPresetsChanged })
        RegisterMixerCallback (selector);
}

/** Somebody else may have made it the hidden half of a pair, where nobody would find a plug-in again. */
void Rack_InsertPopover::ActiveChannelChanged (EChannelArea changedArea, int changedChannel)
{
    if (changedArea == area && changedChannel == channel)
        ClosePopover();
}

/** The channel's number may be another one's now. */
void Rack_InsertPopover::DeviceListChanged() { ClosePopover(); }

/** Another preset may be lit in a folder, once the lists have heard of it too. */
void Rack_InsertPopover::PlugInPresetsChanged (juce::String)
{
    // The call waits until the current message is done, and the popover may be gone by then, hence
    // the SafePointer.
    juce::MessageManager::callAsync (
        [alive = SafePointer<Rack_InsertPopover> (this)]
        {
            if (alive != nullptr && alive->subPresets.GetSubPreset().isNotEmpty())
                alive->tellPresetOperations();
        });
}

// Channel and slot are ignored: any change of a preset only leads to reading the lists again.
void Rack_InsertPopover::EffectPresetChanged (EChannelArea, int, int) { PlugInPresetsChanged ({}); }

void Rack_InsertPopover::VerifyMixerCallbacks()
{
    // Being static, this runs the test once, however many popovers are made.
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_InsertPopover::InsertChanged (EChannelArea changedArea, int changedChannel, int)
{
    if (changedArea == area && changedChannel == channel)
        UpdateGUI();
}
