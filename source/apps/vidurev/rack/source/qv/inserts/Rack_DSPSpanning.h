#pragma once

#include "strips/Rack_Fader.h"
#include "widgets/Rack_Press.h"

/** A switch that says over how many DSPs the plug-ins of one unit may spread. */
class Rack_DSPSpanning : public Rack_Fader
{
public:
    explicit Rack_DSPSpanning (Rack_Window&);

    void SetDevice (int device);
    /** The switch's position, 0 at the left. */
    int GetSelectedIndex() const { return selected; }
    bool ShowKnob() override { return false; }

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override {}
    void mouseUp (const juce::MouseEvent&) override;
    void mouseEnter (const juce::MouseEvent&) override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void MaxSpansChanged (int device) override;
    void ActiveSpansChanged (int device) override;
    void SessionChanged() override;

private:
    int getPositionAt (int x) const;
    int getSpansAt (int position) const { return 2 * (numSteps - 1 - position); }
    void showSpans();
    void hover (const juce::MouseEvent&, bool);

    int numSteps = 3, selected = 0, device = -1;
    int mouseX = -1; ///< while it hovers
    bool pressed = false;
    Rack_Press press;
};
