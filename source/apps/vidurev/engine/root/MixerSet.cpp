/*
 * Changes which mixers the running tree holds: resets or replaces them, adds one, or deletes one.
 * New content comes as session XML, from the factory defaults or from the caller, and goes through
 * the tree builder with LoadOptions that say whether it rebuilds, fills existing mixers or
 * appends. Guard objects surround each change, and their order of construction matters because
 * they end in reverse.
 */
#include "engine/root/MixerSet.h"

#include "engine/channels/ChannelSends.h"
#include "engine/channels/MixOnItsWay.h"
#include "engine/channels/St48VPower.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/StPluginsStay.h"
#include "engine/model/StMixerState.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/MixerFactory.h"
#include "engine/root/SessionMixers.h"
#include "engine/root/SessionTree.h"
#include "engine/root/StHardwareCache.h"
#include "engine/session/SessionFileManager.h"
#include "engine/settings/GlobalSettings.h"
#include "vocabulary/HardwareIds.h"

using namespace DMixer;

namespace
{
struct MixerInfo
{
    int type;
    std::uint64_t hardwareId;

    // Orders by type, then unit, so that a set can hold the pairs. Mixers equal in both collapse
    // into one entry.
    bool operator<(const MixerInfo& other) const
    {
        return std::tie (type, hardwareId) < std::tie (other.type, other.hardwareId);
    }
};

std::set<MixerInfo> GetCurMixerInfo()
{
    std::set<MixerInfo> mixers;
    if (auto* root = GetRoot())
        for (auto* mixer : root->MixersInStorageOrder())
            mixers.insert ({ mixer->GetInt (kPropMixerTypeId), mixer->GetInt64 (kPropDeviceHwID) });

    return mixers;
}

/** A session with one mixer in its factory state, of the default type when this one is not supported. */
std::unique_ptr<juce::XmlElement> FactoryDefault (int mixerType)
{
    auto& factory = MixerFactory::get();
    if (! factory.MixerTypeIsSupported (mixerType))
        mixerType = factory.GetDefaultMixerType();
    // Stays null when the factory has no XML or it does not parse; the callers check for that.
    auto document = juce::parseXML (factory.GetFactoryDefaultXml (mixerType));
    if (auto* mixerTree = document != nullptr ? document->getChildByName ("mixer_tree") : nullptr)
        for (const auto& mixer : SessionMixers::list (*mixerTree))
            mixer.element->setAttribute (CMxMixer::changedAttribute, 0);
    return document;
}

// The dirty mark is cleared only after a successful build, so a failed load leaves it as it was.
void LoadFactoryDefault (const juce::XmlElement* document, const LoadOptions& options)
{
    if (document != nullptr && BuildMixerTreeFromXML (*document, options) == kStatusOk)
        GetRoot()->SetBool (kPropDirty, false);
}

/** Adds a session's mixer to those that are there. The user's unsaved changes stay what they are. */
void Join (const juce::XmlElement& mixerTree, std::uint64_t hardwareId)
{
    const StPluginsStay othersGoOn;

    // All mixers share these switches, and the new one would bring its own.
    auto* master = GetRoot()->MixerAt (0);
    // Holds one value per entry of kChannelSends, in the same order, so that the index finds the
    // switch again below. Without a mixer beforehand the values are not written back, and the new
    // mixer keeps its own.
    std::vector<int> switches;
    for (const auto& send : kChannelSends)
        switches.push_back (master != nullptr ? master->GetBool (send.mixerPostFader) : 0);

    LoadOptions options;
    options.mode = LoadOptions::append;
    options.hardwareId = hardwareId;
    BuildMixerTreeFromXMLElement (mixerTree, options);

    if (master != nullptr)
        for (size_t i = 0; i < switches.size(); ++i)
            GetRoot()->MixerAt (0)->SetBool (kChannelSends[i].mixerPostFader, switches[i] != 0,
                                             kSetUnchanged | kSetUntracked);
}
} // namespace

// With a type, the whole tree is rebuilt as one mixer of that type without a unit. With -1, the
// mixers that are there return to the factory state of their types and keep their units.
void DMixer::NewMixer (int mixerType, std::uint64_t, bool newSession)
{
    const auto current = GetCurMixerInfo();
    if (mixerType == -1 && current.empty())
        return;

    // Outlives the guard below: at its end the units come online again, and need no time to get ready.
    StHardwareCache before;
    before.initialize (GetRoot());

    const MixOnItsWay::StTogether fallFirst;
    StMixerState state;
    // Has to come before the load, which overwrites the state that is to be saved.
    if (auto* files = getSessionFileManager())
        files->SaveModifiedSession();

    LoadOptions options;
    options.newSession = newSession;
    options.keepCopy = false;

    if (mixerType != -1)
    {
        options.mode = LoadOptions::rebuild;
        options.hardwareId = HardwareIds::noUnitYet;
        LoadFactoryDefault (FactoryDefault (mixerType).get(), options);
    }
    else
    {
        // Each type's document is parsed once and used for all its units. Two mixers of one type
        // on units A and B give two entries in current but one document, loaded first with
        // hardwareId A, then with B.
        options.mode = LoadOptions::intoExisting;
        std::map<int, std::unique_ptr<juce::XmlElement>> documents;
        for (const auto& mixer : current)
        {
            auto& document = documents[mixer.type];
            if (document == nullptr)
                document = FactoryDefault (mixer.type);
            options.hardwareId = mixer.hardwareId;
            LoadFactoryDefault (document.get(), options);
        }
    }
}

void DMixer::AddMixer (int mixerType, std::uint64_t hardwareId)
{
    if (const auto document = FactoryDefault (mixerType))
        if (const auto* mixerTree = document->getChildByName ("mixer_tree"))
            Join (*mixerTree, hardwareId);
}

void DMixer::AddMixer (const juce::XmlElement& mixer, std::uint64_t hardwareId)
{
    // The temporary session lives until the end of this statement, which is long enough for Join.
    Join (*MakeSession (mixer), hardwareId);
}

void DMixer::DeleteMixer (CMxObject* mixer)
{
    auto* root = GetRoot();
    if (root == nullptr)
        return;

    // The pointer is only compared until it is found among the root's mixers, so null or a mixer
    // that is no longer there is ignored.
    const auto mixers = root->MixersInStorageOrder();
    const auto found = std::find (mixers.begin(), mixers.end(), mixer);
    if (found == mixers.end())
        return;

    const StPluginsStay othersGoOn;
    StMixerState state;
    state.SetMixerState (kMixerStateBuilding);
    // The child's index is its position in storage order: the third mixer is removed as 2. The
    // pointer passed in is not used after this.
    root->RemoveChild (kMixer, (unsigned) (found - mixers.begin()));
    // Comes after the removal, so that it works on the tree without the deleted mixer.
    St48VPower::keepWanted();

    // What was soloed there must not keep the others silent.
    if (auto* remaining = root->BaseFindMixer (0))
        remaining->UpdateSoloState (nullptr);
}

// Copies the count from the settings into the root. Without a root nothing happens, so it has to
// be called again once there is one.
void DMixer::ReloadCueBusCount()
{
    if (auto* root = GetRoot())
        root->SetInt (kPropCueBusCount, GetGlobalSettings()->GetCueBusCount(), kSetUnchanged);
}
