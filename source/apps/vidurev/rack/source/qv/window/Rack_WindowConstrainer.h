#pragma once

#include "window/Rack_WindowRef.h"

#include "ZTToolkit.h"

/** The sizes that a window's page allows; 0 is no limit. The console page grows by whole strips. */
class Rack_WindowConstrainer : public juce::ComponentBoundsConstrainer, public Rack_WindowRef
{
public:
    explicit Rack_WindowConstrainer (Rack_Window&);

    /** Each resizes the window at once when it breaks the new limit. */
    void SetMinWidth (int);
    void SetMinHeight (int);
    void SetMaxWidth (int);
    void SetMaxHeight (int);

    int GetMinWidth() const { return minWidth; }
    int GetMinHeight() const { return minHeight; }
    int GetMaxWidth() const { return maxWidth; }
    int GetMaxHeight() const { return maxHeight; }

    /** Takes the limits of the page that is shown. */
    void AdjustConstraints();

    void checkBounds (juce::Rectangle<int>& bounds, const juce::Rectangle<int>& previous,
                      const juce::Rectangle<int>& limits, bool isStretchingTop, bool isStretchingLeft,
                      bool isStretchingBottom, bool isStretchingRight) override;

    /** A window without a frame that is exactly as large as the monitor passes for a full-screen one, and window managers let no
        plug-in's window lie over it. It gets a line less. */
    static juce::Rectangle<int> leaveLineFree (juce::Rectangle<int> bounds);

private:
    void setLimit (int& limit, int value);

    int minWidth = 0, minHeight = 0, maxWidth = 0, maxHeight = 0;
};
