#include "platform/ZTVersion.h"

const char* const ZTVersion::text = ZT_VERSION;
