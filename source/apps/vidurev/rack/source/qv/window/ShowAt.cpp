/*
 * Hides a component only if it is visible, really moves and isn't in use.
 */
#include "window/ShowAt.h"

#include "window/StGesture.h"

void ShowAt (juce::Component& component, juce::Rectangle<int> bounds)
{
    // Hiding would end a gesture inside, since StGesture stops once its control no longer shows.
    const auto isInUse = [&]
    {
        return component.hasKeyboardFocus (true) || component.isMouseButtonDown (true)
               || StGesture::isWithin (component);
    };
    if (component.isVisible() && component.getBounds() != bounds && ! isInUse())
        component.setVisible (false);

    component.setBounds (bounds);
    component.setVisible (true);
}
