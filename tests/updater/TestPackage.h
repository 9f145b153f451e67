#pragma once

#include "updater/ZipMaker.h"

#include "platform/ZTFolders.h"

/** A package with every kind of content; all its files hold the version's text. */
inline ZipMaker makePackage (const std::string& version, const std::string& product = "Tube")
{
    return ZipMaker()
        .file ("manifest.json", "{ \"name\": \"" + product + "\" }")
        .file ("version/dsp.bin", version)
        .file ("bin/Release-VST/ZTK " + product + ".vst", version, S_IFREG | 0755)
        .file ("bin/Release-VST-Select/" + product + ": #1.vst", version)
        .file ("bin/Release-VST-Mono/" + product + " Mono.vst", version)
        .file ("bin/Release-AU-Select/" + product + ".component/Versions/A/code", version)
        .link ("bin/Release-AU-Select/" + product + ".component/Current", "Versions/A")
        .file ("bin/Debug-AAX-Select/" + product + ".aaxplugin", version)
        .file ("bin/Release-RTAS/" + product + ".dpm", version)
        .file ("presets/VST/" + product + "/Warm.fxp", version)
        .file ("presets/VST/" + product + "/Cold.fxp", version)
        .file ("presets/AAX-Mac/" + product + "/Warm.tfx", version)
        .file ("docs/" + product + ".txt", version)
        .file ("images/" + product + ".png", version)
        .file ("images/._" + product + ".png", "shadow");
}

inline juce::File inHome (const juce::String& path)
{
    return juce::File (ZTFolders::home()).getChildFile (path);
}
inline juce::File inSupport (const juce::String& path)
{
    return juce::File (ZTFolders::support()).getChildFile (path);
}
