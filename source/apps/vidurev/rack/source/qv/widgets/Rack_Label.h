#pragma once

#include "ZTToolkit.h"

class Rack_EditText;

/** The toolkit's label inside a Rack_EditText, in the colours and fonts of the skin. */
class Rack_Label : public juce::Label
{
public:
    explicit Rack_Label (Rack_EditText&);

    /** The record of the field around it. */
    const juce::String& GetButtonInfoID() const;
    void takeSkin();

    /** 0 is no limit. */
    void openEditor (int maxLength);

    void paint (juce::Graphics&) override;
    void resized() override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;
    void inputAttemptWhenModal() override;

protected:
    juce::TextEditor* createEditorComponent() override;
    void editorShown (juce::TextEditor*) override;
    void textWasEdited() override;
    void textEditorTextChanged (juce::TextEditor&) override;
    void textEditorReturnKeyPressed (juce::TextEditor&) override;
    void textEditorEscapeKeyPressed (juce::TextEditor&) override;
    void textEditorFocusLost (juce::TextEditor&) override;

private:
    /** Opens the next field, or the one before; false where there is no other. */
    bool goOn (bool backwards);
    void placeEditor();

    Rack_EditText& field;
    /** The toolkit reports a lost focus like a pressed Return key. */
    bool returnWasPressed = false;

    friend class Rack_TextEditor;
};
