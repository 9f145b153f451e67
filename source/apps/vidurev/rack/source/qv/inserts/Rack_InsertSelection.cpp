/*
 * Shows a channel's inserts as rows, with buttons below for recording, the channel strip and the
 * channel's presets. Clicks on buttons arrive in buttonClicked and go on to the mixer, whose
 * callbacks bring the result back through UpdateGUI. A choice runs through RevealInsert, which
 * tells the owner; the owner answers through SetInsert, which tells nobody. The row views take
 * care of dragging and of clicks on the row itself, and ask the column which slot is selected.
 */
#include "inserts/Rack_InsertSelection.h"

#include "client/MxClnt_Mixer.h"
#include "inserts/SlotPicture.h"
#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeel.h"
#include "plugins/Rack_EditorPlugIns.h"
#include "window/Rack_Window.h"
#include "window/ZTKeys.h"

namespace
{
// The three buttons below the rows have to fill the same width: 40 + 100 + 100 = 240.
constexpr int kWidth = 240, kRowHeight = 40;
}

Rack_InsertSelection::Rack_InsertSelection (Rack_Window& window, Rack_InsertSelectionOwner& ownerToTell,
                                            EChannelArea a, int c, int slot)
    : Rack_Refs (window), Rack_MixerListener (window), owner (ownerToTell), area (a), channel (c),
      selected (slot)
{
    addAndMakeVisible (container);
    record.SetBackgrounds (8, 0, 8, 0);
    for (auto* button : { &record, &channelStrip, &presets })
    {
        button->SetOwner (this);
        addAndMakeVisible (button);
    }

    // The number of rows is settled here once; later updates only change what the rows show.
    rows.resize ((size_t) GetMixer()->GetNumInserts (area, channel, kShownInserts));
    for (size_t i = 0; i < rows.size(); ++i)
    {
        auto& row = rows[i];
        row.view = std::make_unique<Rack_InsertSelectionView> (*this, area, channel, static_cast<int> (i));
        row.power = std::make_unique<Rack_TextButton> ("", nullptr);
        row.reveal = std::make_unique<Rack_TextButton> (">", nullptr);
        row.power->SetBackgrounds (-1, -1, -1, -1);
        for (auto* button : { row.power.get(), row.reveal.get() })
        {
            button->SetOwner (this);
            // The row's view is the parent of both buttons but doesn't own them; Row does.
            row.view->addAndMakeVisible (button);
        }
        container.addAndMakeVisible (*row.view);
    }
    UpdateGUI();
}

// Defined here, where the row view is a complete type, as the unique_ptr in Row needs for deleting
// it.
Rack_InsertSelection::~Rack_InsertSelection() = default;

void Rack_InsertSelection::SetInsert (int slot)
{
    // The owner isn't told, because it calls this itself while it handles InsertSelectionChanged;
    // telling it would start that again.
    selected = slot;
    UpdateGUI();
}

void Rack_InsertSelection::SetEditing (bool shouldEdit)
{
    editing = shouldEdit;
    UpdateGUI();
}

void Rack_InsertSelection::SetShowingChannelPresets (bool show)
{
    showingChannelPresets = show;
    UpdateGUI();
}

void Rack_InsertSelection::RevealInsert (int slot)
{
    selected = slot;
    // Only a real slot ends the display of channel presets. With -1 the flag stays as the caller
    // has set it.
    if (slot >= 0)
        showingChannelPresets = false;
    UpdateGUI();
    owner.InsertSelectionChanged();
}

void Rack_InsertSelection::TogglePower (int slot)
{
    // An empty slot has nothing to switch, so the click is ignored.
    if (GetMixer()->HasEffect (area, channel, slot))
        GetMixer()->SetEffectPower (area, channel, slot, ! GetMixer()->GetEffectPower (area, channel, slot),
                                    true);
}

//======================================================================================================================
void Rack_InsertSelection::UpdateGUI()
{
    for (int slot = 0; slot < static_cast<int> (rows.size()); ++slot)
        updateRow (slot);
    channelStrip.setToggleState (showingChannelPresets, juce::dontSendNotification);
    presets.setToggleState (showingChannelPresets, juce::dontSendNotification);
    record.setToggleState (GetMixer()->GetRecordPreEffects (area, channel), juce::dontSendNotification);
    repaint();
}

void Rack_InsertSelection::updateRow (int slot)
{
    auto& row = rows[(size_t) slot];
    // An empty slot keeps the null icon and so shows no switch. Otherwise editing comes first: it
    // shows the delete icon whether the plug-in is on or off.
    juce::Drawable* icon = nullptr;
    if (GetMixer()->HasEffect (area, channel, slot))
        icon = Rack_Images::getDrawable (editing ? Rack_Resources::delete_icon_svg
                                         : GetMixer()->GetEffectPower (area, channel, slot)
                                             ? Rack_Resources::on_icon_svg
                                             : Rack_Resources::off_icon_svg);
    row.power->SetDrawables (icon, icon, 8);
    row.power->setToggleState (slot == selected, juce::dontSendNotification);
    row.reveal->setToggleState (slot == selected, juce::dontSendNotification);
}

