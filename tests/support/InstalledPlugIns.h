#pragma once

#include "shared/ZTPlugInFiles.h"
#include "shared/ZTPlugInInstance.h"
#include "support/BinFolder.h"
#include "support/PrivateHome.h"
#include "support/TestPlugIn.h"
#include "ZTToolkit.h"

/** A home folder of its own with copies of the test plug-in installed under several names. */
class InstalledPlugIns
{
public:
    explicit InstalledPlugIns (const juce::StringArray& names)
    {
        folder().createDirectory();
        for (const auto& name : names)
            install (name);
    }

    static juce::File original() { return juce::File (BinFolder()).getChildFile ("test-plugin.vst"); }
    static juce::File folder() { return ZTPlugInFiles::PlugIns(); }
    static void install (const juce::String& name)
    {
        original().copyFileTo (folder().getChildFile (name + ".vst"));
    }

    /** What a running one has seen. */
    static TestPlugInLog& logOf (ZTPlugInInstance& plugIn)
    {
        TestPlugInLog* log = nullptr;
        plugIn.vendorSpecific (TestPlugInLog::request, 0, &log);
        return *log;
    }

    /** Gives a plug-in a role or category, as the list beside the plug-ins does. */
    static void describe (const char* json)
    {
        folder().getChildFile ("Plug-Ins.json").replaceWithText (json);
    }

private:
    PrivateHome home;
};
