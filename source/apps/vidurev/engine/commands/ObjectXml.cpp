#include "engine/commands/ObjectXml.h"

#include "engine/channels/MixOnItsWay.h"
#include "engine/model/CMxPathConverter.h"
#include "engine/model/StPellaneXMLMode.h"
#include "engine/plugins/StEffectLoader.h"

namespace ObjectXml
{
std::unique_ptr<juce::XmlElement> take (const juce::String& path)
{
    auto* object = CMxPathConverter::PathToObject (path);
    if (object == nullptr)
        return nullptr;

    const StPellaneXMLMode fragment;
    return object->ToXml();
}

void load (const juce::String& path, const juce::XmlElement* state)
{
    auto* object = state != nullptr ? CMxPathConverter::PathToObject (path) : nullptr;
    if (object == nullptr)
        return;

    const StPellaneXMLMode fragment;
    const MixOnItsWay::StTogether fallFirst;
    const StEffectLoader loadLater (true);
    object->FromXml (*state, false, 0);
}
} // namespace ObjectXml
