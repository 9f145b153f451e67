#pragma once

#include "import/CRegTree.h"

/** Calls on the settings file that is open, shaped like those on the settings store (XReg). All answer 0 for
    success. The root 0 is the local machine, any other the current user. Message thread only.
*/
extern CRegTree* g_pRegTree;

/** The tree that the calls work on; null for none. */
void SetHRegTree (CRegTree*);

/** 1 without a tree, -1 when the key is missing. */
long HRegOpenKeyEx (long long root, const char* path, unsigned int options, unsigned int access,
                    long long* key);

/** These make what is missing of the path. */
long HRegCreateKeyEx (long long root, const char* path, unsigned int reserved, const char* className,
                      unsigned int options, unsigned int access, const void* security, long long* key,
                      unsigned int* disposition);
long HRegCreateKey (long long root, const char* path, long long* key);

long HRegQueryValueEx (long long key, const char* name, unsigned int* reserved, unsigned int* type,
                       void* data, unsigned int* length);
long HRegSetValueEx (long long key, const char* name, unsigned int reserved, unsigned int type,
                     const void* data, unsigned int length);
long HRegDeleteValue (long long key, const char* name);

/** Writes the tree's file; the key needs no freeing. */
long HRegCloseKey (long long key);

/** CRegTree::noMoreItems past the last one. */
long HRegEnumValue (long long key, unsigned int index, char* name, unsigned int nameLength,
                    unsigned int* reserved, unsigned int* type, void* data, unsigned int* length);
long HRegEnumKeyEx (long long key, unsigned int index, char* name, unsigned int length,
                    unsigned int* reserved, char* className, unsigned int* classLength, unsigned int* count,
                    void* time);

/** Gives the numbers of keys and values; the rest is left alone. */
long HRegQueryInfoKey (long long key, char* className, unsigned int* classLength, unsigned int* reserved,
                       unsigned int* numKeys, unsigned int* longestKey, unsigned int* longestClass,
                       unsigned int* numValues, unsigned int* longestName, unsigned int* longestValue,
                       unsigned int* security, void* time);
