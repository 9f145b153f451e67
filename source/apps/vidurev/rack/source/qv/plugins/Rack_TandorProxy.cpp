/*
 * Lets the mirror read and follow the preamp input that the mixer has, through a set of callbacks
 * with this object as their context. Initialize fills the stored values from the mixer's data and
 * then connects the plug-in. GetProperty reads only those stored values, so it may run on any
 * thread. A change of the input goes through Report, which renews the stored value and then calls
 * those registered for it.
 */
#include "plugins/Rack_TandorProxy.h"

#include "plugins/Rack_ProxyInstance.h"
#include "window/Rack_Application.h"

using namespace DMixer;

namespace
{
template <auto Member>
PropValue read (const MxClnt_TandorData& data)
{
    // The member's own type decides whether the value travels as a float or an int, so a table row
    // needs only the member.
    const auto value = (data.*Member).Get();
    if constexpr (std::is_same_v<std::decay_t<decltype (value)>, float>)
        return PropValue::FromFloat (value);
    else
        return PropValue::FromInt (value);
}

// A row's place is also its index in values and toReport, so the three must keep the same size.
constexpr struct
{
    Property property;
    PropValue (*read) (const MxClnt_TandorData&);
} served[] = {
    { kPropIOType, [] (const MxClnt_TandorData& data) { return PropValue::FromInt (data.GetIOType()); } },
    { kPropPad, read<&MxClnt_TandorData::pad> },
    { kPropHiZ, read<&MxClnt_TandorData::hiZ> },
    { kPropLowCut, read<&MxClnt_TandorData::lowCut> },
    { kPropPhaseInvert, read<&MxClnt_TandorData::phase> },
    { kPropGainTapered, read<&MxClnt_TandorData::gainTapered> },
    { kPropPreampOutputLevelTapered, read<&MxClnt_TandorData::preampOutputLevelTapered> },
    { kPropPreampCleanOutputLevelTapered, read<&MxClnt_TandorData::preampCleanOutputLevelTapered> },
    { kPropCustomIntegratedPreampPower, read<&MxClnt_TandorData::customIntegratedPreampPower> },
    { kPropPreampSelectedParam, read<&MxClnt_TandorData::preampSelectedParam> },
    { kPropLowNoisePreamps, read<&MxClnt_TandorData::lowNoisePreamps> },
};

/** The place in the table, or its size. */
size_t find (Property property)
{
    return (size_t) (std::find_if (std::begin (served), std::end (served),
                                   [=] (const auto& row) { return row.property == property; })
                     - served);
}

constexpr std::uint32_t interfaceVersion = 0x00010001;
} // namespace

Rack_TandorProxy::Rack_TandorProxy (Rack_ProxyInstance& i) : instance (i)
{
    // Checked in a member because numProperties is private. A new row in the table needs a larger
    // number there.
    static_assert (std::size (served) == numProperties);
}

Rack_TandorProxy::~Rack_TandorProxy() { cancelPendingUpdate(); }

void Rack_TandorProxy::Initialize()
{
    // Elsewhere data stays null and the plug-in gets no callbacks, so nothing can lead to Report.
    if (instance.GetArea() != kAreaPreamp)
        return;

    auto& application = instance.GetApplication();
    data = std::make_unique<MxClnt_TandorData> (application, application, instance.GetChannel());
    data->Initialize();
    data->AddListener (this);
    // Comes before the connection, so that a plug-in that reads at once finds the input's real
    // values.
    for (const auto& row : served)
        values[find (row.property)] = row.read (*data).GetInt();

    instance.GetMirror().ConnectPreamp ({ sizeof (PreampCallbacks), interfaceVersion, this, SetProperty,
                                          GetProperty, AddCallback, RemoveCallback });
}

//======================================================================================================================
int Rack_TandorProxy::SetProperty (void* context, Property property, PropValue&)
{
    // The value is dropped, as the input is only followed. The plug-in is still told kStatusOk,
    // except for kPropCustomIntegratedPreampPower or without a context.
    return context != nullptr && property != kPropCustomIntegratedPreampPower ? kStatusOk
                                                                              : kStatusMissingArgument;
}

