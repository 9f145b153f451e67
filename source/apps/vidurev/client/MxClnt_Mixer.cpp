/*
 * Keeps the mixer's general state, subscribes to its paths and answers its changes. After a new
 * tree resetPaths() builds the subscriptions again, with the inputs' part kept when their values
 * have moved along. Incoming data passes through updatePath(), which holds back the units' order
 * numbers and hands the rest to the base class. Callbacks then mark the plug-in catalogues as
 * outdated, request lists that depend on the change, or pass it on to the views. The catalogues
 * are made again only when somebody asks for them.
 */
#include "client/MxClnt_Mixer.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Paths.h"
#include "client/MxClnt_PropertyName.h"
#include "interface/ZTK2Models.h"

using namespace DMixer;

namespace
{
constexpr int cDefaultInputs = 16;
constexpr int cMaxDeviceNames = 100;
constexpr auto cPreampCategory = "PREAMP & CHANNEL STRIP";
constexpr auto cAllPlugIns = "All";
} // namespace

MxClnt_Mixer::MxClnt_Mixer (ZTClnt_Application& app, MxClnt_Application& mixerApp)
    : MxClnt_Presets (app, mixerApp)
{
    // The flag is false already, so no view is told and no meters are cleared; what remains is the
    // call of startOfflineCheck().
    SetConnected (false);
}

MxClnt_Mixer::~MxClnt_Mixer() = default;

//======================================================================================================================

void MxClnt_Mixer::SetConnected (bool on)
{
    // The new state is stored before the views hear of it, so they can ask IsConnected() in their
    // callback. Setting the same state again tells nobody, but still reaches startOfflineCheck()
    // below.
    if (std::exchange (connected, on) != on)
    {
        notifyViews ([] (MxClnt_Listener& view) { view.OnlineMixerChanged(); });

        if (! on)
            ClearMeters();
    }

    getClient()->startOfflineCheck (on);
}

// A count of 0 falls back to 16 inputs, so the loops over inputs still have something to go
// through.
void MxClnt_Mixer::SetNumInputs (int count) { numInputs = count != 0 ? count : cDefaultInputs; }

int MxClnt_Mixer::GetNumOutputs() { return GetMixerPaths()->GetNumOutputs(); }
int MxClnt_Mixer::GetNumAuxes() { return GetMixerPaths()->GetNumAuxes(); }
int MxClnt_Mixer::GetNumPlugIns() { return GetMixerPaths()->GetNumPlugIns(); }
int MxClnt_Mixer::GetNumDevices() { return GetMixerPaths()->GetNumDevices(); }

void MxClnt_Mixer::SetHasSoundCheck (bool on)
{
    if (std::exchange (hasSoundCheck, on) != on)
        notifyViews ([] (MxClnt_Listener& view) { view.HasSoundCheckChanged(); });
}

// Only the first unit decides, and it is compared by its model's name.
bool MxClnt_Mixer::HasRawInputMeters() { return GetDeviceType (0) == GetDeviceTypeString (kMixerTypeVesk); }

juce::String MxClnt_Mixer::GetDeviceTypeString (int type)
{
    const auto* model = ZTK2Models::FindMixer (type);
    return model != nullptr ? model->name : type == kMixerTypeNone ? "Undefined" : "Unknown";
}

int MxClnt_Mixer::GetNumStereoChannels()
{
    int count = 0;

    // A stereo pair counts once: with inputs 0 and 1 as a pair and 2 and 3 mono, the loop looks at
    // 0, 2 and 3 and returns 1.
    for (int input = 0; input < numInputs; ++input)
        if (IsStereo (kAreaInput, input))
        {
            ++count;
            ++input; // the right half
        }

    return count;
}

//======================================================================================================================

