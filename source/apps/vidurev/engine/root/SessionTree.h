#pragma once

#include "engine/model/CMxObject.h"

/** Session documents: from XML to the tree and back.

    A document holds "ztk_mixer_session" with a "mixer_tree" element. It is checked, upgraded and asked about
   before the tree changes: one that can't be loaded leaves the mixers as they are.
*/
namespace DMixer
{
/** What a load does with the mixers that exist. */
struct LoadOptions
{
    std::uint64_t hardwareId = 0; ///< the unit that the session's mixer is for, 0 for the ones it names
    bool append = false;          ///< add the session's mixers to the tree
    bool newSession =
        false; ///< factory defaults: channel names and hidden channels go back to their defaults too
};

Status BuildMixerTreeFromXML (const juce::XmlElement& document, const LoadOptions& = {});
Status BuildMixerTreeFromXMLElement (const juce::XmlElement& mixerTree, const LoadOptions& = {});

/** A "mixer_tree" element of that object, of the root by default. Null when there is nothing to save. */
std::unique_ptr<juce::XmlElement> SaveToXml (CMxObject* = nullptr);

/** The model of the first mixer in a "ztk_mixer_session" or "mixer_tree" element, -1 when it names none. */
int GetXmlMixerType (const juce::XmlElement&);

/** Whether such an element was written by the first generation of the console. */
bool IsMixerTreeC1FW (const juce::XmlElement&);
} // namespace DMixer
