#include "engine/services/MixerPluginManager.h"

#include "engine/services/DelayedPluginDeleter.h"
#include "engine/services/PluginWindow.h"
#include "engine/session/EngineQuestions.h"
#include "platform/app/ZTSettingsFile.h"
#include "platform/ZTFolders.h"
#include "platform/ZTPrograms.h"
#include "platform/ZTTurn.h"
#include "shared/StPluginBarDisabled.h"
#include "shared/ZTPlugInFiles.h"

#include <fcntl.h>
#include <unistd.h>

namespace
{
constexpr int firstMenuItem = 1111819252;
constexpr double initialSampleRate = 44100;
constexpr int initialBlockSize = 1024;

constexpr const char* knownPluginsKey = "PluginCache";
/** What brought the program down: files with their modification times, some with settings of theirs. */
constexpr const char* suspectsKey = "PluginsThatDidNotLoad";

constexpr const char* passedOverText =
    " brought the program down when it was loaded. It is passed over until it is replaced.";

constexpr const char* headerErrorText =
    "There was an error initializing the input channel plugins.  You may not be able to route audio through "
    "your Corvane until this error is fixed, and instantiating other plugins may cause crashes.\n\n"
    "Please verify your installation, and contact ZT customer support if the problem persists.";

juce::String entryOf (const juce::File& file)
{
    return juce::String (file.getLastModificationTime().toMilliseconds()) + " " + file.getFullPathName();
}

/** Notes what is being loaded. When that brings the program down, the next start finds the note. */
class StNoteLoading
{
public:
    explicit StNoteLoading (const juce::String& entry) { write (entry.toStdString()); }
    ~StNoteLoading() { write ({}); }

