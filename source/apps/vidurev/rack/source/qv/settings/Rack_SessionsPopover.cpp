/*
 * Shows the session files in two lists and loads, saves or opens sessions for the window. Requests
 * to the client only ask for the file list; while the popover is visible, a timer looks at the
 * snapshots every 100 ms and passes a changed list to takeSessions, which hands it to both lists.
 * The list on the left chooses the folder that the right one shows, and GetSelectedSession turns
 * the two selections into one path. The mixer's callbacks keep the header up to date and ask for
 * the files again.
 */
#include "settings/Rack_SessionsPopover.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Snapshots.h"
#include "settings/PresetPlace.h"
#include "settings/Rack_SessionsListBox.h"
#include "widgets/Rack_CalloutBoxHeader.h"
#include "window/Rack_Window.h"

namespace
{
constexpr int panelWidth = 480, panelHeight = 400, lookEveryMs = 100;
constexpr int rowHeight = 40, titleHeight = 25, buttonWidth = 80;
} // namespace

Rack_SessionsPopover* Rack_SessionsPopover::show (Rack_Window& window, juce::Component* source,
                                                  Rack_PopoverListener* listener)
{
    auto* popover = new Rack_SessionsPopover (window, listener);
    popover->_show (source, kAnchorUpperLeft);
    return popover;
}

Rack_SessionsPopover::Rack_SessionsPopover (Rack_Window& window, Rack_PopoverListener* l)
    : Rack_Popover (window, l), Rack_MixerListener (window)
{
    const auto addPart = [this] (auto* part)
    {
        addAndMakeVisible (part);
        return part;
    };

    header = addHeader ("Sessions", false);
    divider = addPart (new Rack_Background ("Horizontal-Divider"));
    footer = addHeader ({}, false);
    AddCloseButton();
    sessionTitle = addHeader ("SESSION", true);
    columnDivider = addPart (new Rack_Background ("Vertical-Divider"));
    folderTitle = addHeader ("SUB-FOLDER", true);
    sessions = addPart (new Rack_SessionsListBox (window, *this));
    subSessions = addPart (new Rack_SessionsSubListBox (window, *this));
    newButton = addButton ("NEW");
    openButton = addButton ("OPEN...");
    saveButton = addButton ("SAVE");
    saveAsButton = addButton ("SAVE AS...");
    loadButton = addButton ("LOAD");
    focusTarget = sessions;

    // This calls resized, which places all the parts, so they have to exist by now.
    setSize (panelWidth, panelHeight);
    MxClnt_FileList list;
    GetMixerSnapshots()->GetSessions (list);
    takeSessions (list);
}

Rack_StaticText* Rack_SessionsPopover::addHeader (const juce::String& text, bool isColumn)
{
    auto* title = new Rack_CalloutBoxHeader (text);
    title->SetButtonInfoID ("Blank");
    title->SetFontInfoID (isColumn ? "Popover-List-Header" : "Dialog-Header-Font");
    addAndMakeVisible (title);
    return title;
}

Rack_TextButton* Rack_SessionsPopover::addButton (const juce::String& text)
{
    auto* button = new Rack_TextButton (text, nullptr);
    button->SetButtonInfoID ("Popover-Text-Button");
    button->SetOwner (this);
    addAndMakeVisible (button);
    return button;
}

//======================================================================================================================
void Rack_SessionsPopover::takeSessions (const MxClnt_FileList& list)
{
    files = list;
    // An empty list can mean that there are no sessions or that no answer has come yet; this flag
    // tells them apart.
    isListKnown = GetMixerSnapshots()->knowsSessions();
    sessions->SetTextWhenEmpty (isListKnown ? "No sessions yet" : "Waiting for the disk");
    sessions->SessionListChanged (files);
    subSessions->SessionListChanged (files);
    UpdateGUI();
}

void Rack_SessionsPopover::timerCallback()
{
    MxClnt_FileList list;
    GetMixerSnapshots()->GetSessions (list);
    // The flag is compared as well: a first answer without any sessions leaves the list equal, but
    // the text about waiting has to change.
    if (list != files || GetMixerSnapshots()->knowsSessions() != isListKnown)
        takeSessions (list);
}

void Rack_SessionsPopover::visibilityChanged()
{
    Rack_Popover::visibilityChanged();
    if (! isVisible())
    {
        stopTimer();
    }
    else if (! isTimerRunning())
    {
        // Asks once for each time the popover appears; further calls while the timer runs do
        // nothing here.
        RequestSessionListFromServer();
        startTimer (lookEveryMs);
    }
}

void Rack_SessionsPopover::RequestSessionListFromServer()
{
    GetMixerClient()->RequestSessions();
    GetMixerClient()->RequestModifiedSessions();
}

void Rack_SessionsPopover::UpdateGUI()
{
    auto& mixer = *GetMixer();
    // A copy, so the substitutes below change the header and not the session's name.
    auto name = mixer.GetSessionName();
    if (name.isEmpty())
        name = "- New Session -";
    else if (name == "extAppSyncSession")
        name = "- Sync Session -";

    // A session "Mix" with changes reads "Current Session: Mix*".
    header->SetButtonText ("Current Session: " + name + (mixer.dirty.Get() ? "*" : ""));
    loadButton->setEnabled (GetSelectedSession().isNotEmpty());
}