void Rack_InsertSelection::resized()
{
    // Eight rows end at y = 320, where the buttons follow. The rows also call this after a drag,
    // to be put back in their places by slot.
    int y = 0;
    for (auto& row : rows)
    {
        row.view->setBounds (0, y, kWidth, kRowHeight);
        row.power->setBounds (0, 0, 40, 40);
        row.reveal->setBounds (kWidth - 40, 0, 40, 40);
        y += kRowHeight;
    }
    container.setBounds (0, 0, kWidth, y);
    record.setBounds (0, y, 40, 40);
    channelStrip.setBounds (40, y, 100, 40);
    presets.setBounds (140, y, 100, 40);
}

void Rack_InsertSelection::paint (juce::Graphics& g) { g.fillAll (GetRackLookAndFeel()->getColor (43)); }

bool Rack_InsertSelection::keyPressed (const juce::KeyPress& key)
{
    // A focused row passes keys it doesn't use to this parent, so the right key works from the
    // rows too.
    if (! ZTKeys::isNone (key.getModifiers()) || ! key.isKeyCode (juce::KeyPress::rightKey))
        return false;
    RevealInsert (selected);
    return true;
}

void Rack_InsertSelection::buttonClicked (juce::Button* button)
{
    auto* mixer = GetMixer();
    if (button == &channelStrip)
        GetWindow()->DisplayInsert (area, channel, -1);
    else if (button == &record)
        mixer->SetRecordPreEffects (area, channel, ! mixer->GetRecordPreEffects (area, channel));
    else if (button == &presets)
    {
        // The flag must be set before RevealInsert, since the owner reads it to tell the channel's
        // presets from a slot.
        showingChannelPresets = true;
        RevealInsert (-1);
    }

    for (int slot = 0; slot < static_cast<int> (rows.size()); ++slot)
    {
        if (button == rows[(size_t) slot].reveal.get())
            return RevealInsert (slot);
        if (button != rows[(size_t) slot].power.get())
            continue;
        // Nothing is redrawn here; the new icon comes with InsertChanged or PowerChanged.
        if (editing)
            mixer->ClearEffect (area, channel, slot, true);
        else
            TogglePower (slot);
    }
}

void Rack_InsertSelection::RegisterMixerCallbackMethods()
{
    // The switch's icon depends on the first two, the record button on the third.
    for (auto selector : { kInsertChanged, kPowerChanged, kRecordPreEffectsChanged })
        RegisterMixerCallback (selector);
}

void Rack_InsertSelection::VerifyMixerCallbacks()
{
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_InsertSelection::InsertChanged (EChannelArea changedArea, int changedChannel, int)
{
    // Any slot of this channel renews all rows, so the slot number isn't needed. That is why
    // RecordPreEffectsChanged can pass 0.
    if (changedArea == area && changedChannel == channel)
        UpdateGUI();
}

void Rack_InsertSelection::PowerChanged (EChannelArea changedArea, int changedChannel, int slot)
{
    InsertChanged (changedArea, changedChannel, slot);
}

void Rack_InsertSelection::RecordPreEffectsChanged (EChannelArea changedArea, int changedChannel)
{
    InsertChanged (changedArea, changedChannel, 0);
}

//======================================================================================================================
Rack_InsertSelectionView::Rack_InsertSelectionView (Rack_InsertSelection& c, EChannelArea a, int ch, int slot)
    : Rack_OrderedView (*c.GetWindow(), slot), column (c), area (a), channel (ch)
{
    setWantsKeyboardFocus (true);
}

bool Rack_InsertSelectionView::isSelected() { return column.GetInsert() == orderIndex; }

void Rack_InsertSelectionView::moveOrder (int newIndex)
{
    // The selection moves along with the plug-in: dragging slot 1 to 3 leaves 3 selected.
    column.GetEditor()->ShuffleInserts (area, channel, orderIndex, newIndex);
    column.SetInsert (newIndex);
}

void Rack_InsertSelectionView::paint (juce::Graphics& g)
{
    // The base paints first, so that the slot's picture lies on top.
    Rack_OrderedView::paint (g);
    SlotPicture::paint (g, getLocalBounds(), *GetWindow(), area, channel, orderIndex);
}

void Rack_InsertSelectionView::mouseUp (const juce::MouseEvent& event)
{
    // Cleared before the base runs, so that it is true below only if the base has called
    // mouseUpOnOrder for this very release.
    wasClicked = false;
    Rack_OrderedView::mouseUp (event);
    const int slot = orderIndex;
    // Puts the rows back on their grid, wherever the drag has left this one.
    column.resized();

    // A drag ends here, and so does a click while editing, when only the switches should act.
    if (! wasClicked || column.IsEditing())
        return;
    // A click opens the plug-in of a filled slot, and chooses an empty one so that the owner can
    // offer plug-ins for it.
    if (column.GetMixer()->HasEffect (area, channel, slot))
        GetWindow()->DisplayInsert (area, channel, slot);
    else
        column.RevealInsert (slot);
}