int Rack_TandorProxy::GetProperty (void* context, Property property, PropValue& value)
{
    const auto place = find (property);
    // Cleared first, so that a failed call doesn't leave an old value behind.
    value = {};
    if (context == nullptr || place == numProperties)
        return kStatusMissingArgument;

    value.SetInt (static_cast<Rack_TandorProxy*> (context)->values[place]);
    return kStatusOk;
}

int Rack_TandorProxy::AddCallback (void* context, Property property, PreampCallbacks::Changed changed,
                                   void* refcon, std::uint64_t& id)
{
    // Counts across all instances and starts at 1, which leaves 0 free as the ID that
    // RemoveCallback refuses.
    static std::atomic<std::uint64_t> lastID{ 0 };
    const auto place = find (property);
    if (context == nullptr || changed == nullptr)
        return kStatusMissingArgument;

    // Given out even for a property that isn't served. No registration stands behind such an ID,
    // and removing it finds nothing.
    id = ++lastID;
    if (place == numProperties)
        return kStatusMissingArgument;

    auto& self = *static_cast<Rack_TandorProxy*> (context);
    {
        const juce::ScopedLock access (self.lock);
        self.registrations.push_back ({ property, id, changed, refcon });
    }
    // A new registration hears the present value without waiting for a change. On the message
    // thread that happens before this returns; from other threads it is left to handleAsyncUpdate.
    // Earlier registrations for the property hear it again too.
    if (juce::MessageManager::existsAndIsCurrentThread())
        self.Report (property);
    else
    {
        // Set before the trigger, so that the update can't run without seeing it.
        self.toReport[place] = true;
        self.triggerAsyncUpdate();
    }
    return kStatusOk;
}

int Rack_TandorProxy::RemoveCallback (void* context, Property property, std::uint64_t id)
{
    if (context == nullptr || id == 0)
        return kStatusMissingArgument;

    auto& self = *static_cast<Rack_TandorProxy*> (context);
    const juce::ScopedLock access (self.lock);
    auto& all = self.registrations;
    // Property and ID must both match. If none does, nothing is removed and the status is still
    // kStatusOk.
    all.erase (std::remove_if (all.begin(), all.end(),
                               [=] (const Registration& registration)
                               { return registration.property == property && registration.id == id; }),
               all.end());
    return kStatusOk;
}

//======================================================================================================================
std::vector<Rack_TandorProxy::Registration> Rack_TandorProxy::GetRegistrations (Property property) const
{
    const juce::ScopedLock access (lock);
    std::vector<Registration> found;
    std::copy_if (registrations.begin(), registrations.end(), std::back_inserter (found),
                  [=] (const Registration& registration) { return registration.property == property; });
    // A copy lets Report call the plug-in without the lock, so that a callback may add or remove
    // registrations.
    return found;
}

void Rack_TandorProxy::Report (Property property)
{
    // The property must be in the table, as there is no check here; the callers pass only those
    // that are.
    const auto place = find (property);
    const auto value = served[place].read (*data);
    // Stored before the calls, so that a plug-in that uses GetProperty in its callback reads the
    // new value.
    values[place] = value.GetInt();

    // While this lives, parameters that the mirror moves in response are noted as known but not
    // sent to the mixer.
    const auto reporting = instance.ReportFromMixer();
    for (const auto& registration : GetRegistrations (property))
    {
        // One that was called before may have removed it.
        const auto present = GetRegistrations (property);
        if (std::any_of (present.begin(), present.end(),
                         [&] (const Registration& other) { return other.id == registration.id; }))
            registration.changed (property, value, registration.refcon);
    }
}

void Rack_TandorProxy::handleAsyncUpdate()
{
    for (size_t i = 0; i < numProperties; ++i)
        if (toReport[i].exchange (false))
            Report (served[i].property);
}
