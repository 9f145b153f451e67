#include "import/HReg.h"

CRegTree* g_pRegTree = nullptr;

namespace
{
std::string fullPath (long long root, const char* path)
{
    return std::string (root == 0 ? "HKEY_LOCAL_MACHINE" : "HKEY_CURRENT_USER") + "\\" + path;
}

CTreeNode* nodeOf (long long key) { return reinterpret_cast<CTreeNode*> (key); }

long answer (CTreeNode* node, long long* key)
{
    *key = reinterpret_cast<long long> (node);
    return node != nullptr ? 0 : -1;
}

/** -1 without a key, and for any failure. */
template <typename Action>
long onKey (long long key, Action&& action)
{
    return key != 0 && action (*nodeOf (key)) == 0 ? 0 : -1;
}
} // namespace

void SetHRegTree (CRegTree* tree) { g_pRegTree = tree; }

long HRegOpenKeyEx (long long root, const char* path, unsigned int, unsigned int, long long* key)
{
    return g_pRegTree == nullptr ? 1 : answer (g_pRegTree->OpenKey (fullPath (root, path)), key);
}

long HRegCreateKeyEx (long long root, const char* path, unsigned int, const char*, unsigned int, unsigned int,
                      const void*, long long* key, unsigned int*)
{
    return g_pRegTree == nullptr ? 1 : answer (g_pRegTree->CreateKey (fullPath (root, path)), key);
}

long HRegCreateKey (long long root, const char* path, long long* key)
{
    return HRegCreateKeyEx (root, path, 0, nullptr, 0, 0, nullptr, key, nullptr);
}

long HRegQueryValueEx (long long key, const char* name, unsigned int*, unsigned int* type, void* data,
                       unsigned int* length)
{
    return onKey (key, [&] (CTreeNode& node) { return node.QueryValue (name, type, data, length); });
}

long HRegSetValueEx (long long key, const char* name, unsigned int, unsigned int type, const void* data,
                     unsigned int length)
{
    return g_pRegTree == nullptr
               ? 1
               : onKey (key, [&] (CTreeNode& node) { return node.SetValue (name, type, data, length); });
}

long HRegDeleteValue (long long key, const char* name)
{
    if (g_pRegTree == nullptr)
        return 1;
    return name == nullptr || *name == 0
               ? -1
               : onKey (key, [&] (CTreeNode& node) { return node.DeleteValue (name); });
}

long HRegCloseKey (long long) { return g_pRegTree == nullptr ? 1 : g_pRegTree->Flush (nullptr); }

long HRegEnumValue (long long key, unsigned int index, char* name, unsigned int nameLength, unsigned int*,
                    unsigned int* type, void* data, unsigned int* length)
{
    return key == 0 ? -1 : nodeOf (key)->EnumValue (index, name, nameLength, type, data, length);
}

long HRegEnumKeyEx (long long key, unsigned int index, char* name, unsigned int length, unsigned int*, char*,
                    unsigned int*, unsigned int*, void*)
{
    return key == 0 ? -1 : nodeOf (key)->EnumKey (index, name, length);
}

long HRegQueryInfoKey (long long key, char*, unsigned int*, unsigned int*, unsigned int* numKeys,
                       unsigned int*, unsigned int*, unsigned int* numValues, unsigned int*, unsigned int*,
                       unsigned int*, void*)
{
    if (key == 0 || (numKeys == nullptr && numValues == nullptr))
        return -1;
    if (numKeys != nullptr)
        *numKeys = nodeOf (key)->NumKeys();
    if (numValues != nullptr)
        *numValues = nodeOf (key)->NumValues();
    return 0;
}
