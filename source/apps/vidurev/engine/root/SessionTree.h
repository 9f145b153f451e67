#pragma once

#include "vocabulary/CMxObject.h"

/** Session documents: from XML to the tree and back.

    A document holds "ztk_mixer_session" with a "mixer_tree" element. It is checked, upgraded and asked about
    before the tree changes: one that can't be loaded leaves the mixers as they are.
*/
namespace DMixer
{
struct LoadOptions
{
    enum Mode
    {
        replace,      ///< into the mixers there are when the session has the same ones, else in their place
        rebuild,      ///< in their place
        intoExisting, ///< into the mixers there are
        append        ///< beside them
    };

    Mode mode = replace;
    std::uint64_t hardwareId = 0; ///< the unit that the session's one mixer is for, 0 for the units it names
    bool newSession = false;      ///< shows all channels, under default names unless isolated
    bool anew = false;            ///< in the place of the mixers there are, also where these fit
    bool keepCopy = true;         ///< keep a copy of a session with unsaved changes before it is replaced
};

Status BuildMixerTreeFromXML (juce::XmlElement document, const LoadOptions& = {});
Status BuildMixerTreeFromXMLElement (juce::XmlElement mixerTree, const LoadOptions& = {});

/** Counts the sessions that were loaded into the tree, to tell one from the next. */
int GetSessionNumber();

/** Empties the tree but for the driver's routes. */
void ClearMixerTree();

/** A "mixer_tree" element of that object, of the root by default. Null when there is nothing to save. */
std::unique_ptr<juce::XmlElement> SaveToXml (CMxObject* = nullptr);

/** A "mixer_tree" element with that mixer alone. */
std::unique_ptr<juce::XmlElement> MakeSession (const juce::XmlElement& mixer);

/** Whether a "ztk_mixer_session" or "mixer_tree" element was written by the first generation of the console. */
bool IsMixerTreeC1FW (const juce::XmlElement&);
} // namespace DMixer
