#include "shared/MixerBlockComponent.h"

#include "platform/app/ZTDialogs.h"
#include "shared/EditMode.h"

using namespace DMixer;

juce::UndoManager* MixerBlockComponent::s_undoManager = nullptr;
MixerBlockComponent* MixerBlockComponent::s_activeMixerComponent = nullptr;
Property MixerBlockComponent::s_activeProperty = kPropertyCount;
MixerBlockComponent::MixerSetPropertyUndoableAction* MixerBlockComponent::s_activeUndoEvent = nullptr;

namespace
{
// How a value of each kind is read and set, and what its undo step is called.

struct AnyKind
{
    using Value = PropValue;
    static constexpr const char* transaction = "Set property";
    static constexpr bool joinsSteps = true;
    static Status Set (CMxObject& o, Property p, const Value& v, unsigned flags)
    {
        return o.Set (p, v, flags);
    }
    static Value Get (CMxObject& o, Property p)
    {
        Value value;
        o.Get (p, value);
        return value;
    }
};

struct IntKind
{
    using Value = int;
    static constexpr const char* transaction = "Set int property";
    static constexpr bool joinsSteps = true;
    static Status Set (CMxObject& o, Property p, Value v, unsigned flags) { return o.SetInt (p, v, flags); }
    static Value Get (CMxObject& o, Property p) { return o.GetInt (p); }
};

struct BoolKind
{
    using Value = int;
    static constexpr const char* transaction = "Set bool property";
    static constexpr bool joinsSteps = false; // two clicks are two steps
    static Status Set (CMxObject& o, Property p, Value v, unsigned flags) { return o.SetBool (p, v, flags); }
    static Value Get (CMxObject& o, Property p) { return o.GetBool (p); }
};

struct FloatKind
{
    using Value = float;
    static constexpr const char* transaction = "Set float property";
    static constexpr bool joinsSteps = true;
    static Status Set (CMxObject& o, Property p, Value v, unsigned flags) { return o.SetFloat (p, v, flags); }
    static Value Get (CMxObject& o, Property p) { return o.GetFloat (p); }
};
} // namespace

//======================================================================================================================
class MixerBlockComponent::MixerSetPropertyUndoableAction : public juce::UndoableAction
{
public:
    MixerSetPropertyUndoableAction (MixerBlockComponent& c, Property p) : component (&c), property (p) {}
    ~MixerSetPropertyUndoableAction() override
    {
        if (s_activeUndoEvent == this)
            s_activeUndoEvent = nullptr;
    }

protected:
    /** The control may be gone by the time its step is undone. */
    juce::Component::SafePointer<MixerBlockComponent> component;
    const Property property;
};

template <typename Kind>
class MixerBlockComponent::SetAction : public MixerSetPropertyUndoableAction
{
public:
    SetAction (MixerBlockComponent& c, Property p, const typename Kind::Value& newValue,
               Status& statusToReport)
        : MixerSetPropertyUndoableAction (c, p), after (newValue),
          before (Kind::Get (*c.GetDefaultObject(), p)), status (&statusToReport)
    {
    }

    /** Another set of the same run: the step ends with this value now. */
    Status Continue (const typename Kind::Value& newValue)
    {
        after = newValue;
        return Apply (after);
    }

    bool perform() override
    {
        const auto result = Apply (after);
        if (status != nullptr)
            *std::exchange (status, nullptr) = result;
        return result == kStatusOk;
    }

    bool undo() override
    {
        s_activeMixerComponent = nullptr;
        return Apply (before) == kStatusOk;
    }

private:
    Status Apply (const typename Kind::Value& value)
    {
        return component != nullptr ? component->PlainSet<Kind> (property, value) : kStatusMissingArgument;
    }

    typename Kind::Value after;
    const typename Kind::Value before;
    Status* status; ///< where the first set reports to
};

//======================================================================================================================
MixerBlockComponent::MixerBlockComponent (CMxObject* object) { ConnectToMixer (object); }

MixerBlockComponent::~MixerBlockComponent()
{
    if (s_activeMixerComponent == this)
        s_activeMixerComponent = nullptr;
}

void MixerBlockComponent::ConnectToMixer (CMxObject* object) { SetDefaultObject (object); }

unsigned MixerBlockComponent::GetSetPropertyFlags()
{
    if (s_undoManager != nullptr && s_undoManager->isPerformingUndoRedo())
        return 0;
    const auto keys = juce::ModifierKeys::currentModifiers;
    const bool swapped = SetToDefaultUsesOptionKey();
    const bool toDefault = swapped ? keys.isAltDown() : keys.isCommandDown();
    const bool toAll = swapped ? keys.isCommandDown() : keys.isAltDown();
    return (toDefault ? kSetDefault : 0u) | (toAll ? kSetOthersToo : 0u)
           | (toAll && ! keys.isShiftDown() ? kSetRelative : 0u);
}

