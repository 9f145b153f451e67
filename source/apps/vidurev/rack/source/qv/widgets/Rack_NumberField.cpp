/*
 * Reads a number out of free text and hands it to onNumber, then shows what getShown answers,
 * which may differ from what was typed.
 */
#include "widgets/Rack_NumberField.h"

#include "window/SetShown.h"

std::optional<double> Rack_NumberField::parse (const juce::String& text)
{
    // " -6,5 dB" becomes "-6.5", since reading stops at the first other character. A lone "-" has
    // no digit and gives nothing.
    const auto number =
        text.trimStart().replaceCharacter (',', '.').initialSectionContainingOnly ("+-.0123456789");
    if (! number.containsAnyOf ("0123456789"))
        return {};

    constexpr double largest = 1.0e9;
    return juce::jlimit (-largest, largest, number.getDoubleValue());
}

void Rack_NumberField::Update()
{
    if (getShown != nullptr)
        SetShown (*this, getShown());
}

void Rack_NumberField::take()
{
    if (const auto number = parse (GetText()); number && onNumber != nullptr)
        onNumber (*number);
}

/** Where there is no other field, the keyboard stays in this one. */
bool Rack_NumberField::textEditorTabKeyPressed (bool shift)
{
    // onNumber may delete this field, so no member is touched afterwards unless the pointer still
    // holds.
    const juce::Component::SafePointer<Rack_NumberField> self (this);
    take();
    return self == nullptr || Rack_EditText::textEditorTabKeyPressed (shift);
}

void Rack_NumberField::textWasEdited()
{
    const juce::Component::SafePointer<Rack_NumberField> self (this);
    take();

    if (self == nullptr)
        return;
    if (getShown != nullptr)
        SetText (getShown());
    Rack_EditText::textWasEdited();
}
