#pragma once

#include "look/ZTKLookAndFeel.h"

/** The face of the small programs, with a bright key for the answer that Return gives. */
class LicenceLook : public ZTKLookAndFeel
{
public:
    /** A property of such a button. */
    static constexpr const char* isDefaultKey = "isDefaultKey";

    juce::Font getTextButtonFont (juce::TextButton&, int) override { return getBoldFont (0); }
    juce::Font getComboBoxFont (juce::ComboBox&) override { return getBoldFont (0); }
    juce::Font getLabelFont (juce::Label& label) override { return label.getFont(); }
    juce::Font getPopupMenuFont() override { return getBoldFont (0); }
    int getDefaultScrollbarWidth() override { return 14; }
    int getScrollbarButtonSize (juce::ScrollBar&) override { return 0; }

    /** This window's border is wide enough to be caught by the mouse, and the title bar lies below it. */
    void positionDocumentWindowButtons (juce::DocumentWindow&, int titleBarX, int titleBarY,
                                        int titleBarWidth, int titleBarHeight, juce::Button* minimise,
                                        juce::Button* maximise, juce::Button* close, bool onLeft) override;
    void drawResizableFrame (juce::Graphics&, int width, int height, const juce::BorderSize<int>&) override;
    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool isMouseOver,
                               bool isButtonDown) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isMouseOver, bool isButtonDown) override;
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool isMouseOver,
                           bool isButtonDown) override;
    void drawComboBox (juce::Graphics&, int width, int height, bool isButtonDown, int buttonX, int buttonY,
                       int buttonWidth, int buttonHeight, juce::ComboBox&) override;
    void positionComboBoxText (juce::ComboBox&, juce::Label&) override;
    void drawScrollbar (juce::Graphics&, juce::ScrollBar&, int x, int y, int width, int height,
                        bool isVertical, int thumbStart, int thumbSize, bool isMouseOver,
                        bool isMouseDown) override;
};
