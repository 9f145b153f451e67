#pragma once

#include "ZTToolkit.h"

#include <future>

/** A settings file in the toolkit's own form, for texts that anybody may have set.

    The toolkit's save() hands every text to its XML parser, which a crafted one brings down, and so it is switched
    off here. A file that can't be read counts as empty and is kept as ".bad".
*/
class ZTSettingsFile : public juce::PropertiesFile
{
public:
    enum class Saves
    {
        whenTold,
        everyChange
    };

    explicit ZTSettingsFile (const juce::File&, Saves = Saves::whenTold);

    /** Saves what has not been saved. */
    ~ZTSettingsFile() override;

    /** False when the file could not be written; it is then as it was. */
    bool save();
    bool saveIfNeeded();

    /** The same without waiting for the folder, whose server may give no answer. What can't be written is tried again by the next
        call. */
    void saveInBackgroundIfNeeded();

protected:
    void propertyChanged() override;

private:
    std::string makeText();

    /** What the background was refused has to be saved again. */
    void awaitBackground();

    const Saves saves;
    std::future<bool> written;

    JUCE_DECLARE_WEAK_REFERENCEABLE (ZTSettingsFile)
};
