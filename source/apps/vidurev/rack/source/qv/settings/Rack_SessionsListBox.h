#pragma once

#include "settings/Rack_FileListBox.h"

/** What both lists of sessions share: they mark the loaded session, in italics while it has changes. */
class Rack_SessionsListBase : public Rack_FileListBox
{
public:
    using Rack_FileListBox::Rack_FileListBox;

    void SessionListChanged (const MxClnt_FileList&);
    virtual void UpdateList() = 0;

    bool shouldUseItalic (Rack_ListBox*, int row) override;
    bool getColourOverrides (Rack_ListBox*, int row, juce::Colour& background, juce::Colour& text) override;

    using Rack_ListBox::listBoxItemDoubleClicked;
    void listBoxItemDoubleClicked (Rack_ListBox*, int row) override;

    void RegisterMixerCallbackMethods() override;
    void SessionChanged() override;
    void SessionDirtyChanged() override;

protected:
    /** Loads the selected session; nothing for a folder. */
    virtual void SetSession() = 0;
    /** The list has a new selection of its own: that of the loaded session. */
    virtual void SelectCurrentSession() = 0;

    juce::String getCurrentName();
    juce::String getCurrentFolder();

    int currentRow = -1;
};

/** Folders of sessions, and the sessions that lie in none. */
class Rack_SessionsListBox : public Rack_SessionsListBase
{
public:
    Rack_SessionsListBox (Rack_Window&, Rack_ListOwner&);

    /** One of them at most isn't empty. */
    const juce::String& GetSelectedFolder() const { return selectedFolder; }
    const juce::String& GetSelectedSession() const { return selectedSession; }

    void UpdateList() override;
    void SelectCurrentSession() override;
    bool shouldShowRevealIcon (Rack_ListBox*, int row) override;

protected:
    void SetSession() override;
    void rowChosen (int row) override;

private:
    juce::String selectedFolder, selectedSession;
};

/** The sessions of one folder. */
class Rack_SessionsSubListBox : public Rack_SessionsListBase
{
public:
    Rack_SessionsSubListBox (Rack_Window&, Rack_ListOwner&);

    void SetFolder (const juce::String&);
    const juce::String& GetFolder() const { return folder; }
    const juce::String& GetSelectedSession() const { return selectedSession; }

    void UpdateList() override;

protected:
    void SetSession() override;
    void SelectCurrentSession() override;
    void rowChosen (int row) override;

private:
    juce::String folder, selectedSession;
};
