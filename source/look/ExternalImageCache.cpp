#include "look/ExternalImageCache.h"

#include "platform/app/ZTPng.h"
#include "platform/ZTFolders.h"

namespace juce
{
namespace
{
struct Settings
{
    File folder;
    String extension;
    bool initialised = false;
};

Settings& settings()
{
    static Settings all;
    return all;
}
} // namespace

void ExternalImageCache::init()
{
    if (! std::exchange (settings().initialised, true))
    {
        setImageFolder (File (ZTFolders::installedSupport()));
        setImageExtension (".bmp");
    }
}

void ExternalImageCache::setImageFolder (const File& folder) { settings().folder = folder; }
void ExternalImageCache::setImageExtension (const String& extension) { settings().extension = extension; }
File ExternalImageCache::getImageFolder() { return settings().folder; }
String ExternalImageCache::getImageExtension() { return settings().extension; }

Image ExternalImageCache::getFromResourceOrFilename (int resourceId, const String& name)
{
    if (resourceId != 0)
        if (auto image = getFromResource (resourceId); image.isValid())
            return image;

    const auto file = getImageFolder().getChildFile (name + getImageExtension());
    if (auto cached = ImageCache::getFromHashCode (file.hashCode64()); cached.isValid())
        return cached;

    // Whatever its name says, the file holds a PNG.
    const auto image = ZTPng::load (file);
    ImageCache::addImageToCache (image, file.hashCode64());
    return image;
}

Image ExternalImageCache::getFromResource (int resourceId)
{
    if (auto cached = ImageCache::getFromHashCode (resourceId); cached.isValid())
        return cached;

    GraphicsResource resource (resourceId);
    if (! resource.getResource (true))
        return {};

    const auto image =
        ImageFileFormat::loadFrom (resource.lockResource(), static_cast<size_t> (resource.size()));
    ImageCache::addImageToCache (image, resourceId);
    resource.unlockResource();
    return image;
}
} // namespace juce
