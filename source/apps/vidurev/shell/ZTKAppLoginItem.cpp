#include "shell/ZTKAppLoginItem.h"

#include "platform/ZTFileOps.h"
#include "platform/ZTFolders.h"
#include "ZTToolkit.h"

namespace
{
juce::File DesktopEntry()
{
    return juce::File (juce::String (ZTFolders::autostart())).getChildFile ("zt-mixer-engine.desktop");
}

bool TellFailure (bool done)
{
    if (! done)
        std::fprintf (stderr, "The login item %s could not be changed.\n",
                      DesktopEntry().getFullPathName().toRawUTF8());
    return done;
}
} // namespace

bool ZTKAppLoginItem::AddAppToLoginItems()
{
    const auto program = juce::File::getSpecialLocation (juce::File::currentExecutableFile).getFullPathName();
    const auto entry = "[Desktop Entry]\nType=Application\nName=ZT Mixer Engine\nExec=\""
                       + program.replace ("\\", "\\\\").replace ("\"", "\\\"").replace ("%", "%%")
                       + "\" -silent\n";
    return TellFailure (
        ZTFileOps::writeWhole (DesktopEntry().getFullPathName().toStdString(), entry.toStdString()));
}

bool ZTKAppLoginItem::RemoveAppFromLoginItems() { return TellFailure (DesktopEntry().deleteFile()); }
