/*
 * Keeps the list of usable plug-ins and makes, restores, copies and retires their instances.
 * ScanPlugins fills m_known from the cache and the folders; the various Create methods search that
 * list and end in CreatePluginFromDesc, which does the loading. m_trials is asked before a scan, a
 * load or a restore and is told while one is under way. What it refuses goes to m_passedOver,
 * which holds the refused settings for SavePluginState and can lead the user back to TryAllAgain.
 */
#include "engine/services/MixerPluginManager.h"

#include "engine/services/DelayedPluginDeleter.h"
#include "engine/services/PassedOverPlugIns.h"
#include "engine/services/PlugInTrials.h"
#include "engine/services/PluginWindow.h"
#include "engine/session/EngineQuestions.h"
#include "engine/session/SessionFileManager.h"
#include "platform/app/ZTSettingsFile.h"
#include "platform/ZTFolders.h"
#include "platform/ZTPrograms.h"
#include "platform/ZTTurn.h"
#include "shared/StPluginBarDisabled.h"
#include "shared/ZTPlugInFiles.h"

namespace
{
constexpr int firstMenuItem = 1111819252;
constexpr double initialSampleRate = 44100;
constexpr int initialBlockSize = 1024;

constexpr const char* knownPluginsKey = "PluginCache";

constexpr const char* headerErrorText =
    "There was an error initializing the input channel plugins.  You may not be able to route audio through "
    "your Corvane until this error is fixed, and instantiating other plugins may cause crashes.\n\n"
    "Please verify your installation, and contact ZT customer support if the problem persists.";

/** After a power cut in an update, plug-ins are missing until the updater has run once more, and inserts would lose them. */
void endCutOffUpdate()
{
    const auto isAtWork = [] { return ! ZTTurn (ZTFolders::caches(), ZTPlugInFiles::updatersTurn).isOurs(); };
    // Blocks its caller until `ended` answers true, looking every 5 ms.
    const auto hasEnded = [] (const std::function<bool()>& ended)
    {
        while (! ended())
            juce::Thread::sleep (5);
    };
    // While somebody else has the updater's turn, no second updater is started.
    if (ZTPlugInFiles::UnfinishedUpdate().exists() && ! isAtWork())
        ZTPrograms::run (ZTPrograms::find (ZTPrograms::updater), { "-quit" }, hasEnded);
}

// A cached description counts only while its file is still installed with the same modification
// time. A file that was replaced by an update therefore loses its entry and is described anew.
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
    : m_trials (std::make_unique<PlugInTrials> (ZTFolders::preferences())),
      m_passedOver (std::make_unique<PassedOverPlugIns> ([this] { TryAllAgain(); }))
{
    // Has to come before the scan, which drops known plug-ins whose files are missing at that
    // moment.
    endCutOffUpdate();
    if (m_trials->loadsNone())
        m_passedOver->addAll();
    ScanPlugins();
}
// Clearing the pointer keeps getInstance() from handing out the deleted object.
MixerPluginManager::~MixerPluginManager() { s_instance = nullptr; }

//======================================================================================================================
void MixerPluginManager::ScanPlugins()
{
    const auto installed = ZTPlugInFiles::FindInstalled();
    ZTSettingsFile cache (
        juce::File (ZTFolders::preferences()).getChildFile ("ZT Mixer Engine Plugins.cache"));
    m_facts = PlugInFacts (ZTPlugInFiles::AllFolders());
    // The files may have changed, so steps read earlier are dropped. This also ends the life of
    // the references that GetParameterSteps() has handed out.
    m_steps.clear();

    if (const auto known = cache.getXmlValue (knownPluginsKey))
        m_known.recreateFromXml (*known);
    // getTypes() returns a copy, so entries can be taken out of the list during the loop. Suspects
    // go too, even with an unchanged file: since instances are made from this list, none of the
    // searches can find them any more.
    for (const auto& plugIn : m_known.getTypes())
        if (! isUpToDate (plugIn, installed) || IsSuspect (plugIn.fileOrIdentifier))
            m_known.removeType (plugIn);

    // A suspect is reported instead of loaded. Of the others, only files without an entry are
    // loaded, so an unchanged folder costs no loading at all. When no plug-ins may be loaded, new
    // files stay unknown until a later scan.
    for (const auto& file : installed)
        if (IsSuspect (file))
            m_passedOver->add (file.getFileNameWithoutExtension());
        else if (m_known.getTypeForFile (file.getFullPathName()) == nullptr && ! m_trials->loadsNone())
            ScanFile (file);

    // Written only after the last file. If a plug-in ends the program in the loop above, the next
    // start finds the old cache and comes to the new files again.
    cache.setValue (knownPluginsKey, m_known.createXml().get());
}

bool MixerPluginManager::IsSuspect (const juce::File& file) const
{
    return m_trials->isSuspect (PlugInTrials::Item (file));
}

void MixerPluginManager::ScanFile (const juce::File& file)
{
    // Lives until the method returns and is declared before the instance, so it covers the
    // plug-in's deletion as well as its creation.
    const PlugInTrials::StLoading loading (*m_trials, PlugInTrials::Item (file));
    juce::String error;
    // The instance is needed only for its description and is deleted at the end of this statement.
    // A file that fails gets no entry and so is tried again at the next scan.
    if (const auto instance = ZTPlugInInstance::Create (file, initialSampleRate, initialBlockSize, error))
        m_known.addType (instance->getPluginDescription());
    else
        std::cerr << error << " It is not offered." << std::endl;
}

//======================================================================================================================
ZTPlugInInstance* MixerPluginManager::CreatePluginFromDesc (const juce::PluginDescription& known)
{
    if (m_trials->loadsNone())
        return nullptr;
    const StPluginBarDisabled pluginBar;
    // Marks the load as under way for the rest of the method; a plug-in that ends the program here
    // can thus be recognised at a later start.
    const PlugInTrials::StLoading loading (*m_trials, PlugInTrials::Item (known));
    juce::String error;
    auto instance =
        ZTPlugInInstance::Create (known.fileOrIdentifier, initialSampleRate, initialBlockSize, error);
    if (instance == nullptr)
        std::cerr << error << " The insert stays empty." << std::endl;
    return instance.release();
}

/** What an instance says of itself it has to look up on the disk. */
juce::PluginDescription MixerPluginManager::FindKnown (const ZTPlugInInstance& instance) const
{
    for (const auto& known : m_known.getTypes())
        if (known.name == instance.getName())
            return known;
    // Reached when the list has no plug-in of that name, for instance because a scan has dropped
    // it since the instance was made.
    return instance.getPluginDescription();
}

bool MixerPluginManager::PassesOver (const ZTPlugInInstance& instance, const juce::MemoryBlock& state) const
{
    // The trial item is the plug-in together with these settings, so a plug-in can be refused with
    // one state and still be accepted with another.
    return m_trials->isSuspect ({ FindKnown (instance), state });
}

void MixerPluginManager::RestorePluginState (ZTPlugInInstance& instance, const juce::MemoryBlock& state)
{
    if (PassesOver (instance, state))
        return m_passedOver->add (instance, state);

    // Settings that were passed over earlier for this instance are now replaced. If they were
    // kept, SavePluginState() could write them instead of the new ones.
    m_passedOver->forget (instance);
    const PlugInTrials::StLoading loading (*m_trials, { FindKnown (instance), state });
    instance.setStateInformation (state.getData(), (int) state.getSize());
}

void MixerPluginManager::SavePluginState (ZTPlugInInstance& instance, juce::MemoryBlock& state)
{
    // While passed-over settings still count, they are saved in place of the instance's own state.
    // Otherwise saving the mix would overwrite them with the values the plug-in happens to have
    // without them.
    if (const auto* wanted = m_passedOver->findSettings (instance))
        state = *wanted;
    else
        instance.getStateInformation (state);
}

void MixerPluginManager::StartHasSucceeded() { m_trials->startHasSucceeded(); }
bool MixerPluginManager::HasEndedLastStart() const { return m_trials->hasEndedLastStart(); }

void MixerPluginManager::TryAllAgain()
{
    // The order matters: the scan and the loading of the mix both ask m_trials, so its suspicions
    // have to be lifted first, and the mix can only find plug-ins that the scan has put back in
    // the list.
    m_trials->tryAllAgain();
    ScanPlugins();
    if (auto* sessions = getSessionFileManager())
        sessions->LoadMixAgain(); // with the settings that were passed over, which are known until then
    m_passedOver->forgetAll();
}

// Takes the first match in list order. If that one doesn't load, the answer is null and later
// matches are not tried.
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
    // The caller leaves out the prefix: "EQ" looks for the plug-in named "ZTK EQ".
    return CreateFirst ([name = "ZTK " + truncatedName] (const auto& known) { return known.name == name; });
}

