// The settings store by key handles.

#include "library/DebugOutput.h"
#include "library/SettingsStore.h"
#include "platform/ZTFileOps.h"
#include "platform/ZTPreferences.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <utility>

using Value = ZTPropertyValue;

namespace
{
/** An open key. It holds nothing but its path: every call looks at what is stored then. */
struct CFPrefKey
{
    const char* application;
    const char* user;
    const char* host;
    std::string path;

    static std::unique_ptr<CFPrefKey> CreateKey (long long root, const char* path)
    {
        if (root != CURRENT_USER_Domain && root != LOCAL_MACHINE_Domain)
            ZTK2DebugPrint ("CFPrefKey::CreateKey: unsupported root domain key: %lld\n", root);
        else if (*path == 0)
            ZTK2DebugPrint ("CFPrefKey::CreateKey: null or empty subKey parm\n");
        else
            return std::unique_ptr<CFPrefKey> (
                new CFPrefKey{ kCFPrefsSharedApplication, kCFPrefsCurrentUser, kCFPrefsAnyHost, path });
        return nullptr;
    }

    bool Read (Value& dictionary) const
    {
        CFPrefsRef copy = nullptr;
        if (CFPrefsGetDictionaryRetained (path.c_str(), application, user, host, &copy) == 0)
            return false;
        dictionary = std::move (*copy);
        CFPrefsRelease (copy);
        return true;
    }
};

/** Handles are numbers of open keys, so that a closed one is known as such. */
class OpenKeys
{
public:
    long long add (std::unique_ptr<CFPrefKey> key)
    {
        keys.emplace (++last, std::move (key));
        return last;
    }
    const CFPrefKey* find (long long handle) const
    {
        const auto found = keys.find (handle);
        return found != keys.end() ? found->second.get() : nullptr;
    }
    bool remove (long long handle) { return keys.erase (handle) > 0; }

private:
    std::unordered_map<long long, std::unique_ptr<CFPrefKey>> keys;
    long long last = 0;
};

/** Under the store's lock. */
OpenKeys& openKeys()
{
    static auto* const keys = new OpenKeys;
    return *keys;
}

long fail (const char* message)
{
    ZTK2DebugPrint ("%s\n", message);
    return kXRegFailure;
}

bool isValue (const Value::Entry& entry)
{
    return entry.value.kind != Value::Kind::dictionary && entry.value.kind != Value::Kind::array;
}
} // namespace

// ---- keys ----

long XRegOpenKeyEx (long long root, const char* path, unsigned int, unsigned int, long long* key)
{
    const auto lock = SettingsStore::Lock();
    if (path == nullptr || key == nullptr)
        return fail ("XRegOpenKeyEx: null input subKey");
    auto opened = CFPrefKey::CreateKey (root, path);
    if (opened == nullptr
        || CFPrefsContainsDictionary (path, opened->application, opened->user, opened->host) == 0)
        return kXRegFailure;
    *key = openKeys().add (std::move (opened));
    return kXRegSuccess;
}

long XRegCreateKeyEx (long long root, const char* path, unsigned int, const char*, unsigned int, unsigned int,
                      const void*, long long* key, unsigned int* disposition)
{
    const auto lock = SettingsStore::Lock();
    if (path == nullptr)
        return fail ("XRegCreateKeyEx: null input subKey");
    if (key == nullptr)
        return fail ("XRegCreateKeyEx: outKey null");
    auto made = CFPrefKey::CreateKey (root, path);
    unsigned char isNew = 0;
    if (made == nullptr
        || CFPrefsMakeDictionaryFromPath (path, made->application, made->user, made->host, &isNew) == 0)
        return kXRegFailure;
    *key = openKeys().add (std::move (made));
    if (disposition != nullptr)
        *disposition = isNew != 0 ? 1 : 2;
    return kXRegSuccess;
}

long XRegCreateKey (long long root, const char* path, long long* key)
{
    return XRegCreateKeyEx (root, path, 0, nullptr, 0, 0, nullptr, key, nullptr);
}

