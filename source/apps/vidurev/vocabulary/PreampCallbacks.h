#pragma once

#include "vocabulary/Vocabulary.h"

#include <cstdint>

class CMxInput;

/** The record with which a preamp plug-in reaches the properties of the input that it sits in.

    The layout is that of the plug-ins. The context is the input's object identifier, not its address: a
    plug-in lives on for a moment when its input is gone.
*/
struct PreampCallbacks
{
    using Changed = void (*) (DMixer::Property, const DMixer::PropValue&, void* refcon);

    std::uint32_t size;
    std::uint32_t version;
    void* context;
    int (*setProp) (void* context, DMixer::Property, DMixer::PropValue&);
    int (*getProp) (void* context, DMixer::Property, DMixer::PropValue&);
    int (*setPropChangedCallback) (void* context, DMixer::Property, Changed, void* refcon, std::uint64_t& id);
    int (*removePropChangedCallback) (void* context, DMixer::Property, std::uint64_t id);

    static PreampCallbacks For (const CMxInput&);
};

static_assert (sizeof (PreampCallbacks) == 48, "preamp plug-ins copy the record whole");
