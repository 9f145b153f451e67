#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

class CRegTree;

/** One key of a settings file: a name, values and further keys, in the order in which they were made.

    Types are those of the settings store: 1 a number, 2 a text with its NUL, 3 bytes. All answer 0 for success.
*/
class CTreeNode
{
public:
    CTreeNode (const std::string& name, CTreeNode* parent, CRegTree& tree);

    /** 1 for a value that is too long. Of a type that isn't known nothing is stored. */
    int SetValue (const char* name, unsigned int type, const void* data, unsigned int length);

    /** 1 when there is no such value, or no room for it. */
    int QueryValue (const char* name, unsigned int* type, void* data, unsigned int* length) const;

    /** A value that isn't there counts as deleted. */
    int DeleteValue (const char* name);

    /** Both answer CRegTree::noMoreItems past the last one. */
    int EnumKey (unsigned int index, char* name, unsigned int length) const;
    int EnumValue (unsigned int index, char* name, unsigned int nameLength, unsigned int* type, void* data,
                   unsigned int* length) const;

    unsigned int NumKeys() const { return (unsigned int) keys.size(); }
    unsigned int NumValues() const { return (unsigned int) values.size(); }

private:
    friend class CRegTree;

    struct Value
    {
        std::string name;
        unsigned int type;
        std::string bytes;
    };

    CTreeNode* FindKey (const std::string& wanted) const;
    const Value* FindValue (const char* wanted) const;
    static int Copy (const Value&, unsigned int* type, void* data, unsigned int* length);

    const std::string name;
    CTreeNode* const parent;
    CRegTree& tree;
    std::vector<std::unique_ptr<CTreeNode>> keys;
    std::vector<Value> values;

    // Where they are found by name. That of a key is in small letters.
    std::unordered_map<std::string, CTreeNode*> keysByName;
    std::unordered_map<std::string, size_t> valuesByName;
};

/** A settings file in the registry's text form, as a tree of keys. It is counted: Init() adds a reference, and
    the last Release() deletes it. */
class CRegTree
{
public:
    static constexpr unsigned int maxName = 1023, maxValue = 1024;
    static constexpr int noMoreItems = 100;
    static constexpr size_t maxFileSize = 1 << 20;

    CRegTree();

    /** Takes the path, and loads the file when asked to. The result is that of loading only when a tree to load
        into is given, which may be this one. */
    int Init (const char* path, bool load, CRegTree* target);
    int AddRef() { return ++references; }
    int Release();

    /** Keys are found whatever the case of their letters. Null for a path that is too long. */
    CTreeNode* CreateKey (const std::string& path);

    /** Null when there is no such key. */
    CTreeNode* OpenKey (const std::string& path) const;

    /** Reads this tree's file into a tree, this one when none is given. 1 when it is no settings file, or too large. */
    int LoadRegFile (CRegTree* target);

    /** Writes a key and all below it into the file, the whole tree when none is given. Without a change since the
        last time there is nothing to do. */
    int Flush (const CTreeNode* key);

    /** Frees a key with everything in it. */
    void DeleteNode (CTreeNode* key);

    /** A tree that is read-only never writes its file. */
    void SetReadOnly (bool shouldBe) { isReadOnly = shouldBe; }
    void NoteChange() { isDirty = true; }

private:
    ~CRegTree() = default;

    static std::string NodeInfo (const CTreeNode&, const std::string& path);

    CTreeNode root;
    std::string file;
    int references = 0;
    bool isInitialised = false, isDirty = false, isReadOnly = false;
};
