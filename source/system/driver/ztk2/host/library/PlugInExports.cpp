#include "library/ZTK2PluginSupport.h"

// NOT BUILT YET
IZTK2PlugIn* CreateZTK2PlugIn2 (uint32_t, const ZTK2PluginAllocInfo*, ZTK2Status* status)
{
    if (status != nullptr)
        *status = kZTK2ErrNotImplemented;
    return nullptr;
}

IZTK2PlugIn* CreateZTK2PlugIn (uint32_t kind, const ZTK2PluginAllocInfo* record)
{
    return CreateZTK2PlugIn2 (kind, record, nullptr);
}

IZTK2ChainManager* OpenZTK2ChainManager (const char*, uint32_t, ZTK2Status* status)
{
    if (status != nullptr)
        *status = kZTK2ErrNotImplemented;
    return nullptr;
}
