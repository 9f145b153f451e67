#include "look/ZTFileList.h"

#include "look/ZTFileRow.h"
#include "look/ZTPanel.h"
#include "paint/ZTPaint.h"
#include "platform/app/ZTDialogs.h"
#include "platform/ZTFolders.h"
#include "platform/ZTSafeName.h"

using ZTPalette::colour;

namespace
{
constexpr int panelWidth = 640, panelHeight = 560, placesWidth = 190, captionHeight = 28, sides = 6, gap = 6;
constexpr int rowHeight = ZTFileRow::height;

juce::File nearestFolder (juce::File file)
{
    while (! file.isDirectory() && file != file.getParentDirectory())
        file = file.getParentDirectory();
    return file.isDirectory() ? file : juce::File (juce::String (ZTFolders::home()));
}

/** A name may begin with "~", which the toolkit takes for somebody's home folder. */
juce::File inFolder (const juce::File& folder, const juce::String& name)
{
    return juce::File (juce::File::addTrailingSeparator (folder.getFullPathName()) + name);
}

std::unique_ptr<juce::Drawable> chevron (ZTRole role)
{
    auto drawable = std::make_unique<juce::DrawablePath>();
    drawable->setPath (ZTSigns::shape (ZTSign::chevronLeft, { 22, 22 }));
    drawable->setFill (colour (role));
    return drawable;
}
} // namespace

ZTFileList::ZTFileList (const ZTFileQuestion& q, std::function<void (const juce::File&)> whenChosen)
    : ZTPanelWithKeys (q.title, q.isOfSomebodyElse,
                       q.isOfSomebodyElse ? ": somebody else has asked for this" : ""),
      question (q), chosen (std::move (whenChosen)), filter (question.pattern, "*", {}), reader ("files"),
      contents (&filter, reader),
      proposed (question.start.isDirectory() ? juce::String() : question.start.getFileName()),
      newName (proposed), up ("up", juce::DrawableButton::ImageFitted),
      places (nearestFolder (question.start),
              [this] (const juce::File& place)
              {
                  open (place);
                  name.grabKeyboardFocus();
              }),
      name (newName, "Name or path")
{
    up.setImages (chevron (ZTRole::text).get(), chevron (ZTRole::value).get());
    up.setColour (juce::DrawableButton::backgroundColourId, juce::Colours::transparentBlack);
    up.setEdgeIndent (9);
    up.setWantsKeyboardFocus (false);
    up.onClick = [this] { goUp(); };
    addAndMakeVisible (up);
    addAndMakeVisible (places);

    list.setModel (this);
    list.addKeyListener (this);
    list.setRowHeight (rowHeight);
    list.setColour (juce::ListBox::backgroundColourId, juce::Colours::transparentBlack);
    addAndMakeVisible (list);

    name.addKeyListener (this);
    name.onTextChange = [this]
    {
        newName = name.getText();
        isFolderChosen = false;
        ZTDialogs::hasBeenUsed (*this);
    };
    addAndMakeVisible (name);
    if (question.isSaving)
        addKey ("NEW FOLDER", false, [this] { askForNewFolder(); });
    addKey ("CANCEL", false, [this] { chosen ({}); });
    addKey (question.isSaving ? "SAVE" : "OPEN", true, [this] { confirm(); });

    contents.addChangeListener (this);
    reader.startThread();
    if (question.start.existsAsFile())
        wanted = question.start.getFileName();
    open (nearestFolder (question.start));
    setSize (panelWidth, panelHeight);
}

ZTFileList::~ZTFileList()
{
    folderQuestion.close();
    contents.removeChangeListener (this);
    list.removeKeyListener (this);
    name.removeKeyListener (this);
    list.setModel (nullptr);
}

//======================================================================================================================
juce::File ZTFileList::getEntry (int row) const
{
    return juce::isPositiveAndBelow (row, entries.size())
               ? inFolder (contents.getDirectory(), entries[(size_t) row].name)
               : juce::File();
}

void ZTFileList::open (const juce::File& folder)
{
    entries.clear();
    remark.clear();
    isFolderChosen = false;
    list.updateContent();
    list.deselectAllRows();
    if (folder == contents.getDirectory())
        contents.refresh();
    else
        contents.setDirectory (folder, true, true);
    places.show (folder);
    if (! question.isSaving)
        name.setText ({}, false);
    up.setEnabled (folder != folder.getParentDirectory());
    repaint();
}

