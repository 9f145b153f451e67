/*
 * Holds the parts of the system data that need more than passing a value on: splitting the
 * session's path, loading a snapshot, stepping through the undo history and packing the sound
 * check switches into one number. Methods read and write the value members declared in the header.
 */
#include "client/MxClnt_SystemData.h"

namespace
{
constexpr int cNumSoundChecks = 64;

int findLastSeparator (const juce::String& path)
{
    return path.lastIndexOf (juce::File::getSeparatorString());
}
} // namespace

juce::String MxClnt_SystemData::GetSessionName() const
{
    // Without a separator the search gives -1, so the name starts at 0 and is the whole path.
    // "Live/Gig" gives "Gig".
    return session.Get().substring (findLastSeparator (session.Get()) + 1);
}

juce::String MxClnt_SystemData::GetSessionFolder() const
{
    return session.Get().substring (0, juce::jmax (0, findLastSeparator (session.Get())));
}

juce::String MxClnt_SystemData::GetModifiedSessionTime (const String& path) const
{
    const auto time = modifiedSessions.GetValueData (path);
    return time.isString() ? time.toString() : String();
}

void MxClnt_SystemData::SetSnapshot (const String& path)
{
    // Cleared in the copy only, before the load is sent; the mixer is then asked for the real
    // state.
    dirty.Set (false, false);
    snapshot.Set (path, true);

    // a snapshot that can't be loaded leaves the work unsaved, and nothing would say so
    if (const auto dirtyPath = dirty.getPath(); dirtyPath.isNotEmpty())
        owner.getValue (dirtyPath);
}

//======================================================================================================================

void MxClnt_SystemData::Undo()
{
    // History is a position: undo at 5 asks for 4, redo for 6.
    if (undoAvailable.Get())
        undoRedo.Set (undoRedo.Get() - 1, true);
}

void MxClnt_SystemData::Redo()
{
    if (redoAvailable.Get())
        undoRedo.Set (undoRedo.Get() + 1, true);
}

void MxClnt_SystemData::ParseUndoRedoEnable (const juce::var& list)
{
    if (const auto* entries = list.getArray())
        for (auto& entry : *entries)
        {
            if (! entry.hasProperty ("enabled"))
                continue;

            if (entry["type"] == "undo")
                undoAvailable.Set (entry["enabled"], false);
            else if (entry["type"] == "redo")
                redoAvailable.Set (entry["enabled"], false);
        }
}

//======================================================================================================================

void MxClnt_SystemData::SetSoundCheck (int channel, bool on)
{
    if (! juce::isPositiveAndBelow (channel, cNumSoundChecks))
        return;

    // Unsigned, because channel 63 uses the sign bit of the stored number. Switching on channel 3
    // turns mask 1 into 9.
    const auto bit = 1ull << channel;
    const auto mask = static_cast<unsigned long long> (soundCheck.Get());
    soundCheck.Set (static_cast<long long> (on ? mask | bit : mask & ~bit), true);
}

bool MxClnt_SystemData::GetSoundCheck (int channel) const
{
    return juce::isPositiveAndBelow (channel, cNumSoundChecks)
           && (static_cast<unsigned long long> (soundCheck.Get()) >> channel & 1) != 0;
}
