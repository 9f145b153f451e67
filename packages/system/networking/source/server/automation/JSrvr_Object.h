#pragma once

#include "server/transport/Ntwk_Command.h"
#include "server/tree/ZTSrv_Maps.h"

/** The properties of a component, by their numbers in the automation tree. */
enum JSrvr_Property : ZTSrv_Property
{
    cJSrvrID = 0,
    cJSrvrVisible = 1,
    cJSrvrX = 2,
    cJSrvrY = 3,
    cJSrvrWidth = 4,
    cJSrvrHeight = 5,
    cJSrvrState = 6 ///< only of widgets that add it
};

/** Why something could not be done; 0 is success. */
enum JSrvr_Status
{
    cJSrvrNotSettable = 2000,
    cJSrvrNoSuchItem = 2001,
    cJSrvrNoSuchCommand = 2002,
    cJSrvrWrongType = 2003
};

/** Shows a component to automation clients. A widget mixes it in to add properties of its own; every other
    component is shown by one default object. Each operation works on the component it is given. */
class JSrvr_Object
{
public:
    /** Stands for the component as long as it exists, unless another one does already. Null is allowed. */
    explicit JSrvr_Object (juce::Component* component);
    virtual ~JSrvr_Object();

    /** Whoever stands for the component. */
    static JSrvr_Object& get (juce::Component* component);

    virtual void getObjectProperties (juce::Component* component, std::vector<ZTSrv_Property>& properties);
    virtual int setObjectValue (juce::Component* component, ZTSrv_Property property,
                                const Ntwk_SetCommand& command, int flags);

    /** Each returns false when the property has no value of that type. */
    virtual bool getIntValue (juce::Component* component, ZTSrv_Property property, int& value);
    virtual bool getBoolValue (juce::Component* component, ZTSrv_Property property, bool& value);
    virtual bool getStringValue (juce::Component* component, ZTSrv_Property property, juce::String& value);

    virtual juce::String getValueAsString (juce::Component* component, ZTSrv_Property property);
    virtual int getNumChildComponents (juce::Component* component);
    virtual juce::Component* getChildComponent (juce::Component* component, int index);
    virtual void getPropertyInfo (juce::Component* component, ZTSrv_Property property, juce::var& information)
    {
    }
    virtual void getObjectCommandVar (juce::var& information) {}
    virtual int execute (const juce::String& name, const juce::var& input, juce::var& output)
    {
        return cJSrvrNoSuchCommand;
    }

    /** The value of whatever type it has; void when there is none. */
    juce::var getValue (juce::Component* component, ZTSrv_Property property);

private:
    juce::Component* const mComponent;

    JUCE_DECLARE_NON_COPYABLE (JSrvr_Object)
};
