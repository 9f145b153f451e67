#pragma once

#include "library/IZTK2Driver.h"

/** What libztk2-plugin-support.so exports: plain functions only. */

#define ZTK2_EXPORT __attribute__ ((visibility ("default")))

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

    // The shared settings store, for whole programs' worth of small settings. All answer 0 for success.
    ZTK2_EXPORT int OsDataGetVal (const char* path, const char* name, unsigned int* value, int unused);
    ZTK2_EXPORT int OsDataSetVal (const char* path, const char* name, unsigned int value, int unused);
}
