#pragma once

#include "library/ZTSettingsStore.h"
#include "platform/ZTPropertyList.h"
#include <mutex>

/** What the function families of the settings store share. */
namespace SettingsStore
{
/** Held for the length of every call. Calls call each other. */
std::unique_lock<std::recursive_mutex> Lock();

/** The kind of a value as the families number it. */
XRegType TypeOf (const ZTPropertyValue& value);

/** Copies as much of the value as there is room for, and sets `size` to what it needs. False when the value
    is of another type or, for numbers and bytes, does not fit; a null buffer only measures.
*/
bool Read (const ZTPropertyValue& value, XRegType type, void* buffer, long& size);
} // namespace SettingsStore