long XRegCloseKey (long long key)
{
    const auto lock = SettingsStore::Lock();
    return openKeys().remove (key) ? long (kXRegSuccess) : fail ("XRegCloseKey: null key passed");
}

long XRegQueryInfoKey (long long key, char*, unsigned int*, unsigned int*, unsigned int* numKeys,
                       unsigned int*, unsigned int*, unsigned int* numValues, unsigned int*, unsigned int*,
                       unsigned int*, void*)
{
    const auto lock = SettingsStore::Lock();
    const CFPrefKey* const open = openKeys().find (key);
    if (open == nullptr)
        return kXRegFailure;
    Value dictionary;
    if (! open->Read (dictionary))
    {
        ZTK2DebugPrint ("XRegQueryInfoKey: error accessing key at path %s\n", open->path.c_str());
        return kXRegFailure;
    }
    long dictionaries = 0, others = 0;
    CFPrefsGetDictCounts (&dictionary, nullptr, &dictionaries, nullptr, &others);
    if (numKeys != nullptr)
        *numKeys = unsigned (dictionaries);
    if (numValues != nullptr)
        *numValues = unsigned (others);
    return kXRegSuccess;
}

// ---- values ----

long XRegSetValueEx (long long key, const char* name, unsigned int, unsigned int type, const void* data,
                     unsigned int size)
{
    const auto lock = SettingsStore::Lock();
    const CFPrefKey* const open = openKeys().find (key);
    if (open == nullptr)
        return fail ("XRegSetValueEx: null key parm");
    if (name == nullptr)
        return fail ("XRegSetValueEx: inValueName null. setting key value not supported");
    if (data == nullptr)
        return fail ("XRegSetValueEx: null data pointer parm");

    const char* const path = open->path.c_str();
    bool isSet = false;
    if (type == kXRegInteger)
    {
        unsigned int number = 0;
        std::memcpy (&number, data, sizeof (number));
        isSet = CFPrefsSetInt (name, number, path, open->application, open->user, open->host) != 0;
    }
    else if (type == kXRegString)
        isSet = CFPrefsSetString (name, static_cast<const char*> (data), path, open->application, open->user,
                                  open->host)
                != 0;
    else if (type == kXRegBytes)
        isSet = CFPrefsSetData (name, data, size, path, open->application, open->user, open->host) != 0;
    else
    {
        ZTK2DebugPrint ("XRegSetValueEx: %s invalid data type: %u\n", name, type);
        return kXRegFailure;
    }
    if (! isSet)
        ZTK2DebugPrint ("XRegSetValueEx: %s ERROR in setting value\n", name);
    return isSet ? kXRegSuccess : kXRegFailure;
}

long XRegQueryValueEx (long long key, const char* name, unsigned int*, unsigned int* type, void* data,
                       unsigned int* size)
{
    const auto lock = SettingsStore::Lock();
    const CFPrefKey* const open = openKeys().find (key);
    if (open == nullptr)
        return fail ("XRegQueryValueEx: null key parm");
    if (name == nullptr)
        return fail ("XRegQueryValueEx: inValueName null. getting key value not supported");
    if (size == nullptr)
        return fail (data != nullptr ? "XRegQueryValueEx: null data and null length is an illegal parm combo"
                                     : "XRegQueryValueEx: null length not supported");

    Value dictionary;
    const Value* const value = open->Read (dictionary) ? dictionary.find (name) : nullptr;
    const XRegType kind = value != nullptr ? SettingsStore::TypeOf (*value) : kXRegNone;
    if (kind == kXRegNone)
    {
        if (value != nullptr)
            ZTK2DebugPrint ("GetRegTypeFromCFPrefsType: unsupported cfType: %lu\n",
                            (unsigned long) value->kind);
        return kXRegFailure;
    }

    long needed = *size;
    const bool isRead = SettingsStore::Read (*value, kind, data, needed);
    const unsigned int capacity = std::exchange (*size, unsigned (needed));
    if (type != nullptr)
        *type = kind;
    if (! isRead)
        return kXRegFailure;
    return capacity < *size ? kXRegMoreData : kXRegSuccess;
}