    /** What the last run ended with, or nothing. The file stays open from then on: a session has a hundred settings to
        note, and to make a file for each would take as long as to load them. */
    static juce::String take()
    {
        const auto path =
            juce::File (ZTFolders::preferences()).getChildFile ("ZT Mixer Engine Plugin.loading");
        const auto entry = path.loadFileAsString();
        path.getParentDirectory().createDirectory();
        if (file >= 0)
            ::close (file);
        file = ::open (path.getFullPathName().toRawUTF8(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0644);
        return entry;
    }

private:
    /** It is never flushed: it has to outlive the program, not the machine. */
    static void write (const std::string& entry)
    {
        if (entry.empty() || ::pwrite (file, entry.data(), entry.size(), 0) != (ssize_t) entry.size())
            std::ignore = ::ftruncate (file, 0);
    }

    static inline int file = -1;
};

/** After a power cut in an update, plug-ins are missing until the updater has run once more, and inserts would lose them. */
void endCutOffUpdate()
{
    const auto isAtWork = [] { return ! ZTTurn (ZTFolders::caches(), ZTPlugInFiles::updatersTurn).isOurs(); };
    const auto hasEnded = [] (const std::function<bool()>& ended)
    {
        while (! ended())
            juce::Thread::sleep (5);
    };
    if (ZTPlugInFiles::UnfinishedUpdate().exists() && ! isAtWork())
        ZTPrograms::run (ZTPrograms::find (ZTPrograms::updater), { "-quit" }, hasEnded);
}

bool isUpToDate (const juce::PluginDescription& known, const juce::Array<juce::File>& installed)
{
    const juce::File file (known.fileOrIdentifier);
    return installed.contains (file) && file.getLastModificationTime() == known.lastFileModTime;
}
} // namespace

MixerPluginManager* MixerPluginManager::s_instance = nullptr;

MixerPluginManager& MixerPluginManager::getInstance()
{
    if (s_instance == nullptr)
        s_instance = new MixerPluginManager();
    return *s_instance;
}

MixerPluginManager::MixerPluginManager()
{
    endCutOffUpdate();
    ScanPlugins();
}
MixerPluginManager::~MixerPluginManager() { s_instance = nullptr; }

//======================================================================================================================
void MixerPluginManager::ScanPlugins()
{
    const auto installed = ZTPlugInFiles::FindInstalled();
    ZTSettingsFile cache (
        juce::File (ZTFolders::preferences()).getChildFile ("ZT Mixer Engine Plugins.cache"));
    m_facts = PlugInFacts (ZTPlugInFiles::AllFolders());

    m_suspects = juce::StringArray::fromLines (cache.getValue (suspectsKey));
    if (const auto last = StNoteLoading::take(); last.isNotEmpty())
    {
        m_suspects.add (last);
        cache.setValue (suspectsKey, m_suspects.joinIntoString ("\n"));
        cache.save(); // now: the next plug-in may bring the program down as well
    }

    if (const auto known = cache.getXmlValue (knownPluginsKey))
        m_known.recreateFromXml (*known);
    for (const auto& plugIn : m_known.getTypes())
        if (! isUpToDate (plugIn, installed) || m_suspects.contains (entryOf (plugIn.fileOrIdentifier)))
            m_known.removeType (plugIn);

    for (const auto& file : installed)
    {
        if (m_known.getTypeForFile (file.getFullPathName()) != nullptr)
            continue;
        if (m_suspects.contains (entryOf (file)))
            std::cerr << "The plug-in " << file.getFullPathName() << passedOverText << std::endl;
        else
            ScanFile (file);
    }

    cache.setValue (knownPluginsKey, m_known.createXml().get());
}

void MixerPluginManager::ScanFile (const juce::File& file)
{
    const StNoteLoading note (entryOf (file));
    juce::String error;
    if (const auto instance = ZTPlugInInstance::Create (file, initialSampleRate, initialBlockSize, error))
        m_known.addType (instance->getPluginDescription());
    else
        std::cerr << error << " It is not offered." << std::endl;
}

//======================================================================================================================
ZTPlugInInstance* MixerPluginManager::CreatePluginFromDesc (const juce::PluginDescription& known)
{
    const StPluginBarDisabled pluginBar;
    const StNoteLoading note (entryOf (known.fileOrIdentifier));
    juce::String error;
    auto instance =
        ZTPlugInInstance::Create (known.fileOrIdentifier, initialSampleRate, initialBlockSize, error);
    if (instance == nullptr)
        std::cerr << error << " The insert stays empty." << std::endl;
    return instance.release();
}

void MixerPluginManager::RestorePluginState (ZTPlugInInstance& instance, const juce::MemoryBlock& state)
{
    const juce::File file (instance.getPluginDescription().fileOrIdentifier);
    const auto entry = entryOf (file) + " " + juce::String (state.toBase64Encoding().hashCode64());
    if (m_suspects.contains (entry))
    {
        std::cerr << "Saved settings brought the plug-in " << file.getFullPathName()
                  << " and the program down. It starts with its own." << std::endl;
        return;
    }

    const StNoteLoading note (entry);
    instance.setStateInformation (state.getData(), (int) state.getSize());
}

template <typename Predicate>
ZTPlugInInstance* MixerPluginManager::CreateFirst (Predicate&& wanted)
{
    for (const auto& known : m_known.getTypes())
        if (wanted (known))
            return CreatePluginFromDesc (known);
    return nullptr;
}

ZTPlugInInstance* MixerPluginManager::CreatePluginFromName (const juce::String& truncatedName)
{
    return CreateFirst ([name = "ZTK " + truncatedName] (const auto& known) { return known.name == name; });
}

ZTPlugInInstance* MixerPluginManager::CreatePluginFromUniqueID (const juce::String& hexText)
{
    const int id = hexText.getHexValue32();
    return id == 0 ? nullptr : CreateFirst ([id] (const auto& known) { return known.uniqueId == id; });
}

ZTPlugInInstance* MixerPluginManager::CreatePluginFromIDString (const juce::String& identifier)
{
    return CreateFirst ([&] (const auto& known) { return known.matchesIdentifierString (identifier); });
}

ZTPlugInInstance* MixerPluginManager::CreatePluginFromForeignDesc (const juce::PluginDescription& foreign)
{
    if (auto* instance = CreateFirst ([&] (const auto& known) { return known.uniqueId == foreign.uniqueId; }))
        return instance;
    const auto fileName = foreign.fileOrIdentifier.fromLastOccurrenceOf ("/", false, false);
    return CreateFirst ([&] (const auto& known)
                        { return juce::File (known.fileOrIdentifier).getFileName() == fileName; });
}

ZTPlugInInstance* MixerPluginManager::CreateForRole (const char* role)
{
    const auto name = m_facts.FindRole (role);
    return name.isEmpty() ? nullptr : CreateFirst ([&] (const auto& known) { return known.name == name; });
}

ZTPlugInInstance* MixerPluginManager::CreateInputHeaderPlugin (InputHeaderPluginType kind)
{
    ZTPlugInInstance* header = nullptr;
    switch (kind)
    {
        case kInputHeaderLine:
            header = CreateForRole ("line header");
            break;
        case kInputHeaderPreamp:
            header = CreateForRole ("preamp header");
            break;
        case kInputHeaderTalkback:
            header = CreateForRole ("talkback header");
            break;
    }
    if (header != nullptr || std::exchange (m_headerErrorShown, true))
        return header;

    const auto hasFile = [name = m_facts.FindRole ("line header") + ".vst"] (const juce::File& file)
    { return file.getFileName() == name; };
    const auto installed = ZTPlugInFiles::FindInstalled();
    if (std::any_of (installed.begin(), installed.end(), hasFile))
        EngineQuestions::tell ("Vidurev", headerErrorText);
    else
        std::cerr << "The plug-ins for the input channels are not installed: channels have no input stage."
                  << std::endl;
    return nullptr;
}

ZTPlugInInstance* MixerPluginManager::CreateLLMPlugin() { return CreateForRole ("disk"); }

ZTPlugInInstance* MixerPluginManager::CreatePluginFromPlugin (ZTPlugInInstance& instance)
{
    auto* copy = CreatePluginFromDesc (instance.getPluginDescription());
    if (copy != nullptr)
    {
        juce::MemoryBlock state;
        instance.getStateInformation (state);
        copy->setStateInformation (state.getData(), (int) state.getSize());
    }
    return copy;
}

void MixerPluginManager::DestroyPlugin (ZTPlugInInstance* instance)
{
    if (instance == nullptr)
        return;
    PluginWindow::closeCurrentlyOpenWindowsFor (*instance);
    instance->Retire();
    new DelayedPluginDeleter (std::unique_ptr<ZTPlugInInstance> (instance));
}

//======================================================================================================================
void MixerPluginManager::CopyPluginToPasteboard (PluginType type, ZTPlugInInstance& instance)
{
    m_pasteboardPlugin = instance.getPluginDescription();
    m_pasteboardType = PluginSupportsType (m_pasteboardPlugin, kPluginPedal) ? kPluginPedal : type;
    m_pasteboardState.reset();
    instance.getStateInformation (m_pasteboardState);
}

ZTPlugInInstance* MixerPluginManager::CreatePluginFromPasteboard()
{
    if (m_pasteboardPlugin.fileOrIdentifier.isEmpty())
        return nullptr;
    auto* instance = CreatePluginFromDesc (m_pasteboardPlugin);
    if (instance != nullptr)
        instance->setStateInformation (m_pasteboardState.getData(), (int) m_pasteboardState.getSize());
    return instance;
}

//======================================================================================================================
bool MixerPluginManager::PluginSupportsType (const juce::PluginDescription& plugIn, PluginType type) const
{
    const auto category = m_facts.GetTandorCategory (plugIn.name);
    const bool isPedal = category == "guitar" || m_facts.FitsSlot (plugIn.name, "pedal");
    const bool isPreamp =
        category == "preamp" || category == "guitar" || m_facts.FitsSlot (plugIn.name, "preamp");

    switch (type)
    {
        case kPluginInsert:
            return m_facts.GetRole (plugIn.name).isEmpty()
                   && (category == "normal" || category == "preamp" || category == "guitar");
        case kPluginInputHeader:
            return category == "inputHeader" || m_facts.GetRole (plugIn.name).endsWith ("header");
        case kPluginPreamp:
            return isPreamp;
        case kPluginPedal:
            return isPedal;
    }
    return false;
}

MixerPluginManager::Descriptions MixerPluginManager::FindPlugins (PluginType type) const
{
    auto found = m_known.getTypes();
    found.removeIf ([&] (const auto& plugIn) { return ! PluginSupportsType (plugIn, type); });
    std::sort (found.begin(), found.end(),
               [] (const auto& a, const auto& b) { return a.name.compareNatural (b.name) < 0; });
    return found;
}

void MixerPluginManager::getPlugInNames (PluginType type, std::vector<juce::String>& names,
                                         std::vector<juce::String>& shortNames,
                                         std::vector<juce::String>& categories,
                                         std::vector<int>& uniqueIds) const
{
    names.clear();
    shortNames.clear();
    categories.clear();
    uniqueIds.clear();
    for (const auto& plugIn : FindPlugins (type))
    {
        names.push_back (ZTPlugInFiles::RemoveDebugFromPluginName (plugIn.name));
        shortNames.push_back (m_facts.GetZTK2ShortPlugInNames (plugIn.name));
        categories.push_back (m_facts.GetZTK2PlugInCategories (plugIn.name));
        uniqueIds.push_back (plugIn.uniqueId);
    }
}

void MixerPluginManager::AddPluginsToMenu (PluginType type, juce::PopupMenu& menu) const
{
    const auto known = m_known.getTypes();
    for (const auto& plugIn : FindPlugins (type))
        for (int i = 0; i < known.size(); ++i)
            if (known.getReference (i).isDuplicateOf (plugIn))
                menu.addItem (firstMenuItem + i, ZTPlugInFiles::TruncatePluginName (plugIn.name));
}

ZTPlugInInstance* MixerPluginManager::CreatePluginFromMenuSelection (int itemId)
{
    const auto known = m_known.getTypes();
    const auto index = (juce::int64) itemId - firstMenuItem;
    return juce::isPositiveAndBelow (index, (juce::int64) known.size())
               ? CreatePluginFromDesc (known[(int) index])
               : nullptr;
}

PlugInSteps MixerPluginManager::GetParameterSteps (const juce::String& plugInName) const
{
    for (const auto& known : m_known.getTypes())
        if (known.name == plugInName)
            return ReadPlugInSteps (known.fileOrIdentifier);
    return {};
}
