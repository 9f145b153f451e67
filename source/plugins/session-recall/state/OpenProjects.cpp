#include "state/OpenProjects.h"

#include "remote/DMixerRemote.h"
#include "remote/EngineLink.h"
#include "vocabulary/PipeRecord.h"

using Clock = std::chrono::steady_clock;

namespace
{
constexpr auto oneOpening = std::chrono::seconds (5);
constexpr size_t numSaved = 64;
constexpr int rebuildLimitMs = 10000;

/** Whatever else the user opens has another one. */
juce::String currentFileName() { return DMixerRemote::GetRootProperty (kPropSessionGetName).GetString(); }
} // namespace

OpenProjects& OpenProjects::get()
{
    static OpenProjects projects;
    return projects;
}

DMixer::Status OpenProjects::load (juce::XmlElement& session, juce::int64 hash, const void* instance,
                                   juce::String& name)
{
    const std::lock_guard<std::mutex> oneAtATime (loading);
    {
        const std::lock_guard<std::mutex> guard (notesLock);
        if (isStillThere (hash, instance))
        {
            time = Clock::now();
            instances.insert (instance);
            name = project;
            return DMixer::kStatusOk;
        }
        name = findProject (hash);
    }
    session.setAttribute (pipeProjectAttribute, name);
    const auto status = DMixerRemote::LoadFromXml (session);
    if (status != DMixer::kStatusOk)
        return status; // the host has waited long enough; what the engine still does, the editors hear of
    if (! DMixerRemote::WaitUntilLoaded (rebuildLimitMs))
        return PipeClient::noAnswer;

    const auto file = currentFileName();
    const std::lock_guard<std::mutex> guard (notesLock);
    time = Clock::now();
    link = EngineLink::get().getClient();
    loaded = hash;
    project = name;
    fileName = file;
    instances = { instance };
    return DMixer::kStatusOk;
}

bool OpenProjects::isStillThere (juce::int64 session, const void* instance) const
{
    return session == loaded && instances.count (instance) == 0 && Clock::now() - time < oneOpening
           && link.lock() == EngineLink::get().getClient()
           && DMixerRemote::GetRootProperty (kPropDirty).GetInt() == 0 && fileName == currentFileName();
}

juce::String OpenProjects::findProject (juce::int64 session) const
{
    if (session == loaded && Clock::now() - time < oneOpening)
        return project;
    for (const auto& [text, name] : saved)
        if (text == session)
            return name;
    return juce::Uuid().toString();
}

void OpenProjects::noteSaved (juce::int64 session, const juce::String& name)
{
    const std::lock_guard<std::mutex> guard (notesLock);
    saved.emplace_front (session, name);
    if (saved.size() > numSaved)
        saved.pop_back();
}

void OpenProjects::forget (const void* instance)
{
    const std::lock_guard<std::mutex> guard (notesLock);
    if (instances.count (instance) != 0)
        loaded = 0;
}
