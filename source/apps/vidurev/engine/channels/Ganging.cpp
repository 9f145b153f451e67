/*
 * Hands a property change on to one other channel, recorded for undo before it is set.
 */
#include "engine/channels/Ganging.h"

#include "engine/model/StCaptureForUndo.h"

void Ganging::follow (CMxBase& other, DMixer::Property property, const DMixer::PropValue& value,
                      unsigned flags, float change)
{
    const auto& description = g_PropertyDescriptions[static_cast<size_t> (property)];
    auto own = value;
    // Only floats are shifted; other types take the value as it is. With a maximum of 12, a
    // follower at 10 moved by 5 ends at 12.
    if ((flags & DMixer::kSetRelative) != 0 && description.type == kPTFloat)
        own.SetFloat (
            juce::jlimit (description.minimum, description.maximum, other.GetFloat (property) + change));

    StCaptureForUndo::AddFollower (other, property, own);
    other.ActuallySetProperty (property, own, flags & DMixer::kSetDefault);
}
