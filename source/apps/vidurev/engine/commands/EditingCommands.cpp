#include "engine/channels/MixOnItsWay.h"
#include "engine/commands/CMxMoveInsertAction.h"
#include "engine/commands/CMxPasteAction.h"
#include "engine/commands/CMxUndoManager.h"
#include "engine/commands/PostCommandFamilies.h"
#include "engine/commands/StRecordUndo.h"
#include "engine/commands/StRecordWhole.h"
#include "engine/model/CMxMixerTree.h"
#include "engine/model/CMxPathConverter.h"
#include "engine/model/StPellaneXMLMode.h"
#include "engine/plugins/CMxEffect.h"
#include "engine/plugins/StSuspendResume.h"
#include "engine/root/DMixer.h"
#include "server/tree/ZTSrv_Client.h"

#include <set>

namespace
{
constexpr auto failed = DMixer::kStatusNotFound;

struct Copies
{
    std::shared_ptr<const juce::XmlElement> channel, insert;
};

/** What each client has copied. One that has copied nothing itself, as a script that connects anew for each request, gets
    what was copied last. */
class CMxClipboard : private juce::DeletedAtShutdown
{
public:
    using Content = std::shared_ptr<const juce::XmlElement>;
    using Place = Content Copies::*;

    static CMxClipboard& get()
    {
        if (instance == nullptr)
            instance = new CMxClipboard;
        return *instance;
    }

    void copy (Place place, std::unique_ptr<juce::XmlElement> content)
    {
        own.get().*place = last.*place = std::move (content);
    }

    Content getContent (Place place)
    {
        const auto* copies = own.find();
        return copies != nullptr && copies->*place != nullptr ? copies->*place : last.*place;
    }

private:
    CMxClipboard() = default;
    ~CMxClipboard() override { instance = nullptr; }

    ZTSrv_ClientRecords<Copies> own;
    Copies last;

    inline static CMxClipboard* instance = nullptr;
};

CMxBase* parentOf (CMxBase& object)
{
    DMixer::PropValue id;
    return object.Get (kPropParentID, id) == DMixer::kStatusOk
               ? dynamic_cast<CMxBase*> (DMixer::FindObject ((std::uint32_t) id.GetInt()))
               : nullptr;
}

/** Also of those that are missing: an empty insert may still keep their settings. */
void clearPlugIns (CMxBase& channel, int first, int end)
{
    for (int i = first; i < end; ++i)
        if (auto* insert = channel.FindChild (kEffect, (unsigned) i))
            insert->SetString (kPropEffectName, {});
}

/** The path of each object once, in the order given; none when there are more than any mixer has objects to paste to. */
juce::StringArray distinct (const juce::Array<juce::var>& paths)
{
    constexpr size_t most = 4096;
    std::set<juce::String> known;
    juce::StringArray found;
    for (const auto& path : paths)
    {
        auto* object = CMxPostCommand::findChannel (path.toString());
        const auto place = object != nullptr ? CMxPathConverter::ObjectToPath (object) : path.toString();
        if (known.size() <= most && known.insert (place).second)
            found.add (place);
    }
    return known.size() <= most ? found : juce::StringArray();
}

/** Puts the copied state into every object of the list, each as a step of its own. */
template <typename Action>
DMixer::Status paste (const juce::var& paths, const CMxClipboard::Content& copied)
{
    auto* undo = DMixer::GetUndoManager();
    const auto targets = paths.isArray() ? distinct (*paths.getArray()) : juce::StringArray();
    if (undo == nullptr || copied == nullptr || targets.isEmpty())
        return failed;

    const MixOnItsWay::StTogether oneChange; // each alone would look at all plug-ins anew
    const StSuspendResume wireOnce;
    for (const auto& path : targets)
        undo->AddUndoableAction (std::make_unique<Action> (path, *copied));
    return DMixer::kStatusOk;
}

//======================================================================================================================
class CMxCopyChannel : public CMxPostCommand
{
public:
    CMxCopyChannel() : CMxPostCommand ("CopyChannel", { { "channelPath", "<path>" } }) {}

