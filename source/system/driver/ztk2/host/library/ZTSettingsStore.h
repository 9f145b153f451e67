#pragma once

#include "library/ZTK2Export.h"

/** The small settings of the driver and its plug-ins: a tree of keys, each with values, in the preferences
    that all programs of this user share.

    A key is named by its path, with "\" or "/" between the parts. Names and texts are 7-bit ASCII. Every
    change is read, made and written while no other program can write, so that none is lost. Three families of
    functions reach the store, each built on the one before; all may be called from any thread.
*/

// ---- paths and preferences objects ----
//
// These answer 1 for success and 0 for failure. Sizes come in as the room in the buffer and go out as what the value
// needs. The domain is named by application, user and host; there is one store, that of this user on any host.

struct ZTPropertyValue;
using CFPrefsRef = ZTPropertyValue*;

constexpr const char* kCFPrefsSharedApplication = "com.zentra.audio.shared";
constexpr const char* kCFPrefsCurrentUser = "current user";
constexpr const char* kCFPrefsAnyHost = "any host";

ZTK2_EXPORT unsigned char CFPrefsGetInt (const char* name, unsigned int* value, long* size, const char* path,
                                         const char* application, const char* user, const char* host);
ZTK2_EXPORT unsigned char CFPrefsGetString (const char* name, char* buffer, long* size, const char* path,
                                            const char* application, const char* user, const char* host);
ZTK2_EXPORT unsigned char CFPrefsGetData (const char* name, void* buffer, long* size, const char* path,
                                          const char* application, const char* user, const char* host);
ZTK2_EXPORT unsigned char CFPrefsSetInt (const char* name, unsigned int value, const char* path,
                                         const char* application, const char* user, const char* host);
ZTK2_EXPORT unsigned char CFPrefsSetString (const char* name, const char* text, const char* path,
                                            const char* application, const char* user, const char* host);
ZTK2_EXPORT unsigned char CFPrefsSetData (const char* name, const void* bytes, long length, const char* path,
                                          const char* application, const char* user, const char* host);

/** Succeeds when the path exists, whether or not the value was there. */
ZTK2_EXPORT unsigned char CFPrefsDeleteValue (const char* name, const char* path, const char* application,
                                              const char* user, const char* host);

/** The kind is one of those of the next family, 0 for one that it does not know. */
ZTK2_EXPORT unsigned char CFPrefsGetValueType (const char* name, const char* path, unsigned long* type,
                                               const char* application, const char* user, const char* host);

/** Makes what is missing of the path; `created`, which may be null, says whether anything was. */
ZTK2_EXPORT unsigned char CFPrefsMakeDictionaryFromPath (const char* path, const char* application,
                                                         const char* user, const char* host,
                                                         unsigned char* created);
ZTK2_EXPORT unsigned char CFPrefsContainsDictionary (const char* path, const char* application,
                                                     const char* user, const char* host);

// Objects are copies that belong to the caller.
ZTK2_EXPORT void CFPrefsRelease (CFPrefsRef object);
ZTK2_EXPORT unsigned char CFPrefsGetDictionaryRetained (const char* path, const char* application,
                                                        const char* user, const char* host,
                                                        CFPrefsRef* dictionary);

/** Entries of a dictionary: all, dictionaries, arrays, the others. Each may be null. */
ZTK2_EXPORT unsigned char CFPrefsGetDictCounts (CFPrefsRef dictionary, long* all, long* dictionaries,
                                                long* arrays, long* others);
ZTK2_EXPORT unsigned char CFPrefsGetCString (CFPrefsRef string, char* buffer, long* size);
ZTK2_EXPORT unsigned char CFPrefsGetIntValue (CFPrefsRef number, unsigned int* value, long* size);
ZTK2_EXPORT unsigned char CFPrefsGetDataBytes (CFPrefsRef data, void* buffer, long* size);

/** 1 and the dictionary of that name; 0 and a new empty one when there is nothing of that name; else 0 and
    null.
*/
ZTK2_EXPORT unsigned char CFPrefsCreateBaseDictionary (const char* key, CFPrefsRef* dictionary,
                                                       const char* application, const char* user,
                                                       const char* host);
ZTK2_EXPORT CFPrefsRef CFPrefsCopyBaseProperty (const char* key, const char* application, const char* user,
                                                const char* host);
ZTK2_EXPORT unsigned char CFPrefsSetBaseProperty (const char* key, CFPrefsRef value, const char* application,
                                                  const char* user, const char* host);

/** While it is on, setting a value fails when it could not be written; off, as at the start, it does not
    tell.
*/
ZTK2_EXPORT void CFPrefsSetWritabilityCheck (unsigned char on);

