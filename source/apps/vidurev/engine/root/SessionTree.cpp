#include "engine/root/SessionTree.h"

#include "device-info/StSettingsTogether.h"
#include "engine/buses/CMxOutput.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/IOTypes.h"
#include "engine/channels/MixOnItsWay.h"
#include "engine/channels/St48VPower.h"
#include "engine/channels/TypedChildren.h"
#include "engine/commands/CMxUndoManager.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/SessionUpgrade.h"
#include "engine/model/StDisableUndo.h"
#include "engine/model/StMixerState.h"
#include "engine/plugins/ChainWiring.h"
#include "engine/plugins/CMxPlugIn.h"
#include "engine/plugins/StEffectLoader.h"
#include "engine/plugins/StSuspendResume.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/root/IsolatedInputs.h"
#include "engine/root/MixerSet.h"
#include "engine/root/SessionMixers.h"
#include "engine/root/StHardwareCache.h"
#include "engine/root/StValidateFlexRoutes.h"
#include "engine/root/UnitArrivals.h"
#include "engine/session/SessionFileManager.h"
#include "engine/settings/GlobalSettings.h"
#include "vocabulary/HardwareIds.h"

using namespace DMixer;

namespace
{
int sessionNumber = 0;

constexpr int kCurrentLayout = 3;

int GetLayout (const juce::XmlElement& mixerTree) { return mixerTree.getIntAttribute ("version"); }

/** Brings a session up to the current layout and makes sure that it can be loaded. Nothing of the tree
    changes. */
Status Prepare (juce::XmlElement& session)
{
    const int layout = GetLayout (session);
    if (! session.hasTagName ("mixer_tree") || layout < 1 || layout > kCurrentLayout)
        return kStatusBadXml;
    if (layout == 1 && ConvertCorvaneSessionFromV1ToV2 (session) != kStatusOk)
        return kStatusBadXml;
    if (layout <= 2 && ConvertCorvaneSessionFromV2ToV3 (session) != kStatusOk)
        return kStatusBadXml;

    auto* top = session.getChildByName ("mixer_object");
    if (top == nullptr || top->getStringAttribute ("type") != ObjectTypeToCStr (kRoot))
        return kStatusBadXml;

    const auto mixers = SessionMixers::list (session);
    for (const auto& mixer : mixers)
        if (! SessionMixers::canBeLoaded (mixer))
            return kStatusStopRestoring;

    // A mixer that doesn't say what it is would keep a unit silent. Without it, the unit gets a new one.
    for (const auto& mixer : mixers)
        if (mixer.type == kMixerTypeNone)
            top->removeChildElement (mixer.element, true);
    if (! mixers.empty() && SessionMixers::list (session).empty())
        return kStatusBadXml;

    if (MayLoadObject (*top))
        return kStatusOk;

    SetDisplayDialogOnSessionVersionMismatch (true); // the next load asks again
    return kStatusBadXml;
}

/** Removes the mixers; the catalogue of plug-ins is made anew. */
void EmptyTree()
{
    ClearMixerTree();
    CMxPlugIn::CreatePlugIns();
}

/** A session that is only added to brings its mixers, not what it says of the whole system. Whether these have names of
    their own is about them. */
void RemoveRootProperties (juce::XmlElement& session)
{
    auto* root = session.getChildByName ("mixer_object");
    const bool haveNames = SessionMixers::haveNames (session);
    while (auto* property = root->getChildByName ("property"))
        root->removeChildElement (property, true);
    if (haveNames)
        CMxBase::AddPropertyXmlElement (root, kPropChannelNamesInSession, "1", 0);
}

Status Load (CMxRoot& root, juce::XmlElement& session, bool createNew, std::uint64_t hardwareId)
{
    const StSuspendResume wireOnce;
    const StEffectLoader loadLater (! createNew);

    const auto status = root.FromOwnXml (*session.getChildByName ("mixer_object"), createNew, hardwareId);
    SetDisplayDialogOnSessionVersionMismatch (true);
    SetClientData (&root, session);
    return status;
}

/** Puts the mixers where the session says, if it does. */
void TakePlaces (CMxRoot& root, juce::XmlElement& session)
{
    const auto saved = SessionMixers::list (session);
    const auto mixers = SessionMixers::loaded (session, root);
    if (root.NumChildrenOfType (kMixer) != static_cast<int> (mixers.size()))
        return;

    std::map<int, CMxMixer*> places;
    for (size_t i = 0; i < saved.size(); ++i)
        if (const auto* place = FindPropertyElement (*saved[i].element, kPropMultiUnitOrder))
            places[place->getAllSubText().getIntValue()] = mixers[i];

    if (places.size() == mixers.size() && places.begin()->first == 0)
        for (auto [place, mixer] : places)
            mixer->SetInt (kPropMultiUnitOrder, place);
}

//======================================================================================================================
/** Keeps the channels that the user has hidden when a session says nothing about hidden channels. */
void SettleHiddenChannels (CMxRoot& root, const LoadOptions& options, bool sessionBeforeHadThem)
{
    auto& settings = *GetGlobalSettings();
    const bool sessionHasThem = root.GetBool (kPropHiddenChannelsInSession) != 0;
    settings.SetSessionHasHiddenChannelData (sessionHasThem || ! sessionBeforeHadThem);
    if (sessionHasThem || ! sessionBeforeHadThem)
        return;

    const auto mixers = root.MixersInStorageOrder();
    if (options.mode != LoadOptions::append && ! mixers.empty())
        settings.ClearHiddenChannelsHaveBeenSet (HardwareIds::withoutOfflineBit (
            options.hardwareId != 0 ? options.hardwareId : mixers.back()->GetInt64 (kPropDeviceHwID)));

    if (options.newSession)
        settings.ClearHiddenChannelsHaveBeenSet (0);
    else
        settings.UpdateMixerTreeFromClientHiddenChannelCache();
    root.SetBool (kPropHiddenChannelsInSession, true);
}

void ResetNames (CMxInput& input)
{
    if (GetGlobalSettings()->GetEnableSessionChannelNames() && input.GetBool (kPropIsolate) == 0)
        for (const auto name : { kPropName, kPropStereoName })
            input.SetString (name, {}, kSetDefault);
}

/** All of them, or the one that the session is for. */
std::vector<CMxMixer*> MixersThatLoad (CMxRoot& root, const LoadOptions& options)
{
    auto mixers = root.MixersInStorageOrder();
    const auto isOther = [id = HardwareIds::withoutOfflineBit (options.hardwareId)] (CMxMixer* mixer)
    { return mixer->GetUnit() != id; };
    if (options.mode == LoadOptions::intoExisting)
        mixers.erase (std::remove_if (mixers.begin(), mixers.end(), isOther), mixers.end());
    return mixers;
}

/** Factory sessions leave much out, and what a session leaves out stays as it is, on the units too. */
void ForgetSession (CMxRoot& root, const LoadOptions& options)
{
    for (auto* mixer : MixersThatLoad (root, options))
    {
        for (const auto property : { kPropAux1SendPostFader, kPropAux2SendPostFader })
            mixer->SetBool (property, true);
        mixer->ResetToDefaultPostFaderState();
        for (const auto type : { kInput, kAuxBus })
            for (auto* channel : TypedChildren<CMxBase> (*mixer, type))
                if (channel->GetBool (kPropIsolate) == 0)
                {
                    channel->SetBool (kPropEnabledByUser, true);
                    channel->SetBool (kPropLLMDiskEnabled, false);
                    channel->SetFloat (kPropLLMDiskTrimLevel, 0);
                }
        for (auto* input : TypedChildren<CMxInput> (*mixer, kInput))
            if (input->GetBool (kPropIsolate) == 0)
            {
                input->SetInt (kPropDelayCompGroup, 0);
                for (const auto property : { kPropLLMDiskSwitch, kPropLLMDiskMix, kPropTalkbackEnabled })
                    input->SetBool (property, false, kSetDefault);
                if (input->SupportsPreamp()) // a line input's reference level belongs to the studio
                    input->SetBool (kPropPad, false);
                ResetNames (*input); // a mixer that is made anew takes them from its unit's settings
            }
    }
}

/** What belongs to the studio rather than to the session. */
void ApplyStudioSettings (CMxRoot& root, const LoadOptions& options)
{
    const auto& settings = *GetGlobalSettings();
    const bool resetNames = options.newSession && settings.GetEnableSessionChannelNames();

    for (auto* mixer : MixersThatLoad (root, options))
    {
        for (auto* output : TypedChildren<CMxOutput> (*mixer, kOutput))
            if (output->GetInt (kPropIOType) == kIOMonitor)
                output->SetFloat (kPropCRMonitorLevel, (float) settings.GetControlRoomMonitorLevel());

        if (! resetNames)
            continue;

        for (auto* input : TypedChildren<CMxInput> (*mixer, kInput))
        {
            ResetNames (*input);
            input->SetBool (kPropChannelHidden, false, kSetUnchanged);
        }
    }
}

//======================================================================================================================
/** Whether the session's mixers are made, rather than loaded into those that there are. */
bool TakesNewMixers (juce::XmlElement& session, CMxRoot& root, const LoadOptions& options, int savedLayout)
{
    switch (options.mode)
    {
        case LoadOptions::replace:
            return options.anew || savedLayout != kCurrentLayout || ! SessionMixers::fitTree (session, root);
        case LoadOptions::intoExisting:
            return false;
        default:
            return true;
    }
}

/** Takes the mixers away that the session replaces, and tells it of those that stay. Answers the isolated inputs, whose
    settings the session has now. */
IsolatedInputs MakeRoom (juce::XmlElement& session, CMxRoot& root, const LoadOptions& options, bool createNew,
                         int savedLayout)
{
    if (options.mode == LoadOptions::append)
    {
        RemoveRootProperties (session);
        return CopyIsolatedXMLFromOrphans (session, options.hardwareId);
    }
    if (! createNew)
        return {};

    SessionMixers::adoptSoftwareIds (session, root);
    auto isolated = CopyIsolatedXML (savedLayout == kCurrentLayout ? &session : nullptr);
    for (auto* mixer : root.MixersInStorageOrder())
        mixer->PluginSilenceAll();
    EmptyTree();
    return isolated;
}

Status LoadAndSettle (juce::XmlElement& session, CMxRoot& root, const LoadOptions& options, bool createNew,
                      UnitArrivals::Asides absent)
{
    const bool append = options.mode == LoadOptions::append;
    root.SetBool (kPropChannelNamesInSession, false);
    const bool hadHiddenChannels = root.GetBool (kPropHiddenChannelsInSession) != 0;
    root.SetBool (kPropHiddenChannelsInSession, false);

    const auto status = Load (root, session, createNew, options.hardwareId);
    if (! append)
        root.GetArrivals().keep (std::move (absent), SessionMixers::loaded (session, root));
    if (status == kStatusOk && ! append)
        TakePlaces (root, session);
    root.ValidateAndFixMultiUnitOrder();
    SettleHiddenChannels (root, options, hadHiddenChannels);

    if (status != kStatusOk)
    {
        if (createNew && ! append)
            EmptyTree(); // rather no mixer than half of one
        return status;
    }

    const auto mixers = root.MixersInStorageOrder();
    if (createNew && ! options.newSession && options.hardwareId != 0 && ! mixers.empty())
        mixers.back()->SetInt64 (kPropDeviceHwID, options.hardwareId);
    if (createNew)
        ReloadCueBusCount(); // new mixers don't know it yet
    ApplyStudioSettings (root, options);
    return status;
}
} // namespace

