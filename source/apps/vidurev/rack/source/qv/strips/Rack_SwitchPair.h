#pragma once

#include "strips/Rack_ChannelStripSection.h"
#include "widgets/Rack_TextButton.h"
#include "window/Rack_DoToAllHelper.h"

#include <set>

/** Two switches side by side on a strip. They show what the mixer says, not what was clicked; a drag sets the same on
    every strip that it passes. */
class Rack_SwitchPair : public Rack_ChannelStripSection, public Rack_ButtonOwner, public Rack_DoToAllHelper
{
public:
    /** Texts and skin records. */
    struct Face
    {
        const char *text, *record;
    };
    Rack_SwitchPair (Rack_Window&, Face left, Face right);

    void updateChannel() override;
    void resized() override;

    bool HandleMouseDown (Rack_Button*, const juce::MouseEvent&) override;
    bool HandleMouseDrag (Rack_Button*, const juce::MouseEvent&) override;
    bool HandleMouseUp (Rack_Button*, const juce::MouseEvent&) override;
    void EndMouseGesture() override;

protected:
    enum Side
    {
        kLeft,
        kRight
    };
    virtual bool isOn (Side) = 0;
    virtual void set (Side, int channel, bool on) = 0;
    /** What a press makes of the switch. */
    virtual bool stateAfterPress (Side side) { return ! isOn (side); }

    bool isLeft (const Rack_Button* button) const { return button == &left; }

private:
    Side sideOf (const Rack_Button* button) const { return isLeft (button) ? kLeft : kRight; }

    Rack_TextButton left, right;
    std::optional<bool> newState; ///< what the present press sets
    std::set<int> passed;         ///< the channels that have it
};
