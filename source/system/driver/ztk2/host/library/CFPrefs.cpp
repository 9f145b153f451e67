// The settings store by paths.

#include "library/DebugOutput.h"
#include "library/SettingsStore.h"
#include "platform/ZTFolders.h"
#include "platform/ZTPreferences.h"
#include <algorithm>
#include <cstring>
#include <utility>

using Value = ZTPropertyValue;
using Kind = ZTPropertyValue::Kind;

namespace
{
bool s_checkPrefsWritabilityOnSet = false;

bool isPlain (const std::string& text)
{
    return std::all_of (text.begin(), text.end(), [] (char c) { return uint8_t (c) < 0x80; });
}

/** A place in the tree of one domain. */
class Place
{
public:
    Place (const char* path, const char* application, const char* user, const char* host)
        : isValid (path != nullptr && application != nullptr && user != nullptr && host != nullptr
                   && isPlain (path)),
          preferences (isValid ? application : "")
    {
        for (std::string rest = isValid ? path : ""; ! rest.empty();)
        {
            const size_t end = std::min (rest.find_first_of ("\\/"), rest.size());
            if (end > 0)
                parts.push_back (rest.substr (0, end));
            rest.erase (0, end + 1);
        }
        isValid = isValid && ! parts.empty();
    }

    /** False when there is no such dictionary. */
    bool read (Value& dictionary) const
    {
        return look (
            [&] (const Value& found)
            {
                // By way of a copy: it is a part of the tree.
                dictionary = Value (found);
            });
    }
    bool exists() const
    {
        return look ([] (const Value&) {});
    }

    template <class Edit>
    bool change (bool create, Edit edit) const
    {
        bool reached = false;
        const bool written = isValid
                             && preferences.change (
                                 [&] (Value& root)
                                 {
                                     bool created = false;
                                     Value* const found = descend (root, create ? &created : nullptr);
                                     reached = found != nullptr;
                                     return reached && edit (*found, created);
                                 });
        return written || (reached && ! s_checkPrefsWritabilityOnSet);
    }

private:
    /** False when there is no such dictionary. */
    template <class Seen>
    bool look (Seen seen) const
    {
        bool isThere = false;
        return isValid
               && preferences.look (
                   [&] (const Value& root)
                   {
                       const auto* const found = descend (const_cast<Value&> (root), nullptr);
                       isThere = found != nullptr;
                       if (isThere)
                           seen (*found);
                   })
               && isThere;
    }

    /** Makes missing dictionaries when `created` is given. */
    Value* descend (Value& root, bool* created) const
    {
        Value* place = &root;
        for (const std::string& part : parts)
        {
            Value* next = place->find (part);
            if (next != nullptr && ! next->isDictionary())
            {
                ZTK2DebugPrint ("%s key not a dictionary: %s\n", place == &root ? "base" : "node",
                                part.c_str());
                return nullptr;
            }
            if (next == nullptr)
            {
                if (created == nullptr)
                    return nullptr;
                *created = true;
                next = &place->set (part, {});
            }
            place = next;
        }
        return place;
    }

    bool isValid;
    const ZTPreferences preferences;
    std::vector<std::string> parts;
};

bool setValue (const char* name, const Value& value, const Place& place)
{
    if (name == nullptr || ! isPlain (name))
        return false;
    const auto lock = SettingsStore::Lock();
    return place.change (true,
                         [&] (Value& dictionary, bool)
                         {
                             dictionary.set (name, value);
                             return true;
                         });
}

bool getValue (const char* name, const Place& place, const char* path, Value& value)
{
    const auto lock = SettingsStore::Lock();
    Value dictionary;
    if (! place.read (dictionary))
    {
        ZTK2DebugPrint ("%s element not found at path %s\n", "<valueName>", path != nullptr ? path : "");
        return false;
    }
    const Value* const found = name != nullptr ? dictionary.find (name) : nullptr;
    if (found == nullptr)
        return false;
    value = *found;
    return true;
}
} // namespace

// ---- shared with the other families ----

std::unique_lock<std::recursive_mutex> SettingsStore::Lock()
{
    ZTFolders::answer(); // the first thread, which never waits for the disk, may want the lock meanwhile
    static auto* const s_CFPrefsCritSecMutex = new std::recursive_mutex;
    return std::unique_lock<std::recursive_mutex> (*s_CFPrefsCritSecMutex);
}

XRegType SettingsStore::TypeOf (const Value& value)
{
    switch (value.kind)
    {
        case Kind::integer:
            return kXRegInteger;
        case Kind::string:
            return kXRegString;
        case Kind::data:
            return kXRegBytes;
        default:
            return kXRegNone;
    }
}

