/*
 * Carries the mixer's state from one run to the next in a juce::PropertySet. SaveProperties writes
 * a digest of the mixer as XML, then the hidden plug-ins and hidden channels; LoadProperties reads
 * them back, digest first, and finishes with the input count and resetPaths. Both sides rely on
 * the same keys and attribute names, so a name changed in one must change in the other. On
 * loading, entries that lack what they need are skipped, and a count out of range is replaced by a
 * default.
 */
#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "client/MxClnt_Snapshots.h"
#include "platform/app/ZTSafeParser.h"

namespace
{
// the second name is that of older versions
constexpr const char* cDigestKeys[] = { "CachedMixerData", "Cached Session Data" };
// Saving writes under the first name, while readXml tries the names in order, so an entry under
// the second counts only as long as the first yields no XML.
constexpr const char* cMixerKeys[] = { "MixerData", "Session Data" };
constexpr auto cHiddenChannelsKey = "HiddenChannels";
constexpr auto cNumInputsKey = "CachedNumInputs";

// A saved count from 0 to 1024 is accepted; -1 or 1025 gives 8.
constexpr int cDefaultInputs = 8, cMaxInputs = 1024;
constexpr int cDecimalPlaces = 15;

template <size_t size>
std::unique_ptr<juce::XmlElement> readXml (const juce::PropertySet& properties,
                                           const char* const (&keys)[size])
{
    for (auto* key : keys)
        if (auto xml = ZTSafeParser::parseXml (properties.getValue (key)))
            return xml;

    return nullptr;
}
} // namespace

void MxClnt_Mixer::LoadProperties (juce::PropertySet& properties)
{
    LoadCachedProperties (properties);

    if (const auto xml = readXml (properties, cMixerKeys))
    {
        // Cleared only when the XML is there, so the set keeps what it holds if nothing was saved.
        hiddenPlugIns.clear();

        for (auto* plugIn : xml->getChildWithTagNameIterator ("HiddenPlugIn"))
            if (const auto name = plugIn->getStringAttribute ("plugin"); name.isNotEmpty())
                hiddenPlugIns.insert (name);
    }

    // Without the key the hidden channels stay as they are, instead of being loaded from an empty
    // var.
    if (properties.containsKey (cHiddenChannelsKey))
        LoadHiddenChannels (ZTSafeParser::parseJson (properties.getValue (cHiddenChannelsKey)));

    const auto count = properties.getIntValue (cNumInputsKey, cDefaultInputs);
    SetNumInputs (count >= 0 && count <= cMaxInputs ? count : cDefaultInputs);
    resetPaths();
}

void MxClnt_Mixer::SaveProperties (juce::PropertySet& properties)
{
    // a run that has never seen the mixer knows less than the last one
    if (GetMixerPaths()->GetNumInputs() > 0)
    {
        // The digest and the input count are written or skipped together, so the pair left by the
        // last run still matches.
        SaveCachedProperties (properties);
        properties.setValue (cNumInputsKey, GetNumInputs());
    }

    juce::XmlElement xml ("Mixer");

    for (auto& name : hiddenPlugIns)
        if (name.isNotEmpty())
            xml.createNewChildElement ("HiddenPlugIn")->setAttribute ("plugin", name);

    properties.setValue (cMixerKeys[0], &xml);
    properties.setValue (cHiddenChannelsKey,
                         juce::JSON::toString (SaveHiddenChannels(), true, cDecimalPlaces));
}

//======================================================================================================================

