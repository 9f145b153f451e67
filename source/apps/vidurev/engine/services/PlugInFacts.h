#pragma once

#include "ZTToolkit.h"

/** What the maker's plug-ins do not say about themselves.

    Read from "Plug-Ins.json" beside the installed plug-ins: a list of objects with the plug-in's "name"
    and, where it has one, its "category", "shortNames" and "categories" (texts separated by ","), "slots"
    (a list of "preamp" and "pedal") and "role" ("line header", "preamp header", "talkback header" or
    "disk"). A plug-in without an entry is an ordinary insert.
*/
class PlugInFacts
{
public:
    PlugInFacts() = default;

    /** Takes the lists of all folders; the first word on a plug-in counts. */
    explicit PlugInFacts (const juce::Array<juce::File>& folders);

    /** "normal", "inputHeader", "preamp" or "guitar". */
    juce::String GetTandorCategory (const juce::String& name) const;
    juce::String GetZTK2ShortPlugInNames (const juce::String& name) const
    {
        return GetText (name, "shortNames");
    }
    juce::String GetZTK2PlugInCategories (const juce::String& name) const
    {
        return GetText (name, "categories");
    }
    bool FitsSlot (const juce::String& name, const juce::String& slot) const;
    juce::String GetRole (const juce::String& name) const { return GetText (name, "role"); }

    /** The name of the plug-in that plays a role, or an empty text. */
    juce::String FindRole (const juce::String& role) const;

private:
    const juce::var& Find (const juce::String& name) const;
    juce::String GetText (const juce::String& name, const char* key) const
    {
        return Find (name)[key].toString();
    }

    juce::Array<juce::var> m_entries;
};
