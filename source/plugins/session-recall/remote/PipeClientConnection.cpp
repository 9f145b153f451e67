#include "remote/PipeClientConnection.h"

namespace
{
constexpr int deliveryMs = 30;

/** A window must not stand still because the engine does. */
constexpr int windowPatienceMs = 1000;

/** Who was frozen has answered by then. */
constexpr int wakingMs = 100;

/** The payload that an answer must have; codes that are not here may bring any. */
constexpr struct
{
    juce::uint32 code, bytes;
} answerSizes[] = { { kPipeFindChild, 4 },
                    { kPipeNumChildrenOfType, 4 },
                    { kPipeGetProperty, 4 + DMixer::PropValue::kSize },
                    { kPipeSetProperty, 8 + DMixer::PropValue::kSize },
                    { kPipeAddPropertyChangeCallback, 8 },
                    { kPipeRemovePropertyChangeCallback, 1 },
                    { kPipeAddObjectChangeCallback, 8 },
                    { kPipeRemoveObjectChangeCallback, 1 },
                    { kPipePropertyInformation, 4 + DMixer::PropValue::kSize } };

/** They come thirty times a second, and only the newest is worth showing. */
bool isMeter (int property)
{
    constexpr int meters[] = { kPropMeterLevel,      kPropMeterLevel2, kPropMeterPeakLevel,
                               kPropMeterPeakLevel2, kPropMeterClip,   kPropMeterClip2 };
    return std::find (std::begin (meters), std::end (meters), property) != std::end (meters);
}
} // namespace

thread_local bool PipeClientConnection::isPatientThread = false;

PipeClientConnection::~PipeClientConnection()
{
    stopTimer();
    disconnect();
}

PipeAnswer PipeClientConnection::ask (PipeMessageCode code, const juce::MemoryBlock& payload,
                                      const juce::String& extra, const juce::String& note)
{
    auto data = payload;
    data.append (extra.toRawUTF8(), extra.getNumBytesAsUTF8());

    const int patience = getPatienceMs (code);
    const auto guard = awaitTurn (patience);
    if (! guard.owns_lock() || ! awaitLastAnswer (patience))
    {
        hasGap = true;
        return {};
    }

    if (note.isNotEmpty())
        addNote (note);
    sendWaitingNotes();
    isLoading = isLoading || code == kPipeLoadFromSessionXml;
    const int sent = send (kPipeCommand, code, data.getData(), (juce::uint32) payload.getSize(),
                           (juce::uint32) extra.getNumBytesAsUTF8(), 0, 0);
    if (sent != kPipeOK)
    {
        hasGap = true;
        if (sent == kPipeResponseTimeout)
            waitedMs = patience;
        else
            isLoading = false;
        return { sent };
    }
    sendWaitingNotes();
    return std::move (answer);
}

void PipeClientConnection::addNote (const juce::String& note, const juce::String& extra)
{
    const juce::ScopedLock guard (notesLock);
    notes.emplace_back (note, extra);
}

void PipeClientConnection::sendNotes()
{
    const std::unique_lock<std::timed_mutex> guard (commandLock, std::try_to_lock);
    if (guard.owns_lock() && ! isAwaitingResponse())
        sendWaitingNotes();
}

/** With the command lock held, so that they keep their order. */
void PipeClientConnection::sendWaitingNotes()
{
    decltype (notes) next;
    {
        const juce::ScopedLock guard (notesLock);
        next.swap (notes);
    }
    for (const auto& [note, extra] : next)
        send (kPipeNotification, kPipePlugInNote, (note + extra).toRawUTF8(),
              (juce::uint32) note.getNumBytesAsUTF8(), (juce::uint32) extra.getNumBytesAsUTF8(), 0, 0);
}

/** Another thread may be waiting for its answer. Of a window's calls only the first one waits for that. */
std::unique_lock<std::timed_mutex> PipeClientConnection::awaitTurn (int patience)
{
    const int rest = isSilent() && patience < cResponseMs ? std::max (patience - waitedMs, 0) : patience;
    std::unique_lock<std::timed_mutex> guard (commandLock, std::chrono::milliseconds (rest));
    if (! guard.owns_lock() && isAwaitingResponse())
        waitedMs = std::max<int> (waitedMs, patience);
    return guard;
}

