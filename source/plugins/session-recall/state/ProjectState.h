#pragma once

#include "vocabulary/StateOrigin.h"

#include <map>
#include <string>

/** What a recording project keeps of the mixer: whole sessions, each under the type of its mixers.

    The current session of all units has a key of its own. Sessions of single types come from old projects; they stay in the
    project beside the current one. Sessions are kept as the text that they are sent and stored in.
*/
class ProjectState
{
public:
    static constexpr int version = 2;

    enum class Result
    {
        damaged,     ///< no state of ours: nothing has changed
        tooNew,      ///< written by a later version
        notRecalled, ///< the project doesn't want its mixer loaded, or has none
        recalled
    };

    /** Takes a project's state over. Only what is to be recalled becomes current; anything else goes back into the project
        when there is nothing newer. */
    Result read (const void* data, size_t size);

    /** Where the state came from that was read last. One without names has its content's hash in the place of `save`. */
    const StateOrigin& getOrigin() const { return origin; }

    /** The session to load now, as an XML document; empty when there is none. */
    juce::String getSessionToLoad() const { return join (trees); }

    /** The one in a state that isn't to be recalled, which was read just now. */
    juce::String takeUnrecalled() { return std::exchange (unrecalled, {}); }

    /** The state with this session as the current one. Without one it has what was brought, or known last. */
    juce::MemoryBlock write (const StateOrigin&, const std::string& session);

    /** What was read, byte for byte, as long as nothing newer was written and nobody has decided about it. Else empty. */
    juce::MemoryBlock getUntouched() const { return isDecided ? juce::MemoryBlock() : brought; }

    /** The user has said whether the project wants its mixer. */
    void decide() { isDecided = true; }

    bool getLoadsMixer() const { return loadsMixer; }
    void setLoadsMixer (bool shouldLoad) { loadsMixer = shouldLoad; }

private:
    /** By mixer type; the current session comes first. */
    using Trees = std::map<int, std::string>;

    static constexpr int currentSession = -2000;

    static Trees readTrees (const juce::XmlElement& state);
    static juce::String join (const Trees&);
    static juce::int64 hashOf (const Trees&);

    bool loadsMixer = false;
    Trees trees;
    StateOrigin origin;
    juce::String unrecalled;

    juce::MemoryBlock brought; ///< empty when there is something newer
    bool isDecided = false;
};
