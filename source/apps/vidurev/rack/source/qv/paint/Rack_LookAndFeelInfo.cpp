/*
 * Finds a key's value in a skin record, trying the key with "-mac" added first, so that "size-mac"
 * beats "size" where a record has both.
 */
#include "paint/Rack_LookAndFeelInfo.h"

juce::Identifier Rack_LookAndFeelInfo::platformPropertyName (const juce::Identifier& key)
{
    return key.toString() + "-mac";
}

bool Rack_LookAndFeelInfo::hasPlatformProperty (juce::DynamicObject* object, const juce::Identifier& key)
{
    return object->hasProperty (key) || object->hasProperty (platformPropertyName (key));
}

juce::var Rack_LookAndFeelInfo::getPlatformProperty (juce::DynamicObject* object, const juce::Identifier& key)
{
    const auto variant = platformPropertyName (key);
    // Void if the record has neither; hasPlatformProperty() tells beforehand.
    return object->getProperty (object->hasProperty (variant) ? variant : key);
}
