#include "aax/ZT_AAXGUI.h"

#include "aax/ZT_AAXParameters.h"

ZT_AAXGUI::~ZT_AAXGUI()
{
    if (GetNativeView() != 0)
        ZT_AAXGUI::DeleteViewContainer();
}

ZT_AAXParameters* ZT_AAXGUI::GetZTParameters() const
{
    return dynamic_cast<ZT_AAXParameters*> (GetEffectParameters());
}

AAX_Result ZT_AAXGUI::GetViewSize (AAX_Point& size) const
{
    const auto* parameters = GetZTParameters();
    ZTVst2::ERect* bounds = nullptr;
    const auto answer =
        parameters != nullptr ? parameters->Dispatcher (ZTVst2::effEditGetRect, 0, 0, &bounds) : 0;
    if (answer == 0 || bounds == nullptr)
        return AAX_SUCCESS;
    size = { (float) (bounds->bottom - bounds->top), (float) (bounds->right - bounds->left) };
    return (AAX_Result) (answer != 0);
}

void ZT_AAXGUI::CreateViewContainer()
{
    AAX_CEffectGUI_Cocoa::CreateViewContainer();
    const auto* parameters = GetZTParameters();
    if (parameters == nullptr || GetNativeView() == 0)
        return;
    AAX_Point size;
    GetViewSize (size);
    SetNativeViewSize (size);
    parameters->Dispatcher (ZTVst2::effEditOpen, 0, 0, reinterpret_cast<void*> (GetNativeView()));
}

void ZT_AAXGUI::DeleteViewContainer()
{
    if (const auto* parameters = GetZTParameters())
        parameters->Dispatcher (ZTVst2::effEditClose);
    AAX_CEffectGUI_Cocoa::DeleteViewContainer();
}

AAX_Result ZT_AAXGUI::TimerWakeup()
{
    const auto* parameters = GetZTParameters();
    return parameters != nullptr ? (AAX_Result) parameters->Dispatcher (ZTVst2::effEditIdle) : AAX_SUCCESS;
}
