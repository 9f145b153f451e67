#include "widgets/Rack_ListBox.h"

#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "platform/app/ZTCapitals.h"
#include "widgets/Rack_KeyboardFocus.h"
#include "widgets/Rack_ListBoxRow.h"

namespace
{
constexpr int heightOfRows = 40, lockColumn = 12, revealWidth = 30, rowPadding = 8;
constexpr auto centred = juce::RectanglePlacement::centred;

/** The colour of what the keyboard acts on; with the keyboard elsewhere it is a quieter one. */
constexpr ERackColor chosenColour = RackColor::blue, quietChosenColour = 32;
} // namespace

Rack_ListBox::Rack_ListBox (Rack_Window& window, Rack_ListOwner& o, std::vector<juce::String>& texts)
    : Rack_WindowRef (window), owner (o), items (texts), background ("List-Background"),
      reveal ("List-Reveal-Button-Off")
{
    setLookAndFeel (GetRackLookAndFeel());
    setColour (backgroundColourId, juce::Colours::transparentBlack);
    setColour (outlineColourId, juce::Colours::transparentBlack);
    setRowHeight (heightOfRows);
    setOutlineThickness (0);
    setModel (this);
}

Rack_ListBox::~Rack_ListBox()
{
    setModel (nullptr);
    setLookAndFeel (nullptr);
}

void Rack_ListBox::SetUpperCase (bool on)
{
    upperCase = on;
    repaint();
}

void Rack_ListBox::SetTextWhenEmpty (const juce::String& text)
{
    textWhenEmpty = text;
    repaint();
}

void Rack_ListBox::SetListBackgroundID (const juce::String& id)
{
    background.SetBackgroundInfoID (id);
    repaint();
}

juce::String Rack_ListBox::getItem (int row) const
{
    return row >= 0 && row < (int) items.size() ? items[(size_t) row] : juce::String();
}

juce::String Rack_ListBox::getSelectedString() const { return getItem (getSelectedRow()); }

juce::String Rack_ListBox::GetDisplayedText (int row)
{
    auto text = owner.getDisplayedText (this, row);
    if (text.isEmpty())
        text = getItem (row);
    return upperCase ? ZTCapitals (text) : text;
}

//======================================================================================================================
int Rack_ListBox::getNumRows() { return (int) items.size(); }

juce::Component* Rack_ListBox::refreshComponentForRow (int row, bool selected, juce::Component* existing)
{
    if (row >= getNumRows())
    {
        delete existing;
        return nullptr;
    }

    if (auto* component = dynamic_cast<Rack_ListBoxRow*> (existing))
    {
        component->update (row, selected);
        return component;
    }
    return new Rack_ListBoxRow (*this, row, selected);
}

void Rack_ListBox::ShowRows (int selected)
{
    const juce::ScopedValueSetter<bool> showing (isShowingRows, true);
    updateContent();
    if (selected >= 0)
        selectRow (selected);
    else
        deselectAllRows();
    repaint();
}

void Rack_ListBox::selectedRowsChanged (int)
{
    if (! isShowingRows)
        owner.selectedRowsChanged (this, selectingByKeyboard);
}

void Rack_ListBox::listBoxItemClicked (int row, const juce::MouseEvent&)
{
    owner.listBoxItemClicked (this, row);
}

void Rack_ListBox::listBoxItemDoubleClicked (int row, const juce::MouseEvent&)
{
    owner.listBoxItemDoubleClicked (this, row);
}

void Rack_ListBox::listBoxItemClickedWhenSelected (int row)
{
    owner.listBoxItemClickedWhenSelected (this, row);
}

const std::array<int, 6>& Rack_ListBox::getCursorKeys()
{
    using Key = juce::KeyPress;
    static const std::array<int, 6> keys{ Key::upKey,  Key::downKey,   Key::homeKey,
                                          Key::endKey, Key::pageUpKey, Key::pageDownKey };
    return keys;
}

bool Rack_ListBox::isCursorKey (const juce::KeyPress& key)
{
    const auto& keys = getCursorKeys();
    return std::any_of (keys.begin(), keys.end(), [&key] (int code) { return key.isKeyCode (code); });
}

bool Rack_ListBox::keyPressed (const juce::KeyPress& key)
{
    const SafePointer<Rack_ListBox> self (this);
    if (owner.listKeyPressed (this, key) || self == nullptr)
        return true;
    if (key.getModifiers().isAnyModifierKeyDown())
        return false;

    if (key.isKeyCode (juce::KeyPress::returnKey) && getSelectedRow() >= 0)
    {
        owner.selectedRowTaken (this);
        return true;
    }
    if (! isCursorKey (key))
        return juce::ListBox::keyPressed (key);

    const bool isUp = key.isKeyCode (juce::KeyPress::upKey), isDown = key.isKeyCode (juce::KeyPress::downKey);
    selectingByKeyboard = true;
    if (getNumSelectedRows() == 0 && (isUp || isDown))
        selectRow (isUp ? getNumRows() - 1 : 0);
    else
        juce::ListBox::keyPressed (key);
    if (self != nullptr)
        selectingByKeyboard = false;
    return true;
}

