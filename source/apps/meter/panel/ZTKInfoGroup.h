#pragma once

#include "ZTToolkit.h"

/** A group that shows the help text of the control under the mouse. */
class ZTKInfoGroup : public juce::GroupComponent
{
public:
    explicit ZTKInfoGroup (const juce::String& title);
    ~ZTKInfoGroup() override;

    /** The control may go before or after the group. */
    void SetInfoTextForControl (juce::Component& control, const juce::String& text);

    void paint (juce::Graphics&) override;

private:
    class MouseListenerProxy;

    void show (const juce::String&);

    std::vector<std::unique_ptr<MouseListenerProxy>> proxies;
    juce::String infoText;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ZTKInfoGroup)
};