ZTPlugInInstance* MixerPluginManager::CreatePluginFromUniqueID (const juce::String& hexText)
{
    // The text is read as hexadecimal, so "1A2B" looks for the id 6699. Text without any hex digit
    // gives 0, which is taken as no id, so that it can't match a plug-in whose id is 0.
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
    // Second try, by file name alone: "/Some/Folder/EQ.vst" matches a known EQ.vst in whatever
    // folder it is installed. It is also reached when a plug-in with the right id was found but
    // didn't load.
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
    // The flag is only touched when there is no header. The first failure sets it and goes on to
    // the message below; later ones return null here without a word.
    if (header != nullptr || std::exchange (m_headerErrorShown, true))
        return header;

    // Whichever kind has failed, the file of the line header decides whether the plug-ins are
    // missing, which is only logged, or are installed and don't start, which the user is told.
    const auto hasFile = [name = m_facts.FindRole ("line header") + ".vst"] (const juce::File& file)
    { return file.getFileName() == name; };
    const auto installed = ZTPlugInFiles::FindInstalled();
    const auto found = std::find_if (installed.begin(), installed.end(), hasFile);
    if (found == installed.end())
        std::cerr << "The plug-ins for the input channels are not installed: channels have no input stage."
                  << std::endl;
    else if (! m_trials->loadsNone() && ! IsSuspect (*found)) // else the user is asked about that
        EngineQuestions::tell ("Vidurev", headerErrorText);
    return nullptr;
}

