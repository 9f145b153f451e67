#include "client/MxClnt_DataBroadcaster.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Paths.h"
#include "client/MxClnt_PropertyName.h"
#include "shared/ZTPlugInInstance.h"

namespace
{
/** No mixer has more, whatever a damaged one says. */
constexpr int cMaxRoutes = 1024;
} // namespace

MxClnt_DataBroadcaster::~MxClnt_DataBroadcaster()
{
    RemoveListener (this); // its listening half goes later, and would look for the sets here
}

void MxClnt_DataBroadcaster::RegisterCallback (MxClnt_Listener* listener, ESelector selector)
{
    if (selector > kNoSelector && selector < kNumSelectors)
        listenerSets[size_t (selector)].insert (listener);
}

void MxClnt_DataBroadcaster::UnRegisterListener (MxClnt_Listener* listener)
{
    ++numDepartures;

    for (auto& set : listenerSets)
        set.erase (listener);
}

MxClnt_Listener::ESelector MxClnt_DataBroadcaster::ConvertSelector (int valueID)
{
    return MxClnt_ValueInfo::get (valueID).selector;
}

void MxClnt_DataBroadcaster::RegisterCallbackMethods()
{
    for (auto* listener : std::exchange (pendingListeners, {}))
        if (getListeners().count (listener) != 0)
            if (auto* view = dynamic_cast<MxClnt_Listener*> (listener))
                view->RegisterMixerCallbackMethods();
}

//======================================================================================================================

void MxClnt_DataBroadcaster::ValueChanged (int id, const ZTClnt_Key& key)
{
    const auto& info = MxClnt_ValueInfo::get (id);
    numChanges += id != kValueMeterPulse ? 1 : 0; // that one counts itself

    // so it is with the levels of all meters, many times a second
    if (info.selector == kNoSelector)
        return;

    if (! pendingListeners.empty())
        RegisterCallbackMethods();

    // views count up to it; what is set here is told by itself
    if (const auto area = static_cast<EChannelArea> (key.last);
        id == kValueNumRoutes
        && numRoutes.Set (area, juce::jlimit (0, cMaxRoutes, numRoutes.Get (area)), false))
        return;

    if (id == kValueStereo && key.kind == ZTClnt_Key::channel && key.middle == kAreaInput)
        followStereoLink (key.last);

    // a callback about choices may change a value
    const juce::ScopedValueSetter<bool> telling (possibleValuesChanging, false);
    tellViews (id, key);
}

void MxClnt_DataBroadcaster::PosibleValuesChanged (int id, const ZTClnt_Key& key)
{
    RegisterCallbackMethods();

    const juce::ScopedValueSetter<bool> telling (possibleValuesChanging, true);
    tellViews (id, key);
}

void MxClnt_DataBroadcaster::tellViews (int id, const ZTClnt_Key& key)
{
    const auto& info = MxClnt_ValueInfo::get (id);

    if (info.selector != kNoSelector && (info.keys & key.kind) != 0)
        notifyAmong<MxClnt_Listener> (listenerSets[size_t (info.selector)],
                                      [&] (MxClnt_Listener& listener) { info.call (listener, key); });
}

void MxClnt_DataBroadcaster::followStereoLink (int input)
{
    ResetMeterPaths (input);
    if (input % 2 == 0)
        ResetMeterPaths (input + 1); // the other half
    ResetPanPaths (input);
    getValue (GetMixerPaths()->GetInputPropertyDefaultPath (input, MxClnt_PropertyName (DMixer::kPropName)));
    GetMixerClient()->awaitInputs();
}

//======================================================================================================================

void MxClnt_DataBroadcaster::unregisterInstance (juce::AudioPluginInstance* instance)
{
    const auto* plugIn = dynamic_cast<ZTPlugInInstance*> (instance);
    Insert insert;

    if (plugIn != nullptr && effectInstance.FindKey (static_cast<long long> (plugIn->GetNumber()), insert))
        effectInstance.Set (insert, 0, false);
}
