/*
 * Answers a plug-in's requests for variables and arrays from a store of last known words, and
 * fetches fresh ones behind its back. Answer copies what is stored and notes what was wanted; Poll
 * and handleAsyncUpdate turn those notes into queries, and Update puts the replies into the store.
 * One lock guards the store and the notes, and it is released before a query is sent.
 */
#include "plugins/Rack_RemoteVariables.h"

#include "platform/app/ZTSafeParser.h"
#include "server/transport/Ntwk_Utils.h"

namespace
{
/** What the plug-in asks here, and what the plug-in elsewhere is asked. Of each pair the second is for floats. */
enum Request : int
{
    kReadVariable = 500,
    kReadArray = 502,
    kEndOfRequests = 504,
    kVariableThere = 516,
    kArrayThere = 518,
    kEndOfRequestsThere = 520
};

constexpr int maxArrayEntries = 65536;

/** How an array crosses the interface; its entries follow. */
struct ArrayHeader
{
    std::int32_t count, word;
};

std::uint32_t wordOf (bool isFloat, const juce::String& text)
{
    // The text is a decimal number for ints and hex digits for floats. Either way the bits are
    // kept: -1 becomes 0xFFFFFFFF and 1.0f becomes 0x3F800000. A float that isn't finite becomes
    // 0.
    if (! isFloat)
        return (std::uint32_t) text.getIntValue();

    const float value = Ntwk_Utils::HexToFloat (text.toStdString());
    std::uint32_t word = 0;
    if (std::isfinite (value))
        std::memcpy (&word, &value, sizeof (word));
    return word;
}
} // namespace

Rack_RemoteVariables::Rack_RemoteVariables (Ask function) : ask (std::move (function)) {}

std::intptr_t Rack_RemoteVariables::Answer (int request, int index, void* pointer)
{
    if (pointer == nullptr || request < kReadVariable || request >= kEndOfRequests)
        return 0;

    const juce::ScopedLock access (lock);
    // Even requests are for ints and odd ones for floats, so 501 picks kinds[1].
    auto& kind = kinds[request % 2];
    if (request < kReadArray)
    {
        kind.wanted.insert (index);
        // A variable not heard of yet is created as 0, and the request still counts as answered.
        std::memcpy (pointer, &kind.variables[index], sizeof (Word));
        return 1;
    }

    const auto* header = static_cast<const ArrayHeader*> (pointer);
    if (header->count < 0 || header->count > maxArrayEntries)
        return 0;

    auto& entries = kind.arrays[index];
    // Grows but never shrinks, with zeros for new entries. The plug-in must have room for that
    // many words behind its header.
    entries.resize (juce::jmax (entries.size(), (size_t) header->count));
    std::copy_n (entries.begin(), header->count,
                 reinterpret_cast<Word*> (static_cast<ArrayHeader*> (pointer) + 1));
    // As a set it merges equal requests made before the next update into one query.
    kind.wantedArrays.emplace (index, header->count, header->word);
    triggerAsyncUpdate();
    return 1;
}

void Rack_RemoteVariables::handleAsyncUpdate()
{
    for (int floats : { 0, 1 })
    {
        decltype (Kind::wantedArrays) wanted;
        {
            const juce::ScopedLock access (lock);
            wanted.swap (kinds[floats].wantedArrays);
        }
        // Entry 3 of the float arrays with count 16 and word 7 gives "opcode=519&p0=3&p1=16&p2=7".
        for (const auto& [index, count, word] : wanted)
            ask ("opcode=" + juce::String (kArrayThere + floats) + "&p0=" + juce::String (index)
                 + "&p1=" + juce::String (count) + "&p2=" + juce::String (word));
    }
}

void Rack_RemoteVariables::Poll()
{
    for (int floats : { 0, 1 })
    {
        juce::StringArray indices;
        {
            const juce::ScopedLock access (lock);
            // Emptying the set means that a variable is asked for again only if the plug-in wants
            // it again. Ints 5, 2 and 5 give "ints=2,5".
            for (const int index : std::exchange (kinds[floats].wanted, {}))
                indices.add (juce::String (index));
        }
        if (! indices.isEmpty())
            ask ((floats ? "floats=" : "ints=") + indices.joinIntoString (","));
    }
}

//======================================================================================================================
void Rack_RemoteVariables::Update (const juce::var& value, const juce::var& query)
{
    for (const auto* key : { "floats", "ints" })
        if (query.hasProperty (key))
            return UpdateList (*key == 'f', query[key].toString(), value.toString());

    const int opcode = query["opcode"], index = query["p0"];
    const bool floats = opcode % 2 != 0;
    // A missing opcode reads as 0 and falls out of the range; a missing p0 would pass for index 0.
    if (! query.hasProperty ("p0") || opcode < kVariableThere || opcode >= kEndOfRequestsThere)
        return;

    if (opcode < kArrayThere)
        UpdateList (floats, juce::String (index), value.toString());
    else if (query.hasProperty ("p1"))
        UpdateArray (floats, index, query["p1"], value.toString());
}

void Rack_RemoteVariables::UpdateList (bool floats, const juce::String& indices, const juce::String& values)
{
    const auto keys = juce::StringArray::fromTokens (indices, ",", ""),
               words = juce::StringArray::fromTokens (values, ",", "");
    // With unequal counts the words can't be matched to their indices, so the whole reply is
    // dropped.
    if (keys.size() != words.size())
        return;

    const juce::ScopedLock access (lock);
    for (int i = 0; i < keys.size(); ++i)
        kinds[floats].variables[keys[i].getIntValue()] = wordOf (floats, words[i]);
}

void Rack_RemoteVariables::UpdateArray (bool floats, int index, int count, const juce::String& values)
{
    const auto list = ZTSafeParser::parseJson (values);
    if (! list.isArray() || count < 0 || count > maxArrayEntries)
        return;

    const juce::ScopedLock access (lock);
    auto& entries = kinds[floats].arrays[index];
    entries.resize (juce::jmax (entries.size(), (size_t) count));
    // A short reply leaves the remaining entries as they were: with a count of 4 and a list of 3,
    // the fourth keeps its old word.
    for (int i = 0; i < juce::jmin (count, list.size()); ++i)
        entries[(size_t) i] = wordOf (floats, list[i].toString());
}
