/*
 * Stands in for one object of the engine's tree and forwards property reads, writes and child
 * lookups to it by object ID through the pipe client. For callbacks it keeps its own lists, with
 * at most one engine registration per property however many listeners there are. Removing a
 * listener changes only the list; EndUnheardNotifications later gives up registrations that nobody
 * uses. DisableCallbacks, EnableCallbacks and ForgetRegistrations change registrations while the
 * listeners stay in place. Callbacks may remove themselves or delete the object, which callAll
 * allows for.
 */
#include "remote/CMxRemote.h"

#include "platform/app/ZTSafeParser.h"
#include "remote/DMixerRemote.h"
#include "remote/RemoteTree.h"

using namespace DMixer;

namespace DMixerRemote
{
namespace
{
/** No handle is used twice, so one that was kept too long means nothing. */
std::uint64_t nextHandle()
{
    // Counting starts at 1, so 0 is never handed out as a handle.
    static std::uint64_t last = 0;
    return ++last;
}

template <typename Callbacks>
Status eraseHandle (Callbacks& callbacks, std::uint64_t handle)
{
    const auto found = std::find_if (callbacks.begin(), callbacks.end(),
                                     [handle] (const auto& callback) { return callback.handle == handle; });
    if (found == callbacks.end())
        return kStatusMissingArgument;
    callbacks.erase (found);
    return kStatusOk;
}
} // namespace

// The body runs before the members are destroyed, so the listeners' list is still there to be
// walked.
CMxRemote::~CMxRemote() { CallObjectChangeCallbacks (kObjectRemoved); }

//======================================================================================================================
Status CMxRemote::Get (Property property, PropValue& value)
{
    if (auto* engine = RemoteTree::get().getClient())
        return engine->GetProperty (objectID, property, value);
    // Without a client the value is still set, to 0, so the getters below, which ignore the
    // status, have something defined to return.
    value.SetInt64 (0);
    return PipeClient::noAnswer;
}

Status CMxRemote::GetWithParameters (Property, ZTSrv_Parameters&, PropValue&)
{
    return kStatusUnknownProperty;
}
Status CMxRemote::GetAsVar (Property, ZTSrv_Parameters&, juce::var&) { return kStatusUnknownProperty; }
Status CMxRemote::GetDefault (Property, PropValue&) { return kStatusUnknownProperty; }

Status CMxRemote::Set (Property property, const PropValue& value, unsigned)
{
    auto* engine = RemoteTree::get().getClient();
    const auto status =
        engine != nullptr ? engine->SetProperty (objectID, property, value) : PipeClient::noAnswer;
    PropValue kept = value;
    // Listeners hear the new value if the engine took it. If it refused but still answers, they
    // hear the value it kept, so a control that ran ahead goes back. If it does not answer at all,
    // they hear nothing.
    if (status == kStatusOk || Get (property, kept) == kStatusOk)
        CallPropertyChangeCallbacks (property, kept);
    // The status is that of the write, even when the read after it succeeded. It is a local, so it
    // can be returned even if a callback has deleted this object.
    return status;
}

Status CMxRemote::GetInfo (Property property, PropValue& value)
{
    auto* engine = RemoteTree::get().getClient();
    // A value without an info slot is turned away with the same status as a missing link, since
    // there is nowhere to put the answer.
    if (engine == nullptr || value.GetInfoSlot() == nullptr)
        return PipeClient::noAnswer;
    juce::String text;
    const auto status = engine->GetPropertyInfo (objectID, property, text);
    *value.GetInfoSlot() = ZTSafeParser::parseJson (text);
    return status;
}

int CMxRemote::GetInt (Property property)
{
    PropValue value;
    Get (property, value);
    return value.GetInt();
}

int CMxRemote::GetBool (Property property) { return GetInt (property); }

float CMxRemote::GetFloat (Property property)
{
    PropValue value;
    Get (property, value);
    return value.GetFloat();
}

std::uint64_t CMxRemote::GetInt64 (Property property)
{
    PropValue value;
    Get (property, value);
    return value.GetInt64();
}

Status CMxRemote::SetInt (Property p, int v, unsigned flags)
{
    return Set (p, PropValue::FromInt (v), flags);
}
Status CMxRemote::SetBool (Property p, int v, unsigned flags)
{
    // A bool travels as an int, and GetBool reads it back the same way.
    return Set (p, PropValue::FromInt (v), flags);
}
Status CMxRemote::SetFloat (Property p, float v, unsigned flags)
{
    return Set (p, PropValue::FromFloat (v), flags);
}
Status CMxRemote::SetInt64 (Property p, std::uint64_t v, unsigned flags)
{
    return Set (p, PropValue::FromInt64 (v), flags);
}
Status CMxRemote::SetString (Property, const juce::String&, unsigned) { return kStatusWrongType; }

Status CMxRemote::ExecuteCommand (const juce::String&, juce::var&, juce::var&) { return kStatusNotSupported; }

CMxObject* CMxRemote::FindChild (ObjectType type, unsigned index)
{
    auto* engine = RemoteTree::get().getClient();
    // The engine answers with an ID, which FindObject turns into the object on this side.
    return engine != nullptr ? FindObject (engine->FindChild (objectID, index, type)) : nullptr;
}

int CMxRemote::NumChildrenOfType (ObjectType type)
{
    auto* engine = RemoteTree::get().getClient();
    return engine != nullptr ? engine->NumChildrenOfType (objectID, type) : 0;
}

//======================================================================================================================
Status CMxRemote::registerProperty (Property property, Watch<PropertyChangeCallback>& watch)
{
    auto* engine = RemoteTree::get().getClient();
    // A number other than 0 means that the engine already reports this property, so further
    // listeners cost no call.
    if (watch.registration != 0)
        return kStatusOk;
    return engine != nullptr ? engine->SetPropertyChangeCallback (objectID, property, watch.registration)
                             : PipeClient::noAnswer;
}

/** While the engine rebuilds its tree it answers nobody, and most objects take their registrations with them. */
Status CMxRemote::unregisterProperty (Property property, Watch<PropertyChangeCallback>& watch)
{
    auto* engine = RemoteTree::get().getClient();
    // When the engine cannot be asked, the number stays as it is; ForgetRegistrations is what
    // clears it then.
    if (watch.registration == 0 || engine == nullptr || ! RemoteTree::get().isEngineReady())
        return kStatusOk;
    // The number is cleared along with the request, whatever the engine answers, so a later
    // registerProperty asks again.
    return engine->RemovePropertyChangeCallback (objectID, property, std::exchange (watch.registration, 0));
}

Status CMxRemote::SetPropertyChangeCallback (Property property, PropertyChangeCallback callback,
                                             void* context, std::uint64_t& handle)
{
    if (callback == nullptr)
        return kStatusMissingArgument;
    if (! IsProperty (property))
        return kStatusUnknownProperty;
    auto& watch = propertyWatches[property];
    handle = nextHandle();
    // The callback is stored before the engine is asked. Even if this returns noAnswer, the handle
    // is valid and EnableCallbacks can register the property later.
    watch.callbacks.push_back ({ handle, callback, context });
    return registerProperty (property, watch);
}

Status CMxRemote::RemovePropertyChangeCallback (Property property, std::uint64_t handle)
{
    const auto found = propertyWatches.find (property);
    // The engine's registration stays even when the list becomes empty, so a new listener can use
    // it again until EndUnheardNotifications runs.
    if (found == propertyWatches.end() || eraseHandle (found->second.callbacks, handle) != kStatusOk)
        return kStatusMissingArgument;
    return kStatusOk;
}

Status CMxRemote::SetObjectChangeCallback (ObjectChangeCallback callback, void* context,
                                           std::uint64_t& handle)
{
    if (callback == nullptr)
        return kStatusMissingArgument;
    handle = nextHandle();
    objectWatch.callbacks.push_back ({ handle, callback, context });
    // Only a missing registration leads to a request, and its result does not affect the returned
    // status: the callback is stored either way.
    if (auto* engine = RemoteTree::get().getClient(); engine != nullptr && objectWatch.registration == 0)
        engine->SetObjectChangeCallback (objectID, objectWatch.registration);
    return kStatusOk;
}

Status CMxRemote::RemoveObjectChangeCallback (std::uint64_t handle)
{
    return eraseHandle (objectWatch.callbacks, handle);
}

void CMxRemote::EndUnheardNotifications()
{
    // Emptied watches stay in the map with registration 0, so nothing is erased during the loop.
    for (auto& [property, watch] : propertyWatches)
        if (watch.callbacks.empty())
            unregisterProperty (property, watch);
    auto* engine = RemoteTree::get().getClient();
    if (objectWatch.callbacks.empty() && objectWatch.registration != 0 && engine != nullptr
        && RemoteTree::get().isEngineReady())
        engine->RemoveObjectChangeCallback (objectID, std::exchange (objectWatch.registration, 0));
}

void CMxRemote::DisableCallbacks()
{
    // The lists of callbacks are untouched, which is what lets EnableCallbacks restore the
    // registrations. The object's own registration is not part of this pair.
    for (auto& [property, watch] : propertyWatches)
        unregisterProperty (property, watch);
}

void CMxRemote::EnableCallbacks()
{
    for (auto& [property, watch] : propertyWatches)
        if (! watch.callbacks.empty())
            registerProperty (property, watch);
}

// Clears the numbers without telling the engine. Afterwards EnableCallbacks registers the
// properties that have listeners again, which it would skip while an old number stood there.
void CMxRemote::ForgetRegistrations()
{
    for (auto& entry : propertyWatches)
        entry.second.registration = 0;
    objectWatch.registration = 0;
}

//======================================================================================================================
template <typename Function, typename Call>
void CMxRemote::callAll (Watch<Function>& watch, Call&& call)
{
    const juce::WeakReference<CMxRemote> self (this);
    // Goes from the newest to the oldest, with the index cut to the current size after each call.
    // With three callbacks, if the last one removes itself and its neighbour, next goes from 2 to
    // 1 and the first is still called. Callbacks added meanwhile land behind the index and wait
    // for the next change.
    for (auto next = watch.callbacks.size(); next > 0; next = juce::jmin (next, watch.callbacks.size()))
    {
        // A copy, because the call may change the vector and leave a reference dangling.
        const auto callback = watch.callbacks[--next];
        call (callback);
        // The watch is a member of this object, so once the object is deleted, even the loop's own
        // step must not touch it.
        if (self == nullptr)
            return;
    }
}

void CMxRemote::CallPropertyChangeCallbacks (Property property, const PropValue& value)
{
    // find rather than the index operator, so a property that nobody watches does not get an
    // entry.
    if (const auto found = propertyWatches.find (property); found != propertyWatches.end())
        callAll (found->second,
                 [&] (const auto& callback) { callback.function (property, value, callback.context, this); });
}

void CMxRemote::CallObjectChangeCallbacks (ObjectChangeCallbackReason reason)
{
    callAll (objectWatch, [&] (const auto& callback) { callback.function (this, reason, callback.context); });
}
} // namespace DMixerRemote
