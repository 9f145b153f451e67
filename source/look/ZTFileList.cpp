#include "look/ZTFileList.h"

#include "look/ZTPanel.h"
#include "look/ZTReadingOrder.h"
#include "paint/ZTPaint.h"
#include "platform/app/ZTDialogs.h"

using ZTPalette::colour;

namespace
{
constexpr int panelWidth = 480, panelHeight = 560, rowHeight = 40, folderHeight = 28, sides = 6;
constexpr float textSize = 15;

juce::File nearestFolder (juce::File file)
{
    while (! file.isDirectory() && file != file.getParentDirectory())
        file = file.getParentDirectory();
    return file;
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
      contents (&filter, reader), up ("up", juce::DrawableButton::ImageFitted),
      name (question.start.isDirectory() ? juce::String() : question.start.getFileName())
{
    up.setImages (chevron (ZTRole::text).get(), chevron (ZTRole::value).get());
    up.setColour (juce::DrawableButton::backgroundColourId, juce::Colours::transparentBlack);
    up.setEdgeIndent (9);
    up.setWantsKeyboardFocus (false);
    up.onClick = [this] { goUp(); };
    addAndMakeVisible (up);

    list.setModel (this);
    list.addKeyListener (this);
    list.setRowHeight (rowHeight);
    list.setColour (juce::ListBox::backgroundColourId, juce::Colours::transparentBlack);
    addAndMakeVisible (list);

    if (question.isSaving)
    {
        name.onTextChange = [this] { ZTDialogs::hasBeenUsed (*this); };
        addAndMakeVisible (name);
        addKey ("NEW FOLDER", false, [this] { askForNewFolder(); });
    }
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
    list.setModel (nullptr);
}

//======================================================================================================================
juce::File ZTFileList::getEntry (int row) const
{
    return juce::isPositiveAndBelow (row, entries.size())
               ? contents.getDirectory().getChildFile (entries[(size_t) row].name)
               : juce::File();
}

void ZTFileList::open (const juce::File& folder)
{
    entries.clear();
    list.updateContent();
    list.deselectAllRows();
    contents.setDirectory (folder, true, true);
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
    if (found != entries.end())
        list.selectRow ((int) (found - entries.begin()));
}

void ZTFileList::confirm()
{
    const auto typed = name.getText().trim();
    if (question.isSaving && typed.containsChar ('/') && ! juce::File::isAbsolutePath (typed))
    {
        folderQuestion =
            ZTDialogs::tell (question.title, typed.quoted() + " can't be a name: \"/\" stands for folders.");
        return;
    }
    const auto file = ! question.isSaving  ? getEntry (list.getSelectedRow())
                      : typed.isNotEmpty() ? contents.getDirectory().getChildFile (typed)
                                           : juce::File();
    if (file.isDirectory())
        open (file);
    else if (file != juce::File())
        chosen (file);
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
void ZTFileList::selectedRowsChanged (int row)
{
    if (question.isSaving && juce::isPositiveAndBelow (row, entries.size())
        && ! entries[(size_t) row].isFolder)
        name.setText (entries[(size_t) row].name, false);
}

/** A double click on a folder has opened it with its first half: the other one isn't meant for what lies there now. */
void ZTFileList::listBoxItemClicked (int row, const juce::MouseEvent& e)
{
    if (e.getNumberOfClicks() > 1)
        return;

    clickedIn = contents.getDirectory();
    if (juce::isPositiveAndBelow (row, entries.size()) && entries[(size_t) row].isFolder)
        open (getEntry (row));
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
    if (! juce::isPositiveAndBelow (row, entries.size()))
        return;

    const auto& entry = entries[(size_t) row];
    const juce::Rectangle<int> area (width, height);
    if (isSelected)
        ZTPaint::plate (g, area.toFloat().reduced (1), colour (ZTRole::chosen), ZTPaint::wellCorner,
                        ZTPaint::Height::raised);
    else
        ZTPaint::grooveAcross (g, area.toFloat().removeFromBottom (2).reduced (8, 0));

    g.setColour (colour (isSelected ? ZTRole::value : ZTRole::text));
    const auto font = ZTPanel::getFont (textSize);
    const auto place = area.withTrimmedLeft (10).withTrimmedRight (rowHeight);
    g.setFont (font);
    g.drawText (ZTReadingOrder::cutToFit (entry.name, font, (float) place.getWidth()), place,
                juce::Justification::centredLeft);
    if (entry.isFolder)
        ZTPaint::sign (g, ZTSign::chevronRight,
                       area.toFloat().removeFromRight (rowHeight).withSizeKeepingCentre (20, 20),
                       colour (isSelected ? ZTRole::value : ZTRole::text));
}

//======================================================================================================================
void ZTFileList::paint (juce::Graphics& g)
{
    ZTPanel::paintGround (g, getLocalBounds());
    auto header = getLocalBounds().removeFromTop (ZTPanel::headerHeight);
    paintHeader (g, header.reduced (rowHeight, 0));

    const auto folder = contents.getDirectory();
    g.setColour (colour (ZTRole::text));
    g.setFont (ZTPanel::getFont (13));
    g.drawFittedText (
        folder.getFileName().isNotEmpty() ? folder.getFileName() : "/",
        getLocalBounds().withTrimmedTop (ZTPanel::headerHeight + 4).withHeight (folderHeight).reduced (20, 0),
        juce::Justification::centred, 1);
    ZTPaint::well (g, list.getBounds().toFloat().expanded (1));
    if (question.isSaving || ! entries.empty() || contents.isStillLoading())
        return;

    g.setColour (colour (ZTRole::text).withMultipliedAlpha (0.6f));
    g.drawText ("Nothing to open here", list.getBounds().withHeight (rowHeight),
                juce::Justification::centred);
}

void ZTFileList::resized()
{
    placeKeys();
    auto area = getLocalBounds().withTrimmedBottom (ZTPanel::keyHeight);
    up.setBounds (area.removeFromTop (ZTPanel::headerHeight).removeFromLeft (rowHeight));

    area = area.withTrimmedTop (4 + folderHeight).reduced (sides + 2, 4);
    if (question.isSaving)
    {
        name.setBounds (area.removeFromBottom (rowHeight));
        area.removeFromBottom (6);
    }
    list.setBounds (area);
}

void ZTFileList::focusGained (FocusChangeType)
{
    if (question.isSaving)
        name.grabKeyboardFocus();
    else
        list.grabKeyboardFocus();
}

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

/** The list has it before the panel. What doesn't move through it was meant for the window below. */
bool ZTFileList::keyPressed (const juce::KeyPress& key, juce::Component*)
{
    using Key = juce::KeyPress;
    for (const int move :
         { Key::upKey, Key::downKey, Key::pageUpKey, Key::pageDownKey, Key::homeKey, Key::endKey })
        if (key.isKeyCode (move))
            ZTDialogs::hasBeenUsed (*this);
    return false;
}