    DMixer::Status execute (juce::var& in, juce::var&) override
    {
        auto* channel = isObject (in) ? findChannel (in["channelPath"].toString()) : nullptr;
        auto state = channel != nullptr ? copyChannelXML (*channel) : nullptr;
        if (state == nullptr)
            return failed;

        CMxClipboard::get().copy (&Copies::channel, std::move (state));
        return DMixer::kStatusOk;
    }
};

class CMxPasteChannel : public CMxPostCommand
{
public:
    CMxPasteChannel() : CMxPostCommand ("PasteChannel") {}

    void getCommandInfo (juce::var& info) const override
    {
        info.getDynamicObject()->setProperty (
            "channelPaths", juce::Array<juce::var>{ "<path 1>", "<path 2>", "<------>", "<path N>" });
    }

    DMixer::Status execute (juce::var& in, juce::var&) override
    {
        return paste<CMxPasteChannelAction> (in["channelPaths"],
                                             CMxClipboard::get().getContent (&Copies::channel));
    }
};

class CMxCopyInsert : public CMxPostCommand
{
public:
    CMxCopyInsert() : CMxPostCommand ("CopyInsert", { { "effectPath", "<path>" } }) {}

    DMixer::Status execute (juce::var& in, juce::var&) override
    {
        auto* insert =
            isObject (in) ? dynamic_cast<CMxEffect*> (findChannel (in["effectPath"].toString())) : nullptr;
        if (insert == nullptr || insert->getAudioPluginInstance() == nullptr)
            return failed;

        const StPellaneXMLMode fragment;
        CMxClipboard::get().copy (&Copies::insert, insert->ToXml());
        return DMixer::kStatusOk;
    }
};

class CMxPasteInsert : public CMxPostCommand
{
public:
    CMxPasteInsert() : CMxPostCommand ("PasteInsert") {}

    void getCommandInfo (juce::var& info) const override
    {
        info.getDynamicObject()->setProperty (
            "effectPaths", juce::Array<juce::var>{ "<path 1>", "<path 2>", "<path 3>", "<path 4>" });
    }

    DMixer::Status execute (juce::var& in, juce::var&) override
    {
        return paste<CMxPasteInsertAction> (in["effectPaths"],
                                            CMxClipboard::get().getContent (&Copies::insert));
    }
};

//======================================================================================================================
class CMxMoveInsert : public CMxPostCommand
{
public:
    CMxMoveInsert()
        : CMxPostCommand ("MoveInsert", { { "srcPath", "<source effect>" },
                                          { "dstPath", "<destination effect>" },
                                          { "copy", "<true|false>" } })
    {
    }

    /** Without a source, only room is made. */
    DMixer::Status execute (juce::var& in, juce::var&) override
    {
        if (! isObject (in))
            return failed;

        const bool hasSource = in["srcPath"].toString().isNotEmpty();
        auto* source =
            hasSource ? dynamic_cast<CMxEffect*> (findChannel (in["srcPath"].toString())) : nullptr;
        auto* destination = dynamic_cast<CMxEffect*> (findChannel (in["dstPath"].toString()));
        auto* channel = destination != nullptr ? parentOf (*destination) : nullptr;
        auto* undo = DMixer::GetUndoManager();
        if (channel == nullptr || undo == nullptr || (hasSource && source == nullptr))
            return failed;

        undo->AddUndoableAction (std::make_unique<CMxMoveInsertAction> (
            source != nullptr ? parentOf (*source) : nullptr,
            source != nullptr ? source->GetRelativeIndex() : 0, source, *channel,
            destination->GetRelativeIndex(), (bool) in["copy"]));
        return DMixer::kStatusOk;
    }
};

/** Moves one insert of a channel to another place among the others; empty slots count as inserts. */
class CMxShuffleInserts : public CMxPostCommand
{
public:
    CMxShuffleInserts()
        : CMxPostCommand (
            "ShuffleInserts",
            { { "channelPath", "<path>" }, { "srcIndex", "<source>" }, { "dstIndex", "<destination>" } })
    {
    }

