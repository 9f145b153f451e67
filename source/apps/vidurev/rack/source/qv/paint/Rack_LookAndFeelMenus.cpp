// How the console draws popup menus and menu bars.

#include "look/ZTFrame.h"
#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"

namespace
{
// Null if the skin has no such record, so callers check it, as they do for barItemRecord().
const Rack_ButtonInfo* popupItemRecord()
{
    return Rack_LookAndFeelMgr::Get()->GetButtonInfo ("Popup-Menu-Item");
}
const Rack_ButtonInfo* barItemRecord() { return Rack_LookAndFeelMgr::Get()->GetButtonInfo ("Menu-Bar-Item"); }

void drawPlate (juce::Graphics& g, const char* recordId, int width, int height)
{
    // A skin without this record simply gets no plate.
    if (const auto* record = Rack_LookAndFeelMgr::Get()->GetBackgroundInfo (recordId))
        Rack_Images::DrawCached9SliceImageWithID (g, record->img, 0, 0, width, height, record->retna, 1.0f);
}

void drawSeparator (juce::Graphics& g, float width, float middle)
{
    // A dark line with a light one right below it looks engraved. The cast picks the withAlpha()
    // that counts from 0 to 255; the float one counts from 0 to 1.
    g.setColour (juce::Colours::black.withAlpha (static_cast<juce::uint8> (34)));
    g.drawLine (8.0f, middle, width - 8.0f, middle);
    g.setColour (juce::Colours::white.withAlpha (static_cast<juce::uint8> (51)));
    g.drawLine (8.0f, middle + 1.0f, width - 8.0f, middle + 1.0f);
}
} // namespace

juce::Font Rack_LookAndFeel::getPopupMenuFont()
{
    const auto* record = popupItemRecord();
    return record != nullptr ? record->font.GetFont() : juce::Font (19.0f);
}

void Rack_LookAndFeel::getIdealPopupMenuItemSize (const juce::String& text, bool isSeparator, int,
                                                  int& idealWidth, int& idealHeight)
{
    // Fixed heights, whatever standard height the toolkit suggests. Separators and empty texts
    // leave the caller's idealWidth as it came in.
    idealHeight = isSeparator ? 10 : 40;
    if (isSeparator || text.isEmpty())
        return;

    const auto font = getPopupMenuFont();
    // Two font heights are for the column of ticks and icons in drawPopupMenuItem(), the third is
    // spare room on the right. A font of 19 and a text of 100 ask for 157; the item then has 157 -
    // 38 - 4 = 115 for the text.
    idealWidth = static_cast<int> (3.0f * font.getHeight() + static_cast<float> (font.getStringWidth (text)));
}

void Rack_LookAndFeel::drawPopupMenuBackground (juce::Graphics& g, int width, int height)
{
    drawPlate (g, "Popup-Menu-Background", width, height);
    // After the plate, which fills the whole menu and would cover the frame.
    ZTFrame::paint (g, { width, height });
}

void Rack_LookAndFeel::preparePopupMenuWindow (juce::Component& menu) { ZTFrame::cutCorners (menu); }

