/*
 * Keeps one component for each place and moves the keyboard to it by place. The components are
 * held by safe pointers, so one that was deleted reads as null and its place counts as empty.
 */
#include "widgets/Rack_KeyboardFocus.h"

#include "paint/Rack_Background.h"

void Rack_KeyboardFocus::Attach (EKeyboardFocus place, juce::Component* component)
{
    attached[place] = component;
}

void Rack_KeyboardFocus::Select (EKeyboardFocus place)
{
    const auto found = attached.find (place);
    if (found == attached.end() || found->second == nullptr)
        return;

    found->second->grabKeyboardFocus();
    // Reached only when the place had a component; otherwise the former place is still the last
    // one.
    lastFocus = place;
}

bool Rack_KeyboardFocus::HasFocus (EKeyboardFocus place) const
{
    const auto found = attached.find (place);
    return found != attached.end() && found->second != nullptr && found->second->hasKeyboardFocus (true);
}

EKeyboardFocus Rack_KeyboardFocus::GetFocus() const
{
    // Asks for the component itself, so a focused child yields kFocusNone here although HasFocus()
    // is true.
    for (const auto& [place, component] : attached)
        if (component != nullptr && component->hasKeyboardFocus (false))
            return place;
    return kFocusNone;
}

void Rack_KeyboardFocus::PaintFocus (juce::Graphics& g, juce::Component* component, juce::Rectangle<int> area,
                                     const juce::String& skinName)
{
    if (component == nullptr || component != juce::Component::getCurrentlyFocusedComponent())
        return;

    Rack_Background (skinName.isEmpty() ? "Keyboard-Focus" : skinName).PaintOutline (g, area);
}

void Rack_KeyboardFocus::GrabFocus (juce::Component* component)
{
    // The safe pointer becomes null if the component is deleted before the message runs.
    juce::MessageManager::callAsync (
        [target = juce::Component::SafePointer<juce::Component> (component)]
        {
            if (target != nullptr)
                target->grabKeyboardFocus();
        });
}