// ---- key handles ----

enum XRegResult : long
{
    kXRegSuccess = 0,
    kXRegFailure = 1,
    kXRegNoMoreItems = 100,
    kXRegMoreData = 101 // the name or value was cut, or only measured
};

enum XRegType : unsigned int
{
    kXRegNone = 0,
    kXRegInteger = 1, // 32 bits
    kXRegString = 2,
    kXRegBytes = 3
};

enum XRegRoot : long long
{
    LOCAL_MACHINE_Domain = 0, // the same keys as the other
    CURRENT_USER_Domain = 1
};

/** Fails when the key does not exist. */
ZTK2_EXPORT long XRegOpenKeyEx (long long root, const char* path, unsigned int options, unsigned int access,
                                long long* key);

/** `disposition`, which may be null, becomes 1 when anything was made and 2 when the key was there. */
ZTK2_EXPORT long XRegCreateKeyEx (long long root, const char* path, unsigned int reserved,
                                  const char* className, unsigned int options, unsigned int access,
                                  const void* security, long long* key, unsigned int* disposition);
ZTK2_EXPORT long XRegCreateKey (long long root, const char* path, long long* key);
ZTK2_EXPORT long XRegSetValueEx (long long key, const char* name, unsigned int reserved, unsigned int type,
                                 const void* data, unsigned int size);
ZTK2_EXPORT long XRegQueryValueEx (long long key, const char* name, unsigned int* reserved,
                                   unsigned int* type, void* data, unsigned int* size);

/** Values count from 0 on; keys inside the key are not among them. */
ZTK2_EXPORT long XRegEnumValue (long long key, unsigned int index, char* name, unsigned int* nameSize,
                                unsigned int* reserved, unsigned int* type, void* data,
                                unsigned int* dataSize);

/** Fills in the number of keys and values; the rest is left alone. */
ZTK2_EXPORT long XRegQueryInfoKey (long long key, char* className, unsigned int* classSize,
                                   unsigned int* reserved, unsigned int* numKeys, unsigned int* maxKeyLength,
                                   unsigned int* maxClassLength, unsigned int* numValues,
                                   unsigned int* maxNameLength, unsigned int* maxValueLength,
                                   unsigned int* securitySize, void* lastWriteTime);
ZTK2_EXPORT long XRegDeleteValue (long long key, const char* name);
ZTK2_EXPORT long XRegCloseKey (long long key);
ZTK2_EXPORT void XRegSetWritabilityCheck (int on);

/** Stores what the calls inside of `changes` set with one write when it answers success, else nothing of it. They see each
    other's changes; other programs and threads wait. Answers what `changes` has answered, or a failure when the store
    can't take it. */
ZTK2_EXPORT long XRegChangeTogether (long (*changes) (void* context), void* context);

/** Has somebody else wait for the disk with what this thread changes from now on: the helper gets work that he carries out
    once, on any thread, and that answers 1 when the disk has taken the change, else 0. Null ends that. */
ZTK2_EXPORT void XRegSetDiskHelper (void (*helper) (int (*work) (void* context), void* context));

// ---- one call for everything ----
//
// All answer 0 for success and 1 for failure. The type index is 0 to 3, as above.

extern "C"
{
    /** Takes a number, or a block of four bytes. */
    ZTK2_EXPORT int OsDataGetVal (const char* path, const char* name, unsigned int* value, int unused);
    ZTK2_EXPORT int OsDataSetVal (const char* path, const char* name, unsigned int value, int unused);
    ZTK2_EXPORT int OsDataDelVal (const char* path, const char* name, int unused);

    /** Stores the default when there is no value yet. */
    ZTK2_EXPORT int OsDataLoadVal (const char* path, const char* name, unsigned int* value,
                                   unsigned int defaultValue, int unused);
    ZTK2_EXPORT int OsDataGetBuf (const char* path, const char* name, int typeIndex, void* buffer,
                                  unsigned int* size, int unused);
    ZTK2_EXPORT int OsDataSetBuf (const char* path, const char* name, int typeIndex, const void* buffer,
                                  int length, int unused);
    ZTK2_EXPORT int OsDataGetItemCount (const char* path, int typeIndex, unsigned int* count, int unused);

    /** The next value of that type from `position` on, which starts at 0; 4 at the end. */
    ZTK2_EXPORT int OsDataScanItems (const char* path, int typeIndex, int* position, char* name,
                                     int nameCapacity, void* data, int dataCapacity, int* dataLength,
                                     int unused);
}
