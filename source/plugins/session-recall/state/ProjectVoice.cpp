#include "state/ProjectVoice.h"

#include "remote/DMixerRemote.h"

namespace
{
constexpr int rebuildLimitMs = 10000;
} // namespace

PlugInNote ProjectVoice::makeNote (const StateOrigin& words, bool hasSync, bool isOwed) const
{
    PlugInNote note{ PlugInNote::Verb::lives, name, words, hasSync, isOwed };
    note.hasOneSong = hasOneSong;
    return note;
}

void ProjectVoice::leave() { DMixerRemote::Dismiss (name, true); }

PlugInNote ProjectVoice::get() const
{
    const std::lock_guard<std::mutex> guard (lock);
    return present;
}

/** Engines that come later hear of the plug-in as well, but not of one that is owed something. */
template <typename Change>
void ProjectVoice::change (bool isNews, Change&& make)
{
    const std::lock_guard<std::mutex> guard (lock);
    make (present);
    if (present.isOwed)
        DMixerRemote::Dismiss (name, isNews);
    else
        DMixerRemote::Introduce (present, isNews);
    present.verb = PlugInNote::Verb::lives;
    present.session = {};
}

void ProjectVoice::greet()
{
    if (const auto note = get(); note.words.save.isEmpty() && ! note.isOwed)
        change (true, [] (PlugInNote&) {});
}

void ProjectVoice::bring (const StateOrigin& words, bool hasSync, bool isTooNew, const juce::String& session)
{
    change (true,
            [&] (PlugInNote& note)
            {
                note = makeNote (words, hasSync, isTooNew);
                note.session = session;
            });
}

DMixer::Status ProjectVoice::recall (const ProjectState& state, bool hasLink, bool hasWoken)
{
    auto speaker = makeNote (state.getOrigin(), true, true);
    change (false, // who gets no answer in time may be taken all the same
            [&] (PlugInNote& note) { note = speaker; });
    speaker.verb = PlugInNote::Verb::speaks;
    speaker.hasWoken = hasWoken;
    auto status =
        hasLink ? DMixerRemote::LoadFromText (state.getSessionToLoad(), &speaker) : PipeClient::noAnswer;
    if (status == DMixer::kStatusOk && ! DMixerRemote::WaitUntilLoaded (rebuildLimitMs))
        status = PipeClient::noAnswer;
    if (status == DMixer::kStatusOk)
        change (false,
                [&] (PlugInNote& note)
                {
                    note.words = speaker.words;
                    note.isOwed = false;
                });
    return status;
}

PresentMixer ProjectVoice::ask()
{
    auto speaker = get();
    speaker.verb = PlugInNote::Verb::speaks;
    const PresentMixer answer (DMixerRemote::SaveToText (&speaker));
    const bool isOlderEngine = ! speaker.words.isKnown(); // it doesn't know what it has taken
    if (answer.isEmpty() || (speaker.isOwed && isOlderEngine))
        return {};
    change (false,
            [&] (PlugInNote& note)
            {
                note.words = speaker.words;
                note.isOwed = false;
            });
    return answer;
}

void ProjectVoice::click (bool isLit)
{
    change (true,
            [&] (PlugInNote& note)
            {
                note.verb = isLit ? PlugInNote::Verb::takes : PlugInNote::Verb::lives;
                note.hasSync = isLit;
                note.isOwed = false;
            });
}
