#pragma once

#include "monitor/Rack_LatchingPress.h"
#include "strips/Rack_ChannelStripSection.h"
#include "widgets/Rack_TextButton.h"
#include "window/Rack_DoToAllHelper.h"

/** The switch that opens the talkback microphone: a short press latches, a long one lasts as long as the hand. */
class Rack_Talkback : public Rack_ChannelStripSection, public Rack_ButtonOwner, public Rack_DoToAllHelper
{
public:
    explicit Rack_Talkback (Rack_Window&);

    void resized() override;
    void updateChannel() override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void TalkbackOnChanged() override;

    bool HandleMouseDown (Rack_Button*, const juce::MouseEvent&) override;
    bool HandleMouseDrag (Rack_Button*, const juce::MouseEvent&) override;
    bool HandleMouseUp (Rack_Button*, const juce::MouseEvent&) override;

private:
    Rack_TextButton& talk;
    std::unique_ptr<Rack_LatchingPress> press;
};
