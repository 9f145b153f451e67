/*
 * Builds the popup menu of a slot's button and carries out what is chosen in it. SetupButtonPopup
 * notes the plug-in the slot holds and fills the menu with items for the slot, then items for the
 * whole channel. HandleButtonPopup later takes the item id apart and passes it to handleSlotItem
 * or handleChannelItem. The noted name, menuPlugIn, links the two calls: a slot item is dropped if
 * the slot's plug-in is a different one by then.
 */
#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "inserts/Rack_InsertPopover.h"
#include "inserts/Rack_InsertsOverview.h"
#include "platform/app/ZTCapitals.h"
#include "plugins/Rack_EditorPlugIns.h"
#include "widgets/Rack_Button.h"
#include "window/Rack_Window.h"
#include "window/Rack_WindowManager.h"

namespace
{
/** Those of a slot come with 100 for each slot above it. */
enum EMenuItem
{
    // The values must stay between 1 and 99: 0 is what a menu dismissed without a choice returns,
    // and 100 would count as the next slot.
    kCopy = 2,
    kPaste,
    kAssign,
    kTogglePower,
    kRemove,
    // The channel's items begin here. HandleButtonPopup tells them by item >= kRemoveAll, so a new
    // item for a slot needs a value below 9.
    kRemoveAll = 9,
    kEnableAll,
    kDisableAll,
    kPresets,
    kOpenChannelStrip
};
constexpr int kItemsPerSlot = 100;
} // namespace

/** Whether the plug-in on the clipboard may go into this cell. */
bool Rack_InsertsOverview::canPaste()
{
    // An empty name means that there is nothing to paste.
    const auto name = GetEditor()->GetCopiedPlugIn (false);
    return name.isNotEmpty() && acceptsPlugIn (name);
}

/** The preamp's slot takes models of preamps only: no other plug-in can control one. */
bool Rack_InsertsOverview::acceptsPlugIn (const juce::String& name)
{
    return GetChannelArea() != kAreaPreamp || GetMixer()->IsTandorPlugIn (name);
}

bool Rack_InsertsOverview::SetupButtonPopup (Rack_Button* button, const juce::MouseEvent&, bool isPopupClick,
                                             juce::PopupMenu& menu)
{
    // Nothing is written to the menu or to menuPlugIn unless this is a popup click, outside touch
    // mode, on a button that belongs to a slot.
    const int slot = findSlot (button);
    if (! isPopupClick || InTouchMode() || slot < 0)
        return false;

    // Empty for an empty slot, so a plug-in that arrives while the menu is open is noticed too.
    menuPlugIn = GetEffectName (slot);
    addSlotItems (menu, slot);
    addChannelItems (menu);
    return true;
}

void Rack_InsertsOverview::addSlotItems (juce::PopupMenu& menu, int slot)
{
    const auto name = GetEffectName (slot), copied = GetEditor()->GetCopiedPlugIn (true);
    // Remove in the third slot, for instance, is 2 * 100 + 6 = 206, which HandleButtonPopup splits
    // into slot 2 and item 6 again.
    const auto add = [&menu, slot] (EMenuItem item, const juce::String& text, bool enabled = true)
    { menu.addItem (slot * kItemsPerSlot + item, text, enabled); };

    if (name.isEmpty())
    {
        menu.addSectionHeader ("INSERT " + juce::String (slot + 1) + " (EMPTY)");
        add (kAssign, "Assign...");
        // Paste stays in the menu but is disabled, and without a name, when the clipboard is empty
        // or its plug-in doesn't fit.
        add (kPaste, canPaste() ? "Paste " + copied : "Paste", canPaste());
        return;
    }

    menu.addSectionHeader (ZTCapitals (name));
    add (kCopy, "Copy");
    add (kPaste, canPaste() ? "Paste " + copied.quoted() : "Paste", canPaste());
    add (kAssign, "Assign...");
    add (kRemove, "Remove");
    add (kTogglePower,
         GetMixer()->GetEffectPower (GetChannelArea(), GetChannel(), slot) ? "Disable" : "Enable");
}

