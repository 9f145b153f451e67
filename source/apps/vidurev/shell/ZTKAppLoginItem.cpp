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
} // namespace

bool ZTKAppLoginItem::AddAppToLoginItems()
{
    const auto program = juce::File::getSpecialLocation (juce::File::currentExecutableFile).getFullPathName();
    const auto entry = "[Desktop Entry]\nType=Application\nName=ZT Mixer Engine\nExec=\""
                       + program.replace ("\\", "\\\\").replace ("\"", "\\\"").replace ("%", "%%")
                       + "\" -silent\n";
    return ZTFileOps::writeWhole (DesktopEntry().getFullPathName().toStdString(), entry.toStdString());
}

bool ZTKAppLoginItem::RemoveAppFromLoginItems() { return DesktopEntry().deleteFile(); }
