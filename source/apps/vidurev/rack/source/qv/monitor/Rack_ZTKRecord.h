#pragma once

#include "strips/Rack_ChannelStripSection.h"
#include "widgets/Rack_TextButton.h"
#include "window/Rack_DoToAllHelper.h"

/** Whether a channel is recorded with its inserts: then the lights are on. A drag sets the strips that it passes. */
class Rack_ZTKRecord : public Rack_ChannelStripSection, public Rack_ButtonOwner, public Rack_DoToAllHelper
{
public:
    explicit Rack_ZTKRecord (Rack_Window&);

    void resized() override;
    void GetHeights (std::vector<int>&) override;
    void updateChannel() override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void RecordPreEffectsChanged (EChannelArea, int) override;

    bool HandleMouseDown (Rack_Button*, const juce::MouseEvent&) override;
    bool HandleMouseDrag (Rack_Button*, const juce::MouseEvent&) override;
    bool HandleMouseUp (Rack_Button*, const juce::MouseEvent&) override;
    void EndMouseGesture() override;

private:
    Rack_TextButton& insertSwitch;
    Rack_TextButton& lights;
    bool recordsBeforeInserts = false; ///< what the present gesture sets
};
