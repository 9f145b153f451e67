#include "state/ProjectState.h"

#include "platform/app/ZTSafeParser.h"
#include "remote/DMixerRemote.h"
#include "vocabulary/PipeRecord.h"

namespace
{
constexpr juce::uint32 magic = 0x21324356;
constexpr size_t headerBytes = 8;
constexpr const char* wrapping = "recall_plugin_settings";
constexpr const char* treeTag = "mixer_tree";
constexpr const char* declaration = "<?xml version=\"1.0\" encoding=\"UTF-8\"?> ";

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
    return ZTSafeParser::parseXml (juce::String::fromUTF8 (text, (int) length));
}

std::string textOf (const juce::XmlElement& tree)
{
    return tree.toString (juce::XmlElement::TextFormat().singleLine().withoutHeader()).toStdString();
}

bool isKnown (const juce::XmlElement& state)
{
    const int written = state.getIntAttribute ("version");
    return written >= 1 && written <= ProjectState::version;
}

/** Takes the mark out of a session's text that says whose it is. */
juce::String takeProject (std::string& tree)
{
    const auto mark = std::string (" ") + pipeProjectAttribute + "=\"";
    const auto start = tree.find (mark), first = start + mark.size();
    if (start > tree.find ('>'))
        return {};
    const auto end = tree.find ('"', first);
    const auto project = tree.substr (first, end - first);
    tree.erase (start, end + 1 - start);
    return project;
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
    takesPresentMixer = false;
    name.clear();
    owed = ! isKnown (*state);
    if (owed)
        return Result::tooNew;

    loadsMixer = owed = state->getBoolAttribute ("load_mixer_tree");
    if (! loadsMixer)
        return Result::notRecalled;
    trees = readTrees (*state);
    return Result::recalled;
}

/** Projects from before there were several units hold a session for each type of mixer: together they are the mixer. */
std::unique_ptr<juce::XmlElement> ProjectState::getSessionToLoad() const
{
    if (trees.empty())
        return nullptr;

    auto merged = ZTSafeParser::parseXml (trees.begin()->second);
    auto* root = merged != nullptr ? merged->getChildByName ("mixer_object") : nullptr;
    if (trees.size() == 1 || trees.begin()->first == currentSession || root == nullptr)
        return merged;

    for (auto next = std::next (trees.begin()); next != trees.end(); ++next)
        if (const auto tree = ZTSafeParser::parseXml (next->second);
            tree != nullptr && rootObject (*tree) != nullptr)
            for (const auto* object : rootObject (*tree)->getChildWithTagNameIterator ("mixer_object"))
                root->addChildElement (new juce::XmlElement (*object));

    int index = 0;
    for (auto* object : root->getChildWithTagNameIterator ("mixer_object"))
        if (object->getStringAttribute ("type") == "kMixer")
            object->setAttribute ("relative_index", index++);
    return merged;
}

bool ProjectState::setCurrentSession (const juce::MemoryBlock& document)
{
    std::string text (document.begin(), document.getSize());
    const auto start = text.find (std::string ("<") + treeTag), end = text.rfind ('>');
    if (start == std::string::npos || end == std::string::npos || end < start)
        return false;
    text = text.substr (start, end + 1 - start);

    const auto project = takeProject (text);
    if (owed && (project.isEmpty() || project != name))
        return false;
    if (std::exchange (takesPresentMixer, false))
        name = project;
    if (loadsMixer && project.isNotEmpty() && project != name)
        return false;
    trees[currentSession] = text;
    brought.reset();
    owed = false;
    return true;
}

juce::int64 ProjectState::getSessionHash() const
{
    const auto current = trees.find (currentSession);
    std::string all = current != trees.end() ? current->second : "";
    for (auto tree = trees.begin(); tree != trees.end() && current == trees.end(); ++tree)
        all += tree->second;
    return juce::String::fromUTF8 (all.data(), int (all.size())).hashCode64();
}

juce::MemoryBlock ProjectState::write() const
{
    auto stored = trees;
    if (! brought.isEmpty())
    {
        const auto state = readElement (brought.getData(), brought.getSize());
        if (owed || ! isKnown (*state) || state->getBoolAttribute ("load_mixer_tree") == loadsMixer)
            return brought;
        stored = readTrees (*state); // the user has changed his mind, and nobody knows a newer mixer
    }
    std::string main, others, current;
    for (const auto& [key, tree] : stored)
        (key == currentSession ? current : main.empty() ? main : others) += tree;

    const auto wrapped = [] (const std::string& tag, const std::string& content)
    { return content.empty() ? content : "<" + tag + ">" + content + "</" + tag + ">"; };
    const std::string text = std::string (declaration) + "<" + wrapping + " version=\""
                             + std::to_string (version) + "\" load_mixer_tree=\"" + (loadsMixer ? "1" : "0")
                             + "\">" + main + wrapped ("alternate_mixer_trees", others)
                             + wrapped ("mmu_mixer_trees", current) + "</" + wrapping + ">";

    juce::MemoryOutputStream chunk;
    chunk.writeInt ((int) magic);
    chunk.writeInt ((int) text.size());
    chunk.write (text.c_str(), text.size() + 1);
    return chunk.getMemoryBlock();
}
