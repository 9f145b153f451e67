#pragma once

#include "look/ZTPanelField.h"
#include "look/ZTPanelWithKeys.h"
#include "look/ZTPlaces.h"
#include "platform/app/ZTOpenDialog.h"
#include "platform/app/ZTQuestion.h"

/** Has the user find a file, or name one: by mouse, with the arrow keys, or in a field, which also takes whole paths. It looks like
    the console's list of sessions: places, the folder's name, a row for each file, and an arrow behind each folder. */
class ZTFileList : public ZTPanelWithKeys,
                   private juce::ListBoxModel,
                   private juce::ChangeListener,
                   private juce::KeyListener
{
public:
    /** `chosen` hears of each file that the user wants, which may still be refused, and of none when he gives up. */
    ZTFileList (const ZTFileQuestion&, std::function<void (const juce::File&)> chosen);
    ~ZTFileList() override;

    void paint (juce::Graphics&) override;
    void resized() override;
    void focusGained (FocusChangeType) override;
    bool keyPressed (const juce::KeyPress&) override;

private:
    struct Entry
    {
        juce::String name;
        bool isFolder;
    };

    bool keyPressed (const juce::KeyPress&, juce::Component* focused) override;
    void changeListenerCallback (juce::ChangeBroadcaster*) override;
    int getNumRows() override { return (int) entries.size(); }
    void paintListBoxItem (int row, juce::Graphics&, int width, int height, bool isSelected) override;
    void selectedRowsChanged (int row) override;
    void listBoxItemClicked (int row, const juce::MouseEvent&) override;
    void listBoxItemDoubleClicked (int row, const juce::MouseEvent&) override;
    void returnKeyPressed (int row) override;

    juce::File getEntry (int row) const;
    void open (const juce::File& folder);
    void goUp();
    void confirm();
    void confirmName (const juce::String&);
    void showName (const juce::String&);
    void openFound (const juce::File&);
    void askForNewFolder();
    void makeFolder (const juce::String& name);

    const ZTFileQuestion question;
    const std::function<void (const juce::File&)> chosen;
    juce::WildcardFileFilter filter;
    juce::TimeSliceThread reader;
    juce::DirectoryContentsList contents;
    std::vector<Entry> entries; ///< folders first
    juce::String remark;        ///< where there are none
    juce::String wanted;        ///< what is selected once it has been read
    juce::File clickedIn;       ///< the folder that was shown at the last single click

    bool isListing = false;      ///< what is selected meanwhile isn't his choice
    bool isFolderChosen = false; ///< so Return leads there, whatever the field says

    const juce::String proposed;
    juce::String newName; ///< as he has typed or clicked it

    juce::DrawableButton up;
    ZTPlaces places;
    juce::ListBox list;
    ZTPanelField name;
    ZTOpenDialog folderQuestion;

    JUCE_DECLARE_NON_COPYABLE (ZTFileList)
};
