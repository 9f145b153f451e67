#pragma once

#include "ZTToolkit.h"

#include <map>
#include <set>

/** What a plug-in here shows of the DSP of the same plug-in elsewhere: numbered variables and arrays.

    The plug-in asks on any thread and gets what is known at once. What it has asked for is asked elsewhere, and answers
    the next time. All else happens on the message thread.
*/
class Rack_RemoteVariables : private juce::AsyncUpdater
{
public:
    /** Sends a query, the text behind the "?". */
    using Ask = std::function<void (const juce::String& query)>;

    explicit Rack_RemoteVariables (Ask);
    ~Rack_RemoteVariables() override { cancelPendingUpdate(); }

    /** A plug-in's request to its host: 1 when it was one for variables, else 0. */
    std::intptr_t Answer (int request, int index, void* pointer);
    /** Asks for all variables that the plug-in wanted since the last time, in two queries at most. */
    void Poll();
    /** The answer to a query, with that query's keys. */
    void Update (const juce::var& value, const juce::var& query);

private:
    /** As many bits as a float has, and as an int. */
    using Word = std::uint32_t;

    struct Kind
    {
        std::map<int, Word> variables;
        std::map<int, std::vector<Word>> arrays;
        std::set<int> wanted;
        std::set<std::tuple<int, int, int>> wantedArrays; ///< index, count, the plug-in's own word
    };

    void handleAsyncUpdate() override;
    void UpdateList (bool floats, const juce::String& indices, const juce::String& values);
    void UpdateArray (bool floats, int index, int count, const juce::String& values);

    const Ask ask;
    juce::CriticalSection lock;
    Kind kinds[2]; ///< ints, floats
};
