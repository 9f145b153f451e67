/*
 * A strip section with a single button that shows and flips the mixer's talkbackInPhysicalCR
 * value, which belongs to the whole mixer and not to a channel.
 */
#pragma once

#include "strips/Rack_ChannelStripSection.h"
#include "widgets/Rack_TextButton.h"
#include "window/Rack_DoToAllHelper.h"

/** Whether the talkback is heard in the control room, too. */
class Rack_TalkbackToMons : public Rack_ChannelStripSection,
                            public Rack_ButtonOwner,
                            public Rack_DoToAllHelper
{
public:
    explicit Rack_TalkbackToMons (Rack_Window&);

    void resized() override;
    void updateChannel() override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void TalkbackInPhysicalCRChanged() override;

    bool HandleMouseDown (Rack_Button*, const juce::MouseEvent&) override;
    bool HandleMouseDrag (Rack_Button*, const juce::MouseEvent&) override;
    bool HandleMouseUp (Rack_Button*, const juce::MouseEvent&) override;

private:
    /* Bound in the constructor; the mouse handlers compare addresses with it and return false for
       another button. */
    Rack_TextButton& toMonitor;
};
