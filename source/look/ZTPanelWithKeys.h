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
    ZTPanelWithKeys (const juce::String& title, bool canBePushed);

    /** They stand as they were added; the bright one comes last. */
    void addKey (const juce::String& text, bool isBright, std::function<void()> pressed);
    void placeKeys();

    int getNumKeys() const { return keys.size(); }
    int getWidthOfKeys() const;

private:
    juce::OwnedArray<ZTPanelKey> keys;
    juce::ComponentDragger dragger;
    const bool canBePushed;
    bool isPushed = false;

    JUCE_DECLARE_NON_COPYABLE (ZTPanelWithKeys)
};
