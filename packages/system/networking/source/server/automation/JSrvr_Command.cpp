#include "server/automation/JSrvr_Command.h"

#include "server/automation/JSrvr_Object.h"

void JSrvr_Command::getCommandInfo (juce::var& information) const
{
    information.getDynamicObject()->setProperty ("command", mName);
}

void JSrvr_Command_Click::getCommandInfo (juce::var& information) const
{
    JSrvr_Command::getCommandInfo (information);
    auto& record = *information.getDynamicObject();
    record.setProperty ("path", "<component path>");
    record.setProperty ("x", "<X Location>");
    record.setProperty ("y", "<Y Location>");
}

int JSrvr_Command_Click::execute (const juce::var& input, juce::var&)
{
    if (! input.isObject() || mMaps == nullptr)
        return cJSrvrNoSuchCommand;

    auto* component = reinterpret_cast<juce::Component*> (mMaps->getObject (input["path"].toString()));

    if (component == nullptr)
        return cJSrvrNoSuchCommand;

    if (auto* button = dynamic_cast<juce::Button*> (component))
    {
        button->addListener (this);
        button->triggerClick();
    }

    return 0;
}

void JSrvr_Command_Click::buttonClicked (juce::Button* button)
{
    button->setState (juce::Button::buttonNormal);
    button->repaint();
    button->removeListener (this);
}
