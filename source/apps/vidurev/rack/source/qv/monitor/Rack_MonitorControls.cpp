/*
 * Turns clicks in the monitor section into changes of the mixer, the selection or the view, and
 * builds and answers the sessions' context menu. A popup click on the sessions button fills the
 * menu in SetupButtonPopup, which notes in menuSessions what each session's id means;
 * HandleButtonPopup looks the chosen id up there, so the map must stay untouched between the two.
 * The record and monitor switches share one count of input channels, from which both their look
 * and the effect of a click are worked out.
 */
#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Snapshots.h"
#include "monitor/Rack_CuesPopover.h"
#include "monitor/Rack_MonitorPopover.h"
#include "monitor/Rack_MonitorSection.h"
#include "settings/Rack_SessionsPopover.h"
#include "window/Rack_Selection.h"
#include "window/Rack_Window.h"
#include "window/SetShown.h"

/** What the switches of the monitor section do, and the sessions' menu. */

void Rack_MonitorSection::buttonClicked (juce::Button* button)
{
    auto& mixer = *GetMixer();
    // The monitor button is tested twice further down: in surround it opens its popover, and the
    // second test is reached in stereo alone, where it sets the alternative selection back to 0.
    if (button == &sessions)
    {
        Rack_SessionsPopover::show (*GetWindow(), &sessions, this);
        // PopoverClosed takes this outline away again, as it does the lit state of the cue button.
        sessions.SetShowOutline (true);
    }
    else if (button == &cueOutputs)
    {
        Rack_CuesPopover::show (*GetWindow(), &cueOutputs, this, kAnchorLeft);
        SetShown (cueOutputs, true);
    }
    else if (button == &controlRoomSwitch)
        GetSelection()->SetShowControlRoom (! GetSelection()->ShowControlRoom());
    else if (button == &monoSwitch)
        mixer.SetMixToMono (kAreaOutput, monitor(), ! monoSwitch.getToggleState());
    else if (button == &muteSwitch)
        mixer.SetMonitorMute (muteSwitch.getToggleState());
    else if (button == &auxSwitch)
        GetSelection()->SetShowAuxSection (! GetSelection()->ShowAuxSection());
    else if (button == &monitorButton && ! Rack_SurroundMode::current (mixer).isStereo())
        Rack_MonitorPopover::show (*GetWindow(), &monitorButton, this, kAnchorLeft);
    else if (button == &monitorButton)
        mixer.SetAltMonitorSelection (0);
    else if (button == &alt1Switch)
        mixer.SetAltMonitorSelection (1);
    else if (button == &alt2Switch)
        mixer.SetAltMonitorSelection (2);
    else if (button == &surroundSwitch)
    {
        // This switch can be turned on but not off; mono and stereo are what lead out of surround.
        // A click while it is lit changes nothing in the mixer, and the last line of this branch
        // keeps it lit.
        if (! surroundSwitch.getToggleState())
        {
            mixer.SetMixToMono (kAreaOutput, monitor(), false);
            mixer.SetSurroundStereoFoldDown (kAreaOutput, monitor(), false);
        }
        SetShown (surroundSwitch, true);
    }
    else if (button == &stereoSwitch)
        mixer.SetSurroundStereoFoldDown (kAreaOutput, monitor(), ! stereoSwitch.getToggleState());
    else if (button == &recordSwitch || button == &monSwitch)
        SetRecordMon (button == &recordSwitch);
}

void Rack_MonitorSection::SetRecordMon (bool record)
{
    // While all channels agree, either switch flips them; in a mixture the clicked one wins. With
    // 8 channels and none before the inserts, both set all 8; with all 8 set, both clear them;
    // with 3 set, record clears all and the other sets all.
    const int beforeInserts = GetMixer()->GetNumRecordPreEffects (kAreaInput);
    const bool allBefore = beforeInserts == GetMixer()->GetNumActiveChannels (kAreaInput);
    GetMixer()->SetAllRecordPreEffects (kAreaInput, ! allBefore && (! record || beforeInserts == 0));
}

void Rack_MonitorSection::UpdateRecordOrMonitor()
{
    const int beforeInserts = GetMixer()->GetNumRecordPreEffects (kAreaInput);
    // Without active channels 0 equals 0, so this counts as all before and lights the monitor
    // switch alone.
    const bool allBefore = beforeInserts == GetMixer()->GetNumActiveChannels (kAreaInput);
    const bool isMixed = ! allBefore && beforeInserts != 0;
    // In a mixture both are lit, in the neutral look instead of red and blue.
    recordSwitch.SetButtonInfoID (isMixed ? "Switch" : "Switch-Red");
    monSwitch.SetButtonInfoID (isMixed ? "Switch" : "Switch-Blue");
    SetShown (recordSwitch, ! allBefore);
    SetShown (monSwitch, allBefore || isMixed);
}

void Rack_MonitorSection::UpdateKnobFocus()
{
    auto& mixer = *GetMixer();
    knobFocus.setVisible (mixer.SupportsSelectedOnFront (kAreaOutput, monitor()));
    knobFocus.SetBackgroundInfoID (mixer.SelectedOnFront (kAreaOutput, monitor()) ? "Knob-Focus-Green"
                                                                                  : "Knob-Focus-Off");
}

void Rack_MonitorSection::PopoverClosed (Rack_Popover*)
{
    // Doesn't ask which popover has closed: both marks go, also after the monitor popover.
    SetShown (cueOutputs, false);
    sessions.SetShowOutline (false);
}

