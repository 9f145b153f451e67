#include "vocabulary/PlugInNote.h"

namespace
{
constexpr const char* verbs[] = { "-", "speaks", "lives", "takes", "goes", "has", "lacks" };

constexpr struct
{
    char letter;
    bool PlugInNote::*flag;
} flags[] = { { 's', &PlugInNote::hasSync },
              { 'o', &PlugInNote::isOwed },
              { 'w', &PlugInNote::hasWoken },
              { '1', &PlugInNote::hasOneSong } };

constexpr auto nothing = "-";

juce::String nameIn (const juce::StringArray& words, int index)
{
    return StateOrigin::isName (words[index]) ? words[index] : juce::String();
}

StateOrigin originIn (const juce::StringArray& words, int first)
{
    return { nameIn (words, first), nameIn (words, first + 1), nameIn (words, first + 2) };
}
} // namespace

juce::String PlugInNote::toText (const StateOrigin& origin)
{
    juce::StringArray words{ origin.project, origin.instance, origin.save };
    for (auto& word : words)
        if (word.isEmpty())
            word = nothing;
    return words.joinIntoString (" ");
}

StateOrigin PlugInNote::readWords (const juce::String& text)
{
    return originIn (juce::StringArray::fromTokens (text, " ", {}), 0);
}

juce::String PlugInNote::toText() const
{
    juce::String letters (nothing);
    for (const auto& [letter, flag] : flags)
        if (this->*flag)
            letters += letter;
    return juce::StringArray{ verbs[size_t (verb)], plugIn, toText (words), letters }.joinIntoString (" ");
}

PlugInNote PlugInNote::read (const juce::String& text)
{
    const auto parts = juce::StringArray::fromTokens (text, " ", {});
    PlugInNote note;
    note.plugIn = nameIn (parts, 1);
    for (size_t i = 1; i < std::size (verbs); ++i)
        if (parts[0] == verbs[i] && note.plugIn.isNotEmpty())
            note.verb = Verb (i);
    note.words = originIn (parts, 2);
    for (const auto& [letter, flag] : flags)
        note.*flag = parts[5].containsChar (juce::juce_wchar (letter));
    return note;
}
