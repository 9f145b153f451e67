#pragma once

/** The product's version, such as "9.13.1". The build has it from the project's first lines. */
namespace ZTVersion
{
extern const char* const text;
}
