#pragma once

#include "window/Rack_Section.h"

/** The nearest T at or above the component under the pointer, in the window where the drag began; null without one.
    For drags that sweep over strips and cells. */
template <typename T>
T* SectionUnderMouse (juce::Component& from, const juce::MouseEvent& event)
{
    for (auto* c = Rack_Section::GetComponentUnderMouse (&from, event); c != nullptr;
         c = c->getParentComponent())
        if (auto* section = dynamic_cast<T*> (c))
            return section;

    return nullptr;
}
