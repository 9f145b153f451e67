#pragma once

#include "ZTToolkit.h"

/** The folders and files that programs of this system name to one another by number. */
enum ZTKFilePath : int
{
    kPathAppInstall = 0,
    kPathDocumentation = 1,
    kPathAppSupport = 2,
    kPathLumbrel = 3,
    kPathZTK2Plugins = 4, ///< as are 14, 15 and 24
    kPathZTK3Plugins = 5,
    kPathLumbrelPlugins = 6,
    kPathPlugins = 7,
    kPathSessions = 8,
    kPathPluginClipboard = 9,
    kPathLookAndFeel = 10,
    kPathFonts = 11,
    kPathLocalization = 12,
    kPathPluginIcons = 13,
    kPathVSTSelectPlugins = 16,
    kPathVSTMonoPlugins = 17,
    kPathAudioUnits = 18,
    kPathAAXPlugins = 19,
    kPathRTASPlugins = 20,
    kPathVSTPresets = 21,
    kPathAAXPresets = 22,
    kPathRTASPresets = 23,
    kPathUpdaterDist = 25,
    kPathInstallManifest = 26
};

/** The path without a trailing separator, empty for a number that is not known. The RTAS presets have a second folder,
    for the user alone. */
juce::String GetZTKFilePath (int kind, bool ofUser = false);

/** A resource folder: the user's own where it exists, if that is allowed, else the installed one. */
juce::String GetAppResourceDirPath (const juce::String& name, bool allowSupport);
