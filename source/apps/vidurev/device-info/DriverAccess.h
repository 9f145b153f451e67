#pragma once

#include "library/IZTK2Driver.h"

/** Where the device services get the driver object from: the access library, or a stand-in that a test sets.
 */
namespace DriverAccess
{
using Opener = IZTK2Driver* (*) (const char* clientName, uint32_t version, ZTK2Status* status,
                                 uint32_t flags);

/** Answers a driver object with a reference for the caller, or null and the reason in `status`. */
IZTK2Driver* Open (const char* clientName, uint32_t version, ZTK2Status* status, uint32_t flags);

/** The name under which this program opens the driver, "Vidurev" unless it says another before the first use. The driver
    tells its own programs from hosts by it. */
const char* ClientName();
void SetClientName (const char*);

/** Null takes the access library again. */
void SetOpener (Opener);
} // namespace DriverAccess
