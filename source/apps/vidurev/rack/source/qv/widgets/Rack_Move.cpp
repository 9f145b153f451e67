/*
 * Lets the user pick a folder and a number for a named item, and moves nothing itself. The folder
 * box and currentFolder hold the same choice in two forms: an item id in the box, and an index
 * into the list's top entries, with -1 for the top level. Each change of folder goes through
 * setCurrentFolder(), which brings the two into line and then proposes a number for that folder.
 * The dialog ends with 1 or 0, and getFolder() and getNewIndex() turn the fields into the answer.
 */
#include "widgets/Rack_Move.h"

#include "client/MxClnt_FileList.h"
#include "paint/Rack_LookAndFeel.h"
#include "settings/Rack_SaveAs.h"
#include "shared/ZTSnapshotUtils.h"
#include "widgets/Rack_ComboBox.h"
#include "widgets/Rack_EditText.h"
#include "widgets/Rack_TextButton.h"
#include "window/ZTKeys.h"

namespace
{
// Ids of the combo box, where 0 would mean that nothing is selected. A folder's id is 100 plus its
// index in the top entries, so entry 3 has id 103, and every id below 100 reads as the top level.
constexpr int topLevelItem = 50, firstFolderItem = 100;
constexpr int panelWidth = 480, panelHeight = 240, rowHeight = 40, labelWidth = 100, fieldWidth = 160;
constexpr int buttonWidth = 80, buttonHeight = 40;
} // namespace

Rack_Move::Rack_Move (juce::Component* source, const juce::String& title, MxClnt_FileList& files, int,
                      const juce::String& name, bool hasIndex, bool hasNoFolders)
    : Rack_Dialog (source, title), list (files), itemName (name), showIndex (hasIndex),
      noFolders (hasNoFolders)
{
}

juce::Label* Rack_Move::addLabel (const juce::String& text)
{
    auto* label = add (new juce::Label ({}, text));
    label->setJustificationType (juce::Justification::centredRight);
    label->setFont (GetRackLookAndFeel()->getFont (4, juce::Font::bold));
    return label;
}

void Rack_Move::createViews()
{
    moveLabel = addLabel ("MOVE");
    item = add (new Rack_TextButton (itemName, nullptr));
    item->SetBackgrounds (21, 21, 21, 21);

    if (! noFolders)
    {
        folderLabel = addLabel ("TO");
        folderBox = add (new Rack_ComboBox);
        folderBox->setEditableText (false);
        folderBox->setJustificationType (juce::Justification::centred);
        updateComboBox();
        folderBox->setSelectedId (topLevelItem, juce::dontSendNotification);
        folderBox->addListener (this);
    }

    if (showIndex)
    {
        indexLabel = addLabel (noFolders ? "TO" : "AT");
        indexField = add (new Rack_EditText ({}));

        // An item that has a number keeps it, and proposedIndex stays empty, so that a later
        // change of folder finds another text in the field and leaves it alone. Otherwise field
        // and proposedIndex are both empty, which proposeIndex() takes as untouched, and it fills
        // in the first proposal.
        const int index = ZTSnapshotUtils::getIndex (itemName);
        if (index >= 0)
            indexField->SetText (juce::String (index));
        else
            proposeIndex();
    }

    if (! noFolders)
        newFolderButton = addButton ("NEW FOLDER", false, *this);
    cancelButton = addButton ("CANCEL", false, *this);
    moveButton = addButton ("MOVE", true, *this);
    // Sized last, since the layout needs all the views.
    getContent().setSize (panelWidth, panelHeight);
}

