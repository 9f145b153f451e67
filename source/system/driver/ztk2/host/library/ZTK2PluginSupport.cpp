#include "library/ZTK2PluginSupport.h"

// NOT BUILT YET: there is no driver object and no settings store, so everything fails as it does without a
// driver.
void* OpenZTK2Driver2 (const char*, uint32_t, ZTK2Status* status, uint32_t)
{
    if (status != nullptr)
        *status = kZTK2ErrNoDriver;
    return nullptr;
}

void* OpenZTK2Driver (const char* clientName, uint32_t version)
{
    return OpenZTK2Driver2 (clientName, version, nullptr, 1);
}

const char* StaticStatusString (ZTK2Status) { return "Unrecognized status code"; }

int OsDataGetVal (const char*, const char*, unsigned int*, int) { return 1; }
int OsDataSetVal (const char*, const char*, unsigned int, int) { return 1; }