bool SettingsStore::Read (const Value& value, XRegType type, void* buffer, long& size)
{
    if (type == kXRegNone || TypeOf (value) != type)
        return false;

    const size_t capacity = size > 0 ? size_t (size) : 0;
    if (type == kXRegString)
    {
        size = long (value.text.size()) + 1;
        if (buffer != nullptr && capacity > 0)
        {
            std::memset (buffer, 0, capacity);
            std::memcpy (buffer, value.text.data(), std::min (capacity - 1, value.text.size()));
        }
        return true;
    }

    const auto number = uint32_t (value.number);
    const void* const source = type == kXRegInteger ? static_cast<const void*> (&number) : value.text.data();
    const size_t length = type == kXRegInteger ? sizeof (number) : value.text.size();
    size = long (length);
    if (buffer == nullptr)
        return true;
    if (capacity < length)
        return false;
    std::memcpy (buffer, source, length);
    return true;
}

// ---- values ----

unsigned char CFPrefsGetInt (const char* name, unsigned int* value, long* size, const char* path,
                             const char* application, const char* user, const char* host)
{
    Value stored;
    if (! getValue (name, Place (path, application, user, host), path, stored)
        || stored.kind != Kind::integer)
        return 0;
    return CFPrefsGetIntValue (&stored, value, size);
}

unsigned char CFPrefsGetString (const char* name, char* buffer, long* size, const char* path,
                                const char* application, const char* user, const char* host)
{
    Value stored;
    if (! getValue (name, Place (path, application, user, host), path, stored))
        return 0;
    if (stored.kind == Kind::string)
        return CFPrefsGetCString (&stored, buffer, size);
    ZTK2DebugPrint ("CFPrefsGetString: %s not a string element\n", name);
    return 0;
}

unsigned char CFPrefsGetData (const char* name, void* buffer, long* size, const char* path,
                              const char* application, const char* user, const char* host)
{
    Value stored;
    if (! getValue (name, Place (path, application, user, host), path, stored) || size == nullptr)
        return 0;
    if (stored.kind != Kind::data)
    {
        ZTK2DebugPrint ("CFPrefsGetData: %s not a raw data object\n", name);
        return 0;
    }
    const long capacity = *size;
    const bool read = SettingsStore::Read (stored, kXRegBytes, buffer, *size);
    if (read && capacity >= *size)
        return 1;
    ZTK2DebugPrint ("CFPrefsGetData: %s bad length. maxLength: %ld was: %ld\n", name, capacity, *size);
    return 0;
}

unsigned char CFPrefsSetInt (const char* name, unsigned int value, const char* path, const char* application,
                             const char* user, const char* host)
{
    return setValue (name, Value::ofInteger (int32_t (value)), Place (path, application, user, host));
}

unsigned char CFPrefsSetString (const char* name, const char* text, const char* path, const char* application,
                                const char* user, const char* host)
{
    return text != nullptr && isPlain (text)
           && setValue (name, Value::ofString (text), Place (path, application, user, host));
}

unsigned char CFPrefsSetData (const char* name, const void* bytes, long length, const char* path,
                              const char* application, const char* user, const char* host)
{
    return length >= 0 && (bytes != nullptr || length == 0)
           && setValue (name, Value::ofData (bytes, size_t (length)), Place (path, application, user, host));
}

unsigned char CFPrefsDeleteValue (const char* name, const char* path, const char* application,
                                  const char* user, const char* host)
{
    const auto lock = SettingsStore::Lock();
    return name != nullptr
           && Place (path, application, user, host)
                  .change (false,
                           [name] (Value& dictionary, bool)
                           {
                               dictionary.remove (name);
                               return true;
                           });
}

unsigned char CFPrefsGetValueType (const char* name, const char* path, unsigned long* type,
                                   const char* application, const char* user, const char* host)
{
    Value stored;
    if (type == nullptr || ! getValue (name, Place (path, application, user, host), path, stored))
        return 0;
    *type = SettingsStore::TypeOf (stored);
    return 1;
}

// ---- dictionaries ----

unsigned char CFPrefsMakeDictionaryFromPath (const char* path, const char* application, const char* user,
                                             const char* host, unsigned char* created)
{
    const auto lock = SettingsStore::Lock();
    bool anythingNew = false;
    const Place place (path, application, user, host);
    const bool made = place.exists()
                      || place.change (true,
                                       [&anythingNew] (Value&, bool isNew)
                                       {
                                           anythingNew = isNew;
                                           return true;
                                       });
    if (created != nullptr)
        *created = anythingNew;
    if (! made)
        ZTK2DebugPrint ("CFPrefsMakeDictionaryPath: unable make dictionary path: %s\n",
                        path != nullptr ? path : "");
    return made;
}

