#include "settings/ShowChoices.h"
#include "platform/app/ZTCapitals.h"

namespace
{
constexpr int millisecondsToNextLook = 100;

bool shows (const juce::ComboBox& box, const std::vector<Choice>& choices)
{
    if (box.getNumItems() != (int) choices.size())
        return false;

    for (int i = 0; i < box.getNumItems(); ++i)
        if (! (choices[(size_t) i]
               == Choice{ box.getItemText (i), box.getItemId (i), box.isItemEnabled (box.getItemId (i)) }))
            return false;
    return true;
}
} // namespace

void ShowChoices (juce::ComboBox& box, const std::vector<Choice>& choices, int selectedId)
{
    // What waits for the menu to close is dropped when something newer has been shown.
    static const juce::Identifier latest ("latestChoices"), lastShown ("shownChoice");
    auto& properties = box.getProperties();
    const int number = (int) properties[latest] + 1;
    properties.set (latest, number);

    // The box tells of a choice by a message, and what it would tell then is what it shows by then.
    const bool hasNewChoice =
        properties.contains (lastShown) && (int) properties[lastShown] != box.getSelectedId();
    properties.set (lastShown, box.getSelectedId());

    if (box.isPopupActive() || hasNewChoice)
    {
        juce::Timer::callAfterDelay (
            millisecondsToNextLook,
            [safe = juce::Component::SafePointer<juce::ComboBox> (&box), choices, selectedId, number]
            {
                if (safe != nullptr && (int) safe->getProperties()[latest] == number)
                    ShowChoices (*safe, choices, selectedId);
            });
        return;
    }

    if (! shows (box, choices))
    {
        box.clear (juce::dontSendNotification);
        for (const auto& choice : choices)
        {
            box.addItem (choice.text, choice.id);
            box.setItemEnabled (choice.id, choice.isEnabled);
        }
    }
    box.setSelectedId (selectedId, juce::dontSendNotification);
    properties.set (lastShown, box.getSelectedId());
}

std::vector<Choice> MakeChoices (const std::vector<juce::String>& texts)
{
    std::vector<Choice> choices;
    for (const auto& text : texts)
        choices.push_back ({ ZTCapitals (text), (int) choices.size() + 1 });
    return choices;
}

int FindChoice (const std::vector<juce::String>& texts, const juce::String& wanted)
{
    for (size_t i = 0; i < texts.size(); ++i)
        if (texts[i].equalsIgnoreCase (wanted))
            return (int) i + 1;
    return 0;
}
