#pragma once

#include "strips/Rack_ChannelStripSection.h"
#include "widgets/Rack_PopoverListener.h"
#include "widgets/Rack_TextButton.h"
#include "window/Rack_DoToAllHelper.h"

#include <set>

/** The name plate of a strip. On an input it is also the handle of the whole channel: a click renames it, a right click
    offers more, and while the console has a tool armed, a press or a swipe applies that to every channel it meets. */
class Rack_ChannelStripLabel : public Rack_ChannelStripSection,
                               public Rack_PopoverListener,
                               public Rack_ButtonOwner,
                               public Rack_DoToAllHelper,
                               public juce::Timer
{
public:
    explicit Rack_ChannelStripLabel (Rack_Window&);
    ~Rack_ChannelStripLabel() override;

    void updateChannel() override;
    void resized() override;
    void paint (juce::Graphics&) override {}

    void buttonClicked (juce::Button*) override;
    void PaintContent (Rack_Button*, juce::Graphics&, juce::Rectangle<int>, bool isMouseOver,
                       bool isDown) override;
    bool SetupButtonPopup (Rack_Button*, const juce::MouseEvent&, bool isPopupClick,
                           juce::PopupMenu&) override;
    void HandleButtonPopup (Rack_Button*, bool isPopupClick, int itemId) override;
    bool HandleMouseDown (Rack_Button*, const juce::MouseEvent&) override;
    bool HandleMouseDrag (Rack_Button*, const juce::MouseEvent&) override;
    bool HandleMouseUp (Rack_Button*, const juce::MouseEvent&) override;
    void EndMouseGesture() override;

    void PopoverClosed (Rack_Popover*) override;
    bool CanMovePopoverSelection (Rack_Popover*, EPopoverSelDir) override;
    void MovePopoverSelection (Rack_Popover*, EPopoverSelDir) override;
    /** What is open for a channel goes to the strip that shows it now. */
    static void TakePopover (Rack_Popover&, EChannelArea, int channel);

    void RegisterMixerCallbackMethods() override;
    void ChannelNameChanged (EChannelArea, int) override;
    void ChannelIDChanged (EChannelArea, int) override;
    void StereoChannelChanged (EChannelArea, int) override;
    void ActiveChannelChanged (EChannelArea, int) override;
    void InsertChanged (EChannelArea, int channel, int insert) override;
    void IsolationChanged (int channel) override;
    void ChannelShownChanged (EChannelArea, int) override;
    void ChannelHiddenChanged (EChannelArea, int) override;
    void DeviceOnlineChanged (int) override { repaint(); }

    void timerCallback() override { stopTimer(); }

private:
    bool isPlainInput() { return GetChannelArea() == kAreaInput && ! IsTalkback(); }
    const void* getOperationIcon();
    /** Does what the armed tool does, once for each channel and press. */
    void applyOperation (int channel);
    /** The next channel in that direction with a strip; -1 without one. */
    int findNeighbour (EPopoverSelDir);
    void takePopover (Rack_Popover&);
    void toggleStereo();

    Rack_TextButton name;
    Rack_Background swatch;
    juce::var dragValue; ///< what the present press sets, once it is known
    std::set<int> visited;
    EVidurevOperation pressed = kVidurevOperationNone; ///< the tool of the present press

    static std::set<Rack_ChannelStripLabel*> sChannelStripLabels;
};
