#pragma once

#include "server/automation/JSrvr_Maps.h"
#include "server/tree/ZTSrv_Server.h"

/** Serves this program's windows and components to test programs, which can look at them, move them and press
    buttons. */
class JSrvr_Server : public ZTSrv_Server
{
public:
    /** When it must be enabled, it only starts if the settings file "Juce Server" says so. */
    JSrvr_Server (int port, bool requireEnable);

    bool initialize() override;
    void shutdown() override;
    bool startNetworking() override;

    ZTSrv_Maps* getMaps() override { return &mMaps; }
    void addPropertyCallback (ZTSrv_Object*, ZTSrv_Property) override {}
    int setObjectValue (ZTSrv_Object* object, ZTSrv_Property property, const Ntwk_SetCommand& command,
                        int flags) override;
    int postCommand (ZTSrv_Object* object, juce::String& name, juce::var& arguments,
                     juce::var& result) override;
    void sendUpdateCommand (const juce::String& url, Ntwk_Socket* socket, ZTSrv_Object* object,
                            ZTSrv_Property property) override;
    void subscribeToObjectChildren (ZTSrv_Object*, ZTSrv_Parameters&, Ntwk_Socket*, bool) override {}
    void addPropertyArrayEntry (ZTSrv_Object* object, ZTSrv_Property property,
                                Ntwk_UpdateCommand& update) override;
    void getObjectCommandVar (ZTSrv_Object* object, ZTSrv_Parameters& parameters,
                              juce::var& description) override;
    bool getPropertyVar (ZTSrv_Object* object, ZTSrv_Property property, ZTSrv_Parameters& parameters,
                         juce::var& description) override;
    void getCommandVar (ZTSrv_Object*, const juce::String&, ZTSrv_Parameters&, juce::var&) override {}
    void getObjectInfoVar (ZTSrv_Object* object, ZTSrv_Parameters& parameters,
                           juce::var& description) override;

private:
    JSrvr_Maps mMaps;
    const int mAutomationPort;
    const bool mRequireEnable;
};
