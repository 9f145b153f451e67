#pragma once

#include "engine/model/CMxBase.h"

/** Makes the objects that session XML names. */
class MixerServerObjectFactory
{
public:
    /** An empty object, or null for a type that is not restored from XML. */
    static std::unique_ptr<CMxBase> CreateObject (DMixer::ObjectType);
};
