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

constexpr const char* unit = "zt-mixer-engine.service";

/** Whether the service manager knows the engine, which it then starts anew after a crash, with the driver before it. */
bool IsService()
{
    juce::ChildProcess manager;
    return manager.start (
               juce::StringArray{ "systemctl", "--user", "show", "--property=LoadState", "--value", unit },
               juce::ChildProcess::wantStdOut)
           && manager.readAllProcessOutput().trim() == "loaded";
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
    const auto program = juce::File::getSpecialLocation (juce::File::hostApplicationPath).getFullPathName();
    const auto quoted =
        "\"" + program.replace ("\\", "\\\\").replace ("\"", "\\\"").replace ("%", "%%") + "\" -silent";
    const auto entry = "[Desktop Entry]\nType=Application\nName=ZT Mixer Engine\nExec="
                       + (IsService() ? "systemctl --user start " + juce::String (unit) : quoted)
                       + "\nTryExec=" + program + "\n";
    return TellFailure (
        ZTFileOps::writeWhole (DesktopEntry().getFullPathName().toStdString(), entry.toStdString()));
}

bool ZTKAppLoginItem::RemoveAppFromLoginItems() { return TellFailure (DesktopEntry().deleteFile()); }