//======================================================================================================================

/** What the engine calls a session that has no name yet, and the one that follows another program. */
static const char* const newSession = "newSession";
// The current session must match this name in full, while a modified one need just begin with it,
// as a number may follow.
static const char* const syncSession = "extAppSyncSession";

void Rack_MonitorSection::UpdateSessionName()
{
    auto name = GetMixer()->GetSessionName();
    if (name.isEmpty())
        name = "- New Session -";
    else if (name == syncSession)
        name = "- Sync Session -";
    sessionName.SetButtonText (GetMixer()->dirty.Get() ? name + "*" : name);
    GetWindow()->UpdateTitle();
}

enum SessionsMenuItem
{
    // Starts at 1 because JUCE returns 0 for a menu closed without a choice. Ids from
    // kFirstSessionItem on, here 5, belong to sessions.
    kNewItem = 1,
    kOpenItem,
    kSaveItem,
    kSaveAsItem,
    kFirstSessionItem
};

bool Rack_MonitorSection::SetupButtonPopup (Rack_Button* button, const juce::MouseEvent&, bool isPopupClick,
                                            juce::PopupMenu& menu)
{
    if (button != &sessions || ! isPopupClick)
        return false;

    menu.addItem (kNewItem, "New");
    menu.addItem (kOpenItem, "Open...");
    menu.addItem (kSaveItem, "Save");
    menu.addItem (kSaveAsItem, "Save As...");
    menuSessions.clear();
    AddSessionsToPopup (menu);
    AddModifiedSessionsToPopup (menu);
    return true;
}

void Rack_MonitorSection::addToMenu (juce::PopupMenu& menu, const juce::String& text, bool ticked,
                                     MenuSession session)
{
    // The ids count on from the size of the map, so the third session gets 5 + 2 = 7. They stay
    // unique because the map is emptied before the menu is filled and nothing is taken out
    // meanwhile.
    const int id = kFirstSessionItem + (int) menuSessions.size();
    menu.addItem (id, text, true, ticked);
    menuSessions[id] = std::move (session);
}

void Rack_MonitorSection::AddSessionsToPopup (juce::PopupMenu& menu)
{
    MxClnt_FileList list;
    GetMixerSnapshots()->GetSessions (list);
    const auto& entries = list.getTopEntries();
    if (entries.empty())
        return;

    const auto current = GetMixer()->session.Get();
    menu.addSeparator();
    // Two passes put loose files above the folders, whatever order the list has.
    for (const auto& entry : entries)
        if (! entry.isFolder)
            addToMenu (menu, entry.name, entry.name == current, { entry.name, false });
    for (const auto& folder : entries)
    {
        if (! folder.isFolder)
            continue;
        menu.addSectionHeader (folder.name);
        for (const auto& file : folder.files)
        {
            // The tick and the later SetSession use this path, such as "Live/Opener" with the
            // platform's separator, while the menu shows the bare file name.
            const auto path = folder.name + juce::File::getSeparatorString() + file.name;
            addToMenu (menu, file.name, path == current, { path, false });
        }
    }
}

/** Such as "newSession (2)". */
static juce::String NameOfModifiedSession (const juce::String& session)
{
    // Swaps the leading name and keeps the rest, so "newSession (2)" becomes "New Session (2)".
    for (const auto& [inner, shown] :
         { std::make_pair (newSession, "New Session"), { syncSession, "Sync Session" } })
        if (session.startsWith (inner))
            return shown + session.fromFirstOccurrenceOf (inner, false, false);
    return session.isEmpty() ? "New Session" : session;
}

void Rack_MonitorSection::AddModifiedSessionsToPopup (juce::PopupMenu& menu)
{
    // The answer comes too late for this menu; the next one has it.
    GetMixerClient()->RequestModifiedSessions();

    const auto& list = GetMixer()->modifiedSessions.GetPossibleValues();
    if (! list.empty())
        menu.addSeparator();
    for (const auto& session : list)
    {
        const auto time = GetMixer()->GetModifiedSessionTime (session);
        const auto name = NameOfModifiedSession (session);
        // The entry keeps the engine's name and not the shown one, as that is what goes to
        // SetModifiedSession. Without a time the brackets are left out too.
        addToMenu (menu, time.isEmpty() ? name : "[" + time + "] - " + name, false, { session, true });
    }
}

void Rack_MonitorSection::HandleButtonPopup (Rack_Button* button, bool isPopupClick, int itemId)
{
    if (button != &sessions || ! isPopupClick)
        return;

    // An id that fits nothing below, such as the 0 of a closed menu, has no effect.
    auto& window = *GetWindow();
    if (itemId == kNewItem)
        window.NewSession();
    else if (itemId == kOpenItem)
        window.OpenSession();
    else if (itemId == kSaveItem || itemId == kSaveAsItem)
    {
        if (itemId == kSaveItem)
            window.SaveSession();
        else
            window.SaveSessionAs();
        // Asks for the list again so that a newly saved session can appear in a later menu.
        GetMixerClient()->RequestSessions();
    }
    else if (const auto chosen = menuSessions.find (itemId); chosen != menuSessions.end())
    {
        if (chosen->second.modified)
            GetMixer()->SetModifiedSession (chosen->second.name);
        else
            window.SetSession (chosen->second.name);
    }
}
