/*
 * Declares a modal dialog whose rows depend on two flags: showIndex gives it the number field, and
 * noFolders takes away the folder box and the button for new folders.
 */
#pragma once

#include "widgets/Rack_Dialog.h"

class MxClnt_FileList;
class Rack_ComboBox;
class Rack_EditText;

/** Asks to which folder and number a snapshot or preset shall go. The result is 1 for MOVE. */
class Rack_Move : public Rack_Dialog, public juce::Button::Listener, public juce::ComboBox::Listener
{
public:
    Rack_Move (juce::Component* source, const juce::String& title, MxClnt_FileList&, int unused,
               const juce::String& itemName, bool showIndex, bool noFolders);

    /** Empty for the top level. */
    juce::String getFolder() const;
    int getNewIndex() const;

    void createViews() override;
    void resized() override;
    void visibilityChanged() override;
    bool keyPressed (const juce::KeyPress&) override;
    void buttonClicked (juce::Button*) override;
    void comboBoxChanged (juce::ComboBox*) override;

private:
    juce::Label* addLabel (const juce::String& text);
    void updateComboBox();
    /** -1 is the top level. */
    void setCurrentFolder (int);
    void proposeIndex();
    void createNewFolder();

    /* Only referred to, so the list must outlive the dialog. */
    MxClnt_FileList& list;
    const juce::String itemName;
    const bool showIndex, noFolders;
    int currentFolder = -1;
    /* The last number that the dialog itself has put in. While the field still shows it, a change
       of folder may replace it. */
    juce::String proposedIndex;

    /* These stay null until createViews(), and for rows that the flags leave out even after it. */
    juce::Label *moveLabel = nullptr, *folderLabel = nullptr, *indexLabel = nullptr;
    Rack_TextButton* item = nullptr;
    Rack_ComboBox* folderBox = nullptr;
    Rack_EditText* indexField = nullptr;
    Rack_TextButton *newFolderButton = nullptr, *cancelButton = nullptr, *moveButton = nullptr;
};
