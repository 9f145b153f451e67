/*
 * Holds a tree of keys and values like the Windows registry and reads and writes it as REGEDIT4
 * text. Init loads the file: each line goes through the lexer, and its tokens create keys and set
 * values at once. Flush writes the text back, but only after a change. Keys and values stand in
 * lists, which give the order for counting through and for the file, with maps beside them for
 * finding names; each change must keep both in step. The tree counts its users and deletes itself
 * with the last Release.
 */
#include "import/CRegTree.h"

#include "import/RegLexer.h"
#include "platform/ZTFileOps.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <sstream>

namespace
{
constexpr auto header = "REGEDIT4";
constexpr unsigned int integerType = 1, stringType = 2, bytesType = 3;

/** A line with any of the three line ends, or none at the file's end. What a line has beyond any value is dropped. */
bool readLine (std::istream& in, std::string& line)
{
    constexpr size_t longest = 64 << 10;
    line.clear();
    // An int, so that the end of the file differs from a byte of 255.
    int c = in.get();
    if (c == EOF)
        return false;
    // Characters beyond the limit are still read, only not kept, so the next call starts at the
    // next line.
    for (; c != EOF && c != '\n' && c != '\r'; c = in.get())
        if (line.size() < longest)
            line += (char) c;
    if (c == '\r' && in.peek() == '\n')
        in.get();
    line = line.c_str(); // a NUL ends the text
    return true;
}

/** Stops at the first character that is no hex digit. */
uint32_t hexNumber (const std::string& text)
{
    uint32_t number = 0;
    for (const char c : text)
    {
        // Setting this bit turns 'A' to 'F' into small letters. Decimal digits are tested on c
        // itself, since the bit would also turn some control characters into digits.
        const char lower = (char) (c | 0x20);
        const int digit = c >= '0' && c <= '9'           ? c - '0'
                          : lower >= 'a' && lower <= 'f' ? lower - 'a' + 10
                                                         : -1;
        if (digit < 0)
            break;
        // "1F" gives 1, then 1 * 16 + 15 = 31. With more than eight digits the first ones are
        // pushed out.
        number = number << 4 | (uint32_t) digit;
    }
    return number;
}

/** Each two characters are a byte; one that is left over is dropped. */
std::string bytesOf (std::string text)
{
    const auto isNoDigit = [] (char c) { return c == ',' || c == '\r' || c == '\n'; };
    text.erase (std::remove_if (text.begin(), text.end(), isNoDigit), text.end());

    std::string bytes;
    // "0a,ff,1" has become "0aff1" by now, which gives the bytes 10 and 255; the last 1 has no
    // partner.
    for (size_t i = 0; i + 1 < text.size(); i += 2)
        bytes += (char) hexNumber (text.substr (i, 2));
    return bytes;
}

// Changes only the letters A to Z, so key names that differ in other letters' case stay different.
std::string inSmallLetters (std::string text)
{
    for (auto& c : text)
        c = c >= 'A' && c <= 'Z' ? (char) (c | 0x20) : c;
    return text;
}

void copyText (const std::string& text, char* out, unsigned int length)
{
    // copy() returns how many characters it wrote, and the NUL goes behind them. With a length of
    // 4, "ABCDEF" arrives as "ABC".
    if (out != nullptr && length > 0)
        out[text.copy (out, length - 1)] = 0;
}

std::string integerText (const std::string& bytes)
{
    uint32_t number;
    // Needs four bytes, which SetValue ensures for each integer. They are copied because the
    // text's memory needn't be aligned for a number.
    std::memcpy (&number, bytes.data(), sizeof (number));
    char text[16];
    std::snprintf (text, sizeof (text), "dword:%08x", number);
    return text;
}

/** Long values go on in further lines, which begin with two blanks. */
std::string bytesText (const std::string& bytes, size_t lineLength)
{
    constexpr size_t fullLine = 77;
    std::string text = "hex:";
    lineLength += text.size();
    for (size_t i = 0; i < bytes.size(); ++i)
    {
        const bool isLast = i + 1 == bytes.size();
        // The last byte has no comma and may start one column later. After "Data"=hex: with 11
        // characters, 22 bytes of three characters reach 77. A 23rd byte still fits if it is the
        // last; otherwise it goes to a new line, which holds 25 such bytes.
        if (lineLength >= fullLine + (isLast ? 1 : 0))
        {
            text += "\\\r\n  ";
            lineLength = 2;
        }
        char digits[4];
        // Without the cast a byte from 80 up could be negative and print as eight digits. The
        // buffer just holds two digits, the comma and the NUL.
        lineLength += (size_t) std::snprintf (digits, sizeof (digits), isLast ? "%.2x" : "%.2x,",
                                              (unsigned char) bytes[i]);
        text += digits;
    }
    return text;
}

/** Does what the lines of a settings file say. */
class RegFileReader
{
public:
    explicit RegFileReader (CRegTree& tree) : into (tree) {}

