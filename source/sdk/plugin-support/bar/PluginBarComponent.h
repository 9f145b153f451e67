#pragma once

#include "bar/PluginBarImages.h"
#include "bar/PluginBarLink.h"
#include "bar/PluginBarMenuLookAndFeel.h"

/** The strip at the lower edge of a plug-in's editor: a menu for its settings, a switch for zero latency, a menu with
    help. It sits in the host's window. Message thread only.
*/
class PluginBarComponent : public juce::Component, private juce::Button::Listener, private juce::Timer
{
public:
    static constexpr int height = 24;

    /** What the plug-in offers in its bar. */
    enum Features
    {
        canLoadPreset = 1,
        canSavePreset = 2,
        canCopySettings = 4,
        canPasteSettings = 8,
        hasZeroLatency = 16
    };

    PluginBarComponent (std::shared_ptr<PluginBarLink> plugIn, int features);
    ~PluginBarComponent() override;

    /** Puts the bar into the host's window, along the lower edge. */
    void makeNativeWindow (void* window);
    void removeNativeWindow();

    /** Within the host's window. A bar that is given more height is drawn as much larger, where the host's screen wants
        that. False when the bar is there already. */
    bool setWindowPosition (juce::Rectangle<int>);
    float getDesktopScaleFactor() const override { return scale; }

    /** The user has turned from the bar to its host: an open menu closes, if `deferred` a moment later. False when none
        is open. The toolkit finds out by itself when another window gets the keyboard. */
    bool detectedLossOfFocus (bool deferred);

    void paint (juce::Graphics&) override;
    void resized() override;
    void visibilityChanged() override;
    bool keyPressed (const juce::KeyPress&) override;

private:
    void timerCallback() override;
    void buttonClicked (juce::Button*) override;

    bool shouldPassKeypressesToHost();
    bool isAAX();
    void initializePluginBarButton (juce::ImageButton&, const PluginBarPicture& strip);
    void updateButtonPictures();
    void updateDynamicControls();
    int getParameter (InternalPluginBarParams);

    void showSettingsPopupMenu();
    void showHelpPopupMenu();
    void showMenu (juce::PopupMenu&, juce::LookAndFeel&, juce::Button&, std::function<void (int)> chosen);

    const std::shared_ptr<PluginBarLink> plugIn;
    const int features;
    const PluginBarPicture background, rightBorder, separator, cardType, settingsStrip, zeroLatencyStrip,
        helpStrip;
    bool isDecoded = false; ///< all pictures are there; without them nothing is shown
    juce::ImageButton settingsButton, zeroLatencyButton, helpButton;
    PluginBarMenuLookAndFeel settingsLook, helpLook;

    void setScaleFor (int pixelHeight);

    juce::Rectangle<int> lastPosition; ///< in pixels
    float scale = 1;
    bool offersZeroLatency = false;
    bool isMenuShowing = false;
    bool hasLostFocus = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (PluginBarComponent)
};
