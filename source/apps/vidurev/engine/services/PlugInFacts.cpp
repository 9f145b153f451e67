#include "engine/services/PlugInFacts.h"

#include "platform/app/ZTSafeParser.h"

PlugInFacts::PlugInFacts (const juce::Array<juce::File>& folders)
{
    for (const auto& folder : folders)
    {
        const auto file = folder.getChildFile ("Plug-Ins.json");
        if (! file.existsAsFile())
            continue;
        const auto entries = ZTSafeParser::parseJson (file.loadFileAsString());
        if (const auto* list = entries.getArray())
            m_entries.addArray (*list);
        else
            std::cerr << "The plug-in list " << file.getFullPathName()
                      << " can't be read: the plug-ins beside it count as ordinary inserts." << std::endl;
    }
}

const juce::var& PlugInFacts::Find (const juce::String& name) const
{
    static const juce::var nothing;
    for (const auto& entry : m_entries)
        if (entry["name"].toString() == name)
            return entry;
    return nothing;
}

juce::String PlugInFacts::GetTandorCategory (const juce::String& name) const
{
    const auto category = GetText (name, "category");
    return category.isNotEmpty() ? category : "normal";
}

bool PlugInFacts::FitsSlot (const juce::String& name, const juce::String& slot) const
{
    const auto slots = Find (name)["slots"];
    return slots.isArray() && slots.getArray()->contains (slot);
}

juce::String PlugInFacts::FindRole (const juce::String& role) const
{
    for (const auto& entry : m_entries)
        if (entry["role"].toString() == role)
            return entry["name"].toString();
    return {};
}
