#pragma once

#include "client/MxClnt_FileList.h"
#include "widgets/Rack_ListBox.h"
#include "window/Rack_ApplicationRef.h"
#include "window/Rack_MixerListener.h"

/** The rows of a list that supplies them itself. As a base class they exist before the list does. */
struct FileListRows
{
    std::vector<juce::String> names;
    std::vector<bool> locked;
};

/** A list of sessions or presets: its own owner, which passes on to the real one what the user chooses. */
class Rack_FileListBox : protected FileListRows,
                         public Rack_ListBox,
                         public Rack_ListOwner,
                         public Rack_ApplicationRef,
                         public Rack_MixerListener
{
public:
    Rack_FileListBox (Rack_Window&, Rack_ListOwner& realOwner);

    using Rack_ListBox::selectedRowsChanged;
    void selectedRowsChanged (Rack_ListBox*, bool byKeyboard) override;

    using Rack_ListBox::listBoxItemClickedWhenSelected;
    /** Chooses the same row once more. */
    void listBoxItemClickedWhenSelected (Rack_ListBox*, int row) override;
    bool listKeyPressed (Rack_ListBox*, const juce::KeyPress&) override;
    bool isLocked (Rack_ListBox*, int row) override;

protected:
    /** The user has chosen a row, or with -1 none. */
    virtual void rowChosen (int row) = 0;

    Rack_ListOwner& realOwner;
    MxClnt_FileList files;
};
