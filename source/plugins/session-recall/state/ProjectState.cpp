#include "state/ProjectState.h"

#include "platform/app/ZTSafeParser.h"
#include "remote/DMixerRemote.h"
#include "state/StateContent.h"

#include <mutex>

namespace
{
constexpr juce::uint32 magic = 0x21324356;
constexpr size_t headerBytes = 8;
constexpr const char* wrapping = "recall_plugin_settings";
constexpr const char* treeTag = "mixer_tree";
constexpr const char *projectName = "project", *instanceName = "instance", *saveName = "save";
constexpr const char* declaration = "<?xml version=\"1.0\" encoding=\"UTF-8\"?> ";

/** All threads share the toolkit's table of names, and would wait for each other at every single one. */
std::unique_ptr<juce::XmlElement> parse (const juce::String& text)
{
    static std::mutex oneAtATime;
    const std::lock_guard<std::mutex> guard (oneAtATime);
    return ZTSafeParser::parseXml (text);
}

std::unique_ptr<juce::XmlElement> readElement (const void* data, size_t size)
{
    const auto* bytes = static_cast<const char*> (data);
    if (size <= headerBytes || juce::ByteOrder::littleEndianInt (bytes) != magic)
        return nullptr;
    const size_t length =
        juce::jmin<size_t> (size - headerBytes, juce::ByteOrder::littleEndianInt (bytes + 4));
    const auto* text = bytes + headerBytes;
    if (! juce::CharPointer_UTF8::isValidString (text, (int) length))
        return nullptr;
    return parse (juce::String::fromUTF8 (text, (int) length));
}

/** A name is written again, and only has to differ from others. So one that isn't ours, and may be huge, becomes its hash. */
juce::String readName (const juce::XmlElement& state, const char* attribute)
{
    const auto& name = state.getStringAttribute (attribute);
    return name.isEmpty() || StateOrigin::isName (name) ? name
                                                        : juce::String::toHexString (name.hashCode64());
}

std::string textOf (const juce::XmlElement& tree)
{
    return tree.toString (juce::XmlElement::TextFormat().singleLine().withoutHeader()).toStdString();
}

/** The names are hexadecimal numbers. */
std::string textOf (const StateOrigin& names)
{
    if (! names.isKnown())
        return {};
    const auto attribute = [] (const char* name, const juce::String& value)
    { return juce::String (" ") + name + "=\"" + value + "\""; };
    return (attribute (projectName, names.project) + attribute (instanceName, names.instance)
            + attribute (saveName, names.save))
        .toStdString();
}

bool isKnown (const juce::XmlElement& state)
{
    const int written = state.getIntAttribute ("version");
    return written >= 1 && written <= ProjectState::version;
}

const juce::XmlElement* rootObject (const juce::XmlElement& tree)
{
    return tree.getChildByName ("mixer_object");
}
} // namespace

ProjectState::Trees ProjectState::readTrees (const juce::XmlElement& state)
{
    Trees found;
    const auto store = [&found] (const juce::XmlElement* tree, int key)
    {
        if (tree != nullptr)
            found[key] = textOf (*tree);
    };

    const auto* main = state.getChildByName (treeTag);
    store (main, DMixerRemote::GetXmlMixerType (main));
    if (const auto* others = state.getChildByName ("alternate_mixer_trees"))
        for (const auto* tree : others->getChildWithTagNameIterator (treeTag))
            store (tree, DMixerRemote::GetXmlMixerType (tree));
    if (const auto* current = state.getChildByName ("mmu_mixer_trees"))
        for (const auto* tree : current->getChildWithTagNameIterator (treeTag))
            store (tree, currentSession);
    return found;
}

