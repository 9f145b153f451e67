#pragma once

#include "ZTToolkit.h"

/** How everything looks that has no look of its own: dialogs, menus and the windows of the small programs. It is drawn
    with pictures that are built in.

    It also finds the typefaces of all programs: those of the "Fonts" folder's index, else an installed family, else the
    default one. Install it before any text is measured.
*/
class ZTKLookAndFeel : public juce::LookAndFeel_V3
{
public:
    /** Colours of its own, for findColour(). */
    enum ColourIds
    {
        accentColourId = 1,
        lightEdgeColourId = 2,
        darkEdgeColourId = 3,
        textColourId = 4,
        litTextColourId = 5,
        warningColourId = 6
    };

    /** Kinds of title-bar buttons beside the toolkit's own. */
    enum MeterWindowButtons
    {
        meterMenuButton = 100,
        meterCloseButton = 101,
        meterMinimiseButton = 102
    };

    ZTKLookAndFeel();
    ~ZTKLookAndFeel() override;

    /** The toolkit's default look when it is one of these, else null. */
    static ZTKLookAndFeel* getDefaultLookAndFeel();

    /** The default look from now on, for texts that are already there too, and that of all dialogs. */
    void install();

    static juce::String makeTypefaceKey (const juce::String& family, const juce::String& style);
    juce::Typeface::Ptr getTypefaceForFont (const juce::Font&) override;

    juce::Image getBackgroundBrush() const;

    /** The sizes of these are fixed; the argument isn't used. */
    juce::Font getBoldFont (float) const;
    juce::Font getDefaultFont (float) const;
    juce::Font getDefaultListFont (float) const;
    juce::Font getLogoFont (float) const;
    juce::Font getStaticLabelFont() const;

    /** For all text buttons from now on. */
    void setTextButtonFont (const juce::Font&);

    /** The dark glass behind a value. */
    void drawGlassReadout (juce::Graphics&, int x, int y, int width, int height, float alpha) const;

    void drawMeterWindowTitleBar (juce::DocumentWindow&, juce::Graphics&, int width, int height,
                                  int titleSpaceX, int titleSpaceWidth, const juce::Image* icon,
                                  bool drawTitleTextOnLeft);

    //==================================================================================================================
    juce::Font getPopupMenuFont() override;
    juce::Font getMenuBarFont (juce::MenuBarComponent&, int index, const juce::String& text) override;
    juce::Font getComboBoxFont (juce::ComboBox&) override;
    juce::Font getLabelFont (juce::Label&) override;

    void drawPopupMenuBackground (juce::Graphics&, int width, int height) override;
    void preparePopupMenuWindow (juce::Component&) override;
    void drawPopupMenuItem (juce::Graphics&, const juce::Rectangle<int>& area, bool isSeparator,
                            bool isActive, bool isHighlighted, bool isTicked, bool hasSubMenu,
                            const juce::String& text, const juce::String& shortcut,
                            const juce::Drawable* icon, const juce::Colour* textColour) override;
    void drawMenuBarBackground (juce::Graphics&, int width, int height, bool isMouseOver,
                                juce::MenuBarComponent&) override;

    void drawDocumentWindowTitleBar (juce::DocumentWindow&, juce::Graphics&, int width, int height,
                                     int titleSpaceX, int titleSpaceWidth, const juce::Image* icon,
                                     bool drawTitleTextOnLeft) override;
    juce::Button* createDocumentWindowButton (int buttonType) override;
    void positionDocumentWindowButtons (juce::DocumentWindow&, int titleBarX, int titleBarY,
                                        int titleBarWidth, int titleBarHeight, juce::Button* minimise,
                                        juce::Button* maximise, juce::Button* close, bool onLeft) override;

    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool isMouseOver,
                               bool isButtonDown) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isMouseOver, bool isButtonDown) override;
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool isMouseOver,
                           bool isButtonDown) override;
    void drawImageButton (juce::Graphics&, juce::Image*, int x, int y, int width, int height,
                          const juce::Colour& overlay, float opacity, juce::ImageButton&) override;
    int getAlertWindowButtonHeight() override { return 34; }

    void drawProgressBar (juce::Graphics&, juce::ProgressBar&, int width, int height, double progress,
                          const juce::String& text) override;

    void drawComboBox (juce::Graphics&, int width, int height, bool isButtonDown, int buttonX, int buttonY,
                       int buttonWidth, int buttonHeight, juce::ComboBox&) override;
    void drawGroupComponentOutline (juce::Graphics&, int width, int height, const juce::String& text,
                                    const juce::Justification&, juce::GroupComponent&) override;

    void drawScrollbar (juce::Graphics&, juce::ScrollBar&, int x, int y, int width, int height,
                        bool isScrollbarVertical, int thumbStart, int thumbSize, bool isMouseOver,
                        bool isMouseDown) override;
    void drawScrollbarButton (juce::Graphics&, juce::ScrollBar&, int width, int height, int buttonDirection,
                              bool isScrollbarVertical, bool isMouseOver, bool isButtonDown) override;
    bool areScrollbarButtonsVisible() override { return true; }
    int getDefaultScrollbarWidth() override { return 34; }
    int getScrollbarButtonSize (juce::ScrollBar&) override { return 22; }

    void drawLinearSlider (juce::Graphics&, int x, int y, int width, int height, float position,
                           float minPosition, float maxPosition, juce::Slider::SliderStyle,
                           juce::Slider&) override;
    juce::Label* createSliderTextBox (juce::Slider&) override;

    void drawTooltip (juce::Graphics&, const juce::String& text, int width, int height) override;

private:
    void addCustomTypefaces();
    void setColours();

    juce::Image background, titleBar;
    juce::Typeface::Ptr regular, bold, boldCondensed;
    std::map<juce::String, juce::Typeface::Ptr> customTypefaces; ///< by makeTypefaceKey()
    std::optional<juce::Font> textButtonFont;

    /** While somebody has them, the window system doesn't read them anew from the home folder, whose server may give no answer. */
    std::vector<juce::MouseCursor> cursors;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ZTKLookAndFeel)
};
