/*
 * Runs one file operation at a time in a sliding panel. SetFunction() opens it, UpdateGUI()
 * derives header, OK button, message and folder list from the function and the typed name, and
 * confirm() carries it out through virtual methods and closes the panel. OK, YES, Return and a
 * double click on a folder all lead to confirm(). Before an overwrite or a deletion its first pass
 * only sets doubleChecking and slides NO and YES into view; the second pass acts. An empty preset
 * means that a folder is selected, and then targetFolder names it.
 */
#include "settings/Rack_FileOperations.h"

#include "paint/Rack_Background.h"
#include "paint/Rack_Images.h"
#include "platform/app/ZTCapitals.h"
#include "settings/FileName.h"
#include "shared/ZTLocalizationMgr.h"
#include "widgets/Rack_EditText.h"
#include "widgets/Rack_KeyboardFocus.h"
#include "widgets/Rack_ListBox.h"
#include "widgets/Rack_StaticText.h"

namespace
{
// slideHeight is 6 more than rowHeight, so that the row with CANCEL and OK, from 0 to 40, ends at
// -6 after the slide and is wholly out of sight.
constexpr int rowHeight = 40, slideHeight = 46, slidingMs = 180, textSides = 10, listSides = 6;

juce::String quoted (const juce::String& text) { return "'" + text + "'"; }
} // namespace

Rack_FileOperations::Rack_FileOperations (Rack_Window& window, Rack_FileOperationsOwner& o)
    : Rack_Refs (window), owner (o), header (new Rack_StaticText ({})),
      divider (new Rack_Background ("Horizontal-Divider")), nameField (new Rack_EditText ("Untitled")),
      content (new juce::Component), slider (new juce::Component)
{
    for (juce::Component* part :
         std::initializer_list<juce::Component*>{ header, divider, nameField, content })
        addAndMakeVisible (part);
    // JUCE clips children to their parent, so whatever part of the slider reaches beyond content
    // stays hidden until the slider moves up.
    content->addAndMakeVisible (slider);
    header->SetFontInfoID ("Popover-List-Header");

    cancelButton = addButton ("CANCEL", "Popover-Text-Button");
    okButton = addButton ({}, "Dialog-Default-Text-Button");
    slider->addAndMakeVisible (message = new Rack_StaticText ({}, 20.0f));
    noButton = addButton ("NO", "Popover-Text-Button");
    yesButton = addButton ("YES", "Dialog-Default-Text-Button");
    slider->addAndMakeVisible (folders = new Rack_ListBox (window, *this, folderRows));
    folders->SetUpperCase (true);

    nameField->AddListener (this);
    setFocusContainerType (FocusContainerType::keyboardFocusContainer);
    setWantsKeyboardFocus (true);
}

Rack_FileOperations::~Rack_FileOperations()
{
    // Runs from the inside out: deleteAllChildren() deletes direct children only, and a JUCE
    // component doesn't delete its children when it dies. In the opposite order the slider and its
    // buttons would never be deleted, and content would dangle.
    slider->deleteAllChildren();
    content->deleteAllChildren();
    deleteAllChildren();
}

Rack_TextButton* Rack_FileOperations::addButton (const juce::String& text, const char* infoId)
{
    auto* button = new Rack_TextButton (text, nullptr);
    button->SetButtonInfoID (infoId);
    button->SetOwner (this);
    slider->addAndMakeVisible (button);
    return button;
}

