/*
 * Carries inputs marked isolated across a session load by editing the session's XML before it is
 * built. CopyIsolatedXML takes a snapshot of them from the live tree, and MoveInto swaps each
 * snapshot into the session where its unit and index exist. What finds no place is kept in the
 * Orphans map, until a later session takes it or RestoreIsolatedStateFromOrphanXML applies it to a
 * live mixer. The keys that the copying functions return have the form SetIsolatedInputs expects.
 */
#include "engine/root/IsolatedInputs.h"

#include "engine/channels/CMxInput.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/SessionUpgrade.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/root/SessionMixers.h"
#include "vocabulary/HardwareIds.h"

using namespace DMixer;

namespace
{
using InputXml = std::map<IsolatedInput, std::unique_ptr<juce::XmlElement>>;

/** Inputs whose unit was not in the last session. */
InputXml& Orphans()
{
    static InputXml orphans;
    return orphans;
}

/** The session links an isolated input with nobody, nor does it take its pair apart. */
void KeepLink (const juce::XmlElement& mixer, const juce::XmlElement& isolated)
{
    // A property that is not saved reads as -1, so in the comparison of kPropStereo below a
    // missing value also differs from a saved 0.
    const auto numberIn = [] (const juce::XmlElement& input, Property property)
    {
        const auto* saved = FindPropertyElement (input, property);
        return saved != nullptr ? saved->getAllSubText().getIntValue() : -1;
    };
    // Partners differ only in the lowest bit: 4 gives 5 and 5 gives 4. Without a saved number -1
    // becomes -2, which does not match inputs that lack the number too. Where the two disagree on
    // kPropStereo, the partner loses its saved stereo and pan values, so the session cannot impose
    // them.
    const int partner = numberIn (isolated, kPropFWSynchIn) ^ 1;
    for (auto* input : mixer.getChildWithTagNameIterator ("mixer_object"))
        if (numberIn (*input, kPropFWSynchIn) == partner
            && numberIn (*input, kPropStereo) != numberIn (isolated, kPropStereo))
            for (const auto property : { kPropStereo, kPropCRPanPosition, kPropCRPanPosition2 })
                input->removeChildElement (FindPropertyElement (*input, property), true);
}

/** Gives the element to the session when that has the input; otherwise the element stays. */
bool ReplaceIsolatedXML (const IsolatedInput& input, std::unique_ptr<juce::XmlElement>& element,
                         juce::XmlElement& mixerTree, std::uint64_t fallbackHardwareId)
{
    for (const auto& mixer : SessionMixers::list (mixerTree))
    {
        // A mixer that names no unit counts as the fallback unit. The offline bit is taken off
        // before comparing, because the keys are kept without it.
        const auto id = mixer.hardwareId != 0 ? mixer.hardwareId : fallbackHardwareId;
        if (HardwareIds::withoutOfflineBit (id) != input.first)
            continue;

        // The first mixer of the unit decides: if it lacks the input, later mixers are not tried
        // and the caller keeps the element.
        auto* old = SessionMixers::findInput (*mixer.element, input.second);
        if (old == nullptr)
            return false;
        // Must come before the release below, while the element is still owned here.
        KeepLink (*mixer.element, *element);
        // The session owns the new element from here on, and the old one is deleted.
        return mixer.element->replaceChildElement (old, element.release());
    }

    return false;
}

/** Moves into the session what has a place there and leaves the rest. */
IsolatedInputs MoveInto (juce::XmlElement& mixerTree, InputXml& inputs, std::uint64_t fallbackHardwareId)
{
    IsolatedInputs moved;
    for (auto entry = inputs.begin(); entry != inputs.end();)
    {
        if (ReplaceIsolatedXML (entry->first, entry->second, mixerTree, fallbackHardwareId))
        {
            // The key is copied first, since erase destroys the entry and returns the one after
            // it.
            moved.insert (entry->first);
            entry = inputs.erase (entry);
        }
        else
        {
            ++entry;
        }
    }

    return moved;
}

/** Calls the function with each input of the tree and what names it. */
template <typename Function>
void ForEachInput (Function&& function)
{
    if (auto* root = GetRoot())
        for (auto* mixer : root->MixersInStorageOrder())
        {
            const auto id = mixer->GetUnit();
            for (auto* input : TypedChildren<CMxInput> (*mixer, kInput))
                function (*input, IsolatedInput (id, input->GetRelativeIndex()));
        }
}
} // namespace

IsolatedInputs DMixer::CopyIsolatedXML (juce::XmlElement* mixerTree)
{
    InputXml inputs;
    ForEachInput (
        [&] (CMxInput& input, const IsolatedInput& key)
        {
            if (input.GetBool (kPropIsolate) != 0)
                if (auto xml = input.ToXml())
                    inputs[key] = std::move (xml);
        });

    const auto moved = mixerTree != nullptr ? MoveInto (*mixerTree, inputs, 0) : IsolatedInputs();
    // What is still here after the move found no place. A newer snapshot replaces an orphan
    // waiting under the same key.
    for (auto& [key, xml] : inputs)
        Orphans()[key] = std::move (xml);

    return moved;
}

IsolatedInputs DMixer::CopyIsolatedXMLFromOrphans (juce::XmlElement& mixerTree,
                                                   std::uint64_t fallbackHardwareId)
{
    return MoveInto (mixerTree, Orphans(), fallbackHardwareId);
}

void DMixer::SetIsolatedInputs (const IsolatedInputs& isolated)
{
    if (! isolated.empty())
        ForEachInput (
            [&] (CMxInput& input, const IsolatedInput& key)
            {
                if (isolated.count (key) != 0)
                    input.SetBool (kPropIsolate, true);
            });
}

void DMixer::RestoreIsolatedStateFromOrphanXML (std::uint64_t hardwareId, CMxObject* mixer)
{
    auto& orphans = Orphans();
    for (auto entry = orphans.begin(); entry != orphans.end();)
    {
        if (entry->first.first != HardwareIds::withoutOfflineBit (hardwareId))
        {
            ++entry;
            continue;
        }

        if (auto* input = dynamic_cast<CMxInput*> (mixer->FindChild (kInput, (unsigned) entry->first.second)))
        {
            input->RestoreIsolatedStateFromXml (*entry->second);
            input->SetBool (kPropIsolate, true);
        }
        // The orphan is used up even when the mixer has no input with that index, so it is not
        // applied again later.
        entry = orphans.erase (entry);
    }
}
