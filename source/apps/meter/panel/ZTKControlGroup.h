#pragma once

#include "meter/ZTKGroupBezel.h"

/** A group of the control panel, which owns its controls. */
class ZTKControlGroup : public ZTKGroupBezel
{
public:
    explicit ZTKControlGroup (const juce::String& title) : ZTKGroupBezel (title, title) {}

    template <class Control, class... Arguments>
    Control& add (Arguments&&... arguments)
    {
        auto control = std::make_unique<Control> (std::forward<Arguments> (arguments)...);
        auto& reference = *control;
        addAndMakeVisible (reference);
        controls.push_back (std::move (control));
        return reference;
    }

private:
    std::vector<std::unique_ptr<juce::Component>> controls;
};
