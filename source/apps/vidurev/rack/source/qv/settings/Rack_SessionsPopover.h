/*
 * Brings together three kinds of events: the mixer's about the loaded session, the lists' about
 * selection and keys, and a timer's for news of the files. Selection changes, new files and mixer
 * events all lead to UpdateGUI, which sets the header and the LOAD button.
 */
#pragma once

#include "client/MxClnt_FileList.h"
#include "widgets/Rack_ListOwner.h"
#include "widgets/Rack_Popover.h"
#include "window/Rack_MixerListener.h"

class Rack_SessionsListBox;
class Rack_SessionsSubListBox;
class Rack_StaticText;
class Rack_TextButton;

/** The browser for sessions: which one is loaded and whether it has changes, all others, and what can be done. */
class Rack_SessionsPopover : public Rack_Popover,
                             public Rack_MixerListener,
                             public Rack_ListOwner,
                             private juce::Timer
{
public:
    static Rack_SessionsPopover* show (Rack_Window&, juce::Component* source, Rack_PopoverListener*);

    Rack_SessionsPopover (Rack_Window&, Rack_PopoverListener*);

    /** Its path; empty when there is nothing to load. */
    juce::String GetSelectedSession() const;
    /** Closes the popover when something was loaded. */
    void LoadSelectedSession();
    /* Returns without a result; timerCallback finds the new list later. */
    void RequestSessionListFromServer();

    void UpdateGUI() override;
    void resized() override;
    void visibilityChanged() override;
    void buttonClicked (juce::Button*) override;

    void selectedRowsChanged (Rack_ListBox*, bool byKeyboard) override;
    void listBoxItemDoubleClicked (Rack_ListBox*, int row) override;
    bool listKeyPressed (Rack_ListBox*, const juce::KeyPress&) override;

    void RegisterMixerCallbackMethods() override;
    void SessionChanged() override;
    void SessionDirtyChanged() override;

private:
    void timerCallback() override;
    void takeSessions (const MxClnt_FileList&);
    Rack_StaticText* addHeader (const juce::String& text, bool isColumn);
    Rack_TextButton* addButton (const juce::String& text);

    /* What both lists were last given; the timer compares against it, and a double-click looks up
       here whether its row is a folder. */
    MxClnt_FileList files;
    bool isListKnown = false;
    /* These pointers have no initial values, so nothing may call resized or UpdateGUI before the
       constructor has set them. */
    Rack_StaticText *header, *footer, *sessionTitle, *folderTitle;
    Rack_Background *divider, *columnDivider;
    Rack_SessionsListBox* sessions;
    Rack_SessionsSubListBox* subSessions;
    Rack_TextButton *newButton, *openButton, *saveButton, *saveAsButton, *loadButton;
};
