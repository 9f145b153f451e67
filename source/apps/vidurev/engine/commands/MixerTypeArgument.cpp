#include "engine/commands/MixerTypeArgument.h"

#include "engine/root/MixerFactory.h"

namespace
{
/** By number; models that are not supported have none. */
juce::StringArray displayNames()
{
    juce::StringArray names;
    for (int type = kMixerTypeCorvane; type < kMixerTypeCount; ++type)
        names.add (MixerFactory::get().GetMixerNameFromTypeId (type));
    return names;
}
} // namespace

namespace MixerTypeArgument
{
juce::String description() { return "<" + displayNames().joinIntoString ("|") + ">"; }

int read (const juce::var& argument, int fallback)
{
    if (argument.isInt() || argument.isInt64())
        return argument;

    const auto name = argument.toString();
    const int type = name.isNotEmpty() ? displayNames().indexOf (name) : -1;
    return type >= 0 ? type : fallback;
}
} // namespace MixerTypeArgument
