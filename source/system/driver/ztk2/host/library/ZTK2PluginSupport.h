#pragma once

#include "library/IZTK2Driver.h"
#include "library/ZTK2Export.h"
#include "library/ZTSettingsStore.h"

/** What libztk2-plugin-support.so offers to every program; plain functions only. */

class IZTK2ChainManager;
class IZTK2PlugIn;
struct ZTK2PluginAllocInfo;

/** Runs `task (argument)` on the thread that it stands for, soon and in order. Any thread may call it. */
using ZTK2Executor = void (*) (void (*task) (void*), void* argument, void* context);

extern "C"
{
    /** The process-wide driver object with a reference for the caller, or null and the reason in `status`,
        which may itself be null. Versions 1, 8 and 11 to 14 name the driver, 9 its cached information. Bit 0
        of `flags` refuses a driver of another version.
    */
    ZTK2_EXPORT void* OpenZTK2Driver2 (const char* clientName, uint32_t version, ZTK2Status* status,
                                       uint32_t flags);

    /** The same, with the version check and without telling the reason. */
    ZTK2_EXPORT void* OpenZTK2Driver (const char* clientName, uint32_t version);

    /** What a status means, for people. Never null. */
    ZTK2_EXPORT const char* StaticStatusString (ZTK2Status status);

    /** A DSP plug-in instance made from the record and those that follow it; without a record, one member of
        a chain, which the chain manager binds. Kinds 2, 3, 4 and 7 name IZTK2PlugIn. `status` may be null.
    */
    ZTK2_EXPORT IZTK2PlugIn* CreateZTK2PlugIn2 (uint32_t kind, const ZTK2PluginAllocInfo* record,
                                                ZTK2Status* status);
    ZTK2_EXPORT IZTK2PlugIn* CreateZTK2PlugIn (uint32_t kind, const ZTK2PluginAllocInfo* record);

    /** The process-wide chain manager with a reference for the caller. Versions 6 and 10 name it. */
    ZTK2_EXPORT IZTK2ChainManager* OpenZTK2ChainManager (const char* clientName, uint32_t version,
                                                         ZTK2Status* status);

    /** Driver events whose callback the calling thread registers from now on arrive through `executor`. Null,
        as at the start: on a thread of their own.
    */
    ZTK2_EXPORT void SetZTK2ThreadExecutor (ZTK2Executor executor, void* context);

    /** Between 1 and 0, what the calling thread sets in units' mixers waits and then leaves in one piece, at the
        latest before the thread's next other call. Each unit gets its settings in one moment.
    */
    ZTK2_EXPORT void GatherZTK2MixerSettings (uint32_t gather);
}
