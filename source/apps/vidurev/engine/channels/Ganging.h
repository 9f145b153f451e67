#pragma once

#include "engine/model/CMxBase.h"

/** Changes that reach all channels of a kind at once (kSetOthersToo): with kSetRelative, each by as much as the one that
    the user has moved. */
namespace Ganging
{
/** By how much that one has moved; 0 when all get the same value. */
inline float changeOf (float before, float after, unsigned flags)
{
    return (flags & DMixer::kSetRelative) != 0 ? after - before : 0.0f;
}

/** Sets another channel as the flags say. It doesn't hand the change on in its turn, and both are one step of undo. */
void follow (CMxBase& other, DMixer::Property, const DMixer::PropValue&, unsigned flags, float change);
} // namespace Ganging