void ZTFileList::goUp()
{
    const auto folder = contents.getDirectory();
    if (folder == folder.getParentDirectory())
        return;

    wanted = folder.getFileName();
    open (folder.getParentDirectory());
}

/** The files come in portions. */
void ZTFileList::changeListenerCallback (juce::ChangeBroadcaster*)
{
    const int selected = list.getSelectedRow();
    if (juce::isPositiveAndBelow (selected, entries.size()))
        wanted = entries[(size_t) selected].name;

    entries.clear();
    juce::DirectoryContentsList::FileInfo file;
    for (int i = 0; i < contents.getNumFiles(); ++i)
        if (contents.getFileInfo (i, file))
            entries.push_back ({ file.filename, file.isDirectory });
    std::sort (entries.begin(), entries.end(),
               [] (const Entry& a, const Entry& b)
               { return a.isFolder != b.isFolder ? a.isFolder : a.name.compareNatural (b.name) < 0; });
    list.updateContent();
    list.repaint();

    const auto found = std::find_if (entries.begin(), entries.end(),
                                     [this] (const Entry& entry) { return entry.name == wanted; });
    const juce::ScopedValueSetter<bool> listing (isListing, true);
    if (found != entries.end())
        list.selectRow ((int) (found - entries.begin()));

    if (! entries.empty() || contents.isStillLoading())
        remark.clear();
    else if (! contents.getDirectory().hasReadAccess())
        remark = "This folder can't be read";
    else
        remark = question.isSaving ? "" : "Nothing to open here";
}

void ZTFileList::confirm()
{
    if (isFolderChosen)
        return open (getEntry (list.getSelectedRow()));
    if (const auto typed = name.getText().trim(); typed.isNotEmpty())
        return confirmName (typed);
    if (const auto selected = getEntry (list.getSelectedRow());
        ! question.isSaving && selected != juce::File())
        openFound (selected);
}

void ZTFileList::confirmName (const juce::String& typed)
{
    const bool isPath = typed.startsWithChar ('/') || typed == "~" || typed.startsWith ("~/");
    const auto file = isPath ? juce::File (typed) : inFolder (contents.getDirectory(), typed);
    if (! question.isSaving)
    {
        const auto ending = question.pattern.fromLastOccurrenceOf ("*", false, false);
        return openFound (file.exists() ? file : juce::File (file.getFullPathName() + ending));
    }
    if (file.isDirectory())
    {
        open (file);
        newName = proposed;
        showName (newName);
    }
    else if (! ZTSafeName::isSafePart ((isPath ? file.getFileName() : typed).toStdString()))
        folderQuestion = ZTDialogs::tell (
            question.title,
            typed.quoted() + " can't be a name: \"/\" and a \"~\" at its start stand for folders.");
    else
        chosen (file);
}

void ZTFileList::openFound (const juce::File& file)
{
    if (file.isDirectory())
        open (file);
    else if (file.existsAsFile())
        chosen (file);
    else
        folderQuestion =
            ZTDialogs::tell (question.title, "There is no " + file.getFullPathName().quoted() + ".");
}

void ZTFileList::askForNewFolder()
{
    ZTQuestion folder;
    folder.title = "New folder";
    folder.text = "Its name:";
    folder.buttons = { "CREATE", "CANCEL" };
    folder.field = "New Folder";
    folder.source = this;
    folderQuestion = ZTDialogs::show (folder,
                                      [this, typed = folder.field] (int answer)
                                      {
                                          if (answer == 0)
                                              makeFolder (typed.toString().trim());
                                      });
}

void ZTFileList::makeFolder (const juce::String& folderName)
{
    const auto folder = contents.getDirectory().getChildFile (juce::File::createLegalFileName (folderName));
    const auto made = folder.createDirectory();
    if (made.wasOk())
        open (folder);
    else
        folderQuestion = ZTDialogs::tell (
            "New folder", folder.getFileName().quoted() + " can't be made here: " + made.getErrorMessage());
}

//======================================================================================================================
void ZTFileList::showName (const juce::String& shown)
{
    name.setText (shown, false);
    name.selectAll();
}

/** The name of a new file stays while he looks for its folder. */
void ZTFileList::selectedRowsChanged (int row)
{
    if (isListing)
        return;

    const bool isEntry = juce::isPositiveAndBelow (row, entries.size());
    isFolderChosen = isEntry && entries[(size_t) row].isFolder;
    if (isEntry)
        showName (question.isSaving && isFolderChosen ? newName : entries[(size_t) row].name);
}

