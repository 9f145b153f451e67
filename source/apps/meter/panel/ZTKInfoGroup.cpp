/*
 * Shows a help text while the mouse is over a registered control. Each registration makes a proxy
 * that listens to the control and passes its text to the group on entry and an empty one on exit;
 * the group stores the text and repaints.
 */
#include "meter/panel/ZTKInfoGroup.h"

#include "look/ZTKLookAndFeel.h"

class ZTKInfoGroup::MouseListenerProxy : public juce::MouseListener
{
public:
    MouseListenerProxy (ZTKInfoGroup& owner, juce::Component& listenedTo, const juce::String& help)
        : group (owner), control (&listenedTo), text (help)
    {
        // True includes the control's children, such as the label inside a combo box.
        listenedTo.addMouseListener (this, true);
    }

    ~MouseListenerProxy() override
    {
        // The pointer is null if the control went first; otherwise it would go on calling a
        // deleted listener.
        if (control != nullptr)
            control->removeMouseListener (this);
    }

    void mouseEnter (const juce::MouseEvent&) override { group.show (text); }
    void mouseExit (const juce::MouseEvent&) override { group.show ({}); }

private:
    ZTKInfoGroup& group;
    const juce::Component::SafePointer<juce::Component> control;
    const juce::String text;
};

ZTKInfoGroup::ZTKInfoGroup (const juce::String& title) : juce::GroupComponent (title, title) {}
// Defined here because destroying the proxies needs their complete type.
ZTKInfoGroup::~ZTKInfoGroup() = default;

void ZTKInfoGroup::SetInfoTextForControl (juce::Component& control, const juce::String& text)
{
    proxies.push_back (std::make_unique<MouseListenerProxy> (*this, control, text));
}

void ZTKInfoGroup::show (const juce::String& text)
{
    infoText = text;
    repaint();
}

void ZTKInfoGroup::paint (juce::Graphics& g)
{
    juce::GroupComponent::paint (g);
    if (const auto* look = ZTKLookAndFeel::getDefaultLookAndFeel())
    {
        g.setFont (look->getDefaultFont (0));
        g.setColour (look->findColour (ZTKLookAndFeel::textColourId));
    }
    g.drawMultiLineText (infoText, 13, 32, getWidth() - 26);
}
