#pragma once

#include "ZTToolkit.h"

/** What a component looks like now. With $ZT_PICTURES it is also kept in that folder, as a file of that name. */
inline juce::Image takePicture (juce::Component& component, const juce::String& name)
{
    const auto picture = component.createComponentSnapshot (component.getLocalBounds());
    const auto folder = juce::SystemStats::getEnvironmentVariable ("ZT_PICTURES", {});
    if (folder.isEmpty())
        return picture;

    const auto file =
        juce::File::getCurrentWorkingDirectory().getChildFile (folder).getChildFile (name + ".png");
    file.getParentDirectory().createDirectory();
    file.deleteFile();
    juce::FileOutputStream stream (file);
    juce::PNGImageFormat().writeImageToStream (picture, stream);
    return picture;
}
