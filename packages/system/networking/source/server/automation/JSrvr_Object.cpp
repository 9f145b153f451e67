#include "server/automation/JSrvr_Object.h"

namespace
{
std::map<juce::Component*, JSrvr_Object*>& getObjects()
{
    static std::map<juce::Component*, JSrvr_Object*> sJuceObjects;
    return sJuceObjects;
}
} // namespace

JSrvr_Object::JSrvr_Object (juce::Component* component) : mComponent (component)
{
    if (component != nullptr)
        getObjects().emplace (component, this);
}

JSrvr_Object::~JSrvr_Object()
{
    const auto found = getObjects().find (mComponent);

    if (found != getObjects().end() && found->second == this)
        getObjects().erase (found);
}

JSrvr_Object& JSrvr_Object::get (juce::Component* component)
{
    static JSrvr_Object sDefaultObject (nullptr);
    const auto found = getObjects().find (component);
    return found != getObjects().end() ? *found->second : sDefaultObject;
}

void JSrvr_Object::getObjectProperties (juce::Component* component, std::vector<ZTSrv_Property>& properties)
{
    properties.clear();

    if (component == nullptr)
        return;

    if (component->getComponentID().isNotEmpty())
        properties.push_back (cJSrvrID);

    properties.insert (properties.end(), { cJSrvrVisible, cJSrvrX, cJSrvrY, cJSrvrWidth, cJSrvrHeight });
}

int JSrvr_Object::setObjectValue (juce::Component* component, ZTSrv_Property property,
                                  const Ntwk_SetCommand& command, int)
{
    const auto& value = command.getData();

    if (value.isInt())
    {
        const int number = value;

        switch (property)
        {
            case cJSrvrX:
                component->setTopLeftPosition (number, component->getY());
                return 0;
            case cJSrvrY:
                component->setTopLeftPosition (component->getX(), number);
                return 0;
            case cJSrvrWidth:
                component->setSize (number, component->getHeight());
                return 0;
            case cJSrvrHeight:
                component->setSize (component->getWidth(), number);
                return 0;
            default:
                return cJSrvrNotSettable;
        }
    }

    if (value.isBool() && property == cJSrvrVisible)
    {
        component->setVisible (value);
        return 0;
    }

    if (value.isString() && property == cJSrvrID)
    {
        component->setComponentID (value.toString());
        return 0;
    }

    return cJSrvrNotSettable;
}

bool JSrvr_Object::getIntValue (juce::Component* component, ZTSrv_Property property, int& value)
{
    if (component == nullptr)
        return false;

    switch (property)
    {
        case cJSrvrX:
            value = component->getX();
            return true;
        case cJSrvrY:
            value = component->getY();
            return true;
        case cJSrvrWidth:
            value = component->getWidth();
            return true;
        case cJSrvrHeight:
            value = component->getHeight();
            return true;
        default:
            return false;
    }
}

bool JSrvr_Object::getBoolValue (juce::Component* component, ZTSrv_Property property, bool& value)
{
    if (component == nullptr || property != cJSrvrVisible)
        return false;

    value = component->isVisible();
    return true;
}

bool JSrvr_Object::getStringValue (juce::Component* component, ZTSrv_Property property, juce::String& value)
{
    if (component == nullptr || property != cJSrvrID)
        return false;

    value = component->getComponentID();
    return true;
}

juce::var JSrvr_Object::getValue (juce::Component* component, ZTSrv_Property property)
{
    int number = 0;
    bool flag = false;
    juce::String text;

    if (getIntValue (component, property, number))
        return number;

    if (getBoolValue (component, property, flag))
        return flag;

    return getStringValue (component, property, text) ? juce::var (text) : juce::var();
}

juce::String JSrvr_Object::getValueAsString (juce::Component* component, ZTSrv_Property property)
{
    const auto value = getValue (component, property);
    return value.isBool() ? juce::String (value ? "1" : "0") : value.toString();
}

int JSrvr_Object::getNumChildComponents (juce::Component* component)
{
    return component != nullptr ? component->getNumChildComponents() : 0;
}

juce::Component* JSrvr_Object::getChildComponent (juce::Component* component, int index)
{
    return component != nullptr ? component->getChildComponent (index) : nullptr;
}
