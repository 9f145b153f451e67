#include "remote/PipeClient.h"

#include "platform/app/ZTSafeParser.h"
#include "platform/ZTFolders.h"
#include "platform/ZTTurn.h"
#include "remote/PipeClientConnection.h"

namespace
{
constexpr auto controlPipe = "ZTPipeServerControlConnection";
constexpr auto controlLock = "ZTMixerServerControlLock";

/** The pipe on which every client asks for one of its own. */
class PipeClientControl : public PipeConnection
{
public:
    ~PipeClientControl() override { disconnect(); }

    /** What became of the question, and what the engine answered. */
    std::pair<int, DMixer::Status> request (const juce::String& name)
    {
        const int sent = send (kPipeCommand, kPipeRequestCommunicationPipe, name.toRawUTF8(),
                               (juce::uint32) name.getNumBytesAsUTF8() + 1, 0, 0, 0);
        return { sent, status };
    }

    /** Opens the pipe that was asked for. It is still to come when the answer was meant for somebody who has given up. */
    int open (PipeConnection& pipe, const juce::String& name) const
    {
        int result = pipe.connect (name);
        for (int waited = 0; result != kPipeOK && waited < cResponseMs && isConnected(); waited += lookMs)
        {
            juce::Thread::sleep (lookMs);
            result = pipe.connect (name);
        }
        return result;
    }

private:
    static constexpr int lookMs = 50;

    void dispatchMessage() override {}
    int dispatchResponse() override
    {
        status = getHeader().status;
        return kPipeOK;
    }

    std::atomic<DMixer::Status> status{ 0 };
};

/** No two clients of this machine have the same, and it tells nothing about this process that others can't see. */
juce::String nextPipeName()
{
    static std::atomic<juce::uint32> counter{ 0 };
    return "ZTPipeClient-" + juce::String::toHexString (::getpid())
           + juce::String::toHexString ((int) ++counter).paddedLeft ('0', 8);
}

template <typename Type>
Type read (const juce::MemoryBlock& block, size_t offset = 0)
{
    Type value{};
    if (block.getSize() >= offset + sizeof (value))
        std::memcpy (&value, block.begin() + offset, sizeof (value));
    return value;
}
} // namespace

struct PipeClient::Answer : PipeAnswer
{
    Answer (PipeAnswer&& answer) : PipeAnswer (std::move (answer)) {}
    bool came() const { return sent == kPipeOK; }
};

PipeClient::PipeClient() = default;
PipeClient::~PipeClient() = default;

int PipeClient::Init (int limitMs)
{
    const auto name = nextPipeName();
    auto next = std::make_unique<PipeClientConnection>();
    {
        // Clients ask for their pipes one after the other.
        const ZTTurn turn (ZTFolders::runtime(), controlLock, std::chrono::milliseconds (limitMs));
        PipeClientControl control;
        if (! turn.isOurs())
            return kPipeResponseTimeout; // somebody else is waiting for it all the time
        if (control.connect (controlPipe) != kPipeOK)
            return kPipeFailedToConnect;

        const auto [sent, status] = control.request (name);
        if (sent != kPipeOK || status != DMixer::kStatusOk)
            return sent;
        if (const int failure = control.open (*next, name))
        {
            std::fprintf (stderr, "ERROR: PipeClient::Init() - Creating pipe failed\n");
            return failure;
        }
    }
    connection = std::move (next);
    return kPipeOK;
}

bool PipeClient::isConnected() const { return connection != nullptr && connection->isConnected(); }

void PipeClient::disconnect()
{
    if (connection != nullptr)
        connection->hangUp();
}

void PipeClient::startNotifications (PropertyChangeHandler property, ObjectChangeHandler object,
                                     NoteHandler note)
{
    if (connection != nullptr)
        connection->startNotifications (std::move (property), std::move (object), std::move (note));
}

bool PipeClient::sendsNotifications() const
{
    return connection != nullptr && connection->sendsNotifications();
}

void PipeClient::setPatientThread() { PipeClientConnection::isPatientThread = true; }

void PipeClient::stopNotifications()
{
    if (connection != nullptr)
        connection->stopNotifications();
}

bool PipeClient::isSilent() const { return connection != nullptr && connection->isSilent(); }
bool PipeClient::takeGap() { return connection != nullptr && connection->takeGap(); }
bool PipeClient::isFromOwnLoad() const { return connection != nullptr && connection->isFromOwnLoad(); }

PipeClient::Answer PipeClient::exchange (int code, const juce::MemoryBlock& payload,
                                         const juce::String& extra, const juce::String& note)
{
    return connection != nullptr ? connection->ask ((PipeMessageCode) code, payload, extra, note)
                                 : PipeAnswer();
}

