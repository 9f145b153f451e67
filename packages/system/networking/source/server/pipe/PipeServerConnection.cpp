#include "server/pipe/PipeServerConnection.h"

#include "engine/channels/ChannelMeters.h"
#include "engine/model/CMxMixerTree.h"
#include "engine/model/StMixerState.h"
#include "engine/root/DMixer.h"
#include "engine/session/SessionAhead.h"
#include "server/mixer/FileProperties.h"
#include "server/mixer/OutsideAccess.h"
#include "server/mixer/StPropertyRead.h"
#include "server/mixer/TreeChanges.h"
#include "server/pipe/PipeServer.h"

#include <cstring>

namespace
{
constexpr DMixer::Status cNoSuchObject = -7, cWrongSize = -5, cUnknownCode = -8;

constexpr int cSetBytes = 1032;

/** Counts registrations: no number is used twice, and each only means something to its own client. */
juce::uint64 sLastHandle = 0;

/** A set waits while the engine asks somebody a question, and so does a copy of a tree that isn't whole. */
bool mustWaitForQuestions (juce::uint32 code)
{
    auto* root = CMxMixerTree::get().GetRoot();
    const auto isWhole = root == nullptr || root->GetInt (kPropMixerState) == kMixerStateReady;
    return code == kPipeSetProperty || code == kPipeLoadFromSessionXml
           || (code == kPipeSaveToSessionXml && ! isWhole);
}

template <typename Type>
void append (juce::MemoryBlock& block, const Type& value)
{
    static_assert (std::is_trivially_copyable_v<Type>);
    block.append (&value, sizeof (value));
}
} // namespace

const PipeServerConnection::Command PipeServerConnection::cCommands[] = {
    { kPipeFindChild, 12, &PipeServerConnection::findChild },
    { kPipeNumChildrenOfType, 8, &PipeServerConnection::countChildren },
    { kPipeGetProperty, 8, &PipeServerConnection::getProperty },
    { kPipeSetProperty, cSetBytes, &PipeServerConnection::setProperty },
    { kPipeAddPropertyChangeCallback, 8, &PipeServerConnection::addPropertyCallback },
    { kPipeRemovePropertyChangeCallback, 16, &PipeServerConnection::removePropertyCallback },
    { kPipeAddObjectChangeCallback, 4, &PipeServerConnection::addObjectCallback },
    { kPipeRemoveObjectChangeCallback, 12, &PipeServerConnection::removeObjectCallback },
    { kPipeLoadFromSessionXml, -1, &PipeServerConnection::loadSession },
    { kPipeSaveToSessionXml, -1, &PipeServerConnection::saveSession },
    { kPipePropertyInformation, 8, &PipeServerConnection::describeProperty }
};

template <typename Type>
Type PipeServerConnection::Exchange::read (size_t offset) const
{
    Type value;
    std::memcpy (&value, request.begin() + offset, sizeof (value));
    return value;
}

/** Of a set. One without an end, or that breaks off inside a character, would be read past the cell. */
juce::String PipeServerConnection::Exchange::readText() const
{
    const auto value = read<DMixer::PropValue> (8);
    return juce::String::createStringFromData (
        value.bytes,
        static_cast<int> (strnlen (reinterpret_cast<const char*> (value.bytes), DMixer::PropValue::kSize)));
}

CMxBase* PipeServerConnection::Exchange::findObject (size_t offset) const
{
    return dynamic_cast<CMxBase*> (DMixer::FindObject (read<juce::uint32> (offset)));
}

PipeServerConnection::PipeServerConnection (PipeServer& server)
    : PipeConnection (Callbacks::onMessageThread), mServer (server),
      mStartTime (juce::Time::getMillisecondCounter())
{
    mClient->isThisUser = true; // nobody else gets at the pipe
}

PipeServerConnection::~PipeServerConnection()
{
    disconnect();

    for (auto& entry : mRegistrations)
        unregister (*entry.second);
}

/** Not called when this program ends: the projects are still open then. */
void PipeServerConnection::connectionLost()
{
    mServer.GetProjectMixes().programHasGone (*this);
    mServer.RemoveConnection (this);
}

