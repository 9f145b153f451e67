#include "plugins/Rack_PlugInImages.h"

#include "platform/app/ZTPng.h"
#include "platform/ZTSafeName.h"
#include "shared/ZTKFilePaths.h"

Rack_PlugInImages* Rack_PlugInImages::instance = nullptr;

/** The name as it was asked for, and the same with or without the maker's prefix. */
static std::array<juce::String, 2> bothNames (const juce::String& name)
{
    const juce::String prefix = "ZTK ";
    return { name, name.startsWith (prefix) ? name.substring (prefix.length()) : prefix + name };
}

Rack_PlugInImages& Rack_PlugInImages::get()
{
    if (instance == nullptr)
        instance = new Rack_PlugInImages();
    return *instance;
}

Rack_PlugInImages::~Rack_PlugInImages() { instance = nullptr; }

juce::Image* Rack_PlugInImages::GetImage (const juce::String& name, float opacity)
{
    return get().getImage (name, opacity);
}

juce::Image* Rack_PlugInImages::findImage (const juce::String& name, float opacity)
{
    for (const auto& either : bothNames (name))
        if (const auto found = images.find ({ either, opacity }); found != images.end())
            return &found->second;
    return nullptr;
}

juce::Image* Rack_PlugInImages::getImage (const juce::String& name, float opacity)
{
    if (auto* image = findImage (name, opacity))
        return image;

    if (opacity == 1.0f)
    {
        loadImage (name);
        if (auto* image = findImage (name, opacity))
            return image;
        loadImage ("MissingImage");
        return missingImage.isValid() ? &missingImage : nullptr;
    }

    auto* opaque = getImage (name, 1.0f);
    if (opaque == nullptr)
        return nullptr;

    auto paler = opaque->convertedToFormat (juce::Image::ARGB).createCopy();
    paler.multiplyAllAlphas (opacity);
    return &images.emplace (Key{ name, opacity }, paler).first->second;
}

void Rack_PlugInImages::loadImage (const juce::String& name)
{
    if (! ZTSafeName::isSafePart (name.toStdString()))
        return;

    // Packages bring their own into the user's folder, which holds no others.
    for (const juce::File& folder : { juce::File (GetZTKFilePath (kPathPluginIcons)),
                                      juce::File (GetAppResourceDirPath ("Plug-In Icons", false)) })
        for (const auto& either : bothNames (name))
            if (loadImageFile (folder.getChildFile (either + ".png")))
                return;
}

/** True for a file that is there, even when it holds no picture. */
bool Rack_PlugInImages::loadImageFile (const juce::File& file)
{
    if (! file.existsAsFile())
        return false;
    if (! triedFiles.insert (file).second)
        return true;

    const auto image = ZTPng::load (file);
    const auto name = file.getFileNameWithoutExtension();

    if (image.isValid() && name == "MissingImage")
        missingImage = image;
    else if (image.isValid())
        images.emplace (Key{ name, 1.0f }, image);
    return true;
}

void Rack_PlugInImages::getImages (std::vector<juce::Image*>& result)
{
    const juce::File folder (GetZTKFilePath (kPathPluginIcons));
    for (const auto& file : folder.findChildFiles (juce::File::findFiles, false))
        if (file.getFileExtension() == ".png")
            loadImageFile (file);

    for (auto& entry : images)
        result.push_back (&entry.second);
}