bool MxClnt_Mixer::HaveSameInputs (int device, int otherDevice)
{
    // Each unit's inputs are described in ascending order without their numbers, so a unit with
    // inputs 0 to 7 can equal one with 8 to 15. Comparing the lists also compares how many inputs
    // there are. An ability that changes which paths an input has belongs into the tuple, or units
    // that differ in it would pass as equal.
    const auto& paths = *GetMixerPaths();
    const auto describe = [&] (int input)
    {
        return std::tuple (GetNumInserts (kAreaInput, input, kAllInserts),
                           GetNumInserts (kAreaPreamp, input, kAllInserts), GetNumSends (kAreaInput, input),
                           InputHasPreamp (input), SupportsHiZ (input), GetInputConfiguration (input),
                           SupportsFlexRouting (kAreaInput, input), SupportsPad (kAreaInput, input),
                           SupportsPan (kAreaInput, input), SupportsSelectedOnFront (kAreaInput, input),
                           SupportsPGADisabledInLineMode (input));
    };
    const auto list = [&] (int owner)
    {
        std::vector<decltype (describe (0))> inputs;

        for (int input = 0; input < numInputs; ++input)
            if (paths.GetDeviceForInput (input) == owner)
                inputs.push_back (describe (input));

        return inputs;
    };

    return paths.GetDeviceType (device) == paths.GetDeviceType (otherDevice)
           && list (device) == list (otherDevice);
}

void MxClnt_Mixer::MoveInputs (const MxClnt_Places& from, const MxClnt_Places& to)
{
    // The lookup goes backwards: for a path in the new order it finds what the same input was
    // called in the old one. An empty answer stands for paths that aren't of inputs, for those
    // without a former place and for those that keep their name.
    values.takeOver (
        [&] (const String& path)
        {
            const auto source = MxClnt_Places::isInput (path) ? to.findPath (path, from) : String();
            return source != path ? source : String();
        });
}

void MxClnt_Mixer::resetPaths()
{
    // Asked once, so that clearing the paths and the choice between the branches below rest on the
    // same answer.
    const auto inputsStay = GetMixerClient()->areInputsStaying();
    // Order numbers from before the reset mustn't be compared with those to come; watchUnitOrder()
    // enters each unit afresh.
    unitOrders.clear();
    ClearPaths (! inputsStay);

    // all of it leaves in one request
    const ZTClnt_SubscribeCache together (*getClient());

    if (inputsStay)
    {
        FollowMovedLinks();

        // what an input can just now isn't announced in every case
        for (auto& entry : values.getPaths())
            if (MxClnt_Places::isInput (entry.first) && ! entry.first.endsWith ("/value"))
                getValue (entry.first);
    }
    else
    {
        // Nothing of the inputs stays here, so the old paths go before those of the inputs are
        // added from the start.
        removePaths();
        AddPathsOfInputs();
    }

    for (int output = 0; output < GetNumOutputs(); ++output)
        AddOutputPaths (output);

    for (int aux = 0; aux < GetNumAuxes(); ++aux)
    {
        AddAuxPaths (aux);

        for (int insert = 0; insert < GetNumInserts (kAreaAux, aux, kAllInserts); ++insert)
            AddInsertPaths (kAreaAux, aux, insert);

        for (int send = 0; send < GetNumSends (kAreaAux, aux); ++send)
            AddSendPaths (kAreaAux, aux, send);
    }

    for (int plugIn = 0; plugIn < GetNumPlugIns(); ++plugIn)
        AddPlugInNamePath (plugIn);

    AddSystemPaths();
    AddMonitorPaths();

    for (int device = 0; device < GetNumDevices(); ++device)
    {
        watchUnitOrder (device);
        AddDevicePaths (device);
    }

    // Names beyond the present units are emptied up to number 99. When four units become two, the
    // names of 2 and 3 would otherwise remain.
    for (int device = GetNumDevices(); device < cMaxDeviceNames; ++device)
        deviceName.Set (device, {}, false);

    UpdateInputsHaveFlexRouting();
}

