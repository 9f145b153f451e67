#pragma once

#include "vocabulary/CMxObject.h"

#include <vector>

class CMxMixer;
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

Info describe (juce::XmlElement& mixer);
std::vector<Info> list (juce::XmlElement& mixerTree);

/** The input at that place of a mixer's element, or null. */
juce::XmlElement* findInput (const juce::XmlElement& mixer, int index);

/** Whether the engine has the model, in the version that the element was written for. */
bool canBeLoaded (const Info&);

/** Names the unit whose mixer the element is for. By that it is found when the session is read. */
void setUnit (juce::XmlElement& mixer, std::uint64_t id);
void setType (juce::XmlElement& mixer, int type);
void setText (juce::XmlElement& property, const juce::String&);

/** Whether the session has the names of its channels. Without them, what stands in their place means nothing. */
bool haveNames (const juce::XmlElement& mixerTree);
void removeNames (juce::XmlElement& mixer);

/** Whether the mix is the same in both elements of a mixer. What belongs to the units at which they were saved is no part of
    it, nor is a solo. */
bool haveSameMix (const juce::XmlElement& mixer, const juce::XmlElement& other);

/** Whether each of the session's mixers can be read into one of the tree, so that no unit that is on falls silent. If
    so, all have the same identifiers afterwards. */
bool fitTree (juce::XmlElement& mixerTree, CMxRoot&);

/** Gives the session's mixers that have no unit the identifiers of those of the tree that have none. */
void adoptSoftwareIds (juce::XmlElement& mixerTree, CMxRoot&);

/** The mixers that a session has been read into, in its order. */
std::vector<CMxMixer*> loaded (juce::XmlElement& mixerTree, CMxRoot&);
} // namespace SessionMixers
