#pragma once

#include "widgets/Rack_Knob.h"
#include "window/Rack_PathListener.h"
#include "window/StGesture.h"

/** One parameter of a plug-in: a knob when it has no steps, else a switch, three buttons or a menu. It always shows what
    the engine has. */
class Rack_DynamicParameter : public juce::Component,
                              public Rack_WindowRef,
                              public Rack_PathListener,
                              private juce::Slider::Listener
{
public:
    Rack_DynamicParameter (Rack_Window&, EChannelArea, int channel, int insert, int parameter);
    ~Rack_DynamicParameter() override;

    /** Takes name and steps from the engine's description, and follows the values from then on. */
    void ParseInsertParameters (const juce::var& description);

    void resetPaths() override;
    void updatePath (const juce::String& path, const juce::var& value, const juce::var& parameters) override;

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void sliderValueChanged (juce::Slider*) override;
    void choose (const juce::String& choice);
    void chooseAt (int y);
    void showMenu();
    void paintChoice (juce::Graphics&, int row, const juce::String& choice, int background);

    const EChannelArea area;
    const int channel, insert, parameter;
    juce::String name, displayText, currentChoice;
    juce::StringArray choices;
    juce::String valuePath, displayPath, choicePath;
    std::unique_ptr<Rack_Knob> knob;  ///< null for a parameter with steps
    std::unique_ptr<StGesture> slide; ///< over three buttons
    int slidOver = -1;
    bool isMenuOpen = false;
};
