#pragma once

#include "client/MxClnt_FileList.h"
#include "widgets/Rack_ButtonOwner.h"
#include "widgets/Rack_EditTextListener.h"
#include "widgets/Rack_ListOwner.h"
#include "window/Rack_RefObject.h"
#include "window/Rack_Refs.h"

class Rack_Background;
class Rack_EditText;
class Rack_ListBox;
class Rack_StaticText;
class Rack_TextButton;

/** Who shows a panel of file operations. */
class Rack_FileOperationsOwner
{
public:
    virtual ~Rack_FileOperationsOwner() = default;

    /** After a move: what is selected has a new place. */
    virtual void SetPreset() {}
    virtual void GetToPresets() {}
    virtual void GetToSubPresets() {}

    /** The panel is done. */
    virtual void CloseFunction() = 0;
    virtual void PresetDeleted() {}
};

/** The panel that slides into a browser of presets to save, rename, move or delete one, or to make a folder. It asks
    before it replaces or deletes anything. What a step does is left to derived classes. */
class Rack_FileOperations : public juce::Component,
                            public Rack_RefObject,
                            public Rack_Refs,
                            public Rack_EditTextListener,
                            public Rack_ButtonOwner,
                            public Rack_ListOwner
{
public:
    enum EFunction
    {
        kFunctionNone = 0,
        kFunctionSavePreset = 1,
        kFunctionNewFolder = 2,
        kFunctionDelete = 3,
        kFunctionRename = 4,
        kFunctionMove = 5
    };

    Rack_FileOperations (Rack_Window&, Rack_FileOperationsOwner&);
    ~Rack_FileOperations() override;

    /** The preset that is selected in the browser; empty when a folder is. */
    void SetPreset (const juce::String& name) { preset = name; }
    const juce::String& GetPreset() const { return preset; }
    /** The folder in which it lies. */
    void SetFromFolder (const juce::String& folder) { fromFolder = folder; }
    /** The folder to which the operation leads; empty for the top level. */
    void SetPresetFolder (const juce::String& folder) { targetFolder = folder; }
    const juce::String& GetPresetFolder() const { return targetFolder; }

    /** Opens one, or closes the panel with kFunctionNone. */
    void SetFunction (EFunction);
    /** The same, but closes one that is open already. */
    void SetOrToggleFunction (EFunction);
    EFunction GetFunction() const { return function; }

    bool IsPresetSelected() const { return preset.isNotEmpty(); }
    bool ShowInputString() const;
    bool ShowFolderList() const;
    bool NeedsDoubleCheck();
    bool IsDoubleChecking() const { return doubleChecking; }
    void SetDoubleChecking (bool);
    void UpdateGUI();
    void ResizeEveryone();

    //==================================================================================================================
    void paint (juce::Graphics&) override;
    void resized() override;
    bool keyPressed (const juce::KeyPress&) override;

    void buttonClicked (juce::Button*) override;
    void listBoxItemDoubleClicked (Rack_ListBox*, int row) override;
    void selectedRowsChanged (Rack_ListBox*, bool byKeyboard) override;
    bool listKeyPressed (Rack_ListBox*, const juce::KeyPress& key) override { return keyPressed (key); }
    bool getRowDrawable (Rack_ListBox*, int row, bool selected, juce::Drawable*&, int& inset) override;
    void TextChanged (Rack_EditText*) override;
    void ReturnKeyPressed (Rack_EditText*) override;
    void EscapeKeyPressed (Rack_EditText*) override;

    //==================================================================================================================
    /** Whether the typed name is taken, and whether what has it can't be replaced. */
    virtual void GetEntryInfo (bool& exists, bool& locked) { exists = locked = false; }
    /** Fills the folder rows; the first stands for the top level. */
    virtual void UpdateFolderListBox() {}
    virtual void SavePreset (const juce::String& name) {}
    /** Where a move would lead; true when there is something already. */
    virtual bool GetMovePresetInfo (juce::String& from, juce::String& to) { return false; }
    virtual void MovePreset() {}
    virtual void RenamePreset() {}
    virtual void DeletePreset() {}
    virtual void DeleteFolder() {}
    virtual void CreateNewFolder (const juce::String& name) {}

protected:
    juce::String GetTypedName() const;
    /** Takes the rows over and selects that of the target folder. */
    void SetFolderRows (std::vector<juce::String>);

    Rack_FileOperationsOwner& owner;
    juce::String preset, fromFolder, targetFolder;
    MxClnt_FileList fileList;

private:
    Rack_TextButton* addButton (const juce::String& text, const char* infoId);
    juce::String getHeader() const;
    void updateMessage (bool exists, bool locked);
    void updateOKButton (bool exists, bool locked);
    void confirm();

    EFunction function = kFunctionNone;
    bool doubleChecking = false;
    std::vector<juce::String> folderRows;

    Rack_StaticText* header;
    Rack_Background* divider;
    Rack_EditText* nameField;
    juce::Component *content, *slider; ///< the second moves within the first
    Rack_TextButton *cancelButton, *okButton;
    Rack_StaticText* message;
    Rack_TextButton *noButton, *yesButton;
    Rack_ListBox* folders;
};
