#pragma once

#include "platform/app/ZTDialogs.h"

#include <memory>

class CZTKPlug;
struct ZTKPreset;

/** Saves and loads the settings of a plug-in's effect, and copies them to other effects of its kind through a file.

    What asks the user does so on the toolkit's thread and returns at once; everything else belongs to the host's.
*/
class ZTKPresets
{
public:
    explicit ZTKPresets (CZTKPlug&);
    ~ZTKPresets();

    void loadVSTPreset();
    void saveVSTPreset();
    /** Closes this plug-in's dialog, as the editor that it belongs to closes. */
    void stopAsking();

    // These answer whether they did it. A file that can't be used changes nothing.
    bool copyVSTPreset();
    bool pasteVSTPreset();
    bool loadVSTPresetFromFile (const juce::File&);
    /** Without a name, under that of the current program. */
    bool saveVSTPresetToFile (const juce::File&, const juce::String& name = {});

    /** Any thread. */
    bool isClipboardPasteAvailable();

    /** Where the plug-in's presets lie. The folder is made when it is missing. */
    juce::File getPresetFolderPath();

private:
    struct Link;

    juce::String getCurrentProgramName();
    juce::File getProposedFile();
    /** Whether a file begins as a preset of this plug-in. */
    bool checkHeaderForFile (const juce::File&);
    ZTKPreset getCurrentProgram (const juce::String& name);

    /** Has the user choose a file on the toolkit's thread, and goes on with it on the host's. */
    using Ask = ZTOpenDialog (*) (const juce::File& proposed, ZTDialogs::Chosen);
    void choose (Ask, void (ZTKPresets::*use) (const juce::File& chosen));
    void loadChosen (const juce::File&);
    void saveChosen (const juce::File&);

    CZTKPlug& plug;
    const std::shared_ptr<Link> link;

    JUCE_DECLARE_NON_COPYABLE (ZTKPresets)
};
