#pragma once

/** Keeps the toolkit running for the plug-in bar, as InitPluginBarSupport() and StopPluginBarSupport() do, and gives
    back just what it took: the user's setting may have changed since. */
class StPluginBarSupport
{
public:
    StPluginBarSupport();
    ~StPluginBarSupport();
    StPluginBarSupport (const StPluginBarSupport&) = delete;
    StPluginBarSupport& operator= (const StPluginBarSupport&) = delete;

private:
    const bool isCounted;
};