    void read (const std::string& line)
    {
        lexer.startLine (line);
        while (! take (lexer.next()))
        {
        }
    }

private:
    /** True when the line is done. */
    bool take (RegLexer::Token token)
    {
        switch (token)
        {
            case RegLexer::endOfLine:
                return true;
            case RegLexer::key:
                // Stays in force for the lines that follow, until the next key.
                keyPath = lexer.text();
                into.CreateKey (keyPath);
                return true;
            case RegLexer::valueName:
                valueName = lexer.text();
                // A new name drops the bytes of a value that was never finished.
                bytes.clear();
                return false;
            case RegLexer::string:
                // The added 1 counts the NUL, which belongs to a stored text.
                set (stringType, lexer.text().c_str(), lexer.text().size() + 1);
                return true;
            case RegLexer::integer:
            {
                const auto number = hexNumber (lexer.text());
                set (integerType, &number, sizeof (number));
                return true;
            }
            // The line is done but the value isn't: name and bytes wait for the next line.
            case RegLexer::bytesToBeContinued:
                addBytes();
                return true;
            case RegLexer::lastBytes:
                addBytes();
                set (bytesType, bytes.data(), bytes.size());
                bytes.clear();
                return true;
            default:
                return false;
        }
    }

    void set (unsigned int type, const void* data, size_t length)
    {
        // Finds the key that is already there. For a path that is too long there is no key, and
        // its values are passed over.
        if (auto* key = into.CreateKey (keyPath))
            key->SetValue (valueName.c_str(), type, data, (unsigned int) length);
    }

    void addBytes()
    {
        if (bytes.size() <= CRegTree::maxValue) // beyond it the value is refused anyway
            bytes += bytesOf (lexer.text());
    }

    CRegTree& into;
    RegLexer lexer;
    std::string keyPath, valueName, bytes;
};
} // namespace

CTreeNode::CTreeNode (const std::string& keyName, CTreeNode* parentKey, CRegTree& owner)
    : name (keyName), parent (parentKey), tree (owner)
{
}

// The pointer leads into the list, so it holds only until a value is added or deleted.
const CTreeNode::Value* CTreeNode::FindValue (const char* wanted) const
{
    const auto found = valuesByName.find (wanted);
    return found != valuesByName.end() ? &values[found->second] : nullptr;
}

CTreeNode* CTreeNode::FindKey (const std::string& wanted) const
{
    const auto found = keysByName.find (inSmallLetters (wanted));
    return found != keysByName.end() ? found->second : nullptr;
}

