#include "vocabulary/PreampCallbacks.h"

#include "engine/channels/CMxInput.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/root/DMixer.h"

using namespace DMixer;

namespace
{
constexpr std::uint32_t kVersion = 0x00010001;

/** The input with that identifier, as long as it is part of a mixer. */
CMxInput* findInput (void* context)
{
    auto* input = dynamic_cast<CMxInput*> (
        FindObject (static_cast<std::uint32_t> (reinterpret_cast<std::uintptr_t> (context))));
    return input != nullptr && input->ParentOfType (kMixer) != nullptr ? input : nullptr;
}

/** What the plug-in reports of its own controls goes out even when it reports the same again. */
unsigned flagsFor (Property property)
{
    switch (property)
    {
        case kPropGainTapered:
        case kPropPreampOutputLevelTapered:
        case kPropPreampCleanOutputLevelTapered:
        case kPropPreampInputPGAGain:
        case kPropPreampInputMeterOffset:
        case kPropPreampGainDisplay:
        case kPropPreampOutputLevelDisplay:
        case kPropPreampCleanOutputLevelDisplay:
        case kPropPreampInputKnobSteps:
            return kSetUnchanged;
        default:
            return 0;
    }
}

int _inputSetProp (void* context, Property property, PropValue& value)
{
    auto* input = findInput (context);
    if (input == nullptr)
        return kStatusMissingArgument;
    if (property != kPropCustomIntegratedPreampPower)
        return input->Set (property, value, flagsFor (property));
    input->DeferredPreampPowerChange (value.GetBool());
    return kStatusOk;
}

int _inputGetProp (void* context, Property property, PropValue& value)
{
    auto* input = findInput (context);
    return input != nullptr ? input->Get (property, value) : kStatusMissingArgument;
}

int _inputSetPropChangedCallback (void* context, Property property, PreampCallbacks::Changed changed,
                                  void* refcon, std::uint64_t& id)
{
    auto* input = findInput (context);
    return input != nullptr ? input->AddPreampListener (property, changed, refcon, id)
                            : kStatusMissingArgument;
}

int _inputRemovePropChangedCallback (void* context, Property property, std::uint64_t id)
{
    auto* input = findInput (context);
    return input != nullptr && id != 0 ? input->RemovePreampListener (property, id) : kStatusMissingArgument;
}
} // namespace

PreampCallbacks PreampCallbacks::For (const CMxInput& input)
{
    return { sizeof (PreampCallbacks),
             kVersion,
             reinterpret_cast<void*> (static_cast<std::uintptr_t> (input.GetObjectID())),
             _inputSetProp,
             _inputGetProp,
             _inputSetPropChangedCallback,
             _inputRemovePropChangedCallback };
}