unsigned char CFPrefsContainsDictionary (const char* path, const char* application, const char* user,
                                         const char* host)
{
    const auto lock = SettingsStore::Lock();
    return Place (path, application, user, host).exists();
}

unsigned char CFPrefsGetDictionaryRetained (const char* path, const char* application, const char* user,
                                            const char* host, CFPrefsRef* dictionary)
{
    const auto lock = SettingsStore::Lock();
    Value found;
    if (dictionary == nullptr || ! Place (path, application, user, host).read (found))
        return 0;
    *dictionary = new Value (std::move (found));
    return 1;
}

unsigned char CFPrefsGetDictCounts (CFPrefsRef dictionary, long* all, long* dictionaries, long* arrays,
                                    long* others)
{
    if (dictionary == nullptr)
        return 0;
    const auto count = [dictionary] (Kind kind)
    {
        return std::count_if (dictionary->entries.begin(), dictionary->entries.end(),
                              [kind] (const Value::Entry& entry) { return entry.value.kind == kind; });
    };
    const auto total = long (dictionary->entries.size());
    const long numDictionaries = count (Kind::dictionary), numArrays = count (Kind::array);
    if (all != nullptr)
        *all = total;
    if (dictionaries != nullptr)
        *dictionaries = numDictionaries;
    if (arrays != nullptr)
        *arrays = numArrays;
    if (others != nullptr)
        *others = total - numDictionaries - numArrays;
    return 1;
}

// ---- objects ----

void CFPrefsRelease (CFPrefsRef object) { delete object; }

unsigned char CFPrefsGetCString (CFPrefsRef string, char* buffer, long* size)
{
    return string != nullptr && size != nullptr && SettingsStore::Read (*string, kXRegString, buffer, *size);
}

unsigned char CFPrefsGetIntValue (CFPrefsRef number, unsigned int* value, long* size)
{
    if (number == nullptr || size == nullptr || number->kind != Kind::integer)
        return 0;
    if (SettingsStore::Read (*number, kXRegInteger, value, *size))
        return 1;
    ZTK2DebugPrint ("CFPrefsGetIntValue: buffer too small for value\n");
    return 0;
}

unsigned char CFPrefsGetDataBytes (CFPrefsRef data, void* buffer, long* size)
{
    if (data == nullptr || size == nullptr || data->kind != Kind::data)
        return 0;
    const size_t length = std::min (data->text.size(), size_t (std::max (*size, 0l)));
    if (buffer != nullptr)
        std::memcpy (buffer, data->text.data(), length);
    *size = long (data->text.size());
    return 1;
}

// ---- the top of a domain ----

CFPrefsRef CFPrefsCopyBaseProperty (const char* key, const char* application, const char* user,
                                    const char* host)
{
    const auto lock = SettingsStore::Lock();
    Value root;
    if (key == nullptr || application == nullptr || user == nullptr || host == nullptr
        || ! ZTPreferences (application).read (root))
        return nullptr;
    const Value* const found = root.find (key);
    return found != nullptr ? new Value (*found) : nullptr;
}

unsigned char CFPrefsCreateBaseDictionary (const char* key, CFPrefsRef* dictionary, const char* application,
                                           const char* user, const char* host)
{
    if (dictionary == nullptr)
        return 0;
    *dictionary = CFPrefsCopyBaseProperty (key, application, user, host);
    if (*dictionary == nullptr)
    {
        *dictionary = new Value;
        return 0;
    }
    if ((*dictionary)->isDictionary())
        return 1;
    CFPrefsRelease (std::exchange (*dictionary, nullptr));
    return 0;
}

unsigned char CFPrefsSetBaseProperty (const char* key, CFPrefsRef value, const char* application,
                                      const char* user, const char* host)
{
    const auto lock = SettingsStore::Lock();
    return key != nullptr && value != nullptr && application != nullptr && user != nullptr && host != nullptr
           && ZTPreferences (application)
                  .change (
                      [key, value] (Value& root)
                      {
                          root.set (key, *value);
                          return true;
                      });
}

void CFPrefsSetWritabilityCheck (unsigned char on)
{
    const auto lock = SettingsStore::Lock();
    s_checkPrefsWritabilityOnSet = on != 0;
}
