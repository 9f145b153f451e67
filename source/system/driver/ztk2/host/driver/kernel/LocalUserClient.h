#pragma once

#include "driver/kernel/IOUserClient.h"

/** Opens a connection to a service of this process. Null when there is no such service, or it refuses. */
std::unique_ptr<ZTUserClient> OpenLocalUserClient (const std::string& serviceClass);
