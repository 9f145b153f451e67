#include "platform/app/ZTStatusArea.h"

#include "platform/app/ToolkitDisplay.h"

unsigned long ZTStatusArea::find()
{
    auto* display = ToolkitDisplay();
    if (display == nullptr)
        return 0;
    const auto name = "_NET_SYSTEM_TRAY_S" + std::to_string (DefaultScreen (display));
    return ::XGetSelectionOwner (display, ::XInternAtom (display, name.c_str(), False));
}
