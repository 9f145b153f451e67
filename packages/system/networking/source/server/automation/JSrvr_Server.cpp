/*
 * Answers automation requests by turning each server object back into a juce::Component through
 * JSrvr_Maps and letting the JSrvr_Object that JSrvr_Object::get() picks for it do the work.
 * Start-up runs from initialize(), which may refuse, to startNetworking(). Descriptions are
 * written into juce::var objects that the caller supplies, and getObjectInfoVar() calls itself to
 * describe the children of a component.
 */
#include "server/automation/JSrvr_Server.h"

#include "platform/app/ZTSettingsFile.h"
#include "server/automation/JSrvr_Object.h"
#include "server/transport/Ntwk_Utils.h"

JSrvr_Server::JSrvr_Server (int port, bool requireEnable)
    : mAutomationPort (port), mRequireEnable (requireEnable)
{
}

bool JSrvr_Server::initialize()
{
    // Without mRequireEnable the settings file is not opened at all.
    if (mRequireEnable)
    {
        const ZTSettingsFile settings (Ntwk_Utils::getPropertiesFile ("Juce Server"));

        if (! settings.getBoolValue ("ENABLE"))
            return false;
    }

    return startNetworking();
}

bool JSrvr_Server::startNetworking()
{
    // The base class's networking starts only after initializeServer() has succeeded; a failure of
    // either gives false.
    return initializeServer ("_ztjuce._tcp.", "ZT Juce", mAutomationPort,
                             "This is a Zentara Audio juce server.", false)
           && ZTSrv_Server::startNetworking();
}

void JSrvr_Server::shutdown()
{
    stopNetworking();
    ZTSrv_Server::shutdown();
}

int JSrvr_Server::setObjectValue (ZTSrv_Object* object, ZTSrv_Property property,
                                  const Ntwk_SetCommand& command, int)
{
    auto* component = JSrvr_Maps::toComponent (object);
    // The caller's flags are dropped and 0 is passed on. An object that stands for no component
    // gives 0 as well.
    return component != nullptr
               ? JSrvr_Object::get (component).setObjectValue (component, property, command, 0)
               : 0;
}

int JSrvr_Server::postCommand (ZTSrv_Object* object, juce::String& name, juce::var& arguments,
                               juce::var& result)
{
    return JSrvr_Object::get (JSrvr_Maps::toComponent (object)).execute (name, arguments, result);
}

void JSrvr_Server::sendUpdateCommand (const juce::String& url, Ntwk_Socket* socket, ZTSrv_Object* object,
                                      ZTSrv_Property property)
{
    auto* component = JSrvr_Maps::toComponent (object);
    const auto value = JSrvr_Object::get (component).getValue (component, property);

    // A void value means that there is nothing to report, so the socket gets no update.
    if (value.isVoid())
        return;

    Ntwk_UpdateCommand update (juce::URL (url), value);
    sendCommand (update, socket);
}

void JSrvr_Server::addPropertyArrayEntry (ZTSrv_Object* object, ZTSrv_Property property,
                                          Ntwk_UpdateCommand& update)
{
    if (auto* component = JSrvr_Maps::toComponent (object))
        update.AddArrayEntry ("values", mMaps.propertyToString (property),
                              JSrvr_Object::get (component).getValueAsString (component, property));
}

void JSrvr_Server::getObjectCommandVar (ZTSrv_Object* object, ZTSrv_Parameters& parameters,
                                        juce::var& description)
{
    if (parameters.commands)
        JSrvr_Object::get (JSrvr_Maps::toComponent (object)).getObjectCommandVar (description);
}

bool JSrvr_Server::getPropertyVar (ZTSrv_Object* object, ZTSrv_Property property,
                                   ZTSrv_Parameters& parameters, juce::var& description)
{
    auto* component = JSrvr_Maps::toComponent (object);
    auto& automation = JSrvr_Object::get (component);

    // Both branches below write through getDynamicObject(), so the caller must pass a description
    // that already holds a DynamicObject.
    if (parameters.propinfo)
    {
        description.getDynamicObject()->setProperty ("type", mMaps.getPropertyType (property));
        automation.getPropertyInfo (component, property, description);
    }

    // The value is read even when propvalue is off; the flag only decides whether it is stored. A
    // void value leaves the "value" key out.
    if (const auto value = automation.getValue (component, property);
        parameters.propvalue && ! value.isVoid())
        description.getDynamicObject()->setProperty ("value", value);

    return true;
}

void JSrvr_Server::getObjectInfoVar (ZTSrv_Object* object, ZTSrv_Parameters& parameters,
                                     juce::var& description)
{
    getObjectPropertyVar (object, parameters, description);
    getObjectCommandVar (object, parameters, description);

    if (! parameters.children)
        return;

    auto* component = JSrvr_Maps::toComponent (object);
    auto& automation = JSrvr_Object::get (component);
    juce::var children (new juce::DynamicObject());

    for (int i = 0; i < automation.getNumChildComponents (component); ++i)
    {
        auto* child = JSrvr_Maps::toObject (automation.getChildComponent (component, i));
        const auto path = mMaps.getObjectPath (child);

        // A child without a path could not be addressed by a client, so it is not listed.
        if (path.isEmpty())
            continue;

        juce::var entry (new juce::DynamicObject());
        const ZTSrv_Parameters::StLevel level (&parameters);

        // When neither condition holds, the child is still listed, but as an empty object: its
        // name without details.
        if (parameters.recursive || level.isActive())
            getObjectInfoVar (child, parameters, entry);

        // The key is the last part of the path, so "/Main/Play" is stored as "Play". A later child
        // with the same last part replaces the earlier one.
        children.getDynamicObject()->setProperty (path.fromLastOccurrenceOf ("/", false, false), entry);
    }

    if (children.getDynamicObject()->getProperties().size() > 0)
        description.getDynamicObject()->setProperty ("children", children);
}