void PipeServerConnection::dispatchMessage()
{
    const auto header = getHeader();
    mHasBeenUsed = true;

    if (header.type == kPipeNotification && header.code == kPipePlugInNote)
        takeNote();

    if (header.type != kPipeCommand)
        return;

    // the buffer is needed for the next record, which may arrive before this one is answered
    const auto size = static_cast<size_t> (header.payloadLength) + header.extraLength;
    const Exchange exchange{
        { getBuffer().getData(), size }, header.extraLength, header.status, std::exchange (mSpeaker, {})
    };

    const DiskLine::Work answerIt =
        [self = juce::WeakReference<PipeServerConnection> (this), header, exchange]
    {
        if (self != nullptr)
            self->answer (header, exchange);
    };
    const auto answerWhenAllowed = [answerIt] { TreeChanges::run (answerIt); };

    const ZTSrv_Client::StRequest request (mClient);
    const bool isSet = header.code == kPipeSetProperty && header.payloadLength == (juce::uint32) cSetBytes;
    const auto property = isSet ? exchange.read<DMixer::Property> (4) : DMixer::kPropertyCount;
    if (header.code == kPipeLoadFromSessionXml)
        joinDiskLine ({ answerWhenAllowed, {}, {}, true });
    else if (FileProperties::needDisk (property))
        joinDiskLine (SessionAhead::open (property, exchange.readText(), answerWhenAllowed));
    else if (DiskLine::hasClient())
        joinDiskLine ({ answerWhenAllowed });
    else if (mustWaitForQuestions (header.code))
        answerWhenAllowed();
    else
        answerIt();
}

/** What else this program asks for comes after it. */
void PipeServerConnection::joinDiskLine (DiskLine::Request request)
{
    if (! DiskLine::join (std::move (request)))
        DiskLine::whenClientMayGoOn (hold());
}

void PipeServerConnection::takeNote()
{
    const auto textIn = [this] (size_t start, juce::uint32 length)
    { return juce::String::createStringFromData (getBuffer().begin() + start, static_cast<int> (length)); };
    auto note = PlugInNote::read (textIn (0, getHeader().payloadLength));
    note.session = textIn (getHeader().payloadLength, getHeader().extraLength);

    using Verb = PlugInNote::Verb;
    if (note.verb == Verb::speaks)
        mSpeaker = note;
    if (note.verb == Verb::speaks || note.verb == Verb::none)
        return;

    const auto hear = [self = juce::WeakReference<PipeServerConnection> (this), note]
    {
        TreeChanges::run (
            [=]
            {
                if (self != nullptr)
                    self->mServer.GetProjectMixes().hear (*self, note);
            });
    };
    const ZTSrv_Client::StRequest request (mClient);
    if (note.verb == Verb::lives && ! DiskLine::hasClient())
        hear();
    else
        joinDiskLine ({ hear, {}, {}, note.verb == Verb::takes });
}

void PipeServerConnection::tell (const PlugInNote& note)
{
    const auto text = note.toText();
    send (kPipeNotification, kPipePlugInNote, text.toRawUTF8(),
          static_cast<juce::uint32> (text.getNumBytesAsUTF8()), 0, 0, 0);
}

void PipeServerConnection::answer (const Header& header, Exchange exchange)
{
    const auto* command = std::find_if (std::begin (cCommands), std::end (cCommands),
                                        [&] (const Command& known) { return known.code == header.code; });

    // the client may leave while a session is loaded
    const juce::WeakReference<PipeServerConnection> self (this);
    const ZTSrv_Client::StRequest request (mClient);

    if (command == std::end (cCommands))
        exchange.status = cUnknownCode;
    else if (command->payloadLength >= 0
             && header.payloadLength != static_cast<juce::uint32> (command->payloadLength))
        exchange.status = cWrongSize;
    else
        (this->*command->run) (exchange);

    if (self == nullptr)
        return;

    const auto payloadLength = static_cast<juce::uint32> (exchange.payload.getSize());
    exchange.payload.append (exchange.extra.getData(), exchange.extra.getSize());
    send (kPipeResponse, static_cast<PipeMessageCode> (header.code), exchange.payload.getData(),
          payloadLength, static_cast<juce::uint32> (exchange.extra.getSize()), exchange.status,
          header.sequence);
}

//==================================================================================================================

void PipeServerConnection::findChild (Exchange& exchange)
{
    auto* parent = exchange.findObject (0);
    const auto type = exchange.read<DMixer::ObjectType> (8);
    auto* child = parent != nullptr && DMixer::IsObjectType (type)
                      ? parent->FindChild (type, exchange.read<juce::uint32> (4))
                      : nullptr;

    exchange.status = child != nullptr ? DMixer::kStatusOk : cNoSuchObject;

    if (child != nullptr)
        append (exchange.payload, child->GetObjectID());
}