void MxClnt_Mixer::AddPathsOfInputs()
{
    // When AddMeterPaths() returns true for an input, the next one is covered by it and not asked.
    // If it is true for input 0, input 1 is skipped and sets the flag back, and input 2 is asked
    // again. After false the very next input is asked.
    bool isCovered = false;

    for (int input = 0; input < numInputs; ++input)
    {
        AddInputPaths (input);
        AddPreampPaths (input);
        isCovered = ! isCovered && AddMeterPaths (input);

        for (int insert = 0; insert < GetNumInserts (kAreaInput, input, kAllInserts); ++insert)
            AddInsertPaths (kAreaInput, input, insert);

        if (InputHasPreamp (input))
            AddInsertPaths (kAreaPreamp, input, 0);

        for (int send = 0; send < GetNumSends (kAreaInput, input); ++send)
            AddSendPaths (kAreaInput, input, send);
    }
}

void MxClnt_Mixer::watchUnitOrder (int device)
{
    const auto path =
        GetMixerPaths()->GetDevicePropertyValuePath (device, MxClnt_PropertyName (kPropMultiUnitOrder));
    // With -1 the first number that arrives is taken as the starting point and not as a change.
    unitOrders[path] = -1;
    addPath (path, kSubscribe);
}

void MxClnt_Mixer::updatePath (const String& path, const juce::var& data, const juce::var& parameters)
{
    // there are few, and a look at their first letters is quicker than a hash of the path
    const auto found = std::find_if (unitOrders.begin(), unitOrders.end(),
                                     [&path] (auto& entry) { return entry.first == path; });

    // Paths other than the units' order go the usual way. The order itself ends here and doesn't
    // reach the base class.
    if (found == unitOrders.end())
        return MxClnt_Presets::updatePath (path, data, parameters);

    const int order = data;

    // If 2 comes first it is stored, another 2 does nothing, and a 3 tells the client that the
    // order has changed. The stored number stays 2 until resetPaths() clears the map.
    if (found->second == -1)
        found->second = order;
    else if (found->second != order)
        getClient()->unitOrderChanged();
}

//======================================================================================================================

int MxClnt_Mixer::GetEffectCount (EChannelArea area, int channel)
{
    int count = 0;

    for (int insert = 0; insert < GetNumInserts (area, channel, kShownInserts); ++insert)
        count += HasEffect (area, channel, insert) ? 1 : 0;

    return count;
}

int MxClnt_Mixer::GetFirstEffect (EChannelArea area, int channel)
{
    for (int insert = 0; insert < GetNumInserts (area, channel, kShownInserts); ++insert)
        if (HasEffect (area, channel, insert))
            return insert;

    // The same answer as for an effect in the first insert; HasEffect() tells the two apart.
    return 0;
}

bool MxClnt_Mixer::HasEffect (EChannelArea area, int channel, int insert)
{
    // The base class is named explicitly, as a plain call would come back to this override. A
    // negative channel goes on to the loop, which stops at the first channel that has an effect.
    if (channel >= 0)
        return MxClnt_EffectData::HasEffect (area, channel, insert);

    for (int each = 0; each < GetNumChannels (area); ++each)
        if (MxClnt_EffectData::HasEffect (area, each, insert))
            return true;

    return false;
}

juce::String MxClnt_Mixer::GetEffectNameForFont (EChannelArea area, int channel, int insert,
                                                 const juce::Font* font, int width)
{
    auto best = GetEffectName (area, channel, insert, true);

    if (font == nullptr)
        return best;

    std::vector<String> shortNames;
    GetShortPlugInNames (GetEffectName (area, channel, insert, false), shortNames);
    auto bestWidth = font->getStringWidth (best);

    // A narrower name is taken as long as the best one is too wide, a wider one only if it fits.
    // For a width of 60, a first name of 100 gives way to one of 80, that to one of 50, and that
    // to one of 58; one of 40 is then ignored. When none fits, the narrowest remains.
    for (auto& name : shortNames)
    {
        const auto nameWidth = font->getStringWidth (name);
        const auto isNeeded = bestWidth > nameWidth && bestWidth > width;
        const auto isLongerAndFits = nameWidth > bestWidth && nameWidth <= width;

        if (isNeeded || isLongerAndFits)
        {
            best = name;
            bestWidth = nameWidth;
        }
    }

    return best;
}

