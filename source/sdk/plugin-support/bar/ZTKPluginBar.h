#pragma once

#include "bar/PluginBarLink.h"
#include "gui/ZTGuiSupport.h"
#include "interface/ZTKPlugInterfaces.h"
#include "library/IZTK2Unknown.h"
#include "ZTToolkit.h"

#include <future>

class PluginBarComponent;

/** What a plug-in holds of the bar in its editor. Made, moved and deleted on the host's thread, which never waits for
    the bar itself. */
class ZTKPluginBar : public IZTKPluginBar, public PluginBarHostInternal, public IZTK2Unknown
{
public:
    ZTKPluginBar (CZTKPlug&, CZTKPlugCallbackHandler*);
    ~ZTKPluginBar() override;

    /** Makes the bar itself, in the host's window. */
    void open (void* hostView, int features);

    ZTK2Status QueryInterface (ZTK2Interface id, void** object) override;
    uint32_t AddRef() override { return 0; }
    uint32_t Release() override { return 0; }

    void* GetWindowHandle() override;
    void SetBounds (int32_t x, int32_t y, int32_t width, int32_t height) override;

    void loadVSTPreset() override;
    void saveVSTPreset() override;
    void copyVSTPreset() override;
    void pasteVSTPreset() override;
    void setPluginBarParameter (InternalPluginBarParams, int value) override;
    int getPluginBarParameter (InternalPluginBarParams) override;
    CZTKPlug* getPlug() override { return &plug; }
    int getHostVendorVersion() override { return vendorVersion; }
    bool isBiasHost() override { return isBias; }
    bool isNuendoHost() override { return isNuendo; }
    bool isCubaseHost() override { return isCubase; }
    bool isConsoleHost() override { return isConsole; }
    bool isAbletonLiveHost() override { return isAbletonLive; }
    bool isRTASAdaptorHost() override { return isRTASAdaptor; }
    bool isClipboardPasteAvailable() override;

private:
    /** Lives on the toolkit's thread, which also deletes it. */
    struct Holder;

    void openManual();
    void openWebPage();

    CZTKPlug& plug;
    CZTKPlugCallbackHandler* const handler;
    const int vendorVersion;
    const bool isBias, isCubase, isNuendo, isConsole, isRTASAdaptor, isAbletonLive;
    bool isSettingParameter = false;

    const ZTGuiSupport::User toolkit;
    const std::shared_ptr<PluginBarLink> link;
    std::shared_ptr<Holder> holder;
};
