// The settings store in one call.

#include "library/SettingsStore.h"
#include "library/ZTPrimitives.h"

#include <cstring>
#include <string>

namespace
{
enum Result : int
{
    kSuccess = 0,
    kFailure = 1,
    kEndOfItems = 4
};

// Callers name a type by its position here, so the order is part of the interface: index 1 is an
// integer, index 2 a string.
constexpr unsigned int gdwOsDataType[] = { kXRegNone, kXRegInteger, kXRegString, kXRegBytes };

bool isTypeIndex (int index) { return index >= 0 && index < int (std::size (gdwOsDataType)); }

/** An open key, closed at the end of the scope. The store is locked meanwhile. */
class Key
{
public:
    enum Mode
    {
        existing,
        createIfMissing
    };

    // With `existing` a missing path leaves isOpen false and creates nothing, which is why the
    // reading and deleting functions use it. Users of a Key must test isOpen before they touch the
    // handle.
    Key (const char* path, Mode mode)
    {
        constexpr unsigned int access = 3;
        const long result = mode == existing ? XRegOpenKeyEx (CURRENT_USER_Domain, path, 0, access, &handle)
                                             : XRegCreateKeyEx (CURRENT_USER_Domain, path, 0, "", 0, access,
                                                                nullptr, &handle, nullptr);
        isOpen = result == kXRegSuccess;
    }
    // The lock is a member and is released after this body has run, so the key is closed while the
    // store is still locked.
    ~Key()
    {
        if (isOpen)
            XRegCloseKey (handle);
    }
    Key (const Key&) = delete;
    Key& operator= (const Key&) = delete;

    // Declared first, so it is taken before the constructor body opens the key. It has to be
    // recursive, because OsDataLoadVal() holds it while it calls functions that make a Key of
    // their own.
    const std::unique_lock<std::recursive_mutex> lock = SettingsStore::Lock();
    long long handle = 0;
    bool isOpen = false;
};
} // namespace

int OsDataGetVal (const char* path, const char* name, unsigned int* value, int)
{
    const Key key (path, Key::existing);
    unsigned int stored = 0, type = 0, size = sizeof (stored);
    // A string of just four bytes is refused, while other types pass if they hold four bytes. The
    // caller's value stays untouched on failure.
    if (! key.isOpen || value == nullptr
        || XRegQueryValueEx (key.handle, name, nullptr, &type, &stored, &size) != kXRegSuccess
        || type == kXRegString || size != sizeof (stored))
        return kFailure;
    *value = stored;
    return kSuccess;
}

int OsDataSetVal (const char* path, const char* name, unsigned int value, int)
{
    const Key key (path, Key::createIfMissing);
    return key.isOpen
                   && XRegSetValueEx (key.handle, name, 0, kXRegInteger, &value, sizeof (value))
                          == kXRegSuccess
               ? kSuccess
               : kFailure;
}

int OsDataDelVal (const char* path, const char* name, int)
{
    const Key key (path, Key::existing);
    return key.isOpen && XRegDeleteValue (key.handle, name) == kXRegSuccess ? kSuccess : kFailure;
}

// Reads a value and stores the default when there is none to read. It reports success in every
// case: with a null `value` nothing is done, and if the store refuses the default, the caller
// still gets it.
int OsDataLoadVal (const char* path, const char* name, unsigned int* value, unsigned int defaultValue,
                   int unused)
{
    // Held over reading, writing and reading back, so that nobody else who takes this lock can set
    // the value in between.
    const auto lock = SettingsStore::Lock();
    if (value == nullptr || OsDataGetVal (path, name, value, unused) == kSuccess)
        return kSuccess;
    *value = defaultValue;
    // The second read gives the caller what the store really holds. If it fails, `value` keeps the
    // default from the line above.
    if (OsDataSetVal (path, name, defaultValue, unused) == kSuccess)
        OsDataGetVal (path, name, value, unused);
    return kSuccess;
}

// The type is compared only after the query, so after a failure the contents of `buffer` and
// `size` must not be relied on.
int OsDataGetBuf (const char* path, const char* name, int typeIndex, void* buffer, unsigned int* size, int)
{
    const Key key (path, Key::existing);
    unsigned int type = 0;
    return isTypeIndex (typeIndex) && key.isOpen
                   && XRegQueryValueEx (key.handle, name, nullptr, &type, buffer, size) == kXRegSuccess
                   && type == gdwOsDataType[typeIndex]
               ? kSuccess
               : kFailure;
}

