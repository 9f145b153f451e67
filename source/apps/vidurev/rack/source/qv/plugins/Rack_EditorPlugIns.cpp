/*
 * Carries out the editing commands on inserts in two steps: a command is posted to the engine,
 * then a LocalChange writes the expected result into the mixer's own data. When the LocalChange
 * goes out of scope, it requests the name and power of each slot it wrote. RemovePlugIn,
 * RemoveAllEffects and SetAllEffectPowers do without it and make their changes through setValue or
 * the mixer. The clipboard members are filled by the copy commands and read by the paste commands.
 */
#include "plugins/Rack_EditorPlugIns.h"

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "plugins/InsertRoom.h"
#include "window/Rack_WindowManager.h"

namespace
{
constexpr EChannelArea kInsertAreas[] = { kAreaInput, kAreaAux, kAreaPreamp };

} // namespace

Rack_EditorPlugIns::Rack_EditorPlugIns (Rack_Application& application) : Rack_PathListener (application) {}

//======================================================================================================================
void Rack_EditorPlugIns::LocalChange::set (const Slot& slot, const Content& content)
{
    const auto [area, channel, insert] = slot;
    editor.GetMixer()->SetEffectName (area, channel, insert, content.plugIn, false);
    editor.GetMixer()->SetEffectPower (area, channel, insert, content.power, false);
    slots.insert (slot);
}

// Runs at the end of the scope that holds the object, after the last local write. The callers post
// their command before they create it, so these requests follow the command.
Rack_EditorPlugIns::LocalChange::~LocalChange()
{
    for (const auto& [area, channel, insert] : slots)
        for (const auto* property : { "EffectName", "Power" })
            editor.getValue (
                editor.GetMixerPaths()->GetInsertPropertyValuePath (area, channel, insert, property));
}

Rack_EditorPlugIns::Content Rack_EditorPlugIns::contentOf (const Slot& slot)
{
    const auto [area, channel, insert] = slot;
    auto* mixer = GetMixer();
    return { mixer->GetEffectName (area, channel, insert, false),
             mixer->GetEffectPower (area, channel, insert) };
}

juce::String Rack_EditorPlugIns::insertPath (const Slot& slot)
{
    const auto [area, channel, insert] = slot;
    return GetMixerPaths()->GetInsertPath (area, channel, insert);
}

juce::String Rack_EditorPlugIns::channelPath (EChannelArea area, int channel)
{
    auto* paths = GetMixerPaths();
    // Areas that belong to anything but an aux are addressed by their input channel.
    return GetOwnerArea (area) == kAreaAux ? paths->GetAuxPath (channel) : paths->GetInputPath (channel);
}

void Rack_EditorPlugIns::post (const juce::String& command,
                               std::initializer_list<std::pair<const char*, juce::var>> arguments)
{
    auto* object = new juce::DynamicObject();
    for (const auto& [name, value] : arguments)
        object->setProperty (name, value);
    postCommand (GetMixerPaths()->GetRootCommandPath (command), object);
}

//======================================================================================================================
void Rack_EditorPlugIns::ShuffleInserts (EChannelArea area, int channel, int source, int destination)
{
    post ("ShuffleInserts", { { "channelPath", channelPath (area, channel) },
                              { "srcIndex", source },
                              { "dstIndex", destination } });

    // Read all contents before the first write, since each write replaces a content that another
    // slot may still need.
    std::vector<Content> order;
    for (int slot = 0; slot < GetMixer()->GetNumInserts (area, channel, kShownInserts); ++slot)
        order.push_back (contentOf ({ area, channel, slot }));

    const int last = static_cast<int> (order.size()) - 1;
    // Zero passes this check despite the function's name. It guards the local reordering alone, as
    // the command has already been posted.
    if (! juce::isPositiveAndNotGreaterThan (source, last)
        || ! juce::isPositiveAndNotGreaterThan (destination, last))
        return;

    // Moves one entry and shifts those between by one place. With A B C D, 0 to 2 gives B C A D,
    // and 3 to 1 gives A D B C. Equal indices change nothing.
    const auto from = order.begin() + source, to = order.begin() + destination;
    if (source < destination)
        std::rotate (from, from + 1, to + 1);
    else
        std::rotate (to, from, from + 1);

    LocalChange local (*this);
    // Writes the whole row, also the slots whose content stayed, so the engine is asked about each
    // of them.
    for (int slot = 0; slot <= last; ++slot)
        local.set ({ area, channel, slot }, order[(size_t) slot]);
}

