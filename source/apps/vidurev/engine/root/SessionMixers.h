#pragma once

#include "vocabulary/CMxObject.h"

#include <vector>

class CMxRoot;

/** The mixers of a "mixer_tree" element, and which mixers of the tree they stand for. */
namespace SessionMixers
{
struct Info
{
    juce::XmlElement* element;
    std::uint64_t hardwareId; ///< 0 for a mixer without a unit
    int type;                 ///< -1 when the element does not say
};

std::vector<Info> list (juce::XmlElement& mixerTree);

/** The input at that place of a mixer's element, or null. */
juce::XmlElement* findInput (const juce::XmlElement& mixer, int index);

/** Whether the engine has the model, in the version that the element was written for. */
bool canBeLoaded (const Info&);

/** Whether the tree has mixers of the same models in the same order. */
bool matchTree (juce::XmlElement& mixerTree, CMxRoot&);

/** Writes into the session which mixer of the tree each of its mixers is: the one of the same unit, or else
    the next free one of the same model. By that identifier it is found when the session is read. */
void adoptHardwareIds (juce::XmlElement& mixerTree, CMxRoot&);

/** The same for mixers that have no unit on both sides; the others keep the identifiers they have. */
void adoptSoftwareIds (juce::XmlElement& mixerTree, CMxRoot&);
} // namespace SessionMixers