//======================================================================================================================
int DMixer::GetSessionNumber() { return sessionNumber; }

Status DMixer::BuildMixerTreeFromXML (juce::XmlElement document, const LoadOptions& options)
{
    auto* mixerTree =
        document.hasTagName ("ztk_mixer_session") ? document.getChildByName ("mixer_tree") : nullptr;
    if (mixerTree == nullptr)
        return kStatusBadXml;

    document.removeChildElement (mixerTree, false);
    const std::unique_ptr<juce::XmlElement> own (mixerTree);
    return BuildMixerTreeFromXMLElement (std::move (*own), options);
}

Status DMixer::BuildMixerTreeFromXMLElement (juce::XmlElement session, const LoadOptions& options)
{
    auto* root = GetRoot();
    const int savedLayout = GetLayout (session);
    if (root == nullptr)
        return kStatusBadXml;
    if (const auto status = Prepare (session); status != kStatusOk)
        return status;

    const StSettingsTogether together;
    const ChainWiring::StLater wireOnce; // the end of the state looks at all mixers again
    const MixOnItsWay::StTogether fallFirst;
    const StDisableUndo noUndo; // the history is cleared at the end
    const St48VPower askBeforePhantomPower;
    StMixerState state;
    const bool append = options.mode == LoadOptions::append;
    sessionNumber += append ? 0 : 1;
    if (auto* files = getSessionFileManager(); files != nullptr && ! append && options.keepCopy)
        files->SaveModifiedSession();

    StHardwareCache before;
    const StValidateFlexRoutes validateOnce;
    if (options.newSession)
        ForgetSession (*root, options);
    if (! append)
        before.initialize (root);

    auto absent =
        options.mode == LoadOptions::replace ? root->GetArrivals().settle (session) : UnitArrivals::Asides();
    const bool createNew = TakesNewMixers (session, *root, options, savedLayout);
    if (createNew)
        state.SetMixerState (kMixerStateBuilding);
    const auto isolated = MakeRoom (session, *root, options, createNew, savedLayout);
    const auto status = LoadAndSettle (session, *root, options, createNew, std::move (absent));

    SetIsolatedInputs (isolated);
    if (auto* undo = GetUndoManager())
        undo->Clear();
    SetHaveLoadedSession();
    return status;
}

