/*
 * Gives JUCE's popup menus the bar's look: the menu code asks these overrides for font and item
 * size while it lays out, then has them prepare the window and paint background and items.
 */
#pragma once

#include "ZTToolkit.h"

/** The bar's menus: narrow, black, with a picture behind each item. */
class PluginBarMenuLookAndFeel : public juce::LookAndFeel_V3
{
public:
    enum Kind
    {
        settingsMenu = 1,
        helpMenu = 2
    };

    /* The size and both pictures are const, so a menu of the other kind needs an object of its
       own. */
    explicit PluginBarMenuLookAndFeel (Kind);

    juce::Font getPopupMenuFont() override;
    void getIdealPopupMenuItemSize (const juce::String& text, bool isSeparator, int standardHeight,
                                    int& width, int& height) override;
    void drawPopupMenuBackground (juce::Graphics&, int width, int height) override;
    void preparePopupMenuWindow (juce::Component&) override;
    void drawPopupMenuItem (juce::Graphics&, const juce::Rectangle<int>& area, bool isSeparator,
                            bool isActive, bool isHighlighted, bool isTicked, bool hasSubMenu,
                            const juce::String& text, const juce::String& shortcut,
                            const juce::Drawable* icon, const juce::Colour* textColour) override;

private:
    const juce::Point<int> itemSize;
    const juce::Image selected, notSelected;
};
