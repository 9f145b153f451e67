#pragma once

#include "widgets/Rack_Dialog.h"
#include "widgets/Rack_EditText.h"

class Rack_TextButton;

/** Asks for a text. */
class Rack_GetStringDialog : public Rack_Dialog, public Rack_EditTextListener, public juce::Button::Listener
{
public:
    /** Says whether a text can be confirmed. */
    using Accepts = std::function<bool (const juce::String&)>;

    /** False when it was cancelled; then the text is as before. */
    static bool get (juce::Component* source, const juce::String& title, const juce::String& label,
                     juce::String& text, Accepts = {});

    Rack_GetStringDialog (juce::Component* source, const juce::String& title, const juce::String& label,
                          const juce::String& text, Accepts = {});

    juce::String GetText() const;

    void createViews() override;
    void resized() override;
    void visibilityChanged() override;
    bool keyPressed (const juce::KeyPress&) override;
    void buttonClicked (juce::Button*) override;
    void TextChanged (Rack_EditText*) override;
    void ReturnKeyPressed (Rack_EditText*) override;
    void EscapeKeyPressed (Rack_EditText*) override;

protected:
    virtual int getContentHeight() { return 144; }
    /** Places more rows below the field and answers the next free y. */
    virtual int resizeMore (int x, int y) { return y; }

private:
    void confirm();

    const Accepts accepts;
    const juce::String labelText, initialText;
    Rack_StaticText* label = nullptr;
    Rack_EditText* field = nullptr;
    Rack_TextButton *cancelButton = nullptr, *okButton = nullptr;
};
