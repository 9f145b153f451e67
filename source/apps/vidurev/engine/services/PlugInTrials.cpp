#include "engine/services/PlugInTrials.h"

#include <string_view>

namespace
{
constexpr auto separator = "\t";

juce::String toText (juce::Time time, const juce::String& path)
{
    return juce::String (time.toMilliseconds()) + " " + path;
}

juce::String toText (const PlugInTrials::Item& item) { return item.plugIn + separator + item.settings; }

PlugInTrials::Item itemFrom (const juce::String& text)
{
    PlugInTrials::Item item;
    item.plugIn = text.upToFirstOccurrenceOf (separator, false, false);
    item.settings = text.fromFirstOccurrenceOf (separator, false, false);
    return item;
}
} // namespace

PlugInTrials::Item::Item (const juce::File& file)
    : plugIn (toText (file.getLastModificationTime(), file.getFullPathName()))
{
}

PlugInTrials::Item::Item (const juce::PluginDescription& known)
    : plugIn (toText (known.lastFileModTime, known.fileOrIdentifier))
{
}

PlugInTrials::Item::Item (const juce::PluginDescription& known, const juce::MemoryBlock& state) : Item (known)
{
    const std::string_view bytes (static_cast<const char*> (state.getData()), state.getSize());
    settings = juce::String::toHexString ((juce::int64) std::hash<std::string_view>() (bytes));
}

PlugInTrials::Run PlugInTrials::Run::fromText (const juce::String& text)
{
    const int phase = text.getIntValue();
    if (phase <= notAtAll || phase > longAgo)
        return {};
    return { Phase (phase), itemFrom (text.fromFirstOccurrenceOf (separator, false, false)) };
}

juce::String PlugInTrials::Run::toText() const
{
    return juce::String (int (phase)) + separator + ::toText (item);
}

//======================================================================================================================
PlugInTrials::PlugInTrials (const std::string& folder) : mark (folder, "ZT Mixer Engine Plugin.loading")
{
    suspects = juce::StringArray::fromLines (juce::String::fromUTF8 (mark.getLast().c_str()));
    const auto last = Run::fromText (suspects[0]);
    before = Run::fromText (suspects[1]);
    suspects.removeRange (0, 2);
    suspects.removeEmptyStrings();
    judge (last);
    now.phase = starting;
    write();
}

PlugInTrials::~PlugInTrials()
{
    now = before = {};
    write();
}

void PlugInTrials::judge (const Run& last)
{
    const bool wasLoading = last.item.plugIn.isNotEmpty();
    const bool isInARow = before.phase == starting || before.phase == running;
    if (wasLoading && last.item == before.item)
        suspects.add (::toText (last.item));
    else if (wasLoading && isInARow && last.item.plugIn == before.item.plugIn)
        suspects.add (last.item.plugIn + separator);
    else
        none = last.phase == starting && before.phase == starting && last.item.plugIn != before.item.plugIn;

    endedLastStart = wasLoading && last.phase == starting;
    before = wasLoading || last.phase == starting ? last : Run();
}

void PlugInTrials::write()
{
    mark.write (
        (now.toText() + "\n" + before.toText() + "\n" + suspects.joinIntoString ("\n")).toStdString());
}

bool PlugInTrials::isSuspect (const Item& item) const
{
    return suspects.contains (item.plugIn + separator) || suspects.contains (::toText (item));
}

void PlugInTrials::tryAllAgain()
{
    suspects.clear();
    none = false;
    write();
}

void PlugInTrials::startHasSucceeded()
{
    if (now.phase != starting)
        return;
    now.phase = running;
    before = hasLoadedAgain ? Run() : Run{ longAgo, before.item };
    write();
}

//======================================================================================================================
PlugInTrials::StLoading::StLoading (PlugInTrials& t, Item i) : trials (t), item (std::move (i))
{
    trials.now.item = item;
    trials.write();
}

PlugInTrials::StLoading::~StLoading()
{
    if (item == trials.before.item)
    {
        trials.hasLoadedAgain = true;
        if (trials.now.phase == running)
            trials.before = {};
    }
    trials.now.item = {};
    trials.write();
}