    DMixer::Status execute (juce::var& in, juce::var&) override
    {
        auto* channel = isObject (in) ? findChannel (in["channelPath"].toString()) : nullptr;
        if (channel == nullptr)
            return failed;

        const int count = juce::jmin (channel->GetNumInserts(), channel->NumChildrenOfType (kEffect));
        const int from = in["srcIndex"];
        const int to = in["dstIndex"];
        const auto range = juce::Range<int> (0, count);
        if (! range.contains (from) || ! range.contains (to))
            return failed;

        shuffle (*channel, from, to);
        return DMixer::kStatusOk;
    }

private:
    static void shuffle (CMxBase& channel, int from, int to)
    {
        const StRecordWhole step (channel);
        const StSuspendResume wireOnce;
        const StPellaneXMLMode fragment;

        const int first = juce::jmin (from, to);
        const int end = juce::jmax (from, to) + 1;
        std::vector<std::unique_ptr<juce::XmlElement>> states;
        for (int i = first; i < end; ++i)
            states.push_back (channel.FindChild (kEffect, (unsigned) i)->ToXml());

        if (from < to)
            std::rotate (states.begin(), states.begin() + 1, states.end());
        else
            std::rotate (states.begin(), states.end() - 1, states.end());

        clearPlugIns (channel, first, end);
        for (int i = first; i < end; ++i)
            if (const auto& state = states[(size_t) (i - first)])
                channel.FindChild (kEffect, (unsigned) i)->FromXml (*state, false, 0);
    }
};

/** Moves a channel's mix to another channel. */
class CMxMoveChannel : public CMxPostCommand
{
public:
    CMxMoveChannel()
        : CMxPostCommand ("MoveChannel",
                          { { "srcPath", "<track source path>" }, { "dstPath", "<track destination path>" } })
    {
    }

    DMixer::Status execute (juce::var& in, juce::var&) override
    {
        if (! isObject (in))
            return failed;

        auto* source = findChannel (in["srcPath"].toString());
        auto* destination = findChannel (in["dstPath"].toString());
        auto state = source != nullptr && destination != nullptr && source != destination
                         ? copyChannelXML (*source)
                         : nullptr;
        if (state == nullptr || destination->GetBool (kPropIsolate)) // that one would take nothing
            return failed;

        const StRecordUndo oneStep;
        const StRecordWhole from (*source), to (*destination);
        clearPlugIns (*source, 0, source->NumChildrenOfType (kEffect));
        destination->FromXml (*state, false, 0);
        return DMixer::kStatusOk;
    }
};

/** Gives one send of every input the input's own level, and its pan while it is mono. */
class CMxCopyToSends : public CMxPostCommand
{
public:
    CMxCopyToSends() : CMxPostCommand ("CopyToSends", { { "send", "<index>" } }) {}

    DMixer::Status execute (juce::var& in, juce::var&) override
    {
        auto* root = CMxMixerTree::get().GetRoot();
        if (! in.hasProperty ("send") || root == nullptr)
            return failed;

        const StRecordUndo oneStep;
        const int index = in["send"];
        for (auto* mixer : root->ChildrenOfType (kMixer))
            for (auto* input : mixer->ChildrenOfType (kInput))
                if (auto* send = index >= 0 ? input->FindChild (kSend, (unsigned) index) : nullptr)
                    copyToSend (*input, *send);
        return DMixer::kStatusOk;
    }

private:
    static void copyToSend (CMxBase& input, CMxBase& send)
    {
        if (input.GetBool (kPropTalkbackEnabled))
            return;

        send.SetFloat (kPropGain, input.GetFloat (kPropFaderLevel));
        if (! input.GetBool (kPropStereo))
            send.SetFloat (kPropPan, input.GetFloat (kPropCRPanPosition));
    }
};
} // namespace

void PostCommands::addEditingCommands (List& list)
{
    add<CMxCopyChannel, CMxPasteChannel, CMxCopyInsert, CMxPasteInsert, CMxMoveInsert, CMxShuffleInserts,
        CMxMoveChannel, CMxCopyToSends> (list);
}
