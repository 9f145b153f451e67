#pragma once

#include "interface/ZTK2Status.h"

/** Names an interface in QueryInterface. */
using ZTK2Interface = uint32_t;

enum : ZTK2Interface
{
    kIZTK2Unknown = 0,
    kIZTK2Driver = 1,
    kIZTK2DriverCachedInfo = 9,
    kIZTK2MixerProgress = 15
};

/** The first three operations of every interface on the driver side. Objects are freed by their last Release.
*/
class IZTK2Unknown
{
public:
    /** Hands out another interface of the same object with a reference of its own, or null and a failure. */
    virtual ZTK2Status QueryInterface (ZTK2Interface id, void** object) = 0;
    virtual uint32_t AddRef() = 0;
    virtual uint32_t Release() = 0;

protected:
    ~IZTK2Unknown() = default;
};
