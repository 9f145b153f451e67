#include "vocabulary/PipeRecord.h"

#include <cstring>

namespace
{
constexpr auto cUnknown = "<unknown>";
constexpr size_t cSizeBytes = sizeof (juce::uint32);

constexpr const char* cStatusTexts[] = { "OK",
                                         "Failed To Create Pipe",
                                         "Failed To Connect",
                                         "Message Too Large",
                                         "Sequence Number Mismatch",
                                         "Command Code Mismatch",
                                         "Invalid Response Size",
                                         "Pipe Not Open",
                                         "Response Timeout",
                                         "Message Not Sent" };

constexpr const char* cCodeTexts[] = { "FindChild",
                                       "NumChildrenOfType",
                                       "GetProperty",
                                       "SetProperty",
                                       "AddPropertyChangeCallback",
                                       "RemovePropertyChangeCallback",
                                       "AddObjectChangeCallback",
                                       "RemoveObjectChangeCallback",
                                       "LoadFromSessionXml",
                                       "SaveToSessionXml",
                                       "PropertyChangeNotification",
                                       "ObjectChangeNotification",
                                       "RequestCommunicationPipe",
                                       "PlugInNote" };

juce::MemoryBlock finish (juce::MemoryOutputStream& texts)
{
    const auto size =
        juce::ByteOrder::swapIfBigEndian (static_cast<juce::uint32> (texts.getDataSize() + cSizeBytes));
    juce::MemoryBlock block (&size, sizeof (size));
    block.append (texts.getData(), texts.getDataSize());
    return block;
}
} // namespace

const char* getPipeStatusStr (int status)
{
    return status <= 0 && -status < static_cast<int> (std::size (cStatusTexts)) ? cStatusTexts[-status]
                                                                                : cUnknown;
}

const char* getPipeMessageTypeStr (juce::uint32 type)
{
    switch (type)
    {
        case kPipeCommand:
            return "Command";
        case kPipeResponse:
            return "Response";
        case kPipeNotification:
            return "Notification";
        default:
            return cUnknown;
    }
}

const char* getPipeMessageCodeStr (juce::uint32 code)
{
    return code < std::size (cCodeTexts) ? cCodeTexts[code] : cUnknown;
}

int GetPropertyType (DMixer::Property property, PropertyType* out)
{
    if (! DMixer::IsProperty (property))
        return -1;

    *out = g_PropertyDescriptions[static_cast<size_t> (property)].type;
    return 0;
}

juce::MemoryBlock ConvertStringArrayToBlockOfMemory (const juce::StringArray& texts)
{
    juce::MemoryOutputStream stream;

    for (auto& text : texts)
        stream.writeString (text);

    return finish (stream);
}

juce::MemoryBlock ConvertStringPairArrayToBlockOfMemory (const juce::StringPairArray& pairs)
{
    juce::MemoryOutputStream stream;

    for (int i = 0; i < pairs.size(); ++i)
    {
        stream.writeString (pairs.getAllKeys()[i]);
        stream.writeString (pairs.getAllValues()[i]);
    }

    return finish (stream);
}

juce::StringArray ConvertBlockOfMemoryToStringArray (const void* block, size_t size)
{
    juce::StringArray texts;

    if (size < cSizeBytes)
        return texts;

    const auto* text = static_cast<const char*> (block) + cSizeBytes;
    const auto total = juce::jmin<size_t> (size, juce::ByteOrder::littleEndianInt (block));
    const auto* end = static_cast<const char*> (block) + juce::jmax (total, cSizeBytes);

    while (const auto* nul =
               static_cast<const char*> (std::memchr (text, 0, static_cast<size_t> (end - text))))
    {
        texts.add (juce::String::createStringFromData (text, static_cast<int> (nul - text)));
        text = nul + 1;
    }

    return texts;
}

juce::StringPairArray ConvertBlockOfMemoryToStringPairArray (const void* block, size_t size)
{
    const auto texts = ConvertBlockOfMemoryToStringArray (block, size);
    juce::StringPairArray pairs;

    for (int i = 0; i + 1 < texts.size(); i += 2)
        pairs.set (texts[i], texts[i + 1]);

    return pairs;
}
