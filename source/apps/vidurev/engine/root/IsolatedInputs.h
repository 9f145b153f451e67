#pragma once

#include "vocabulary/CMxObject.h"

#include <set>

/** Isolated inputs keep their settings when another session is loaded.

    Their current XML takes the place of the session's before it is read. One whose unit is not in the session
    waits as an orphan until a mixer for that unit comes back.
*/
namespace DMixer
{
/** A unit, without its offline mark, and the index of an input on it. */
using IsolatedInput = std::pair<std::uint64_t, int>;
using IsolatedInputs = std::set<IsolatedInput>;

/** Puts the tree's isolated inputs into a session; the answer holds those that found their place. Without a
    session all of them wait. */
IsolatedInputs CopyIsolatedXML (juce::XmlElement* mixerTree);

/** Puts waiting orphans into a session. The fallback is the unit of mixers that name none. */
IsolatedInputs CopyIsolatedXMLFromOrphans (juce::XmlElement& mixerTree, std::uint64_t fallbackHardwareId);

/** Marks inputs of the tree isolated. */
void SetIsolatedInputs (const IsolatedInputs&);

/** Gives a mixer that took over a unit the orphans of that unit. */
void RestoreIsolatedStateFromOrphanXML (std::uint64_t hardwareId, CMxObject* mixer);
} // namespace DMixer
