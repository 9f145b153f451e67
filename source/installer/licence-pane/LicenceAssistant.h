#pragma once

#include "licence-pane/EULA_PluginPane.h"

/** Two pages: the licence, and what was recorded of the user's answer. */
class LicenceAssistant : public juce::Component
{
public:
    /** `close` is called when the user is done. */
    LicenceAssistant (const juce::File& folderOfLicences, std::function<void()> close);

    EULA_PluginPane& getPane() { return pane; }

    void paint (juce::Graphics&) override;
    void resized() override;
    bool keyPressed (const juce::KeyPress&) override;

private:
    void goBack();
    void goOn();
    void showPage (bool isLast);
    void updateLabels();
    juce::Rectangle<int> pageArea() const;

    EULA_PluginPane pane;
    juce::Label closingTitle, closingText;
    juce::TextButton PreviousButton, NextButton;
    bool isOnLastPage = false;
    const std::function<void()> close;
};
