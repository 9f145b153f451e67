/*
 * Holds no state of the window itself: each call goes through the stored pointer to what
 * GetObjects() returns at that moment. Page, area, channel and insert make one further step, to
 * the selection, so every user of the same window reads and writes the same values.
 */
#include "window/Rack_WindowRef.h"

#include "window/Rack_Window.h"

Rack_Content* Rack_WindowRef::GetContent() const { return window->GetObjects().content; }
// From here on the address of the object itself is handed out, whereas the content is passed on as
// it is stored, without a check.
Rack_Selection* Rack_WindowRef::GetSelection() const { return &window->GetObjects().selection; }
Rack_KeyboardFocus* Rack_WindowRef::GetKeyboardFocus() const { return &window->GetObjects().keyboardFocus; }
Rack_VidurevEditor* Rack_WindowRef::GetVidurevEditor() const { return &window->GetObjects().vidurevEditor; }
Rack_MenuBarModel* Rack_WindowRef::GetMenuBarModel() const { return &window->GetObjects().menuBarModel; }

EPage Rack_WindowRef::GetPage() const { return GetSelection()->GetPage(); }
EChannelArea Rack_WindowRef::GetChannelArea() const { return GetSelection()->GetChannelArea(); }
int Rack_WindowRef::GetChannel() const { return GetSelection()->GetChannel(); }
int Rack_WindowRef::GetInsert() const { return GetSelection()->GetInsert(); }

void Rack_WindowRef::SetPage (EPage page) { GetSelection()->SetPage (page); }
void Rack_WindowRef::SetChannelArea (EChannelArea area) { GetSelection()->SetChannelArea (area); }
void Rack_WindowRef::SetChannel (int channel) { GetSelection()->SetChannel (channel); }
void Rack_WindowRef::SetInsert (int insert) { GetSelection()->SetInsert (insert); }
