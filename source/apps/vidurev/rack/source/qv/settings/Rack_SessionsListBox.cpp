/*
 * Fills two linked lists, one with the top level of the session files and one with the content of
 * a single folder. A new file list or another loaded session first resets the selection through
 * SelectCurrentSession and then rebuilds the rows through UpdateList. Selections are kept as
 * names, not as row numbers, so UpdateList can find them again after rows have moved.
 */
#include "settings/Rack_SessionsListBox.h"

#include "client/MxClnt_Mixer.h"
#include "paint/Rack_LookAndFeel.h"
#include "settings/PresetPlace.h"
#include "window/Rack_Window.h"

juce::String Rack_SessionsListBase::getCurrentName() { return GetMixer()->GetSessionName(); }
juce::String Rack_SessionsListBase::getCurrentFolder() { return GetMixer()->GetSessionFolder(); }

void Rack_SessionsListBase::SessionListChanged (const MxClnt_FileList& list)
{
    files = list;
    SelectCurrentSession();
    UpdateList();
}

void Rack_SessionsListBase::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kSessionChanged);
    RegisterMixerCallback (kSessionDirtyChanged);
}

void Rack_SessionsListBase::SessionChanged()
{
    SelectCurrentSession();
    UpdateList();
}

// The rows stay as they are; just the italics of the loaded one depend on this.
void Rack_SessionsListBase::SessionDirtyChanged() { repaint(); }

bool Rack_SessionsListBase::shouldUseItalic (Rack_ListBox*, int row)
{
    return row == currentRow && GetMixer()->dirty.Get();
}

bool Rack_SessionsListBase::getColourOverrides (Rack_ListBox*, int row, juce::Colour& background,
                                                juce::Colour& text)
{
    auto* look = GetRackLookAndFeel();
    background = look->getColor (21);
    text = look->getColor (RackColor::value);
    // The loaded session has its own colours only while its row isn't selected.
    return row == currentRow && ! isRowSelected (row);
}

void Rack_SessionsListBase::listBoxItemDoubleClicked (Rack_ListBox*, int row)
{
    // Loading may delete this list, so the owner is told only if the list is still there.
    const SafePointer<Rack_SessionsListBase> self (this);
    SetSession();
    if (self != nullptr)
        realOwner.listBoxItemDoubleClicked (this, row);
}

//======================================================================================================================
Rack_SessionsListBox::Rack_SessionsListBox (Rack_Window& window, Rack_ListOwner& owner)
    : Rack_SessionsListBase (window, owner)
{
}

void Rack_SessionsListBox::SelectCurrentSession()
{
    selectedFolder = getCurrentFolder();
    // A session in a folder is represented here by the folder: for "Mix" in "Tour" the selection
    // is "Tour" and the session stays empty.
    selectedSession = selectedFolder.isEmpty() ? getCurrentName() : juce::String();
}

void Rack_SessionsListBox::UpdateList()
{
    const auto find = [this] (const juce::String& folder, const juce::String& name)
    {
        int row = -1;
        if (folder.isNotEmpty())
            files.getFolderIndex (folder, row);
        else
            files.getFileIndex (name, row);
        return row;
    };

    files.getTopFolder (names, locked);
    currentRow = find (getCurrentFolder(), getCurrentName());
    const int row = find (selectedFolder, selectedSession);
    // What was selected is no longer in the files, so its name must go too, or it would still be
    // offered for loading.
    if (row < 0)
        selectedFolder = selectedSession = {};
    ShowRows (row);
}

void Rack_SessionsListBox::rowChosen (int row)
{
    const auto name = files.getName (row);
    const bool isFolder = files.isFolder (row);
    selectedFolder = isFolder ? name : juce::String();
    selectedSession = isFolder ? juce::String() : name;
}

void Rack_SessionsListBox::SetSession() { GetWindow()->SetSession (selectedSession); }
bool Rack_SessionsListBox::shouldShowRevealIcon (Rack_ListBox*, int row) { return files.isFolder (row); }

//======================================================================================================================
Rack_SessionsSubListBox::Rack_SessionsSubListBox (Rack_Window& window, Rack_ListOwner& owner)
    : Rack_SessionsListBase (window, owner)
{
}

void Rack_SessionsSubListBox::SetFolder (const juce::String& newFolder)
{
    // The new folder may hold a session of the same name, which would otherwise end up selected by
    // chance.
    if (newFolder != folder)
        selectedSession.clear();
    folder = newFolder;
    UpdateList();
}

void Rack_SessionsSubListBox::SelectCurrentSession()
{
    if (const auto current = getCurrentFolder(); current != folder)
    {
        folder = current;
        selectedSession.clear();
    }
}

void Rack_SessionsSubListBox::UpdateList()
{
    // Emptied first, so that a folder that can't be found leaves no rows of the previous one.
    names.clear();
    locked.clear();
    int index = -1;
    if (files.getFolderIndex (folder, index))
        files.getFolderFiles (index, names, locked);

    const auto find = [this] (const juce::String& name)
    {
        const auto found = std::find (names.begin(), names.end(), name);
        return found == names.end() ? -1 : (int) (found - names.begin());
    };
    // The name alone isn't enough: while "Mix" from folder B is loaded, a "Mix" in folder A must
    // not be marked, so the row is -1 there.
    currentRow = folder.isNotEmpty() && folder == getCurrentFolder() ? find (getCurrentName()) : -1;
    const int row = find (selectedSession);
    if (row < 0)
        selectedSession.clear();
    ShowRows (row);
}

void Rack_SessionsSubListBox::rowChosen (int) { selectedSession = getSelectedString(); }

void Rack_SessionsSubListBox::SetSession()
{
    if (selectedSession.isNotEmpty())
        GetWindow()->SetSession (PresetPlace::makePath (folder, selectedSession));
}
