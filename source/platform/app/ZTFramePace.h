#pragma once

#include "ZTToolkit.h"

/** Lets a top-level window's frames rest while nothing in it changes. The toolkit looks for something to paint as often as
    the screen shows a picture, which costs more than all else that a window does when nobody touches it. The first change
    brings the usual pace back. Message thread only. */
class ZTFramePace : private juce::AsyncUpdater
{
public:
    explicit ZTFramePace (juce::Component& window);
    ~ZTFramePace() override;

private:
    class ChangeWatch;

    void frameShown();
    void windowChanged();
    void handleAsyncUpdate() override;

    juce::Component& window;
    bool isResting = false, hasChanged = true;
    juce::uint32 lastFrame = 0, lastChange = 0;
    juce::VBlankAttachment frames;

    JUCE_DECLARE_NON_COPYABLE (ZTFramePace)
};
