#pragma once

#include <string>

/** Where this system keeps its files. No other code names a path.

    Every answer is an absolute path without a trailing slash. The folders are made when they are first asked
    for; one that cannot be made is reported by whoever writes into it.
*/
namespace ZTFolders
{
/** Settings files of all programs. */
std::string preferences();

/** Sessions and whatever else the user opens by hand. */
std::string documents();

/** Presets, skins and other files that programs share. */
std::string support();

/** Where the product is installed: the nearest folder above the file that this code belongs to, program or library,
    that holds the product's "share". A build folder counts too. A plug-in that was copied elsewhere goes by the library that
    it stands on. */
std::string prefix();

/** Like support(), but read-only and filled by the installation; $ZTK_INSTALL_SUPPORT names another one. */
std::string installedSupport();

std::string logs();
std::string caches();

/** Where the desktop looks for programs to start at login. */
std::string autostart();

/** Pipes, sockets and locks of this user. Empty when no folder that belongs to this user alone can be had. */
std::string runtime();

std::string home();

/** Makes a folder, and returns its path. Where the first thread waits for no disk, it does so once. */
std::string made (const std::string& path);

/** The program's first thread waits for no disk that gives no answer: all its windows and clients would wait along. Call it
    before there is another thread. */
void goOnWithoutDisk();
bool goesOnWithoutDisk();

/** Whether the disk with these folders answers. While it doesn't, the first thread goes by what it knows, and asks again later.
    All others wait here until it does: not with a lock in hand. True at once in programs that wait for their disk. */
bool answer();
} // namespace ZTFolders
