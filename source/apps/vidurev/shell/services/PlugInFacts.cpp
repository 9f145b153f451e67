/*
 * Answers questions about plug-ins from a JSON list that is read once, on construction. Searches
 * go through the list in order, so the first entry that matches wins. Where the list or an entry
 * is missing, the category is "normal", no slot fits and no role is found.
 */
#include "shell/services/PlugInFacts.h"

PlugInFacts::PlugInFacts (const juce::File& file)
{
    if (! file.existsAsFile())
        return;
    // Valid JSON that isn't an array is refused too.
    if (const auto result = juce::JSON::parse (file.loadFileAsString(), m_entries);
        result.failed() || ! m_entries.isArray())
    {
        std::cerr << "The plug-in list " << file.getFullPathName() << " can't be read ("
                  << result.getErrorMessage() << "): all plug-ins count as ordinary inserts." << std::endl;
        // Emptied so that getArray gives null and later searches find nothing.
        m_entries = juce::var();
    }
}

const juce::var& PlugInFacts::Find (const juce::String& name) const
{
    // Static because a reference to it is returned.
    static const juce::var nothing;
    if (auto* entries = m_entries.getArray())
        for (const auto& entry : *entries)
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
    if (auto* entries = m_entries.getArray())
        for (const auto& entry : *entries)
            if (entry["role"].toString() == role)
                return entry["name"].toString();
    return {};
}