int CTreeNode::SetValue (const char* valueName, unsigned int type, const void* data, unsigned int length)
{
    if (length > CRegTree::maxValue || std::strlen (valueName) > CRegTree::maxName || type == 0)
        return 1;
    // A value of an unknown type is not stored, yet the caller is told of success.
    if (type > bytesType)
        return 0;

    // For an integer the given length doesn't count: data must hold four bytes.
    std::string bytes ((const char*) data, type == integerType ? sizeof (uint32_t) : length);
    if (type == stringType)
    {
        // The length of a text must include its NUL, as the last byte is overwritten: "abc" with
        // length 4 stays whole, with length 3 it becomes "ab". An empty value becomes a single
        // NUL.
        bytes.resize (std::max<size_t> (bytes.size(), 1));
        bytes.back() = 0;
    }

    // For a new name the place noted is the current size, which is just where push_back puts the
    // value. Setting an equal value again is no change, so it causes no writing.
    const auto [place, isNew] = valuesByName.try_emplace (valueName, values.size());
    if (isNew)
        values.push_back ({ valueName, type, bytes });
    else if (auto& value = values[place->second]; value.type != type || value.bytes != bytes)
        value = { valueName, type, bytes };
    else
        return 0;
    tree.NoteChange();
    return 0;
}

// On entry length is the room in data, on success the size of the value. If the room is too small
// the result is 1 and length stays, but the type has already been given. With data null and enough
// length only type and size are told.
int CTreeNode::Copy (const Value& value, unsigned int* type, void* data, unsigned int* length)
{
    if (type != nullptr)
        *type = value.type;
    if (length == nullptr || *length < value.bytes.size())
        return 1;
    if (data != nullptr)
        std::memcpy (data, value.bytes.data(), value.bytes.size());
    *length = (unsigned int) value.bytes.size();
    return 0;
}

int CTreeNode::QueryValue (const char* valueName, unsigned int* type, void* data, unsigned int* length) const
{
    const auto* found = FindValue (valueName);
    return found == nullptr ? 1 : Copy (*found, type, data, length);
}

int CTreeNode::DeleteValue (const char* valueName)
{
    const auto found = valuesByName.find (valueName);
    if (found == valuesByName.end())
        return 0;

    // Taken out before the erase, which makes found invalid.
    const auto place = found->second;
    valuesByName.erase (found);
    values.erase (values.begin() + (ptrdiff_t) place);
    // The values behind the gap have moved up by one. Of A, B and C at 0, 1 and 2, deleting B
    // leaves C at 1.
    for (auto& [name, later] : valuesByName)
        later -= later > place ? 1 : 0;
    tree.NoteChange();
    return 0;
}

int CTreeNode::EnumKey (unsigned int index, char* keyName, unsigned int length) const
{
    if (index >= keys.size())
        return CRegTree::noMoreItems;
    copyText (keys[index]->name, keyName, length);
    return 0;
}

int CTreeNode::EnumValue (unsigned int index, char* valueName, unsigned int nameLength, unsigned int* type,
                          void* data, unsigned int* length) const
{
    // Clears the whole room even if there is no such value, so length must not exceed what data
    // can hold.
    if (data != nullptr && length != nullptr)
        std::memset (data, 0, *length);
    if (index >= values.size())
        return CRegTree::noMoreItems;
    copyText (values[index].name, valueName, nameLength);
    return Copy (values[index], type, data, length);
}

// The root is known by having no parent: DeleteNode refuses it, and its name appears in no path.
CRegTree::CRegTree() : root ("My Computer", nullptr, *this) {}

int CRegTree::Init (const char* path, bool load, CRegTree* target)
{
    // Counted before anything can fail, so even an Init that returns 1 has to be matched by a
    // Release.
    AddRef();
    if (path == nullptr)
        return 1;
    if (isInitialised)
        return 0;

    // Made before loading, so these two come first in the order of keys, whatever the file holds.
    CreateKey ("HKEY_LOCAL_MACHINE");
    CreateKey ("HKEY_CURRENT_USER");
    file = path;
    const int loaded = load ? LoadRegFile (target) : 0;
    // Loading creates keys and values like other callers do, which marks the tree as changed. What
    // came from its own file needs no writing.
    isDirty = false;
    isInitialised = true;
    // A failure to load counts only with a target; without one the tree simply starts with what it
    // has.
    return target != nullptr ? loaded : 0;
}

int CRegTree::Release()
{
    // Kept in a local variable because the members are gone after the delete.
    const int left = --references;
    if (left <= 0)
        delete this;
    return left;
}

