#pragma once

#include "widgets/Rack_Dialog.h"

/** A message and a row of buttons. */
class Rack_Question : public Rack_Dialog, public juce::Button::Listener
{
public:
    /** Answers the index of the button pressed. Without buttons there are "Cancel" and "OK". What Escape and Return mean
        is -1 for the first and the last button; a question that is closed, or that nobody can see, counts as Escape. */
    static int ask (juce::Component* source, const juce::String& title, const juce::String& message,
                    const std::vector<juce::String>* buttons = nullptr, int escapeResult = -1,
                    int returnResult = -1);

    /** From now on the engine's questions look like the console's. */
    static void ShowEngineQuestions();

    Rack_Question (juce::Component* source, const juce::String& title, const juce::String& message,
                   const std::vector<juce::String>* buttons, int returnResult);

    /** The button pressed, or ZTDialogs::cancelled. */
    int doModalLoop() override;

    void createViews() override;
    void resized() override;
    bool keyPressed (const juce::KeyPress&) override;
    void buttonClicked (juce::Button*) override;

private:
    void choose (int index);

    const juce::String message;
    const std::vector<juce::String> labels;
    const int returnResult;
    int chosen;
    Rack_StaticText* messageView = nullptr;
    std::vector<Rack_TextButton*> buttons;
};
