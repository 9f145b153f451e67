/*
 * Keeps settings per hardware unit and moves them to and from XML. Each kind of setting is a
 * section, a map whose key is a tuple that begins with the unit's id, next to a flag that says
 * whether it has changed. The getters and setters reach one entry, while work on whole units runs
 * over the sections through forEachSection. Reading adds to the entries that are there, and
 * writing leaves the flags alone, so clearing them is a separate call.
 */
#include "engine/settings/DeviceSettings.h"

namespace
{
constexpr auto hardwareIdAttribute = "HardwareID";

/** More than any unit has. */
constexpr int maxChannels = 256;

// Accepts 0 to 255. Indices come from a file, so they are checked before they become part of a
// key.
bool isChannel (int index) { return juce::isPositiveAndBelow (index, maxChannels); }

std::uint64_t idOf (const juce::XmlElement& element)
{
    return HardwareIds::fromDecimal (element.getStringAttribute (hardwareIdAttribute));
}

/** Calls the function with each entry of a section, or not at all when there is no such section. */
template <typename Function>
void forEachChild (const juce::XmlElement& parent, const char* section, const char* entry,
                   Function&& function)
{
    if (const auto* element = parent.getChildByName (section))
        for (const auto* child : element->getChildWithTagNameIterator (entry))
            function (*child);
}

/** Adds an element for each entry; the function fills it. An empty section is left out. */
template <typename Section, typename Function>
void writeSection (juce::XmlElement& parent, const Section& section, const char* tag, const char* entryTag,
                   Function&& fill)
{
    if (section.entries.empty())
        return;

    auto* element = parent.createNewChildElement (tag);
    for (const auto& [key, value] : section.entries)
        fill (*element->createNewChildElement (entryTag), key, value);
}

// Serves both optical directions, whose keys hold nothing that has to be written but the id. The
// type goes out as a signed number and read() casts it back, so 4294967295 is stored as -1 and
// comes back unchanged.
template <typename Section>
void writeOpticalTypes (juce::XmlElement& parent, const Section& section, const char* tag,
                        const char* entryTag)
{
    writeSection (parent, section, tag, entryTag,
                  [] (juce::XmlElement& entry, const auto& key, unsigned type)
                  {
                      entry.setAttribute (hardwareIdAttribute, HardwareIds::toDecimal (std::get<0> (key)));
                      entry.setAttribute ("Value", (int) type);
                  });
}

// Counts units and not entries: one unit with eight pads counts once. This relies on the id being
// the first part of every section's key. Exactly `max` units are not too many.
template <typename Section>
bool holdsTooMany (const Section& section, int max)
{
    HardwareIds::Set seen;
    for (const auto& entry : section.entries)
        seen.insert (std::get<0> (entry.first));
    return (int) seen.size() > max;
}
} // namespace

// The caller gives the fallback, as an input or output without an entry has no fixed default here.
bool DeviceSettings::getPad (std::uint64_t id, bool isOutput, int index, bool fallback) const
{
    return pads.get (fallback, id, isOutput, index);
}

void DeviceSettings::setPad (std::uint64_t id, bool isOutput, int index, bool on)
{
    pads.set (on, id, isOutput, index);
}

bool DeviceSettings::getFixedLineMode (std::uint64_t id, int index) const
{
    return fixedLineModes.get (false, id, index);
}

void DeviceSettings::setFixedLineMode (std::uint64_t id, int index, bool on)
{
    fixedLineModes.set (on, id, index);
}

// Gives noOpticalType for a unit that has no entry.
unsigned DeviceSettings::getOpticalInput (std::uint64_t id) const
{
    return opticalInputs.get (noOpticalType, id);
}

void DeviceSettings::setOpticalInput (std::uint64_t id, unsigned type) { opticalInputs.set (type, id); }

unsigned DeviceSettings::getOpticalOutput (std::uint64_t id) const
{
    return opticalOutputs.get (noOpticalType, id);
}

void DeviceSettings::setOpticalOutput (std::uint64_t id, unsigned type) { opticalOutputs.set (type, id); }

juce::String DeviceSettings::getChannelName (std::uint64_t id, int channel, bool stereo) const
{
    return channelNames.get ({}, id, channel, stereo);
}

void DeviceSettings::setChannelName (std::uint64_t id, int channel, bool stereo, const juce::String& name)
{
    // The name is filed under the id without its offline bit, the form in which prune() looks ids
    // up, too.
    channelNames.set (name, HardwareIds::withoutOfflineBit (id), channel, stereo);
}

