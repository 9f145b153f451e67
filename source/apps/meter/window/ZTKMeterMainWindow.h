#pragma once

#include "meter/window/ZTKMeterContentComp.h"

/** The meter window: small enough to stay in a corner of the screen. Its size follows its content. Closing it ends the
    program, and a file that is dropped on it is opened. */
class ZTKMeterMainWindow : public juce::DocumentWindow, public juce::FileDragAndDropTarget
{
public:
    ZTKMeterMainWindow();
    ~ZTKMeterMainWindow() override;

    bool Initialize() { return true; }

    /** Shows what the units do now. */
    void Update() { content->Update(); }

    void lookAndFeelChanged() override;
    void visibilityChanged() override;
    void resized() override;
    void paint (juce::Graphics&) override;
    void closeButtonPressed() override;

    bool isInterestedInFileDrag (const juce::StringArray&) override { return true; }
    void filesDropped (const juce::StringArray& files, int x, int y) override;

    juce::PopupMenu MakeMenu() const;

private:
    void menuButtonPressed();

    ZTKMeterContentComp* content = nullptr; // owned by the window as its content
    std::unique_ptr<juce::Button> menuButton, closeButton, minimiseButton;

    JUCE_DECLARE_NON_COPYABLE (ZTKMeterMainWindow)
};
