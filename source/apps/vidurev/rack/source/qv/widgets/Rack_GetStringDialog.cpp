/*
 * Asks for one line of text in a modal dialog and hands it back only when the user confirms. get()
 * blocks in the modal loop; each change in the field comes back through TextChanged(), which lets
 * accepts decide whether OK is enabled. OK and Return meet in confirm() and end the loop with 1,
 * while CANCEL and Escape end it with 0.
 */
#include "widgets/Rack_GetStringDialog.h"

#include "widgets/Rack_StaticText.h"
#include "window/ZTKeys.h"

namespace
{
constexpr int width = 320, fieldWidth = 300, buttonWidth = 80, rowHeight = 40, labelHeight = 16;
}

bool Rack_GetStringDialog::get (juce::Component* source, const juce::String& title, const juce::String& label,
                                juce::String& text, Accepts accepts)
{
    Rack_GetStringDialog dialog (source, title, label, text, std::move (accepts));
    // 0 is the cancelled result, so the caller's text stays untouched.
    if (dialog.doModalLoop() == 0)
        return false;

    text = dialog.GetText();
    return true;
}

Rack_GetStringDialog::Rack_GetStringDialog (juce::Component* source, const juce::String& title,
                                            const juce::String& labelToShow, const juce::String& text,
                                            Accepts a)
    : Rack_Dialog (source, title), accepts (std::move (a)), labelText (labelToShow), initialText (text)
{
}

juce::String Rack_GetStringDialog::GetText() const { return field->GetText(); }

void Rack_GetStringDialog::createViews()
{
    label = add (new Rack_StaticText (labelText));
    label->SetFontInfoID ("Small-Label-Font");
    label->SetJustification (juce::Justification::centredLeft);

    field = add (new Rack_EditText (initialText));
    field->SetButtonInfoID ("Large-Text-Edit-Field");
    field->AddListener (this);

    cancelButton = addButton ("CANCEL", false, *this);
    okButton = addButton ("OK", true, *this);
    // Judges the initial text as well. It has to come after okButton is made, because
    // TextChanged() enables or disables that button.
    TextChanged (field);
    getContent().setSize (width, getContentHeight());
}

void Rack_GetStringDialog::resized()
{
    Rack_Dialog::resized();
    // createViews() makes okButton last, so once it is set the label, the field and cancelButton
    // exist too.
    if (okButton == nullptr)
        return;

    // Centres a column of the fixed width: content 320 wide gives x = 10, content 400 wide gives
    // 50.
    const int w = getContent().getWidth(), h = getContent().getHeight(), x = (w - width) / 2 + 10;
    int y = resizeHeader();
    label->setBounds (x, y + 4, fieldWidth, labelHeight);
    y += labelHeight;
    field->setBounds (x, y, fieldWidth, rowHeight);
    resizeMore (x, y + rowHeight);

    cancelButton->setBounds (w - 2 * buttonWidth, h - rowHeight, buttonWidth, rowHeight);
    okButton->setBounds (w - buttonWidth, h - rowHeight, buttonWidth, rowHeight);
}

void Rack_GetStringDialog::visibilityChanged()
{
    Rack_Dialog::visibilityChanged();
    if (isVisible() && field != nullptr)
        field->StartEditing (0);
}

bool Rack_GetStringDialog::keyPressed (const juce::KeyPress& key)
{
    if (! ZTKeys::isNone (key.getModifiers()) || ! key.isKeyCode (juce::KeyPress::returnKey))
        return Rack_Dialog::keyPressed (key);

    confirm();
    return true;
}

void Rack_GetStringDialog::buttonClicked (juce::Button* button)
{
    if (button == okButton)
        confirm();
    else
        exitModalState (0);
}

void Rack_GetStringDialog::TextChanged (Rack_EditText*)
{
    okButton->setEnabled (accepts == nullptr || accepts (GetText()));
}

void Rack_GetStringDialog::ReturnKeyPressed (Rack_EditText*) { confirm(); }
void Rack_GetStringDialog::EscapeKeyPressed (Rack_EditText*) { exitModalState (0); }

void Rack_GetStringDialog::confirm()
{
    // Return gets here without the OK button, so the text is judged again. A refused one opens the
    // field once more, since Return has closed its editor.
    TextChanged (field);
    if (okButton->isEnabled())
        exitModalState (1);
    else
        field->StartEditing (0);
}
