#pragma once

/** The part of the desktop's panel where programs show their icons. */
namespace ZTStatusArea
{
/** A number that is another one after the panel has started again; 0 when there is no such area. */
unsigned long find();
} // namespace ZTStatusArea
