#pragma once

#include "interface/ZTKPlugInterfaces.h"

#include <climits>

/** For hosts that load the maker's plug-ins: their files, their folders, and pages for people. */

/** A file or folder. */
struct FSRef
{
    char path[PATH_MAX];
};

/** A plug-in's file that has been loaded. */
struct ZTKBundle;

extern "C"
{
    /** Loads NAME.vst from a folder, which may be a link to a file elsewhere. 1 for success. Another maker's file is
        only loaded when the caller doesn't care. */
    ZTK_EXPORT uint8_t FindMachOPlugin (const char* name, const FSRef* folder, ZTKBundle** bundle,
                                        uint8_t ignored, uint8_t skipCreatorCheck);

    /** Makes an effect. What the plug-in returns may be null; it is when that was no effect, and then `resources`
        becomes -1. */
    ZTK_EXPORT ZTVst2::AEffect* LoadMachOPlugin (ZTVst2::audioMasterCallback, ZTKBundle*, int* resources);
    ZTK_EXPORT bool UnloadMachOPlugin (ZTKBundle*, int resources);

    // Folders are made when they are missing. All answer 0 for success.

    /** What the maker's programs share. */
    ZTK_EXPORT int GetZTAppSupportSubfolderRef (FSRef*);
    ZTK_EXPORT int GetZTPresetsFolderRef (FSRef*);
    /** The presets of one plug-in. */
    ZTK_EXPORT int GetPluginPresetFolderRef (const char* name, FSRef*);
    ZTK_EXPORT int GetZTK2PluginsFolderRef (FSRef*);

    /** Opens a web page, or a file by its path or URL, with the user's program for it. 0 for success. */
    ZTK_EXPORT int OsOpenUrl (const char* url);

    ZTK_EXPORT void* getPluginClassObject (ZTVst2::AEffect*);
}