void PipeServerConnection::countChildren (Exchange& exchange)
{
    auto* object = exchange.findObject (4);
    const auto type = exchange.read<DMixer::ObjectType> (0);
    exchange.status = object != nullptr ? DMixer::kStatusOk : cNoSuchObject;

    if (object != nullptr)
        append<juce::int32> (exchange.payload,
                             DMixer::IsObjectType (type) ? object->NumChildrenOfType (type) : 0);
}

void PipeServerConnection::getProperty (Exchange& exchange)
{
    auto* object = exchange.findObject (0);
    const auto property = exchange.read<DMixer::Property> (4);

    if (object == nullptr)
    {
        exchange.status = cNoSuchObject;
        return;
    }

    const StPropertyRead read (*object, property);
    exchange.status = read.getStatus();
    append (exchange.payload, property);
    append (exchange.payload, OutsideAccess::withoutAddresses (property, read.getValue()));

    PropertyType type = kPTInt;

    if (! read.succeeded() || GetPropertyType (property, &type) != 0
        || read.getValue().GetPointer() == nullptr)
        return;

    if (type == kPTList)
        exchange.extra = ConvertStringArrayToBlockOfMemory (
            *static_cast<juce::StringArray*> (read.getValue().GetPointer()));
    else if (type == kPTDictionary)
        exchange.extra = ConvertStringPairArrayToBlockOfMemory (
            *static_cast<juce::StringPairArray*> (read.getValue().GetPointer()));
}

void PipeServerConnection::setProperty (Exchange& exchange)
{
    auto* object = exchange.findObject (0);
    const auto property = exchange.read<DMixer::Property> (4);
    auto value = exchange.read<DMixer::PropValue> (8);
    PropertyType type = kPTInt;

    if (GetPropertyType (property, &type) == 0 && type == kPTString)
        value.SetString (exchange.readText());

    exchange.status =
        object == nullptr ? DMixer::kStatusNotFound : OutsideAccess::checkSet (*object, property);
    exchange.payload = exchange.request;

    if (exchange.status == DMixer::kStatusOk)
        exchange.status = object->Set (property, value);
}

void PipeServerConnection::describeProperty (Exchange& exchange)
{
    auto* object = exchange.findObject (0);

    if (object == nullptr)
    {
        exchange.status = cNoSuchObject;
        return;
    }

    juce::var information;
    DMixer::PropValue slot (information);
    exchange.status = object->GetInfo (exchange.read<DMixer::Property> (4), slot);

    // the value itself is left at zero: it held nothing but the address of the answer
    exchange.payload.setSize (sizeof (juce::uint32) + DMixer::PropValue::kSize, true);

    if (information.isObject())
    {
        const auto text = juce::JSON::toString (information, true);
        exchange.extra = { text.toRawUTF8(), text.getNumBytesAsUTF8() + 1 };
    }
}

//==================================================================================================================

void PipeServerConnection::addPropertyCallback (Exchange& exchange)
{
    const auto property = exchange.read<int> (4);

    // below, a negative one stands for the object itself
    addRegistration (exchange, property >= 0 ? property : DMixer::kPropertyCount);
}

void PipeServerConnection::addObjectCallback (Exchange& exchange) { addRegistration (exchange, -1); }

void PipeServerConnection::removePropertyCallback (Exchange& exchange)
{
    removeRegistration (exchange, exchange.read<int> (4), exchange.read<juce::uint64> (8));
}

void PipeServerConnection::removeObjectCallback (Exchange& exchange)
{
    removeRegistration (exchange, -1, exchange.read<juce::uint64> (4));
}

void PipeServerConnection::addRegistration (Exchange& exchange, int property)
{
    auto* object = exchange.findObject (0);

    if (object == nullptr)
    {
        exchange.status = cNoSuchObject;
        return;
    }

    std::unique_ptr<Registration> registration (
        new Registration{ this, exchange.read<juce::uint32> (0), property });
    const auto handle = ++sLastHandle;

    // An object takes its registrations with it, and no identifier comes twice.
    for (auto entry = mRegistrations.begin(); entry != mRegistrations.end();)
        entry = DMixer::FindObject (entry->second->objectID) != nullptr ? std::next (entry)
                                                                        : mRegistrations.erase (entry);

    if (MeterProperty::Find (static_cast<DMixer::Property> (property)).meter >= 0)
        registration->meters.emplace();

    exchange.status = property < 0
                          ? object->SetObjectChangeCallback (SendRemoteObjectChangeNotification,
                                                             registration.get(), registration->callbackID)
                          : object->SetPropertyChangeCallback (static_cast<DMixer::Property> (property),
                                                               SendRemotePropertyChangeNotification,
                                                               registration.get(), registration->callbackID);
    append (exchange.payload, handle);

    if (exchange.status == DMixer::kStatusOk)
        mRegistrations[handle] = std::move (registration);
}