/** A double click on a folder has opened it with its first half: the other one isn't meant for what lies there now. */
void ZTFileList::listBoxItemClicked (int row, const juce::MouseEvent& e)
{
    if (e.getNumberOfClicks() > 1)
        return;

    name.grabKeyboardFocus();
    clickedIn = contents.getDirectory();
    if (juce::isPositiveAndBelow (row, entries.size()) && entries[(size_t) row].isFolder)
        open (getEntry (row));
    else
        newName = name.getText();
}

void ZTFileList::listBoxItemDoubleClicked (int, const juce::MouseEvent&)
{
    if (clickedIn == contents.getDirectory())
        confirm();
}

void ZTFileList::returnKeyPressed (int row)
{
    if (juce::isPositiveAndBelow (row, entries.size()) && entries[(size_t) row].isFolder)
        open (getEntry (row));
    else
        confirm();
}

void ZTFileList::paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool isSelected)
{
    if (juce::isPositiveAndBelow (row, entries.size()))
        ZTFileRow::paint (g, { width, height }, entries[(size_t) row].name,
                          isSelected ? ZTFileRow::Mark::chosen : ZTFileRow::Mark::none,
                          entries[(size_t) row].isFolder);
}

//======================================================================================================================
void ZTFileList::paint (juce::Graphics& g)
{
    ZTPanel::paintGround (g, getLocalBounds());
    auto header = getLocalBounds().removeFromTop (ZTPanel::headerHeight);
    paintHeader (g, header.reduced (rowHeight, 0));

    const auto folder = contents.getDirectory().getFileName();
    const auto paintList = [&] (const juce::Component& part, const juce::String& caption)
    {
        const auto area = part.getBounds();
        g.setColour (colour (ZTRole::text));
        g.setFont (ZTPanel::getFont (13));
        g.drawFittedText (caption, area.withY (area.getY() - captionHeight - 1).withHeight (captionHeight),
                          juce::Justification::centred, 1);
        ZTPaint::well (g, area.toFloat().expanded (1));
    };
    paintList (places, "PLACES");
    paintList (list, folder.isNotEmpty() ? folder : "/");
    g.setColour (colour (ZTRole::text).withMultipliedAlpha (0.6f));
    g.drawText (remark, list.getBounds().withHeight (rowHeight), juce::Justification::centred);
}

void ZTFileList::resized()
{
    placeKeys();
    auto area = getLocalBounds().withTrimmedBottom (ZTPanel::keyHeight);
    up.setBounds (area.removeFromTop (ZTPanel::headerHeight).removeFromLeft (rowHeight));

    area = area.withTrimmedTop (4 + captionHeight).reduced (sides + 2, 4);
    name.setBounds (area.removeFromBottom (rowHeight));
    area.removeFromBottom (gap);
    places.setBounds (area.removeFromLeft (placesWidth));
    list.setBounds (area.withTrimmedLeft (gap));
}

void ZTFileList::focusGained (FocusChangeType) { name.grabKeyboardFocus(); }

bool ZTFileList::keyPressed (const juce::KeyPress& key)
{
    if (key == juce::KeyPress (juce::KeyPress::returnKey))
        confirm();
    else if (key == juce::KeyPress (juce::KeyPress::escapeKey))
    {
        ZTDialogs::hasBeenUsed (*this);
        chosen ({});
    }
    else if (key == juce::KeyPress (juce::KeyPress::backspaceKey))
        goUp();
    else if (key.isKeyCode (juce::KeyPress::upKey) || key.isKeyCode (juce::KeyPress::downKey))
    {
        ZTDialogs::hasBeenUsed (*this);
        return list.keyPressed (key);
    }
    else
        return false;
    return true;
}

/** The list and the field have it before the panel. What doesn't move through the list was meant for the window below. */
bool ZTFileList::keyPressed (const juce::KeyPress& key, juce::Component* focused)
{
    using Key = juce::KeyPress;
    const auto isOneOf = [&key] (std::initializer_list<int> codes)
    { return std::any_of (codes.begin(), codes.end(), [&key] (int code) { return key.isKeyCode (code); }); };
    const bool leadsOutOfText = isOneOf ({ Key::upKey, Key::downKey, Key::pageUpKey, Key::pageDownKey });
    if (leadsOutOfText || (focused == &list && isOneOf ({ Key::homeKey, Key::endKey })))
        ZTDialogs::hasBeenUsed (*this);
    return focused == &name && leadsOutOfText && list.keyPressed (key);
}
