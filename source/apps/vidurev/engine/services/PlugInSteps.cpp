#include "engine/services/PlugInSteps.h"

#include "platform/app/ZTSafeParser.h"

namespace
{
juce::StringArray textsOf (const juce::XmlElement& description, const juce::String& valueType)
{
    juce::StringArray texts;
    for (auto* type : description.getChildWithTagNameIterator ("ValueType"))
        if (type->getStringAttribute ("name") == valueType)
            for (auto* entry : type->getChildWithTagNameIterator ("Entry"))
                texts.add (entry->getStringAttribute ("name"));
    return texts;
}

void collect (const juce::XmlElement& description, const juce::XmlElement& group, PlugInSteps& steps)
{
    for (auto* child : group.getChildIterator())
    {
        if (child->hasTagName ("Group"))
            collect (description, *child, steps);
        else if (child->hasTagName ("Param") && child->getIntAttribute ("numberOfStates") >= 2)
            steps[child->getIntAttribute ("id")] = textsOf (description, child->getStringAttribute ("type"));
    }
}
} // namespace

PlugInSteps ReadPlugInSteps (const juce::File& plugIn)
{
    PlugInSteps steps;
    if (const auto description = ZTSafeParser::parseXmlFile (plugIn.withFileExtension ("vstxml")))
        collect (*description, *description, steps);
    return steps;
}