long XRegEnumValue (long long key, unsigned int index, char* name, unsigned int* nameSize, unsigned int*,
                    unsigned int* type, void* data, unsigned int* dataSize)
{
    const auto lock = SettingsStore::Lock();
    const CFPrefKey* const open = openKeys().find (key);
    if (open == nullptr)
        return fail ("XRegEnumValue: null key");
    if (name == nullptr)
        return fail ("XRegEnumValue: null valueName");
    if (nameSize == nullptr)
        return fail ("XRegEnumValue: null valueName length with non-null nameValue buffer");

    Value dictionary;
    if (! open->Read (dictionary))
    {
        ZTK2DebugPrint ("XRegEnumValue: error accessing key at path %s\n", open->path.c_str());
        return kXRegFailure;
    }
    const auto entry = std::find_if (dictionary.entries.begin(), dictionary.entries.end(),
                                     [&index] (const Value::Entry& candidate)
                                     { return isValue (candidate) && index-- == 0; });
    if (entry == dictionary.entries.end())
        return kXRegNoMoreItems;

    long needed = *nameSize;
    SettingsStore::Read (Value::ofString (entry->name), kXRegString, name, needed);
    bool isCut = *nameSize < needed;
    *nameSize = std::min (*nameSize, unsigned (needed));
    *nameSize -= *nameSize > 0 ? 1 : 0;

    const XRegType kind = SettingsStore::TypeOf (entry->value);
    if (type != nullptr)
        *type = kind;
    if (kind == kXRegNone)
    {
        ZTK2DebugPrint ("XRegEnumValue: unsupported data element type: %lu\n",
                        (unsigned long) entry->value.kind);
        return kXRegFailure;
    }

    if (dataSize != nullptr)
    {
        const long capacity = *dataSize;
        needed = capacity;
        if (kind == kXRegBytes)
            CFPrefsGetDataBytes (&entry->value, data, &needed);
        else if (! SettingsStore::Read (entry->value, kind, data, needed))
            return fail ("XRegEnumValue: conversion error on integer extraction");
        *dataSize = unsigned (needed);
        isCut = isCut || capacity < needed;
    }
    return isCut ? kXRegMoreData : kXRegSuccess;
}

long XRegDeleteValue (long long key, const char* name)
{
    const auto lock = SettingsStore::Lock();
    const CFPrefKey* const open = openKeys().find (key);
    if (open == nullptr)
        return fail ("XRegDeleteValue: null key");
    return name != nullptr
                   && CFPrefsDeleteValue (name, open->path.c_str(), open->application, open->user, open->host)
                          != 0
               ? kXRegSuccess
               : kXRegFailure;
}

long XRegChangeTogether (long (*changes) (void* context), void* context)
{
    const auto lock = SettingsStore::Lock();
    long result = kXRegFailure;
    const bool isStored = ZTPreferences (kCFPrefsSharedApplication)
                              .changeTogether (
                                  [&]
                                  {
                                      result = changes (context);
                                      return result == kXRegSuccess;
                                  });
    return isStored || result != kXRegSuccess ? result : long (kXRegFailure);
}

void XRegSetWritabilityCheck (int on) { CFPrefsSetWritabilityCheck ((unsigned char) on); }

void XRegSetDiskHelper (void (*helper) (int (*work) (void* context), void* context))
{
    using ZTFileOps::StDiskLater;
    static thread_local std::optional<StDiskLater> later;
    later.reset();
    if (helper != nullptr)
        later.emplace (
            [helper] (StDiskLater::Work work)
            {
                const auto carryOut = [] (void* context)
                {
                    const std::unique_ptr<StDiskLater::Work> own (static_cast<StDiskLater::Work*> (context));
                    return (*own)() ? 1 : 0;
                };
                helper (carryOut, new StDiskLater::Work (std::move (work)));
            });
}