void PipeServerConnection::removeRegistration (Exchange& exchange, int property, juce::uint64 handle)
{
    if (exchange.findObject (0) == nullptr)
    {
        exchange.status = cNoSuchObject;
        return;
    }

    exchange.payload.setSize (1, true);
    const auto found = mRegistrations.find (handle);

    if (found == mRegistrations.end() || found->second->property != property
        || found->second->objectID != exchange.read<juce::uint32> (0))
    {
        exchange.status = DMixer::kStatusNotFound;
        return;
    }

    exchange.status = unregister (*found->second);
    mRegistrations.erase (found);
}

DMixer::Status PipeServerConnection::unregister (const Registration& registration)
{
    auto* object = DMixer::FindObject (registration.objectID);

    if (object == nullptr)
        return DMixer::kStatusOk;

    return registration.property < 0
               ? object->RemoveObjectChangeCallback (registration.callbackID)
               : object->RemovePropertyChangeCallback (static_cast<DMixer::Property> (registration.property),
                                                       registration.callbackID);
}

DMixer::Status PipeServerConnection::SendRemotePropertyChangeNotification (DMixer::Property property,
                                                                           const DMixer::PropValue& value,
                                                                           void* context, DMixer::CMxObject*)
{
    const auto& registration = *static_cast<Registration*> (context);
    juce::MemoryBlock payload;
    append (payload, registration.objectID);
    append (payload, property);
    append (payload, OutsideAccess::withoutAddresses (property, value));

    const auto status =
        registration.connection->send (kPipeNotification, kPipePropertyChangeNotification, payload.getData(),
                                       static_cast<juce::uint32> (payload.getSize()), 0, 0, 0);
    return status == kPipeNotOpen ? DMixer::kStatusRemoveCallback : DMixer::kStatusOk;
}

DMixer::Status PipeServerConnection::SendRemoteObjectChangeNotification (
    DMixer::CMxObject*, DMixer::ObjectChangeCallbackReason reason, void* context)
{
    const auto& registration = *static_cast<Registration*> (context);
    juce::MemoryBlock payload;
    append (payload, registration.objectID);
    append (payload, reason);

    registration.connection->send (kPipeNotification, kPipeObjectChangeNotification, payload.getData(),
                                   static_cast<juce::uint32> (payload.getSize()), 0, 0, 0);
    return DMixer::kStatusOk;
}

//==================================================================================================================

void PipeServerConnection::loadSession (Exchange& exchange)
{
    const auto* text = exchange.request.end() - exchange.extraLength;
    const auto isText = juce::CharPointer_UTF8::isValidString (text, static_cast<int> (exchange.extraLength));
    auto& mixes = mServer.GetProjectMixes();
    const auto status =
        isText ? mixes.load (*this, exchange.speaker,
                             juce::String::fromUTF8 (text, static_cast<int> (exchange.extraLength)))
               : DMixer::kStatusBadXml;

    if (status != DMixer::kStatusOk)
        exchange.status = status;

    appendWords (exchange);
}

/** For the next state of the plug-in that speaks. */
void PipeServerConnection::appendWords (Exchange& exchange)
{
    if (exchange.speaker.verb == PlugInNote::Verb::none)
        return;

    const auto words = PlugInNote::toText (mServer.GetProjectMixes().getWords (exchange.speaker));
    exchange.payload = { words.toRawUTF8(), words.getNumBytesAsUTF8() };
}

void PipeServerConnection::saveSession (Exchange& exchange)
{
    const auto text = mServer.GetProjectMixes().save (*this, exchange.speaker);
    exchange.extra = { text.toRawUTF8(), text.getNumBytesAsUTF8() };

    if (text.isEmpty())
        exchange.status = DMixer::kStatusNotFound;

    appendWords (exchange);
}