void MxClnt_Mixer::SaveCachedProperties (juce::PropertySet& properties)
{
    juce::XmlElement xml ("CachedMixer");
    xml.setAttribute ("hasMonitorSection", hasMonitorSection.Get() ? 1 : 0);
    xml.setAttribute ("monitorOutputChannel", monitorOutputChannel.Get());
    xml.setAttribute ("numInserts", GetNumInserts (kAreaInput, 0, kAllInserts));
    xml.setAttribute ("CueBusCount", GetCueBusCount());

    // Asks for all inserts, since the shorter count can stop at four. Empty slots get no entry,
    // and the others carry their own index: with slots 0 and 2 filled, loading puts them back at 0
    // and 2.
    for (int input = 0; input < GetNumInputs(); ++input)
        for (int insert = 0; insert < GetNumInserts (kAreaInput, input, kAllInserts); ++insert)
            if (const auto name = GetEffectName (kAreaInput, input, insert, false); name.isNotEmpty())
            {
                auto* entry = xml.createNewChildElement ("PlugInInstance");
                entry->setAttribute ("channel", input);
                entry->setAttribute ("insert", insert);
                entry->setAttribute ("plugIn", name);
            }

    // The entry belongs to xml; the pointer is returned so that the inputs can add their two extra
    // attributes.
    const auto addChannel = [&] (int area, int channel)
    {
        auto* entry = xml.createNewChildElement ("ChannelInfo");
        entry->setAttribute ("channelArea", area);
        entry->setAttribute ("channel", channel);
        entry->setAttribute ("name", GetChannelName (EChannelArea (area), channel));
        return entry;
    };

    for (int input = 0; input < GetNumChannels (kAreaInput); ++input)
    {
        auto* entry = addChannel (kAreaInput, input);
        entry->setAttribute ("stereo", IsStereo (kAreaInput, input) ? 1 : 0);
        entry->setAttribute ("active", IsActive (kAreaInput, input) ? 1 : 0);
    }

    for (int aux = 0; aux < GetNumChannels (kAreaAux); ++aux)
        addChannel (kAreaAux, aux);

    // Each send is an area of its own whose name sits at channel 0, and input 0 stands for all
    // inputs in the count of sends.
    for (int send = 0; send < GetNumSends (kAreaInput, 0); ++send)
        addChannel (GetInputSendArea (send), 0);

    for (int send = 0; send < GetNumSends (kAreaAux, 0); ++send)
        addChannel (GetAuxSendArea (send), 0);

    for (int plugIn = 0; plugIn < GetNumPlugIns(); ++plugIn)
    {
        auto* entry = xml.createNewChildElement ("PlugInInfo");
        entry->setAttribute ("name", GetPlugInName (plugIn));

        std::vector<String> shortNames;
        GetShortPlugInNames (GetPlugInName (plugIn), shortNames);

        for (auto& name : shortNames)
            entry->createNewChildElement ("ShortPlugInInfo")->setAttribute ("name", name);
    }

    MxClnt_FileList snapshots;
    GetMixerSnapshots()->getSnapshots (snapshots);
    std::vector<String> paths;
    snapshots.getPaths (paths);

    for (auto& path : paths)
    {
        auto* entry = xml.createNewChildElement ("Snapshot");
        entry->setAttribute ("snapshot", path);
        entry->setAttribute ("folder", 0);
        entry->setAttribute ("locked", 0);
    }

    properties.setValue (cDigestKeys[0], &xml);
}

void MxClnt_Mixer::LoadCachedProperties (juce::PropertySet& properties)
{
    const auto xml = readXml (properties, cDigestKeys);

    // Leaving before the clearing below keeps what the mixer already holds when no digest can be
    // read.
    if (xml == nullptr)
        return;

    effectName.ClearPaths();
    stereo.ClearPaths();
    std::vector<MxClnt_File> snapshots;

    for (auto* entry : xml->getChildIterator())
    {
        if (entry->hasTagName ("PlugInInstance"))
        {
            // A missing attribute reads as -1, which drops the entry below.
            const auto channel = entry->getIntAttribute ("channel", -1);
            const auto insert = entry->getIntAttribute ("insert", -1);
            const auto plugIn = entry->getStringAttribute ("plugIn");

            if (channel != -1 && insert != -1 && plugIn.isNotEmpty())
                SetEffectName (kAreaInput, channel, insert, plugIn, false);
        }
        else if (entry->hasTagName ("ChannelInfo"))
            loadChannel (*entry);
        else if (entry->hasTagName ("PlugInInfo"))
        {
            std::vector<String> shortNames;

            for (auto* shortName : entry->getChildWithTagNameIterator ("ShortPlugInInfo"))
                if (const auto name = shortName->getStringAttribute ("name"); name.isNotEmpty())
                    shortNames.push_back (name);

            if (const auto name = entry->getStringAttribute ("name"); name.isNotEmpty())
                SetShortPlugInNames (name, shortNames);
        }
        else if (entry->hasTagName ("Snapshot"))
        {
            if (const auto path = entry->getStringAttribute ("snapshot"); path.isNotEmpty())
                snapshots.emplace_back (path, entry->getIntAttribute ("folder") != 0,
                                        entry->getIntAttribute ("locked") != 0);
        }
    }

    // The snapshots are gathered over the whole loop and handed over at once, so a digest without
    // any sets an empty list.
    GetMixerSnapshots()->setSnapshots (snapshots);
    SetHasMonitorSection (xml->getBoolAttribute ("hasMonitorSection"));
    SetMonitorOutputChannel (xml->getIntAttribute ("monitorOutputChannel", -1));
    SetCueBusCount (xml->getIntAttribute ("CueBusCount", 4));
}

void MxClnt_Mixer::loadChannel (const juce::XmlElement& entry)
{
    const auto channel = entry.getIntAttribute ("channel", -1);
    const auto savedArea = entry.getIntAttribute ("channelArea", -1);
    // An entry without an area counts as an input.
    const auto area = savedArea != -1 ? EChannelArea (savedArea) : kAreaInput;

    constexpr int mostChannels = 4096; // more than any studio has
    // Channels 0 to 4095 pass. A missing number reads as -1 and is refused, as is 4096.
    if (! juce::isPositiveAndBelow (channel, mostChannels))
        return;

    // SaveCachedProperties writes these two for inputs alone; reading them for another area would
    // turn a missing attribute into false.
    if (area == kAreaInput)
    {
        SetStereo (area, channel, entry.getBoolAttribute ("stereo"), false);
        SetActive (area, channel, entry.getBoolAttribute ("active"));
    }

    SetChannelName (area, channel, entry.getStringAttribute ("name"), false);
}
