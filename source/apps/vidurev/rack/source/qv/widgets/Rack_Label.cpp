/*
 * Shows the text of a Rack_EditText and lays an editor over it while the user types. openEditor()
 * first closes another label's open editor, then shows its own, which createEditorComponent()
 * builds from the skin's record. Rack_TextEditor sorts out the special keys; the label lets
 * juce::Label keep or drop the text and then reports to the field. Those reports can end in the
 * label's deletion, so safe pointers are checked before members are used again.
 */
#include "widgets/Rack_Label.h"

#include "look/ZTCompletedTypeface.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "platform/app/ZTWindowLayer.h"
#include "widgets/Rack_CalloutBox.h"
#include "widgets/Rack_EditText.h"
#include "window/ZTKeys.h"

namespace
{
ZTLanguage getLanguage()
{
    // English serves as long as there is no localization manager.
    const auto* manager = ZTLocalizationMgr::Get();
    return manager != nullptr ? manager->GetLanguage() : kEnglish;
}

bool isArrow (const juce::KeyPress& key)
{
    return key.isKeyCode (juce::KeyPress::upKey) || key.isKeyCode (juce::KeyPress::downKey)
           || key.isKeyCode (juce::KeyPress::leftKey) || key.isKeyCode (juce::KeyPress::rightKey);
}
} // namespace

/** Leaves to the field what it has to say about some keys. */
class Rack_TextEditor : public juce::TextEditor
{
public:
    Rack_TextEditor (Rack_EditText& f, Rack_Label& l) : juce::TextEditor (l.getName()), field (f), label (l)
    {
    }

    bool keyPressed (const juce::KeyPress& key) override
    {
        // An untaken key travels on to the parents, which is what the popover needs.
        if (field.PassesCommandArrows() && ZTKeys::isOnlyCommand (key.getModifiers()) && isArrow (key))
            return false;
        if (key.isKeyCode (juce::KeyPress::tabKey))
        {
            const bool isBack = key.getModifiers().isShiftDown();
            // The field is asked first, and only its refusal moves on to the next label. If both
            // decline, the key goes to the parents.
            return field.textEditorTabKeyPressed (isBack) || label.goOn (isBack);
        }

        // The toolkit would wait with these two, and take keys that are meant for whoever gets the keyboard then. Both
        // delete the editor.
        if (key == juce::KeyPress (juce::KeyPress::returnKey))
        {
            // Set before the call, as this is how the label tells a pressed key from other calls
            // of the same handler. Afterwards the editor is gone, so no member may be touched.
            label.returnWasPressed = true;
            label.textEditorReturnKeyPressed (*this);
            return true;
        }
        if (key.isKeyCode (juce::KeyPress::escapeKey))
        {
            label.textEditorEscapeKeyPressed (*this);
            return true;
        }

        // These two are the text's alone. It hands them on when it has no step left, and the mix would lose its last one.
        const auto keys = key.getModifiers();
        // Rebuilding the key from its code drops the modifiers, which are then tested on their
        // own.
        const bool isForHistory = juce::KeyPress (key.getKeyCode()) == juce::KeyPress ('Z')
                                  && (ZTKeys::isOnlyCommand (keys) || ZTKeys::isCommandAndShift (keys));
        return juce::TextEditor::keyPressed (key) || isForHistory;
    }

private:
    Rack_EditText& field;
    Rack_Label& label;
};

//======================================================================================================================
Rack_Label::Rack_Label (Rack_EditText& owner) : field (owner) {}

const juce::String& Rack_Label::GetButtonInfoID() const { return field.GetButtonInfoID(); }

void Rack_Label::takeSkin()
{
    const auto* record = field.GetButtonInfo();
    if (record == nullptr)
        return;

    const auto& font = record->font;
    setFont (font.GetFont (getLanguage()));
    setBorderSize (record->insetText);
    setColour (textColourId, font.colorOn);
    setColour (juce::TextEditor::textColourId, font.colorOn);
    setColour (juce::CaretComponent::caretColourId, font.colorOn);
    setColour (juce::TextEditor::highlightColourId, font.colorHighlight);
    setColour (juce::TextEditor::highlightedTextColourId, font.colorSelected);
}

void Rack_Label::openEditor (int maxLength)
{
    // It has the keyboard until it is closed.
    const SafePointer<Rack_Label> self (this);
    // Closing the other editor keeps its text and runs its callbacks, which may delete this label;
    // hence the check of self.
    if (auto* other = dynamic_cast<Rack_Label*> (getCurrentlyModalComponent());
        other != nullptr && other != this)
        other->hideEditor (false);
    if (self == nullptr)
        return;

    showEditor();
    if (auto* editor = getCurrentTextEditor(); editor != nullptr && maxLength != 0)
        editor->setInputRestrictions (maxLength);
}

void Rack_Label::paint (juce::Graphics& g)
{
    // Fetched at each paint, so the font follows the current language and record.
    if (const auto* record = field.GetButtonInfo())
        setFont (record->font.GetFont (getLanguage()));
    juce::Label::paint (g);
}

void Rack_Label::resized()
{
    juce::Label::resized();
    placeEditor();
}

void Rack_Label::mouseUp (const juce::MouseEvent& e)
{
    // A popup click must not open the editor.
    if (isEnabled() && ! ZTKeys::isPopupClick (e))
        juce::Label::mouseUp (e);
}

void Rack_Label::mouseDoubleClick (const juce::MouseEvent& e)
{
    if (isEnabled())
        juce::Label::mouseDoubleClick (e);
}

