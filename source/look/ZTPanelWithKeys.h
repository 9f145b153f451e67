#pragma once

#include "ZTToolkit.h"

class ZTPanelKey;

/** What questions and lists of files have in common: the row of keys below, with the bright one at the right, the edge of
    a window of their own, and that they come to the front when somebody clicks beside them. One that leaves the other
    windows alone can be pushed aside by its title. */
class ZTPanelWithKeys : public juce::Component
{
public:
    ~ZTPanelWithKeys() override;

    void paintOverChildren (juce::Graphics&) override;
    void inputAttemptWhenModal() override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;

protected:
    /** @param remark  goes with the program's name, where that stands above the title */
    ZTPanelWithKeys (const juce::String& title, bool canBePushed, const juce::String& remark = {});

    /** The title, and above it the program's name when it comes beside other programs, or when nobody here has asked for it:
        else one wouldn't know whose it is. */
    void paintHeader (juce::Graphics&, juce::Rectangle<int>, bool isWarning = false) const;

    /** They stand as they were added; the bright one comes last. */
    void addKey (const juce::String& text, bool isBright, std::function<void()> pressed);
    void placeKeys();

    int getNumKeys() const { return keys.size(); }
    int getWidthOfKeys() const;

private:
    juce::OwnedArray<ZTPanelKey> keys;
    juce::ComponentDragger dragger;
    const bool canBePushed;
    juce::String whose;
    bool isPushed = false;

    JUCE_DECLARE_NON_COPYABLE (ZTPanelWithKeys)
};