ZTPlugInInstance* MixerPluginManager::CreateLLMPlugin() { return CreateForRole ("disk"); }

ZTPlugInInstance* MixerPluginManager::CreatePluginFromPlugin (ZTPlugInInstance& instance)
{
    auto* copy = CreatePluginFromDesc (FindKnown (instance));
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
    // The windows go first, while the instance they show still exists.
    PluginWindow::closeCurrentlyOpenWindowsFor (*instance);
    m_passedOver->forget (*instance);
    instance->Retire();
    // Ownership passes to the deleter here, so the caller must not use the pointer for anything
    // new.
    new DelayedPluginDeleter (std::unique_ptr<ZTPlugInInstance> (instance));
}

//======================================================================================================================
void MixerPluginManager::CopyPluginToPasteboard (PluginType type, ZTPlugInInstance& instance)
{
    // Description and state are copied, so the original may be destroyed before anything is
    // pasted.
    m_pasteboardPlugin = FindKnown (instance);
    m_pasteboardType = PluginSupportsType (m_pasteboardPlugin.name, kPluginPedal) ? kPluginPedal : type;
    m_pasteboardState.reset();
    instance.getStateInformation (m_pasteboardState);
}

ZTPlugInInstance* MixerPluginManager::CreatePluginFromPasteboard()
{
    // An empty file means that nothing has been copied yet.
    if (m_pasteboardPlugin.fileOrIdentifier.isEmpty())
        return nullptr;
    auto* instance = CreatePluginFromDesc (m_pasteboardPlugin);
    if (instance != nullptr)
        instance->setStateInformation (m_pasteboardState.getData(), (int) m_pasteboardState.getSize());
    return instance;
}

//======================================================================================================================
bool MixerPluginManager::PluginSupportsType (const juce::String& plugInName, PluginType type) const
{
    // One plug-in can support several types. With the category "guitar" and no role it fits as
    // insert, preamp and pedal; a plug-in with the role "line header" is an input header and is
    // never offered as an insert, whatever its category.
    const auto category = m_facts.GetTandorCategory (plugInName);
    const bool isPedal = category == "guitar" || m_facts.FitsSlot (plugInName, "pedal");
    const bool isPreamp =
        category == "preamp" || category == "guitar" || m_facts.FitsSlot (plugInName, "preamp");

    switch (type)
    {
        case kPluginInsert:
            return m_facts.GetRole (plugInName).isEmpty()
                   && (category == "normal" || category == "preamp" || category == "guitar");
        case kPluginInputHeader:
            return category == "inputHeader" || m_facts.GetRole (plugInName).endsWith ("header");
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
    found.removeIf ([&] (const auto& plugIn) { return ! PluginSupportsType (plugIn.name, type); });
    // Natural order compares numbers by value, so "Delay 2" comes before "Delay 10".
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
    // One pass fills all four lists, so the same index means the same plug-in in each of them.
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
    // The item id holds the position in the whole list, not among the plug-ins shown, so that the
    // selection can be resolved without knowing the type. The fourth known plug-in gets 1111819252
    // + 3 = 1111819255, even if it is the first in the menu. The list must not change between
    // building the menu and using the selection.
    const auto known = m_known.getTypes();
    for (const auto& plugIn : FindPlugins (type))
        for (int i = 0; i < known.size(); ++i)
            if (known.getReference (i).isDuplicateOf (plugIn))
                menu.addItem (firstMenuItem + i, ZTPlugInFiles::TruncatePluginName (plugIn.name));
}

ZTPlugInInstance* MixerPluginManager::CreatePluginFromMenuSelection (int itemId)
{
    const auto known = m_known.getTypes();
    // Calculated in 64 bits because a very low item id would overflow an int. An id of 0 gives a
    // negative index and so null.
    const auto index = (juce::int64) itemId - firstMenuItem;
    return juce::isPositiveAndBelow (index, (juce::int64) known.size())
               ? CreatePluginFromDesc (known[(int) index])
               : nullptr;
}

const PlugInSteps& MixerPluginManager::GetParameterSteps (const juce::String& plugInName)
{
    // The file is read only when a name is asked for the first time. An unknown name gets an entry
    // too, with default steps, and isn't looked up again until ScanPlugins() clears the map.
    // Adding further names leaves the returned reference valid.
    const auto [steps, isNew] = m_steps.try_emplace (plugInName);
    if (isNew)
        for (const auto& known : m_known.getTypes())
            if (known.name == plugInName)
                steps->second = ReadPlugInSteps (known.fileOrIdentifier);
    return steps->second;
}