void MxClnt_Mixer::SetVisiblePlugIn (const String& name, bool visible)
{
    // Only hidden names are stored, so a plug-in that nobody has set counts as visible.
    if (visible)
        hiddenPlugIns.erase (name);
    else
        hiddenPlugIns.insert (name);
}

void MxClnt_Mixer::GetPossiblePlugIns (bool forPreamp, PlugInCatalogue& plugIns)
{
    // The flag is cleared when a name, a category or the Tandor property of a plug-in changes, so
    // many changes in a row cost one rebuild at the next request. The caller gets a copy.
    if (! std::exchange (cataloguesAreValid, true))
        makeCatalogues();

    plugIns = forPreamp ? tandorCatalogue : plugInCatalogue;
}

void MxClnt_Mixer::makeCatalogues()
{
    plugInCatalogue.clear();
    tandorCatalogue.clear();

    for (int plugIn = 0; plugIn < GetNumPlugIns(); ++plugIn)
    {
        const auto name = GetPlugInName (plugIn);

        // A plug-in whose name is still empty is left out; PlugInNameChanged() makes the
        // catalogues invalid when the name arrives.
        if (name.isEmpty())
            continue;

        std::vector<String> categories;
        GetPlugInCategories (name, categories);

        // A plug-in with two categories gets three entries, one under each and one under "All".
        // Without a category it has just the last.
        for (auto& category : categories)
            plugInCatalogue.emplace (category, name);

        plugInCatalogue.emplace (cAllPlugIns, name);

        if (! IsTandorPlugIn (name) || categories.empty())
            continue;

        // of several categories only that for preamps counts, or else the first
        const auto listed = tandorCatalogue.size();

        if (categories.size() > 1)
            for (auto& category : categories)
                if (category.toUpperCase() == cPreampCategory)
                    tandorCatalogue.emplace (category, name);

        // An unchanged size means that no preamp category was found above. "EQ" and "Preamp &
        // Channel Strip" give one entry under the second, as case doesn't matter; "EQ" and
        // "Reverb" give one under "EQ".
        if (tandorCatalogue.size() == listed)
            tandorCatalogue.emplace (categories.front(), name);
    }
}

void MxClnt_Mixer::CheckPlugInList()
{
    std::vector<String> names;

    for (int plugIn = 0; plugIn < GetNumPlugIns(); ++plugIn)
        names.push_back (GetPlugInName (plugIn));

    // The names are copied into the member and not moved, because the old list is compared with
    // them afterwards. Another order of the same names counts as a change too.
    if (std::exchange (loadedPlugIns, names) != names)
        PlugInListChanged();
}

bool MxClnt_Mixer::ParsePlugInPresets (const String& name, const juce::var& data)
{
    const auto isNew = MxClnt_Presets::ParsePlugInPresets (name, data);

    // Views hear of presets only when the base class reports something new, so the same data read
    // twice stays silent.
    if (isNew)
        ValueChanged (kValuePlugInPresets, name);

    return isNew;
}

//======================================================================================================================

void MxClnt_Mixer::RegisterMixerCallbackMethods()
{
    // The base method is not called, since it would only keep this listener pending. A new
    // override needs its selector here; VerifyMixerCallbacks() prints those that lack one.
    for (const auto selector : { kServerConnectionChanged,
                                 kPlugInCategoriesChanged,
                                 kPlugInTandorChanged,
                                 kUndoRedoChanged,
                                 kIOTypeChanged,
                                 kPlugInListChanged,
                                 kParseInsertParameters,
                                 kRoutesPresetChanged,
                                 kFlexRouteChanged,
                                 kStereoChannelChanged,
                                 kClockSourceListChanged,
                                 kSampleRateChanged,
                                 kSampleRateListChanged,
                                 kTOSLinkChanged,
                                 kTOSLinkOutputChanged,
                                 kModifiedSessionsChanged,
                                 kPlugInNameChanged,
                                 kDeviceListChanged,
                                 kTalkbackEnabledChanged,
                                 kTalkbackMasterDeviceChanged,
                                 kSurroundMonitorModeChanged,
                                 kSurroundOutputEnabledChanged,
                                 kNumRoutesChanged })
        RegisterMixerCallback (selector);
}

