#pragma once

#include "widgets/Rack_Dialog.h"

class Rack_TextButton;

/** A message and a row of buttons. */
class Rack_Question : public Rack_Dialog, public juce::Button::Listener
{
public:
    /** Answers the index of the button pressed. Without buttons there are "Cancel" and "OK". What Escape and Return mean
        is -1 for the first and the last button; closing the dialog counts as Escape. */
    static int ask (juce::Component* source, const juce::String& title, const juce::String& message,
                    const std::vector<juce::String>* buttons = nullptr, int escapeResult = -1,
                    int returnResult = -1);

    Rack_Question (juce::Component* source, const juce::String& title, const juce::String& message,
                   const std::vector<juce::String>* buttons, int escapeResult, int returnResult);

    void createViews() override;
    int doModalLoop() override;
    void resized() override;
    bool keyPressed (const juce::KeyPress&) override;
    void buttonClicked (juce::Button*) override;

private:
    const juce::String message;
    const std::vector<juce::String> labels;
    int escapeResult, returnResult;
    Rack_StaticText* messageView = nullptr;
    std::vector<Rack_TextButton*> buttons;
};