int OsDataSetBuf (const char* path, const char* name, int typeIndex, const void* buffer, int length, int)
{
    if (! isTypeIndex (typeIndex) || length < 0)
        return kFailure;
    const unsigned int type = gdwOsDataType[typeIndex];
    // An integer with a length of 2 fails here, before the Key below could create the path for it.
    if (type == kXRegInteger && length < int (sizeof (uint32_t)))
        return kFailure;
    const Key key (path, Key::createIfMissing);

    // The text that a caller measures need not have its end.
    const std::string text (type == kXRegString && buffer != nullptr ? static_cast<const char*> (buffer) : "",
                            type == kXRegString && buffer != nullptr
                                ? ::strnlen (static_cast<const char*> (buffer), size_t (length))
                                : 0);
    const void* const data = type == kXRegString && buffer != nullptr ? text.c_str() : buffer;
    return key.isOpen && XRegSetValueEx (key.handle, name, 0, type, data, unsigned (length)) == kXRegSuccess
               ? kSuccess
               : kFailure;
}

// Takes the number of all values and subtracts those of another type: 5 values with 2 of another
// type give 3. A missing key is a failure, with the count at 0.
int OsDataGetItemCount (const char* path, int typeIndex, unsigned int* count, int)
{
    if (count == nullptr || ! isTypeIndex (typeIndex))
        return kFailure;
    *count = 0;
    const Key key (path, Key::existing);
    unsigned int numValues = 0;
    if (! key.isOpen
        || XRegQueryInfoKey (key.handle, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, &numValues,
                             nullptr, nullptr, nullptr, nullptr)
               != kXRegSuccess)
        return kFailure;

    *count = numValues;
    for (unsigned int index = 0; index < numValues; ++index)
    {
        // Only the type matters here, so the buffer is tiny. A longer name ends in kXRegMoreData,
        // which the test below accepts as an answer.
        char name[4];
        unsigned int nameSize = sizeof (name), type = 0;
        const long result =
            XRegEnumValue (key.handle, index, name, &nameSize, nullptr, &type, nullptr, nullptr);
        if ((result == kXRegSuccess || result == kXRegMoreData) && type != gdwOsDataType[typeIndex])
            --*count;
    }
    return kSuccess;
}

// Gives one value of the type for each call. `position` is an index into all values of the key,
// not only the matching ones, and the caller starts it at 0. With an integer at 0 and strings at 1
// and 2, the first scan for strings returns item 1 and leaves 2, the next returns item 2 and
// leaves 3, and the third returns kEndOfItems and sets it to 0 again.
int OsDataScanItems (const char* path, int typeIndex, int* position, char* name, int nameCapacity, void* data,
                     int dataCapacity, int* dataLength, int)
{
    const Key key (path, Key::existing);
    if (! key.isOpen || ! isTypeIndex (typeIndex) || position == nullptr || name == nullptr
        || nameCapacity <= 0 || dataCapacity < 0 || dataLength == nullptr)
        return kFailure;

    long result = kXRegSuccess;
    for (;;)
    {
        unsigned int nameSize = unsigned (nameCapacity), type = 0;
        const auto index = unsigned (*position);
        // The first look asks for the type without the data, so values of other types do not reach
        // the caller's data buffer.
        result = XRegEnumValue (key.handle, index, name, &nameSize, nullptr, &type, nullptr, nullptr);
        if (result != kXRegSuccess && result != kXRegMoreData)
            break;
        // Moved on before the type is tested, or `continue` would look at the same value forever.
        ++*position;
        if (type != gdwOsDataType[typeIndex])
            continue;

        unsigned int size = unsigned (dataCapacity);
        // The size goes in as the capacity and may come back as the length of the name, so it is
        // set again before the second call.
        nameSize = unsigned (nameCapacity);
        result = XRegEnumValue (key.handle, index, name, &nameSize, nullptr, &type, data, &size);
        // Data or a name too long for the buffers ends the scan as well: the result is kFailure
        // and the position goes back to 0.
        if (result != kXRegSuccess)
            break;
        *dataLength = int (size);
        return kSuccess;
    }
    *name = 0;
    *position = 0;
    *dataLength = 0;
    return result == kXRegNoMoreItems ? kEndOfItems : kFailure;
}

// ---- for the rest of the library ----

int ZT::OsDataGetVal (const char* path, const char* name, unsigned int* value, int unused)
{
    // The leading :: picks the global function; without it this one would call itself without end.
    return ::OsDataGetVal (path, name, value, unused);
}

int ZT::OsDataSetVal (const char* path, const char* name, unsigned int value, int unused)
{
    return ::OsDataSetVal (path, name, value, unused);
}

int ZT::OsDataLoadVal (const char* path, const char* name, unsigned int* value, unsigned int defaultValue,
                       int unused)
{
    return ::OsDataLoadVal (path, name, value, defaultValue, unused);
}