//======================================================================================================================
void Rack_FileOperations::SetFunction (EFunction newFunction)
{
    // Both are set before the switch because the calls below, and UpdateGUI() by way of
    // ResizeEveryone(), read them. Each newly opened function starts without a pending question.
    function = newFunction;
    doubleChecking = false;

    switch (function)
    {
        case kFunctionNone:
            // The method goes on to ResizeEveryone() after this call, so an owner must not delete
            // the panel in CloseFunction().
            owner.CloseFunction();
            break;
        case kFunctionSavePreset:
        case kFunctionMove:
            // With the preset "Warm" selected, the field offers "Warm" for saving and moving
            // alike. With the folder "Drums" selected, moving offers "Drums" and saving starts
            // empty.
            nameField->SetText (IsPresetSelected()          ? preset
                                : function == kFunctionMove ? targetFolder
                                                            : juce::String());
            // Skipped only when a folder is to be moved, which offers no choice of a target
            // folder.
            if (IsPresetSelected() || function == kFunctionSavePreset)
                UpdateFolderListBox();
            nameField->StartEditing (0);
            break;
        case kFunctionNewFolder:
        case kFunctionRename:
            nameField->SetText ({});
            nameField->StartEditing (0);
            break;
        case kFunctionDelete:
            // There is no name to type, so the panel itself takes the focus and Return and Escape
            // reach keyPressed().
            Rack_KeyboardFocus::GrabFocus (this);
            break;
    }
    ResizeEveryone();
}

void Rack_FileOperations::SetOrToggleFunction (EFunction newFunction)
{
    SetFunction (newFunction == function ? kFunctionNone : newFunction);
}

void Rack_FileOperations::ResizeEveryone()
{
    // Calls resized() directly, as setBounds() would do so only on a change of size. The panel
    // comes first, and its resized() also renews texts and button states.
    for (juce::Component* c = this; c != nullptr; c = c->getParentComponent())
        c->resized();
}

bool Rack_FileOperations::ShowInputString() const
{
    return function != kFunctionNone && function != kFunctionDelete;
}

bool Rack_FileOperations::ShowFolderList() const
{
    const bool choosesFolder =
        function == kFunctionSavePreset
        || ((function == kFunctionRename || function == kFunctionMove) && IsPresetSelected());
    return choosesFolder && ! folderRows.empty() && message->getButtonText().isEmpty();
}

//======================================================================================================================
juce::String Rack_FileOperations::GetTypedName() const { return nameField->GetText(); }

void Rack_FileOperations::SetFolderRows (std::vector<juce::String> rows)
{
    folderRows = std::move (rows);
    folders->updateContent();

    // The search starts at row 1, since row 0 stands for the top level and must not match a folder
    // of the same name. Without rows it starts at begin(), as stepping past the end would be
    // undefined. With the target in the third row, found minus begin() gives 2; an unknown target
    // falls back to row 0.
    const auto found =
        std::find (folderRows.begin() + (folderRows.empty() ? 0 : 1), folderRows.end(), targetFolder);
    const int row =
        targetFolder.isEmpty() || found == folderRows.end() ? 0 : (int) (found - folderRows.begin());
    folders->selectRow (row);
    folders->repaint();
}

juce::String Rack_FileOperations::getHeader() const
{
    const auto selected = quoted (ZTCapitals (IsPresetSelected() ? preset : targetFolder));
    switch (function)
    {
        case kFunctionSavePreset:
            return "SAVE PRESET";
        case kFunctionNewFolder:
            return "NEW FOLDER";
        case kFunctionDelete:
            return "DELETE " + selected;
        case kFunctionRename:
            return "RENAME " + quoted (ZTCapitals (preset));
        case kFunctionMove:
            // Without a preset this function is presented as renaming the folder, in the header as
            // well as on the OK button.
            return (IsPresetSelected() ? "MOVE " : "RENAME ") + selected;
        case kFunctionNone:
            break;
    }
    return {};
}

void Rack_FileOperations::UpdateGUI()
{
    bool exists = false, locked = false;
    GetEntryInfo (exists, locked);
    header->SetButtonText (getHeader());
    updateOKButton (exists, locked);
    updateMessage (exists, locked);
    // Must follow updateMessage(): ShowFolderList() tests the message just written, because list
    // and message share the same space and a text takes precedence.
    folders->setVisible (ShowFolderList());
}

