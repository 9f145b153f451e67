#pragma once

#include "engine/model/CMxBase.h"
#include "server/tree/ZTSrv_Maps.h"

/** The protocol's names for the mixer tree, and the conversions between property values and JSON. */
class CMxNtwk_Maps : public ZTSrv_Maps
{
public:
    CMxNtwk_Maps();
    ~CMxNtwk_Maps() override;

    /** The first instance of this process that still exists, or null. */
    static CMxNtwk_Maps* Get();

    ZTSrv_Object* getObject (const juce::String& path) override;
    ZTSrv_Object* getObjectAndProperty (const juce::String& path, ZTSrv_Property& property) override;
    ZTSrv_Object* getObjectAndCommand (const juce::String& path, juce::String& command) override;
    juce::String getObjectPath (ZTSrv_Object* object) override;
    void getObjectProperties (ZTSrv_Object* object, std::vector<ZTSrv_Property>& properties) override;
    juce::String getPropertyType (ZTSrv_Property property) override;
    juce::String propertyToString (ZTSrv_Property property) override;

    /** DMixer::getPropertyValueVar, and instances of plug-ins as the numbers that others know. */
    static bool getPropertyValueVar (ZTSrv_Property property, const DMixer::PropValue& value, juce::var& out);

    /** The server's handles are the engine's objects. */
    static CMxBase* toMixerObject (ZTSrv_Object* object) { return reinterpret_cast<CMxBase*> (object); }
    static ZTSrv_Object* toServerObject (CMxBase* object) { return reinterpret_cast<ZTSrv_Object*> (object); }
};