void Rack_ListBox::focusGained (FocusChangeType)
{
    repaint();
    owner.focusGained (this);
}

void Rack_ListBox::focusLost (FocusChangeType) { repaint(); }

//======================================================================================================================
void Rack_ListBox::paint (juce::Graphics& g)
{
    background.PaintBackground (g, getLocalBounds(), 1.0f);

    const auto* record = Rack_LookAndFeelMgr::Get()->GetButtonInfo ("List-View-Row");
    if (! items.empty() || textWhenEmpty.isEmpty() || record == nullptr)
        return;

    g.setFont (record->font.GetFont());
    g.setColour (record->font.colorOff.withMultipliedAlpha (0.6f));
    const auto place = getLocalBounds().withHeight (getRowHeight()).reduced (rowPadding, 0);
    GetRackLookAndFeel()->drawText (g, upperCase ? ZTCapitals (textWhenEmpty) : textWhenEmpty, place.getX(),
                                    place.getY(), place.getWidth(), place.getHeight(),
                                    juce::Justification::centred, 1);
}

void Rack_ListBox::paintOverChildren (juce::Graphics& g)
{
    auto area = getLocalBounds();
    if (const auto& bar = getVerticalScrollBar(); bar.isVisible())
        area.removeFromRight (bar.getWidth());
    if (const auto& bar = getHorizontalScrollBar(); bar.isVisible())
        area.removeFromBottom (bar.getHeight());

    const auto x = (float) area.getRight();
    g.setColour (background.GetOutlineColor());
    g.drawLine (x, 0.0f, x, (float) getHeight(), background.GetOutlineThickness());

    Rack_KeyboardFocus::PaintFocus (g, this, area, "List-Keyboard-Focus");
}

void Rack_ListBox::paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool selected)
{
    if (row >= getNumRows())
        return;

    const auto textColour = paintRowBackground (row, g, width, height, selected);
    const int x = paintRowPictures (row, g, height, selected);
    int right = width;

    if (owner.shouldShowRevealIcon (this, row))
    {
        right -= revealWidth;
        reveal.SetBackgroundInfoID (selected ? "List-Reveal-Button-On" : "List-Reveal-Button-Off");
        reveal.PaintBackground (g, { right, 0, revealWidth, height }, 1.0f);
    }

    paintRowText (row, g, { x, 0, right - x, height }, selected, textColour);

    g.setColour (background.GetOutlineColor());
    g.drawLine (0.0f, (float) height, (float) width, (float) height, 2.0f);
}

juce::Colour Rack_ListBox::paintRowBackground (int row, juce::Graphics& g, int width, int height,
                                               bool selected)
{
    auto* look = GetRackLookAndFeel();
    const auto inner = juce::Rectangle<int> (width, height).reduced (3);
    juce::Colour fill, text;

    if (owner.getColourOverrides (this, row, fill, text))
    {
        g.setColour (fill);
        g.fillRect (inner);
        return text;
    }
    else if (selected)
    {
        g.fillAll (look->getColor (hasKeyboardFocus (true) ? chosenColour : quietChosenColour));
    }
    return {};
}

int Rack_ListBox::paintRowPictures (int row, juce::Graphics& g, int height, bool selected)
{
    int x = 0;
    if (owner.hasLockedColumn (this))
    {
        x = lockColumn;
        if (const auto* lock = Rack_Images::getDrawable (Rack_Resources::lock_svg);
            lock != nullptr && owner.isLocked (this, row))
            lock->drawWithin (g, juce::Rectangle<int> (2, 2, 8, height - 4).toFloat(), centred, 1.0f);
    }

    juce::Image* image = nullptr;
    juce::Drawable* drawable = nullptr;
    int inset = 0;
    if (owner.getRowImage (this, row, selected, image))
    {
        if (image != nullptr)
            Rack_Images::DrawImageWithin (g, *image, x + 6, 2, height - 8, height - 4, centred);
        x += getRowHeight();
    }
    else if (owner.getRowDrawable (this, row, selected, drawable, inset))
    {
        const auto area = juce::Rectangle<int> (x, 0, height, height).reduced (inset);
        if (drawable != nullptr && ! area.isEmpty())
            drawable->drawWithin (g, area.toFloat(), centred, 1.0f);
        x += getRowHeight();
    }
    return x;
}

void Rack_ListBox::paintRowText (int row, juce::Graphics& g, juce::Rectangle<int> area, bool selected,
                                 juce::Colour override)
{
    const auto* record = Rack_LookAndFeelMgr::Get()->GetButtonInfo ("List-View-Row");
    const auto text = GetDisplayedText (row);
    if (record == nullptr || text.isEmpty())
        return;

    auto font = record->font.GetFont();
    if (owner.shouldUseItalic (this, row))
        font.setItalic (true);
    g.setFont (font);
    g.setColour (! override.isTransparent() ? override
                 : selected                 ? record->font.colorOn
                                            : record->font.colorOff);

    const auto place = record->insetText.subtractedFrom (area);
    GetRackLookAndFeel()->drawText (g, text, place.getX(), place.getY(), place.getWidth(), place.getHeight(),
                                    juce::Justification::centredLeft, 1);
}
