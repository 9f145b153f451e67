/*
 * A toggle that acts on the press itself: zoomIn remembers the target's bounds and its visible
 * siblings, hides these and fills the parent, and zoomOut undoes it. The toggle state tells
 * mouseDown which is due, so savedBounds is taken while the target is in its normal place.
 */
#include "widgets/Rack_ZoomButton.h"

#include "paint/Rack_Images.h"

Rack_ZoomButton::Rack_ZoomButton (Rack_BlinkManager* blinkManager, juce::Component* componentToZoom)
    : Rack_TextButton ({}, blinkManager), target (componentToZoom)
{
    constexpr int space = 6;
    SetMargin (space, 0);
    SetDrawables (Rack_Images::getDrawable (Rack_Resources::arrow_circle_down_white_svg),
                  Rack_Images::getDrawable (Rack_Resources::arrow_circle_up_white_svg), space);
}

void Rack_ZoomButton::mouseDown (const juce::MouseEvent&)
{
    if (getToggleState())
        zoomOut();
    else
        zoomIn();
}

void Rack_ZoomButton::zoomIn()
{
    auto* parent = target != nullptr ? target->getParentComponent() : nullptr;
    if (parent == nullptr)
        return;

    setToggleState (true, juce::dontSendNotification);
    savedBounds = target->getBounds();

    // Gathers first and hides afterwards, since hiding can run code that changes the parent's list
    // of children. Siblings that were hidden already aren't noted, so zoomOut leaves them hidden.
    for (auto* child : parent->getChildren())
        if (child != target && child->isVisible())
            hidden.emplace_back (child);
    for (auto& child : hidden)
        child->setVisible (false);

    target->setBounds (parent->getLocalBounds());
}

void Rack_ZoomButton::zoomOut()
{
    auto* parent = target != nullptr ? target->getParentComponent() : nullptr;
    if (parent == nullptr)
        return;

    setToggleState (false, juce::dontSendNotification);
    target->setBounds (savedBounds);

    // Takes the list out first, so the next zoom starts with an empty one. A sibling may have been
    // deleted meanwhile; its pointer is then null.
    for (auto& child : std::exchange (hidden, {}))
        if (child != nullptr)
            child->setVisible (true);

    parent->resized();
}

void Rack_ZoomButton::resetZoom()
{
    setToggleState (false, juce::dontSendNotification);
    hidden.clear();
}
