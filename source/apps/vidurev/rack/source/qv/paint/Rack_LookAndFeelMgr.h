#pragma once

#include "paint/Rack_BackgroundInfo.h"
#include "paint/Rack_ButtonInfo.h"
#include "paint/Rack_FaderInfo.h"
#include "paint/Rack_FontInfo.h"
#include "paint/Rack_InsertInfo.h"
#include "paint/Rack_KnobInfo.h"
#include "paint/Rack_MeterInfo.h"

/** The skin: what "LookAndFeel.txt" says about every control, found by the name of its record.

    Records live until the program shuts down, so their users may keep pointers to them. An unknown name gives null;
    the first time that is told on standard error.
*/
class Rack_LookAndFeelMgr : public juce::DeletedAtShutdown
{
public:
    /** Kinds of records; the same name may stand in several. */
    enum EType
    {
        kButtons,
        kKnobs,
        kBackgrounds,
        kFonts,
        kFaders,
        kInserts,
        kMeters,
        kNumTypes
    };

    /** Made, but not loaded, by the first call. */
    static Rack_LookAndFeelMgr* Get();

    ~Rack_LookAndFeelMgr() override;

    void Initialize();

    /** Reads the file for those kinds that it hasn't given so far. */
    void LoadLookAndFeel();
    void LoadLookAndFeelTypes (EType, const juce::var& section);
    void LoadLookAndFeelInfo (EType, const juce::String& name, const juce::var& record);

    Rack_LookAndFeelInfo* GetLookAndFeelInfo (EType, const juce::String& name);
    Rack_ButtonInfo* GetButtonInfo (const juce::String& name);
    Rack_KnobInfo* GetKnobInfo (const juce::String& name);
    Rack_BackgroundInfo* GetBackgroundInfo (const juce::String& name);
    Rack_FontInfo* GetFontInfo (const juce::String& name);
    Rack_FaderInfo* GetFaderInfo (const juce::String& name);
    Rack_InsertInfo* GetInsertInfo (const juce::String& name);
    Rack_MeterInfo* GetMeterInfo (const juce::String& name);

    /** The folder of the file and of the pictures that it names: the user's own, or the installed one when there is none
        that can be read. What the user's own doesn't have comes from the installed one, records and pictures alike. */
    static juce::String GetLookAndFeelDir();
    static juce::String GetInstalledDir();

private:
    using Key = std::pair<EType, juce::String>;

    template <typename Record>
    Record* get (EType, const juce::String& name);

    Rack_LookAndFeelMgr() = default;

    /** The whole file; void when it can't be read, which is told once for each. */
    juce::var readSkin (const juce::String& folder);
    void loadRecords (EType, const juce::var& section);

    std::set<EType> loaded;
    std::map<Key, std::unique_ptr<Rack_LookAndFeelInfo>> records;
    std::set<Key> missing;             ///< those that have been told
    std::set<juce::String> unreadable; ///< files that have been told
    juce::String folderInUse;          ///< empty until a file has been read

    static Rack_LookAndFeelMgr* sLookAndFeelMgr;

    JUCE_DECLARE_NON_COPYABLE (Rack_LookAndFeelMgr)
};