template <typename... Fields>
PipeClient::Answer PipeClient::ask (int code, const Fields&... fields)
{
    juce::MemoryBlock payload;
    (payload.append (&fields, sizeof (fields)), ...);
    return exchange (code, payload);
}

//======================================================================================================================
juce::uint32 PipeClient::FindChild (juce::uint32 parent, juce::uint32 index, DMixer::ObjectType type)
{
    const auto answer = ask (kPipeFindChild, parent, index, type);
    return answer.came() && answer.status == 0 ? read<juce::uint32> (answer.payload) : noObject;
}

int PipeClient::NumChildrenOfType (juce::uint32 object, DMixer::ObjectType type)
{
    return read<int> (ask (kPipeNumChildrenOfType, type, object).payload);
}

DMixer::Status PipeClient::GetProperty (juce::uint32 object, DMixer::Property property,
                                        DMixer::PropValue& value)
{
    const auto answer = ask (kPipeGetProperty, object, property);
    if (! answer.came())
    {
        value.SetInt64 (0);
        return noAnswer;
    }

    value = read<DMixer::PropValue> (answer.payload, 4);
    PropertyType type = kPTInt;
    GetPropertyType (property, &type);
    const auto* texts = answer.extra.getData();
    if (type == kPTList)
        value.SetPointer (
            new juce::StringArray (ConvertBlockOfMemoryToStringArray (texts, answer.extra.getSize())));
    else if (type == kPTDictionary)
        value.SetPointer (new juce::StringPairArray (
            ConvertBlockOfMemoryToStringPairArray (texts, answer.extra.getSize())));
    return answer.status;
}

DMixer::Status PipeClient::SetProperty (juce::uint32 object, DMixer::Property property,
                                        const DMixer::PropValue& value)
{
    return ask (kPipeSetProperty, object, property, value).status;
}

DMixer::Status PipeClient::GetPropertyInfo (juce::uint32 object, DMixer::Property property,
                                            juce::String& text)
{
    const auto answer = ask (kPipePropertyInformation, object, property);
    text = juce::String::createStringFromData (answer.extra.getData(),
                                               (int) strnlen (answer.extra.begin(), answer.extra.getSize()));
    return answer.status;
}

DMixer::Status PipeClient::SetPropertyChangeCallback (juce::uint32 object, DMixer::Property property,
                                                      std::uint64_t& registration)
{
    const auto answer = ask (kPipeAddPropertyChangeCallback, object, property);
    registration = read<std::uint64_t> (answer.payload);
    return answer.status;
}

DMixer::Status PipeClient::RemovePropertyChangeCallback (juce::uint32 object, DMixer::Property property,
                                                         std::uint64_t registration)
{
    return ask (kPipeRemovePropertyChangeCallback, object, property, registration).status;
}

DMixer::Status PipeClient::SetObjectChangeCallback (juce::uint32 object, std::uint64_t& registration)
{
    const auto answer = ask (kPipeAddObjectChangeCallback, object);
    registration = read<std::uint64_t> (answer.payload);
    return answer.status;
}

DMixer::Status PipeClient::RemoveObjectChangeCallback (juce::uint32 object, std::uint64_t registration)
{
    return ask (kPipeRemoveObjectChangeCallback, object, registration).status;
}

//======================================================================================================================
/** An older engine answers without words. */
PipeClient::Answer PipeClient::speak (int code, const juce::String& extra, PlugInNote* speaker)
{
    const auto answer = exchange (code, {}, extra, speaker != nullptr ? speaker->toText() : juce::String());
    if (speaker != nullptr && answer.came())
        speaker->words = PlugInNote::readWords (answer.payload.toString());
    return answer;
}

void PipeClient::tell (const PlugInNote& note)
{
    if (connection == nullptr)
        return;
    connection->addNote (note.toText(), note.session);
    connection->sendNotes();
}

void PipeClient::sendNotes()
{
    if (connection != nullptr)
        connection->sendNotes();
}

DMixer::Status PipeClient::LoadFromSessionText (const juce::String& session, PlugInNote* speaker)
{
    return speak (kPipeLoadFromSessionXml, session, speaker).status;
}

DMixer::Status PipeClient::SaveToSessionText (juce::MemoryBlock& text, PlugInNote* speaker)
{
    auto answer = speak (kPipeSaveToSessionXml, {}, speaker);
    text = std::move (answer.extra);
    return answer.status;
}

DMixer::Status PipeClient::SaveToSessionXml (std::unique_ptr<juce::XmlElement>& session)
{
    juce::MemoryBlock text;
    if (const auto status = SaveToSessionText (text); status == noAnswer)
        return status;
    session = ZTSafeParser::parseXml (text.toString());
    return session != nullptr ? DMixer::kStatusOk : DMixer::kStatusBadXml;
}
