#pragma once

#include <string>

/** What the installed software says of itself: the file "ZT.xml", the user's own before the installed one. */
namespace VerInfo
{
/** Such as "9.13.1 release 20"; empty without a file. */
std::string getSoftwareVersion();

/** The same as servers want to hear it, such as "ZTK Software/9.13.1.20". It is kept from the first time it is
    found; empty without a file. */
const char* getUserAgent();

const char* getAppSupportDirPath();

/** The file of this name in the user's support folder, whatever the case of its letters; empty when there is none. */
std::string findSupportFile (const std::string& name);
} // namespace VerInfo