/** A busy engine may still answer whom a window didn't wait for. But all together wait no longer than one would. */
bool PipeClientConnection::awaitLastAnswer (int patience)
{
    using Clock = std::chrono::steady_clock;
    const auto start = Clock::now();
    const auto getWaited = [start]
    { return (int) std::chrono::duration_cast<std::chrono::milliseconds> (Clock::now() - start).count(); };
    const int rest = std::max (patience - waitedMs, patience < cResponseMs ? 0 : wakingMs);
    while (isAwaitingResponse() && getWaited() < rest)
        std::this_thread::sleep_for (std::chrono::milliseconds (5));
    const bool hasCome = ! isAwaitingResponse();
    waitedMs = hasCome ? 0 : waitedMs + getWaited();
    return hasCome;
}

int PipeClientConnection::getPatienceMs (PipeMessageCode code) const
{
    const bool isSession = code == kPipeLoadFromSessionXml || code == kPipeSaveToSessionXml;
    return ! isSession && ! isPatientThread && juce::MessageManager::existsAndIsLockedByCurrentThread()
               ? windowPatienceMs
               : cResponseMs;
}

int PipeClientConnection::dispatchResponse()
{
    const auto& header = getHeader();
    if (header.code == kPipeLoadFromSessionXml)
        isLoading = false; // also when the answer came too late for whoever waited
    for (const auto& [code, bytes] : answerSizes)
        if (header.code == code && header.payloadLength != bytes)
            return kPipeInvalidResponseSize;

    const auto* bytes = getBuffer().begin();
    answer = { kPipeOK, header.status, { bytes, header.payloadLength }, {} };
    answer.extra.append (bytes + header.payloadLength, header.extraLength);
    return kPipeOK;
}

//======================================================================================================================
void PipeClientConnection::dispatchMessage()
{
    const auto& header = getHeader();
    const bool isProperty = header.code == kPipePropertyChangeNotification,
               isNote = header.code == kPipePlugInNote;
    const size_t needed = isProperty ? 8 + DMixer::PropValue::kSize : isNote ? 0 : 8;
    if (header.type != kPipeNotification || header.payloadLength < needed
        || ! (isProperty || isNote || header.code == kPipeObjectChangeNotification))
        return;

    const auto* bytes = getBuffer().begin();
    MessageNotificationInfo news{ header.code,
                                  juce::ByteOrder::littleEndianInt (bytes),
                                  (juce::int32) juce::ByteOrder::littleEndianInt (bytes + 4),
                                  {},
                                  isLoading };
    if (isProperty)
    {
        if (! DMixer::IsProperty ((DMixer::Property) news.number))
            return;
        std::memcpy (news.value.bytes, bytes + 8, DMixer::PropValue::kSize);
    }
    else if (isNote)
        news.value.SetString (juce::String::createStringFromData (bytes, (int) header.payloadLength));

    const juce::ScopedLock guard (queueLock);
    if (isProperty && isMeter (news.number))
        for (auto& waiting : queue)
            if (waiting.code == news.code && waiting.object == news.object && waiting.number == news.number)
            {
                waiting.value = news.value;
                return;
            }
    queue.push_back (news);
}

void PipeClientConnection::startNotifications (PipeClient::PropertyChangeHandler property,
                                               PipeClient::ObjectChangeHandler object,
                                               PipeClient::NoteHandler note)
{
    propertyChanged = std::move (property);
    objectChanged = std::move (object);
    noteHasCome = std::move (note);
    startTimer (deliveryMs);
}

bool PipeClientConnection::takeNotification (MessageNotificationInfo& news)
{
    const juce::ScopedLock guard (queueLock);
    if (queue.empty())
        return false;
    news = queue.front();
    queue.pop_front();
    return true;
}

void PipeClientConnection::timerCallback()
{
    // A handler may give up the link, and this object with it.
    const juce::WeakReference<PipeClientConnection> self (this);
    MessageNotificationInfo news;
    while (self != nullptr && isTimerRunning() && takeNotification (news))
    {
        deliversOwnLoad = news.cameDuringLoad;
        if (news.code == kPipePropertyChangeNotification)
            propertyChanged (news.object, (DMixer::Property) news.number, news.value);
        else if (news.code == kPipePlugInNote)
            noteHasCome (PlugInNote::read (news.value.GetString()));
        else
            objectChanged (news.object, (DMixer::ObjectChangeCallbackReason) news.number);
    }
}
