#include "bar/PluginBarMenuLookAndFeel.h"

#include "bar/PluginBarImages.h"
#include "look/ZTFrame.h"
#include "look/ZTReadingOrder.h"
#include "platform/app/ZTWindowLayer.h"

PluginBarMenuLookAndFeel::PluginBarMenuLookAndFeel (Kind kind)
    : itemSize (kind == settingsMenu ? 119 : 55, 16),
      selected (PluginBarImages::get (kind == settingsMenu ? "plugbar_settingsselected_png"
                                                           : "plugbar_helpselected_png")),
      notSelected (PluginBarImages::get (kind == settingsMenu ? "plugbar_settingsnotselected_png"
                                                              : "plugbar_helpnotselected_png"))
{
    using Menu = juce::PopupMenu;
    setColour (Menu::backgroundColourId, juce::Colour (0xff000000));
    setColour (Menu::textColourId, juce::Colour (0xffffffff));
    setColour (Menu::highlightedBackgroundColourId, juce::Colour (0xff104040));
    setColour (Menu::highlightedTextColourId, juce::Colour (0xff40ffff));
}

juce::Font PluginBarMenuLookAndFeel::getPopupMenuFont() { return { "Geneva", 11.0f, juce::Font::plain }; }

void PluginBarMenuLookAndFeel::getIdealPopupMenuItemSize (const juce::String&, bool, int, int& width,
                                                          int& height)
{
    width = itemSize.x;
    height = itemSize.y;
}

void PluginBarMenuLookAndFeel::drawPopupMenuBackground (juce::Graphics& g, int width, int height)
{
    g.fillAll (findColour (juce::PopupMenu::backgroundColourId));
    ZTFrame::paint (g, { width, height });
}

void PluginBarMenuLookAndFeel::preparePopupMenuWindow (juce::Component& menu)
{
    ZTFrame::cutCorners (menu);
    ZTWindowLayer::lendKeyboard (menu); // what is chosen may ask for a name
}

void PluginBarMenuLookAndFeel::drawPopupMenuItem (juce::Graphics& g, const juce::Rectangle<int>& area, bool,
                                                  bool isActive, bool isHighlighted, bool, bool,
                                                  const juce::String& text, const juce::String&,
                                                  const juce::Drawable*, const juce::Colour* textColour)
{
    const int width = area.getWidth() - 4, height = area.getHeight() - 2;
    const bool isLit = isHighlighted && isActive;
    auto colour = textColour != nullptr ? *textColour : findColour (juce::PopupMenu::textColourId);
    if (isLit)
    {
        g.setColour (findColour (juce::PopupMenu::highlightedBackgroundColourId));
        g.fillRect (2, 1, width, height);
        colour = findColour (juce::PopupMenu::highlightedTextColourId);
    }

    g.setOpacity (isActive ? 1.0f : 0.8f);
    const auto& picture = isLit ? selected : notSelected;
    g.drawImageWithin (picture, 2, 1, width, height,
                       juce::RectanglePlacement::xLeft | juce::RectanglePlacement::doNotResize);

    auto font = getPopupMenuFont();
    font.setHeight (juce::jmin (font.getHeight(), (float) area.getHeight() / 1.3f));
    g.setFont (font);
    g.setColour (colour.withMultipliedAlpha (isActive ? 1.0f : 0.8f));
    constexpr float narrowest = 0.7f;
    g.drawFittedText (ZTReadingOrder::cutToFit (text, font, (float) width / narrowest), 6, 1, width, height,
                      juce::Justification::centredLeft, 1, narrowest);
}
