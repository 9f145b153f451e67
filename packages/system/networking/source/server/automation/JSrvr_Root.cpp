#include "server/automation/JSrvr_Root.h"

#include <cstdio>

JSrvr_Root* JSrvr_Root::sRootObject = nullptr;

JSrvr_Root::JSrvr_Root (std::unique_ptr<juce::Component> component)
    : JSrvr_Object (component.get()), mComponent (std::move (component))
{
    insertCommand (std::make_unique<JSrvr_Command_Click>());
}

JSrvr_Root::~JSrvr_Root() { sRootObject = nullptr; }

JSrvr_Root& JSrvr_Root::get (ZTSrv_Maps& maps)
{
    if (sRootObject == nullptr)
        sRootObject = new JSrvr_Root (std::make_unique<juce::Component>());

    if (sRootObject->mMaps == nullptr)
        sRootObject->setMaps (&maps);

    return *sRootObject;
}

void JSrvr_Root::forgetMaps (ZTSrv_Maps& maps)
{
    if (sRootObject != nullptr && sRootObject->mMaps == &maps)
        sRootObject->setMaps (nullptr);
}

void JSrvr_Root::setMaps (ZTSrv_Maps* maps)
{
    mMaps = maps;

    for (auto& entry : mCommands)
        entry.second->setMaps (maps);
}

void JSrvr_Root::insertCommand (std::unique_ptr<JSrvr_Command> command)
{
    if (command == nullptr)
        return;

    command->setMaps (mMaps);
    const auto name = command->getName();
    mCommands.emplace (name, std::move (command));
}

void JSrvr_Root::getObjectProperties (juce::Component*, std::vector<ZTSrv_Property>& properties)
{
    properties = { cJSrvrID };
}

int JSrvr_Root::setObjectValue (juce::Component*, ZTSrv_Property, const Ntwk_SetCommand&, int) { return 0; }
bool JSrvr_Root::getIntValue (juce::Component*, ZTSrv_Property, int&) { return false; }

bool JSrvr_Root::getBoolValue (juce::Component* component, ZTSrv_Property property, bool& value)
{
    return JSrvr_Object::getBoolValue (component, property, value);
}

bool JSrvr_Root::getStringValue (juce::Component* component, ZTSrv_Property property, juce::String& value)
{
    if (component == nullptr || property != cJSrvrID)
        return false;

    value = "Root";
    return true;
}

int JSrvr_Root::getNumChildComponents (juce::Component*)
{
    return juce::TopLevelWindow::getNumTopLevelWindows();
}

juce::Component* JSrvr_Root::getChildComponent (juce::Component*, int index)
{
    return juce::TopLevelWindow::getTopLevelWindow (index);
}

void JSrvr_Root::getObjectCommandVar (juce::var& information)
{
    juce::Array<juce::var> commands;

    for (auto& entry : mCommands)
    {
        juce::var command (new juce::DynamicObject());
        entry.second->getCommandInfo (command);
        commands.add (command);
    }

    information.getDynamicObject()->setProperty ("commands", commands);
}

int JSrvr_Root::execute (const juce::String& name, const juce::var& input, juce::var& output)
{
    if (! input.isObject())
    {
        std::printf ("JSrvr_Root::execute() - ERROR: inData is not a dynamic object.");
        return cJSrvrNoSuchCommand;
    }

    const auto found = mCommands.find (name);

    if (found != mCommands.end())
        return found->second->execute (input, output);

    std::printf ("JSrvr_Root::execute() - ERROR: Unable to find command.  %s", name.toRawUTF8());
    return cJSrvrNoSuchCommand;
}
