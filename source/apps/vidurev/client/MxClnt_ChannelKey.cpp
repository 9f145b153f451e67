#include "client/MxClnt_ChannelKey.h"

namespace
{
const juce::Identifier unitName ("hwId"), kindName ("channelArea"), placeName ("channelIndex");
}

void MxClnt_ChannelKey::save (juce::DynamicObject& object) const
{
    object.setProperty (unitName, static_cast<juce::int64> (unit));
    object.setProperty (kindName, static_cast<int> (kind));
    object.setProperty (placeName, place);
}

MxClnt_ChannelKey MxClnt_ChannelKey::load (const juce::var& object)
{
    return { static_cast<juce::int64> (object[unitName]),
             GetOwnerArea (object.getProperty (kindName, kNoArea)), object.getProperty (placeName, -1) };
}