void Rack_Label::inputAttemptWhenModal()
{
    if (! Rack_CalloutBox::IsHandAtMouse())
        return;

    // Looked up before hideEditor(), whose callbacks may delete this label; from there on only the
    // local box is used.
    const SafePointer<Rack_CalloutBox> box (findParentComponentOfClass<Rack_CalloutBox>());
    hideEditor (false);

    // One click outside is enough for both.
    if (box != nullptr && ! box->contains (box->getMouseXYRelative()))
        box->inputAttemptWhenModal();
}

//======================================================================================================================
bool Rack_Label::goOn (bool backwards)
{
    auto* const all = findKeyboardFocusContainer();
    if (all == nullptr)
        return false;

    std::vector<Rack_Label*> labels;
    for (auto* part : juce::KeyboardFocusTraverser().getAllComponents (all))
        if (auto* label = dynamic_cast<Rack_Label*> (part))
            labels.push_back (label);
    const auto own = std::find (labels.begin(), labels.end(), this);
    // With no other label to go to, Tab isn't taken.
    if (own == labels.end() || labels.size() < 2)
        return false;

    const auto count = labels.size(), index = (size_t) (own - labels.begin());
    // Wraps around at both ends. Of three labels, the first goes back to (0 + 2) % 3 = 2 and the
    // last goes on to (2 + 1) % 3 = 0. Adding count - 1 keeps the unsigned index from falling
    // below zero.
    labels[(index + (backwards ? count - 1 : 1)) % count]->openEditor (0);
    return true;
}

juce::TextEditor* Rack_Label::createEditorComponent()
{
    const auto* record = field.GetButtonInfo();
    auto* editor = new Rack_TextEditor (field, *this);
    editor->applyFontToAllText (ZTCompletedTypeface::forTyping (
        record != nullptr ? record->font.GetFont (getLanguage()) : getLookAndFeel().getLabelFont (*this)));
    editor->setJustification (getJustificationType());
    editor->setIndents (editor->getLeftIndent(), 0); // or it stands lower than the label's own text
    editor->setBorder ({});
    // placeEditor() insets the editor by insetTextEdit, so the indent makes up the rest: with left
    // insets of 8 for the text and 5 for the editor it is 3, and the text doesn't shift on
    // opening.
    editor->setIndents (record != nullptr ? record->insetText.getLeft() - record->insetTextEdit.getLeft() : 0,
                        0);
    // Hands on the caret and highlight colours that takeSkin() has set on the label.
    copyAllExplicitColoursTo (*editor);
    return editor;
}

void Rack_Label::editorShown (juce::TextEditor* editor)
{
    // Placed first, so that whoever is told about the editor finds it at its final size.
    placeEditor();
    juce::Label::editorShown (editor);
}

void Rack_Label::placeEditor()
{
    const auto* record = field.GetButtonInfo();
    // Does nothing while the editor is closed, so resized() can call it at any time.
    if (auto* editor = getCurrentTextEditor(); editor != nullptr && record != nullptr)
        editor->setBounds (record->insetTextEdit.subtractedFrom (getLocalBounds()));
}

void Rack_Label::textWasEdited() { field.textWasEdited(); }

void Rack_Label::textEditorTextChanged (juce::TextEditor& editor)
{
    const juce::Component::SafePointer<Rack_Label> self (this);
    juce::Label::textEditorTextChanged (editor);

    // The base class may have closed the editor or caused the label's deletion; then there is no
    // typing left to report.
    if (self != nullptr && isBeingEdited())
        field.textEditorTextChanged();
}

void Rack_Label::textEditorReturnKeyPressed (juce::TextEditor& editor)
{
    const juce::Component::SafePointer<Rack_Label> self (this);
    // Read and cleared before the base call, after which the label may be gone. The field hears of
    // Return only when the key was pressed, and by then the editor is closed.
    const bool wasPressed = std::exchange (returnWasPressed, false);
    juce::Label::textEditorReturnKeyPressed (editor);

    if (self != nullptr && wasPressed)
        field.textEditorReturnKeyPressed();
}

void Rack_Label::textEditorEscapeKeyPressed (juce::TextEditor& editor)
{
    const juce::Component::SafePointer<Rack_Label> self (this);
    // The base class drops the typed text first, so the field's listeners already see the old one.
    juce::Label::textEditorEscapeKeyPressed (editor);

    if (self != nullptr)
        field.textEditorEscapeKeyPressed();
}

/** The keyboard may be away for a moment only, while the desktop hands it over. That is no end of the text. */
void Rack_Label::textEditorFocusLost (juce::TextEditor& editor)
{
    // If another component has the keyboard, or none is on its way, the loss is real and the usual
    // handling ends the edit.
    if (getCurrentlyFocusedComponent() != nullptr || ! ZTWindowLayer::isKeyboardOnItsWay())
        return juce::Label::textEditorFocusLost (editor);

    constexpr int lookAgainMs = 50;
    juce::Timer::callAfterDelay (lookAgainMs,
                                 [label = SafePointer<Rack_Label> (this), lost = SafePointer (&editor)]
                                 {
                                     // Nothing to do if the editor was closed meanwhile or has the
                                     // keyboard again. Otherwise the same question is asked anew,
                                     // which may mean another wait of 50 ms.
                                     if (label != nullptr && lost != nullptr
                                         && ! lost->hasKeyboardFocus (true))
                                         label->textEditorFocusLost (*lost);
                                 });
}