void Rack_Move::resized()
{
    Rack_Dialog::resized();
    // A resize can come before createViews() has run. The MOVE button is made last, so once it is
    // there, all other views that this dialog wants are there too.
    if (moveButton == nullptr)
        return;

    // With the width of 480 the rows start at x = 90: the label reaches to 190 and the field to
    // 350. The buttons stand at 190 of the 240 in height.
    const int width = getContent().getWidth(), bottom = getContent().getHeight() - 50,
              x = (width - 320) / 2 + 10;
    int y = resizeHeader();
    const auto addRow = [&] (juce::Component* label, juce::Component* field, int inset)
    {
        // A row that was not created takes no space, and the next one moves up.
        if (label == nullptr)
            return;
        label->setBounds (x, y, labelWidth, rowHeight);
        field->setBounds (x + labelWidth, y + inset, fieldWidth, rowHeight - 2 * inset);
        y += rowHeight;
    };
    addRow (moveLabel, item, 6);
    addRow (folderLabel, folderBox, 0);
    addRow (indexLabel, indexField, 0);

    if (newFolderButton != nullptr)
        newFolderButton->setBounds (10, bottom, buttonWidth, buttonHeight);
    cancelButton->setBounds (width - 180, bottom, buttonWidth, buttonHeight);
    moveButton->setBounds (width - 90, bottom, buttonWidth, buttonHeight);
}

void Rack_Move::visibilityChanged()
{
    Rack_Dialog::visibilityChanged();
    if (isVisible() && indexField != nullptr)
        indexField->StartEditing (0);
}

//======================================================================================================================
juce::String Rack_Move::getFolder() const
{
    return noFolders || currentFolder < 0 ? juce::String() : list.getName (currentFolder);
}

// Text that doesn't start with a number gives 0, as does a dialog without the field.
int Rack_Move::getNewIndex() const { return indexField != nullptr ? indexField->GetText().getIntValue() : 0; }

void Rack_Move::updateComboBox()
{
    folderBox->clear (juce::dontSendNotification);
    if (list.getRootName().isNotEmpty())
        folderBox->addItem (list.getRootName(), topLevelItem);

    if (list.hasFolders())
        folderBox->addSeparator();
    const auto& entries = list.getTopEntries();
    // Files are passed over but still counted, because the id must lead back to the entry's index
    // and not to its place among the folders.
    for (int i = 0; i < (int) entries.size(); ++i)
        if (entries[(size_t) i].isFolder)
            folderBox->addItem (list.getName (i), firstFolderItem + i);
}

void Rack_Move::comboBoxChanged (juce::ComboBox*)
{
    const int chosen = folderBox->getSelectedId();
    setCurrentFolder (chosen >= firstFolderItem ? chosen - firstFolderItem : -1);
}

void Rack_Move::setCurrentFolder (int folder)
{
    if (folder == currentFolder)
        return;

    currentFolder = folder;
    // Sent without notification, or the box would call comboBoxChanged() and come back here.
    folderBox->setSelectedId (folder < 0 ? topLevelItem : firstFolderItem + folder,
                              juce::dontSendNotification);
    proposeIndex();
}

void Rack_Move::proposeIndex()
{
    // What the item brought along, or the user has typed, stays.
    if (indexField == nullptr || indexField->GetText() != proposedIndex)
        return;

    proposedIndex = juce::String (list.getNextFileIndex (currentFolder));
    indexField->SetText (proposedIndex);
}

void Rack_Move::createNewFolder()
{
    int folder = -1;
    if (noFolders || ! Rack_SaveAs::newFolder (this, list, folder, showIndex))
        return;

    updateComboBox();
    // Rebuilding the box has cleared its selection, and the new folder may have the very index
    // that currentFolder holds. Without this reset setCurrentFolder() would then return early and
    // leave the box with nothing selected.
    currentFolder = -1;
    setCurrentFolder (folder);
}

//======================================================================================================================
void Rack_Move::buttonClicked (juce::Button* button)
{
    if (button == newFolderButton)
        createNewFolder();
    else
        exitModalState (button == moveButton ? 1 : 0);
}

bool Rack_Move::keyPressed (const juce::KeyPress& key)
{
    const auto modifiers = key.getModifiers();
    if (ZTKeys::isCommandAndShift (modifiers)
        && juce::CharacterFunctions::toUpperCase (key.getKeyCode()) == 'N')
    {
        createNewFolder();
        return true;
    }
    // Return without modifiers does the same as the MOVE button.
    if (ZTKeys::isNone (modifiers) && key.isKeyCode (juce::KeyPress::returnKey))
    {
        exitModalState (1);
        return true;
    }
    return Rack_Dialog::keyPressed (key);
}
