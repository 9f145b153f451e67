/*
 * Reads the skin's JSON into one record per kind and name, and hands those records out by name. A
 * load takes up to two files, that of the folder in use and the installed one, whose records fill
 * in what the first lacks. The table of kinds leads from a section of the file to the class of its
 * records, and a parent's fields are copied before the record's own are read. A lookup reads no
 * file, so it gives null until a load has succeeded.
 */
#include "paint/Rack_LookAndFeelMgr.h"

#include "platform/app/ZTSafeParser.h"
#include "shared/ZTKFilePaths.h"

namespace
{
using Info = std::unique_ptr<Rack_LookAndFeelInfo>;

template <typename Record>
Info make (const juce::String& name)
{
    return std::make_unique<Record> (name);
}

struct Kind
{
    const char* section;
    Info (*makeRecord) (const juce::String& name);
};

/** By their numbers, which is also the order in which they are read. */
constexpr Kind sLookAndFeelTypes[Rack_LookAndFeelMgr::kNumTypes] = {
    { "Buttons", make<Rack_ButtonInfo> },         { "Knobs", make<Rack_KnobInfo> },
    { "Backgrounds", make<Rack_BackgroundInfo> }, { "Fonts", make<Rack_FontInfo> },
    { "Faders", make<Rack_FaderInfo> },           { "Inserts", make<Rack_InsertInfo> },
    { "Meters", make<Rack_MeterInfo> },
};
} // namespace

Rack_LookAndFeelMgr* Rack_LookAndFeelMgr::sLookAndFeelMgr = nullptr;

Rack_LookAndFeelMgr* Rack_LookAndFeelMgr::Get()
{
    if (sLookAndFeelMgr == nullptr)
        sLookAndFeelMgr = new Rack_LookAndFeelMgr();

    return sLookAndFeelMgr;
}

// DeletedAtShutdown deletes the object; clearing the pointer keeps Get() from returning a dead
// one.
Rack_LookAndFeelMgr::~Rack_LookAndFeelMgr() { sLookAndFeelMgr = nullptr; }

juce::String Rack_LookAndFeelMgr::GetLookAndFeelDir()
{
    // Empty until a load succeeds, after which the folder chosen by that load wins over the path.
    const auto& inUse = Get()->folderInUse;
    return inUse.isNotEmpty() ? inUse : GetZTKFilePath (kPathLookAndFeel);
}

juce::String Rack_LookAndFeelMgr::GetInstalledDir() { return GetAppResourceDirPath ("LookAndFeel", false); }

void Rack_LookAndFeelMgr::Initialize() { LoadLookAndFeel(); }

juce::var Rack_LookAndFeelMgr::readSkin (const juce::String& folder)
{
    const juce::File file (folder + juce::File::getSeparatorString() + "LookAndFeel.txt");
    auto skin = ZTSafeParser::parseJson (file.loadFileAsString());
    // An array or a plain value has no sections, so only an object counts as read.
    if (skin.getDynamicObject() != nullptr)
        return skin;

    if (unreadable.insert (file.getFullPathName()).second)
        std::fprintf (stderr, "The console's skin can't be read from %s.\n",
                      file.getFullPathName().toRawUTF8());
    return {};
}

void Rack_LookAndFeelMgr::LoadLookAndFeel()
{
    JUCE_ASSERT_MESSAGE_MANAGER_IS_LOCKED

    if (loaded.size() == kNumTypes)
        return;

    const auto folder = GetLookAndFeelDir(), installedFolder = GetInstalledDir();
    // When both folders are the same, the file is read just once, as the installed one.
    const auto own = folder != installedFolder ? readSkin (folder) : juce::var();
    const auto installed = readSkin (installedFolder);
    // Nothing is marked as loaded here, so a later call tries again.
    if (own.isVoid() && installed.isVoid())
        return;

    folderInUse = own.isVoid() ? installedFolder : folder;
    for (int i = 0; i < kNumTypes; ++i)
    {
        const auto type = static_cast<EType> (i);
        const auto ownSection = own.getProperty (sLookAndFeelTypes[i].section, {}),
                   section = installed.getProperty (sLookAndFeelTypes[i].section, {});
        // Installed records go in first, without marking the kind as loaded, and the user's then
        // replace those of the same name. With A and B installed and B and C in the user's file, A
        // stays, B is the user's and C is added. A user's record can thus have an installed one as
        // its parent.
        if (loaded.count (type) == 0 && ! ownSection.isVoid())
            loadRecords (type, section);
        if (! ownSection.isVoid() || ! section.isVoid())
            LoadLookAndFeelTypes (type, ownSection.isVoid() ? section : ownSection);
    }
}