CTreeNode* CRegTree::OpenKey (const std::string& path) const
{
    auto* key = const_cast<CTreeNode*> (&root);
    // "A\B" looks for "A" from 0, then for "B" from 2, and ends with start at 4. An empty path
    // asks for a key with an empty name and doesn't give the root.
    for (size_t start = 0; key != nullptr && start <= path.size();)
    {
        const auto end = std::min (path.find ('\\', start), path.size());
        key = key->FindKey (path.substr (start, end - start));
        start = end + 1;
    }
    return key;
}

CTreeNode* CRegTree::CreateKey (const std::string& path)
{
    if (path.size() > maxName)
        return nullptr;
    if (auto* key = OpenKey (path))
        return key;

    const auto last = path.rfind ('\\');
    // Makes missing parents first, from the top down. The shorter path passes the length test too,
    // so the parent is never null.
    auto* parent = last == std::string::npos ? &root : CreateKey (path.substr (0, last));
    const auto name = last == std::string::npos ? path : path.substr (last + 1);
    isDirty = true;
    // The list holds pointers, so a key keeps its address while the list grows, and the map and
    // callers can go on using it.
    auto* const key = parent->keys.emplace_back (std::make_unique<CTreeNode> (name, parent, *this)).get();
    parent->keysByName.emplace (inSmallLetters (name), key);
    return key;
}

void CRegTree::DeleteNode (CTreeNode* key)
{
    if (key == nullptr || key->parent == nullptr)
        return;
    auto& siblings = key->parent->keys;
    // Goes before the erase below, which destroys the key with its name and all keys under it.
    key->parent->keysByName.erase (inSmallLetters (key->name));
    siblings.erase (std::find_if (siblings.begin(), siblings.end(),
                                  [key] (const auto& each) { return each.get() == key; }));
    isDirty = true;
}

int CRegTree::LoadRegFile (CRegTree* target)
{
    auto& into = target != nullptr ? *target : *this;
    std::string content, line;
    if (! ZTFileOps::readWhole (file, maxFileSize, content))
        return 1;
    std::istringstream in (content);
    // The first line only has to begin with the header; more text behind it does no harm.
    if (! readLine (in, line) || line.rfind (header, 0) != 0)
        return 1;

    RegFileReader reader (into);
    // Adds to what the tree holds: equal names are overwritten, and nothing is removed.
    while (readLine (in, line))
        reader.read (line);
    return 0;
}

/** A key and all below it, as they stand in the file. */
std::string CRegTree::NodeInfo (const CTreeNode& key, const std::string& path)
{
    std::string text;
    if (key.parent != nullptr)
    {
        text = "[" + path + "]\r\n";
        for (const auto& value : key.values)
        {
            const auto start = "\"" + value.name + "\"=";
            text += start
                    + (value.type == integerType  ? integerText (value.bytes)
                       : value.type == stringType ? "\"" + std::string (value.bytes.c_str()) + "\""
                                                  : bytesText (value.bytes, start.size()))
                    + "\r\n";
        }
        text += "\r\n";
    }
    // The root passes an empty path, so its children start theirs with their own name. A key comes
    // before the keys below it.
    for (const auto& below : key.keys)
        text += NodeInfo (*below, path.empty() ? below->name : path + "\\" + below->name);
    return text;
}

int CRegTree::Flush (const CTreeNode* key)
{
    if (isReadOnly || ! isDirty)
        return 0;

    // With a key given, the file afterwards holds only that key and what is below it.
    const auto& top = key != nullptr ? *key : root;
    std::string path;
    // Climbs from the key to the root and puts each name in front: "B", then "A\B".
    for (auto* each = &top; each->parent != nullptr; each = each->parent)
        path = path.empty() ? each->name : each->name + "\\" + path;

    // After a failed write the tree still counts as changed, so the next Flush tries again.
    if (! ZTFileOps::writeWhole (file, std::string (header) + "\r\n\r\n" + NodeInfo (top, path)))
        return 1;
    isDirty = false;
    return 0;
}