void Rack_FileOperations::updateMessage (bool exists, bool locked)
{
    const auto typed = GetTypedName();
    juce::String text;

    if (function == kFunctionDelete)
    {
        if (doubleChecking)
            text = "Are you sure you want to delete the "
                   + (IsPresetSelected() ? quoted (preset) + " preset?" : quoted (targetFolder) + " folder?");
    }
    else if (ShowInputString() && typed.isNotEmpty() && ! canBeFileName (typed))
    {
        // The name has already been refused by canBeFileName(); if isSafePart() has nothing
        // against it, its length is given as the reason. An empty field gets no message.
        text = ZTSafeName::isSafePart (typed.toStdString())
                   ? "This name is too long."
                   : "This name can't be used. Leave out \"/\", and \"~\" at its beginning.";
    }
    else if (exists && locked)
    {
        auto language = kEnglish;
        text = ZTLocalizationMgr::_TranslateWith1Param (
            "The preset file '%s' is Locked.  You can NOT overwrite it.", typed, language);
    }
    else if (exists)
    {
        text = doubleChecking ? "Are you sure you want to overwrite the " + quoted (typed) + " preset file?"
                              : "The preset file " + quoted (typed) + " already exists.";
    }
    message->SetButtonText (text);
}

void Rack_FileOperations::updateOKButton (bool exists, bool locked)
{
    juce::String text;
    bool enabled = canBeFileName (GetTypedName());

    switch (function)
    {
        case kFunctionSavePreset:
            text = ! exists ? "SAVE" : locked ? "LOCKED" : "OVERWRITE";
            // An existing name is let through unless it is locked, since confirm() asks before it
            // is replaced. New folders, renames and moves are refused on a taken name instead.
            enabled = enabled && ! locked;
            break;
        case kFunctionNewFolder:
            text = "NEW";
            enabled = enabled && ! exists && ! locked;
            break;
        case kFunctionDelete:
            text = "DELETE";
            // Deleting uses no typed name, so what the hidden field holds must not disable the
            // button.
            enabled = true;
            break;
        case kFunctionRename:
            text = "RENAME";
            enabled = enabled && ! exists && ! locked;
            break;
        case kFunctionMove:
        {
            juce::String from, to;
            text = IsPresetSelected() ? "MOVE" : "RENAME";
            // The order matters: GetMovePresetInfo() fills from and to before they are compared.
            // Equal places would mean moving something onto itself.
            enabled = enabled && ! GetMovePresetInfo (from, to) && from != to;
            break;
        }
        case kFunctionNone:
            break;
    }
    okButton->SetButtonText (text);
    okButton->setEnabled (enabled);
}

//======================================================================================================================
bool Rack_FileOperations::NeedsDoubleCheck()
{
    // The question is already on show, so this confirmation is the answer and must go through;
    // otherwise confirm() would ask forever.
    if (doubleChecking)
        return false;

    bool exists = false, locked = false;
    // Only saving needs to look: for the other functions with a name, an existing entry has
    // already disabled OK.
    if (function == kFunctionSavePreset)
        GetEntryInfo (exists, locked);
    return exists || function == kFunctionDelete;
}

void Rack_FileOperations::SetDoubleChecking (bool isChecking)
{
    doubleChecking = isChecking;
    GetAnimator()->animateComponent (slider, slider->getBounds().withY (isChecking ? -slideHeight : 0), 1.0f,
                                     slidingMs, false, 0.0, 0.0);
    // Renews the message as well, because resized() begins with UpdateGUI(); the slider itself is
    // left to the animator while it moves.
    resized();
}

void Rack_FileOperations::confirm()
{
    // Return and a double click get here without pressing OK, so its state is brought up to date
    // and then tested for them too.
    UpdateGUI();
    if (function == kFunctionNone || ! okButton->isEnabled())
        return;

    if (NeedsDoubleCheck())
    {
        SetDoubleChecking (true);
        return;
    }

    const auto name = GetTypedName();
    switch (function)
    {
        case kFunctionSavePreset:
            SavePreset (name);
            break;
        case kFunctionNewFolder:
            CreateNewFolder (name);
            break;
        case kFunctionDelete:
            if (IsPresetSelected())
            {
                DeletePreset();
                owner.PresetDeleted();
            }
            else
            {
                DeleteFolder();
            }
            break;
        case kFunctionRename:
            RenamePreset();
            break;
        case kFunctionMove:
            MovePreset();
            break;
        case kFunctionNone:
            break;
    }
    // The operations return no result, so the panel closes after each of them in the same way.
    SetFunction (kFunctionNone);
}