void Rack_LookAndFeelMgr::LoadLookAndFeelTypes (EType type, const juce::var& section)
{
    // A kind that is already in the set is skipped, as a second load would destroy records to
    // which others may hold pointers.
    if (loaded.insert (type).second)
        loadRecords (type, section);
}

void Rack_LookAndFeelMgr::loadRecords (EType type, const juce::var& section)
{
    if (auto* object = section.getDynamicObject())
        for (const auto& [name, record] : object->getProperties())
            LoadLookAndFeelInfo (type, name.toString(), record);
}

void Rack_LookAndFeelMgr::LoadLookAndFeelInfo (EType type, const juce::String& name, const juce::var& record)
{
    auto info = sLookAndFeelTypes[type].makeRecord (name);

    // Only a record that stands earlier is complete, and only such a one is found here.
    if (const auto parent = record.getProperty ("parent", {}); ! parent.isVoid())
        if (const auto found = records.find ({ type, parent.toString() }); found != records.end())
            info->CopyParent (found->second.get());

    info->Load (record);
    // This destroys an earlier record of the same name, which may be the very parent copied above,
    // so it has to come last.
    records[{ type, name }] = std::move (info);
}

Rack_LookAndFeelInfo* Rack_LookAndFeelMgr::GetLookAndFeelInfo (EType type, const juce::String& name)
{
    const Key key{ type, name };
    if (const auto found = records.find (key); found != records.end())
        return found->second.get();

    // Before a load every name would be missing, so nothing is told or remembered until then.
    if (folderInUse.isNotEmpty() && name.isNotEmpty() && missing.insert (key).second)
        std::fprintf (stderr, "The skin has no record \"%s\" in \"%s\".\n", name.toRawUTF8(),
                      sLookAndFeelTypes[type].section);
    return nullptr;
}

template <typename Record>
Record* Rack_LookAndFeelMgr::get (EType type, const juce::String& name)
{
    // The cast is unchecked: the kind must be the one for which the table makes this class. Null
    // stays null.
    return static_cast<Record*> (GetLookAndFeelInfo (type, name));
}

// clang-format off
Rack_ButtonInfo*     Rack_LookAndFeelMgr::GetButtonInfo     (const juce::String& name) { return get<Rack_ButtonInfo> (kButtons, name); }
Rack_KnobInfo*       Rack_LookAndFeelMgr::GetKnobInfo       (const juce::String& name) { return get<Rack_KnobInfo> (kKnobs, name); }
Rack_BackgroundInfo* Rack_LookAndFeelMgr::GetBackgroundInfo (const juce::String& name) { return get<Rack_BackgroundInfo> (kBackgrounds, name); }
Rack_FontInfo*       Rack_LookAndFeelMgr::GetFontInfo       (const juce::String& name) { return get<Rack_FontInfo> (kFonts, name); }
Rack_FaderInfo*      Rack_LookAndFeelMgr::GetFaderInfo      (const juce::String& name) { return get<Rack_FaderInfo> (kFaders, name); }
Rack_InsertInfo*     Rack_LookAndFeelMgr::GetInsertInfo     (const juce::String& name) { return get<Rack_InsertInfo> (kInserts, name); }
Rack_MeterInfo*      Rack_LookAndFeelMgr::GetMeterInfo      (const juce::String& name) { return get<Rack_MeterInfo> (kMeters, name); }
// clang-format on
