#include "platform/aax/AAX_CEffectGUI_Cocoa.h"

#include <X11/Xlib.h>

AAX_CEffectGUI_Cocoa::~AAX_CEffectGUI_Cocoa() { AAX_CEffectGUI_Cocoa::DeleteViewContainer(); }

AAX_Result AAX_CEffectGUI_Cocoa::SetViewContainer (NativeView hostWindow)
{
    if (view != 0)
        DeleteViewContainer();
    host = hostWindow;
    if (host != 0)
        CreateViewContainer();
    return host == 0 || view != 0 ? AAX_SUCCESS : AAX_ERROR_NULL_OBJECT;
}

void AAX_CEffectGUI_Cocoa::CreateViewContainer()
{
    auto* connection = XOpenDisplay (nullptr);
    if (connection == nullptr)
        return;
    display = connection;
    view = XCreateSimpleWindow (connection, host, 0, 0, 1, 1, 0, 0, 0);
    XMapWindow (connection, view);
    XSync (connection, False);
    CreateViewContents();
}

void AAX_CEffectGUI_Cocoa::SetNativeViewSize (const AAX_Point& size)
{
    auto* connection = static_cast<Display*> (display);
    if (connection == nullptr || size.horz < 1 || size.vert < 1)
        return;
    XResizeWindow (connection, view, (unsigned) size.horz, (unsigned) size.vert);
    XSync (connection, False);
}

void AAX_CEffectGUI_Cocoa::DeleteViewContainer()
{
    auto* connection = static_cast<Display*> (display);
    if (connection == nullptr)
        return;
    XDestroyWindow (connection, view);
    XCloseDisplay (connection);
    display = nullptr;
    view = 0;
}
