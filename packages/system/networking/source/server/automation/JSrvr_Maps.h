#pragma once

#include "server/tree/ZTSrv_Maps.h"

/** Names components by their indices: /0/3 is the fourth child of the first top-level window. */
class JSrvr_Maps : public ZTSrv_Maps
{
public:
    JSrvr_Maps();
    ~JSrvr_Maps() override;

    ZTSrv_Object* getObject (const juce::String& path) override;
    ZTSrv_Object* getObjectAndProperty (const juce::String& path, ZTSrv_Property& property) override;
    ZTSrv_Object* getObjectAndCommand (const juce::String&, juce::String&) override { return nullptr; }
    juce::String getObjectPath (ZTSrv_Object* object) override;
    void getObjectProperties (ZTSrv_Object* object, std::vector<ZTSrv_Property>& properties) override;
    juce::String getPropertyType (ZTSrv_Property property) override;
    juce::String propertyToString (ZTSrv_Property property) override;

    juce::Component* getRootObject();

    static juce::Component* toComponent (ZTSrv_Object* object)
    {
        return reinterpret_cast<juce::Component*> (object);
    }
    static ZTSrv_Object* toObject (juce::Component* component)
    {
        return reinterpret_cast<ZTSrv_Object*> (component);
    }

private:
    juce::Component* pathToObjectAndProperty (juce::String path, ZTSrv_Property* property);
    static int getIndexInParent (juce::Component* component);
};
