/*
 * Writes the files of the build; texts and pictures are turned into bytes and end in write(). That
 * leaves a file with equal bytes untouched, and otherwise creates the folder if need be and
 * replaces the file.
 */
#include "paint/ZTFiles.h"

#include <iostream>

namespace ZTFiles
{
bool write (const juce::File& file, const void* data, size_t size)
{
    juce::MemoryBlock old;
    // A file that doesn't exist yet fails to load and so goes on to be written.
    if (file.loadFileAsData (old) && old.matches (data, size))
        return true;
    if (file.getParentDirectory().createDirectory().wasOk() && file.replaceWithData (data, size))
        return true;
    std::cerr << file.getFullPathName() << " can't be written\n";
    return false;
}

bool writeText (const juce::File& file, const juce::String& text)
{
    return write (file, text.toRawUTF8(), text.getNumBytesAsUTF8());
}

bool writePicture (const juce::File& file, const juce::Image& image)
{
    juce::MemoryOutputStream data;
    juce::PNGImageFormat().writeImageToStream (image, data);
    return write (file, data.getData(), data.getDataSize());
}
} // namespace ZTFiles