void Rack_FileOperations::buttonClicked (juce::Button* button)
{
    // CANCEL and NO both end in the other branch: NO closes the whole panel and doesn't lead back
    // to the first step.
    if (button == okButton || button == yesButton)
        confirm();
    else
        SetFunction (kFunctionNone);
}

bool Rack_FileOperations::keyPressed (const juce::KeyPress& key)
{
    if (key.isKeyCode (juce::KeyPress::returnKey))
        confirm();
    else if (key.isKeyCode (juce::KeyPress::escapeKey))
        SetFunction (kFunctionNone);
    else
        return false;
    return true;
}

/** What can't be confirmed, or is asked once more, goes on with the keyboard in the field. */
void Rack_FileOperations::ReturnKeyPressed (Rack_EditText*)
{
    confirm();
    // After a completed operation the function is kFunctionNone, so ShowInputString() is false and
    // the field isn't opened again.
    if (ShowInputString())
        nameField->StartEditing (0);
}

void Rack_FileOperations::EscapeKeyPressed (Rack_EditText*) { SetFunction (kFunctionNone); }

void Rack_FileOperations::TextChanged (Rack_EditText*)
{
    // A changed name withdraws the pending question; otherwise YES would confirm a name that was
    // never asked about.
    if (doubleChecking)
        SetDoubleChecking (false);
    UpdateGUI();
}

void Rack_FileOperations::listBoxItemDoubleClicked (Rack_ListBox*, int) { confirm(); }

void Rack_FileOperations::selectedRowsChanged (Rack_ListBox*, bool)
{
    const int row = folders->getSelectedRow();
    // Row 0 is the top level and is stored as an empty folder. With no row selected, the former
    // target is kept.
    if (row >= 0)
        targetFolder = row == 0 ? juce::String() : folders->getSelectedString();
    UpdateGUI();
}

bool Rack_FileOperations::getRowDrawable (Rack_ListBox*, int row, bool, juce::Drawable*& drawable, int& inset)
{
    drawable = Rack_Images::getDrawable (Rack_Resources::folder_svg);
    inset = 6;
    // Row 0, the top level, gets no folder icon.
    return row > 0;
}

//======================================================================================================================
void Rack_FileOperations::paint (juce::Graphics& g)
{
    Rack_Background ("File-Operations-Background").PaintBackground (g, getLocalBounds(), 1.0f);
}

void Rack_FileOperations::resized()
{
    UpdateGUI();

    // With a name field the content starts at 80, below header and field; without one it starts at
    // 40.
    const int width = getWidth(), half = width / 2, y = ShowInputString() ? 2 * rowHeight : rowHeight;
    divider->setBounds (0, -1, width, 2);
    header->setBounds (0, 0, width, rowHeight);
    nameField->setBounds (6, rowHeight, width - 12, rowHeight);
    nameField->setVisible (ShowInputString());
    content->setBounds (0, y, width, getHeight() - y);

    // The slider is taller than content by the distance it moves. With content 120 high, inner is
    // 166 and NO and YES start at 120, just below the visible part; moved up by 46, they lie at 74
    // to 114.
    const int inner = content->getHeight() + slideHeight;
    // Setting the bounds during the animation would make the slider jump.
    if (! GetAnimator()->isAnimating (slider))
        slider->setBounds (0, doubleChecking ? -slideHeight : 0, width, inner);

    cancelButton->setBounds (0, 0, half, rowHeight);
    okButton->setBounds (half, 0, half, rowHeight);
    // Message and folder list both end at inner - 46, where NO and YES begin: 40 + inner - 86 here
    // and 46 + inner - 92 for the list. A change to rowHeight or slideHeight has to be carried
    // over to 86 and 92.
    message->setBounds (textSides, rowHeight, width - 2 * textSides, inner - 86);
    message->setVisible (function != kFunctionMove || ! IsPresetSelected());
    folders->setBounds (listSides, slideHeight, width - 2 * listSides, inner - 92);
    noButton->setBounds (0, inner - slideHeight, half, rowHeight);
    yesButton->setBounds (half, inner - slideHeight, half, rowHeight);
}
