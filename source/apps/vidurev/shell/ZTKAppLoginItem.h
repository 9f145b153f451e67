#pragma once

/** Starts the engine when its user logs in. */
class ZTKAppLoginItem
{
public:
    /** Both answer whether the desktop's list of login items is as asked for. */
    bool AddAppToLoginItems();
    bool RemoveAppFromLoginItems();
};
