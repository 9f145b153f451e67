#pragma once

#include "paint/ZTLRUCache.h"

/** Numbers of colours, plain button backgrounds and font sizes. */
using ERackColor = int;
using ERackBkColor = int;
using ERackFont = int;

/** The roles that some of the numbers have. */
namespace RackColor
{
constexpr ERackColor panel = 15, column = 14, plate = 13, edge = 11, well = 17, plateBlue = 56;
constexpr ERackColor text = 38, value = 37;
constexpr ERackColor amber = 55, red = 41, green = 48, blue = 54, yellow = 50, cyan = 19;
} // namespace RackColor

/** How every window of the console looks: numbered colours, backgrounds and fonts for the views, and the toolkit's own
    controls drawn from the skin. Use it under the message manager's lock.
*/
class Rack_LookAndFeel : public juce::LookAndFeel_V3
{
public:
    Rack_LookAndFeel();
    ~Rack_LookAndFeel() override;

    /** Itself, made ready. */
    Rack_LookAndFeel* Get();

    //==================================================================================================================
    /** Sets the toolkit's colours and has the skin loaded. */
    virtual void Initialize();

    virtual juce::Font getTextEditorFont();

    /** Red for a number that isn't known. */
    virtual juce::Colour getColor (ERackColor);

    virtual void setLabelColors (juce::Component* owner, juce::Label*);

    /** Flags are the toolkit's, bold and italic. */
    virtual juce::Font getMainFont (int styleFlags, float height);
    virtual float getFontSize (ERackFont);
    virtual juce::Font getFont (ERackFont, int styleFlags);

    virtual void paintInsetButtonWithColor (juce::Graphics&, float x, float y, float width, float height,
                                            juce::String text, ERackBkColor);
    virtual void paintInsetButton (juce::Graphics&, float x, float y, float width, float height,
                                   juce::String text, bool on);

    virtual juce::String getTypefaceName();
    /** For all fonts from now on. */
    virtual void setTypefaceName (juce::String);

    /** In the current font and colour; squeezed to 0.7 of its width at most, then shortened. */
    virtual void drawText (juce::Graphics&, const juce::String&, int x, int y, int width, int height,
                           const juce::Justification&, int maximumLines);
    virtual void drawBeveledText (juce::Graphics&, const juce::String&, int x, int y, int width, int height,
                                  const juce::Justification&, int maximumLines);

    /** A plain button background, stretched; nothing for -1 and for numbers that aren't known. */
    virtual void drawBackground (juce::Graphics&, ERackBkColor, int x, int y, int width, int height);

    //==================================================================================================================
    void drawScrollbarButton (juce::Graphics&, juce::ScrollBar&, int width, int height, int buttonDirection,
                              bool isScrollbarVertical, bool isMouseOver, bool isButtonDown) override;
    void drawScrollbar (juce::Graphics&, juce::ScrollBar&, int x, int y, int width, int height,
                        bool isScrollbarVertical, int thumbStart, int thumbSize, bool isMouseOver,
                        bool isMouseDown) override;
    int getDefaultScrollbarWidth() override;

    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool isMouseOver,
                               bool isButtonDown) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isMouseOver, bool isButtonDown) override;
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool isMouseOver,
                           bool isButtonDown) override;

    void fillTextEditorBackground (juce::Graphics&, int width, int height, juce::TextEditor&) override;

    void drawPopupMenuBackground (juce::Graphics&, int width, int height) override;
    void preparePopupMenuWindow (juce::Component&) override;
    void drawPopupMenuItem (juce::Graphics&, const juce::Rectangle<int>& area, bool isSeparator,
                            bool isActive, bool isHighlighted, bool isTicked, bool hasSubMenu,
                            const juce::String& text, const juce::String& shortcut,
                            const juce::Drawable* icon, const juce::Colour* textColour) override;
    juce::Font getPopupMenuFont() override;
    void getIdealPopupMenuItemSize (const juce::String& text, bool isSeparator, int standardHeight,
                                    int& idealWidth, int& idealHeight) override;

    void drawMenuBarBackground (juce::Graphics&, int width, int height, bool isMouseOver,
                                juce::MenuBarComponent&) override;
    int getMenuBarItemWidth (juce::MenuBarComponent&, int index, const juce::String& text) override;
    juce::Font getMenuBarFont (juce::MenuBarComponent&, int index, const juce::String& text) override;
    void drawMenuBarItem (juce::Graphics&, int width, int height, int index, const juce::String& text,
                          bool isMouseOverItem, bool isMenuOpen, bool isMouseOverBar,
                          juce::MenuBarComponent&) override;

    juce::Font getComboBoxFont (juce::ComboBox&) override;
    void positionComboBoxText (juce::ComboBox&, juce::Label&) override;
    void drawLabel (juce::Graphics&, juce::Label&) override;

    void drawLinearSliderBackground (juce::Graphics&, int x, int y, int width, int height, float position,
                                     float minPosition, float maxPosition, juce::Slider::SliderStyle,
                                     juce::Slider&) override;
    void drawLinearSliderThumb (juce::Graphics&, int x, int y, int width, int height, float position,
                                float minPosition, float maxPosition, juce::Slider::SliderStyle,
                                juce::Slider&) override;
    int getSliderThumbRadius (juce::Slider&) override;

    void drawCornerResizer (juce::Graphics&, int width, int height, bool isMouseOver,
                            bool isMouseDragging) override;
    void fillResizableWindowBackground (juce::Graphics&, int width, int height, const juce::BorderSize<int>&,
                                        juce::ResizableWindow&) override;
    /** The toolkit would draw lines over the content where a window can be taken by its edge. */
    void drawResizableFrame (juce::Graphics&, int, int, const juce::BorderSize<int>&) override {}
    void drawResizableWindowBorder (juce::Graphics&, int width, int height, const juce::BorderSize<int>&,
                                    juce::ResizableWindow&) override;
    void drawDocumentWindowTitleBar (juce::DocumentWindow&, juce::Graphics&, int width, int height,
                                     int titleSpaceX, int titleSpaceWidth, const juce::Image* icon,
                                     bool drawTitleTextOnLeft) override;
    juce::Button* createDocumentWindowButton (int buttonType) override;
    void positionDocumentWindowButtons (juce::DocumentWindow&, int titleBarX, int titleBarY,
                                        int titleBarWidth, int titleBarHeight, juce::Button* minimise,
                                        juce::Button* maximise, juce::Button* close, bool onLeft) override;

    void drawCallOutBoxBackground (juce::CallOutBox&, juce::Graphics&, const juce::Path&,
                                   juce::Image&) override;

    /** What tells laid-out texts apart. */
    struct FittedTextKey
    {
        juce::String text;
        juce::Font font;
        int width, height;
        int justification;
        int maximumLines;

        bool operator<(const FittedTextKey&) const;
    };

private:
    ZTLRUCache<FittedTextKey, juce::GlyphArrangement> fittedTexts;

    static juce::String sRackTypeFaceName;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (Rack_LookAndFeel)
};

/** The one that all windows of the console share; made by the first call. */
Rack_LookAndFeel* GetRackLookAndFeel();
