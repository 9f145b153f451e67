/*
 * Maps an object type to a newly constructed engine object, which the caller owns.
 */
#include "engine/root/MixerServerObjectFactory.h"

#include "engine/buses/CMxAuxBus.h"
#include "engine/buses/CMxOutput.h"
#include "engine/channels/CMxInput.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/plugins/CMxEffect.h"
#include "engine/root/CMxRoot.h"

using namespace DMixer;

// Types without a case yield null, so callers have to check the result. A new type that is to be
// restored from XML needs its own case here.
std::unique_ptr<CMxBase> MixerServerObjectFactory::CreateObject (ObjectType type)
{
    switch (type)
    {
        case kRoot:
            return std::make_unique<CMxRoot>();
        case kMixer:
            return std::make_unique<CMxMixer>();
        case kInput:
            return std::make_unique<CMxInput>();
        case kAuxBus:
            return std::make_unique<CMxAuxBus>();
        case kOutput:
            return std::make_unique<CMxOutput>();
        case kEffect:
            return std::make_unique<CMxEffect> (true);
        default:
            return nullptr;
    }
}
