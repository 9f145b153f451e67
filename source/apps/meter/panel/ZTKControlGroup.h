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

    /** The same with a control that has a row of its own, below the others'. */
    template <class Control, class... Arguments>
    Control& addRow (Arguments&&... arguments)
    {
        auto& control = add<Control> (std::forward<Arguments> (arguments)...);
        rows.push_back (&control);
        return control;
    }

    /** Puts the rows below each other, and makes the group as high as they need: `height` is that with one. */
    void layOutRows (int firstY, int height)
    {
        constexpr int left = 10, distance = 34;
        for (size_t i = 0; i < rows.size(); ++i)
            rows[i]->setTopLeftPosition (left, firstY + distance * (int) i);
        setSize (getWidth(), height + distance * ((int) rows.size() - 1));
    }

private:
    std::vector<std::unique_ptr<juce::Component>> controls;
    std::vector<juce::Component*> rows;
};