//======================================================================================================================
void DeviceSettings::read (const juce::XmlElement& settings)
{
    if (const auto* element = settings.getChildByName ("IOPads"))
    {
        // Goes through all children instead of using forEachChild, because two tags can stand in
        // the same section. When both describe the same channel, the later one is set last.
        for (const auto* pad : element->getChildIterator())
        {
            // The older "Pad" says of an input whether it is not padded.
            const bool older = pad->hasTagName ("Pad");
            if (! older && ! pad->hasTagName ("PadV2"))
                continue;

            const bool isOutput = pad->getBoolAttribute ("IsOutput");
            const bool value = pad->getBoolAttribute ("Value");
            // Only an older input is turned round: "Pad" with Value 1 becomes false for an input
            // but stays true for an output, and "PadV2" is taken as it stands. An entry without an
            // index counts as channel 0.
            if (const int index = pad->getIntAttribute ("Index"); isChannel (index))
                setPad (idOf (*pad), isOutput, index, older && ! isOutput ? ! value : value);
        }
    }

    forEachChild (settings, "FixedLineModes", "FixedLineMode",
                  [this] (const juce::XmlElement& e)
                  {
                      if (const int index = e.getIntAttribute ("Index"); isChannel (index))
                          setFixedLineMode (idOf (e), index, e.getBoolAttribute ("Value"));
                  });
    forEachChild (settings, "TOSLinkTypes", "TOSLinkType",
                  [this] (const juce::XmlElement& e)
                  { setOpticalInput (idOf (e), (unsigned) e.getIntAttribute ("Value")); });
    forEachChild (settings, "TOSLinkOutputTypes", "TOSLinkOutputType",
                  [this] (const juce::XmlElement& e)
                  { setOpticalOutput (idOf (e), (unsigned) e.getIntAttribute ("Value")); });

    if (const auto* element = settings.getChildByName ("HwIDChannelNames"))
    {
        for (const auto* child : element->getChildIterator())
        {
            const auto id = HardwareIds::fromDecimal (child->getStringAttribute ("hwID"));
            // The default of -1 fails the range check, so an entry without a channel is dropped
            // and doesn't name channel 0.
            const int channel = child->getIntAttribute ("channel", -1);
            const auto name = child->getStringAttribute ("name");
            // Puts the entry straight into the map, without setChannelName(), so this line leaves
            // the section's changed flag as it is. Entries with no id or an empty name are
            // skipped.
            if (id != 0 && isChannel (channel) && name.isNotEmpty())
                channelNames.entries[{ id, channel, child->getBoolAttribute ("stereo") }] = name;
        }
    }
}

// The settings are written by three methods, each of which adds its own elements to the parent, so
// the caller decides what stands between them. A complete file needs all three. Pads are always
// written as "PadV2", whose value read() doesn't turn round.
void DeviceSettings::writePadsAndLineModes (juce::XmlElement& settings) const
{
    writeSection (settings, pads, "IOPads", "PadV2",
                  [] (juce::XmlElement& entry, const auto& key, bool on)
                  {
                      entry.setAttribute (hardwareIdAttribute, HardwareIds::toDecimal (std::get<0> (key)));
                      entry.setAttribute ("IsOutput", std::get<1> (key) ? 1 : 0);
                      entry.setAttribute ("Index", std::get<2> (key));
                      entry.setAttribute ("Value", on ? 1 : 0);
                  });
    writeSection (settings, fixedLineModes, "FixedLineModes", "FixedLineMode",
                  [] (juce::XmlElement& entry, const auto& key, bool on)
                  {
                      entry.setAttribute (hardwareIdAttribute, HardwareIds::toDecimal (std::get<0> (key)));
                      entry.setAttribute ("Index", std::get<1> (key));
                      entry.setAttribute ("Value", on ? 1 : 0);
                  });
}

void DeviceSettings::writeOpticalInputsAndNames (juce::XmlElement& settings) const
{
    writeOpticalTypes (settings, opticalInputs, "TOSLinkTypes", "TOSLinkType");
    writeSection (settings, channelNames, "HwIDChannelNames", "HwIDChannelName",
                  [] (juce::XmlElement& entry, const auto& key, const juce::String& name)
                  {
                      entry.setAttribute ("hwID", HardwareIds::toDecimal (std::get<0> (key)));
                      entry.setAttribute ("channel", std::get<1> (key));
                      entry.setAttribute ("stereo", std::get<2> (key) ? 1 : 0);
                      entry.setAttribute ("name", name);
                  });
}

void DeviceSettings::writeOpticalOutputs (juce::XmlElement& settings) const
{
    writeOpticalTypes (settings, opticalOutputs, "TOSLinkOutputTypes", "TOSLinkOutputType");
}

//======================================================================================================================
bool DeviceSettings::hasChanged() const
{
    bool changed = false;
    // The sections have different value types, so the function is generic and gets a pointer to a
    // member, which is applied to this object.
    forEachSection ([&] (auto section) { changed = changed || (this->*section).changed; });
    return changed;
}

void DeviceSettings::clearChanged()
{
    forEachSection ([this] (auto section) { (this->*section).changed = false; });
}

// Works on each section by itself: with a `max` of 10, one that has 10 units stays whole, and one
// that has 11 loses every unit that isn't in `keep`. It isn't cut down to `max`, so a large `keep`
// can leave more. The ids in `keep` must be without the offline bit, because that is how they are
// looked up.
void DeviceSettings::prune (int max, const HardwareIds::Set& keep)
{
    const auto isGone = [&keep] (std::uint64_t id)
    { return keep.count (HardwareIds::withoutOfflineBit (id)) == 0; };
    forEachSection (
        [&] (auto section)
        {
            if (holdsTooMany (this->*section, max))
                (this->*section).forgetUnits (isGone);
        });
}

void DeviceSettings::copyUnit (const DeviceSettings& source, std::uint64_t from, std::uint64_t to,
                               UnitCopy copy)
{
    // The same member pointer picks the section in both objects, so pads are copied from pads and
    // names from names. How entries are copied is up to the section, which gets `copy` as it is.
    forEachSection ([&] (auto section) { (this->*section).copyUnit (source.*section, from, to, copy); });
}

void DeviceSettings::forgetUnits (const UnitFilter& filter)
{
    // Applies the filter to every section, however few units it has, unlike prune().
    forEachSection ([&] (auto section) { (this->*section).forgetUnits (filter); });
}