void DMixer::ClearMixerTree()
{
    StMixerState state;
    state.SetMixerState (kMixerStateUnloaded);
    if (auto* root = GetRoot())
    {
        root->RemoveAllChildrenExceptIOMapTypes();
        state.SetMixerState (kMixerStateCleared);
    }
}

//======================================================================================================================
std::unique_ptr<juce::XmlElement> DMixer::SaveToXml (CMxObject* object)
{
    auto* node = object != nullptr ? dynamic_cast<CMxBase*> (object) : GetRoot();
    const St48VPower::StSaving keepWhatHasNoAnswer;
    auto xml = node != nullptr ? node->ToXml() : nullptr;
    if (xml == nullptr)
        return nullptr;

    auto mixerTree = std::make_unique<juce::XmlElement> ("mixer_tree");
    mixerTree->setAttribute ("version", kCurrentLayout);
    mixerTree->addChildElement (xml.release());
    if (node == GetRoot())
        GetRoot()->GetArrivals().toXml (*mixerTree);
    GetClientData (GetRoot(), *mixerTree);
    return mixerTree;
}

std::unique_ptr<juce::XmlElement> DMixer::MakeSession (const juce::XmlElement& mixer)
{
    auto mixerTree = std::make_unique<juce::XmlElement> ("mixer_tree");
    mixerTree->setAttribute ("version", kCurrentLayout);
    auto* top = mixerTree->createNewChildElement ("mixer_object");
    top->setAttribute ("type", ObjectTypeToCStr (kRoot));
    CMxBase::AddPropertyXmlElement (top, kPropChannelNamesInSession, "1");
    top->addChildElement (new juce::XmlElement (mixer));
    return mixerTree;
}

bool DMixer::IsMixerTreeC1FW (const juce::XmlElement& element)
{
    const auto* mixerTree = element.hasTagName ("ztk_mixer_session") ? element.getChildByName ("mixer_tree")
                            : element.hasTagName ("mixer_tree")      ? &element
                                                                     : nullptr;
    return mixerTree != nullptr && GetLayout (*mixerTree) < kCurrentLayout;
}
