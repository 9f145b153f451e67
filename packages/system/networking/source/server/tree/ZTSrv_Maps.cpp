#include "server/tree/ZTSrv_Maps.h"

ZTSrv_Property ZTSrv_Maps::stringToPropertyType (const juce::String& name) const
{
    const auto found = mPropertiesByName.find (name);
    return found != mPropertiesByName.end() ? found->second : -1;
}

void ZTSrv_Maps::getPathProperties (const juce::String& path, std::vector<ZTSrv_Property>& properties)
{
    if (auto* object = getObject (path == "." ? "/" : path))
        getObjectProperties (object, properties);
}

juce::String ZTSrv_Maps::getPropertyPath (ZTSrv_Object* object, ZTSrv_Property property)
{
    const auto path = getObjectPath (object);
    return (path.endsWithChar ('/') ? path : path + "/") + propertyToString (property);
}

bool ZTSrv_Maps::isRootObject (ZTSrv_Object* object) { return object == getObject ("/"); }