void MxClnt_Mixer::ServerConnectionChanged()
{
    // Only a lost connection matters here. Steps through the history that are still queued are
    // dropped, or IsGoingThroughHistory() would stay true and controls would go on waiting.
    if (getClient()->IsConnected())
        return;

    ClearMeters();
    stepsToTake.clear();
}

void MxClnt_Mixer::PlugInCategoriesChanged (String) { cataloguesAreValid = false; }
void MxClnt_Mixer::PlugInTandorChanged (String) { cataloguesAreValid = false; }

void MxClnt_Mixer::PlugInNameChanged (int plugIn)
{
    // A change of the name itself outdates the catalogues, while one of its possible values brings
    // only short names and leaves them valid.
    if (! arePossibleValuesChanging())
    {
        cataloguesAreValid = false;
        return PlugInNameLoaded (plugIn);
    }

    // the short names came by number, and are looked up by name
    const auto* shortNames = plugInName.GetPossibleValues (plugIn);

    // Without a list, or as long as the plug-in has no name to file it under, nothing is stored.
    if (shortNames != nullptr && GetPlugInName (plugIn).isNotEmpty())
        SetShortPlugInNames (GetPlugInName (plugIn), *shortNames);
}

void MxClnt_Mixer::PlugInListChanged()
{
    // Reached from the mixer's own callback and from CheckPlugInList(), so both ways tell the
    // views alike.
    notifyViews ([] (MxClnt_Listener& view) { view.PlugInListChanged(); });
}

void MxClnt_Mixer::ParseInsertParameters (EChannelArea area, int channel, int insert,
                                          const juce::var& description)
{
    notifyViews ([&] (MxClnt_Listener& view)
                 { view.ParseInsertParameters (area, channel, insert, description); });
}

void MxClnt_Mixer::UndoRedoChanged()
{
    // A new request follows only a change of the value itself, not one of its possible values. The
    // callbacks for route presets, modified sessions and the surround monitor mode keep to the
    // same rule.
    if (! arePossibleValuesChanging())
        GetMixerClient()->GetUndoRedoEnable();
}

void MxClnt_Mixer::ClockSourceListChanged() { GetMixerClient()->GetClockSources(); }
void MxClnt_Mixer::SampleRateListChanged() { GetMixerClient()->GetSampleRates(); }
void MxClnt_Mixer::SampleRateChanged() { GetMixerClient()->GetCueBusCountValues(); }

void MxClnt_Mixer::TOSLinkChanged (int device)
{
    // Only the first unit's link leads to a new request for the clock sources; changes at other
    // units are ignored. The callback for the link's output shares this.
    if (device == 0)
        GetMixerClient()->GetClockSources();
}

void MxClnt_Mixer::TOSLinkOutputChanged (int device) { TOSLinkChanged (device); }

void MxClnt_Mixer::RoutesPresetChanged()
{
    if (! arePossibleValuesChanging())
        GetMixerClient()->GetRoutePresets();
}

void MxClnt_Mixer::ModifiedSessionsChanged()
{
    if (! arePossibleValuesChanging())
        GetMixerClient()->RequestModifiedSessions();
}

void MxClnt_Mixer::SurroundMonitorModeChanged()
{
    if (arePossibleValuesChanging())
        return;

    // Both the modes of the function switch and the output routes of the first unit are read anew
    // after the monitor mode has changed.
    GetMixerClient()->GetFuncSwitchModeValues();
    GetMixerClient()->GetDeviceIORoutes (0, kAreaOutput);
}