void Rack_LookAndFeel::drawPopupMenuItem (juce::Graphics& g, const juce::Rectangle<int>& area,
                                          bool isSeparator, bool isActive, bool isHighlighted, bool isTicked,
                                          bool hasSubMenu, const juce::String& text,
                                          const juce::String& shortcut, const juce::Drawable* icon,
                                          const juce::Colour*)
{
    // Only the size of the area counts; everything is placed from the item's own top left corner.
    const int width = area.getWidth(), height = area.getHeight();
    const auto right = static_cast<float> (width);
    const float middle = 0.5f * static_cast<float> (height);

    // Handled before the record is looked up, so separators appear even if the skin has none for
    // items.
    if (isSeparator)
    {
        drawSeparator (g, right, middle);
        return;
    }

    const auto* record = popupItemRecord();
    if (record == nullptr)
        return;

    const auto& insets = record->insetBackground;
    const auto plate = insets.subtractedFrom (juce::Rectangle<int> (width, height));
    if (isHighlighted)
    {
        g.setColour (findColour (juce::PopupMenu::highlightedBackgroundColourId));
        g.fillRect (plate);
    }
    g.setColour (isHighlighted ? record->font.colorOn : record->font.colorOff);
    // Has to follow setColour(), which would undo it. The faded colour then serves the text, the
    // tick, the shortcut and the arrow, so don't set another colour further down.
    if (! isActive)
        g.setOpacity (0.3f);

    const auto menuFont = getPopupMenuFont();
    // Shrinks the font only where the item is too low for it: 40 high allows 30.7, so a 19 stays,
    // while 20 high brings it down to 15.4.
    const auto font =
        menuFont.withHeight (juce::jmin (menuFont.getHeight(), static_cast<float> (height) / 1.3f));
    g.setFont (font);

    // The text starts here whether or not there is a tick or an icon, which keeps the texts of a
    // menu in line.
    const int column = static_cast<int> (2.0f * font.getHeight());
    if (icon != nullptr)
    {
        // An icon takes the place of the tick. It is made smaller if need be, but never larger.
        icon->drawWithin (g, plate.withWidth (column - 4).toFloat(),
                          juce::RectanglePlacement::centred | juce::RectanglePlacement::onlyReduceInSize,
                          1.0f);
    }
    else if (isTicked)
    {
        const auto tick = getTickShape (1.0f);
        // One ascent high and centred on the item's middle; the tick keeps its proportions inside.
        const juce::Rectangle<float> place (static_cast<float> (insets.getLeft()),
                                            middle - font.getAscent() * 0.5f, static_cast<float> (column - 4),
                                            font.getAscent());
        g.fillPath (tick, tick.getTransformToScaleToFit (place, true));
    }

    drawText (g, text, column, insets.getTop() + 1, width - column - 4, plate.getHeight(),
              juce::Justification::centredLeft, 1);

    if (shortcut.isNotEmpty())
    {
        g.setFont (font.withStyle (juce::Font::plain).withHorizontalScale (0.95f));
        // Right-aligned in the space after the column, ending 8 pixels before the item's edge.
        drawText (g, shortcut, column, 0, width - column - 8, height, juce::Justification::centredRight, 1);
    }

    if (hasSubMenu)
    {
        const float ascent = menuFont.getAscent();
        // Measured from the right by the item's height, while the arrow's size comes from the
        // menu's font before any shrinking. At 200 by 40 with an ascent of 15 it runs from x = 176
        // to its tip at 185.
        const float x = right - 0.6f * static_cast<float> (height);
        juce::Path arrow;
        arrow.addTriangle (x, middle - ascent * 0.5f, x, middle + ascent * 0.5f, x + 0.6f * ascent, middle);
        g.fillPath (arrow);
    }
}

//======================================================================================================================
juce::Font Rack_LookAndFeel::getMenuBarFont (juce::MenuBarComponent&, int, const juce::String&)
{
    const auto* record = barItemRecord();
    return record != nullptr ? record->font.GetFont() : getFont (6, 0);
}

int Rack_LookAndFeel::getMenuBarItemWidth (juce::MenuBarComponent& bar, int index, const juce::String& text)
{
    const auto* record = barItemRecord();
    const int recordWidth = record != nullptr ? record->boundsBackground.getWidth() : 0;
    // The bar's height is added as a margin, half on each side since the text is centred. In a bar
    // 30 high a text of 70 gets 100; one of 40 would get 70 and is raised to 80, if the record is
    // missing or gives no width.
    return juce::jmax (recordWidth != 0 ? recordWidth : 80,
                       getMenuBarFont (bar, index, text).getStringWidth (text) + bar.getHeight());
}

void Rack_LookAndFeel::drawMenuBarBackground (juce::Graphics& g, int width, int height, bool,
                                              juce::MenuBarComponent&)
{
    drawPlate (g, "Menu-Bar-Background", width, height);
}

void Rack_LookAndFeel::drawMenuBarItem (juce::Graphics& g, int width, int height, int index,
                                        const juce::String& text, bool isMouseOverItem, bool isMenuOpen, bool,
                                        juce::MenuBarComponent& bar)
{
    const auto* record = barItemRecord();
    if (record == nullptr)
        return;

    g.setFont (record->font.GetFont());
    // Being disabled goes first: neither the mouse nor an open menu then brings the "on" colour.
    if (! bar.isEnabled())
        g.setColour (record->font.colorOff.withMultipliedAlpha (0.5f));
    else
        g.setColour (isMouseOverItem || isMenuOpen ? record->font.colorOn : record->font.colorOff);
    g.drawFittedText (text, 0, 0, width, height, juce::Justification::centred, 1);

    auto* model = bar.getModel();
    // The overlay stands between items, so the last one goes without: of three names only 0 and 1
    // get it. The text must be drawn before this return.
    if (model == nullptr || index >= model->getMenuBarNames().size() - 1)
        return;

    const auto& inset = record->insetOverlay;
    // The right inset is also the strip's width. With insets of 2 on the right and 4 above and
    // below, an item of 100 by 30 gets a strip at 98, 4 that is 2 wide and 22 high.
    Rack_Images::DrawCached9SliceImageWithID (g, record->imgOverlay, width - inset.getRight(), inset.getTop(),
                                              inset.getRight(), height - inset.getTopAndBottom(),
                                              record->background.retna, 1.0f);
}
