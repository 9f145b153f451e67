#pragma once

#include "ZTToolkit.h"

#include <map>
#include <set>

/** The icons of plug-ins, from PNG files named after them. Each file is read at most once, each paler copy made once.

    Message thread only.
*/
class Rack_PlugInImages : private juce::DeletedAtShutdown
{
public:
    static Rack_PlugInImages& get();
    ~Rack_PlugInImages() override;

    /** The icon of the plug-in, with or without "ZTK " before its name; null when there is none. Its owner stays here. */
    static juce::Image* GetImage (const juce::String& name, float opacity);

    /** Reads the whole folder and adds every icon, the paler ones too. */
    void getImages (std::vector<juce::Image*>&);
    int size() const { return static_cast<int> (images.size()); }

private:
    using Key = std::pair<juce::String, float>; ///< name and opacity

    juce::Image* findImage (const juce::String& name, float opacity);
    juce::Image* getImage (const juce::String& name, float opacity);
    void loadImage (const juce::String& name);
    bool loadImageFile (const juce::File&);

    std::map<Key, juce::Image> images;
    std::set<juce::File> triedFiles;
    juce::Image missingImage; ///< stands in for icons that aren't there, once its own file has been read

    static Rack_PlugInImages* instance;
};