void Rack_EditorPlugIns::MoveInsert (EChannelArea sourceArea, int sourceChannel, int source,
                                     EChannelArea destinationArea, int destinationChannel, int destination,
                                     bool copy)
{
    const Slot from (sourceArea, sourceChannel, source);
    const Slot to (destinationArea, destinationChannel, destination);

    post ("MoveInsert",
          { { "srcPath", insertPath (from) }, { "dstPath", insertPath (to) }, { "copy", copy } });

    // A window of a plug-in that moves goes with it.
    GetWindowMgr()->BeginInsertMove();
    // The local move has to happen between the two calls to the window manager, which bracket it.
    moveLocally (from, to, copy);
    GetWindowMgr()->EndInsertMove (destinationArea, destinationChannel, destination, copy);
}

void Rack_EditorPlugIns::moveLocally (const Slot& source, const Slot& destination, bool copy)
{
    // Must be read before the source is emptied below.
    const auto moved = contentOf (source);
    const auto [area, channel, target] = destination;
    auto* mixer = GetMixer();

    LocalChange local (*this);
    // Emptied before room is looked for, so that a move within one channel can use the slot it
    // leaves. A copy keeps its source occupied.
    if (! copy)
        local.set (source, {});

    const int count = mixer->GetNumInserts (area, channel, kShownInserts);
    // The area and channel are captured by copies with names of their own, because structured
    // bindings can't be captured by a lambda in C++17.
    const auto room = InsertRoom::find (
        target, count, [&, a = area, c = channel] (int slot) { return ! mixer->HasEffect (a, c, slot); });

    // Gathers the contents that have to make way, keyed by their new slots. Nothing is written
    // during this pass, so a push can't overwrite a neighbour before it has been read.
    std::map<int, Content> pushed;
    for (int slot = 0; slot < count; ++slot)
        if (slot != room.free && room.movedTo (slot) != slot)
            pushed[room.movedTo (slot)] = contentOf ({ area, channel, slot });

    for (const auto& [slot, content] : pushed)
        local.set ({ area, channel, slot }, content);
    // Written last, so the destination ends up with the moved plug-in whatever the pushes wrote.
    local.set (destination, moved);
}

//======================================================================================================================
void Rack_EditorPlugIns::CopyPlugIn (EChannelArea area, int channel, int slot)
{
    post ("CopyInsert", { { "effectPath", insertPath ({ area, channel, slot }) } });
    copiedPlugIn = contentOf ({ area, channel, slot });
    // A negative channel makes CanPasteChannel refuse, so the clipboard no longer offers an
    // earlier channel.
    copiedChannel = -1;
}

void Rack_EditorPlugIns::CopyChannel (EChannelArea area, int channel)
{
    post ("CopyChannel", { { "channelPath", channelPath (area, channel) } });
    // With the name empty, GetCopiedPlugIn reports no plug-in. Of the channel just its owner area
    // and number are kept, not the contents of its slots.
    copiedPlugIn = {};
    copiedArea = GetOwnerArea (area);
    copiedChannel = channel;
}

juce::String Rack_EditorPlugIns::GetCopiedPlugIn (bool stripPrefix) const
{
    const auto& name = copiedPlugIn.plugIn;
    // "ZTK Gate" becomes "Gate", while a name with the prefix further on, such as "My ZTK Gate",
    // comes back unchanged.
    return stripPrefix && name.startsWith ("ZTK ") ? name.replace ("ZTK ", "") : name;
}

bool Rack_EditorPlugIns::CanPasteChannel (EChannelArea area) const
{
    return copiedChannel >= 0 && GetOwnerArea (area) == copiedArea;
}