template <typename Kind>
Status MixerBlockComponent::PlainSet (Property property, const typename Kind::Value& value)
{
    auto* object = GetDefaultObject();
    return object != nullptr ? Kind::Set (*object, property, value, GetSetPropertyFlags())
                             : kStatusMissingArgument;
}

template <typename Kind>
Status MixerBlockComponent::SetByUser (Property property, const typename Kind::Value& value, bool undoable)
{
    if (! undoable || s_undoManager == nullptr || GetDefaultObject() == nullptr)
        return PlainSet<Kind> (property, value);

    if (Kind::joinsSteps && s_activeMixerComponent == this && s_activeProperty == property)
    {
        auto* step = dynamic_cast<SetAction<Kind>*> (s_activeUndoEvent);
        return step != nullptr ? step->Continue (value) : PlainSet<Kind> (property, value);
    }

    s_activeMixerComponent = this;
    s_activeProperty = property;
    s_undoManager->beginNewTransaction();
    Status status = kStatusOk;
    auto* step = new SetAction<Kind> (*this, property, value, status);
    s_activeUndoEvent = step;
    s_undoManager->perform (step, Kind::transaction);
    return status;
}

Status MixerBlockComponent::SetProperty (Property property, const PropValue& value, bool undoable)
{
    const auto type =
        IsProperty (property) ? g_PropertyDescriptions[static_cast<size_t> (property)].type : kPTPointer;
    const bool isPlainValue = type != kPTPointer && type != kPTList && type != kPTDictionary;
    return SetByUser<AnyKind> (property, value, undoable && isPlainValue);
}

Status MixerBlockComponent::SetIntProperty (Property property, int value, bool undoable)
{
    return SetByUser<IntKind> (property, value, undoable);
}

Status MixerBlockComponent::SetBoolProperty (Property property, int value, bool undoable)
{
    return SetByUser<BoolKind> (property, value, undoable);
}

Status MixerBlockComponent::SetFloatProperty (Property property, float value, bool undoable)
{
    return SetByUser<FloatKind> (property, value, undoable);
}

Status MixerBlockComponent::setProperty (Property property, const PropValue& value)
{
    return PlainSet<AnyKind> (property, value);
}

Status MixerBlockComponent::setIntProperty (Property property, int value)
{
    return PlainSet<IntKind> (property, value);
}
Status MixerBlockComponent::setBoolProperty (Property property, int value)
{
    return PlainSet<BoolKind> (property, value);
}
Status MixerBlockComponent::setFloatProperty (Property property, float value)
{
    return PlainSet<FloatKind> (property, value);
}

//======================================================================================================================
Status MixerBlockComponent::GetProperty (Property property, PropValue& value)
{
    auto* object = GetDefaultObject();
    return object != nullptr ? object->Get (property, value) : kStatusMissingArgument;
}

Status MixerBlockComponent::GetPropertyDefault (Property property, PropValue& value)
{
    auto* object = GetDefaultObject();
    return object != nullptr ? object->GetDefault (property, value) : kStatusMissingArgument;
}

int MixerBlockComponent::GetIntProperty (Property p)
{
    return GetDefaultObject() ? GetDefaultObject()->GetInt (p) : 0;
}
int MixerBlockComponent::GetBoolProperty (Property p)
{
    return GetDefaultObject() ? GetDefaultObject()->GetBool (p) : 0;
}
float MixerBlockComponent::GetFloatProperty (Property p)
{
    return GetDefaultObject() ? GetDefaultObject()->GetFloat (p) : 0;
}
int MixerBlockComponent::GetIntPropertyDefault (Property p)
{
    return GetDefaultObject() ? GetDefaultObject()->GetIntDefault (p) : 0;
}
int MixerBlockComponent::GetBoolPropertyDefault (Property p)
{
    return GetDefaultObject() ? GetDefaultObject()->GetBoolDefault (p) : 0;
}
float MixerBlockComponent::GetFloatPropertyDefault (Property p)
{
    return GetDefaultObject() ? GetDefaultObject()->GetFloatDefault (p) : 0;
}

void MixerBlockComponent::ShowUnimplementedPropertyAlert (Property property)
{
    ZTDialogs::tell ("Vidurev",
                     "This property is currently unimplemented (" + juce::String (property) + ").");
}
