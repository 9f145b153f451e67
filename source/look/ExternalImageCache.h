#pragma once

#include "ZTToolkit.h"

namespace juce
{
/** Finds pictures by name in a folder, and keeps them in the toolkit's image cache. Message thread only. */
class ExternalImageCache
{
public:
    /** Takes the folder of installed files, and ".bmp". Later calls do nothing. */
    static void init();

    static void setImageFolder (const File&);
    static void setImageExtension (const String&);
    static File getImageFolder();
    static String getImageExtension();

    /** The numbered resource, unless the number is 0, else the file. An empty picture when there is neither. */
    static Image getFromResourceOrFilename (int resourceId, const String& name);
    static Image getFromResource (int resourceId);
};

/** A numbered resource inside the program's file. There are none on this system, so all stay empty. */
class Resource
{
public:
    explicit Resource (int resourceId) : id (resourceId) {}
    virtual ~Resource() = default;

    virtual bool getResource (bool) { return false; }
    virtual const void* lockResource() { return nullptr; }
    virtual void unlockResource() {}
    virtual int size() { return 0; }
    virtual const void* findResource() = 0;

protected:
    const int id;
};

class GraphicsResource : public Resource
{
public:
    using Resource::Resource;
    const void* findResource() override { return nullptr; }
};

class DataResource : public Resource
{
public:
    using Resource::Resource;
    const void* findResource() override { return nullptr; }
};
} // namespace juce