void Rack_EditorPlugIns::PastePlugIn (EChannelArea area, int startChannel, int startSlot, int endChannel,
                                      int endSlot)
{
    // Across channels the end slot is ignored: from channel 1, slot 3 to channel 4, slot 5, the
    // targets are slot 3 of channels 1 to 4.
    if (startChannel != endChannel)
        endSlot = startSlot;

    std::vector<Slot> targets;
    juce::Array<juce::var> paths;
    // The ends may come in either order, as a selection can be drawn upwards or to the left.
    for (int channel = juce::jmin (startChannel, endChannel);
         channel <= juce::jmax (startChannel, endChannel); ++channel)
        for (int slot = juce::jmin (startSlot, endSlot); slot <= juce::jmax (startSlot, endSlot); ++slot)
        {
            targets.emplace_back (area, channel, slot);
            paths.add (insertPath (targets.back()));
        }

    // One command carries all targets.
    post ("PasteInsert", { { "effectPaths", paths } });

    LocalChange local (*this);
    for (const auto& target : targets)
        local.set (target, copiedPlugIn);
}

void Rack_EditorPlugIns::PasteChannel (EChannelArea area, int startChannel, int endChannel)
{
    if (! CanPasteChannel (area))
        return;

    const int first = juce::jmin (startChannel, endChannel), last = juce::jmax (startChannel, endChannel);
    juce::Array<juce::var> paths;
    for (int channel = first; channel <= last; ++channel)
        paths.add (channelPath (area, channel));

    post ("PasteChannel", { { "channelPaths", paths } });

    LocalChange local (*this);
    // Reads the source channel as it is now, not as it was when copied. The check above ensures
    // that the owner of the given area is copiedArea, so both sides use that area. The source
    // channel's number of slots decides how many are written, and if it is among the targets it
    // gets its own contents back.
    for (int channel = first; channel <= last; ++channel)
        for (int slot = 0; slot < GetMixer()->GetNumInserts (copiedArea, copiedChannel, kShownInserts);
             ++slot)
            local.set ({ copiedArea, channel, slot }, contentOf ({ copiedArea, copiedChannel, slot }));
}

//======================================================================================================================
void Rack_EditorPlugIns::RemovePlugIn (EChannelArea area, int channel, int slot)
{
    // An empty name clears the slot.
    setValue (GetMixerPaths()->GetInsertPropertyValuePath (area, channel, slot, "EffectName"), juce::String(),
              true);
}

void Rack_EditorPlugIns::RemoveAllEffects (EChannelArea only)
{
    changeAllEffects (
        only, [] (const Slot&) { return true; },
        [this] (const Slot& slot)
        { GetMixer()->ClearEffect (std::get<0> (slot), std::get<1> (slot), std::get<2> (slot), true); });
}

void Rack_EditorPlugIns::SetAllEffectPowers (EChannelArea only, bool on)
{
    changeAllEffects (
        only,
        [this, on] (const Slot& slot) {
            // Leaves out inactive channels and slots that already have the wanted power, so a call
            // that would alter nothing records no undo step.
            return GetMixer()->IsActive (std::get<0> (slot), std::get<1> (slot))
                   && contentOf (slot).power != on;
        },
        [this, on] (const Slot& slot) {
            GetMixer()->SetEffectPower (std::get<0> (slot), std::get<1> (slot), std::get<2> (slot), on, true);
        });
}

/** One undo step, and none when nothing is concerned. */
void Rack_EditorPlugIns::changeAllEffects (EChannelArea only,
                                           const std::function<bool (const Slot&)>& isConcerned,
                                           const std::function<void (const Slot&)>& change)
{
    auto* mixer = GetMixer();
    // Collected in full before the first change, so the tests see the mixer unaltered and an empty
    // result can return before recording starts.
    std::vector<Slot> concerned;

    for (auto area : kInsertAreas)
    {
        if (only != kNoArea && only != area)
            continue;
        for (int channel = 0; channel < mixer->GetNumChannels (area); ++channel)
            for (int slot = 0; slot < mixer->GetNumInserts (area, channel, kShownInserts); ++slot)
                if (mixer->HasEffect (area, channel, slot) && isConcerned ({ area, channel, slot }))
                    concerned.emplace_back (area, channel, slot);
    }

    if (concerned.empty())
        return;

    // Has to be a named object: a temporary would be gone before the loop, and the changes would
    // fall outside its lifetime.
    const MxClnt_StRecordUndo oneStep (*mixer);
    for (const auto& slot : concerned)
        change (slot);
}
