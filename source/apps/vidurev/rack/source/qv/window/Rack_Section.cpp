#include "window/Rack_Section.h"

#include "window/Rack_Window.h"

Rack_Section::Rack_Section (Rack_Window& window)
    : Rack_WindowRef (window), Rack_SelectionListener (window), Rack_PreferencesListener (window),
      Rack_PathListener (window)
{
}

// They still reach for the section's window and mixer.
Rack_Section::~Rack_Section() { deleteAllChildren(); }

juce::Component* Rack_Section::GetComponentUnderMouse (juce::Component* component,
                                                       const juce::MouseEvent& event)
{
    auto* top = component->getTopLevelComponent();
    return top != nullptr ? top->getComponentAt (top->getLocalPoint (component, event.getPosition()))
                          : nullptr;
}