ProjectState::Result ProjectState::read (const void* data, size_t size)
{
    const auto state = readElement (data, size);
    if (state == nullptr || ! state->hasTagName (wrapping))
        return Result::damaged;

    brought = { data, size };
    isDecided = false;
    origin = { readName (*state, projectName), readName (*state, instanceName), readName (*state, saveName) };
    if (! isKnown (*state))
        return Result::tooNew;

    loadsMixer = state->getBoolAttribute ("load_mixer_tree");
    auto found = readTrees (*state);
    if (origin.project.isEmpty() || origin.instance.isEmpty() || origin.save.isEmpty())
        origin = { {}, {}, juce::String::toHexString (hashOf (found)) };
    if (! loadsMixer)
    {
        unrecalled = join (found);
        return Result::notRecalled;
    }
    trees = std::move (found);
    return trees.empty() ? Result::notRecalled : Result::recalled;
}

/** Projects from before there were several units hold a session for each type of mixer: together they are the mixer. */
juce::String ProjectState::join (const Trees& trees)
{
    if (trees.empty())
        return {};

    const auto& first = trees.begin()->second;
    const bool isWhole = trees.size() == 1 || trees.begin()->first == currentSession;
    const auto merged = isWhole ? nullptr : parse (first);
    auto* root = merged != nullptr ? merged->getChildByName ("mixer_object") : nullptr;
    if (root == nullptr)
        return declaration + juce::String::fromUTF8 (first.data(), (int) first.size());

    for (auto next = std::next (trees.begin()); next != trees.end(); ++next)
        if (const auto tree = parse (next->second); tree != nullptr && rootObject (*tree) != nullptr)
            for (const auto* object : rootObject (*tree)->getChildWithTagNameIterator ("mixer_object"))
                root->addChildElement (new juce::XmlElement (*object));

    int index = 0;
    for (auto* object : root->getChildWithTagNameIterator ("mixer_object"))
        if (object->getStringAttribute ("type") == "kMixer")
            object->setAttribute ("relative_index", index++);
    return merged->toString (juce::XmlElement::TextFormat().singleLine());
}

juce::int64 ProjectState::hashOf (const Trees& trees)
{
    const auto current = trees.find (currentSession);
    std::string all = current != trees.end() ? current->second : "";
    for (auto tree = trees.begin(); tree != trees.end() && current == trees.end(); ++tree)
        all += tree->second;
    return juce::String::fromUTF8 (all.data(), int (all.size())).hashCode64();
}

juce::MemoryBlock ProjectState::write (const StateOrigin& names, const std::string& session)
{
    if (! session.empty())
    {
        trees[currentSession] = session;
        brought.reset();
    }
    auto stored = trees;
    if (! brought.isEmpty())
    {
        const auto state = readElement (brought.getData(), brought.getSize());
        if (! isKnown (*state))
            return brought;
        stored = readTrees (*state);
    }
    std::string main, others, current;
    for (const auto& [key, tree] : stored)
        (key == currentSession ? current : main.empty() ? main : others) += tree;

    const auto wrapped = [] (const std::string& tag, const std::string& content)
    { return content.empty() ? content : "<" + tag + ">" + content + "</" + tag + ">"; };
    const std::string text = std::string (declaration) + "<" + wrapping + " version=\""
                             + std::to_string (version) + "\" load_mixer_tree=\"" + (loadsMixer ? "1" : "0")
                             + "\"" + textOf (names) + ">" + main + wrapped ("alternate_mixer_trees", others)
                             + wrapped ("mmu_mixer_trees", current) + "</" + wrapping + ">";

    juce::MemoryOutputStream chunk;
    chunk.writeInt ((int) magic);
    chunk.writeInt ((int) text.size());
    chunk.write (text.c_str(), text.size() + 1);
    return chunk.getMemoryBlock();
}

std::string getStateContent (const char* data, size_t size)
{
    std::string text (data, size);
    const auto start = text.find (std::string ("<") + wrapping), end = text.find ('>', start);
    const auto names = text.find (std::string (" ") + projectName + "=\"", start);
    if (start != std::string::npos && names < end)
        text.erase (names, end - names).erase (0, headerBytes);
    return text;
}
