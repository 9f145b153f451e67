#pragma once

#include "remote/PipeClient.h"

namespace DMixer
{
/** The root of the engine's tree as this process sees it; null before the first link and after the last reference.
    Message thread only. */
CMxObject* GetRoot();
} // namespace DMixer

/** The mixer engine in another program: one link and one copy of its tree for the whole process.

    The tree consists of proxies (DMixer::CMxObject) that live and change on the message thread. Everything else here may
    be called on any thread and never waits for that one.
*/
namespace DMixerRemote
{
/** Takes a reference: each call wants a Cleanup(). An engine that runs hears of this program; none is started. */
void Join();

/** The same, and then waits, for as long as given, until the link is up; see WaitForMixer(). */
bool Initialize (int limitMs);

/** Gives a reference back. The last one ends the link, and whoever still waits for it gives up. Call the last one on the
    message thread. */
void Cleanup();

/** True when the engine answers and its mixer stands. If need be the engine is started first. False when that took longer
    than the time given, and at once where there is no engine to start. 0 doesn't wait, but everything begins. On the
    message thread GetRoot() is there when it returns true, on another one as soon as the message thread comes to it. */
bool WaitForMixer (int limitMs);

/** Objects of that type don't get into the tree. Reading it takes a few calls for each object, so leave out what you don't
    use, before the first reference. */
void ExcludeObjectType (DMixer::ObjectType);

//======================================================================================================================
/** The engine's session: its `mixer_tree`, or null without a link. */
std::unique_ptr<juce::XmlElement> SaveToXml();

/** The same as the text of an XML document, which is empty without a link. A plug-in that speaks for its project gets that one's,
    and the words for its next state in the note. */
juce::MemoryBlock SaveToText (PlugInNote* speaker = nullptr);

/** Has the engine build its mixer from a session. */
DMixer::Status LoadFromXml (const juce::XmlElement&);

/** The same from the text of an XML document, if the speaker's project needs it. */
DMixer::Status LoadFromText (const juce::String&, PlugInNote* speaker);

/** Each later engine hears this of the plug-in, and with news the present one does, too. Nobody waits for it. */
void Introduce (const PlugInNote&, bool isNews);

/** The engine has nothing to do with the plug-in any more. */
void Dismiss (const juce::String& plugIn, bool isNews);

/** Reads kPropMixerState until it is 1; false when that takes longer. */
bool WaitUntilLoaded (int limitMs);

/** The root's properties from any thread; all zero without an answer. */
DMixer::PropValue GetRootProperty (DMixer::Property);
DMixer::Status SetRootProperty (DMixer::Property, const DMixer::PropValue&);

/** For callbacks: whether this change comes from a session that was sent from here. */
bool IsFromOwnLoad();

//======================================================================================================================
/** Hears of the tree as a whole. Message thread only. */
class TreeListener
{
public:
    virtual ~TreeListener() = default;

    /** All proxies but the root's are about to go, or nobody answers for them any more. */
    virtual void mixerTreeWillGo() {}

    /** The tree has been read anew: at the first link, after the engine has built a mixer, and when the engine itself was
        restarted. */
    virtual void mixerTreeHasCome (bool engineWasRestarted) = 0;

    /** The engine tells some plug-in of this process how its project is doing. */
    virtual void noteHasCome (const PlugInNote&) {}
};

void AddTreeListener (TreeListener&);
void RemoveTreeListener (TreeListener&);

/** The output of the first mixer that the console's monitor section controls, or null. It was found when the tree was read:
    looking for it takes dozens of calls, which is too long for a window's thread. */
DMixer::CMxObject* GetMonitorOutput();

/** Has the tree read again; the listeners hear when it is there. */
void RebuildMixerTree();

//======================================================================================================================
/** The type of the first mixer in a session that has one; -1 when none has. Takes a `mixer_tree`, or the
    `ztk_mixer_session` around it. */
int GetXmlMixerType (const juce::XmlElement*);

/** Whether the mixers in a session are of different types. */
bool IsMixedMultiUnitXml (const juce::XmlElement*);
} // namespace DMixerRemote
