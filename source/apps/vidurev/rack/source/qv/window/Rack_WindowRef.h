/*
 * Gives a component short ways to its window's objects and selection, so that it needs only
 * forward declarations and not the window's own header.
 */
#pragma once

#include "client/MxClnt_Types.h"
#include "window/Rack_ViewState.h"

class Rack_Content;
class Rack_KeyboardFocus;
class Rack_MenuBarModel;
class Rack_Selection;
class Rack_VidurevEditor;
class Rack_Window;

/** How a component reaches its window and what that shows. */
class Rack_WindowRef
{
public:
    /* Only the address is kept. The window isn't owned and has to outlive this object, as the
       getters follow the pointer unchecked. */
    explicit Rack_WindowRef (Rack_Window& w) : window (&w) {}
    virtual ~Rack_WindowRef() = default;

    Rack_Window* GetWindow() const { return window; }

    Rack_Content* GetContent() const;
    Rack_Selection* GetSelection() const;
    Rack_KeyboardFocus* GetKeyboardFocus() const;
    Rack_VidurevEditor* GetVidurevEditor() const;
    Rack_MenuBarModel* GetMenuBarModel() const;

    EPage GetPage() const;
    EChannelArea GetChannelArea() const;
    int GetChannel() const;
    int GetInsert() const;

    void SetPage (EPage);
    void SetChannelArea (EChannelArea);
    void SetChannel (int);
    void SetInsert (int);

private:
    Rack_Window* window;
};