//======================================================================================================================
juce::String Rack_SessionsPopover::GetSelectedSession() const
{
    // The folder is the one that is seen: another client's load may have changed it.
    if (sessions->GetSelectedFolder().isEmpty())
        return sessions->GetSelectedSession();

    const auto& name = subSessions->GetSelectedSession();
    // A folder without a chosen session gives an empty path, which keeps LOAD disabled.
    return name.isEmpty() ? juce::String() : PresetPlace::makePath (subSessions->GetFolder(), name);
}

void Rack_SessionsPopover::LoadSelectedSession()
{
    if (const auto path = GetSelectedSession(); path.isNotEmpty())
    {
        GetWindow()->SetSession (path);
        ClosePopover();
    }
}

void Rack_SessionsPopover::buttonClicked (juce::Button* button)
{
    auto& window = *GetWindow();
    if (button == newButton)
    {
        window.NewSession();
    }
    else if (button == openButton)
    {
        window.OpenSession();
    }
    else if (button == saveButton)
    {
        window.SaveSession();
        // The save may have added a file, so the list is asked for again; the timer picks up the
        // answer.
        RequestSessionListFromServer();
    }
    else if (button == saveAsButton)
    {
        window.SaveSessionAs();
    }
    else if (button == loadButton)
    {
        LoadSelectedSession();
    }
    else
    {
        // The close button comes from the base class, so its click is passed on.
        Rack_Popover::buttonClicked (button);
    }
}

void Rack_SessionsPopover::selectedRowsChanged (Rack_ListBox* list, bool)
{
    // A session outside the folders passes on an empty name, so the right list doesn't keep
    // showing the folder chosen before.
    if (list == sessions)
        subSessions->SetFolder (sessions->GetSelectedFolder());
    UpdateGUI();
}

void Rack_SessionsPopover::listBoxItemDoubleClicked (Rack_ListBox* list, int row)
{
    // The list has already loaded the session when it reports the double-click, so closing is all
    // that is left; a folder keeps the popover open. The sub-list is tested first because its rows
    // are no indices into files.
    if (list == subSessions || ! files.isFolder (row))
        ClosePopover();
}

bool Rack_SessionsPopover::listKeyPressed (Rack_ListBox* list, const juce::KeyPress& key)
{
    if (key.isKeyCode (juce::KeyPress::returnKey))
    {
        // The key counts as handled even when nothing is selected and nothing gets loaded.
        LoadSelectedSession();
        return true;
    }

    // Right enters the sub-list only when a folder is selected, and left goes back. Other keys
    // find no target and are reported as not handled.
    Rack_ListBox* target = nullptr;
    if (list == sessions && key.isKeyCode (juce::KeyPress::rightKey)
        && sessions->GetSelectedFolder().isNotEmpty())
        target = subSessions;
    else if (list == subSessions && key.isKeyCode (juce::KeyPress::leftKey))
        target = sessions;

    if (target != nullptr)
        target->grabKeyboardFocus();
    return target != nullptr;
}

//======================================================================================================================
void Rack_SessionsPopover::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kSessionChanged);
    RegisterMixerCallback (kSessionDirtyChanged);
}

void Rack_SessionsPopover::SessionChanged()
{
    RequestSessionListFromServer();
    // Refreshes only the header and LOAD; the two lists register for the same callbacks and update
    // themselves.
    UpdateGUI();
}

/** NEW may have saved the changes into a file of their own, and a new session has the same empty name as before. */
void Rack_SessionsPopover::SessionDirtyChanged() { SessionChanged(); }

void Rack_SessionsPopover::resized()
{
    Rack_Popover::resized();

    // At a width of 480, half is 235: the left list covers 4 to 239, the divider 239 to 241 and
    // the right list 241 to 476, which leaves a margin of 4 at both sides.
    const int width = getWidth(), height = getHeight(), half = (width - 10) / 2, bottom = height - rowHeight;
    header->setBounds (rowHeight, 0, width - 2 * rowHeight, rowHeight); // the close button is at its right
    divider->setBounds (0, rowHeight - 1, width, 2);
    sessionTitle->setBounds (0, rowHeight, half + 4, titleHeight);
    columnDivider->setBounds (half + 4, rowHeight, 2, height - 2 * rowHeight);
    folderTitle->setBounds (half + 6, rowHeight, half + 4, titleHeight);
    // 105 is the header's 40, the title's 25 and the footer's 40. At a height of 400 the lists are
    // 295 high and end at 360, where the footer begins.
    sessions->setBounds (4, rowHeight + titleHeight, half, height - 105);
    subSessions->setBounds (half + 6, rowHeight + titleHeight, half, height - 105);
    footer->setBounds (0, bottom, width, rowHeight);

    int x = 0;
    for (auto* button : { newButton, openButton, saveButton, saveAsButton })
    {
        button->setBounds (x, bottom, buttonWidth, rowHeight);
        x += buttonWidth;
    }
    // Set apart from the others: they end at 320, and LOAD starts at 400 when the width is 480.
    loadButton->setBounds (width - buttonWidth, bottom, buttonWidth, rowHeight);
}
