#include "server/automation/JSrvr_Maps.h"

#include "server/automation/JSrvr_Root.h"
#include "server/transport/Ntwk_Utils.h"

namespace
{
struct PropertyName
{
    const char* name;
    const char* type;
};

constexpr PropertyName cProperties[] = { { "id", "string" },  { "visible", "bool" }, { "x", "int32" },
                                         { "y", "int32" },    { "width", "int32" },  { "height", "int32" },
                                         { "state", "int32" } };

/** What a component without parent gets that is no top-level window: a path that leads nowhere. */
constexpr int cNoIndex = 2000;

bool isKnown (ZTSrv_Property property)
{
    return juce::isPositiveAndBelow (property, static_cast<int> (std::size (cProperties)));
}

/** -1 for a segment that is not written like an index. */
int toIndex (const juce::String& segment)
{
    const auto index = segment.getIntValue();
    return index >= 0 && juce::String (index) == segment ? index : -1;
}
} // namespace

JSrvr_Maps::JSrvr_Maps()
{
    for (size_t i = 0; i < std::size (cProperties); ++i)
        mPropertiesByName.emplace (cProperties[i].name, static_cast<ZTSrv_Property> (i));
}

JSrvr_Maps::~JSrvr_Maps() { JSrvr_Root::forgetMaps (*this); }

juce::Component* JSrvr_Maps::getRootObject() { return JSrvr_Root::get (*this).getComponent(); }

ZTSrv_Object* JSrvr_Maps::getObject (const juce::String& path)
{
    return toObject (pathToObjectAndProperty (path, nullptr));
}

ZTSrv_Object* JSrvr_Maps::getObjectAndProperty (const juce::String& path, ZTSrv_Property& property)
{
    property = -1;
    return toObject (pathToObjectAndProperty (path, &property));
}

juce::Component* JSrvr_Maps::pathToObjectAndProperty (juce::String path, ZTSrv_Property* property)
{
    Ntwk_Utils::fixPath (path);
    const auto segments = juce::StringArray::fromTokens (path, "/", {});

    if (segments.size() < 2)
        return nullptr;

    auto* component = getRootObject();

    if (segments[1].isEmpty())
        return component;

    for (int i = 1; i < segments.size(); ++i)
    {
        const auto index = toIndex (segments[i]);
        auto* child =
            index >= 0 ? JSrvr_Object::get (component).getChildComponent (component, index) : nullptr;

        if (child == nullptr)
        {
            const auto mayBeProperty =
                property != nullptr && i == segments.size() - 1 && (i > 1 || index < 0);

            if (mayBeProperty)
                *property = stringToPropertyType (segments[i]);

            return mayBeProperty && *property != -1 ? component : nullptr;
        }

        component = child;
    }

    return component;
}

int JSrvr_Maps::getIndexInParent (juce::Component* component)
{
    if (auto* parent = component->getParentComponent())
        return parent->getIndexOfChildComponent (component);

    for (int i = 0; i < juce::TopLevelWindow::getNumTopLevelWindows(); ++i)
        if (juce::TopLevelWindow::getTopLevelWindow (i) == component)
            return i;

    return cNoIndex;
}

juce::String JSrvr_Maps::getObjectPath (ZTSrv_Object* object)
{
    auto* component = toComponent (object);

    if (component == nullptr)
        return {};

    return getObjectPath (toObject (component->getParentComponent())) + "/"
           + juce::String (getIndexInParent (component));
}

void JSrvr_Maps::getObjectProperties (ZTSrv_Object* object, std::vector<ZTSrv_Property>& properties)
{
    if (auto* component = toComponent (object))
        JSrvr_Object::get (component).getObjectProperties (component, properties);
}

juce::String JSrvr_Maps::getPropertyType (ZTSrv_Property property)
{
    return isKnown (property) ? cProperties[property].type : "";
}

juce::String JSrvr_Maps::propertyToString (ZTSrv_Property property)
{
    return isKnown (property) ? cProperties[property].name : "Unknown";
}
