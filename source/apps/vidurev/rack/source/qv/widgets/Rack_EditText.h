#pragma once

#include "client/ZTBroadcaster.h"
#include "widgets/Rack_EditTextListener.h"

class Rack_ButtonInfo;
class Rack_Label;

/** A field for one line of text. A click opens it, Return and a click elsewhere keep what was typed, Escape doesn't.
    Its listeners are Rack_EditTextListeners. */
class Rack_EditText : public juce::Component, public ZTBroadcaster
{
public:
    explicit Rack_EditText (const juce::String& text);
    ~Rack_EditText() override;

    juce::String GetText() const;
    /** Notifies nobody. */
    void SetText (const juce::String&);
    void SetJustification (juce::Justification);

    void SetButtonInfoID (const juce::String&);
    const juce::String& GetButtonInfoID() const { return infoId; }
    Rack_ButtonInfo* GetButtonInfo() const;

    /** Opens the field in a moment, from any handler. 0 is no limit. */
    void StartEditing (int maxLength);
    /** The same at once, for who comes from another field: he types on. */
    void GoOnHere (int maxLength);
    bool IsBeingEdited() const;
    /** Null unless it is being edited. */
    juce::TextEditor* GetCurrentTextEditor() const;

    /** While set, Ctrl and a cursor key go to the parents, so a popover can move on. */
    void SetPassCommandArrows (bool shouldPass) { passCommandArrows = shouldPass; }
    bool PassesCommandArrows() const { return passCommandArrows; }

    void paintOverChildren (juce::Graphics&) override;
    void resized() override;
    void enablementChanged() override;

    /** What the editor reports; they tell the listeners. */
    virtual void textEditorTextChanged();
    virtual void textEditorReturnKeyPressed();
    virtual void textEditorEscapeKeyPressed();
    virtual bool textEditorTabKeyPressed (bool shift);
    virtual void textWasEdited();

private:
    juce::String infoId;
    std::unique_ptr<Rack_Label> label;
    bool passCommandArrows = false;

    JUCE_DECLARE_NON_COPYABLE (Rack_EditText)
};
