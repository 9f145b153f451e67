#pragma once

#include <string>

/** The operating system with its version, as support wants to know it. */
namespace ZTSystemName
{
/** Such as "Debian GNU/Linux 12 (bookworm)". */
std::string get();
} // namespace ZTSystemName
