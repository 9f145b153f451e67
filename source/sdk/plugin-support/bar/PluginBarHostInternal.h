#pragma once

class CZTKPlug;

/** What the bar asks a plug-in about and tells it. */
enum InternalPluginBarParams : int
{
    kBarZeroLatency = 0,
    kBarDocumentation = 2, // told: 1 the manual, 2 the page on the web
    kBarOffersZeroLatency = 9,
    kBarInterfaceVersion = 10
};

/** The bar's plug-in, as its buttons and menus know it. */
class PluginBarHostInternal
{
public:
    virtual void loadVSTPreset() = 0;
    virtual void saveVSTPreset() = 0;
    virtual void copyVSTPreset() = 0;
    virtual void pasteVSTPreset() = 0;
    virtual void setPluginBarParameter (InternalPluginBarParams, int value) = 0;
    virtual int getPluginBarParameter (InternalPluginBarParams) = 0;

    virtual CZTKPlug* getPlug() = 0;
    virtual int getHostVendorVersion() = 0;
    virtual bool isBiasHost() = 0;
    virtual bool isNuendoHost() = 0;
    virtual bool isCubaseHost() = 0;
    virtual bool isConsoleHost() = 0;
    virtual bool isAbletonLiveHost() = 0;
    virtual bool isRTASAdaptorHost() = 0;

    virtual bool isClipboardPasteAvailable() = 0;

protected:
    ~PluginBarHostInternal() = default;
};
