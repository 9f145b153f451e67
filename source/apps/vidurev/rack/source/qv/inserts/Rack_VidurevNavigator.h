#pragma once

#include "widgets/Rack_BlinkListener.h"
#include "widgets/Rack_ButtonOwner.h"
#include "widgets/Rack_PopoverListener.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_Section.h"

#include <array>

class Rack_ComboBox;
class Rack_SilkScreen;
class Rack_TextButton;

/** The column at the left of the console: the menu, the four views, the modifiers or sends that go with the view, and what
    clears clips and solos. An armed modifier changes what a click on a strip does; it ends by itself after a while.
*/
class Rack_VidurevNavigator : public Rack_Section,
                              public Rack_MixerListener,
                              public Rack_BlinkListener,
                              public Rack_ButtonOwner,
                              public Rack_PopoverListener,
                              public juce::ComboBox::Listener
{
public:
    explicit Rack_VidurevNavigator (Rack_Window&);

    /** The way to another mixer when this one has gone. */
    juce::Component& GetSettingsButton();

    void UpdateGUI();
    void SetVidurevDisplay (EVidurevDisplay);
    /** Whether the modifiers have something to work on in this view. */
    bool ShowInsertOperations();

    //==================================================================================================================
    void paint (juce::Graphics&) override;
    void resized() override;
    bool keyPressed (const juce::KeyPress&) override;
    void focusGained (FocusChangeType) override { repaint(); }
    void focusLost (FocusChangeType) override { repaint(); }
    void blink() override;

    void buttonClicked (juce::Button*) override;
    bool HandleMouseDown (Rack_Button*, const juce::MouseEvent&) override;
    bool HandleMouseDrag (Rack_Button*, const juce::MouseEvent&) override;
    bool SetupButtonPopup (Rack_Button*, const juce::MouseEvent&, bool isPopupClick,
                           juce::PopupMenu&) override;
    void HandleButtonPopup (Rack_Button*, bool isPopupClick, int itemId) override;
    void comboBoxChanged (juce::ComboBox*) override;
    void PopoverClosed (Rack_Popover*) override;

    //==================================================================================================================
    void SelectionChanged() override;
    void VidurevSelectionChanged() override;
    void VidurevOperationChanged() override;
    void DisplayedDelayGroupChanged() override;
    void ShowSendChanged() override { resized(); }
    void ShowMainWithSendsChanged() override { resized(); }
    void EnteredShowHideInputs() override { resized(); }
    void preferenceChanged (ERackPreference) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void DelayCompChanged() override;
    void ChannelNameChanged (EChannelArea, int channel) override;
    void ChannelIDChanged (EChannelArea, int channel) override;
    void SoloChanged (int input) override;
    void ClipsChanged (EChannelArea, int channel, int side) override;
    void HasMonitorSectionChanged() override;
    void ActiveChannelChanged (EChannelArea, int channel) override;

private:
    /** A button that arms an operation of the console. */
    struct Modifier
    {
        EVidurevOperation operation;
        Rack_TextButton* button;
    };

    Rack_TextButton& addButton (const juce::String& text, const char* record, bool blinks = false,
                                const char* componentID = "");
    Rack_SilkScreen& addFrame (const char* text);

    void layOutBottom();
    int getMiddle() const;
    int layOutMiddle();
    int getViewHeight();
    int getNumActiveSends();
    int layOutSends (int x, int y, int width);
    int layOutDelayGroups (int y);
    void updateVisibility();

    void updateDisplayButtons();
    void updateDelayGroupButtons();
    void updateDelayCompsPopup();
    void updateClearButtons();
    int findDisplay (const juce::Component*) const;
    void copyToSends();
    void clickSend (int send);
    EVidurevOperation getOperation();

    Rack_Background displayPanel{ "Display-Nav" };
    int viewHeight = 0; ///< of each view's button
    Rack_Background& topPanel;
    Rack_TextButton& menu;
    std::array<Rack_TextButton*, 4> displays;
    Rack_SilkScreen& modifiersFrame;
    std::array<Modifier, 4> modifiers;
    Rack_SilkScreen& showFrame;
    Rack_TextButton& mix;
    Rack_SilkScreen& parametersFrame;
    Rack_TextButton &setDefault, &done;
    Rack_SilkScreen& bottomPanel;
    Rack_TextButton &snapshots, &settings, &copyToSendsButton;
    juce::Label& compensationLabel;
    Rack_ComboBox& delayComps;
    Rack_SilkScreen& clearFrame;
    Rack_TextButton &clips, &solo;

    std::vector<Rack_TextButton*> sends;       ///< by send; made as they are needed, and kept
    std::vector<Rack_TextButton*> delayGroups; ///< by group
};
