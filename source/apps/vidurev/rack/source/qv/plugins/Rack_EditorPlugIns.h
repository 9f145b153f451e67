#pragma once

#include "client/MxClnt_Types.h"
#include "window/Rack_PathListener.h"

#include <set>
#include <tuple>

/** Moves, copies, pastes and removes plug-ins, on one slot or on whole channels.

    Each command goes to the engine, and the console's own data is changed in the same way at once. Then the engine is
    asked what became of the slots that were touched: it reports only what it has changed itself.
*/
class Rack_EditorPlugIns : public Rack_PathListener
{
public:
    explicit Rack_EditorPlugIns (Rack_Application&);

    /** Gives a plug-in another place among those of its channel. */
    void ShuffleInserts (EChannelArea, int channel, int source, int destination);
    void MoveInsert (EChannelArea sourceArea, int sourceChannel, int source, EChannelArea destinationArea,
                     int destinationChannel, int destination, bool copy);

    //==================================================================================================================
    /** The clipboard holds a plug-in or a channel with all its plug-ins, never both. */
    void CopyPlugIn (EChannelArea, int channel, int slot);
    void CopyChannel (EChannelArea, int channel);

    /** The name of the plug-in on the clipboard, empty for none. */
    juce::String GetCopiedPlugIn (bool stripPrefix) const;
    /** Whether the channel on the clipboard can be pasted onto channels of that area. */
    bool CanPasteChannel (EChannelArea) const;

    /** Onto a column of slots of one channel, or onto the start slot of several channels. */
    void PastePlugIn (EChannelArea, int startChannel, int startSlot, int endChannel, int endSlot);
    void PasteChannel (EChannelArea, int startChannel, int endChannel);

    //==================================================================================================================
    void RemovePlugIn (EChannelArea, int channel, int slot);
    /** Of all channels of an area, or of the whole mixer for kNoArea. One undo step. */
    void RemoveAllEffects (EChannelArea);
    void SetAllEffectPowers (EChannelArea, bool on);

private:
    using Slot = std::tuple<EChannelArea, int, int>; ///< area, channel, insert

    struct Content
    {
        juce::String plugIn;
        bool power = false;
    };

    /** Sets slots in the console's own data, and asks the engine for their true content when it goes. */
    class LocalChange
    {
    public:
        explicit LocalChange (Rack_EditorPlugIns& e) : editor (e) {}
        ~LocalChange();

        void set (const Slot&, const Content&);

    private:
        Rack_EditorPlugIns& editor;
        std::set<Slot> slots;
    };

    Content contentOf (const Slot&);
    juce::String insertPath (const Slot&);
    juce::String channelPath (EChannelArea, int channel);
    void post (const juce::String& command,
               std::initializer_list<std::pair<const char*, juce::var>> arguments);
    void moveLocally (const Slot& source, const Slot& destination, bool copy);
    void changeAllEffects (EChannelArea, const std::function<bool (const Slot&)>& isConcerned,
                           const std::function<void (const Slot&)>& change);

    Content copiedPlugIn;
    EChannelArea copiedArea = kNoArea;
    int copiedChannel = -1;
};
