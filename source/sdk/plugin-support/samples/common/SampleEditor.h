#pragma once

#include "samples/common/SampleEffect.h"

/** The editor of a sample plug-in: its parameters side by side, and the plug-in bar below them.

    It has its own connection to the window system and no thread: it lives from the host's idle calls.
*/
class SampleEditor
{
public:
    /** In pixels, without the bar. */
    static juce::Point<int> getSize (const SampleEffect::Facts&, float scale);
    static int getBarHeight (float scale);

    /** Null when the window system can't be reached. */
    static std::unique_ptr<SampleEditor> open (SampleEffect&, IZTKPlug&, void* hostWindow, float scale);
    ~SampleEditor();

    /** How large the host's screen wants things. */
    void setScale (float);

    void idle();

private:
    struct Window;

    /** Where a parameter can be taken hold of, and the whole column that it has. */
    struct Control
    {
        juce::Rectangle<float> column, handle;
    };

    SampleEditor (SampleEffect&, IZTKPlug&, std::unique_ptr<Window>);

    void placeBar();
    static std::vector<Control> layOut (const SampleEffect::Facts&);
    juce::Image paint() const;
    void paintControl (juce::Graphics&, int index) const;

    void pointerPressed (juce::Point<float>, bool isDouble);
    void pointerMoved (juce::Point<float>, bool isFine);
    void pointerReleased();
    void wheelMoved (juce::Point<float>, int notches);
    void change (int parameter, float value);
    void turnHeld (float value);
    int findControl (juce::Point<float>) const;

    /** Round the knob that is held: from 0 at its lower left end to 1 at its right. */
    float placeOnCircle (juce::Point<float>) const;

    SampleEffect& effect;
    const std::vector<Control> controls;
    const std::unique_ptr<Window> window;
    const std::unique_ptr<IZTKPluginBar> bar;

    std::vector<float> shown; ///< the values in the picture; empty when it has to be painted
    int held = -1;            ///< the knob that the pointer holds
    juce::Point<float> last;  ///< where it was
    bool isAtPointer = false; ///< the knob points to where the pointer is
    float valueOfHand = 0;    ///< what the pointer has turned it to

    JUCE_DECLARE_NON_COPYABLE (SampleEditor)
};