void Rack_InsertsOverview::addChannelItems (juce::PopupMenu& menu)
{
    const bool hasPlugIns = GetMixer()->HasEffect (GetOwnerArea (GetChannelArea()), GetChannel(), -1);

    // These ids carry no slot, as they act on the channel whichever button opened the menu.
    menu.addSectionHeader ("Channel");
    menu.addItem (kPresets, "Presets...");
    menu.addItem (kOpenChannelStrip, "Open Channel Strip", hasPlugIns);
    if (hasPlugIns)
    {
        menu.addItem (kRemoveAll, "Remove All");
        menu.addItem (kDisableAll, "Disable All");
        menu.addItem (kEnableAll, "Enable All");
    }
}

void Rack_InsertsOverview::HandleButtonPopup (Rack_Button* button, bool isPopupClick, int itemId)
{
    if (! isPopupClick || itemId <= 0)
        return;

    // Somebody else may have changed the slot while the menu was open: it must not hit another plug-in.
    const int item = itemId % kItemsPerSlot;
    // A channel item goes ahead even if this slot has changed, as it isn't aimed at one plug-in.
    if (item >= kRemoveAll)
        handleChannelItem (item, *button);
    else if (GetEffectName (findSlot (button)) == menuPlugIn)
        handleSlotItem (itemId / kItemsPerSlot, item, *button);
}

void Rack_InsertsOverview::handleSlotItem (int slot, int item, Rack_Button& button)
{
    const auto area = GetChannelArea();
    const int channel = GetChannel();

    switch (item)
    {
        case kCopy:
            return GetEditor()->CopyPlugIn (area, channel, slot);
        case kPaste:
            return GetEditor()->PastePlugIn (area, channel, slot, channel, slot);
        case kAssign:
            return showPopover (slot, &button);
        case kTogglePower:
            return togglePower (slot);
        case kRemove:
            GetMixer()->ClearEffect (area, channel, slot, true);
            return;
        default:
            return;
    }
}

void Rack_InsertsOverview::handleChannelItem (int item, Rack_Button& button)
{
    auto* mixer = GetMixer();
    // Presets and the channel strip use the owner area. The items for all slots don't: they get
    // their area from forEachSlotOfChannel, which starts from the channel's own.
    const auto area = GetOwnerArea (GetChannelArea());
    const int channel = GetChannel();

    switch (item)
    {
        case kRemoveAll:
            return forEachSlotOfChannel ([&] (EChannelArea a, int slot)
                                         { mixer->ClearEffect (a, channel, slot, true); });
        case kEnableAll:
        case kDisableAll:
            // One loop serves both items: the comparison gives true for Enable All and false for
            // Disable All.
            return forEachSlotOfChannel (
                [&] (EChannelArea a, int slot)
                { mixer->SetEffectPower (a, channel, slot, item == kEnableAll, true); });

        case kPresets:
            Rack_InsertPopover::show (*GetWindow(), this, kAnchorRight, Rack_InsertPopover::kChannelPresets,
                                      area, channel, 0, this);
            return button.SetShowOutline (true);

        case kOpenChannelStrip:
            // Other insert windows are closed just when the client shares the socket's process;
            // the strip is displayed in either case.
            if (GetMixerClient()->isSameProcessAsSocket())
                GetWindowMgr()->CloseOtherInsertWindows (GetWindow(), area, channel, -1);
            GetWindow()->DisplayInsert (area, channel, -1);
            return;

        default:
            return;
    }
}

/** The preamp's slot stands for its whole channel. All is undone as one. */
void Rack_InsertsOverview::forEachSlotOfChannel (const std::function<void (EChannelArea, int slot)>& function)
{
    // It needs a name: a temporary would end with this statement, before the first slot is
    // visited. As it is, it lasts until both areas are done.
    const MxClnt_StRecordUndo oneStep (*GetMixer());
    const auto visit = [&] (EChannelArea area)
    {
        for (int slot = 0; slot < GetMixer()->GetNumInserts (area, GetChannel(), kShownInserts); ++slot)
            function (area, slot);
    };
    // On a preamp the function runs for the preamp's slots and then for those of the input with
    // the same channel number; elsewhere one area is visited.
    visit (GetChannelArea());
    if (GetChannelArea() == kAreaPreamp)
        visit (kAreaInput);
}
