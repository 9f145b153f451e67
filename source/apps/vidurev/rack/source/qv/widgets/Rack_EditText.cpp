#include "widgets/Rack_EditText.h"

#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "widgets/Rack_KeyboardFocus.h"
#include "widgets/Rack_Label.h"

Rack_EditText::Rack_EditText (const juce::String& text) : label (std::make_unique<Rack_Label> (*this))
{
    auto* look = GetRackLookAndFeel();
    const auto white = look->getColor (RackColor::value);

    addAndMakeVisible (*label);
    label->setEditable (true, false, false);
    label->setWantsKeyboardFocus (true);
    label->setFont (look->getFont (11, juce::Font::plain));
    label->setJustificationType (juce::Justification::centredLeft);
    label->setColour (juce::TextEditor::textColourId, white);
    label->setColour (juce::CaretComponent::caretColourId, white);
    SetButtonInfoID ("Text-Edit-Field");
    SetText (text);
}

Rack_EditText::~Rack_EditText() = default;

juce::String Rack_EditText::GetText() const { return label->getText (true); }
void Rack_EditText::SetText (const juce::String& text) { label->setText (text, juce::dontSendNotification); }
void Rack_EditText::SetJustification (juce::Justification j) { label->setJustificationType (j); }

void Rack_EditText::SetButtonInfoID (const juce::String& id)
{
    if (id != infoId)
    {
        infoId = id;
        label->takeSkin();
    }
    repaint();
}

Rack_ButtonInfo* Rack_EditText::GetButtonInfo() const
{
    return infoId.isEmpty() ? nullptr : Rack_LookAndFeelMgr::Get()->GetButtonInfo (infoId);
}

void Rack_EditText::StartEditing (int maxLength)
{
    juce::MessageManager::callAsync (
        [field = juce::Component::SafePointer<Rack_Label> (label.get()), maxLength]
        {
            if (field != nullptr)
                field->openEditor (maxLength);
        });
}

void Rack_EditText::GoOnHere (int maxLength) { label->openEditor (maxLength); }

bool Rack_EditText::IsBeingEdited() const { return label->isBeingEdited(); }
juce::TextEditor* Rack_EditText::GetCurrentTextEditor() const { return label->getCurrentTextEditor(); }

void Rack_EditText::resized() { label->setBounds (getLocalBounds()); }

void Rack_EditText::paintOverChildren (juce::Graphics& g)
{
    if (auto* editor = GetCurrentTextEditor())
        Rack_KeyboardFocus::PaintFocus (g, editor, getLocalBounds().reduced (1), "Field-Keyboard-Focus");
}

void Rack_EditText::enablementChanged()
{
    if (! isEnabled())
        label->hideEditor (true);
    label->setEnabled (isEnabled());
    label->setWantsKeyboardFocus (isEnabled());
}

//======================================================================================================================
void Rack_EditText::textEditorTextChanged()
{
    notify<Rack_EditTextListener> ([this] (Rack_EditTextListener& l) { l.TextChanged (this); });
}

void Rack_EditText::textEditorReturnKeyPressed()
{
    notify<Rack_EditTextListener> ([this] (Rack_EditTextListener& l) { l.ReturnKeyPressed (this); });
}

void Rack_EditText::textEditorEscapeKeyPressed()
{
    notify<Rack_EditTextListener> ([this] (Rack_EditTextListener& l) { l.EscapeKeyPressed (this); });
}

bool Rack_EditText::textEditorTabKeyPressed (bool shift)
{
    for (auto* listener : getListeners())
        if (auto* l = dynamic_cast<Rack_EditTextListener*> (listener))
            return l->TabKeyPressed (this, shift);
    return false;
}

void Rack_EditText::textWasEdited()
{
    notify<Rack_EditTextListener> ([this] (Rack_EditTextListener& l) { l.TextWasEdited (this); });
}
